// Fills the tables of GMath, which give approximate sines, square roots and reciprocals.

#include "Core.h"

// Fills two tables whose entries, multiplied, give a float raised to Power: one for mantissas from 1 to 2 in
// 1024 steps, one for exponents. The exponents appear twice, once for each sign bit, so the sign is ignored.
static void FillPowerTables(FLOAT* Mantissas, FLOAT* Exponents, DOUBLE Power)
{
    for (DWORD i = 0; i < 512; i++)
        Exponents[i] = appPow(std::abs(std::bit_cast<FLOAT>(i << 23)), Power);
    for (INT i = 0; i < 1024; i++)
        Mantissas[i] = appPow(1.0 + i / 1024.0, Power);
}

FGlobalMath::FGlobalMath()
    : WorldMin(-32700.f)
    , WorldMax(32700.f)
    , UnitCoords(1.f)
    , UnitScale(FVector(1.f), 0.f, SHEER_ZX)
    , ViewCoords(FVector(0.f), FVector(0.f, 1.f, 0.f), FVector(0.f, 0.f, -1.f), FVector(1.f, 0.f, 0.f))
{
    // The angle between two entries of SineTable is rounded to a float. In the table, a half turn is
    // therefore not exactly pi, and its sine is a small number instead of 0.
    constexpr FLOAT Step = 2.0 * 3.14159265358979323846 / 16384.0;
    for (INT i = 0; i < 16384; i++)
        SineTable[i] = appSin(DOUBLE(Step) * i);

    // Fills the table from which SqrtApprox computes the square root of a float. The table contains the
    // square roots of mantissas. SqrtApprox takes the entry for the float's mantissa, and adds half of the
    // float's stored exponent to the exponent of this entry.
    //
    // A stored exponent is 127 higher than the real one. Half of it is therefore 63.5 too high. If the stored
    // exponent is odd, its half is rounded down, and is only 63 too high. To compensate for that, the first
    // 1024 entries, for even stored exponents, are divided by 2^63.5. The other 1024 entries, for odd ones,
    // are divided by 2^63.
    for (INT i = 0; i < 1024; i++)
    {
        const FLOAT Root = std::ldexp(FLOAT(appSqrt(1.0 + i / 1024.0)), -64);
        SqrtTable[i] = appSqrt(2.0) * Root;
        SqrtTable[i + 1024] = 2.f * Root;
    }

    FillPowerTables(DivSqrtMantissas, DivSqrtExponents, -0.5);
    FillPowerTables(DivMantissas, DivExponents, -1.0);
}

// Initialised before the library's other static objects, because their constructors may use GMath.
[[gnu::init_priority(101)]] const FGlobalMath GMath;
