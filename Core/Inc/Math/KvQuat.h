#pragma once
// Quaternions.

#include "Math/KvCoords.h"

// A rotation as a unit quaternion: X, Y, Z are the rotation axis times the sine of half the angle, and W is
// the cosine of half the angle. In the form with axis and angle (AngAxis), X, Y, Z are the axis itself, and W
// is the angle in radians.
class CORE_API KV_RECORD FQuat
{
public:
    KV_RECORD_BODY
    FLOAT X, Y, Z, W;

    FQuat() {}
    FQuat(FLOAT X, FLOAT Y, FLOAT Z, FLOAT W) : X(X), Y(Y), Z(Z), W(W) {}
    FQuat(FLOAT X, FLOAT Y, FLOAT Z); // computes W for a unit quaternion

    FQuat operator+(const FQuat& Q) const { return FQuat(X + Q.X, Y + Q.Y, Z + Q.Z, W + Q.W); }
    FQuat operator-(const FQuat& Q) const { return FQuat(X - Q.X, Y - Q.Y, Z - Q.Z, W - Q.W); }
    FQuat operator*(const FLOAT& F) const { return FQuat(X * F, Y * F, Z * F, W * F); }
    FQuat operator-() const { return FQuat(X, Y, Z, -W); } // the opposite rotation
    FLOAT operator|(const FQuat& Q) const { return X * Q.X + Y * Q.Y + Z * Q.Z + W * Q.W; }
    bool operator!=(const FQuat& Q) const { return X != Q.X || Y != Q.Y || Z != Q.Z || W != Q.W; }

    // Scales the quaternion to length 1. The result is exact enough only if the length is already close to 1,
    // as it is after blending two rotations. Returns 0 for a zero quaternion.
    UBOOL Normalize();
    FVector Vector() const { return W >= 0.f ? FVector(X, Y, Z) : FVector(-X, -Y, -Z); }

    // Convert between a unit quaternion and the form with axis and angle
    FQuat FQuatToAngAxis() const;
    FQuat AngAxisToFQuat() const;
};
static_assert(sizeof(FQuat) == 16);

// Spherical interpolation from Q1 (Alpha 0) to Q2 (Alpha 1), along the shorter arc.
CORE_API FQuat SlerpQuat(const FQuat& Q1, const FQuat& Q2, FLOAT Alpha);

// The orientation and position of a bone.
class CORE_API KV_RECORD FPlace
{
public:
    KV_RECORD_BODY
    FQuat Orientation;
    FVector Position;

    FPlace() {}
    FPlace(const FQuat& Orientation, const FVector& Position) : Orientation(Orientation), Position(Position)
    {
    }
};
static_assert(sizeof(FPlace) == 28);
