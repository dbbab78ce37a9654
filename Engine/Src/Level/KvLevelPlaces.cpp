// Finds free locations for actors, pushes actors out of the way of moving brushes, and determines the zone
// that an actor is in.

#include "Actor/KvBrush.h"
#include "Actor/KvInfo.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "World/KvCollisionHash.h"
#include "World/KvModel.h"

// ---- Finding free locations --------------------------------------------------------------------------------

void ULevel::AdjustSpot(FVector& Adjusted, FVector TraceDest, FLOAT TraceLen, FCheckResult& Hit)
{
    guard(ULevel::AdjustSpot);
    SingleLineCheck(Hit, nullptr, TraceDest, Adjusted, TRACE_Solid);
    if (Hit.Time < 1)
        Adjusted += Hit.Normal * ((1.05f - Hit.Time) * TraceLen);
    unguard;
}

// Moves Location away from walls that are too close for a box of the size Extent: first along the axes, then
// at the corners of the box.
UBOOL ULevel::FindSpot(FVector Extent, FVector& Location, UBOOL bCheckActors, UBOOL bTryInPlace)
{
    guard(ULevel::FindSpot);
    FCheckResult Hit;
    const auto IsFree = [&](const FVector& Point)
    { return SinglePointCheck(Hit, Point, Extent, 0, GetLevelInfo(), bCheckActors); };
    if (Extent.IsZero())
        return IsFree(Location);
    if (bTryInPlace && IsFree(Location))
        return 1;

    FVector Adjusted = Location;
    for (INT Axis = 0; Axis < 3; Axis++)
        for (const INT Sign : {-1, 1})
        {
            const FLOAT Length = Extent.Component(Axis);
            FVector Dest = Adjusted;
            Dest.Component(Axis) += Sign * Length;
            AdjustSpot(Adjusted, Dest, Length, Hit);
        }
    if (IsFree(Adjusted))
    {
        Location = Adjusted;
        return 1;
    }

    for (const INT X : {-1, 1})
        for (const INT Y : {-1, 1})
            for (const INT Z : {-1, 1})
                AdjustSpot(Adjusted, Adjusted + Extent * FVector(X, Y, Z), Extent.Size() + 2, Hit);
    if ((Adjusted - Location).SizeSquared() > 1.5f * Extent.SizeSquared() || !IsFree(Adjusted))
        return 0;
    Location = Adjusted;
    return 1;
    unguard;
}

// ---- Overlap checks and pushing ----------------------------------------------------------------------------

static UBOOL IsInTheWay(AActor* Actor, const FVector& TestLocation, const FRotator& TestRotation,
                        AActor* Other)
{
    const TScopedValue<FVector> Location(Actor->Location, TestLocation);
    const TScopedValue<FRotator> Rotation(Actor->Rotation, TestRotation);
    FCheckResult Hit;
    return !Actor->GetPrimitive()->PointCheck(Hit, Actor, Other->Location, Other->GetCylinderExtent(), 0);
}

static void Turn(FLOAT& U, FLOAT& V, INT Angle)
{
    const FLOAT Sin = GMath.SinTab(Angle), Cos = GMath.CosTab(Angle), OldU = U;
    U = Cos * U - Sin * V;
    V = Cos * V + Sin * OldU;
}

// Returns the direction in which a moving brush pushes an actor: the brush's own movement, plus the movement
// that its rotation causes at the actor's location.
static FVector GetPush(const AActor* Brush, const FVector& TestLocation, const FRotator& TestRotation,
                       const AActor* Other)
{
    constexpr FLOAT TurnFactor = 10;
    const FRotator Change = TestRotation - Brush->Rotation;
    const FVector Arm = Other->Location - Brush->Location;
    FVector Turned = Arm;
    Turn(Turned.Y, Turned.Z, -Change.Roll);
    Turn(Turned.X, Turned.Z, Change.Pitch);
    Turn(Turned.X, Turned.Y, Change.Yaw);
    return TestLocation - Brush->Location + (Turned - Arm) * TurnFactor;
}

// Tracks nested pushes: a pushed actor can carry brushes, which push other actors. IsPushing tells whether a
// brush is pushing already. Such a brush must not push again, as brushes that carry each other would never
// stop.
class FPush
{
public:
    explicit FPush(const AActor* InBrush) : Brush(InBrush), Outer(std::exchange(Innermost, this)) {}
    ~FPush() { Innermost = Outer; }
    FPush(const FPush&) = delete;
    FPush& operator=(const FPush&) = delete;

    static UBOOL IsPushing(const AActor* Brush)
    {
        for (const FPush* Push = Innermost; Push; Push = Push->Outer)
            if (Push->Brush == Brush)
                return 1;
        return 0;
    }

private:
    static inline const FPush* Innermost = nullptr;
    const AActor* Brush;
    const FPush* Outer;
};

// Moves an actor out of the way of a moving brush, which is temporarily removed from the collision hash. If
// that fails, restores the actor's location.
static UBOOL PushAway(ULevel* Level, AActor* Brush, const FVector& TestLocation, const FRotator& TestRotation,
                      AActor* Other)
{
    if (FPush::IsPushing(Brush))
        return 0;
    const FPush Push(Brush);
    const FVector Start = Other->Location;
    Level->RemoveFromHash(Brush);
    Other->moveSmooth(GetPush(Brush, TestLocation, TestRotation, Other));
    const UBOOL IsAway =
        Brush->bDeleteMe || Other->bDeleteMe || !IsInTheWay(Brush, TestLocation, TestRotation, Other);
    if (!IsAway)
    {
        const FVector Point = Brush->Location;
        Brush->Location = TestLocation;
        Other->moveSmooth(Start - Other->Location); // something may have blocked a part of the push
        if (Brush->Location == TestLocation)
            Brush->Location = Point;
    }
    Level->AddToHash(Brush);
    return IsAway;
}

UBOOL ULevel::CheckEncroachment(AActor* Actor, FVector TestLocation, FRotator TestRotation,
                                UBOOL bTouchEvents)
{
    guard(ULevel::CheckEncroachment);
    checkthat(Actor);
    const UBOOL IsBrush = Actor->IsMovingBrush();
    if (!Hash || (!IsBrush && !Actor->bCollideActors && !Actor->bBlockActors && !Actor->bBlockPlayers))
        return 0;
    const FMemScope Memory(GMem);
    const FVector Start = Actor->Location;
    const auto IsStillThere = [&] { return !Actor->bDeleteMe && Actor->Location == Start; };
    const FCheckResult* Hits = Hash->ActorEncroachmentCheck(GMem, Actor, TestLocation, TestRotation, 0);
    const auto ForEachHit = [&](auto Action)
    {
        for (const FCheckResult* Hit = Hits; Hit && IsStillThere(); Hit = Hit->Next)
            if (AActor* Other = Hit->Actor; Other != Actor && Other != Actor->Level && !Other->bDeleteMe)
                if (Action(Other))
                    return 1;
        return 0;
    };

    // On a client, those who stand on a lift don't stop it on the way down. It moves a moment later than on the server,
    // which sends their locations. So they are already a little inside its floor.
    const UBOOL bLeavesRiders = TestLocation.Z < Actor->Location.Z;
    const auto IsStoppedBy = [&](AActor* Other)
    {
        if (!Actor->IsBlockedBy(Other) ||
            (bLeavesRiders && Other->Role < ROLE_Autonomous && Other->IsBasedOn(Actor)))
            return UBOOL(0);
        if (IsBrush && !Other->IsMovingBrush() && PushAway(this, Actor, TestLocation, TestRotation, Other))
            return UBOOL(0);
        return Actor->eventEncroachingOn(Other);
    };
    if (ForEachHit(IsStoppedBy))
        return 1;

    if (bTouchEvents)
        for (AActor*& Touched : Actor->Touching)
            if (Touched && IsStillThere() && !Actor->IsOverlappingAt(TestLocation, Touched))
                Actor->EndTouch(Touched, 0);
    ForEachHit(
        [&](AActor* Other)
        {
            if (Actor->IsBlockedBy(Other))
                Other->eventEncroachedBy(Actor);
            else if (bTouchEvents)
                Actor->BeginTouch(Other);
            return 0;
        });
    return Actor->bDeleteMe;
    unguard;
}

// ---- Zones -------------------------------------------------------------------------------------------------

void ULevel::SetActorZone(AActor* Actor, UBOOL bTestOnly, UBOOL bResetRegion)
{
    guard(ULevel::SetActorZone);
    checkthat(Actor);
    if (Actor->bDeleteMe)
        return;
    ALevelInfo* Info = GetLevelInfo();
    APawn* Pawn = Cast<APawn>(Actor);
    if (bResetRegion || Actor == Info)
    {
        Actor->Region = GetDefaultRegion();
        if (Pawn)
            Pawn->FootRegion = Pawn->HeadRegion = GetDefaultRegion();
    }
    if (Actor == Info)
        return;

    const FVector Point = Actor->Location;
    const auto IsStillThere = [&] { return !Actor->bDeleteMe && Actor->Location == Point; };
    const FPointRegion Region = Model->PointRegion(Info, Point);
    const UBOOL IsNewZone = Region.Zone != Actor->Region.Zone;
    if (IsNewZone && !bTestOnly)
    {
        if (Actor->Region.Zone)
            Actor->Region.Zone->eventActorLeaving(Actor);
        Actor->eventZoneChange(Region.Zone);
        if (!IsStillThere())
            return;
    }
    Actor->Region = Region;
    if (IsNewZone && !bTestOnly)
        Region.Zone->eventActorEntered(Actor);
    if (!Pawn)
        return;

    const auto Update = [&](FPointRegion& Part, FLOAT Height, auto Event)
    {
        if (!IsStillThere())
            return;
        const FPointRegion NewRegion = Model->PointRegion(Info, Point + FVector(0, 0, Height));
        if (NewRegion.Zone != Part.Zone && !bTestOnly)
            Event(NewRegion.Zone);
        if (IsStillThere())
            Part = NewRegion;
    };
    Update(Pawn->FootRegion, -Pawn->CollisionHeight,
           [&](AZoneInfo* Zone) { Pawn->eventFootZoneChange(Zone); });
    Update(Pawn->HeadRegion, Pawn->EyeHeight, [&](AZoneInfo* Zone) { Pawn->eventHeadZoneChange(Zone); });
    if (Info->NetMode != NET_Client && Pawn->PlayerReplicationInfo)
        Pawn->PlayerReplicationInfo->PlayerZone = Pawn->Region.Zone;
    unguard;
}
