/*
 * Checks the sine table, the fast approximations of roots and reciprocals, and the constants of
 * GMath. Special inputs are compared exactly, since callers see these very values, and wide ranges
 * are then compared with the standard library within a tolerance.
 */
#include <limits>
#include "KvMathTest.h"

TEST(GlobalMath, SineTable)
{
    EXPECT_EQ(GMath.SinTab(16384), 1);
    EXPECT_EQ(GMath.SinTab(-16384), -1);
    // The table has one entry for 4 units, so angles from 0 to 3 share the sine of 0.
    EXPECT_EQ(GMath.SinTab(3), 0);
    EXPECT_EQ(GMath.SinTab(65536 + 4), GMath.SinTab(4));
    EXPECT_EQ(GMath.CosTab(0), 1);
    EXPECT_EQ(GMath.CosTab(16384), -8.742278e-8f);
    EXPECT_EQ(GMath.SinFloat(1.5707963f), 1);
    // The step isn't a multiple of 4, so angles between two entries are tried too. Being up to 3
    // units off costs at most 0.0003.
    for (INT Angle = -70000; Angle < 70000; Angle += 1234)
    {
        EXPECT_NEAR(GMath.SinTab(Angle), std::sin(Angle * 3.14159265 / 32768), 0.0004);
        EXPECT_NEAR(GMath.CosFloat(Angle * 0.001f), std::cos(Angle * 0.001), 0.0006);
    }
}

TEST(GlobalMath, ApproximationsOfKnownValues)
{
    EXPECT_EQ(FGlobalMath::SqrtApprox(4), 2);
    EXPECT_EQ(FGlobalMath::SqrtApprox(2), 1.4142135f);
    EXPECT_EQ(FGlobalMath::SqrtApprox(10), 3.1622777f);
    // The sign is ignored here, as it is by DivApprox below, and a root of 0 comes out tiny but
    // not 0.
    EXPECT_EQ(FGlobalMath::SqrtApprox(-4), 2);
    EXPECT_EQ(FGlobalMath::SqrtApprox(0), 7.666467e-20f);
    EXPECT_EQ(FGlobalMath::DivSqrtApprox(4), 0.5f);
    EXPECT_EQ(FGlobalMath::DivSqrtApprox(3), 0.57735028f);
    EXPECT_EQ(FGlobalMath::DivSqrtApprox(0), std::numeric_limits<FLOAT>::infinity());
    EXPECT_EQ(FGlobalMath::DivApprox(3), 0.33333334f);
    EXPECT_EQ(FGlobalMath::DivApprox(-2), 0.5f);
    // Unlike DivSqrtApprox(0), this stays finite for a vector without length.
    EXPECT_NEAR(FVector(0.f).DivSizeApprox(), 1000400, 500);
}

TEST(GlobalMath, ApproximationsAreWithinAThousandth)
{
    // Multiplying covers 36 powers of ten evenly, and the ratios make the tolerance relative.
    for (FLOAT F = 1e-18f; F < 1e18f; F *= 1.37f)
    {
        EXPECT_NEAR(FGlobalMath::SqrtApprox(F) / std::sqrt(F), 1, 0.001) << F;
        EXPECT_NEAR(FGlobalMath::DivSqrtApprox(F) * std::sqrt(F), 1, 0.001) << F;
        EXPECT_NEAR(FGlobalMath::DivApprox(F) * F, 1, 0.001) << F;
    }
    FVector V(30, -40, 120);
    EXPECT_NEAR(V.SizeApprox(), 130, 0.13);
    V.FastNormalize();
    EXPECT_NEAR(V.Size(), 1, 0.001);
}

TEST(GlobalMath, ViewLooksAlongX)
{
    EXPECT_EQ(FVector(1, 2, 3).TransformVectorBy(GMath.ViewCoords), FVector(2, -3, 1));
    EXPECT_EQ(GMath.UnitScale, FScale(FVector(1.f), 0, SHEER_ZX));
    EXPECT_EQ(GMath.WorldMax, -GMath.WorldMin);
    EXPECT_EQ(GMath.WorldMax, FVector(32700.f));
}
