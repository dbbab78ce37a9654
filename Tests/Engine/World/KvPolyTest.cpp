/*
 * Checks how a polygon repairs its vertex list, splits along planes, respects its vertex limit and
 * judges its position towards others. The fixture's two builders store the corners first and then
 * compute the normal from them. Calls that repair or reverse a polygon change it in place, so the
 * tests apply them to copies and leave Square as it is.
 */
#include "KvWorldFixture.h"

class FPolyTest : public FCoreTest
{
protected:
    static FPoly Make(std::initializer_list<FVector> Corners)
    {
        FPoly Poly(Corners);
        Poly.CalcNormal(1);
        return Poly;
    }
    // Builds a regular polygon of radius 100 at Z = 0, with its first corner at (100, 0, 0).
    // NumVertices must be set before CalcNormal, since writing to Vertex directly doesn't count
    // the corners.
    static FPoly Wheel(INT NumVertices)
    {
        FPoly Poly;
        Poly.Init();
        for (INT i = 0; i < NumVertices; i++)
            Poly.Vertex[i] = FVector(100 * std::cos(2 * M_PI * i / NumVertices),
                                     100 * std::sin(2 * M_PI * i / NumVertices), 0);
        Poly.NumVertices = NumVertices;
        Poly.CalcNormal();
        return Poly;
    }
    const FPoly Square = Make({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
};

TEST_F(FPolyTest, MendsItsShape)
{
    // Area gives twice the geometric area: 2 for a square of 1 by 1.
    EXPECT_EQ(Square.Area(), 2);
    EXPECT_TRUE(Square.Normal == FVector(0, 0, 1));
    // Corners 0.001 apart are merged. That leaves two, too few for a polygon, so the count drops
    // to 0. At 0.002 apart, the corners stay separate.
    FPoly Poly = Make({{0, 0, 0}, {0.001f, 0, 0}, {1, 1, 0}});
    EXPECT_EQ(Poly.Fix(), 0);
    EXPECT_EQ(Poly.NumVertices, 0);
    EXPECT_THAT(Log.Of(NAME_Warning), testing::ElementsAre("FPoly::Fix: Collapsed a point"));
    Poly = Make({{0, 0, 0}, {0.002f, 0, 0}, {1, 1, 0}});
    EXPECT_EQ(Poly.Fix(), 3);

    Poly = Make({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}});
    EXPECT_EQ(Poly.RemoveColinears(), 1);
    EXPECT_EQ(Poly.NumVertices, 4);
    // The corner (1, 1, 0) lies inside the triangle of the other three, so the shape isn't convex,
    // which the result 0 reports.
    Poly = Make({{0, 0, 0}, {4, 0, 0}, {1, 1, 0}, {0, 4, 0}});
    EXPECT_EQ(Poly.RemoveColinears(), 0);

    Poly = Square;
    EXPECT_EQ(Poly.Finalize(0), 0);
    EXPECT_TRUE(!Poly.TextureU.IsZero() && !Poly.TextureV.IsZero());
    Poly.NumVertices = 2;
    EXPECT_EQ(Poly.Finalize(1), -1);
    EXPECT_EQ(Fatal([&] { Poly.Finalize(0); }), "FPoly::Finalize: Not enough vertices (0)");
}

TEST_F(FPolyTest, IsCutByPlanes)
{
    const FVector X(1, 0, 0);
    FPoly Front, Back;
    const FPoly Large = Make({{-10, 0, 0}, {10, 0, 0}, {10, 10, 0}, {-10, 10, 0}});
    EXPECT_EQ(Large.SplitWithPlane(FVector(0.f), X, &Front, &Back), SR_Split);
    EXPECT_EQ(Front.Area() + Back.Area(), Large.Area());
    EXPECT_TRUE(Front.PolyFlags & PF_Cut);
    // The strip in front is only 0.1 wide, which counts as nothing unless the last argument asks
    // for a finer check.
    EXPECT_EQ(Large.SplitWithPlane(FVector(9.9f, 0, 0), X, &Front, &Back), SR_Back);
    EXPECT_EQ(Large.SplitWithPlane(FVector(9.9f, 0, 0), X, &Front, &Back, 1), SR_Split);
    EXPECT_EQ(Large.SplitWithPlane(FVector(0.f), FVector(0, 0, 1), &Front, &Back), SR_Coplanar);

    // Only one vertex is in front of the plane, and so close to it that the front part is ignored as a
    // sliver.
    const FPoly Tip = Make({{0.25f, 0, 0}, {-5, 5, 0}, {-5, -5, 0}});
    Log.Lines.clear();
    EXPECT_EQ(Tip.SplitWithPlane(FVector(0.f), X, &Front, &Back), SR_Back);
    EXPECT_THAT(Log.Of(NAME_Warning), testing::ElementsAre("FPoly::SplitWithPlane: Ignored front sliver"));
    // A real cut would leave four vertices behind the plane, so three show that Back is the whole
    // triangle.
    EXPECT_EQ(Back.NumVertices, 3);

    // A vertex on the plane counts as being in front of it.
    const FPoly Touching = Make({{0, 0, 0}, {5, 0, 0}, {-5, 5, 0}});
    EXPECT_EQ(Touching.SplitWithPlaneFast(FPlane(X, 0), &Front, &Back), SR_Split);
    EXPECT_TRUE(Front.Vertex[0] == Touching.Vertex[0] || Front.Vertex[1] == Touching.Vertex[0]);
}

TEST_F(FPolyTest, NeverGetsMoreVerticesThanItHolds)
{
    const FVector X(1, 0, 0), Place(99, 0, 0);
    // Only the corner at X = 100 lies beyond the plane at X = 99. Cutting the wheel of 13
    // therefore leaves a triangle: this corner and two crossing points.
    for (const auto& [Num, NoOverflow, Result] : {std::tuple(16, 0, 16), {14, 1, 14}, {13, 1, 3}})
    {
        FPoly Poly = Wheel(Num);
        EXPECT_EQ(Poly.Split(X, Place, NoOverflow), Result);
    }
    FPoly Poly = Wheel(16), Half;
    Poly.SplitInHalf(&Half);
    // Both halves keep the two corners on the cut: 16 / 2 + 1 = 9.
    EXPECT_EQ(Poly.NumVertices, 9);
    EXPECT_EQ(Half.NumVertices, 9);
    Poly.NumVertices = 3;
    EXPECT_EQ(Fatal([&] { Poly.SplitInHalf(&Half); }), "FPoly::SplitInHalf: 3 Vertices");
    for (INT i = 0; i < 16; i++)
    {
        const FPoly Whole = Wheel(16);
        FPoly Front, Back;
        // The plane runs just inside one edge and cuts off its two corners. The back part then
        // needs 14 + 2 = 16 vertices.
        const FVector Corner = (Whole.Vertex[i] + Whole.Vertex[(i + 1) % 16]) * 0.499f;
        EXPECT_THAT(
            Fatal([&]
                  { Whole.SplitWithPlaneFast(FPlane(Corner * 0.98f, Corner.SafeNormal()), &Front, &Back); }),
            testing::AnyOf("(none)", testing::HasSubstr("NumVertices<MAX_VERTICES")));
    }
}

TEST_F(FPolyTest, KnowsWhoFacesIt)
{
    FPoly Opposite = Square;
    Opposite.Reverse();
    EXPECT_TRUE(Square.IsCoplanar(Opposite));
    EXPECT_FALSE(Square.Faces(Opposite));
    const FPoly Wall = Make({{2, 0, 0}, {2, 1, 0}, {2, 1, 1}, {2, 0, 1}});
    EXPECT_TRUE(Square.Faces(Wall)); // the square is behind the wall
    FPoly Turned = Wall;
    Turned.Reverse();
    EXPECT_FALSE(Square.Faces(Turned));
    EXPECT_TRUE(Square.IsBackfaced(FVector(0, 0, -1)));
}
