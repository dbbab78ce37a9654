#pragma once
// Vectors in the messages of failed tests, and comparison up to rounding.

#include <ostream>
#include <gmock/gmock.h>
#include "Core.h"

inline void PrintTo(const FVector& V, std::ostream* Out)
{
    *Out << "(" << V.X << ", " << V.Y << ", " << V.Z << ")";
}
inline void PrintTo(const FPlane& P, std::ostream* Out)
{
    *Out << "(" << P.X << ", " << P.Y << ", " << P.Z << ", " << P.W << ")";
}
inline void PrintTo(const FRotator& R, std::ostream* Out)
{
    *Out << "(" << R.Pitch << ", " << R.Yaw << ", " << R.Roll << ")";
}
inline void PrintTo(const FCoords& C, std::ostream* Out)
{
    for (const FVector* V : {&C.Origin, &C.XAxis, &C.YAxis, &C.ZAxis})
        PrintTo(*V, Out);
}

inline bool AreNear(const FVector& A, const FVector& B)
{
    return (A - B).Size() <= 1e-5f * (1.f + B.Size());
}
inline bool AreNear(const FPlane& A, const FPlane& B)
{
    return AreNear(FVector(A), FVector(B)) && std::abs(A.W - B.W) <= 1e-5f * (1.f + std::abs(B.W));
}
inline bool AreNear(const FCoords& A, const FCoords& B)
{
    return AreNear(A.Origin, B.Origin) && AreNear(A.XAxis, B.XAxis) && AreNear(A.YAxis, B.YAxis) &&
           AreNear(A.ZAxis, B.ZAxis);
}
MATCHER_P(IsNear, Expected, "is near " + testing::PrintToString(Expected))
{
    return AreNear(arg, Expected);
}
