/*
 * Tests quaternions through their four components, which Four copies into an FPlane so that they
 * can be compared and matched with IsNear. The tests go from building and normalising a quaternion
 * to converting it to an axis and angle or a coordinate system, and finally to interpolation.
 */
#include <numbers>
#include "KvMathTest.h"

static FPlane Four(const FQuat& Q)
{
    return FPlane(Q.X, Q.Y, Q.Z, Q.W);
}

TEST(Quat, CompletesToUnitLength)
{
    // The missing W is the root of what the others leave of 1: 1 - 0.36 = 0.64 gives 0.8. If they
    // leave nothing or less, W is 0 instead of an invalid root.
    EXPECT_THAT(Four(FQuat(0, 0.6f, 0)), IsNear(FPlane(0, 0.6f, 0, 0.8f)));
    EXPECT_EQ(Four(FQuat(0, 0, 1)), FPlane(0, 0, 1, 0));
    EXPECT_EQ(Four(FQuat(1, 1, 0)), FPlane(1, 1, 0, 0));
}

TEST(Quat, NormalizeTakesOneStep)
{
    struct FCase
    {
        FQuat Before;
        UBOOL Result;
        FPlane After;
    };
    // A single step multiplies by (3 - squared length) / 2, which is exact only close to length 1.
    // For W = 2 that is (3 - 4) / 2 = -0.5, so the result is -1. A nearly normal quaternion is
    // left untouched, and a zero one fails but is still overwritten.
    const FCase Cases[] = {{FQuat(0, 0, 0, 0), 0, FPlane(0, 0, 0.1f, 0)},
                           {FQuat(0, 0, 0, 1.000004f), 1, FPlane(0, 0, 0, 1.000004f)},
                           {FQuat(0, 0, 0, 2), 1, FPlane(0, 0, 0, -1)},
                           {FQuat(0.5f, 0, 0, 0.5f), 1, FPlane(0.625f, 0, 0, 0.625f)}};
    for (const FCase& Case : Cases)
    {
        FQuat Q = Case.Before;
        EXPECT_EQ(Q.Normalize(), Case.Result);
        EXPECT_EQ(Four(Q), Case.After);
    }
}

TEST(Quat, MinusTurnsBack)
{
    // Only W changes its sign, which reverses the rotation. Negating all four would leave the
    // rotation as it was.
    EXPECT_EQ(Four(-FQuat(1, 2, 3, 4)), FPlane(1, 2, 3, -4));
    EXPECT_EQ(FQuat(1, 2, 3, 4).Vector(), FVector(1, 2, 3));
    EXPECT_EQ(FQuat(1, 2, 3, -4).Vector(), FVector(-1, -2, -3));
}

TEST(Quat, AxisAndAngle)
{
    constexpr FLOAT Pi = std::numbers::pi_v<FLOAT>;
    EXPECT_EQ(Four(FQuat(0, 0, 0, 1.5f).AngAxisToFQuat()), FPlane(0, 0, 1, 0));
    EXPECT_THAT(Four(FQuat(0, 3, 4, Pi / 3 * 2).AngAxisToFQuat()), IsNear(FPlane(0, 0.6f, 0.8f, 0.5f)));
    EXPECT_EQ(Four(FQuat(1, 0, 0, 0).FQuatToAngAxis()), FPlane(0, 0, 1, 0));
    const FLOAT Sine = std::sin(0.5f);
    EXPECT_THAT(Four(FQuat(Sine, 0, 2 * Sine, 0.5f).FQuatToAngAxis()), IsNear(FPlane(1, 0, 2, Pi / 3 * 2)));
}

TEST(Quat, PlacesAPose)
{
    // A third of a turn about the diagonal exchanges the axes; a half turn about Z mirrors two of them.
    const FVector X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), Position(4, 5, 6);
    EXPECT_THAT(FCoords(FPlace(FQuat(0.5f, 0.5f, 0.5f, 0.5f), Position)), IsNear(FCoords(Position, Z, X, Y)));
    // A half turn is the same in either direction, so only the third of a turn above pins down the
    // sense of rotation.
    EXPECT_THAT(FCoords(FPlace(FQuat(0, 0, 1, 0), Position)), IsNear(FCoords(Position, -X, -Y, Z)));
}

TEST(Quat, SlerpTakesTheShorterWay)
{
    const FLOAT Half = std::sqrt(0.5f);
    const FQuat None(0, 0, 0, 1), HalfTurn(0, 0, 1, 0), Quarter(0, 0, Half, Half);
    EXPECT_THAT(Four(SlerpQuat(None, HalfTurn, 0.5f)), IsNear(Four(Quarter)));
    // SlerpQuat doesn't limit Alpha to 1: 2 continues the rotation beyond its end
    EXPECT_THAT(Four(SlerpQuat(None, Quarter, 2)), IsNear(Four(HalfTurn)));
    // Quarter and its negative are the same rotation, but the negative lies on the longer way and
    // must be flipped first.
    EXPECT_THAT(Four(SlerpQuat(None, Quarter * -1.f, 1)), IsNear(Four(Quarter)));
    // A third of 90 degrees is 30, and a quaternion holds half of that, pi / 12.
    EXPECT_THAT(Four(SlerpQuat(None, Quarter, 1.f / 3)),
                IsNear(FPlane(0, 0, std::sin(std::numbers::pi_v<FLOAT> / 12),
                              std::cos(std::numbers::pi_v<FLOAT> / 12))));
    // Once flipped, the two ends coincide and there is no angle left to divide by.
    EXPECT_EQ(Four(SlerpQuat(HalfTurn, HalfTurn * -1.f, 0.5f)), Four(HalfTurn));
}
