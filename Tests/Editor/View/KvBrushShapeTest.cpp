// Brushes that are reshaped and cut with the mouse. The solid must always match the shape on the screen.

#include "KvClosedShape.h"
#include "KvEditorViewTest.h"

// Reshapes and cuts brushes by simulated mouse drags and commands, then compares the level with
// what the brushes should give. Each test starts from PlaceAlone, which leaves one selected brush
// in a large room. The tests of shape take random points and compare IsSolid, which asks the
// level, with an expectation that is worked out from polygons or from the plane of the cut. The
// tests of surfaces compare the selection or the flags before and after a cut. For a cut, the edit
// mode is set first, then a line is dragged, and then the command uses that line.
class FBrushShapeTest : public FEditorViewTest
{
protected:
    // The sign of the winding is dropped, so it doesn't matter which way round the polygons run.
    // The limit of 0.5 lies halfway between none and one full winding, which leaves room for
    // rounding errors.
    static UBOOL IsInside(const TArray<FPoly>& Polys, const FVector& Point)
    {
        return std::abs(GetWinding(Polys, Point)) > 0.5;
    }

    // Rounding can decide on which side of a face such a point lies, so callers leave it out of
    // the comparison.
    static UBOOL IsNear(const TArray<FPoly>& Polys, const FVector& Point)
    {
        return GetPlaneDistance(Polys, Point) < 0.5f;
    }
    static FVector GetRandom(FLOAT Size)
    {
        return FVector(appFrand(-Size, Size), appFrand(-Size, Size), appFrand(-Size, Size));
    }

    // Makes a new level of a large room with a single brush in it.
    ABrush* PlaceAlone(const TArray<FPoly>& Polys)
    {
        Run(TEXT("MAP NEW"));
        // The room reaches 512 units from the origin, much farther than the shapes and the random
        // points of these tests, so its walls don't affect the samples.
        SetBox(FVector(-512, -512, -512), FVector(512, 512, 512));
        Run(TEXT("BRUSH SUBTRACT"));
        Editor->SetBuilderBrush(Polys, TEXT("Shape"));
        Run(TEXT("BRUSH ADD"));
        // BRUSH ADD appends the new brush to the list of actors, so this line must follow it
        // directly.
        ABrush* Brush = Cast<ABrush>(Editor->EditLevel->Actors.Last());
        // Cuts and drags work on the selection, so nothing but the new brush may be selected.
        Editor->DeselectAll();
        Brush->bSelected = 1;
        return Brush;
    }
    static void SetUpView(EViewMode Mode, UViewport* Viewport)
    {
        Viewport->Actor->RendMap = Mode;
        Viewport->Actor->ShowFlags &= ~SHOW_Brush;
        // With this zoom, a pixel of the view is one unit wide, and the origin is at pixel (200,
        // 150).
        Viewport->Actor->ViewZoom = 400 * 15;
        Viewport->Actor->Location = FVector(0, 0, 0);
    }
    UBOOL IsSolid(const FVector& Point) const
    {
        FCheckResult Hit;
        // PointCheck returns 0 if the point is in solid space, hence the negation. The extent of
        // zero tests a mere point instead of a box.
        return !Editor->EditLevel->Model->PointCheck(Hit, nullptr, Point, FVector(0, 0, 0), 0);
    }

    // Returns the directions of the selected surfaces.
    std::vector<FVector> GetSelectedNormals() const
    {
        // The normals come in the order of the level's surfaces, and equal ones are kept. So
        // comparing two results also compares the number and the order of the surfaces.
        std::vector<FVector> Normals;
        const UModel* Model = Editor->EditLevel->Model;
        for (const FBspSurf& Surf : Model->Surfs)
            if (Surf.PolyFlags & PF_Selected)
                Normals.push_back(Model->Vectors(Surf.iNormal));
        return Normals;
    }

    // A prism whose top and bottom have as many corners as a polygon can hold. The step is a
    // sixteenth of a full turn in radians, so the ring closes exactly if MAX_VERTICES is 16.
    static TArray<FPoly> MakeColumn()
    {
        TArray<FVector> Ring;
        for (INT i = 0; i < FPoly::MAX_VERTICES; i++)
            Ring.AddItem(FVector(100 * std::cos(i * 0.3926991f), 100 * std::sin(i * 0.3926991f), -90));
        return MakePrism(Ring, FVector(0, 0, 180));
    }
    // An L-shaped brush whose top and bottom consist of two polygons each
    static TArray<FPoly> MakeNotched()
    {
        // The outline runs around the L. Corner 3, at (-20, -30), is the inner one, where the
        // shape is not convex.
        const FVector L[6] = {FVector(-100, -100, 0), FVector(100, -100, 0), FVector(100, -30, 0),
                              FVector(-20, -30, 0),   FVector(-20, 100, 0),  FVector(-100, 100, 0)};
        const FVector Up(0, 0, 90);
        TArray<FPoly> Polys;
        const auto Add = [&](std::initializer_list<FVector> Corners)
        {
            FPoly Poly(Corners);
            Poly.Finalize(1);
            Polys.AddItem(Poly);
        };
        // The remainder joins the last corner to the first: side 5 runs from corner 5 to corner 0.
        for (INT i = 0; i < 6; i++)
            Add({L[i] - Up, L[(i + 1) % 6] - Up, L[(i + 1) % 6] + Up, L[i] + Up});
        // The line from corner 0 to the inner corner 3 divides the L into two convex polygons, for
        // the top here and for the bottom below.
        Add({L[0] + Up, L[1] + Up, L[2] + Up, L[3] + Up});
        Add({L[0] + Up, L[3] + Up, L[4] + Up, L[5] + Up});
        // The bottom lists its corners in the opposite order to the top, so that it faces down.
        Add({L[3] - Up, L[2] - Up, L[1] - Up, L[0] - Up});
        Add({L[5] - Up, L[4] - Up, L[3] - Up, L[0] - Up});
        return Polys;
    }
};

TEST_F(FBrushShapeTest, MovedCornersMakeTheShapeThatOneSees)
{
    // A fixed seed repeats the same sequence of shapes in each run, so a failure can be reproduced
    // by its round.
    appSRand(1);
    for (const TArray<FPoly>& Shape : {MakeBox(FVector(-64, -64, -64), FVector(64, 64, 64)), MakeColumn()})
    {
        const ABrush* Brush = PlaceAlone(Shape);
        // This reference shows the polygons as they are after each drag. Nothing is undone between
        // the rounds, so the changes add up to ever more irregular shapes.
        const TArray<FPoly>& Polys = Brush->Brush->Polys->PolyArray;
        for (INT Round = 0; Round < 50; Round++)
        {
            SCOPED_TRACE(Round);
            Editor->SnapFlags = Round < 25 ? DWORD(SNAP_Grid) : 0;
            Editor->SetEditMode(EDIT_Vertex); // no vertex is selected at first
            // Takes the three orthographic views in turn, which relies on their values following
            // each other from VIEW_Top.
            SetUpView(EViewMode(VIEW_Top + Round % 3), View);
            // A solid has at least four faces. Stopping here also keeps the remainder below from
            // dividing by zero.
            ASSERT_GT(Polys.Num(), 3);
            const FPoly& Poly = Polys(appRand() % Polys.Num());
            // Both ends are worked out before the drag, because the drag may replace the polygon
            // that Poly refers to.
            const FVector From = ProjectPoint(View, Poly.Vertex[appRand() % Poly.NumVertices]),
                          To = From + GetRandom(50);
            // The limits keep the target within 140 units of the view's center: 340 - 200 = 140
            // across and 290 - 150 = 140 down. The samples below reach out to 170 units, so they
            // also cover the space around the shape.
            Drag(View, From, FVector(Clamp(To.X, 60.f, 340.f), Clamp(To.Y, 10.f, 290.f), 0));
            INT Wrong = 0;
            for (INT i = 0; i < 400; i++)
                if (const FVector Point = GetRandom(170); !IsNear(Polys, Point))
                    Wrong += IsSolid(Point) != IsInside(Polys, Point);
            EXPECT_EQ(Wrong, 0);
        }
    }
}

// The parts of a cut brush fill the same space as before, and don't overlap.
TEST_F(FBrushShapeTest, PartsOfABrushFillIt)
{
    appSRand(1);
    UViewport* const Front = AddView(VIEW_Front);
    Editor->SnapFlags = 0;
    for (const TArray<FPoly>& Shape : {MakeColumn(), MakeNotched()})
        for (INT Round = 0; Round < 33; Round++)
        {
            SCOPED_TRACE(Round);
            ABrush* Brush = PlaceAlone(Shape);
            SetUpView(VIEW_Top, View);
            SetUpView(VIEW_Front, Front);
            const FVector Offsets = GetRandom(30);
            FVector A(Offsets.X, -25, 0), B(Offsets.Y, 25, 0), C(0, 0, 0);
            // In two of every four rounds, the line runs across the view instead of down.
            if (Round & 2)
            {
                A = FVector(-25, Offsets.X, 0);
                B = FVector(25, Offsets.Y, 0);
            }
            // A click in the top view has no height of its own. A and B are at height 0, so the
            // last clicked place must be there, too.
            Editor->ClickLocation = FVector(0, 0, 0);
            // Of every three rounds, one cuts along a face, one tips the plane with a third
            // marker, and one cuts straight down through a rotated brush.
            const UBOOL IsAlongFace = Round % 3 == 0, IsTipped = Round % 3 == 1;
            if (IsAlongFace)
            {
                // The plane X = -20 contains the side of the L between its corners 3 and 4, so
                // this cut coincides with an existing face.
                A = FVector(-20, -100, 0);
                B = FVector(-20, 100, 0);
            }
            else
            {
                Brush->Rotation = FRotator(appRand() & 0xFFFF, appRand() & 0xFFFF, appRand() & 0xFFFF);
                // The negative scale mirrors the brush in odd rounds, which turns its polygons
                // inside out.
                Brush->BrushScale.Scale = FVector(Round & 1 ? -1.f : 1.f, 0.8f, 1.1f);
                // The rotation and scale were written directly into the actor, so the level's
                // solid must be rebuilt before it is sampled.
                Run(TEXT("MAP REBUILD"));
            }
            const auto DrawCut = [&]
            {
                Editor->SetEditMode(EDIT_BrushClip);
                Drag(View, ProjectPoint(View, A), ProjectPoint(View, B));
                // This also sets C, so the cut must be drawn before the plane is computed from C.
                if (IsTipped)
                    Click(Front, ProjectPoint(Front, C = FVector(40, 0, 60)));
            };
            DrawCut();
            // The normal points to the side that is cut off. For A = (-20, -100, 0) and B = (-20,
            // 100, 0) it is (1, 0, 0): a point at X = -50 has the distance -30 and stays, while
            // one at X = 0 has 20 and goes.
            const FPlane Plane(A, ((B - A) ^ (IsTipped ? C - A : FVector(0, 0, 1))).SafeNormal());
            std::vector<std::pair<FVector, UBOOL>> Samples;
            for (INT i = 0; i < 400; i++)
                if (const FVector Point = GetRandom(140); std::abs(Plane.PlaneDot(Point)) > 0.5f)
                    Samples.push_back({Point, IsSolid(Point)});

            INT WrongInBoth = 0, WrongInOne = 0;
            Brush->Tag = FName(TEXT("Lid"));
            Run(TEXT("BRUSHCLIP SPLIT"));
            // The new part is the last actor, and it must take over the properties of the brush
            // that was split.
            EXPECT_EQ(Editor->EditLevel->Actors.Last()->Tag, Brush->Tag);
            for (const auto& [Place, WasSolid] : Samples)
                WrongInBoth += IsSolid(Place) != WasSolid;
            Run(TEXT("TRANSACTION UNDO"));
            // The split has used up the markers, so the same line is drawn again on the restored
            // brush.
            DrawCut();
            Run(TEXT("BRUSHCLIP"));
            for (const auto& [Place, WasSolid] : Samples)
                WrongInOne += IsSolid(Place) != (WasSolid && Plane.PlaneDot(Place) < 0);
            EXPECT_EQ(WrongInBoth, 0);
            EXPECT_EQ(WrongInOne, 0);
        }
}

// Cuts off one side of a box, and checks which surfaces are selected then: the same as before, if they are still there.
TEST_F(FBrushShapeTest, CutBrushesKeepTheirSelectedSurfaces)
{
    AActor* Box = PlaceAlone(MakeBox(FVector(-64, -64, -64), FVector(64, 64, 64)));
    Editor->SetEditMode(EDIT_BrushClip);
    INT NumKept = 0;
    // Each cut and undo can rebuild the surfaces, so the loop goes by index, and Surf is not used
    // after the cut.
    for (INT i = 0; i < Editor->EditLevel->Model->Surfs.Num(); i++)
    {
        FBspSurf& Surf = Editor->EditLevel->Model->Surfs(i);
        if (Surf.Actor != Box)
            continue;
        Surf.PolyFlags |= PF_Selected;
        const std::vector<FVector> Before = GetSelectedNormals();
        Drag(View, ProjectPoint(View, FVector(0, -100, 0)), ProjectPoint(View, FVector(0, 100, 0)));
        Run(TEXT("BRUSHCLIP"));
        // Nothing is selected if the chosen side itself was cut off. Otherwise, the new face of
        // the cut must not have joined the selection.
        if (const std::vector<FVector> After = GetSelectedNormals(); !After.empty())
        {
            EXPECT_EQ(After, Before);
            NumKept++;
        }
        Run(TEXT("TRANSACTION UNDO"));
        EXPECT_EQ(GetSelectedNormals(), Before);
        Run(TEXT("POLY SELECT NONE"));
    }
    // The cut at X = 0 removes only the side at X = 64, so five of the six sides remain.
    EXPECT_EQ(NumKept, 5);
}

// All sides of a box are selected. Dividing some of them, by moving a corner or splitting the box, must leave each part
// selected, because the next command, such as a new texture, is meant for whole walls.
TEST_F(FBrushShapeTest, PartsOfSelectedSurfacesStaySelected)
{
    const auto Count = [&](UBOOL IsSelected)
    {
        INT Num = 0;
        // The distance of a corner from the origin tells the box from the room: about 111 units
        // against 887. Comparing actors would miss the second part of a split box, which is
        // another actor.
        for (const FBspSurf& Surf : Editor->EditLevel->Model->Surfs)
            Num += Surf.Actor && Surf.Actor->Brush->Polys->PolyArray(0).Vertex[0].Size() < 200 &&
                   ((Surf.PolyFlags & PF_Selected) != 0) == IsSelected;
        return Num;
    };
    for (const UBOOL MustSplit : {0, 1})
    {
        const AActor* Box = PlaceAlone(MakeBox(FVector(-64, -64, -64), FVector(64, 64, 64)));
        for (FBspSurf& Surf : Editor->EditLevel->Model->Surfs)
            if (Surf.Actor == Box)
                Surf.PolyFlags |= PF_Selected;
        Run(TEXT("POLY SELECT MEMORY SET"));
        if (MustSplit)
        {
            Editor->SetEditMode(EDIT_BrushClip);
            Drag(View, ProjectPoint(View, FVector(0, -100, 0)), ProjectPoint(View, FVector(0, 100, 0)));
            Run(TEXT("BRUSHCLIP SPLIT"));
        }
        else
        {
            Editor->SetEditMode(EDIT_Vertex);
            SetUpView(VIEW_Top, View);
            // The corner passes the diagonal between its neighbors, (64, -64) and (-64, 64), so
            // the top is no longer convex and must be divided.
            Drag(View, ProjectPoint(View, FVector(64, 64, 64)), ProjectPoint(View, FVector(-32, -32, 64)));
        }
        const INT Num = Count(1);
        EXPECT_GT(Num, 6);
        EXPECT_EQ(Count(0), 0);
        Run(TEXT("POLY SELECT NONE; POLY SELECT MEMORY RECALL"));
        EXPECT_EQ(Count(1), Num);
        Run(TEXT("TRANSACTION UNDO"));
        EXPECT_EQ(Count(1), 6);
    }
}

// The polygons of a map that another program has made may lack the numbers by which their surfaces are found again.
TEST_F(FBrushShapeTest, SurfacesStaySelectedInMapsOfOtherPrograms)
{
    for (FPoly& Poly :
         PlaceAlone(MakeBox(FVector(-64, -64, -64), FVector(64, 64, 64)))->Brush->Polys->PolyArray)
        Poly.iLink = INDEX_NONE;
    Run(TEXT("MAP SAVE FILE=@Map.kvnr; MAP LOAD FILE=@Map.kvnr; ACTOR SELECT OFCLASS CLASS=Brush"));
    Run(TEXT("POLY SELECT ALL"));
    Editor->SetEditMode(EDIT_BrushClip);
    // Loading the map has changed the view, so its zoom and place are set again before the drag.
    SetUpView(VIEW_Top, View);
    Drag(View, ProjectPoint(View, FVector(0, -100, 0)), ProjectPoint(View, FVector(0, 100, 0)));
    const size_t Num = GetSelectedNormals().size();
    Run(TEXT("BRUSHCLIP"));
    // The room is a selected brush as well. It and the box each lose the side toward positive X,
    // which makes two surfaces fewer.
    EXPECT_EQ(GetSelectedNormals().size(), Num - 2);
}

// A window pane stands on the floor, so its lower side can't be selected and isn't translucent.
TEST_F(FBrushShapeTest, CutWindowPanesStayTranslucent)
{
    AActor* Pane = PlaceAlone(MakeBox(FVector(-4, -64, -512), FVector(4, 64, 64)));
    Run(TEXT("MAP SETBRUSH CLEARFLAGS=40 SETFLAGS=32"));
    const auto GetFlags = [&]
    {
        std::vector<DWORD> Flags;
        for (const FBspSurf& Surf : Editor->EditLevel->Model->Surfs)
            if (Surf.Actor == Pane)
                Flags.push_back(Surf.PolyFlags & ~PF_Selected);
        return Flags;
    };
    for (FBspSurf& Surf : Editor->EditLevel->Model->Surfs)
        if (Surf.Actor == Pane)
            Surf.PolyFlags |= PF_Selected;
    Run(TEXT("POLY SET SETFLAGS=4 CLEARFLAGS=0"));
    Editor->SetEditMode(EDIT_BrushClip);
    Drag(View, ProjectPoint(View, FVector(-100, 0, 0)), ProjectPoint(View, FVector(100, 0, 0)));
    Run(TEXT("BRUSHCLIP"));
    // Five surfaces remain: the two large sides, the top, the end at Y = 64 and the new face at Y
    // = 0. The new one must be translucent although the polygon on the floor is not.
    EXPECT_EQ(GetFlags(), std::vector<DWORD>(5, PF_Semisolid | PF_Translucent));
}

// Doors and the builder brush have no surfaces in the level, so only their polygons tell that they are of glass.
TEST_F(FBrushShapeTest, CutGlassDoorsStayTranslucent)
{
    TArray<FPoly> Glass = MakeBox(FVector(-4, -64, -64), FVector(4, 64, 64));
    for (FPoly& Poly : Glass)
        Poly.PolyFlags = PF_Translucent;
    PlaceAlone(Glass);
    // The mover is made from the builder brush, to which PlaceAlone has given the shape and flags
    // of the glass.
    Run(TEXT("BRUSH ADDMOVER"));
    ABrush *const Door = Cast<ABrush>(Editor->EditLevel->Actors.Last()), *const Builder =
                                                                             Editor->EditLevel->Brush();
    Editor->SetEditMode(EDIT_BrushClip);
    for (ABrush* Brush : {Door, Builder})
    {
        Editor->DeselectAll();
        Brush->bSelected = 1;
        Drag(View, ProjectPoint(View, FVector(-100, 0, 0)), ProjectPoint(View, FVector(100, 0, 0)));
        Run(TEXT("BRUSHCLIP"));
        // The cut removes one side and closes the gap with a new one, which must be of glass like
        // the others.
        EXPECT_EQ(Brush->Brush->Polys->PolyArray.Num(), 6);
        for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
            EXPECT_EQ(Poly.PolyFlags, DWORD(PF_Translucent));
    }
}

// Stores one side of a box after the other, and recalls it when the box was cut, after undo and redo, and after a time
// without the level, as when scripts are compiled.
TEST_F(FBrushShapeTest, StoredSurfacesStayTheSame)
{
    ABrush* Box = PlaceAlone(MakeBox(FVector(-64, -64, -64), FVector(64, 64, 64)));
    const auto Recall = [&]
    {
        // The selection is cleared first, so that the result comes from the memory alone.
        Run(TEXT("POLY SELECT NONE; POLY SELECT MEMORY RECALL"));
        return GetSelectedNormals();
    };
    Editor->SetEditMode(EDIT_BrushClip);
    INT NumKept = 0;
    for (INT i = 0; i < 6; i++)
    {
        Run(TEXT("POLY SELECT NONE"));
        for (FBspSurf& Surf : Editor->EditLevel->Model->Surfs)
            if (Surf.Actor == Box && Surf.iBrushPoly == i)
                Surf.PolyFlags |= PF_Selected;
        Run(TEXT("POLY SELECT MEMORY SET"));
        const std::vector<FVector> Stored = Recall();
        ASSERT_EQ(Stored.size(), 1u);
        Box->bSelected = 1;
        Drag(View, ProjectPoint(View, FVector(0, -100, 0)), ProjectPoint(View, FVector(0, 100, 0)));
        Run(TEXT("BRUSHCLIP"));
        const std::vector<FVector> AfterCut = Recall();
        NumKept += AfterCut == Stored;
        // If the stored side was cut off, nothing may be recalled, and in particular no other side
        // in its place.
        EXPECT_TRUE(AfterCut.empty() || AfterCut == Stored);
        Run(TEXT("TRANSACTION UNDO"));
        EXPECT_EQ(Recall(), Stored);
        Run(TEXT("TRANSACTION REDO"));
        EXPECT_EQ(Recall(), AfterCut);
        // Makes the box whole again for the next side, and for the last check after the loop.
        Run(TEXT("TRANSACTION UNDO"));
    }
    EXPECT_EQ(NumKept, 5);

    const std::vector<FVector> Stored = Recall();
    // The level is closed and opened again here, so what follows compares normals and doesn't use
    // the old Box pointer.
    Editor->RunWithoutLevel([] {});
    EXPECT_EQ(Recall(), Stored);
}
