/*
 * Holds an identifier as four DWORDs, zero by default, that can be compared, printed, serialised
 * and hashed.
 */
#pragma once
// GUIDs: identifiers that no two packages share.

#include "Base/KvString.h"

struct FGuid
{
    DWORD A = 0, B = 0, C = 0, D = 0;

    bool operator==(const FGuid&) const = default;
    FString String() const { return FString::Printf(TEXT("%08X%08X%08X%08X"), A, B, C, D); }
    friend FArchive& operator<<(FArchive& Ar, FGuid& Guid)
    {
        return Ar << Guid.A << Guid.B << Guid.C << Guid.D;
    }
};
inline DWORD GetTypeHash(const FGuid& Guid)
{
    // XOR ignores order, so GUIDs with swapped fields collide; operator== still tells them apart.
    return Guid.A ^ Guid.B ^ Guid.C ^ Guid.D;
}
