// Rotators and coordinate systems.

#include "Math/KvClosestRotation.h"

// Functions for rotators

static INT AddBoundedAngle(INT Angle, INT Delta)
{
    constexpr INT Turn = 0x10000, Quarter = 0x4000;
    if (Delta < 0 && (Delta <= -Turn || Delta <= -((Angle + Quarter) & 0xFFFF)))
        return Turn - Quarter;
    if (Delta > 0 && (Delta >= Turn || Delta >= ((Quarter - Angle) & 0xFFFF)))
        return Quarter;
    return (Angle + Delta) & 0xFFFF;
}

FRotator FRotator::AddBounded(INT DeltaPitch, INT DeltaYaw, INT DeltaRoll)
{
    return *this =
               FRotator(AddBoundedAngle(Pitch, DeltaPitch), Yaw + DeltaYaw, AddBoundedAngle(Roll, DeltaRoll));
}

FRotator FRotator::GridSnap(const FRotator& Grid) const
{
    const FVector Snapped = FVector(Pitch, Yaw, Roll).GridSnap(FVector(Grid.Pitch, Grid.Yaw, Grid.Roll));
    return FRotator(appRound(Snapped.X), appRound(Snapped.Y), appRound(Snapped.Z));
}

// Coordinate systems that are rotated about a single axis. A negated sine gives the inverse rotation.

static FCoords YawCoords(FLOAT Sin, FLOAT Cos)
{
    return FCoords(FVector(0.f), FVector(Cos, Sin, 0.f), FVector(-Sin, Cos, 0.f), FVector(0.f, 0.f, 1.f));
}
static FCoords PitchCoords(FLOAT Sin, FLOAT Cos)
{
    return FCoords(FVector(0.f), FVector(Cos, 0.f, Sin), FVector(0.f, 1.f, 0.f), FVector(-Sin, 0.f, Cos));
}
static FCoords RollCoords(FLOAT Sin, FLOAT Cos)
{
    return FCoords(FVector(0.f), FVector(1.f, 0.f, 0.f), FVector(0.f, Cos, -Sin), FVector(0.f, Sin, Cos));
}

FCoords& FCoords::operator*=(const FRotator& R)
{
    *this *= YawCoords(GMath.SinTab(R.Yaw), GMath.CosTab(R.Yaw));
    *this *= PitchCoords(GMath.SinTab(R.Pitch), GMath.CosTab(R.Pitch));
    return *this *= RollCoords(GMath.SinTab(R.Roll), GMath.CosTab(R.Roll));
}

FCoords& FCoords::operator/=(const FRotator& R)
{
    *this *= RollCoords(-GMath.SinTab(R.Roll), GMath.CosTab(R.Roll));
    *this *= PitchCoords(-GMath.SinTab(R.Pitch), GMath.CosTab(R.Pitch));
    return *this *= YawCoords(-GMath.SinTab(R.Yaw), GMath.CosTab(R.Yaw));
}

// Returns a rotator's direction: the rotated X axis, on which roll has no influence.
FVector FRotator::Vector() const
{
    return GMath.UnitCoords.XAxis.TransformVectorBy(PitchCoords(-GMath.SinTab(Pitch), GMath.CosTab(Pitch)))
        .TransformVectorBy(YawCoords(-GMath.SinTab(Yaw), GMath.CosTab(Yaw)));
}

// Functions that transform a coordinate system

FCoords& FCoords::operator*=(const FCoords& C)
{
    return *this = FCoords(Origin.TransformPointBy(C), XAxis.TransformVectorBy(C), YAxis.TransformVectorBy(C),
                           ZAxis.TransformVectorBy(C));
}

FCoords& FCoords::operator/=(const FCoords& C)
{
    return *this = FCoords(Origin.TransformPointFrom(C), XAxis.TransformVectorFrom(C),
                           YAxis.TransformVectorFrom(C), ZAxis.TransformVectorFrom(C));
}

FCoords& FCoords::operator*=(const FVector& V)
{
    Origin -= V;
    return *this;
}

FCoords& FCoords::operator/=(const FVector& V)
{
    Origin += V;
    return *this;
}

// Functions that scale a coordinate system

// Returns the shear that a scale's shear rate stands for. Rates from 0 to 0.05 give no shear, and rates from
// 0.55 to 0.65 give a shear of 0.5. So the user gets these two common shears without typing an exact rate.
// All other rates are reduced by 0.05 or 0.15, so that the shear grows without jumps. Negative rates give
// negative shears.
static FLOAT SnapSheer(FLOAT Rate)
{
    const FLOAT Size = std::abs(Rate);
    const FLOAT Snapped = Size > 0.65f   ? Size - 0.15f
                          : Size > 0.55f ? 0.5f
                          : Size > 0.05f ? Size - 0.05f
                                         : 0.f;
    return std::copysign(Snapped, Rate);
}

static FCoords SheerCoords(ESheerAxis SheerAxis, FLOAT Rate)
{
    struct FElement
    {
        FVector FCoords::*Axis;
        FLOAT FVector::*Component;
    };
    static constexpr FElement Elements[] = {{&FCoords::XAxis, &FVector::Y}, {&FCoords::XAxis, &FVector::Z},
                                            {&FCoords::YAxis, &FVector::X}, {&FCoords::YAxis, &FVector::Z},
                                            {&FCoords::ZAxis, &FVector::X}, {&FCoords::ZAxis, &FVector::Y}};
    FCoords Result = GMath.UnitCoords;
    if (SheerAxis >= SHEER_XY && SheerAxis <= SHEER_ZY)
    {
        const FElement& Element = Elements[SheerAxis - SHEER_XY];
        Result.*Element.Axis.*Element.Component = Rate;
    }
    return Result;
}

FCoords& FCoords::operator*=(const FScale& S)
{
    *this *= SheerCoords(S.SheerAxis, SnapSheer(S.SheerRate));
    XAxis *= S.Scale;
    YAxis *= S.Scale;
    ZAxis *= S.Scale;
    Origin /= S.Scale;
    return *this;
}

FCoords& FCoords::operator/=(const FScale& S)
{
    XAxis /= S.Scale;
    YAxis /= S.Scale;
    ZAxis /= S.Scale;
    Origin *= S.Scale;
    return *this *= SheerCoords(S.SheerAxis, -SnapSheer(S.SheerRate));
}

// Functions that invert a coordinate system

FCoords FCoords::Transpose() const
{
    return FCoords(-Origin.TransformVectorBy(*this), FVector(XAxis.X, YAxis.X, ZAxis.X),
                   FVector(XAxis.Y, YAxis.Y, ZAxis.Y), FVector(XAxis.Z, YAxis.Z, ZAxis.Z));
}

FCoords FCoords::Inverse() const
{
    const FVector YZ = YAxis ^ ZAxis, ZX = ZAxis ^ XAxis, XY = XAxis ^ YAxis;
    const FVector Det(XAxis | YZ);
    const FVector X = FVector(YZ.X, ZX.X, XY.X) /= Det;
    const FVector Y = FVector(YZ.Y, ZX.Y, XY.Y) /= Det;
    const FVector Z = FVector(YZ.Z, ZX.Z, XY.Z) /= Det;
    return FCoords(-(X * Origin.X + Y * Origin.Y + Z * Origin.Z), X, Y, Z);
}

// Functions that mirror a coordinate system

FCoords FCoords::MirrorByVector(const FVector& Normal) const
{
    return FCoords(Origin.MirrorByVector(Normal), XAxis.MirrorByVector(Normal), YAxis.MirrorByVector(Normal),
                   ZAxis.MirrorByVector(Normal));
}

FCoords FCoords::MirrorByPlane(const FPlane& Plane) const
{
    return FCoords(Origin.MirrorByPlane(Plane), XAxis.MirrorByVector(Plane), YAxis.MirrorByVector(Plane),
                   ZAxis.MirrorByVector(Plane));
}

// Returns the rotation that the coordinate system's axes represent. Yaw and pitch come from the X axis. Roll
// is the angle between the Y axis and a Y axis that has only this yaw and pitch.
FRotator FCoords::OrthoRotation() const
{
    const auto Angle = [](FLOAT Y, FLOAT X) { return appTrunc(appAtan2(Y, X) * 10430.37806021874); };
    FRotator Result(Angle(XAxis.Z, XAxis.Size2D()), Angle(XAxis.Y, XAxis.X), 0);
    const FVector Level = (GMath.UnitCoords / Result).YAxis;
    Result.Roll = Angle(Level | ZAxis, Level | YAxis);
    return Result;
}

FRotator GetClosestRotation(const FRotator& Rotation, const FRotator& Near)
{
    constexpr INT HalfTurn = 32768;
    // Returns an angle's difference to that in Near, between -180 and 180 degrees. Half a turn is positive.
    const auto GetOff = [](INT Angle, INT Near)
    { return ((Angle - Near + HalfTurn - 1) & 0xFFFF) - HalfTurn + 1; };
    const auto GetOffs = [&](INT Pitch, INT Yaw, INT Roll)
    { return FRotator(GetOff(Pitch, Near.Pitch), GetOff(Yaw, Near.Yaw), GetOff(Roll, Near.Roll)); };
    const auto GetSum = [](const FRotator& R)
    { return std::abs(R.Pitch) + std::abs(R.Yaw) + std::abs(R.Roll); };

    const FRotator Same = GetOffs(Rotation.Pitch, Rotation.Yaw, Rotation.Roll),
                   Other =
                       GetOffs(HalfTurn - Rotation.Pitch, Rotation.Yaw + HalfTurn, Rotation.Roll + HalfTurn);
    return Near + (GetSum(Other) < GetSum(Same) ? Other : Same);
}

FRotator GetClosestRotation(const FCoords& Axes, const FRotator& Near)
{
    const auto GetAngle = [](FLOAT Y, FLOAT X)
    { return appRound(std::atan2(DOUBLE(Y), DOUBLE(X)) * 10430.37806021874); };
    const FVector& Ahead = Axes.XAxis;
    // If the X axis points straight up or down, yaw and roll turn about the same axis (gimbal lock). Yaw stays
    // the same then.
    const UBOOL IsUpright = Ahead.Size2D() < 0.0001f;
    FRotator Result(GetAngle(Ahead.Z, Ahead.Size2D()), IsUpright ? Near.Yaw : GetAngle(Ahead.Y, Ahead.X), 0);
    const FVector Level = (GMath.UnitCoords / Result).YAxis;
    Result.Roll = GetAngle(Level | Axes.ZAxis, Level | Axes.YAxis);
    return GetClosestRotation(Result, Near);
}
