// Applies the property values that an actor receives from the network. They are first written directly into
// the actor. Some values may change only through the level, which then updates the collision hash and raises
// events. These are reset to their old values, and set again through the level.

#include "Actor/KvBrush.h"
#include "Actor/KvInfo.h"
#include "Actor/KvInventory.h"
#include "Actor/KvPawn.h"
#include "Actor/KvScriptList.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "Net/KvNetConnection.h"
#include "Net/KvNetDriver.h"
#include "World/KvPrimitive.h"

// The actor's values before the update from the network. They are stored in GSaved, as only one actor
// receives at a time.
struct FReplicatedState
{
    FVector Location;
    FRotator Rotation;
    AActor* Base;
    AActor* Owner;
    AInventory* Inventory;
    UBOOL CollidesWithActors;
    FLOAT CollisionRadius, CollisionHeight;
    FPlane SimAnim;
    FVector SimInterpolate; // this member is only used for movers
    INT Ping;               // this member is only used for player replication infos
};
static FReplicatedState GSaved;

static FReplicatedState GetState(const AActor* Actor)
{
    FReplicatedState State = {};
    State.Location = Actor->Location;
    State.Rotation = Actor->Rotation;
    State.Base = Actor->Base;
    State.Owner = Actor->Owner;
    State.Inventory = Actor->Inventory;
    State.CollidesWithActors = Actor->bCollideActors;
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

// ---- Animation, location, inventory and base ---------------------------------------------------------------

// Applies the animation that the server has sent as scaled integers in SimAnim. A negative end position
// stands for a looping animation.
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

// Moves another player's pawn towards its received location. The pawn is extrapolated between updates, so
// small errors are corrected gradually.
static void Approach(APawn* Pawn, const FVector& Point)
{
    constexpr FLOAT SmallError = 40;
    const FVector Offset = Point - Pawn->Location;
    if (Offset.SizeSquared() <= SmallError * SmallError)
    {
        Pawn->XLevel->FarMoveActor(Pawn, Pawn->Location + Offset * 0.15f, 0, 1);
        return;
    }
    Pawn->moveSmooth(Offset * 0.35f);
    if (Pawn->bDeleteMe)
        return;
    const FVector Remaining = Point - Pawn->Location;
    // The pawn has hardly moved, so an obstacle blocks it. The received location is the right one, because
    // the server decides where pawns are. So the pawn is moved through the obstacle.
    if (Remaining.SizeSquared() > 0.75f * Offset.SizeSquared())
        Pawn->XLevel->FarMoveActor(Pawn, Pawn->Location + Remaining * 0.5f, 0, 1);
}

constexpr FLOAT LargeError = 100;

static void MoveToReceived(AActor* Actor, const FVector& Point)
{
    APawn* Pawn = Actor->Role == ROLE_Simulated ? Cast<APawn>(Actor) : nullptr;
    if (Pawn)
        Pawn->Destination = Point; // for FinishApproach. Otherwise, only the server uses this member
    if (Pawn && !Pawn->Velocity.IsNearlyZero() &&
        (Point - Pawn->Location).SizeSquared() < LargeError * LargeError)
        Approach(Pawn, Point);
    else
        Actor->XLevel->FarMoveActor(Actor, Point, 0, 1);
}

// Moves another player's pawn that has stopped to the location that was received last. The server doesn't send this
// location again, so the rest of the error would stay until the pawn walks on.
static void FinishApproach(AActor* Actor)
{
    // The server sends locations as whole numbers, so the pawn can stand slightly beside them.
    constexpr FLOAT Unseen = 2;
    const APawn* Pawn = Actor->Role == ROLE_Simulated ? Cast<APawn>(Actor) : nullptr;
    if (!Pawn || !Pawn->Velocity.IsNearlyZero() || Pawn->Destination == FVector(0, 0, 0))
        return;
    const FLOAT Error2 = (Pawn->Destination - Pawn->Location).SizeSquared();
    if (Error2 > Unseen * Unseen && Error2 < LargeError * LargeError)
        Actor->XLevel->FarMoveActor(Actor, Pawn->Destination, 0, 1);
}

static void ChangeBase(AActor* Actor, AActor* NewBase)
{
    Actor->eventBump(NewBase);
    if (NewBase && !NewBase->bDeleteMe)
        NewBase->eventBump(Actor);
    Actor->SetBase(NewBase, 1);
}

// ---- Updates common to all actors --------------------------------------------------------------------------

// Applies received values that affect other parts of the level, such as location, collision size and base.
// The network code has written them directly into the actor. This function restores the old values, then sets
// the new ones through the functions that also update the collision hash and raise events. Checks bDeleteMe
// after each event, because events can destroy the actor.
void AActor::PostNetReceive()
{
    guard(AActor::PostNetReceive);
    const FReplicatedState Old = GSaved, New = GetState(this);
    Location = Old.Location;
    Rotation = Old.Rotation;
    Base = Old.Base;
    bCollideActors = Old.CollidesWithActors;
    CollisionRadius = Old.CollisionRadius;
    CollisionHeight = Old.CollisionHeight;
    XLevel->AddToHash(this);
    // Refuses an owner that itself belongs to this actor, directly or through other owners. Otherwise, code
    // that follows the owners from actor to actor would never end.
    if (Owner != Old.Owner && Owner && Owner->IsOwnedBy(this))
        Owner = Old.Owner;
    // If the list of inventory leads back to this actor, the link to it is outdated, and its new value is on its way.
    if (Inventory != Old.Inventory)
        for (AInventory* Item : GetScriptList(Inventory, &AActor::Inventory))
            if (Item->Inventory == this)
                Item->Inventory = nullptr;

    if (!IsSame(New.SimAnim, Old.SimAnim))
        ApplySimAnim(this);
    if (!IsSame(New.Location, Location))
        MoveToReceived(this, New.Location);
    else
        FinishApproach(this);
    if (!bDeleteMe && !IsSame(New.Rotation, Rotation))
    {
        FCheckResult Hit;
        XLevel->MoveActor(this, FVector(0, 0, 0), New.Rotation, Hit);
    }
    if (!bDeleteMe && (New.CollisionRadius != CollisionRadius || New.CollisionHeight != CollisionHeight))
        SetCollisionSize(New.CollisionRadius, New.CollisionHeight);
    if (!bDeleteMe && New.CollidesWithActors != UBOOL(bCollideActors))
        SetCollision(New.CollidesWithActors, bBlockActors, bBlockPlayers);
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

// Starts a mover's movement on a client. The server sends only the start of the movement, and the client
// simulates the rest.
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

// ---- Player views and pings --------------------------------------------------------------------------------

void APlayerPawn::PostNetReceive()
{
    guard(APlayerPawn::PostNetReceive);
    Super::PostNetReceive();
    if (XLevel->IsPlayingDemo())
    {
        ViewRotation.Pitch = DemoViewPitch;
        ViewRotation.Yaw = DemoViewYaw;
    }
    unguard;
}

// Sets Ping to an impossible value before the update, so that PostNetReceive can tell whether a new ping has
// arrived.
void APlayerReplicationInfo::PreNetReceive()
{
    Super::PreNetReceive();
    GSaved.Ping = std::exchange(Ping, MININT);
}

// Converts a new ping of this machine's own player to the time for one direction. The server sends the round
// trip time: how many milliseconds data takes from the server to the player and back. This function subtracts
// half of the round trip time that the client itself has measured. For example, if both have measured 100 ms,
// the ping becomes 50. The pings of other players remain round trip times.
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
