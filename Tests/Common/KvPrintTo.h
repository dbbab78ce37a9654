#pragma once
// Prints values readably in the messages of failed tests.

#include <concepts>
#include <ostream>
#include "Core.h"

// A template, so that it also prints FStringNoInit, the type of strings in objects. For that type, gtest would
// prefer its own template to a function with a parameter of type FString.
template<std::derived_from<FString> T>
void PrintTo(const T& Text, std::ostream* Out)
{
    *Out << '"' << appToUtf8(*Text) << '"';
}
inline void PrintTo(const FName& Name, std::ostream* Out)
{
    *Out << '"' << appToUtf8(*Name) << '"';
}
inline void PrintTo(EName Name, std::ostream* Out)
{
    PrintTo(FName(Name), Out);
}
inline void PrintTo(const FGuid& Guid, std::ostream* Out)
{
    *Out << appToUtf8(*Guid.String());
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

// Prints an object's address and full name. The pointer may be dangling, so the function looks the object up
// in the object table.
template<class T>
requires std::is_convertible_v<T*, const UObject*>
void PrintTo(T* Object, std::ostream* Out)
{
    *Out << static_cast<const void*>(Object);
    for (FObjectCursor It; It; ++It)
        if (*It == Object)
            *Out << ' ' << appToUtf8(It->GetFullName());
}
