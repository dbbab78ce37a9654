// Quaternions.

#include "Core.h"

// Completes quaternions to unit length, converts to and from an axis with an angle, blends two
// orientations and expands one into coordinate axes. SlerpQuat relies on Normalize to correct its
// weighted sum. Blending and expansion both expect inputs of length 1.
FQuat::FQuat(FLOAT X, FLOAT Y, FLOAT Z) : X(X), Y(Y), Z(Z)
{
    const FLOAT Rest = 1.f - X * X - Y * Y - Z * Z;
    W = Rest > 0.f ? std::sqrt(Rest) : 0.f;
}

// Multiplies by an estimate of the inverse length that is accurate only near length 1: a squared
// length of 1.1 gives the factor 0.95, leaving about 0.993.
UBOOL FQuat::Normalize()
{
    const FLOAT SizeSquared = *this | *this;
    if (std::abs(SizeSquared - 1.f) <= 0.00001f)
        return 1;
    if (SizeSquared < 0.00001f)
    {
        *this = FQuat(0.f, 0.f, 0.1f, 0.f);
        return 0;
    }
    *this = *this * (1.5f - 0.5f * SizeSquared);
    return 1;
}

FQuat FQuat::FQuatToAngAxis() const
{
    const FLOAT Sin = appSin(W);
    if (Sin < 0.00001f)
        return FQuat(0.f, 0.f, 1.f, 0.f);
    return FQuat(X / Sin, Y / Sin, Z / Sin, 2.0 * appAcos(W));
}

FQuat FQuat::AngAxisToFQuat() const
{
    const FVector Axis(X, Y, Z);
    if (Axis.SizeSquared() < 0.00001f)
        return FQuat(0.f, 0.f, 1.f, 0.f);
    const FVector Unit = Axis.UnsafeNormal();
    return FQuat(Unit.X, Unit.Y, Unit.Z, appCos(W * 0.5));
}

FQuat SlerpQuat(const FQuat& Q1, const FQuat& Q2, FLOAT Alpha)
{
    const FLOAT Cos = Q1 | Q2;
    // Beyond this point, the arc cosine is defined and the sine isn't 0.
    if (std::abs(Cos) >= 1.f)
        return Q1;
    // Q and -Q are the same rotation, so the absolute value, with Share2 negated below, takes the
    // shorter arc.
    const FLOAT Angle = appAcos(std::abs(Cos));
    const FLOAT DivSin = 1.0 / appSin(Angle);
    const FLOAT Share1 = appSin((1.0 - Alpha) * Angle) * DivSin;
    const FLOAT Share2 = appSin(DOUBLE(Alpha) * Angle) * DivSin;
    FQuat Result = Q1 * Share1 + Q2 * (Cos < 0.f ? -Share2 : Share2);
    Result.Normalize();
    return Result;
}

// Creates a coordinate system from a position, which becomes its origin, and an orientation, which gives the
// directions of its axes.
FCoords::FCoords(const FPlace& Place) : Origin(Place.Position)
{
    const FQuat& Q = Place.Orientation;
    const FLOAT X2 = 2.f * Q.X, Y2 = 2.f * Q.Y, Z2 = 2.f * Q.Z;
    const FLOAT XX = X2 * Q.X, YY = Y2 * Q.Y, ZZ = Z2 * Q.Z;
    const FLOAT XY = X2 * Q.Y, XZ = X2 * Q.Z, YZ = Z2 * Q.Y;
    const FLOAT XW = X2 * Q.W, YW = Y2 * Q.W, ZW = Z2 * Q.W;
    // A quarter turn about Z, with Z and W about 0.7071, gives XAxis (0, -1, 0) and YAxis (1, 0,
    // 0).
    XAxis = FVector(1.f - (ZZ + YY), XY - ZW, YW + XZ);
    YAxis = FVector(XY + ZW, 1.f - (ZZ + XX), YZ - XW);
    ZAxis = FVector(XZ - YW, YZ + XW, 1.f - (YY + XX));
}
