// Vectors, planes and scales.

#include "Core.h"

// Vectors whose squared length is smaller count as zero vectors, which have no direction.
static constexpr FLOAT MinSizeSquared = 1e-8f;

// Functions that compare vectors

UBOOL FVector::IsNearlyZero() const
{
    return std::abs(X) < 0.0001f && std::abs(Y) < 0.0001f && std::abs(Z) < 0.0001f;
}

UBOOL FVector::Booleanize() const
{
    const FLOAT First = X != 0.f ? X : Y != 0.f ? Y : Z;
    return First >= 0.f;
}

FLOAT FVector::MaxVal() const
{
    return Max(Max(std::abs(X), std::abs(Y)), std::abs(Z));
}

// Functions that scale a vector to length 1

UBOOL FVector::Normalize()
{
    if (!(SizeSquared() >= MinSizeSquared))
        return 0;
    *this = UnsafeNormal();
    return 1;
}

FVector FVector::SafeNormal() const
{
    return SizeSquared() >= MinSizeSquared ? UnsafeNormal() : FVector(0.f);
}

// Functions that snap a vector to a grid, and limit its components

static FLOAT GridSnap(FLOAT Value, FLOAT Grid)
{
    if (Grid == 0.f)
        return Value;
    const FLOAT Steps = (Value + Grid * 0.5f) / Grid;
    return Grid * appRound(Steps - 0.5);
}

FVector FVector::GridSnap(const FVector& Grid) const
{
    return FVector(::GridSnap(X, Grid.X), ::GridSnap(Y, Grid.Y), ::GridSnap(Z, Grid.Z));
}

FVector FVector::BoundToCube(FLOAT Radius) const
{
    return FVector(Clamp(X, -Radius, Radius), Clamp(Y, -Radius, Radius), Clamp(Z, -Radius, Radius));
}

// Functions that project a vector, and convert its direction to a rotation or to axes

FVector FVector::Projection() const
{
    const FLOAT DivZ = 1.f / Z;
    return FVector(X * DivZ, Y * DivZ, 1.f);
}

FRotator FVector::Rotation() const
{
    // Rotator units per radian: slightly less than 32768/pi, so an exact quarter turn becomes 16383. Stored
    // rotations were computed with this value.
    constexpr DOUBLE UnitsPerRadian = 10430.218905280077;
    return FRotator(appTrunc(appAtan2(Z, Size2D()) * UnitsPerRadian),
                    appTrunc(appAtan2(Y, X) * UnitsPerRadian), 0);
}

void FVector::FindBestAxisVectors(FVector& Axis1, FVector& Axis2) const
{
    const FVector N = *this;
    const bool MostlyUp = std::abs(N.Z) > std::abs(N.X) && std::abs(N.Z) > std::abs(N.Y);
    const FVector Start = MostlyUp ? FVector(1.f, 0.f, 0.f) : FVector(0.f, 0.f, 1.f);
    Axis1 = (Start - N * (Start | N)).SafeNormal();
    Axis2 = Axis1 ^ N;
}

// Functions of planes (FPlane)

FPlane::FPlane(const FVector& A, const FVector& B, const FVector& C)
    : FPlane(A, ((B - A) ^ (C - A)).SafeNormal())
{
}

FPlane FPlane::TransformPlaneByOrtho(const FCoords& Coords) const
{
    const FVector Normal = TransformVectorBy(Coords);
    return FPlane(Normal, W - (Normal | Coords.Origin.TransformVectorBy(Coords)));
}

// Functions of scales (FScale)

FLOAT FScale::Orientation() const
{
    const FLOAT Volume = Scale.X * Scale.Y * Scale.Z;
    return Volume > 0.f ? 1.f : Volume < 0.f ? -1.f : 0.f;
}
