// Movers: their key positions in the editor and after loading, and the movement between keys.

#include "Actor/KvBrush.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "World/KvBrushTracker.h"
#include "World/KvModel.h"

constexpr BYTE LAST_KEY = 7;
constexpr BYTE NO_RAYTRACE_KEY = 255;

void AMover::Spawned()
{
    guard(AMover::Spawned);
    Super::Spawned();
    KeyBase = Location;
    KeyBaseRot = Rotation;
    unguard;
}

// Sets SavedPos and SavedRot to impossible values, so that the first update of the level's BSP tree finds
// that the mover has moved.
void AMover::PostLoad()
{
    guard(AMover::PostLoad);
    Super::PostLoad();
    SavedPos = FVector(-12345.f);
    SavedRot = FRotator(123, 456, 789);
    if (Brush && Brush->Polys)
        for (INT i = 0; i < Brush->Polys->PolyArray.Num(); i++)
            Brush->Polys->PolyArray(i).iLink = i;
    unguard;
}

// ---- Key frame editing -------------------------------------------------------------------------------------

// Called after the user has moved the mover in the editor. Stores the new position in the key at which the
// editor shows it. If this is the first key, all others move by the same distance.
void AMover::PostEditMove()
{
    guard(AMover::PostEditMove);
    TargetKey = Min(TargetKey, LAST_KEY);
    if (TargetKey == 0)
    {
        KeyBase = Location - MoveFromPos;
        KeyBaseRot = Rotation - MoveFromRot;
    }
    else
    {
        MoveFromPos = KeyOffsets[TargetKey] = Location - (KeyBase + KeyOffsets[0]);
        MoveFromRot = KeyTurns[TargetKey] = Rotation - KeyTurns[0] - KeyBaseRot;
    }
    Location = KeyBase + KeyOffsets[TargetKey];
    unguard;
}

void AMover::PostEditChange()
{
    guard(AMover::PostEditChange);
    Super::PostEditChange();
    TargetKey = Min(TargetKey, LAST_KEY);
    // The editor shows the mover at the key TargetKey. The user may have just selected another one, so the
    // lines below move the mover there. MoveFromPos is the offset of the key at which the mover was shown
    // until now, and Location is still the location there. So the difference of the two is the base position.
    KeyBase = Location - MoveFromPos;
    KeyBaseRot = Rotation - MoveFromRot;
    MoveFromPos = KeyOffsets[TargetKey];
    MoveFromRot = KeyTurns[TargetKey];
    Location = KeyBase + MoveFromPos;
    Rotation = KeyBaseRot + MoveFromRot;
    PostEditMove();
    unguard;
}

// ---- Placement for light raytracing ------------------------------------------------------------------------

void AMover::PlaceAtKey(BYTE& Key)
{
    Key = Min(Key, LAST_KEY);
    XLevel->PlaceActor(this, KeyBase + KeyOffsets[Key], KeyBaseRot + KeyTurns[Key]);
    if (XLevel->BrushTracker)
        XLevel->BrushTracker->Update(this);
}

void AMover::SetWorldRaytraceKey()
{
    guard(AMover::SetWorldRaytraceKey);
    if (WorldRaytraceKey != NO_RAYTRACE_KEY)
        PlaceAtKey(WorldRaytraceKey);
    else if (XLevel->BrushTracker)
        XLevel->BrushTracker->Flush(this);
    unguard;
}

void AMover::SetBrushRaytraceKey()
{
    guard(AMover::SetBrushRaytraceKey);
    PlaceAtKey(BrushRaytraceKey);
    unguard;
}

void AMover::PreRaytrace()
{
    SavedPos = FVector(0, 0, 0);
    SavedRot = FRotator(0, 0, 0);
}

void AMover::PostRaytrace()
{
    guard(AMover::PostRaytrace);
    PreRaytrace();
    PlaceAtKey(TargetKey);
    unguard;
}

// ---- Movement between key frames ---------------------------------------------------------------------------

static FLOAT GetFractionOr(FLOAT Part, FLOAT Default)
{
    return Part > 0 && Part < 1 ? Part : Default;
}

// Returns which fraction of its way a bouncing mover has covered after the fraction Alpha of its time. The
// mover reaches the end of its way early. In the remaining time it bounces back a few times, each time half
// as far as before.
static FLOAT GetBounce(const AMover* Mover, FLOAT Alpha)
{
    const INT Count = Max<INT>(Mover->BounceCount, 1);
    const FLOAT Arrival =
        GetFractionOr((Mover->MoveDuration - Mover->BounceTime) / Mover->MoveDuration, 0.75f);
    if (Alpha <= Arrival)
        return Alpha / Arrival;
    const FLOAT Step = (1 - Arrival) / (2 * Count);
    FLOAT Depth = GetFractionOr(Mover->BounceHeight, 0.1f);
    for (INT i = 0; i < Count; i++, Depth *= 0.5f)
    {
        const FLOAT Distance = std::abs(Alpha - (Arrival + (2 * i + 1) * Step));
        if (Distance <= Step)
            return 1 - Depth + Depth * Distance / Step;
    }
    return 1;
}

// Returns which fraction of the way to its target key the mover has covered, after the fraction Alpha of the
// move's time. Depending on GlideKind, the mover moves evenly, starts and stops gently, or bounces back when
// it arrives. It bounces only at its first and last key.
static FLOAT GetGlide(const AMover* Mover, FLOAT Alpha)
{
    const UBOOL IsAtEnd = Mover->StartKey < Mover->TargetKey   ? Mover->TargetKey == Mover->KeyCount - 1
                          : Mover->StartKey > Mover->TargetKey ? Mover->TargetKey == 0
                                                               : 1;
    if (Mover->GlideKind == GLIDE_Smooth)
        return 3 * Alpha * Alpha - 2 * Alpha * Alpha * Alpha;
    return Mover->GlideKind == GLIDE_Bounce && IsAtEnd ? GetBounce(Mover, Alpha) : Alpha;
}

// Lets a mover with bCollideWorld fall while it moves to the key Key. The start and the end of the current
// movement are lowered by the same distance. Returns whether the mover has fallen.
UBOOL AMover::Fall(FLOAT DeltaTime, INT Key)
{
    if (!bCollideWorld || !Region.Zone || Region.Zone->ZoneGravity.IsZero())
        return 0;
    const FVector Gravity = Region.Zone->ZoneGravity;
    const FVector Delta =
        Gravity * (DeltaTime * ((Gravity | Velocity) / (Gravity | Gravity)) + 0.5f * DeltaTime * DeltaTime);
    Velocity += Gravity * DeltaTime;

    const FVector Start = Location;
    FCheckResult Hit;
    XLevel->MoveActor(this, Delta, Rotation, Hit);
    if (bDeleteMe)
        return 0;
    if (Hit.Time <= 0)
    {
        FindBase();
        return 0;
    }
    KeyOffsets[Key] += Location - Start;
    MoveFromPos += Location - Start;
    return 1;
}

// Moves the mover towards its target key, and reduces DeltaTime to the time that is left after the arrival.
// In that time, the mover can make the next move, which script starts on arrival.
void AMover::MoveToKey(FLOAT& DeltaTime)
{
    const INT Key = Min(TargetKey, LAST_KEY);
    const UBOOL HasFallen = Fall(DeltaTime, Key);
    if (bDeleteMe)
        return;
    FLOAT NewAlpha = MoveAlpha + DeltaTime * MoveRate;
    if (NewAlpha <= 1 || MoveAlpha >= 1)
        DeltaTime = 0;
    else
        DeltaTime *= (NewAlpha - 1) / (NewAlpha - MoveAlpha);
    NewAlpha = Min(NewAlpha, 1.f);

    const FLOAT Glide = GetGlide(this, NewAlpha);
    const FVector Point = MoveFromPos + (KeyBase + KeyOffsets[Key] - MoveFromPos) * Glide;
    FCheckResult Hit;
    if (XLevel->MoveActor(this, Point - Location,
                          MoveFromRot + (KeyTurns[Key] + KeyBaseRot - MoveFromRot) * Glide, Hit))
        MoveAlpha = Hit.Time < 1 ? MoveAlpha + (NewAlpha - MoveAlpha) * Hit.Time : NewAlpha;
    else
        DeltaTime = 0;
    if (HasFallen || bDeleteMe)
        return;
    if (Hit.Time < 1)
    {
        bKeyInterpolating = 0;
        BlockedLocation = Hit.Location;
        BlockedNormal = Hit.Normal;
    }
    else if (MoveAlpha >= 1)
    {
        bKeyInterpolating = 0;
        eventKeyFrameReached();
    }
}

void AActor::physMovingBrush(FLOAT DeltaTime)
{
    guard(physMovingBrush);
    // maximum number of moves per tick, so that very short moves don't freeze the game
    constexpr INT MaxMoves = 64;
    if (AMover* Mover = Cast<AMover>(this))
        for (INT i = 0; i < MaxMoves && bKeyInterpolating && DeltaTime > 0 && !bDeleteMe; i++)
            Mover->MoveToKey(DeltaTime);
    unguard;
}
