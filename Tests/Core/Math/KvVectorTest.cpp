/*
 * Covers vectors, planes and the orientation of a scale. Expected values are small enough to
 * follow by hand, and the edge cases are inputs where a direction, a plane or a rounding isn't
 * obvious: zero lengths, ties and coinciding points. Operators that change their operand are
 * chained over several lines, so each expectation there builds on the one before.
 */
#include <cmath>
#include "KvMathTest.h"

TEST(Vector, ProductsAndArithmetic)
{
    const FVector A(1, 2, 3), B(4, 6, 5);
    EXPECT_EQ(A | B, 31);
    EXPECT_EQ(A ^ B, FVector(-8, 7, -2));
    EXPECT_EQ(-A * 2 + B * A - B / 2, FVector(0, 5, 6.5));

    FVector C = B;
    EXPECT_EQ(C /= FVector(2, 3, 10), FVector(2, 2, 0.5));
    EXPECT_EQ(C *= A, FVector(2, 4, 1.5));
    EXPECT_EQ(C -= A, FVector(1, 2, -1.5));
    // The lines above compare what the operators return, this one the vector itself.
    EXPECT_EQ(C, FVector(1, 2, -1.5));
    EXPECT_EQ(C.Component(2), -1.5);
    // The vector is divided by its own Z.
    EXPECT_EQ(FVector(4, 8, 2).Projection(), FVector(2, 4, 1));
    // Signs are ignored, so -7 counts as 7.
    EXPECT_EQ(FVector(-7, 3, 5).MaxVal(), 7);
}

TEST(Vector, TooShortForADirection)
{
    // Below the minimum length, Normalize fails and leaves the vector alone, SafeNormal returns
    // zero, and UnsafeNormal divides regardless.
    const FVector Short(0.00005f, 0, 0);
    FVector V = Short;
    EXPECT_FALSE(V.Normalize());
    EXPECT_EQ(V, Short);
    EXPECT_EQ(Short.SafeNormal(), FVector(0.f));
    EXPECT_FALSE(std::isfinite(FVector(0.f).UnsafeNormal().X));

    V = FVector(0, -3, 4);
    EXPECT_TRUE(V.Normalize());
    EXPECT_THAT(V, IsNear(FVector(0, -0.6f, 0.8f)));

    EXPECT_TRUE(FVector(-0.f, 0, 0).IsZero());
    EXPECT_TRUE(FVector(0.00009f, -0.00009f, 0).IsNearlyZero());
    // The limit itself no longer counts as nearly zero.
    EXPECT_FALSE(FVector(0.0001f, 0, 0).IsNearlyZero());
}

TEST(Vector, OppositeDirectionsBooleanizeDifferently)
{
    // The sign of the first component that isn't 0 decides, however small it is, so each of these
    // vectors is decided by another axis. A vector and its opposite can thus be told apart by one
    // bit, except for the zero vector, which has no such component and gives true.
    for (const FVector& V : {FVector(1e-30f, -9, -9), FVector(0, 1, -5), FVector(0, 0, 0.5f)})
    {
        EXPECT_TRUE(V.Booleanize());
        EXPECT_FALSE((-V).Booleanize());
    }
    EXPECT_TRUE(FVector(0.f).Booleanize());
}

TEST(Vector, SnapsToGrid)
{
    // Values half-way between two multiples of the grid size are rounded to the even multiple.
    EXPECT_EQ(FVector(3, 1, 2).GridSnap(FVector(2.f)), FVector(4, 0, 2));
    // A grid size of 0 leaves that component as it is, where a division would fail.
    EXPECT_EQ(FVector(-3, 3.7f, 7.4f).GridSnap(FVector(2, 0, 5)), FVector(-4, 3.7f, 5));
    EXPECT_EQ(FVector(-1.0001f, 0.9999f, -16.f).GridSnap(FVector(2, 2, 16)), FVector(-2, 0, -16));
}

TEST(Vector, StaysInTheCube)
{
    FVector V(90, -90, 10);
    // Each component is limited by itself, so the direction may change.
    V.AddBounded(FVector(20, -20, 5), 100);
    EXPECT_EQ(V, FVector(100, -100, 15));
}

TEST(Vector, BestAxesArePerpendicular)
{
    const FVector Directions[] = {{1, 0, 0}, {0, 0, -1}, {0.6f, 0, 0.8f}, FVector(1.f).SafeNormal()};
    for (const FVector& N : Directions)
    {
        FVector Axis1, Axis2;
        N.FindBestAxisVectors(Axis1, Axis2);
        EXPECT_NEAR(Axis1.Size(), 1, 1e-6);
        EXPECT_NEAR(Axis1 | N, 0, 1e-6);
        // The order matters: Axis1 ^ Axis2 would give the opposite of N.
        EXPECT_THAT(Axis2 ^ Axis1, IsNear(N));
    }
    FVector Axis1, Axis2;
    // FindBestAxisVectors derives Axis1 from the X axis if Z is the vector's largest component, and from the
    // Z axis otherwise. Here Y is as large as Z, so the Z axis must be used.
    FVector(0.f, 1.f, 1.f).FindBestAxisVectors(Axis1, Axis2);
    // The Z axis loses its share along the vector: (0, 0, 1) - (0, 1, 1) = (0, -1, 0). Starting
    // from the X axis would have given (1, 0, 0).
    EXPECT_THAT(Axis1, IsNear(FVector(0, -1, 0)));
}

TEST(Plane, HoldsItsPointsAndMirrorsOthers)
{
    const FVector A(1, 0, 2), B(3, 5, 2), C(-1, 4, 7);
    const FPlane Plane(A, B, C);
    for (const FVector& Point : {A, B, C})
        EXPECT_NEAR(Plane.PlaneDot(Point), 0, 1e-5);
    EXPECT_GT(Plane.Z, 0); // the plane's normal points to the side from which A, B, C are anticlockwise

    const FVector Point(4, -3, 9), Image = Point.MirrorByPlane(Plane);
    EXPECT_NEAR(Plane.PlaneDot(Image), -Plane.PlaneDot(Point), 1e-5);
    // The point moves along the normal alone, so the cross product with it vanishes.
    EXPECT_NEAR(((Image - Point) ^ Plane).Size(), 0, 1e-4);

    // Coinciding points don't determine a plane, and the result is zero in all four components,
    // not an invalid number.
    EXPECT_EQ(FPlane(A, A, B), FPlane(0.f));
}

TEST(Plane, KeepsDistancesInAnotherSystem)
{
    // The system is rotated and moved but not scaled, because TransformPlaneByOrtho keeps
    // distances only for such a system.
    const FCoords C = FCoords(FVector(10, 20, -30)) / FRotator(3000, 40000, -9000);
    const FPlane Plane(FVector(1, 2, 3), FVector(2, -3, 6) / 7);
    const FVector Point(50, -7, 11);
    EXPECT_NEAR(Plane.TransformPlaneByOrtho(C).PlaneDot(Point.TransformPointBy(C)), Plane.PlaneDot(Point),
                1e-4);
}

TEST(Plane, ArithmeticTakesAllFourComponents)
{
    const FPlane P(2, 4, 6, 8), Q(1, 2, 3, 5);
    FPlane R = P;
    EXPECT_EQ(R /= 2, P / 2);
    EXPECT_EQ(R, FPlane(1, 2, 3, 4));
    EXPECT_EQ(R += Q, FPlane(2, 4, 6, 9));
    EXPECT_EQ(R *= Q, FPlane(2, 8, 18, 45));
    EXPECT_EQ(R /= Q, FPlane(2, 4, 6, 9));
    EXPECT_EQ((R - Q).Flip(), FPlane(-1, -2, -3, -4));
    // R is now (2, 4, 6, 9) and differs from P in W alone, so the comparison has to include W.
    EXPECT_NE(R, P);
}

TEST(Scale, OrientationIsNegativeForAMirror)
{
    // The sign of the product counts: two mirrored axes cancel each other, and a flattened one
    // leaves no orientation.
    EXPECT_EQ(FScale(FVector(1, -1, 1), 0, SHEER_None).Orientation(), -1);
    EXPECT_EQ(FScale(FVector(-2, -1, 1), 0, SHEER_None).Orientation(), 1);
    EXPECT_EQ(FScale(FVector(-2, 0, 1), 0, SHEER_None).Orientation(), 0);
}
