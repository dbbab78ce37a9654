/*
 * Pins down the conventions of rotations, scales and coordinate systems, with angles counted as
 * 65536 units to a turn. A rotator, system or scale is applied with * and undone with /, and the
 * unit system divided by a rotator has the rotated directions as its axes. Rotators and Ortho are
 * constants that several tests share. Where a result passes through table-based sines and
 * products, it is compared with IsNear because small errors remain.
 */
#include "KvMathTest.h"

// The last entry has a pitch of more than a full turn, and its yaw of 4 is one step of the sine
// table.
static const FRotator Rotators[] = {
    {0, 16384, 0}, {5000, 20000, -3000}, {-12000, -30000, 25000}, {70000, 4, 0}};
// Rotated and moved but not scaled, so the axes stay perpendicular unit vectors. The comparison of
// Transpose with Inverse relies on that.
static const FCoords Ortho = FCoords(FVector(10, -20, 30)) / FRotator(-4000, 9000, 14000);

TEST(Rotator, LooksAlongItsVector)
{
    // The cosine of a quarter turn is the value in the sine table, which isn't exactly 0.
    EXPECT_EQ(FRotator(0, 16384, 0).Vector(), FVector(-8.742278e-8f, 1, 0));
    EXPECT_EQ(FRotator(16384, 0, 0).Vector().Z, 1);

    for (const FRotator& R : Rotators)
    {
        EXPECT_EQ((GMath.UnitCoords / R).XAxis, R.Vector());
        EXPECT_THAT(FVector(1, 0, 0).TransformVectorBy(GMath.UnitCoords * R), IsNear(R.Vector()));
    }
}

TEST(Rotator, YawTurnsXToYPitchRaisesXRollLowersY)
{
    const FCoords Yaw = GMath.UnitCoords / FRotator(0, 16384, 0),
                  Pitch = GMath.UnitCoords / FRotator(16384, 0, 0),
                  Roll = GMath.UnitCoords / FRotator(0, 0, 16384);
    const FVector X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O(0.f);
    EXPECT_THAT(Yaw, IsNear(FCoords(O, Y, -X, Z)));
    EXPECT_THAT(Pitch, IsNear(FCoords(O, Z, Y, -X)));
    EXPECT_THAT(Roll, IsNear(FCoords(O, X, -Z, Y)));
}

TEST(Rotator, OfAVectorIsTruncated)
{
    // A quarter turn is 16384, but the result falls one short of it. More than a fraction is lost:
    // the yaw of (3, 4) is 53.13 degrees or 9672.05 units, and 9671 is expected.
    EXPECT_EQ(FVector(0, 1, 0).Rotation(), FRotator(0, 16383, 0));
    EXPECT_EQ(FVector(1, 1, 0).Rotation(), FRotator(0, 8191, 0));
    EXPECT_EQ(FVector(0, -1, 0).Rotation(), FRotator(0, -16383, 0));
    EXPECT_EQ(FVector(3, 4, -5).Rotation(), FRotator(-8191, 9671, 0));
    EXPECT_EQ(FVector(0.f).Rotation(), FRotator(0, 0, 0));
}

TEST(Rotator, OfAnOrthogonalSystem)
{
    // The difference is taken without wrapping, so the pitch must lie within a quarter turn and
    // the yaw and roll within half a turn. A pitch of 70000 would come back as another number.
    for (const FRotator& R : {FRotator(5000, 20000, -3000), FRotator(-12000, -30000, 25000)})
    {
        const FRotator Error = (GMath.UnitCoords / R).OrthoRotation() - R;
        EXPECT_LE(std::abs(Error.Pitch) + std::abs(Error.Yaw) + std::abs(Error.Roll), 6) << Error.Roll;
    }
}

TEST(Rotator, ArithmeticDoesNotWrap)
{
    // IsZero takes whole turns for zero, whereas the comparison below looks at the plain numbers.
    EXPECT_TRUE(FRotator(65536, 0, -65536).IsZero());
    EXPECT_NE(FRotator(65536, 0, 0), FRotator(0, 0, 0));
    EXPECT_EQ(FRotator(60000, 1, 2) + FRotator(60000, 1, -3), FRotator(120000, 2, -1));
    // Reduce keeps the angle within one turn and drops the two lowest bits: -1 becomes 65535 and
    // then 65532.
    EXPECT_EQ(FRotator(-1, 65537, 7).Reduce(), FRotator(65532, 0, 4));
    // Halves are rounded to the even number, so 1.5 and 2.5 both give 2.
    EXPECT_EQ(FRotator(3, 5, -3) * 0.5f, FRotator(2, 2, -2));
    EXPECT_EQ(FRotator(3000, 5000, -700).GridSnap(FRotator(2048, 0, 1024)), FRotator(2048, 5000, -1024));
}

TEST(Rotator, PitchAndRollStopAtAQuarterTurn)
{
    struct FCase
    {
        INT Angle, Delta, Result;
    };
    // The angle is first brought into the range around 0, and the sum is then limited to a quarter
    // turn either way: 57344 stands for -8192, and 8192 less is -16384, stored as 49152. The sum
    // itself must not wrap before it is limited, or 0 + 70000 would give 4464 instead of 16384.
    const FCase Cases[] = {{12288, 4096, 16384},   {8192, 4096, 12288}, {57344, -8192, 49152},
                           {100, -200, 65436},     {0, 70000, 16384},   {0, -70000, 49152},
                           {16384, 1, 16384},      {49152, -1, 49152},  {-100, 50, 65486},
                           {16384, -32768, 49152}, {70000, 0, 4464}};
    for (const FCase& Case : Cases)
    {
        FRotator R(Case.Angle, 60000, Case.Angle);
        EXPECT_EQ(R.AddBounded(Case.Delta, 10000, Case.Delta), FRotator(Case.Result, 70000, Case.Result));
        EXPECT_EQ(R.Yaw, 70000);
    }
}

TEST(Coords, DivisionUndoesMultiplication)
{
    for (const FRotator& R : Rotators)
    {
        EXPECT_THAT(Ortho * R / R, IsNear(Ortho));
        EXPECT_THAT(Ortho * (GMath.UnitCoords / R) / (GMath.UnitCoords / R), IsNear(Ortho));
    }
    EXPECT_THAT(Ortho * FVector(1, 2, 3) / FVector(1, 2, 3), IsNear(Ortho));
    // The loop goes one past SHEER_ZY, so a value beyond the last axis must be undone as well.
    for (INT Axis = SHEER_None; Axis <= SHEER_ZY + 1; Axis++)
    {
        const FScale S(FVector(2, -3, 0.5f), 0.4f, ESheerAxis(Axis));
        EXPECT_THAT(Ortho * S / S, IsNear(Ortho));
    }

    FCoords C = Ortho;
    C *= Rotators[1];
    EXPECT_THAT(C, IsNear(Ortho * Rotators[1]));
}

TEST(Coords, Inverses)
{
    EXPECT_THAT(Ortho.Transpose(), IsNear(Ortho.Inverse()));
    EXPECT_THAT(FVector(1, 2, 3).TransformPointBy(Ortho).TransformPointBy(Ortho.Transpose()),
                IsNear(FVector(1, 2, 3)));

    // These axes are neither perpendicular nor of unit length, so a transpose wouldn't undo them.
    // Their triple product is 23, and as it isn't 0, an inverse exists.
    const FCoords Skewed(FVector(3, -1, 2), FVector(2, 1, 0), FVector(0, 3, -1), FVector(1, 0, 4));
    EXPECT_THAT(Skewed / Skewed.Inverse(), IsNear(GMath.UnitCoords));
    EXPECT_THAT(Skewed.Inverse() / Skewed, IsNear(GMath.UnitCoords));

    // Inverting a pair also exchanges its members. Two unrelated systems are used so that a
    // missing exchange would show.
    const FModelCoords Pair = FModelCoords(Ortho, Skewed).Inverse();
    EXPECT_THAT(Pair.PointXform, IsNear(Skewed.Transpose()));
    EXPECT_THAT(Pair.VectorXform, IsNear(Ortho.Transpose()));
}

TEST(Coords, MirrorTwiceGivesTheSame)
{
    const FPlane Plane(FVector(5, 6, 7), FVector(2, -3, 6) / 7);
    const FCoords Image = Ortho.MirrorByPlane(Plane);
    EXPECT_THAT(Image.MirrorByPlane(Plane), IsNear(Ortho));
    EXPECT_NEAR(Plane.PlaneDot(Image.Origin), -Plane.PlaneDot(Ortho.Origin), 1e-4);
    // A mirror image turns a right-handed system into a left-handed one, which makes the triple
    // product -1.
    EXPECT_NEAR(Image.XAxis | (Image.YAxis ^ Image.ZAxis), -1, 1e-5);
    EXPECT_THAT(Ortho.MirrorByVector(Plane).XAxis, IsNear(Image.XAxis));
}

TEST(Coords, SheerIsSnapped)
{
    // This isn't rounding to the nearest quarter: 0.64 is closer to 0.75 and 0.9 is closer to 1,
    // yet they give 0.5 and 0.75.
    const FLOAT Rates[][2] = {{0.04f, 0}, {0.3f, 0.25f}, {0.6f, 0.5f}, {0.64f, 0.5f}, {0.9f, 0.75f}};
    for (const auto& [Rate, Snapped] : Rates)
        for (const FLOAT Sign : {1.f, -1.f})
        {
            const FScale S(FVector(1.f), Sign * Rate, SHEER_XY);
            EXPECT_NEAR((GMath.UnitCoords * S).YAxis.X, Sign * Snapped, 1e-6) << Rate;
        }
}

TEST(Coords, SheerAndScaleTakeTheirPlaces)
{
    // Directions are transformed by the sheared axes first, then by the scale.
    const FLOAT S = 0.25f;
    // For SHEER_XY, X gains a quarter of Y before scaling: (1 + 2 * 0.25) * 2 = 3. Scaling first
    // would give 2 + 6 * 0.25 = 3.5.
    const FVector Seen[] = {{2, 6, 20},
                            {2 + 2 * 2 * S, 6, 20},
                            {2 + 2 * 4 * S, 6, 20},
                            {2, 6 + 3 * 1 * S, 20},
                            {2, 6 + 3 * 4 * S, 20},
                            {2, 6, 20 + 5 * 1 * S},
                            {2, 6, 20 + 5 * 2 * S}};
    for (INT Axis = SHEER_None; Axis <= SHEER_ZY; Axis++)
    {
        const FCoords C = FCoords(FVector(0.f), FVector(1, 2, 4), FVector(0.f), FVector(0.f)) *
                          FScale(FVector(2, 3, 5), 0.3f, ESheerAxis(Axis));
        EXPECT_THAT(C.XAxis, IsNear(Seen[Axis])) << Axis;
    }
    // The origin goes the other way: it is divided by the scale, while the axes are multiplied by
    // it.
    const FCoords C = FCoords(FVector(2, 3, 5)) * FScale(FVector(2, 3, 5), 0, SHEER_None);
    EXPECT_THAT(C.Origin, IsNear(FVector(1.f)));
}
