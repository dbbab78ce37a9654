#pragma once
// Rotators and coordinate systems.

#include "KvVector.h"

class FPlace;

// Angles in 65536ths of a turn, applied as yaw, then pitch, then roll. Only the low 16 bits affect the
// direction, but the values aren't normalised, and are compared in full.
class CORE_API KV_RECORD FRotator
{
public:
    KV_RECORD_BODY
    INT Pitch; // angle about the Y axis, raises X toward Z
    INT Yaw;   // angle about the Z axis, turns X toward Y
    INT Roll;  // angle about the X axis

    FRotator() {}
    FRotator(INT Pitch, INT Yaw, INT Roll) : Pitch(Pitch), Yaw(Yaw), Roll(Roll) {}

    // Arithmetic operators for rotators. The in-place operators return a copy of the new value.
    FRotator operator+(const FRotator& R) const
    {
        return FRotator(Pitch + R.Pitch, Yaw + R.Yaw, Roll + R.Roll);
    }
    FRotator operator-(const FRotator& R) const
    {
        return FRotator(Pitch - R.Pitch, Yaw - R.Yaw, Roll - R.Roll);
    }
    FRotator operator*(FLOAT F) const
    {
        return FRotator(appRound(Pitch * F), appRound(Yaw * F), appRound(Roll * F));
    }
    FRotator operator+=(const FRotator& R) { return *this = *this + R; }
    FRotator operator-=(const FRotator& R) { return *this = *this - R; }
    FRotator operator*=(FLOAT F) { return *this = *this * F; }
    FRotator Add(INT DeltaPitch, INT DeltaYaw, INT DeltaRoll)
    {
        return *this += FRotator(DeltaPitch, DeltaYaw, DeltaRoll);
    }
    // Adds to the rotator's angles, but limits pitch and roll to 90 degrees.
    FRotator AddBounded(INT DeltaPitch, INT DeltaYaw, INT DeltaRoll);

    // Compare rotators
    bool operator==(const FRotator& R) const { return Pitch == R.Pitch && Yaw == R.Yaw && Roll == R.Roll; }
    // Returns whether the rotator is the identity rotation.
    UBOOL IsZero() const { return ((Pitch | Yaw | Roll) & 0xFFFF) == 0; }

    // Return a rounded rotator, or a direction vector
    FRotator Reduce() const { return FRotator(Pitch & 0xFFFC, Yaw & 0xFFFC, Roll & 0xFFFC); }
    FRotator GridSnap(const FRotator& Grid) const;
    FVector Vector() const; // the rotator's forward direction, a unit vector

    friend FArchive& operator<<(FArchive& Ar, FRotator& R) { return Ar << R.Pitch << R.Yaw << R.Roll; }
};
static_assert(sizeof(FRotator) == 12);

// A coordinate system: an origin and three axes, which may have any length and needn't be perpendicular.
// Coords * X converts it from world coordinates to the local coordinates of X, and Coords / X converts it
// back. X can be another coordinate system. It can also be a rotation, a scale or a translation: its local
// coordinates are those of an object that was rotated, scaled or moved in this way. For example, Coords * V
// subtracts the vector V from the origin.
class CORE_API KV_RECORD FCoords
{
public:
    KV_RECORD_BODY
    FVector Origin, XAxis, YAxis, ZAxis;

    FCoords() {}
    explicit FCoords(FLOAT F) : Origin(0.f), XAxis(F, 0.f, 0.f), YAxis(0.f, F, 0.f), ZAxis(0.f, 0.f, F) {}
    explicit FCoords(const FVector& Origin) : FCoords(1.f) { this->Origin = Origin; }
    FCoords(const FVector& Origin, const FVector& X, const FVector& Y, const FVector& Z)
        : Origin(Origin)
        , XAxis(X)
        , YAxis(Y)
        , ZAxis(Z)
    {
    }
    explicit FCoords(const FPlace& Place);

    // Transform the coordinate system
    FCoords& operator*=(const FCoords& C);
    FCoords& operator/=(const FCoords& C);
    FCoords& operator*=(const FRotator& R);
    FCoords& operator/=(const FRotator& R);
    FCoords& operator*=(const FScale& S);
    FCoords& operator/=(const FScale& S);
    FCoords& operator*=(const FVector& V);
    FCoords& operator/=(const FVector& V);
    template<class T>
    FCoords operator*(const T& By) const
    {
        return FCoords(*this) *= By;
    }
    template<class T>
    FCoords operator/(const T& By) const
    {
        return FCoords(*this) /= By;
    }

    // Return the inverse system, which undoes the effect of this one. The operation A / B converts system A
    // from the local coordinates of B to world coordinates. So C / C.Inverse() is the unit system. Transpose
    // is faster than Inverse, but its result is correct only if the axes are orthonormal.
    FCoords Transpose() const;
    FCoords Inverse() const;

    // Return mirror images of the coordinate system
    FCoords MirrorByVector(const FVector& Normal) const;
    FCoords MirrorByPlane(const FPlane& Plane) const;

    FRotator OrthoRotation() const; // returns the rotation of the axes, which must be orthogonal
};
static_assert(sizeof(FCoords) == 48);

inline FVector FVector::TransformVectorBy(const FCoords& Coords) const
{
    return FVector(*this | Coords.XAxis, *this | Coords.YAxis, *this | Coords.ZAxis);
}
inline FVector FVector::TransformPointBy(const FCoords& Coords) const
{
    return (*this - Coords.Origin).TransformVectorBy(Coords);
}

// Separate coordinate systems for points and for directions.
class CORE_API KV_RECORD FModelCoords
{
public:
    KV_RECORD_BODY
    FCoords PointXform, VectorXform;

    FModelCoords() {}
    FModelCoords(const FCoords& PointXform, const FCoords& VectorXform)
        : PointXform(PointXform)
        , VectorXform(VectorXform)
    {
    }
    FModelCoords Inverse() const { return FModelCoords(VectorXform.Transpose(), PointXform.Transpose()); }
};
static_assert(sizeof(FModelCoords) == 96);
