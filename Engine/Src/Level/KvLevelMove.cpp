// Movement of actors: sweeps along a line until something blocks, and takes along the actors that stand on
// the moving one.
//
// Events can destroy the moving actor or place it elsewhere. The rest of the move is skipped then
// (FLocationWatch).

#include "Actor/KvBrush.h"
#include "Actor/KvDecoration.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "World/KvPrimitive.h"

constexpr FLOAT SMALL_MOVE = 0.0001f;
constexpr FLOAT WALL_DISTANCE = 2; // minimum distance of actors from what blocks them
// Collision shapes report a hit slightly before the real contact: by this fraction of the tested line.
constexpr FLOAT EARLY_HIT = 0.001f;
// A moving actor has passed through another one if it has moved farther than this after the first contact.
constexpr FLOAT PASSED_DISTANCE = 0.01f;

class FLocationWatch
{
public:
    explicit FLocationWatch(const AActor* InActor) : Actor(InActor), Location(InActor->Location) {}
    UBOOL IsStillThere() const { return !Actor->bDeleteMe && Actor->Location == Location; }

private:
    const AActor* Actor;
    const FVector Location;
};

static UBOOL CanMove(const AActor* Actor)
{
    return !Actor->bDeleteMe && (GIsEditor || (!Actor->bStatic && Actor->bMayMove));
}

// ---- Collision sweep ---------------------------------------------------------------------------------------

// The line of a move, extended a little to find walls that the actor must not come too close to
struct FSweep
{
    FVector Delta;
    FLOAT Length;
    FLOAT ExtraLength;
    FCheckResult* Hits = nullptr; // collision hits along the line of the move, nearest first

    FSweep(AActor* Actor, const FVector& InDelta)
        : Delta(InDelta)
        , Length(InDelta.Size())
        , ExtraLength(Length > 0 && !Actor->IsMovingBrush() ? WALL_DISTANCE : 0)
    {
    }
    void Run(ULevel* Level, AActor* Actor);

    // Returns after which fraction of the move the actor must stop to keep its distance from an obstacle. For
    // this distance, the collision test uses a line that is longer than the move by ExtraLength. Time is the
    // position of the hit as a fraction of this longer line.
    FLOAT GetMoveFraction(FLOAT Time) const
    {
        return ExtraLength ? (Time * (Length + ExtraLength) - ExtraLength) / Length : Time;
    }
    FLOAT GetDistance(const FCheckResult& Hit) const
    {
        return (Hit.Time + EARLY_HIT) * (Length + ExtraLength);
    }
};

void FSweep::Run(ULevel* Level, AActor* Actor)
{
    constexpr BYTE MaxCollisionKind = 3;
    if (Delta.IsZero() || !(Actor->bCollideActors || Actor->bCollideWorld))
        return;
    if (const AMover* Mover = Cast<AMover>(Actor); Mover && Mover->MoverCollisionKind > MaxCollisionKind)
        return;
    const FBox Box = Actor->GetPrimitive()->GetCollisionBoundingBox(Actor, 1);
    FVector Extent = (Box.Max - Box.Min) * 0.5f;
    if (Actor->IsMovingBrush())
        Extent -= FVector(0.51f);
    const FVector Start = (Box.Min + Box.Max) * 0.5f;
    const FVector End = Start + Delta * (1 + ExtraLength / Length);
    Hits = Level->MultiLineCheck(GMem, End, Start, Extent, Actor->bCollideActors,
                                 Actor->bCollideWorld ? Level->GetLevelInfo() : nullptr, 0);
}

// ---- Carried actors ----------------------------------------------------------------------------------------

// Returns how far a rotation by Yaw moves a point whose position relative to the axis is Arm
static FVector GetRotationDelta(const FVector& Arm, INT Yaw)
{
    const FLOAT Sin = GMath.SinTab(Yaw), Cos = GMath.CosTab(Yaw);
    return FVector(Arm.X * Cos - Arm.Y * Sin - Arm.X, Arm.X * Sin + Arm.Y * Cos - Arm.Y, 0);
}

// The state of an actor before the one that it stands on carried it along
struct FCarriedActor
{
    AActor* Actor;
    FVector Location;
    FRotator Rotation;
    INT YawChange;
};

static TArray<FCarriedActor> MoveBasedActors(ULevel* Level, AActor* Actor, const FVector& Delta,
                                             const FRotator& NewRotation)
{
    TArray<FCarriedActor> Carried;
    const FLocationWatch Watch(Actor);
    const INT YawChange = NewRotation.Yaw - Actor->Rotation.Yaw;
    const INT RoundedYawChange = (NewRotation.Yaw & 0xFFFC) - (Actor->Rotation.Yaw & 0xFFFC);
    for (INT i = 0; i < Level->Actors.Num() && Actor->BasedCount && Watch.IsStillThere(); i++)
    {
        AActor* BasedActor = Level->Actors(i);
        // On a client, a crate isn't carried, because the server sends its location. It would rise twice, and float
        // above a lift.
        if (!BasedActor || BasedActor->Base != Actor || BasedActor->Role == ROLE_PlainProxy)
            continue;
        FVector BasedDelta = Delta;
        if (NewRotation != Actor->Rotation)
            BasedDelta += GetRotationDelta(BasedActor->Location - Actor->Location, RoundedYawChange);
        FCheckResult Hit;
        Carried.AddItem({BasedActor, BasedActor->Location, BasedActor->Rotation, YawChange});
        Level->MoveActor(BasedActor, BasedDelta, BasedActor->Rotation + FRotator(0, YawChange, 0), Hit, 0, 0,
                         1, 0);
        if (APawn* Pawn = Cast<APawn>(BasedActor))
            Pawn->ViewRotation.Yaw += YawChange;
    }
    return Carried;
}

// Moves the carried actors back, because something blocks the one that they stand on. Otherwise, a blocked
// lift would lose what is attached to it: its lamp would sink through the floor.
static void MoveBack(ULevel* Level, const AActor* Base, const TArray<FCarriedActor>& Carried)
{
    for (const FCarriedActor& Old : Carried)
    {
        if (Old.Actor->bDeleteMe || Old.Actor->Base != Base)
            continue;
        FCheckResult Hit;
        Level->MoveActor(Old.Actor, Old.Location - Old.Actor->Location, Old.Rotation, Hit, 0, 0, 1, 0);
        if (APawn* Pawn = Cast<APawn>(Old.Actor))
            Pawn->ViewRotation.Yaw -= Old.YawChange;
    }
}

// ---- Bump and touch events ---------------------------------------------------------------------------------

static void Bump(AActor* Actor, AActor* Other)
{
    if (!Other || Other == Actor->Level || Actor->IsBasedOn(Other))
        return;
    Other->eventBump(Actor);
    Actor->eventBump(Other);
}

// Starts touches with all actors that this one overlaps now, or that it has passed through.
static void BeginTouches(AActor* Actor, const FSweep& Sweep, FLOAT Moved, UBOOL PassesBases)
{
    const FLocationWatch Watch(Actor);
    for (const FCheckResult* Hit = Sweep.Hits; Hit && Watch.IsStillThere(); Hit = Hit->Next)
    {
        AActor* Other = Hit->Actor;
        if (Other == Actor->Level || Other->bDeleteMe || Other->IsBasedOn(Actor) ||
            (PassesBases && Actor->IsBasedOn(Other)) || Actor->IsBlockedBy(Other))
            continue;
        if (Sweep.GetDistance(*Hit) + PASSED_DISTANCE < Moved || Actor->IsOverlapping(Other))
            Actor->BeginTouch(Other);
    }
}

// Returns whether Other is the level, and its walls stop a carried actor. The level is the base of a monster on the floor,
// and so also a base of the player on the monster's head. But he mustn't be carried into a wall. Actors that aren't solid,
// such as the monster's hat, go through.
static UBOOL StopsAtWall(const AActor* Actor, const AActor* Other)
{
    return Other == Actor->Level && (Actor->bBlockActors || Actor->bBlockPlayers);
}

// ---- Moving and placing actors -----------------------------------------------------------------------------

UBOOL ULevel::MoveActor(AActor* Actor, FVector Delta, FRotator NewRotation, FCheckResult& Hit,
                        UBOOL bTestOnly, UBOOL bPassPawns, UBOOL bPassBases, UBOOL bNoStop)
{
    guard(ULevel::MoveActor);
    checktext(Actor, "Actor!=NULL");
    Hit = FCheckResult();
    if (!CanMove(Actor))
        return 0;
    const UBOOL IsSmall =
        std::abs(Delta.X) < SMALL_MOVE && std::abs(Delta.Y) < SMALL_MOVE && std::abs(Delta.Z) < SMALL_MOVE;
    if (IsSmall && NewRotation == Actor->Rotation)
        return 1;
    if (IsSmall && !Actor->BasedCount && !Actor->IsMovingBrush())
    {
        if (Actor->CollisionShape == COLLIDE_Cylinder)
            Actor->Rotation = NewRotation; // rotating an upright cylinder needs no collision test
        else
            PlaceActor(Actor, Actor->Location, NewRotation);
        return 1;
    }

    NumMoves++;
    const FCycleCounter Cycles(MoveCycles);
    const FMemScope Memory(GMem);
    FSweep Sweep(Actor, IsSmall ? FVector(0, 0, 0) : Delta);
    Sweep.Run(this, Actor);

    UBOOL HasRelevantHit = 0;
    if (Actor->bCollideWorld || Actor->bBlockActors || Actor->bBlockPlayers)
        for (const FCheckResult* Next = Sweep.Hits; Next && !Hit.Actor; Next = Next->Next)
        {
            AActor* Other = Next->Actor;
            if (bPassPawns && !Other->bStatic &&
                (Other->IsA(APawn::StaticClass()) || Other->IsA(ADecoration::StaticClass())))
                continue;
            if ((bPassBases && Actor->IsBasedOn(Other) && !StopsAtWall(Actor, Other)) ||
                Other->IsBasedOn(Actor))
                continue;
            HasRelevantHit = 1;
            if (Actor->IsBlockedBy(Other))
                Hit = *Next;
        }
    if (Hit.Time < 1 && !bNoStop)
    {
        Hit.Time = Sweep.GetMoveFraction(Hit.Time);
        if (Hit.Time <= SMALL_MOVE)
        {
            Hit.Time = 0;
            return 0;
        }
        Delta *= Hit.Time;
    }

    const FLocationWatch Start(Actor);
    TArray<FCarriedActor> Carried;
    if (Actor->BasedCount && !bTestOnly)
        Carried = MoveBasedActors(this, Actor, Delta, NewRotation);
    if (!bTestOnly && !bNoStop && Start.IsStillThere() && !Actor->IsA(APawn::StaticClass()) &&
        CheckEncroachment(Actor, Actor->Location + Delta, NewRotation, 0))
    {
        MoveBack(this, Actor, Carried);
        return 0;
    }
    if (!Start.IsStillThere())
    {
        Hit = FCheckResult();
        return !Actor->bDeleteMe;
    }

    PlaceActor(Actor, Actor->Location + Delta, NewRotation);
    const FLocationWatch End(Actor);
    if (!bTestOnly)
    {
        Bump(Actor, Hit.Actor);
        if (End.IsStillThere() && (HasRelevantHit || !Actor->bBlockActors || !Actor->bBlockPlayers))
            BeginTouches(Actor, Sweep, Delta.Size(), bPassBases);
        if (End.IsStillThere())
            Actor->EndPastTouches();
    }
    SetActorZone(Actor, bTestOnly);
    if (!End.IsStillThere()) // an event has moved the actor elsewhere: no landing and no sliding
        Hit = FCheckResult();
    return Hit.Time > 0;
    unguard;
}

void ULevel::PlaceActor(AActor* Actor, const FVector& Location, const FRotator& Rotation)
{
    RemoveFromHash(Actor);
    Actor->Location = Location;
    Actor->Rotation = Rotation;
    AddToHash(Actor);
}

UBOOL ULevel::FarMoveActor(AActor* Actor, FVector DestLocation, UBOOL bTestOnly, UBOOL bNoChecks)
{
    guard(ULevel::FarMoveActor);
    checktext(Actor, "Actor!=NULL");
    if (!CanMove(Actor))
        return 0;
    const FLocationWatch Start(Actor);
    const UBOOL IsClient = GetLevelInfo()->NetMode == NET_Client;
    if (!bNoChecks && (Actor->bCollideWorld || (Actor->bFitOnSpawn && !IsClient)) &&
        !FindSpot(Actor->GetCylinderExtent(), DestLocation, 0, 0))
        return 0;
    if (!bNoChecks && !bTestOnly && CheckEncroachment(Actor, DestLocation, Actor->Rotation, 1))
        return 0;
    if (!bTestOnly && !IsClient)
    {
        for (INT i = 0; i < Actors.Num() && Actor->BasedCount; i++)
            if (Actors(i) && Actors(i)->Base == Actor)
                Actors(i)->SetBase(nullptr, 1);
        Actor->bFarMoved = 1;
    }
    if (!Start.IsStillThere())
        return 0;

    PlaceActor(Actor, DestLocation, Actor->Rotation);
    Actor->PrevLocation = DestLocation;
    SetActorZone(Actor, bTestOnly);
    return 1;
    unguard;
}

UBOOL ULevel::DropToFloor(AActor* Actor)
{
    guard(ULevel::DropToFloor);
    checkthat(Actor);
    FCheckResult Hit;
    MoveActor(Actor, FVector(0, 0, -1000), Actor->Rotation, Hit);
    return Hit.Time < 1;
    unguard;
}
