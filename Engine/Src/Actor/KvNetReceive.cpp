// Values from the network are written straight into an actor. What only its level may change is put back then, and changed
// again in the proper way: the world must know where an actor is, and others want to hear of it.

#include "Actor/KvBrush.h"
#include "Actor/KvInfo.h"
#include "Actor/KvInventory.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "Net/KvNetConnection.h"
#include "Net/KvNetDriver.h"
#include "World/KvPrimitive.h"

// One actor at a time receives values.
struct FReceivedState
{
    FVector Location;
    FRotator Rotation;
    AActor* Base;
    AActor* Owner;
    AInventory* Inventory;
    UBOOL bCollideActors;
    FLOAT CollisionRadius, CollisionHeight;
    FPlane SimAnim;
    FVector SimInterpolate; // a mover's
    INT Ping;               // a player's
};
static FReceivedState GSaved;

static FReceivedState GetState(const AActor* Actor)
{
    FReceivedState State = {};
    State.Location = Actor->Location;
    State.Rotation = Actor->Rotation;
    State.Base = Actor->Base;
    State.Owner = Actor->Owner;
    State.Inventory = Actor->Inventory;
    State.bCollideActors = Actor->bCollideActors;
    State.CollisionRadius = Actor->CollisionRadius;
    State.CollisionHeight = Actor->CollisionHeight;
    State.SimAnim = Actor->SimAnim;
    return State;
}

template<class T>
static UBOOL IsSame(const T& A, const T& B)
{
    return std::memcmp(static_cast<const void*>(&A), static_cast<const void*>(&B), sizeof(T)) == 0;
}

void AActor::PreNetReceive()
{
    GSaved = GetState(this);
    XLevel->RemoveFromHash(this);
}

// ---- Animation and places ----------------------------------------------------------------------------------

// Whole numbers stand for fractions. A negative end means a loop.
static void ApplySimAnim(AActor* Actor)
{
    Actor->AnimPosition = Actor->SimAnim.X * 0.0001f;
    Actor->AnimSpeed = Actor->SimAnim.Y * 0.0002f;
    Actor->TweenSpeed = Actor->SimAnim.Z * 0.001f;
    const FLOAT End = Actor->SimAnim.W * 0.0001f;
    Actor->bAnimLooping = End < 0;
    Actor->AnimEndPosition = std::fabs(End);
    if (Actor->bAnimLooping && Actor->bPawnActor)
        Actor->AnimMinRate = Max(Actor->AnimMinRate, 0.5f);
}

// Other players' pawns go on as they did until news come. Small errors are made up for little by little.
static void Approach(APawn* Pawn, const FVector& Place)
{
    constexpr FLOAT SmallError = 40;
    const FVector Way = Place - Pawn->Location;
    if (Way.SizeSquared() <= SmallError * SmallError)
    {
        Pawn->XLevel->FarMoveActor(Pawn, Pawn->Location + Way * 0.15f, 0, 1);
        return;
    }
    Pawn->moveSmooth(Way * 0.35f);
    if (Pawn->bDeleteMe)
        return;
    const FVector Rest = Place - Pawn->Location;
    if (Rest.SizeSquared() > 0.75f * Way.SizeSquared()) // something is in the way
        Pawn->XLevel->FarMoveActor(Pawn, Pawn->Location + Rest * 0.5f, 0, 1);
}

static void MoveToReceived(AActor* Actor, const FVector& Place)
{
    constexpr FLOAT LargeError = 100;
    APawn* Pawn = Cast<APawn>(Actor);
    if (Pawn && Pawn->Role == ROLE_Simulated && !Pawn->Velocity.IsNearlyZero() &&
        (Place - Pawn->Location).SizeSquared() < LargeError * LargeError)
        Approach(Pawn, Place);
    else
        Actor->XLevel->FarMoveActor(Actor, Place, 0, 1);
}

// Whether a chain of things that a pawn carries has no end: then who takes two steps at a time catches up.
static UBOOL IsRing(const AInventory* First)
{
    const AInventory* Slow = First;
    for (const AInventory* Fast = First; Fast && Fast->Inventory; Slow = Slow->Inventory)
    {
        Fast = Fast->Inventory->Inventory;
        if (Fast && Fast == Slow->Inventory)
            return 1;
    }
    return 0;
}

static void ChangeBase(AActor* Actor, AActor* NewBase)
{
    Actor->eventBump(NewBase);
    if (NewBase && !NewBase->bDeleteMe)
        NewBase->eventBump(Actor);
    Actor->SetBase(NewBase, 1);
}

// ---- All actors --------------------------------------------------------------------------------------------

// Each event may destroy the actor.
void AActor::PostNetReceive()
{
    guard(AActor::PostNetReceive);
    const FReceivedState Old = GSaved, New = GetState(this);
    Location = Old.Location;
    Rotation = Old.Rotation;
    Base = Old.Base;
    bCollideActors = Old.bCollideActors;
    CollisionRadius = Old.CollisionRadius;
    CollisionHeight = Old.CollisionHeight;
    XLevel->AddToHash(this);
    // On a ring every walk would go on forever.
    if (Owner != Old.Owner && Owner && Owner->IsOwnedBy(this))
        Owner = Old.Owner;
    if (Inventory != Old.Inventory && IsRing(Inventory))
        Inventory = Old.Inventory;

    if (!IsSame(New.SimAnim, Old.SimAnim))
        ApplySimAnim(this);
    if (!IsSame(New.Location, Location))
        MoveToReceived(this, New.Location);
    if (!bDeleteMe && !IsSame(New.Rotation, Rotation))
    {
        FCheckResult Hit;
        XLevel->MoveActor(this, FVector(0, 0, 0), New.Rotation, Hit);
    }
    if (!bDeleteMe && (New.CollisionRadius != CollisionRadius || New.CollisionHeight != CollisionHeight))
        SetCollisionSize(New.CollisionRadius, New.CollisionHeight);
    if (!bDeleteMe && New.bCollideActors != UBOOL(bCollideActors))
        SetCollision(New.bCollideActors, bBlockActors, bBlockPlayers);
    if (!bDeleteMe && New.Base != Base)
        ChangeBase(this, New.Base);
    bFarMoved = 0;
    unguard;
}

// ---- Movers ------------------------------------------------------------------------------------------------

void AMover::PreNetReceive()
{
    Super::PreNetReceive();
    GSaved.SimInterpolate = SimInterpolate;
}

// The server tells the start of a move, and the mover repeats it.
void AMover::PostNetReceive()
{
    guard(AMover::PostNetReceive);
    const UBOOL HasStarted = !IsSame(SimInterpolate, GSaved.SimInterpolate);
    Super::PostNetReceive();
    if (!HasStarted || bDeleteMe)
        return;
    MoveAlpha = SimInterpolate.X * 0.01f;
    MoveRate = SimInterpolate.Y * 0.01f;
    MoveFromPos = SimOldPos;
    MoveFromRot = FRotator(SimOldRotPitch, SimOldRotYaw, SimOldRotRoll);
    const INT Keys = appTrunc(SimInterpolate.Z);
    TargetKey = BYTE(Keys);
    StartKey = BYTE(Keys >> 8);
    setPhysics(PHYS_MovingBrush);
    bKeyInterpolating = 1;
    unguard;
}

// ---- Players -----------------------------------------------------------------------------------------------

void APlayerPawn::PostNetReceive()
{
    guard(APlayerPawn::PostNetReceive);
    Super::PostNetReceive();
    if (const UNetDriver* Demo = XLevel->DemoRecDriver; Demo && Demo->ServerConnection)
    {
        ViewRotation.Pitch = DemoViewPitch;
        ViewRotation.Yaw = DemoViewYaw;
    }
    unguard;
}

// A value that no ping has tells whether a new one came.
void APlayerReplicationInfo::PreNetReceive()
{
    Super::PreNetReceive();
    GSaved.Ping = std::exchange(Ping, MININT);
}

// The player here doesn't count the way that the news of his ping took.
void APlayerReplicationInfo::PostNetReceive()
{
    guard(APlayerReplicationInfo::PostNetReceive);
    const UNetConnection* Server = XLevel->NetDriver ? XLevel->NetDriver->ServerConnection : nullptr;
    if (Ping == MININT)
        Ping = GSaved.Ping;
    else if (Level->NetMode == NET_Client)
    {
        if (Server && Server->Actor && Server->Actor->PlayerReplicationInfo == this)
            Ping -= appRound(500 * Server->AverageLag);
        Ping = Max(Ping, 0);
    }
    Super::PostNetReceive();
    unguard;
}
