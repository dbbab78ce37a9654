// The sight of pawns, and the level's list of pawns.

#include "Script/KvNativeFunction.h"
#include "../Path/KvTrial.h"

// ---- Lines of sight ----------------------------------------------------------------------------------------

// Returns the squared distance up to which a viewer who looks at the target can see it.
static FLOAT GetSightRangeSquared(const APawn* Viewer, AActor* Target)
{
    if (const APawn* Pawn = Cast<APawn>(Target))
    {
        const FLOAT Share = Min((Pawn->Visibility + 16) * 0.015f, 1.f);
        return Viewer->bIsPlayer ? Min(Square(Share * 5000), 25000000.f)
                                 : Min(Square(Share * 4000), 16000000.f);
    }
    return Viewer->bIsPlayer ? 16000000.f : 9000000.f;
}

// Returns the squared distance up to which a viewer notices a target straight ahead. For a target at the side
// of the view, NoticesInView reduces this distance.
static FLOAT GetNoticeRangeSquared(const APawn* Viewer, AActor* Target)
{
    const APawn* Pawn = Cast<APawn>(Target);
    if (!Pawn)
        return Square(Viewer->SightRadius);
    const FLOAT Share = Min(Pawn->Visibility / 128.f, 1.f);
    return Min(Square(Share * Viewer->SightRadius), Viewer->bIsPlayer ? 16000000.f : 12000000.f);
}

// Returns whether the target is in the viewer's view and range. Increases Distance2 for a target at the side
// of the view, which is harder to notice.
static UBOOL NoticesInView(APawn* Viewer, const AActor* Target, FLOAT Range2, FLOAT& Distance2)
{
    if (Distance2 > Range2)
        return 0;
    const FVector Delta = Target->Location - Viewer->Location;
    const FLOAT Side = (Delta.SafeNormal() | Viewer->Rotation.Vector()) - Viewer->PeripheralVision;
    const FLOAT Attention = Side * (Side > 0 ? 0.8f : 0.17f) + 0.2f;
    Viewer->Stimulus = Attention;
    if (Attention <= 0)
        return 0;
    const FLOAT Height = std::abs(Delta.Z) / Max(1 + Viewer->VerticalSightFactor, 1.f);
    Distance2 = (Square(Height) + Distance2) / Square(Attention);
    if (Distance2 > Range2)
        return 0;
    Viewer->Stimulus = 1;
    return 1;
}

// Tests the left and right edges of a target, which can be visible beside an obstacle. If IsGlance is set,
// tests only one of the edges, alternately.
//
// Of four corners, this skips the farthest and the nearest. They are measured from the world's origin, not
// from the viewer, so the other two are the visible edges only from some directions. Don't correct this: it
// would change what monsters notice in existing levels.
static UBOOL SeesSides(const APawn* Viewer, const FVector& Eye, const AActor* Target, UBOOL IsGlance)
{
    const FLOAT R = Target->CollisionRadius;
    const FVector Points[] = {Target->Location + FVector(-R, R, 0), Target->Location + FVector(R, R, 0),
                              Target->Location + FVector(-R, -R, 0), Target->Location + FVector(R, -R, 0)};
    INT Farthest = 0, Nearest = 0;
    for (INT i = 1; i < 4; i++)
    {
        if (Points[i].SizeSquared() > Points[Farthest].SizeSquared())
            Farthest = i;
        if (Points[i].SizeSquared() < Points[Nearest].SizeSquared())
            Nearest = i;
    }
    UBOOL SkipsNext = Viewer->bSightCheckParity;
    for (INT i = 0; i < 4; i++)
    {
        if (i == Farthest || i == Nearest)
            continue;
        if (SkipsNext && IsGlance)
        {
            SkipsNext = 0;
            continue;
        }
        SkipsNext = 1;
        if (IsClear(Viewer, Points[i], Eye))
            return 1;
    }
    return 0;
}

DWORD APawn::LineOfSightTo(AActor* Other, UBOOL bShowSelf)
{
    guard(APawn::LineOfSightTo);
    constexpr FLOAT Far2 = 1000 * 1000, Near2 = 500 * 500;
    if (!Other)
        return 0;
    const UBOOL IsEnemy = Other == Enemy, IsPawn = Other->IsA(APawn::StaticClass());
    if (IsEnemy)
        bShowSelf = 0;
    else if (bShowSelf)
        bSightCheckParity = !bSightCheckParity;

    FLOAT Distance2 = (Other->Location - Location).SizeSquared();
    const FLOAT Range2 = bShowSelf ? GetNoticeRangeSquared(this, Other) : GetSightRangeSquared(this, Other);
    if (bShowSelf ? !NoticesInView(this, Other, Range2, Distance2) : Distance2 > Range2)
        return 0;

    const FVector Eye = GetEye(this);
    if (IsEnemy)
    {
        if (IsClear(this, Other->Location, Eye) || IsClear(this, Other->Location, Location))
        {
            LastSeeingPos = Location;
            LastSeenPos = Other->Location;
            return 1;
        }
        if (Distance2 > Far2)
            return 0;
    }
    else if (Distance2 > Far2)
    {
        if (IsPawn && !bSightCheckParity && Distance2 > Range2 / 2)
            return 0;
        if (!bIsPlayer && appFrand() < 0.5f)
            return 0;
        return IsClear(this, Other->Location, Eye);
    }

    const FVector Head = Other->Location + FVector(0, 0, 0.8f * Other->CollisionHeight);
    if (!(bShowSelf && bSightCheckParity) && IsClear(this, Head, Eye))
        return 1;
    return IsPawn && Distance2 <= Near2 && SeesSides(this, Eye, Other, bShowSelf);
    unguard;
}

KV_FUNCTION(UBOOL, APawn, LineOfSightTo, (AActor * Other))
{
    return LineOfSightTo(Other, 0) != 0;
}

KV_FUNCTION(UBOOL, APawn, CanSee, (AActor * Other))
{
    return LineOfSightTo(Other, 1) != 0;
}

// ---- Sight events ------------------------------------------------------------------------------------------

void APawn::CheckEnemyVisible()
{
    guard(APawn::CheckEnemyVisible);
    const FCycleCounter Cycles(XLevel->SeePlayerCycles);
    if (!Enemy)
        return;
    checktext(Enemy->IsValid(), "Enemy->IsValid()");
    if (LineOfSightTo(Enemy, 0))
        LastSeenTime = XLevel->TimeSeconds.GetFloat();
    else
        eventEnemyNotVisible();
    unguard;
}

void APawn::ShowSelf()
{
    guard(APawn::ShowSelf);
    const FCycleCounter Cycles(XLevel->SeePlayerCycles);
    for (APawn* Pawn = XLevel->GetLevelInfo()->FirstPawn; Pawn && !bDeleteMe; Pawn = Pawn->PawnNext)
        if (Pawn != this && !Pawn->bDeleteMe && Pawn->SightCountdown < 0 &&
            Pawn->IsProbing(ENGINE_SeePlayer) && Pawn->LineOfSightTo(this, 1))
            Pawn->eventSeePlayer(this);
    unguard;
}

// ---- Visibility to players ---------------------------------------------------------------------------------

static UBOOL IsSeenBy(AActor* Actor, APawn* Viewer)
{
    if (!Viewer)
        return 0;
    if (const APlayerPawn* Player = Cast<APlayerPawn>(Viewer); Player && Player->ViewTarget == Actor)
        return 1;
    const FVector Delta = Actor->Location - Viewer->Location;
    if (Delta.SizeSquared() >= (Actor->CollisionRadius + 3.6f) * 100000)
        return 0;
    if (!Viewer->bBehindView && Square(Delta | Viewer->ViewRotation.Vector()) <
                                    0.25f * Delta.SizeSquared()) // more than 60 degrees from the view axis
        return 0;
    return Viewer->LineOfSightTo(Actor, 0) != 0;
}

UBOOL AActor::TestCanSeeMe(APlayerPawn* Viewer)
{
    guard(AActor::TestCanSeeMe);
    return IsSeenBy(this, Viewer);
    unguard;
}

KV_FUNCTION(UBOOL, AActor, PlayerCanSeeMe, ())
{
    guard(AActor::PlayerCanSeeMe);
    ALevelInfo* Info = XLevel->GetLevelInfo();
    const UBOOL IsLocal = Info->NetMode == NET_Alone ||
                          (Info->NetMode == NET_Client && (bClientDemoRecording || Role == ROLE_Authority));
    if (IsLocal)
    {
        const UClient* Client = XLevel->Engine->Client;
        for (INT i = 0; Client && i < Client->Viewports.Num(); i++)
            if (TestCanSeeMe(Client->Viewports(i)->Actor))
                return 1;
        return 0;
    }
    for (APawn* Pawn = Info->FirstPawn; Pawn; Pawn = Pawn->PawnNext)
        if (IsSeenBy(this, Pawn))
            return 1;
    return 0;
    unguard;
}

// ---- Target selection --------------------------------------------------------------------------------------

// Compares a target for the pawn's shot with the best one so far, by its distance from the line of fire.
// Updates the best values if it is better.
static UBOOL IsBetterTarget(APawn* Pawn, AActor* Target, FLOAT& BestAim, FLOAT& BestDist,
                            const FVector& FireDir, const FVector& ProjStart)
{
    constexpr FLOAT Range = 2000;
    const FVector Delta = Target->Location - ProjStart;
    const FLOAT Ahead = Delta | FireDir, Distance2 = Delta.SizeSquared();
    if (Ahead <= 0 || Distance2 >= Square(Range))
        return 0;
    const FLOAT Distance = appSqrt(Distance2);
    if (Ahead / Distance <= BestAim || !Pawn->LineOfSightTo(Target, 0))
        return 0;
    BestAim = Ahead / Distance;
    BestDist = Distance;
    return 1;
}

KV_FUNCTION(APawn*, APawn, PickTarget, (FLOAT & BestAim, FLOAT& BestDist, FVector FireDir, FVector ProjStart))
{
    APawn* Best = nullptr;
    for (APawn* Pawn = XLevel->GetLevelInfo()->FirstPawn; Pawn; Pawn = Pawn->PawnNext)
        if (Pawn != this && Pawn->Health > 0 && Pawn->bProjTarget && !AreTeammates(this, Pawn) &&
            IsBetterTarget(this, Pawn, BestAim, BestDist, FireDir, ProjStart))
            Best = Pawn;
    return Best;
}

KV_FUNCTION(AActor*, APawn, PickAnyTarget,
            (FLOAT & BestAim, FLOAT& BestDist, FVector FireDir, FVector ProjStart))
{
    AActor* Best = nullptr;
    for (INT i = 0; i < XLevel->Actors.Num(); i++)
        if (AActor* Actor = XLevel->Actors(i);
            Actor && Actor->bProjTarget && !Actor->IsA(APawn::StaticClass()) &&
            IsBetterTarget(this, Actor, BestAim, BestDist, FireDir, ProjStart))
            Best = Actor;
    return Best;
}

// ---- Pawn list ---------------------------------------------------------------------------------------------

// Returns the link of the level's list of pawns that points to Pawn, or the last link if the pawn isn't in
// the list
static APawn*& FindLink(APawn* Pawn)
{
    APawn** Link = &Pawn->XLevel->GetLevelInfo()->FirstPawn;
    while (*Link && *Link != Pawn)
        Link = &(*Link)->PawnNext;
    return *Link;
}

KV_FUNCTION(void, APawn, AddPawn, ())
{
    if (FindLink(this) == this)
        return;
    APawn*& First = XLevel->GetLevelInfo()->FirstPawn;
    PawnNext = First;
    First = this;
}

// Removes the pawn from the level's list of pawns. Keeps the pawn's own link, because a loop over the list
// may be at this pawn.
KV_FUNCTION(void, APawn, RemovePawn, ())
{
    if (APawn*& Link = FindLink(this); Link == this)
        Link = PawnNext;
}

// ---- Network priority --------------------------------------------------------------------------------------

// Returns the priority for sending the pawn's state to another machine. For a walking player, the priority
// grows with the error of his position on that machine. Sent is a copy of the pawn's members as they were last sent. It
// has no class, so Cast would return null.
FLOAT APawn::GetNetPriority(AActor* Sent, FLOAT Time, FLOAT Lag)
{
    guard(APawn::GetNetPriority);
    const APawn* Last = static_cast<const APawn*>(Sent);
    FLOAT Priority = Time;
    if (bIsPlayer && Last && !Last->bNetOwner && Last->Weapon == Weapon && Last->bHidden == bHidden &&
        Physics == PHYS_Walking)
    {
        const FLOAT Half = 0.5f * Lag;
        const FVector There = Last->Location + Last->Velocity * (Time + Half),
                      Here = Location + Velocity * Half;
        Priority = 0.5f * Time + (GroundSpeed > 0 ? 2 * (Here - There).Size() / GroundSpeed : 0);
    }
    return Priority * NetPriority;
    unguard;
}
