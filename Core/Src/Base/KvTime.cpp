#include <bit>
#include "Core.h"

// A stored time has only single precision: the float's fraction, exponent and sign, spread over 64 bits. Demo
// files use this form. Saving also rounds the time in memory, so that it equals the stored one.
FArchive& operator<<(FArchive& Ar, FTime& Time)
{
    const DWORD Bits = std::bit_cast<DWORD>(Time.GetFloat());
    QWORD Stored = QWORD(Bits & 0x7FFFFF) | QWORD((Bits >> 23) & 0xFF) << 52 | QWORD(Bits >> 31) << 63;
    Ar << Stored;
    const DWORD Rebuilt =
        DWORD(Stored & 0x7FFFFF) | DWORD((Stored >> 52) & 0xFF) << 23 | DWORD(Stored >> 63) << 31;
    const DOUBLE Seconds = std::bit_cast<FLOAT>(Rebuilt);
    const UBOOL Fits = Seconds > -2147483648.0 && Seconds < 2147483648.0;
    Time = Fits ? FTime(Seconds) : FTime::FromFixed(SQWORD(QWORD(1) << 63));
    return Ar;
}
