#pragma once
// Prints values readably in the messages of failed tests.

#include <ostream>
#include "Core.h"

inline void PrintTo(const FString& Text, std::ostream* Out)
{
    *Out << '"' << appToUtf8(*Text) << '"';
}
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
