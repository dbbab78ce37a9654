// Simulates the walk of the scout, a pawn that follows the walls of a level to find places for navigation
// points. The scout's anchor is a navigation point from which a pawn can walk to the scout. When the scout has
// gone too far for that, it gets another anchor: an existing point nearby, or a new one. LastLocation is where
// the scout was before its last step.

#include "KvTrial.h"
#include "Path/KvPathBuilder.h"

constexpr FLOAT STEP = 16, MIN_FORWARD = 4.1f, MIN_ASIDE = 12;
// squared distance within which an existing navigation point is used instead of a new one
constexpr FLOAT SAME_PLACE2 = 1000;
constexpr INT MAX_STEPS_WITHOUT_PROGRESS = 5000;

// ---- Scout pawn and movement tests -------------------------------------------------------------------------

void FPathBuilder::getScout(ULevel* InLevel)
{
    guard(FPathBuilder::getScout);
    Level = InLevel;
    Scout = nullptr;
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (AScout* Found = Cast<AScout>(Level->Actors(i)); Found && !Found->bDeleteMe)
            Scout = Found;
    // The last argument of SpawnActor (bNoFit) creates the scout even where it doesn't fit. Otherwise this
    // would fail in levels with solid space at their origin.
    if (!Scout)
        Scout = static_cast<APawn*>(Level->SpawnActor(AScout::StaticClass(), NAME_None, nullptr, nullptr,
                                                      FVector(0, 0, 0), FRotator(0, 0, 0), nullptr, 1));
    Scout->SetCollisionSize(18, 39);
    Scout->SetCollision(1, 1, 1);
    Scout->bCollideWorld = 1;
    Level->SetActorZone(Scout, 1, 1);
    unguard;
}

void FPathBuilder::ReleaseScout()
{
    if (Scout)
        Level->DestroyActor(std::exchange(Scout, nullptr));
}

UBOOL FPathBuilder::IsClear(const FVector& From, const FVector& To) const
{
    return Level->Model->FastLineCheck(From, To);
}

INT FPathBuilder::TestReach(FVector Start, FVector Dest)
{
    guard(FPathBuilder::TestReach);
    const FVector Old = Scout->Location;
    Level->FarMoveActor(Scout, Start);
    Scout->Physics = PHYS_Walking;
    const INT Result = Scout->pointReachable(Dest, 0);
    Level->FarMoveActor(Scout, Old, 0, 1);
    return Result;
    unguard;
}

UBOOL FPathBuilder::HasFloor() const
{
    FCheckResult Hit(1.f);
    const FVector Depth(0, 0, Scout->MaxStepHeight + Scout->CollisionHeight + 4);
    return !Level->SingleLineCheck(Hit, Scout, Scout->Location - Depth, Scout->Location, TRACE_Solid,
                                   FVector(16, 16, 1));
}

INT FPathBuilder::TestWalk(FVector Delta, FCheckResult Hit, FLOAT Threshold, UBOOL bAdjust)
{
    guard(FPathBuilder::TestWalk);
    const FVector Old = Scout->Location;
    const INT Result = Scout->walkMove(Delta, Hit, nullptr, Threshold, bAdjust);
    if (Result != TRIAL_Moved || HasFloor())
        return Result;
    Level->FarMoveActor(Scout, Old, 0, 1);
    return TRIAL_NoFloor;
    unguard;
}

void FPathBuilder::FindBlockingNormal(FVector& Dir)
{
    guard(FPathBuilder::FindBlockingNormal);
    const FVector Extent = Scout->GetCylinderExtent(), Place = Scout->Location, Ahead = Place - Dir * STEP,
                  Down(0, 0, -Scout->MaxStepHeight);
    FCheckResult Hit(1.f);
    const auto Hits = [&](const FVector& Start, const FVector& End)
    { return !Level->SingleLineCheck(Hit, Scout, End, Start, TRACE_Solid, Extent); };
    if (Hits(Place, Ahead) || (!Hits(Ahead, Ahead + Down) && Hits(Ahead + Down, Place + Down)))
        Dir = Hit.Normal;
    unguard;
}

// ---- Starting a walk ---------------------------------------------------------------------------------------

UBOOL FPathBuilder::findScoutStart(FVector Start)
{
    guard(FPathBuilder::findScoutStart);
    constexpr INT MaxDrops = 50;
    if (!Level->FarMoveActor(Scout, Start))
    {
        GLog->Log(NAME_DevPath, TEXT("Scout didn't fit"));
        return 0;
    }
    for (INT i = 0; i < MaxDrops; i++)
        if (TryFall(Scout, FVector(0, 0, -50), 0))
            return 1;
    GLog->Log(NAME_DevPath, TEXT("No valid start found"));
    return 0;
    unguard;
}

void FPathBuilder::testPathsFrom(FVector Start)
{
    guard(FPathBuilder::testPathsFrom);
    if (!findScoutStart(Start) || std::abs(Scout->Location.Z - Start.Z) > Scout->CollisionHeight)
        if (!findScoutStart(Start + FVector(0, 0, 20)))
            return;
    Scout->SetCollisionSize(18, 39);
    Pass2From(Start, FVector(1, 0, 0), 1);
    unguard;
}

// ---- Wall following and point placement --------------------------------------------------------------------

// The state of the scout's walk
struct FPathBuilder::FScoutWalk
{
    FVector Dir;
    FLOAT Sign;     // 1 or -1: the side of the scout on which the wall is
    FVector Center; // the middle of the small area that the scout must leave
    ANavigationPoint* Anchor = nullptr;
    // Counts the navigation points in a row that the scout has reached again, walking in the same direction
    // as before. At 2, the scout is going in circles, and its walk ends.
    INT NumLoops = 0;
    // Number of steps that the scout has made without leaving a small area. If it gets too high, the scout is
    // stuck, and its walk ends.
    INT NumStuck = 0;
    // Number of the scout's steps since its anchor changed
    INT NumSteps = 0;
    // Number of the scout's sidesteps in a row. At the first two, the scout turns to the side, to follow the
    // wall around a corner. After the scout has turned because something blocked it, the number is 4, so that
    // the next sidesteps don't turn it back.
    INT NumSidesteps = 0;
    // Number of the scout's steps without progress. The scout makes progress when it places a new navigation
    // point, or reaches an existing one for the first time.
    INT NumStepsWithoutProgress = 0;

    FVector GetSide() const { return FVector(-Dir.Y, Dir.X, 0) * Sign; }
    void SetAnchor(ANavigationPoint* Point)
    {
        Anchor = Point;
        Point->Velocity = Dir;
        Point->bRouteEnd = 1;
    }

    static constexpr INT MaxLoops = 2, MaxStuck = 1000;
    UBOOL HasEnded() const { return NumLoops >= MaxLoops || NumStuck >= MaxStuck; }
    // Ends the walk although the scout isn't stuck. The log then shows 5000 as the number of steps.
    void End() { NumStuck = 5000; }
    void CountStep(const FVector& Location);
};

// Counts a step that begins at Location. Ends the walk if the scout has made too many steps.
void FPathBuilder::FScoutWalk::CountStep(const FVector& Location)
{
    constexpr FLOAT Circle2 = 200 * 200;
    constexpr INT MaxSteps = 200;
    NumStuck++;
    if ((Location - Center).SizeSquared() > Circle2)
    {
        NumStuck = 0;
        Center = Location;
    }
    if (++NumSteps > MaxSteps)
    {
        GLog->Log(TEXT("Total steps out of bounds"));
        End();
    }
    // Without this limit, the scout could walk to and fro between two points forever.
    if (++NumStepsWithoutProgress > MAX_STEPS_WITHOUT_PROGRESS)
        End();
}

ANavigationPoint* FPathBuilder::newPath(FVector Location)
{
    guard(FPathBuilder::newPath);
    constexpr FLOAT MinHeight = 48;
    Location.Z += Max(MinHeight - Scout->CollisionHeight, 0.f);
    ANavigationPoint* Point = Cast<ANavigationPoint>(Level->SpawnActor(
        APathNode::StaticClass(), NAME_None, nullptr, nullptr, Location, FRotator(0, 0, 0), nullptr, 1));
    if (!Point)
    {
        GLog->Log(TEXT("Failed to add path!"));
        return nullptr;
    }
    GLog->Logf(TEXT("Added new path %s at %f %f"), Point->GetName(), Location.X, Location.Y);
    Point->bAutoBuilt = 1;
    GWarn->StatusUpdatef(0, 0, TEXT("Placing points: %s"), Point->GetName());
    return Point;
    unguard;
}

// Gives the scout a new anchor at LastLocation. If an existing point is very close to that location, uses the
// existing point instead.
void FPathBuilder::PlaceAnchor(FScoutWalk& Walk, const FVector& LastLocation, ANavigationPoint* Nearest)
{
    constexpr INT MaxUses = 10;
    ANavigationPoint* Point = newPath(LastLocation);
    if (!Point)
    {
        Walk.End();
        return;
    }
    const auto IsSame = [&](const ANavigationPoint* Other)
    { return Other && Other != Point && (Other->Location - Point->Location).SizeSquared() < SAME_PLACE2; };
    ANavigationPoint* Old = IsSame(Walk.Anchor) ? Walk.Anchor : IsSame(Nearest) ? Nearest : nullptr;
    for (ANavigationPoint* Other : GetPoints())
        if (!Old && IsSame(Other) && IsClear(Other->Location, Point->Location))
            Old = Other;
    if (Old)
    {
        Level->DestroyActor(Point);
        Point = Old;
    }
    else
        Walk.NumStepsWithoutProgress = 0;
    Walk.SetAnchor(Point);
    if (++Point->RouteWeight > MaxUses)
        Walk.End();
    GLog->Logf(TEXT("---------------------- ADD Anchor %s at %f %f"), Point->GetName(), Point->Location.X,
               Point->Location.Y);
}

// Gives the scout a new anchor after it has lost the old one: an existing navigation point if possible.
// Otherwise moves a point or places a new one.
void FPathBuilder::Reanchor(FScoutWalk& Walk, const FVector& LastLocation)
{
    constexpr FLOAT Range2 = 256 * 256, Beside2 = 50 * 50, Around2 = 800 * 800;
    const FVector Location = Scout->Location;
    ANavigationPoint *Old = Walk.Anchor, *Best = nullptr;
    FLOAT BestDistance2 = Range2, Limit2 = Range2;
    for (ANavigationPoint* Point : GetPoints())
    {
        const FLOAT Distance2 = (Point->Location - Location).SizeSquared();
        if (Distance2 >= Limit2)
            continue;
        if (TestReach(Point->Location, Location))
        {
            if (Distance2 < BestDistance2)
            {
                Best = Point;
                BestDistance2 = Distance2;
            }
            if (TestReach(Old->Location, Point->Location) && TestReach(LastLocation, Point->Location))
            {
                GLog->Logf(TEXT("---------------------- New Anchor %s"), Point->GetName());
                Walk.NumLoops =
                    Point->bRouteEnd && (Walk.Dir | Point->Velocity) > 0.9 ? Walk.NumLoops + 1 : 0;
                if (!Point->bRouteEnd)
                    Walk.NumStepsWithoutProgress = 0;
                Walk.SetAnchor(Point);
                Limit2 = Distance2;
            }
        }
        Level->FarMoveActor(Scout, Location);
    }
    if (Walk.Anchor != Old)
        return;
    GLog->Log(TEXT("didn't find new anchor"));
    // Points that the level's author has placed, such as the player's start, must stay where they are.
    if (BestDistance2 >= Beside2 || !Best->bAutoBuilt)
    {
        PlaceAnchor(Walk, LastLocation, Best);
        return;
    }

    // A pawn must also be able to reach the new anchor from LastLocation. Best is the nearest point from which a
    // pawn can walk to the scout, but it can't be reached from LastLocation.
    //
    // A new point between the two would be too close to Best. So Best itself is moved: halfway to
    // LastLocation if a pawn can still walk from there to all neighbours of Best, or else to LastLocation
    // itself if a pawn can walk to the neighbours from there. If neither is possible, a new point is placed
    // after all, unless Best is very close to the scout.
    GLog->Logf(TEXT("Check closest path %s"), Best->GetName());
    const FVector Middle = (LastLocation + Best->Location) * 0.5f;
    UBOOL CanReachFromMiddle = 1, CanReachFromLast = 1;
    for (ANavigationPoint* Point : GetPoints())
    {
        if (!(CanReachFromMiddle || CanReachFromLast))
            break;
        if (!ValidNode(Best, Point) || (Point->Location - Best->Location).SizeSquared() >= Around2 ||
            !TestReach(Best->Location, Point->Location))
            continue;
        CanReachFromLast = CanReachFromLast && TestReach(LastLocation, Point->Location);
        CanReachFromMiddle = CanReachFromMiddle && TestReach(Middle, Point->Location);
    }
    if (CanReachFromMiddle || CanReachFromLast)
    {
        Best->Location = CanReachFromMiddle ? Middle : LastLocation;
        Walk.Anchor = Best;
    }
    else if (BestDistance2 >= SAME_PLACE2)
        PlaceAnchor(Walk, LastLocation, Best);
}

void FPathBuilder::ClearMarks()
{
    for (ANavigationPoint* Point : GetPoints())
    {
        Point->RouteWeight = 1;
        Point->bRouteEnd = 0;
    }
}

// Makes the nearest navigation point from which a pawn can walk to the scout its first anchor.
void FPathBuilder::FindFirstAnchor(FScoutWalk& Walk)
{
    constexpr FLOAT Range2 = 800 * 800;
    const FVector Location = Scout->Location;
    FLOAT Limit2 = Range2;
    for (ANavigationPoint* Point : GetPoints())
    {
        const FLOAT Distance2 = (Point->Location - Location).SizeSquared();
        if (Distance2 >= Limit2)
            continue;
        if (TestReach(Point->Location, Location))
        {
            GLog->Logf(TEXT("----------------------Anchor %s"), Point->GetName());
            Walk.SetAnchor(Point);
            Limit2 = Distance2;
        }
        Level->FarMoveActor(Scout, Location);
    }
}

// Gives the scout a new anchor if a pawn can't walk from the old one to the scout any more.
void FPathBuilder::UpdateAnchor(FScoutWalk& Walk, const FVector& LastLocation)
{
    const FVector Location = Scout->Location;
    const ANavigationPoint* Old = Walk.Anchor;
    if (!TestReach(Old->Location, Location))
        Reanchor(Walk, LastLocation);
    if (Walk.Anchor != Old)
        Walk.NumSteps = 0;
    Level->FarMoveActor(Scout, Location);
}

// Called after a sidestep: the wall beside the scout has ended. Turns the scout to follow the wall around the corner.
void FPathBuilder::TurnAroundCorner(FScoutWalk& Walk, const FVector& LastLocation)
{
    constexpr INT MaxSidesteps = 100, MaxTurns = 2;
    if (!Walk.Anchor && !Walk.NumSidesteps)
        Walk.Anchor = newPath(LastLocation);
    if (++Walk.NumSidesteps > MaxSidesteps)
        Walk.End();
    if (Walk.NumSidesteps <= MaxTurns)
        Walk.Dir = Walk.GetSide();
}

// Called when the scout can't step aside or forward. Turns it to walk along the wall in front.
void FPathBuilder::TurnAlongWall(FScoutWalk& Walk)
{
    FVector Normal = -Walk.Dir;
    FindBlockingNormal(Normal);
    Walk.Dir = FVector(-Normal.Y, Normal.X, 0) * Walk.Sign;
    Walk.NumSidesteps = 4;
}

void FPathBuilder::Pass2From(FVector, FVector Dir, FLOAT Sign)
{
    guard(FPathBuilder::Pass2From);
    GLog->Logf(TEXT("WALK WITH COLLISION SIZE %f %f"), Scout->CollisionRadius, Scout->CollisionHeight);
    ClearMarks();
    const FCheckResult Hit(1.f);
    const auto Step = [&](const FVector& Direction, FLOAT MinDistance)
    { return TestWalk(Direction * STEP, Hit, MinDistance, 0) == TRIAL_Moved; };
    for (INT i = 0; i < MAX_STEPS_WITHOUT_PROGRESS && Step(Dir, MIN_FORWARD); i++)
    {
    }
    FVector Normal = -Dir;
    FindBlockingNormal(Normal);
    FScoutWalk Walk = {.Dir = FVector(Normal.Y, -Normal.X, 0), .Sign = Sign, .Center = Scout->Location};
    FindFirstAnchor(Walk);
    while (!Walk.HasEnded())
    {
        Walk.CountStep(Scout->Location);
        const FVector LastLocation = Scout->Location;
        const UBOOL WentAside = Step(Walk.GetSide(), MIN_ASIDE),
                    WentForward = !WentAside && Step(Walk.Dir, MIN_FORWARD);
        if (Walk.Anchor && HasFloor())
            UpdateAnchor(Walk, LastLocation);
        if (WentAside)
            TurnAroundCorner(Walk, LastLocation);
        else if (WentForward)
            Walk.NumSidesteps = 0;
        else
            TurnAlongWall(Walk);
    }
    GLog->Logf(TEXT("Num steps %d"), Walk.NumStuck);
    unguard;
}
