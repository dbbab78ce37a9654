// Tests the solids that the 2D shape editor makes from outlines, by building them into a level.

#include "KvMapPolygon.h"
#include "KvClosedShape.h"
#include "KvOutlines.h"
#include "KvShape2D.h"
#include "KvWorldFixture.h"

class FSolidsTest : public FWorldTest
{
protected:
    // Converts an outline to a drawing of the 2D shape editor, whose Y axis is opposite to that of brushes.
    static FShapeDrawing Draw(const FRing& Ring)
    {
        FShapeDrawing Drawing;
        std::vector<FSegment>& Segments = Drawing.Shapes[0].Segments;
        Segments.clear();
        const auto At = [&](size_t i)
        { return FShapeVertex(Ring[i % Ring.size()].X, -Ring[i % Ring.size()].Y, 0); };
        for (size_t i = 0; i < Ring.size(); i++)
            Segments.emplace_back(At(i), At(i + 1));
        return Drawing;
    }

    static TArray<FPoly> Read(const FString& Text)
    {
        FPolygonReader Reader;
        Reader.IsSketch = 1;
        const TCHAR* Rest = *Text;
        FString Line;
        ParseLine(&Rest, Line, 1); // skips the first line, which holds the editor's command
        for (INT Number = 1; ParseLine(&Rest, Line, 1); Number++)
            Reader.Read(Line, Number);
        return Reader.Take();
    }

    void Check(const FString& Text, const FPointClassifier& Test, const std::string& What)
    {
        SCOPED_TRACE(What);
        const TArray<FPoly> Polys = Read(Text);
        ASSERT_EQ(CountOpenEdges(Polys), 0);
        FBox Box(0);
        for (const FPoly& Poly : Polys)
            for (INT i = 0; i < Poly.NumVertices; i++)
                Box += Poly.Vertex[i];
        Box.Min -= FVector(32, 32, 32);
        Box.Max += FVector(32, 32, 32);
        for (const BYTE Operation : {BRUSH_Add, BRUSH_Subtract})
        {
            Brushes.Empty();
            if (Operation == BRUSH_Add)
                Cut(MakeBox(Box.Min, Box.Max));
            Add(Polys, 0, Operation);
            UModel* Model = Build();
            EXPECT_LT(GetMissingArea(*Model), 100); // parts that are too thin are left out
            for (INT i = 0; i < 300; i++)
            {
                const auto Between = [&](FLOAT Min, FLOAT Max)
                { return Min + 1 + (Max - Min - 2) * Maker.GetRandom(0, 10000) / 10000; };
                const FVector P(Between(Box.Min.X, Box.Max.X), Between(Box.Min.Y, Box.Max.Y),
                                Between(Box.Min.Z, Box.Max.Z));
                const EPlace Place = Test(P);
                if (Place == PLACE_Near)
                    continue;
                ASSERT_EQ(ZoneAt(Model, P) != 0, (Place == PLACE_Inside) == (Operation == BRUSH_Subtract))
                    << "at " << P.X << ", " << P.Y << ", " << P.Z;
            }
        }
    }

    // Returns the area of the brushes' faces that are missing in the model.
    DOUBLE GetMissingArea(const UModel& Model)
    {
        DOUBLE Missing = 0;
        for (FBuildBrush& Brush : Brushes)
            for (FPoly Poly : Brush.Polys)
                Missing += Poly.Area() / 2;
        for (const FBspNode& Node : Model.Nodes)
            for (INT i = 2; i < Node.NumVertices; i++)
            {
                const FVector Corner = Model.GetCorner(Node, 0);
                Missing -=
                    ((Model.GetCorner(Node, i - 1) - Corner) ^ (Model.GetCorner(Node, i) - Corner)).Size() /
                    2;
            }
        return Missing;
    }

    FOutlineMaker Maker{1};
};

TEST_F(FSolidsTest, HoldTheSpaceThatTheirOutlinesShow)
{
    for (INT i = 0; i < 60; i++)
    {
        FRing Ring = i % 3 == 0 ? Maker.MakePatchOutline(Maker.GetRandom(1, 20), 0.4)
                                : Maker.MakeRandomOutline(Maker.GetRandom(4, 12));
        if (i % 3 == 2)
            Ring = Maker.Bend(Ring);
        if (Ring.empty())
            continue;
        const std::string Name = "outline " + std::to_string(i);
        const FShapeDrawing Drawing = Draw(Ring);
        Check(Drawing.MakeExtrusion(128), InExtrusion(Ring, 128), Name + ", extruded");
        Check(Drawing.MakeBevel(256, 64), InBevel(Ring, 256, 64), Name + ", bevelled");
        for (FVector& V : Ring)
            V.X += 400;
        Check(Draw(Ring).MakeRevolution(8, 3), InRevolve(Ring, 8, 3), Name + ", turned");
    }
}

// Two unusual outlines look like a normal square on the screen, so they must give the same solid as the
// square. The first one has its corners in the opposite order. This happens when the user drags corners
// across others. The second one contains two of its corners twice. This happens when the user drags a corner
// onto another one.
TEST_F(FSolidsTest, OddOutlinesAreWhatOneSees)
{
    const FRing Square = {{-64, -64, 0}, {64, -64, 0}, {64, 64, 0}, {-64, 64, 0}};
    const FRing Mirrored(Square.rbegin(), Square.rend());
    Check(Draw(Mirrored).MakeExtrusion(64), InExtrusion(Square, 64), "mirrored");
    const FRing Doubled = {Square[0], Square[1], Square[1], Square[2], Square[3], Square[0]};
    Check(Draw(Doubled).MakeExtrusion(64), InExtrusion(Square, 64), "doubled");
}
