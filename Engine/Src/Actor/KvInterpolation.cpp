// Movement along chains of interpolation points, for cameras, lifts and other actors.

#include "Actor/KvKeypoint.h"
#include "Level/KvLevel.h"
#include "Math/KvClosestRotation.h"
#include "World/KvPrimitive.h"

constexpr INT MAX_STOPS = 8;

static FCoords GetFrame(const FRotator& Rotation, const FVector& Point)
{
    FCoords Frame = GMath.UnitCoords / Rotation;
    Frame.Origin = Point;
    return Frame;
}

// Returns a coordinate system with its origin at Point and its axes along Forward and Up. Makes the axes
// orthonormal, as interpolated directions usually aren't.
static FCoords GetFrame(FVector Forward, FVector Up, const FVector& Point)
{
    Forward.Normalize();
    Up.Normalize();
    FVector Side = Up ^ Forward;
    Side.Normalize();
    Up = Forward ^ Side;
    Up.Normalize();
    return FCoords(Point, Forward, Side, Up);
}

// ---- Interpolation points ----------------------------------------------------------------------------------

// Returns the actor towards which the moving actor turns while it stops at this interpolation point: the one
// with the tag LookTags[Position]. Returns null if there is none.
AActor* AInterpolationPoint::FindLookActor(INT Position)
{
    const FName Tag = LookTags[Position];
    if (Tag == NAME_None)
        return nullptr;
    AActor*& Found = LookActors[Position];
    if (Found && !Found->bDeleteMe && Found->Tag == Tag)
        return Found;
    Found = nullptr;
    for (AActor* Actor : XLevel->Actors)
        if (Actor && Actor->Tag == Tag)
            return Found = Actor;
    return nullptr;
}

FRotator AInterpolationPoint::GetDesiredRotationAtPause(INT Position, FVector Location)
{
    guard(AInterpolationPoint::GetDesiredRotationAtPause);
    const AActor* Look = FindLookActor(Clamp(Position, 0, MAX_STOPS - 1));
    return Look ? (Look->Location - Location).Rotation() : Rotation;
    unguard;
}

FRotator AInterpolationPoint::GetDesiredRotationAtPosition(INT Offset, INT Position, FVector Location)
{
    guard(AInterpolationPoint::GetDesiredRotationAtPosition);
    const auto HasStop = [](const AInterpolationPoint* Point, INT Stop)
    { return Stop < MAX_STOPS && Point->PauseTimes[Stop] > 0; };

    Position = Clamp(Position, 0, MAX_STOPS - 1);
    if (Offset < 0 && Position > 0)
        return GetDesiredRotationAtPosition(Offset + 1, Position - 1, Location);
    if (Offset < 0 && !bStartOfRun && Prev && !Prev->bEndOfRun)
    {
        INT LastStop = 0;
        while (HasStop(Prev, LastStop + 1))
            LastStop++;
        return Prev->GetDesiredRotationAtPosition(Offset + 1, LastStop, Location);
    }
    for (; Offset > 0 && HasStop(this, Position + 1); Offset--)
        Position++;
    if (Offset > 0 && !bEndOfRun && Next && !Next->bStartOfRun)
        return Next->GetDesiredRotationAtPosition(Offset - 1, 0, Location);
    return GetDesiredRotationAtPause(Position, Location);
    unguard;
}

// Returns the position at the fraction Alpha of the way from the previous point to this one, on a cubic curve
// with the tangents of both points.
FCoords AInterpolationPoint::GetInterpolatedPosition(FCoords PrevFrame, FVector PrevOutTangent, FLOAT Alpha,
                                                     INT Position)
{
    guard(AInterpolationPoint::GetInterpolatedPosition);
    if (bStartOfRun)
        return GetFrame(Rotation, Location);
    const auto GetPlace = [&](FLOAT A)
    {
        const FLOAT B = 1 - A;
        return PrevFrame.Origin * (B * B * B) + (PrevFrame.Origin + PrevOutTangent) * (3 * B * B * A) +
               (Location + InTangent) * (3 * B * A * A) + Location * (A * A * A);
    };
    const FVector Point = GetPlace(Alpha);
    Position = Clamp(Position, 0, MAX_STOPS - 1);

    if (bFaceMotion)
    {
        const FLOAT Before = Alpha - 0.001f;
        return GetFrame(Before > 0 ? (Point - GetPlace(Before)).Rotation()
                        : Prev     ? Prev->Rotation
                                   : Rotation,
                        Point);
    }
    if (bSmoothRotation)
    {
        // The view turns the short way from one look to the next. This way is chosen as seen from the previous point, so
        // that it stays the same when the camera passes between two actors at which it looks.
        FRotator Looks[4], First(0, 0, 0);
        for (INT i = 0; i < 4; i++)
        {
            const FRotator Look = GetDesiredRotationAtPosition(i - 2, Position, PrevFrame.Origin);
            First = GetClosestRotation(Look, First);
            Looks[i] = GetClosestRotation(GetDesiredRotationAtPosition(i - 2, Position, Point), First);
        }
        const FLOAT T = Alpha, T2 = T * T, T3 = T2 * T;
        return GetFrame(Looks[1] * (2 * T3 - 3 * T2 + 1) + Looks[2] * (3 * T2 - 2 * T3) +
                            (Looks[2] - Looks[0]) * ((T3 - 2 * T2 + T) * 0.5f) +
                            (Looks[3] - Looks[1]) * ((T3 - T2) * 0.5f),
                        Point);
    }
    if (LookTags[Position] == NAME_None)
    {
        const FCoords Frame = GetFrame(Rotation, Point);
        const FLOAT T = bEaseRotation ? std::sqrt(Alpha) : Alpha;
        return GetFrame(Frame.XAxis * T + PrevFrame.XAxis * (1 - Alpha),
                        Frame.ZAxis * T + PrevFrame.ZAxis * (1 - Alpha), Point);
    }
    if (const AActor* Look = FindLookActor(Position))
        return GetFrame((Look->Location - Point).Rotation(), Point);
    PrevFrame.Origin = Point;
    return PrevFrame;
    unguard;
}

// ---- Movement along the path -------------------------------------------------------------------------------

// One time step of an actor's movement along interpolation points. It can cover several segments of the path.
struct FPathStep
{
    AActor* MovedActor;
    FLOAT Remaining; // seconds left in this time step
    FLOAT Speed = 0; // the actor's desired speed; if 0, the interpolation points' rates determine the speed

    // The actor's movement in the current segment of its path, which lies between two interpolation points.
    // Start is the actor's location before this movement. OldAlpha and NewAlpha are its positions in the
    // segment before and after the movement: 0 at one end and 1 at the other. NewAlpha is outside of this
    // range if the actor leaves the segment during this time step. RateFactor is the factor by which the
    // path's Rate is multiplied.
    FVector Start{0.f};
    FLOAT OldAlpha = 0, NewAlpha = 0, RateFactor = 1;

    // Returns how many seconds of this time step the actor spends in the current segment of its path.
    FLOAT GetSegmentSeconds() const;
};

FLOAT FPathStep::GetSegmentSeconds() const
{
    const FLOAT Inside = (Clamp(NewAlpha, 0.f, 1.f) - OldAlpha) / (NewAlpha - OldAlpha);
    // The result is never 0, because callers divide by it.
    return Inside > 0.001f ? Inside * Remaining : 0.001f * Remaining;
}

// Returns whether the actor still moves along the path. Call this after each event, because script can
// destroy the actor or end its movement.
UBOOL AInterpolationManager::IsInterpolating(const AActor* MovedActor) const
{
    return !bDeleteMe && Owner == MovedActor && !MovedActor->bDeleteMe;
}

FLOAT AInterpolationManager::GetDesiredSpeed(FLOAT OldSpeed) const
{
    if (Owner->InterpolateSpeed != 0)
        return Owner->InterpolateSpeed;
    if (!Target->Next)
        return OldSpeed;
    const FLOAT NextSpeed = Target->Next->PointSpeed;
    if (NextSpeed <= 0)
        return Max(Target->PointSpeed, 0.f);
    const FLOAT Base = Target->PointSpeed > 0 ? Target->PointSpeed : Owner->Velocity.Size();
    return NextSpeed * Alpha + Base * (1 - Alpha);
}

// Returns a factor for Rate, which is the number of path points that the actor passes per second. If the
// parameter Speed is greater than 0, the factor makes the actor move at this speed.
//
// If Speed is 0, the path prescribes no speed. But the tangents of the next point, Target, can still make the
// actor faster or slower on its way to this point. The factor is 1 at the beginning of the way. It changes
// evenly until the actor arrives, and is then the length of InTangent divided by the length of OutTangent. If
// both tangents have the same length, the factor stays 1.
FLOAT AInterpolationManager::GetRateFactor(FLOAT Speed) const
{
    if (Speed > 0)
        return Target->NominalSpeed > 0 ? Speed / Target->NominalSpeed : 1;
    const FLOAT In = Target->InTangent.Size(), Out = Target->OutTangent.Size();
    return In > 0 && Out > 0 ? (In / Out - 1) * Alpha + 1 : 1;
}

FCoords AInterpolationManager::GetTargetFrame(FPathStep& Step)
{
    const AInterpolationPoint* Prev = Target->Prev;
    const FCoords PrevFrame =
        Prev ? GetFrame(Prev->Rotation, Prev->Location) : GetFrame(Target->Rotation, Step.Start);
    const FVector Tangent = Prev ? Prev->OutTangent : FVector(0, 0, 0);
    FCoords Frame = Target->GetInterpolatedPosition(PrevFrame, Tangent, Alpha, Position);

    if (Target->bConstantSpeed && Step.Speed > 0 && Alpha < 1 && !Target->bStartOfRun)
    {
        constexpr FLOAT Tolerance = 0.05f;
        const FLOAT Seconds = Step.GetSegmentSeconds(), Speed = (Frame.Origin - Step.Start).Size() / Seconds;
        if (Speed > 0 && std::abs(Speed - Step.Speed) > Tolerance * Step.Speed)
        {
            Step.NewAlpha = Step.OldAlpha + Seconds * Rate * Step.RateFactor * Step.Speed / Speed;
            Alpha = Clamp(Step.NewAlpha, 0.f, 1.f);
            Frame = Target->GetInterpolatedPosition(PrevFrame, Tangent, Alpha, Position);
        }
    }
    if (const FVector Movement = Frame.Origin - Owner->Location;
        Target->bFaceMotion && !Movement.IsNearlyZero())
        Frame = GetFrame(Movement.Rotation(), Frame.Origin);
    return Frame;
}

// Returns the position and rotation of an actor that pauses at a stop of its path. The actor doesn't move
// then, but turns towards the actor that the stop names.
FCoords AInterpolationManager::GetPauseFrame() const
{
    if (const AActor* Look = Target->FindLookActor(Clamp(Position, 0, MAX_STOPS - 1)))
        return GetFrame((Look->Location - Owner->Location).Rotation(), Owner->Location);
    return GetFrame(Owner->Rotation, Owner->Location);
}

// Smooths the view's rotation, so that it follows its target with a delay.
void AInterpolationManager::SmoothRotation(FCoords& Frame, FLOAT Seconds)
{
    const FCoords Old = GetFrame(Owner->Rotation, Owner->Location);
    const FLOAT Lag = Target->Prev ? Target->Prev->RotationLag : 1;
    FVector XRate = (Frame.XAxis - LastXAxis) / Seconds, ZRate = (Frame.ZAxis - LastZAxis) / Seconds;
    LastXAxis = Frame.XAxis;
    LastZAxis = Frame.ZAxis;
    if (Lag > 0)
    {
        // In a time step longer than the delay, the view reaches its target. Otherwise, it would turn past it.
        const FLOAT Delay = Max(Lag, Seconds);
        const FVector XCatchUp = (Frame.XAxis - Old.XAxis) / Delay,
                      ZCatchUp = (Frame.ZAxis - Old.ZAxis) / Delay;
        // The view follows the movement of its target, unless it has to turn faster to reach the target.
        if ((XRate | XCatchUp) < XCatchUp.SizeSquared())
            XRate = XCatchUp;
        if ((ZRate | ZCatchUp) < ZCatchUp.SizeSquared())
            ZRate = ZCatchUp;
        const FLOAT Blend = Seconds / Delay;
        XAxisRate = XRate * Blend + XAxisRate * (1 - Blend);
        ZAxisRate = ZRate * Blend + ZAxisRate * (1 - Blend);
        Frame = GetFrame(Old.XAxis + XAxisRate * Seconds, Old.ZAxis + ZAxisRate * Seconds, Frame.Origin);
    }
    XAxisRate = (Frame.XAxis - Old.XAxis) / Seconds;
    ZAxisRate = (Frame.ZAxis - Old.ZAxis) / Seconds;
}

// Moves the actor within one segment of its path, or lets it pause. Returns whether the segment is finished.
UBOOL AInterpolationManager::MoveAlongSegment(FPathStep& Step)
{
    Step.Start = Step.MovedActor->Location;
    Step.OldAlpha = Alpha;
    const UBOOL IsPausing = PauseTime > 0;
    UBOOL IsOver = 0;
    FCoords Frame;
    FLOAT Seconds = Step.Remaining;
    if (IsPausing)
    {
        Step.Speed = Step.NewAlpha = Alpha = 0;
        PauseTimeLeft -= Step.Remaining;
        if (PauseTimeLeft < 0)
        {
            PauseTimeLeft = Step.Remaining = 0;
            IsOver = 1;
        }
        eventUpdateCamera((PauseTime - PauseTimeLeft) / PauseTime);
        if (!IsInterpolating(Step.MovedActor) || !Target)
            return IsOver;
        Frame = GetPauseFrame();
    }
    else
    {
        Step.Speed = GetDesiredSpeed(Step.Speed);
        Step.RateFactor = GetRateFactor(Step.Speed);
        Step.NewAlpha = Alpha + Step.RateFactor * Rate * Step.Remaining;
        Alpha = Clamp(Step.NewAlpha, 0.f, 1.f);
        eventUpdateCamera(Step.OldAlpha);
        if (!IsInterpolating(Step.MovedActor) || !Target)
            return 0;
        Frame = GetTargetFrame(Step);
        Seconds = Step.GetSegmentSeconds();
    }
    if (!Target->bSmoothRotation)
        SmoothRotation(Frame, Seconds);
    FCheckResult Hit;
    XLevel->MoveActor(Step.MovedActor, Frame.Origin - Step.MovedActor->Location,
                      Step.MovedActor->bKeepRotation ? Step.MovedActor->Rotation : Frame.OrthoRotation(),
                      Hit);

    const FLOAT Overshoot = Rate > 0 ? Step.NewAlpha - 1 : -Step.NewAlpha;
    if (Overshoot > 0)
    {
        Alpha = Rate > 0 ? 0 : 1;
        Step.Remaining *= Overshoot / std::abs(Step.NewAlpha - Step.OldAlpha);
        return 1;
    }
    if (!IsOver)
        Step.Remaining = 0;
    return IsOver;
}

void AInterpolationManager::performPhysics(FLOAT DeltaSeconds)
{
    guard(AInterpolationManager::performPhysics);
    if (!Owner || Owner->bDeleteMe)
    {
        XLevel->DestroyActor(this);
        return;
    }
    if (!(DeltaSeconds > 0))
        return;
    // maximum number of path segments per tick, so that huge speeds don't freeze the game
    constexpr INT MaxSegments = 64;
    AActor* MovedActor = Owner;
    FVector StepStart = MovedActor->Location;
    const FVector OldVelocity = MovedActor->Velocity;
    FPathStep Step{MovedActor, DeltaSeconds};
    for (INT i = 0; i < MaxSegments && Rate != 0 && MovedActor->bKeyInterpolating && Step.Remaining > 0; i++)
    {
        if (Target)
        {
            const UBOOL IsOver = MoveAlongSegment(Step);
            if (IsInterpolating(MovedActor) && IsOver && Target)
                Target->eventInterpolateEnd(this, Rate > 0);
            if (!IsInterpolating(MovedActor))
                return;
            if (!IsOver)
                continue;
        }
        else
        {
            eventFinishedInterpolation(nullptr);
            Step.Remaining = 0;
        }
        if (bResetStart)
        {
            bResetStart = 0;
            StepStart = Step.Start = MovedActor->Location;
        }
        MovedActor->Velocity = (MovedActor->Location - Step.Start) / DeltaSeconds;
        if (Step.Speed <= MovedActor->Velocity.Size())
            Step.Remaining = 0;
    }
    if (!MovedActor->bDeleteMe)
        LimitSpeed(MovedActor, Step.Speed, StepStart, OldVelocity, DeltaSeconds);
    unguard;
}

// Moves an actor back a little if it has moved faster than the desired speed.
void AInterpolationManager::LimitSpeed(AActor* MovedActor, FLOAT Speed, const FVector& StepStart,
                                       const FVector& OldVelocity, FLOAT DeltaSeconds)
{
    constexpr FLOAT Tolerance = 1.05f;
    FVector Movement = MovedActor->Location - StepStart;
    if (Speed > 0 && Movement.Size() > Tolerance * Speed * DeltaSeconds)
    {
        Movement *= Speed * DeltaSeconds / Movement.Size();
        FCheckResult Hit;
        XLevel->MoveActor(MovedActor, StepStart + Movement - MovedActor->Location, MovedActor->Rotation, Hit);
    }
    MovedActor->Velocity = Movement / DeltaSeconds;
    MovedActor->Acceleration = (MovedActor->Velocity - OldVelocity) / DeltaSeconds;
}
