// Tests the drawings of the 2D shape editor, without its window.

#include <array>
#include <map>
#include <random>
#include <gmock/gmock.h>
#include "KvPackageFixture.h"
#include "KvShape2D.h"

// These tests drive a shape drawing through clicks, drags and menu-like edits, and compare its
// outlines, its brush text and its saved files with known results. Click makes a selection and
// starts a drag, so DragSelected can follow it directly. ExpectClosed then checks the rule that
// edits must keep, that sides still join. Brush text is either compared as a whole or turned back
// into points by GetVertices. Each test makes its own drawings, and a new one starts with a square
// whose corners lie at 128 units from zero on both axes.
class FShapeDrawingTest : public FPackageTest
{
protected:
    // Checks that each shape is closed: it has at least three sides, and each corner belongs to two sides,
    // which agree on whether it is selected.
    void ExpectClosed(const FShapeDrawing& Drawing)
    {
        for (const FShape& Shape : Drawing.Shapes)
        {
            ASSERT_GE(Shape.Segments.size(), 3u);
            // A side adds -1 where it begins and 1 where it ends, so a place sums to 0 if as many
            // sides end as begin there. Coinciding corners therefore pass too. The coordinates are
            // compared exactly, so sides that meet must hold equal numbers, not merely close ones.
            std::map<std::array<FLOAT, 2>, INT> Ends;
            std::map<std::array<FLOAT, 2>, INT> Flags;
            for (const FSegment& Segment : Shape.Segments)
                for (INT k = 0; k < 2; k++)
                {
                    const FShapeVertex& Vertex = Segment.Vertex[k];
                    Ends[{Vertex.X, Vertex.Y}] += k ? 1 : -1;
                    Flags[{Vertex.X, Vertex.Y}] += Vertex.bSelected ? (k ? 1 : -1) : 0;
                }
            for (const auto& [Place, Sum] : Ends)
                ASSERT_EQ(Sum, 0) << Place[0] << ", " << Place[1];
            for (const auto& [Place, Sum] : Flags)
                ASSERT_EQ(Sum, 0) << Place[0] << ", " << Place[1];
        }
    }

    // Y is negated for the hit test, so callers can pass a corner's own coordinates. Without
    // ExtendsSelection, the second ProcessHits runs only if the first one reports a hit, and a
    // miss clears the selection.
    static void Click(FShapeDrawing& Drawing, INT X, INT Y, UBOOL ExtendsSelection = 0)
    {
        if (ExtendsSelection)
            Drawing.ProcessHits(X, -Y, 1, 0, 1);
        else if (Drawing.ProcessHits(X, -Y, 1, 1, 1))
            Drawing.ProcessHits(X, -Y, 1, 0, 0);
        else
            Drawing.DeselectAllVerts();
        Drawing.BeginDrag();
    }

    // Returns the points of all polygons as one flat list. Lines that don't hold three numbers
    // after "Vertex" are skipped, so the borders between polygons are lost.
    static std::vector<FVector> GetVertices(const FString& Brush)
    {
        std::vector<FVector> Result;
        std::istringstream Lines(appToUtf8(*Brush));
        for (std::string Line; std::getline(Lines, Line);)
            if (FVector V(0, 0, 0); std::sscanf(Line.c_str(), "Vertex %f, %f, %f", &V.X, &V.Y, &V.Z) == 3)
                Result.push_back(V);
        return Result;
    }

    static FShapeDrawing MakeTriangle()
    {
        FShapeDrawing Drawing;
        Drawing.Shapes[0].Segments = {FSegment({0, 0, 0}, {0, 128, 0}), FSegment({0, 128, 0}, {128, 0, 0}),
                                      FSegment({128, 0, 0}, {0, 0, 0})};
        return Drawing;
    }
};

TEST_F(FShapeDrawingTest, SidesAndCornersChangeTogether)
{
    FShapeDrawing Drawing;
    Click(Drawing, -128, 128);
    Click(Drawing, 128, 128, 1);
    Drawing.SplitSides(); // splits the upper and the right side of the square
    ASSERT_EQ(Drawing.Shapes[0].Segments.size(), 6u);
    // The second half of a split side goes to the end of the list, so the first new side has index
    // 4 and begins in the middle of the upper side.
    EXPECT_EQ(FVector(Drawing.Shapes[0].Segments[4].Vertex[0]), FVector(0, 128, 0));
    Drawing.BeginDrag();
    Drawing.DragSelected(7, 0); // this drag is too short to reach the next grid point
    EXPECT_EQ(Drawing.Shapes[0].Segments[0].Vertex[1].X, -128);
    // Movement adds up from BeginDrag on. The 7 units from before and these 2 make 9, which rounds
    // to one grid step of 16, so X goes from -128 to -112.
    Drawing.DragSelected(2, 0);
    EXPECT_EQ(Drawing.Shapes[0].Segments[0].Vertex[1].X, -112);
    ExpectClosed(Drawing);

    Drawing.New();
    Click(Drawing, -128, 128);
    Drawing.Delete();
    EXPECT_EQ(Drawing.Shapes[0].Segments.size(), 3u);
    Drawing.Delete();
    EXPECT_EQ(Drawing.Shapes[0].Segments.size(), 3u);
    ExpectClosed(Drawing);
    // Hitting the handle selects the shape as a whole, so Delete may remove it, although deleting
    // corners stops at three sides.
    Click(Drawing, INT(Drawing.Shapes[0].Handle.X), INT(Drawing.Shapes[0].Handle.Y));
    Drawing.Delete();
    EXPECT_TRUE(Drawing.Shapes.empty());
}

TEST_F(FShapeDrawingTest, CurvesAndTurnsKeepTheirNumbers)
{
    FSegment Side({0, 0, 0}, {10.9f, 0, 0});
    Side.SetSegType(SEGTYPE_Bezier);
    // The third is taken from the whole part of the length: 10 / 3 rather than 10.9 / 3. The other
    // control point lies equally far from the far end.
    EXPECT_FLOAT_EQ(Side.ControlPoint[0].X, 10 / 3.f);
    EXPECT_FLOAT_EQ(Side.ControlPoint[1].X, 10.9f - 10 / 3.f);
    std::vector<FVector> Points;
    // The detail level counts the points between the two ends and is limited to 0 to 1000, so 5
    // gives 7 points and MAXINT gives 1002. Points is reused, so each call must replace its
    // contents.
    for (const auto& [Detail, Num] : {std::pair{5, 7u}, {0, 2u}, {-3, 2u}, {MAXINT, 1002u}})
    {
        Side.DetailLevel = Detail;
        Side.GetCurvePoints(Points);
        EXPECT_EQ(Points.size(), Num);
    }

    FShapeDrawing Drawing;
    Drawing.Origin = FVector(32, 0, 0);
    Drawing.Flip(1);
    // Mirroring at the origin's X of 32 takes -128 to 2 * 32 + 128 = 192.
    EXPECT_EQ(Drawing.Shapes[0].Segments[0].Vertex[1].X, 192);
    Drawing.Flip(1);
    Drawing.RotateShape(90);
    // Seen from the origin (32, 0), the corner (-128, -128) lies at (-160, -128). The turn makes
    // this (128, -160), and adding the origin again gives (160, -160).
    EXPECT_EQ(FVector(Drawing.Shapes[0].Segments[0].Vertex[0]), FVector(160, -160, 0));
    ExpectClosed(Drawing);
}

TEST_F(FShapeDrawingTest, NothingTearsAnOutline)
{
    std::mt19937 Random(1);
    const auto Number = [&](INT Min, INT Max)
    { return std::uniform_int_distribution<INT>(Min, Max)(Random); };
    const FString File = appFromHostPath((Scratch / "Drawing.2ds").string());
    FShapeDrawing Drawing;
    for (INT i = 0; i < 500; i++)
    {
        // Number includes both limits, hence the -1. There must be at least one shape here, which
        // the call of New further down ensures for the next round.
        const FShape& Shape = Drawing.Shapes[Number(0, INT(Drawing.Shapes.size()) - 1)];
        const FSegment& Side = Shape.Segments[Number(0, INT(Shape.Segments.size()) - 1)];
        switch (Number(0, 9))
        {
        case 0: Drawing.SplitSides(); break;
        case 1: Drawing.Delete(); break;
        case 2: Drawing.RotateShape(Number(0, 1) ? 45 : 90); break;
        case 3: Drawing.Flip(Number(0, 1)); break;
        case 4: Drawing.ChangeSegmentTypes(Number(0, 1)); break;
        case 5: Drawing.Origin = FVector(Number(-8, 8) * 16, Number(-8, 8) * 16, 0); break;
        default:
            // Side refers into the drawing, so its coordinates are copied into the arguments
            // before the click or drag changes anything.
            Click(Drawing, INT(Side.Vertex[0].X), INT(Side.Vertex[0].Y), Number(0, 1));
            Drawing.DragSelected(Number(-90, 90), Number(-90, 90));
        }
        // Splitting can double the sides again and again, so a large outline is replaced to keep
        // the rounds short.
        if (Drawing.Shapes.empty() || Drawing.Shapes[0].Segments.size() > 60)
            Drawing.New();
        // An ASSERT inside ExpectClosed only leaves that function. This macro makes the failure
        // end the test as well.
        ASSERT_NO_FATAL_FAILURE(ExpectClosed(Drawing)) << i;

        // Whichever corners coincide, the drawing can be made into brushes, and be saved and loaded.
        Drawing.MakeExtrusion(64);
        Drawing.MakeRevolution(8, 4);
        Drawing.WriteShapeFile(*File);
        FShapeDrawing Copy;
        ASSERT_EQ(Copy.ReadShapeFile(*File), nullptr) << i;
        ASSERT_EQ(Copy.Shapes.size(), Drawing.Shapes.size());
    }
}

// ---- Creating brushes --------------------------------------------------------------------------------------

TEST_F(FShapeDrawingTest, BrushesAreWrittenAsTheEngineReadsThem)
{
    FShapeDrawing Drawing = MakeTriangle();
    EXPECT_EQ(appToUtf8(*Drawing.MakeSheet()), "BRUSH SET\n\n"
                                               "Begin Polygon Flags=8\n"
                                               "Vertex   128.0, 0.0, 0.0\n"
                                               "Vertex   0.0, -128.0, 0.0\n"
                                               "Vertex   0.0, 0.0, 0.0\n"
                                               "End Polygon\n");
    // The Y axis is turned around, and the height of 256 is spread evenly around Z = 0. Two caps
    // of three points, in opposite order so that they face apart, and three sides of four points
    // make 18.
    EXPECT_THAT(GetVertices(Drawing.MakeExtrusion(256)),
                testing::ElementsAre(FVector(0, -128, 128), FVector(128, 0, 128), FVector(0, 0, 128),
                                     FVector(128, 0, -128), FVector(0, -128, -128), FVector(0, 0, -128),
                                     FVector(0, 0, 128), FVector(128, 0, 128), FVector(128, 0, -128),
                                     FVector(0, 0, -128), FVector(0, -128, 128), FVector(0, 0, 128),
                                     FVector(0, 0, -128), FVector(0, -128, -128), FVector(128, 0, 128),
                                     FVector(0, -128, 128), FVector(0, -128, -128), FVector(128, 0, -128)));
    Drawing.Origin = FVector(16, 0, 0);
    // Brush coordinates are relative to the origin: 128 - 16 = 112.
    EXPECT_EQ(GetVertices(Drawing.MakeSheet())[0], FVector(112, 0, 0));
    EXPECT_EQ(GetVertices(Drawing.MakePyramid(64)).back(), FVector(0, 0, 64));
    EXPECT_FALSE(Drawing.IsBesideOrigin());
    // The triangle reaches from X = 0 to 128. An origin at 16 cuts through it, while one at 0 only
    // touches its edge, which is allowed.
    Drawing.Origin = FVector(0, 0, 0);
    EXPECT_TRUE(Drawing.IsBesideOrigin());
    EXPECT_EQ(GetVertices(Drawing.MakeRevolution(49, 49)).size(), 49u * 3 * 4);
    Drawing.Shapes.clear();
    EXPECT_EQ(Drawing.MakeSheet(), TEXT("BRUSH SET\n\n"));
}

TEST_F(FShapeDrawingTest, FineCurvesFillTheirSheetAndTooManyFacesAreRefused)
{
    // The scaled control points lie 64 units outside each side. Each curve then adds about 8601.6
    // to the square's 65536, which gives 99942 for four sides.
    constexpr INT Detail = 250, Area = 99942;
    FShapeDrawing Drawing;
    for (FSegment& Side : Drawing.Shapes[0].Segments)
    {
        Side.SetSegType(SEGTYPE_Bezier);
        Side.DetailLevel = Detail;
        for (FShapeVertex& Point : Side.ControlPoint)
            Point = Point * 1.5f;
    }
    DOUBLE Covered = 0;
    const std::vector<FVector> Vertices = GetVertices(Drawing.MakeSheet());
    // Each side gives 250 inner points and one corner, so the outline has 1004 points. Cutting it
    // into triangles takes two fewer, 1002.
    ASSERT_EQ(Vertices.size(), 3 * (4 * (Detail + 1) - 2u));
    // Sizes have no sign, so overlapping triangles make the sum too large, just as gaps make it
    // too small.
    for (size_t i = 0; i < Vertices.size(); i += 3)
        Covered += ((Vertices[i + 1] - Vertices[i]) ^ (Vertices[i + 2] - Vertices[i])).Size() / 2;
    EXPECT_NEAR(Covered, Area, 50);

    for (FSegment& Side : Drawing.Shapes[0].Segments)
        Side.DetailLevel = MAXINT;
    EXPECT_THROW(Drawing.MakeExtrusion(64), const TCHAR*);
    Drawing.New();
    EXPECT_THROW(Drawing.MakeRevolution(16384, 16384), const TCHAR*);
    // Four sides times MAXINT doesn't fit into an INT, so this must be refused without relying on
    // a wrapped product.
    EXPECT_THROW(Drawing.MakeRevolution(MAXINT, MAXINT), const TCHAR*);
    EXPECT_EQ(GetVertices(Drawing.MakeRevolution(1024, 1024)).size(), 1024u * 4 * 4);
}

// ---- Shape files -------------------------------------------------------------------------------------------

TEST_F(FShapeDrawingTest, FilesComeBackWholeOrNotAtAll)
{
    const FString File = appFromHostPath((Scratch / "Drawing.2ds").string());
    FShapeDrawing Drawing;
    Drawing.Origin = FVector(16, 32, 0);
    EXPECT_EQ(Drawing.WriteShapeFile(*File), nullptr);
    const std::string Original = ReadFile(Scratch / "Drawing.2ds");
    ASSERT_EQ(Original.size(), 240u);

    // Copy starts as a different shape, so anything left over from before the load would show in
    // the comparison.
    FShapeDrawing Copy = MakeTriangle();
    EXPECT_EQ(Copy.ReadShapeFile(*File), nullptr);
    EXPECT_EQ(Copy.Origin.Y, 32);
    EXPECT_EQ(Copy.MakeSheet(), Drawing.MakeSheet());

    // An outline from another program may have a gap. The user can close it.
    Drawing.Shapes[0].Segments[0].Vertex[1].X = -160;
    EXPECT_EQ(Drawing.WriteShapeFile(*File), nullptr);
    EXPECT_EQ(Copy.ReadShapeFile(*File), nullptr);
    Click(Copy, -160, 128);
    Copy.DragSelected(32, 0);
    // Only one of the two ends that now meet was selected. ExpectClosed would count this as a
    // disagreement, so the selection is cleared first.
    Copy.DeselectAllVerts();
    ExpectClosed(Copy);

    std::mt19937 Random(1);
    // The first 240 rounds cut the file to every length from 0 to 239 bytes. The other 960 flip
    // one random bit in a complete file.
    for (size_t i = 0; i < 1200; i++)
    {
        std::string Damaged = Original;
        if (i < Original.size())
            Damaged.resize(i);
        else
            Damaged[Random() % Damaged.size()] ^= 1 << Random() % 8;
        WriteFile(Scratch / "Drawing.2ds", Damaged);
        Copy = MakeTriangle();
        if (Copy.ReadShapeFile(*File))
        {
            // After an error, the triangle must be untouched. The file holds four sides and an
            // origin with Y = 32, so a partly applied load would be noticed.
            EXPECT_EQ(Copy.Shapes[0].Segments.size(), 3u);
            EXPECT_EQ(Copy.Origin.Y, 0);
        }
        else
            Copy.MakeSheet(); // mustn't crash, wherever the corners are now
    }
    EXPECT_NE(Copy.ReadShapeFile(TEXT("Nowhere.2ds")), nullptr);
}
