// Tests the editor's commands for the builder brush, and for the brushes that are made from it.

#include "KvEditorTest.h"

// Gives the tests short ways to run a brush command and look at its effect, either as solid or
// open space in the level or as the corners of a brush in the world.
class FBrushCommandTest : public FEditorTest
{
protected:
    // Checks a single point, as the extent is zero. The result is 1 in open space and 0 in solid
    // space, and one test compares it with these numbers. The details in Hit aren't needed.
    UBOOL IsOpen(const FVector& Point)
    {
        FCheckResult Hit;
        return Editor->EditLevel->Model->PointCheck(Hit, nullptr, Point, FVector(0.f), 0);
    }
    ABrush* GetBuilder() { return Editor->EditLevel->Brush(); }
    TArray<FPoly>& GetPolys(AActor* Brush) { return Brush->Brush->Polys->PolyArray; }
    // Gives the new brush right after BRUSH ADD, which puts it at the end of the level's list.
    // Keep the pointer if it is needed later, since other commands add actors or change their
    // order.
    ABrush* GetLast() { return Cast<ABrush>(Editor->EditLevel->Actors.Last()); }
    void SelectAlone(AActor* Actor)
    {
        Editor->DeselectAll();
        Actor->bSelected = 1;
    }
    FString WithFile(const TCHAR* Command, const char* File)
    {
        return FString::Printf(TEXT("%s FILE=\"%s\""), Command, *appFromHostPath((Scratch / File).string()));
    }
    void RunWithFile(const TCHAR* Command, const char* File) { Run(*WithFile(Command, File)); }
    // Compares checksums of the level, so a command that reports an error but has already changed
    // something fails the test too.
    void ExpectFailureWithoutChange(const TCHAR* Command)
    {
        const DWORD Before = GetLevelChecksum(Editor->EditLevel);
        Editor->Exec(Command);
        EXPECT_NE(Editor->LastError, TEXT("")) << appToUtf8(Command);
        EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), Before) << appToUtf8(Command);
    }
    // Goes through the brush face by face, so a corner shared by three faces occurs three times,
    // and a box gives 24 entries. Location, rotation, scale and pivot are all included through
    // ToWorld.
    static std::vector<FVector> GetCorners(ABrush* Brush) // returns a brush's vertices in world coordinates
    {
        std::vector<FVector> Corners;
        for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
            for (INT i = 0; i < Poly.NumVertices; i++)
                Corners.push_back(Poly.Vertex[i].TransformPointBy(Brush->ToWorld()));
        return Corners;
    }
    // The largest distance from a corner of A to the nearest corner of B, or 1e9 if A and B have different
    // numbers of corners
    static FLOAT GetDistance(const std::vector<FVector>& A, const std::vector<FVector>& B)
    {
        // The order of the corners doesn't matter, because each corner of A looks for its nearest
        // one in all of B. This allows a comparison even if an import lists the faces differently.
        FLOAT Most = A.size() == B.size() ? 0 : 1e9f;
        for (const FVector& Corner : A)
        {
            FLOAT Least = 1e9f;
            for (const FVector& Other : B)
                Least = Min(Least, (Corner - Other).Size());
            Most = Max(Most, Least);
        }
        return Most;
    }
};

// Where brushes overlap, the last one in the level's order decides whether the space is solid. A brush's
// flags can also make it nonsolid: then it blocks nothing.
TEST_F(FBrushCommandTest, OrderAndKindsDecideWhatIsSolid)
{
    const FVector Point(300, 300, 40);
    SetBox(Point - FVector(32.f), Point + FVector(32.f));
    Run(TEXT("BRUSH ADD"));
    AActor* Added = GetLast();
    // This brush takes the same space as the added one but comes later, so it wins and the point
    // is open.
    Run(TEXT("BRUSH SUBTRACT"));
    EXPECT_TRUE(IsOpen(Point));
    SelectAlone(Added);
    Run(TEXT("MAP SENDTO LAST"));
    EXPECT_FALSE(IsOpen(Point));
    Run(TEXT("MAP SENDTO FIRST"));
    // First means index 2 here, as the actors at indexes 0 and 1 stay in front.
    EXPECT_EQ(Editor->EditLevel->Actors(2), Added);
    EXPECT_TRUE(IsOpen(Point));
    // The added brush must come last again, so that in the loop its flags alone decide whether the
    // point is solid.
    Run(TEXT("MAP SENDTO LAST"));

    for (const auto& [Flags, Select, IsOpenSpace] :
         {std::tuple(8, TEXT("MAP SELECT NONSOLIDS"), 1), std::tuple(32, TEXT("MAP SELECT SEMISOLIDS"), 0),
          std::tuple(0, TEXT("MAP SELECT ADDS"), 0)})
    {
        // The value 40 is 8 + 32, so both kinds are cleared before one is set. With 0, the brush
        // becomes an ordinary solid one again.
        Run(*FString::Printf(TEXT("MAP SETBRUSH CLEARFLAGS=40 SETFLAGS=%i"), Flags));
        EXPECT_EQ(IsOpen(Point), IsOpenSpace);
        // Begins with the wrong selection, so the command must both select the added brush and
        // deselect the builder brush.
        SelectAlone(GetBuilder());
        Run(Select);
        EXPECT_TRUE(Added->bSelected && !GetBuilder()->bSelected);
        // The command may have selected other brushes of the same kind, and the next MAP SETBRUSH
        // must change only this one.
        SelectAlone(Added);
    }
    Run(TEXT("MAP SETBRUSH CSGOPER=2"));
    EXPECT_TRUE(IsOpen(Point));
    ExpectFailureWithoutChange(TEXT("MAP SETBRUSH CSGOPER=3"));
}

TEST_F(FBrushCommandTest, ShapesGoToTheBuilderBrushAndBack)
{
    SetBox(FVector(-64.f), FVector(64.f));
    GetBuilder()->Location = FVector(200, 0, 100);
    Run(TEXT("BRUSH ADD"));
    ABrush* Brush = GetLast();
    // Turned after it was added, so MAP BRUSH GET must take over the brush's rotation as well as
    // its faces.
    Brush->Rotation.Yaw = 5000;
    const std::vector<FVector> Corners = GetCorners(Brush);
    SelectAlone(Brush);
    Run(TEXT("MAP BRUSH GET"));
    EXPECT_EQ(GetDistance(GetCorners(GetBuilder()), Corners), 0);
    SetBox(FVector(-16.f), FVector(16.f));
    Run(TEXT("MAP BRUSH PUT"));
    EXPECT_EQ(GetDistance(GetCorners(GetBuilder()), GetCorners(Brush)), 0);
    // This point is 50 units above the brush's middle. It was inside the old box, which reached 64
    // units up, but is outside the new one, which reaches 16. So the command must also have
    // updated the level's solid space.
    EXPECT_TRUE(IsOpen(FVector(200, 0, 150)));
    EXPECT_FALSE(IsOpen(FVector(200, 0, 100)));
    Run(TEXT("SELECT NONE"));
    ExpectFailureWithoutChange(TEXT("MAP BRUSH GET"));
}

TEST_F(FBrushCommandTest, TheBuilderBrushHasALimitWhereverItsFacesComeFrom)
{
    TArray<FPoly> Many;
    // Stops at one face more than the limit, which is 4097 faces.
    while (Many.Num() <= UEditorEngine::MaxBrushFaces)
        Many.AddItem(GetPolys(GetBuilder())(0));
    Run(TEXT("BRUSH ADD"));
    ABrush* Large = GetLast(); // no command makes a brush this large, but a map's file may hold one
    GetPolys(Large) = GetPolys(GetBuilder()) = Many;
    // Both files are written while the builder brush is too large. It then becomes a small box
    // again, so that each command below has to bring in the large shape from elsewhere.
    RunWithFile(TEXT("BRUSH SAVE"), "Many.kv3d");
    RunWithFile(TEXT("BRUSH EXPORT"), "Many.t3d");
    SetBox(FVector(-16.f), FVector(16.f));
    SelectAlone(Large);
    // These are the four ways into the builder brush: from the selected brush, from a saved file,
    // from an exported text file, and from the same text within the command itself.
    for (const FString& Command :
         {FString(TEXT("MAP BRUSH GET")), WithFile(TEXT("BRUSH LOAD"), "Many.kv3d"),
          WithFile(TEXT("BRUSH IMPORT MERGE=on"), "Many.t3d"),
          FString(TEXT("BRUSH SET\n\n")) + FString(appToUtf16(ReadFile("Many.t3d").c_str()).c_str())})
    {
        ExpectFailureWithoutChange(*Command);
        EXPECT_NE(Editor->LastError.InStr(TEXT("at most 4096 faces")), INDEX_NONE)
            << appToUtf8(*Editor->LastError);
    }
}

// ---- Saving and loading brushes ----------------------------------------------------------------------------

TEST_F(FBrushCommandTest, TheBuilderBrushComesBackFromFiles)
{
    ABrush* Builder = GetBuilder();
    SetBox(FVector(-64, -32, 0), FVector(64, 32, 16));
    Builder->Location = FVector(100, 0, 50);
    // Each part of the placement differs from its default, so losing one of them in a file would
    // move the corners. The negative scale also mirrors the brush.
    Builder->Rotation = FRotator(0, 4000, 300);
    Builder->BrushScale.Scale = FVector(-2, 1, 1);
    Builder->PrePivot = FVector(64, 0, 0);
    const std::vector<FVector> Corners = GetCorners(Builder);
    RunWithFile(TEXT("BRUSH SAVE"), "Brush.kv3d");
    RunWithFile(TEXT("BRUSH EXPORT"), "Brush.t3d");
    for (const auto& [Command, File] :
         {std::pair(TEXT("BRUSH LOAD"), "Brush.kv3d"), std::pair(TEXT("BRUSH IMPORT"), "Brush.t3d")})
    {
        // Replaces the shape and selects another actor, so the command has to restore the shape
        // and the selection itself.
        SetBox(FVector(-10.f), FVector(10.f));
        SelectAlone(Editor->EditLevel->Actors(3));
        RunWithFile(Command, File);
        // The next drag moves what was loaded.
        EXPECT_TRUE(Builder->bSelected && !Editor->EditLevel->Actors(3)->bSelected) << appToUtf8(Command);
        EXPECT_LT(GetDistance(GetCorners(Builder), Corners), 0.001f) << appToUtf8(Command);
    }
    const std::string Saved = ReadFile("Brush.kv3d");
    // The first half of a valid file looks right at its start, so the failure may come late. The
    // builder brush must still keep its shape.
    WriteFile("Half.kv3d", Saved.substr(0, Saved.size() / 2));
    ExpectFailureWithoutChange(*WithFile(TEXT("BRUSH LOAD"), "Half.kv3d"));
    ExpectFailureWithoutChange(*WithFile(TEXT("BRUSH LOAD"), "Nowhere.kv3d"));
    ExpectFailureWithoutChange(*WithFile(TEXT("BRUSH LOAD"), "Brush.t3d"));
    // Refused: this package of classes is already loaded.
    ExpectFailureWithoutChange(TEXT("BRUSH LOAD FILE=Engine.kv"));
    ExpectFailureWithoutChange(*WithFile(TEXT("BRUSH IMPORT"), "Nowhere.t3d"));
    ExpectFailureWithoutChange(*WithFile(TEXT("BRUSH SAVE"), "Nowhere/Brush.kv3d"));
    ExpectFailureWithoutChange(TEXT("BRUSH IMPORT"));
}

// ---- Importing foreign file formats ------------------------------------------------------------------------

struct FForeignShape
{
    // Faces hold indexes into Corners, counted from 0. The corners of each face run in the same
    // sense as seen from outside, which tells an import which side is visible.
    std::vector<std::array<int, 3>> Corners;
    std::vector<std::vector<int>> Faces;
};

// Writes each face as a separate DXF entity with its own corners. In DXF, a line with a group code
// precedes each value: 10 to 13 are the X of the four corners, 20 to 23 their Y and 30 to 33 their
// Z.
static FString DescribeFaces(const FForeignShape& Shape)
{
    FString Text;
    for (const std::vector<int>& Face : Shape.Faces)
    {
        Text += TEXT("0\r\n3DFACE\r\n  8\r\nLayer\r\n");
        for (int i = 0; i < 4; i++) // each face needs 4 corners, so a triangle repeats its last one
        {
            const auto& [X, Y, Z] = Shape.Corners[Face[std::min(i, int(Face.size()) - 1)]];
            Text += FString::Printf(TEXT("%i\r\n%i.0\r\n%i\r\n%i\r\n%i\r\n%i\r\n"), 10 + i, X, 20 + i, Y,
                                    30 + i, Z);
        }
    }
    return Text + TEXT("0\r\nEOF\r\n");
}

static FString DescribeVertices(const FForeignShape& Shape, int Flags)
{
    FString Text;
    for (const auto& [X, Y, Z] : Shape.Corners)
        Text += FString::Printf(TEXT("0\nVERTEX\n10\n%i\n20\n%i\n30\n%i\n70\n%i\n"), X, Y, Z, Flags);
    return Text;
}

// Writes all corners first, then faces that refer to them by numbers counted from 1. In DXF, a
// negative number only hides the edge that begins there. The signs alternate here, so the face 3,
// 2, 1, 0 becomes -4, 3, -2, 1, and the import must ignore the sign.
static FString DescribePolyface(const FForeignShape& Shape)
{
    FString Text = FString(TEXT("0\nPOLYLINE\n70\n64\n")) + DescribeVertices(Shape, 192);
    for (const std::vector<int>& Face : Shape.Faces)
    {
        Text += TEXT("0\nVERTEX\n70\n128\n");
        for (size_t i = 0; i < Face.size(); i++)
            Text += FString::Printf(TEXT("%i\n%i\n"), 71 + i, i % 2 ? Face[i] + 1 : -Face[i] - 1);
    }
    return Text + TEXT("0\nSEQEND\n0\nEOF\n");
}

// The object before the shape also has a vertex 0, so the import must not mix up the vertices of
// the two objects.
static FString DescribeAsc(const FForeignShape& Shape)
{
    FString Text =
        TEXT("Named object: \"Other\"\nVertex 0:  X:9 Y:9 Z:9\nNamed object: \"Shape\"\nVertex list:\n");
    for (size_t i = 0; i < Shape.Corners.size(); i++)
        Text += FString::Printf(TEXT("Vertex %i:  X: %i.0     Y: %i     Z: %i\n"), i, Shape.Corners[i][0],
                                Shape.Corners[i][1], Shape.Corners[i][2]);
    Text += TEXT("Face list:\n");
    // This format has only triangles, so each face is cut into a fan from its first corner: 0, 1,
    // 2 and then 0, 2, 3. The box's six faces give 12 triangles.
    for (size_t i = 0; i < Shape.Faces.size(); i++)
        for (size_t j = 2; j < Shape.Faces[i].size(); j++)
            Text += FString::Printf(TEXT("Face %i:    A:%i B:%i C:%i AB:1 BC:1 CA:1\n"), i, Shape.Faces[i][0],
                                    Shape.Faces[i][j - 1], Shape.Faces[i][j]);
    return Text;
}

// Imports files in the formats of other programs, and checks that each shape becomes a solid brush. Three
// files contain the same box, whose top isn't flat. The fourth file contains two pyramids with a common base
// of six sides. It stores no faces, only the vertices in rows and columns, so the import must make the faces.
TEST_F(FBrushCommandTest, ShapesOfOtherProgramsAreSolid)
{
    const FForeignShape Box = {
        {{-64, -64, 0},
         {64, -64, 0},
         {64, 64, 0},
         {-64, 64, 0},
         {-64, -64, 64},
         {64, -64, 64},
         {64, 64, 90},
         {-64, 64, 64}},
        {{3, 2, 1, 0}, {4, 5, 6, 7}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}}};
    // The first and last rows each hold six copies of one point, at heights 0 and 80. Only the
    // middle row is a ring, so the cells of the grid shrink to triangles.
    FForeignShape Grid;
    for (int Row = 0; Row < 3; Row++)
        for (int i = 0; i < 6; i++)
            Grid.Corners.push_back({Row == 1 ? int(64 * std::cos(i * 1.0472)) : 0,
                                    Row == 1 ? int(64 * std::sin(i * 1.0472)) : 0, Row * 40});
    // In DXF, 48 is 16 for a mesh plus 32 for closed columns, so the sixth column joins the first.
    // The two bands between the three rows then have six faces each, 12 in all.
    const FString Ring = FString(TEXT("0\nPOLYLINE\n70\n48\n71\n3\n72\n6\n")) + DescribeVertices(Grid, 64) +
                         TEXT("0\nSEQEND\n0\nEOF\n");
    const struct
    {
        const char* File;
        FString Text;
        // One corner of the box's top is at 90 instead of 64, so the top becomes two triangles: 5
        // + 2 = 7 faces. From 12 triangles, merging joins the five flat pairs and also ends at 7.
        // The pyramids have no neighbouring faces in one plane, so they keep 12.
        INT NumFaces, NumMerged;
    } Cases[] = {{"Box.dxf", DescribeFaces(Box), 7, 7},
                 {"Mesh.DXF", DescribePolyface(Box), 7, 7},
                 {"Ring.dxf", Ring, 12, 12},
                 {"Box.asc", DescribeAsc(Box), 12, 7}};
    for (const auto& Case : Cases)
    {
        SCOPED_TRACE(Case.File);
        WriteFile(Case.File, appToUtf8(*Case.Text));
        RunWithFile(TEXT("BRUSH IMPORT MERGE=off"), Case.File);
        EXPECT_EQ(GetPolys(GetBuilder()).Num(), Case.NumFaces);
        RunWithFile(TEXT("BRUSH IMPORT MERGE=on FLAGS=0"), Case.File);
        EXPECT_EQ(GetPolys(GetBuilder()).Num(), Case.NumMerged);
        GetBuilder()->Location = FVector(300, 300, 50);
        Run(TEXT("BRUSH ADD"));
        // With the brush at height 50, this point is 35 units above its base and inside both
        // shapes. The next one is 95 units above it, higher than the box's 90 and the pyramids'
        // 80.
        EXPECT_FALSE(IsOpen(FVector(310, 300, 85)));
        EXPECT_TRUE(IsOpen(FVector(300, 300, 145)));
        // Takes the brush away again, as it would otherwise keep the point solid for the next
        // case.
        Run(TEXT("TRANSACTION UNDO"));
    }
    // In these files, Y points up in a view from above, but down in the editor. The face is still visible from above.
    WriteFile("North.dxf", "0\n3DFACE\n10\n0\n20\n0\n11\n64\n21\n0\n12\n0\n22\n64\n13\n0\n23\n64\n0\nEOF\n");
    RunWithFile(TEXT("BRUSH IMPORT"), "North.dxf");
    EXPECT_EQ(GetBuilder()->Brush->BoundingBox.Min.Y, -64);
    // Mirroring Y turns the order of the corners around, so the import must make up for this to
    // keep the face pointing up.
    EXPECT_EQ(GetPolys(GetBuilder())(0).Normal.Z, 1);
    // Announces a million rows and columns but contains no vertices. Their product doesn't fit
    // into 32 bits, so the import has to refuse the numbers before it relies on them.
    WriteFile("Wrong.dxf", "0\nPOLYLINE\n70\n16\n71\n1000000\n72\n1000000\n0\nSEQEND\n");
    ExpectFailureWithoutChange(*WithFile(TEXT("BRUSH IMPORT"), "Wrong.dxf"));
    // The face refers to vertices 1 and 2, but only vertex 0 exists.
    WriteFile("Wrong.asc", "Vertex 0: X:1 Y:1 Z:1\nFace 0: A:0 B:1 C:2\n");
    ExpectFailureWithoutChange(*WithFile(TEXT("BRUSH IMPORT"), "Wrong.asc"));
}
