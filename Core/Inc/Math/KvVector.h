#pragma once
// Vectors, planes and scales.

#include "Base/KvArchive.h"
#include "Base/KvRuntime.h"

class FCoords;
class FPlane;
class FRotator;

// A point or a direction in space. Operators such as += return a copy of the new value, not a reference.
class CORE_API KV_RECORD FVector
{
public:
    KV_RECORD_BODY
    FLOAT X, Y, Z;

    // The default constructor leaves the memory uninitialised.
    FVector() {}
    explicit FVector(FLOAT F) : X(F), Y(F), Z(F) {}
    FVector(FLOAT X, FLOAT Y, FLOAT Z) : X(X), Y(Y), Z(Z) {}

    // Dot product and cross product
    FLOAT operator|(const FVector& V) const { return X * V.X + Y * V.Y + Z * V.Z; }
    FVector operator^(const FVector& V) const
    {
        return FVector(Y * V.Z - Z * V.Y, Z * V.X - X * V.Z, X * V.Y - Y * V.X);
    }

    // Vector arithmetic, component by component
    FVector operator-() const { return FVector(-X, -Y, -Z); }
    FVector operator+(const FVector& V) const { return FVector(X + V.X, Y + V.Y, Z + V.Z); }
    FVector operator-(const FVector& V) const { return FVector(X - V.X, Y - V.Y, Z - V.Z); }
    FVector operator*(const FVector& V) const { return FVector(X * V.X, Y * V.Y, Z * V.Z); }
    FVector operator*(FLOAT F) const { return FVector(X * F, Y * F, Z * F); }
    FVector operator/(FLOAT F) const { return *this * (1.f / F); }
    FVector operator+=(const FVector& V) { return *this = *this + V; }
    FVector operator-=(const FVector& V) { return *this = *this - V; }
    FVector operator*=(const FVector& V) { return *this = *this * V; }
    FVector operator/=(const FVector& V) { return *this = FVector(X / V.X, Y / V.Y, Z / V.Z); }
    FVector operator*=(FLOAT F) { return *this = *this * F; }
    FVector operator/=(FLOAT F) { return *this = *this / F; }

    // Exact comparison of all components
    bool operator==(const FVector& V) const { return X == V.X && Y == V.Y && Z == V.Z; }
    UBOOL IsZero() const { return X == 0.f && Y == 0.f && Z == 0.f; }
    UBOOL IsNearlyZero() const;
    // Returns 1 if the first component that isn't 0 is positive, and 0 if it is negative. So of two opposite
    // directions, exactly one gives 1.
    UBOOL Booleanize() const;

    // The vector's length. The approximate functions read the tables of GMath.
    FLOAT SizeSquared() const { return X * X + Y * Y + Z * Z; }
    FLOAT SizeSquared2D() const { return X * X + Y * Y; }
    FLOAT Size() const { return std::sqrt(SizeSquared()); }
    FLOAT Size2D() const { return std::sqrt(SizeSquared2D()); }
    FLOAT DivSize() const { return 1.f / Size(); }
    FLOAT SizeApprox() const;
    FLOAT DivSizeApprox() const;
    FLOAT MaxVal() const; // returns the largest absolute value of the three components

    // Scale the vector to length 1. If a vector is too short to have a direction, Normalize leaves it
    // unchanged, and SafeNormal returns zero.
    UBOOL Normalize();
    void FastNormalize();
    FVector SafeNormal() const;
    FVector UnsafeNormal() const { return *this * DivSize(); }

    // Snap the vector to a grid, and limit its components. A grid size of 0 leaves that component unchanged.
    // A component halfway between two grid lines snaps to the even multiple of the grid size.
    FVector GridSnap(const FVector& Grid) const;
    FVector BoundToCube(FLOAT Radius) const;
    void AddBounded(const FVector& V, FLOAT Radius) { *this = (*this + V).BoundToCube(Radius); }

    // Functions that mirror and transform the vector
    FVector MirrorByVector(const FVector& Normal) const { return *this - Normal * (2.f * (*this | Normal)); }
    FVector MirrorByPlane(const FPlane& Plane) const;
    FVector Projection() const;
    FVector TransformPointBy(const FCoords& Coords) const;
    FVector TransformVectorBy(const FCoords& Coords) const;
    // Convert from the local coordinates of Coords to world coordinates
    FVector TransformPointFrom(const FCoords& Coords) const;
    FVector TransformVectorFrom(const FCoords& Coords) const;

    // Convert a direction to a rotation, or to two perpendicular axes
    FRotator Rotation() const;
    void FindBestAxisVectors(FVector& Axis1, FVector& Axis2) const;

    FLOAT& Component(INT Index) { return reinterpret_cast<FLOAT*>(this)[Index]; }
    const FLOAT& Component(INT Index) const { return reinterpret_cast<const FLOAT*>(this)[Index]; }

    friend FArchive& operator<<(FArchive& Ar, FVector& V) { return Ar << V.X << V.Y << V.Z; }
};
static_assert(sizeof(FVector) == 12);

inline FVector operator*(FLOAT F, const FVector& V)
{
    return V * F;
}

// A plane: all points P with P | Normal == W, where the normal consists of X, Y and Z. The class is also used
// for any four numbers that belong together, such as the components of a colour.
class CORE_API KV_RECORD FPlane : public FVector
{
public:
    KV_RECORD_BODY
    FLOAT W;

    FPlane() {}
    explicit FPlane(FLOAT F) : FVector(F), W(F) {}
    explicit FPlane(const FVector& V) : FVector(V), W(0.f) {}
    FPlane(const FVector& V, FLOAT W) : FVector(V), W(W) {}
    FPlane(FLOAT X, FLOAT Y, FLOAT Z, FLOAT W) : FVector(X, Y, Z), W(W) {}
    FPlane(const FVector& Base, const FVector& Normal) : FVector(Normal), W(Base | Normal) {}
    FPlane(const FVector& A, const FVector& B, const FVector& C);

    // Functions that treat the object as a plane
    FLOAT PlaneDot(const FVector& P) const { return X * P.X + Y * P.Y + Z * P.Z - W; }
    FPlane Flip() const { return FPlane(-X, -Y, -Z, -W); }
    FPlane TransformPlaneByOrtho(const FCoords& Coords) const;

    // Functions that treat the object as four independent numbers
    FPlane operator+(const FPlane& P) const { return FPlane(X + P.X, Y + P.Y, Z + P.Z, W + P.W); }
    FPlane operator-(const FPlane& P) const { return FPlane(X - P.X, Y - P.Y, Z - P.Z, W - P.W); }
    FPlane operator*(const FPlane& P) const { return FPlane(X * P.X, Y * P.Y, Z * P.Z, W * P.W); }
    FPlane operator*(FLOAT F) const { return FPlane(X * F, Y * F, Z * F, W * F); }
    FPlane operator/(FLOAT F) const { return *this * (1.f / F); }
    FPlane operator+=(const FPlane& P) { return *this = *this + P; }
    FPlane operator-=(const FPlane& P) { return *this = *this - P; }
    FPlane operator*=(const FPlane& P) { return *this = *this * P; }
    FPlane operator/=(const FPlane& P) { return *this = FPlane(X / P.X, Y / P.Y, Z / P.Z, W / P.W); }
    FPlane operator*=(FLOAT F) { return *this = *this * F; }
    FPlane operator/=(FLOAT F) { return *this = *this / F; }
    bool operator==(const FPlane& P) const { return X == P.X && Y == P.Y && Z == P.Z && W == P.W; }

    friend FArchive& operator<<(FArchive& Ar, FPlane& P) { return Ar << static_cast<FVector&>(P) << P.W; }
};
static_assert(sizeof(FPlane) == 16);

inline FVector FVector::MirrorByPlane(const FPlane& Plane) const
{
    return *this - FVector(Plane) * (2.f * Plane.PlaneDot(*this));
}

// The direction of a scale's shear, which tilts one axis towards another. For example, SHEER_XY tilts the X
// axis towards the Y axis: the axis (1, 0, 0) becomes (1, S, 0), where S is the strength of the shear.
KV_ENUM(ESheerAxis, SHEER_None, SHEER_XY, SHEER_XZ, SHEER_YX, SHEER_YZ, SHEER_ZX, SHEER_ZY)

// A scale along the axes with one shear term.
class CORE_API KV_RECORD FScale
{
public:
    KV_RECORD_BODY
    FVector Scale;
    FLOAT SheerRate;
    ESheerAxis SheerAxis;

    FScale() {}
    FScale(const FVector& Scale, FLOAT SheerRate, ESheerAxis SheerAxis)
        : Scale(Scale)
        , SheerRate(SheerRate)
        , SheerAxis(SheerAxis)
    {
    }

    bool operator==(const FScale& Other) const
    {
        return Scale == Other.Scale && SheerRate == Other.SheerRate && SheerAxis == Other.SheerAxis;
    }
    FLOAT Orientation() const; // returns -1 if the scale mirrors, 0 if it flattens, else 1
};
static_assert(sizeof(FScale) == 20 && offsetof(FScale, SheerAxis) == 16);
