/*
 * Lets tests write IsNear for vectors, planes and coordinate systems, whose AreNear overloads all
 * build on the one for vectors.
 */
#pragma once
// Matchers that compare vectors with a tolerance for rounding

#include <gmock/gmock.h>
#include "KvPrintTo.h"

inline bool AreNear(const FVector& A, const FVector& B)
{
    // The tolerance grows with B: 0.00001 at length 0, 0.01 at length 999.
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
