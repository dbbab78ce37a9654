#pragma once
// Rotators and coordinate systems.

#include "Math/KvVector.h"

class FPlace;

// A rotation, given by three angles in 65536ths of a turn. It is applied as yaw, then pitch, then roll. An
// angle of 65536 is a whole turn, so it gives the same direction as 0. But operator== compares the numbers,
// so two rotators with these angles aren't equal.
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

    // Return the rotator with rounded angles, or its direction. Reduce removes whole turns, and rounds each
    // angle down to a multiple of 4, which is the precision of the sine table (KvGlobalMath.h). GridSnap
    // rounds each angle to a multiple of the same angle in Grid.
    FRotator Reduce() const { return FRotator(Pitch & 0xFFFC, Yaw & 0xFFFC, Roll & 0xFFFC); }
    FRotator GridSnap(const FRotator& Grid) const;
    FVector Vector() const; // the rotator's forward direction, a unit vector

    friend FArchive& operator<<(FArchive& Ar, FRotator& R) { return Ar << R.Pitch << R.Yaw << R.Roll; }
};
static_assert(sizeof(FRotator) == 12);

// A coordinate system: an origin and three axes. The axes may have any length and needn't be perpendicular to
// each other.
//
// The operators * and / convert a coordinate system A between world coordinates and the local coordinates of
// an object. If B is the object's own coordinate system, A * B converts A from world coordinates to local
// coordinates, and A / B converts A from local coordinates to world coordinates. For A * B, the axes of B
// must be perpendicular and have the length 1.
//
// B can also be a rotation, a scale or a vector. It then stands for an object that was rotated, scaled or
// moved in this way. For example, if an object was moved by the vector V, A * V subtracts V from the origin
// of A.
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

    // Return the inverse of this coordinate system. It undoes a conversion with the operator /: if B is A /
    // C, then B / C.Inverse() is A again. Transpose is faster than Inverse, but its result is correct only if
    // the axes are perpendicular and have the length 1.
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
inline FVector FVector::TransformVectorFrom(const FCoords& Coords) const
{
    return Coords.XAxis * X + Coords.YAxis * Y + Coords.ZAxis * Z;
}
inline FVector FVector::TransformPointFrom(const FCoords& Coords) const
{
    return Coords.Origin + Coords.XAxis * X + Coords.YAxis * Y + Coords.ZAxis * Z;
}

// Converts the geometry of an object, such as a brush, to another coordinate system. PointXform converts
// points. VectorXform converts surface normals and texture axes. These need a system of their own if the
// object is stretched in one direction: a normal that was converted like a point would no longer be
// perpendicular to its surface.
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
