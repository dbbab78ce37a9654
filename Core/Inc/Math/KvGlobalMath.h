#pragma once
// Lookup tables for fast mathematical functions, and a few constants.

#include <bit>
#include "Math/KvCoords.h"

// Contains the lookup tables. The only object of this class is GMath. Its tables are filled when the core
// library is loaded and never change, so any thread may read them. Angles are in 65536ths of a turn. The sine
// table has 16384 entries for a whole turn, so there is one entry for every fourth angle.
class CORE_API FGlobalMath
{
public:
    FVector WorldMin, WorldMax;
    FCoords UnitCoords;
    FScale UnitScale;
    FCoords ViewCoords; // converts directions to camera space: X right, Y down, Z forward

    FGlobalMath();

    // Return the sine or cosine of an angle
    FLOAT SinTab(INT Angle) const { return SineTable[(Angle >> 2) & 16383]; }
    FLOAT CosTab(INT Angle) const { return SinTab(Angle + 16384); }
    FLOAT SinFloat(FLOAT Radians) const { return SinTab(AngleOf(Radians)); }
    FLOAT CosFloat(FLOAT Radians) const { return CosTab(AngleOf(Radians)); }

    // Approximate a square root or a reciprocal from the top ten bits of the mantissa. The sign is ignored.
    static FLOAT SqrtApprox(FLOAT F);
    static FLOAT DivSqrtApprox(FLOAT F);
    static FLOAT DivApprox(FLOAT F);
    static FLOAT Power(FLOAT F, const FLOAT* Mantissas, const FLOAT* Exponents)
    {
        const DWORD Bits = std::bit_cast<DWORD>(F);
        return Mantissas[(Bits >> 13) & 1023] * Exponents[Bits >> 23];
    }

    FLOAT SineTable[16384];
    // Square roots for SqrtApprox, which explains them. The index consists of 11 bits of a float: the lowest
    // bit of its exponent and the top ten bits of its mantissa.
    FLOAT SqrtTable[2048];
    FLOAT DivSqrtMantissas[1024], DivMantissas[1024];
    // DivSqrtApprox and DivApprox multiply two table entries: one for the top bits of the number's mantissa,
    // from the tables above, and one for its sign and exponent, from these tables.
    FLOAT DivSqrtExponents[512], DivExponents[512];

private:
    static INT AngleOf(FLOAT Radians) { return appRound(Radians * 65536.f * 0.15915494f); }
};
static_assert(sizeof(FGlobalMath) == 12 + 12 + 48 + 20 + 48 + 21504 * 4);
extern CORE_API const FGlobalMath GMath;

// Approximates the square root of F. A float is a mantissa times a power of two. Its square root is the root
// of the mantissa, times the power of two with half the exponent. SqrtTable contains the roots of the
// mantissas. The function looks up the entry for F, and adds half of F's exponent to the exponent of this
// entry. Half of an odd exponent isn't a whole number, so odd exponents have entries of their own.
//
// A float stores its exponent plus 127. Half of the stored exponent is therefore about 64 too high. To
// compensate for that, the entries of the table are divided by 2^64.
inline FLOAT FGlobalMath::SqrtApprox(FLOAT F)
{
    const DWORD Bits = std::bit_cast<DWORD>(F);
    const DWORD Entry = std::bit_cast<DWORD>(GMath.SqrtTable[(Bits >> 13) & 2047]);
    return std::bit_cast<FLOAT>(Entry + ((Bits >> 1) & 0x3F800000));
}
inline FLOAT FGlobalMath::DivSqrtApprox(FLOAT F)
{
    return Power(F, GMath.DivSqrtMantissas, GMath.DivSqrtExponents);
}
inline FLOAT FGlobalMath::DivApprox(FLOAT F)
{
    return Power(F, GMath.DivMantissas, GMath.DivExponents);
}

inline FLOAT FVector::SizeApprox() const
{
    return FGlobalMath::SqrtApprox(SizeSquared());
}
inline FLOAT FVector::DivSizeApprox() const
{
    return FGlobalMath::DivSqrtApprox(SizeSquared() + 1e-12f); // the result is finite even for a zero vector
}
inline void FVector::FastNormalize()
{
    *this *= DivSizeApprox();
}
