// Tests clicks and drags in the editor's views of the level.

#include "KvEditorViewTest.h"
#include "KvMapText.h"

using FViewMouseTest = FEditorViewTest;

// ---- Clicks ------------------------------------------------------------------------------------------------

TEST_F(FViewMouseTest, ClicksChooseAndMenusAreForWhatIsThere)
{
    AActor* const Light = FindActor(TEXT("Light"));
    AActor* const Start = FindActor(TEXT("PlayerStart"));
    AActor* const Point = FindActor(TEXT("PathNode"));
    const auto At = [&](const AActor* Actor) { return ProjectPoint(View, Actor->Location); };
    View->Actor->Location = Light->Location;
    using namespace testing;

    Click(View, At(Light));
    EXPECT_THAT(GetSelected(), ElementsAre(Light));
    EXPECT_THAT(Windows.Take(), IsSupersetOf({REPORT_Viewport, REPORT_Actors, REPORT_Mode}));
    Click(View, At(Start), CLICK_Left | CLICK_Ctrl);
    Click(View, At(Point), CLICK_Left | CLICK_Ctrl);
    EXPECT_EQ(GetSelected().size(), 3u);

    // A right click on a selected actor keeps the whole selection. A right click on another actor selects
    // only that actor. A right click on nothing keeps the selection.
    Windows.Take();
    Click(View, At(Start), CLICK_Right);
    EXPECT_EQ(GetSelected().size(), 3u);
    EXPECT_THAT(Windows.Take(), ElementsAre(REPORT_Viewport, REPORT_ActorMenu));
    Click(View, At(Start) + FVector(0, 40, 0), CLICK_Right);
    EXPECT_EQ(GetSelected().size(), 3u);
    EXPECT_EQ(Windows.Take().back(), REPORT_LevelMenu);
    Click(View, At(Light), CLICK_Left | CLICK_Ctrl);
    Click(View, At(Light), CLICK_Right);
    EXPECT_THAT(GetSelected(), ElementsAre(Light));
    EXPECT_EQ(Windows.Take().back(), REPORT_ActorMenu);

    // Dragging with the right button opens no menu.
    Drag(View, At(Light), At(Light) + FVector(60, 10, 0), CLICK_Right);
    EXPECT_THAT(Windows.Take(), ElementsAre(REPORT_Viewport));
    Click(View, FVector(10, 10, 0));
    EXPECT_EQ(GetSelected().size(), 0u);
}

// Lines overlap here: a pillar stands in the room, and seen from above, the corners of the room's floor and
// ceiling coincide.
TEST_F(FViewMouseTest, MoreClicksAtAPlaceTakeTheNextThingThere)
{
    // The pillar was made from the builder brush, which is still at the same place. So both brushes have the
    // same edges, and a click on an edge hits both.
    ABrush* const Builder = Editor->EditLevel->Brush();
    const FVector Edge = ProjectPoint(View, FVector(64, 20, 0));
    Click(View, Edge);
    // Of overlapping brushes, the first click selects the builder brush, so that a drag doesn't move the
    // pillar by mistake.
    EXPECT_THAT(GetSelected(), testing::ElementsAre(Builder));
    Click(View, Edge);
    ASSERT_EQ(GetSelected().size(), 1u);
    ABrush* const Pillar = Cast<ABrush>(GetSelected()[0]);
    EXPECT_NE(Pillar, Builder);
    Click(View, Edge, CLICK_Right); // opens the menu of the actor that the last click has selected
    EXPECT_THAT(GetSelected(), testing::ElementsAre(Pillar));
    Click(View, Edge);
    // After the last of the overlapping actors, the next click selects the first one again.
    EXPECT_THAT(GetSelected(), testing::ElementsAre(Builder));

    // A new mover has the same lines as the builder brush, so a right click there hits both of them. It must
    // open the menu of the mover, because the mover is selected.
    Run(TEXT("BRUSH ADDMOVER"));
    AActor* const Mover = FindActor(TEXT("Mover"));
    Click(View, ProjectPoint(View, FVector(64, -30, 0)), CLICK_Right);
    EXPECT_THAT(GetSelected(), testing::ElementsAre(Mover));
    EXPECT_EQ(Windows.Take().back(), REPORT_ActorMenu);
    Run(TEXT("DELETE"));

    // An actor's icon takes clicks before the lines behind it, even in its transparent parts.
    AActor* const Point = FindActor(TEXT("PathNode"));
    Point->Location = FVector(64, 20, 50);
    for (const FLOAT Row : {-2.f, 0.f, 2.f})
    {
        Click(View, FVector(10, 10, 0));
        Click(View, Edge + FVector(0, Row, 0));
        EXPECT_THAT(GetSelected(), testing::ElementsAre(Point)) << Row;
    }
}

// However many actors overlap at a place, repeated clicks there must select each of them in turn.
TEST_F(FViewMouseTest, ClicksReachEveryActorOfTheSampleMap)
{
    Run(TEXT("MAP LOAD FILE=\"..\\Maps\\Wyldmoor.kvnr\""));
    const ULevel* Level = Editor->EditLevel;
    for (INT i = 2; i < Level->Actors.Num(); i++)
    {
        AActor* const Actor = Level->Actors(i);
        if (!Actor || Actor->IsA(ACamera::StaticClass()))
            continue;
        FVector Point = Actor->Location;
        if (Actor->IsBrush()) // brushes are clicked at the middle of an edge
        {
            const FPoly& Poly = Actor->Brush->Polys->PolyArray(0);
            Point = ((Poly.Vertex[0] + Poly.Vertex[1]) * 0.5f).TransformPointBy(Actor->ToWorld());
        }
        View->Actor->RendMap = VIEW_Top + i % 3;
        View->Actor->ViewZoom = 400 * 15;
        View->Actor->Location = Point;
        INT NumClicks = 0;
        for (; NumClicks < 20 && !Actor->bSelected; NumClicks++)
            Click(View, FVector(200, 150, 0));
        EXPECT_TRUE(Actor->bSelected) << appToUtf8(Actor->GetName());
        Editor->DeselectAll();
    }
}

// In a perspective view, the first click on a wall selects the surface under the mouse. A second click right
// after it counts as a double click, and opens the surface's properties. A click after a pause selects the
// next thing at the same place, which is the surface's brush.
TEST_F(FViewMouseTest, SurfacesAreClickedInViewsWithDepth)
{
    UViewport* const Eye = AddView(VIEW_Textured, FVector(-300, 0, 128));
    Eye->Actor->ShowFlags &= ~SHOW_Brush;
    const auto CountSurfaces = [&]
    {
        INT Count = 0;
        for (const FBspSurf& Surf : Editor->EditLevel->Model->Surfs)
            Count += (Surf.PolyFlags & PF_Selected) != 0;
        return Count;
    };
    const FVector Pillar = ProjectPoint(Eye, FVector(-64, 10, 120));
    Click(Eye, Pillar);
    EXPECT_EQ(CountSurfaces(), 1);
    EXPECT_EQ(Editor->ClickLocation.X, -64);
    EXPECT_EQ(Editor->ClickNormal, FVector(-1, 0, 0));
    EXPECT_THAT(Windows.Take(), testing::ElementsAre(REPORT_Viewport, REPORT_Surfaces));
    Click(Eye, Pillar); // this second click follows at once, so it counts as a double click
    EXPECT_EQ(Windows.Take().back(), REPORT_SurfaceProperties);
    EXPECT_EQ(CountSurfaces(), 1);
    appSleep(0.5f);
    Click(Eye, Pillar);
    EXPECT_EQ(CountSurfaces(), 0);
    EXPECT_EQ(GetSelected().size(), 1u);

    // An actor that is added in an orthographic view gets its depth from the last click in another view.
    Click(Eye, ProjectPoint(Eye, FVector(-100, 120, 0)), CLICK_Right);
    EXPECT_EQ(Windows.Take().back(), REPORT_SurfaceMenu);
    Click(View, ProjectPoint(View, FVector(150, -100, 0)), CLICK_Right);
    EXPECT_EQ(Editor->ClickLocation, FVector(150, -100, 0));

    // If that is rock, as the other click was in a lower or higher room, the actor still gets into this room.
    const FLOAT Radius = 1.05f * 22; // of the light, with the distance that it keeps from walls
    for (const auto& [Depth, Z] : {std::pair(0.f, Radius), {-500.f, Radius}, {700.f, 256 - Radius}})
    {
        Editor->ClickLocation.Z = Depth;
        Click(View, ProjectPoint(View, FVector(160, -96, 0)), CLICK_Right);
        Run(TEXT("ACTOR ADD CLASS=Light"));
        EXPECT_EQ(GetSelected().front()->Location, FVector(160, -96, Z));
    }
    View->Actor->RendMap = VIEW_Side;
    Editor->ClickLocation.X = 700;
    Click(View, ProjectPoint(View, FVector(0, -96, 96)), CLICK_Right);
    Run(TEXT("ACTOR ADD CLASS=Light"));
    EXPECT_EQ(GetSelected().front()->Location, FVector(512 - 22, -96, 96));
}

// ---- Drags, cameras and markers ----------------------------------------------------------------------------

TEST_F(FViewMouseTest, DragsMoveTheSelectionOntoTheGrid)
{
    AActor* const Light = FindActor(TEXT("Light"));
    AActor* const Point = FindActor(TEXT("PathNode"));
    const FVector Old = Light->Location, Beside = Point->Location - Old;
    const struct
    {
        FVector Offset;
        DWORD Keys;
        FVector Moved;
    } Cases[] = {
        {FVector(61, 7, 0), CLICK_Left, FVector(68, 4, 0)},
        // the light's Y stays off the grid, as the drag doesn't change it
        {FVector(61, 0, 0), CLICK_Left, FVector(68, 0, 0)},
        {FVector(61, 30, 0), CLICK_Left | CLICK_Shift, FVector(68, 0, 0)},
    };
    for (const auto& Case : Cases)
    {
        Light->Location = FVector(-100, -100, 63);
        Point->Location = Light->Location + Beside;
        Editor->DeselectAll();
        Light->bSelected = Point->bSelected = 1;
        const FVector Start = Light->Location;
        // Starts the drag next to the light, not on it.
        const FVector From = ProjectPoint(View, Start) + FVector(9, -7, 0);
        Drag(View, From, From + Case.Offset, Case.Keys);
        EXPECT_EQ(Light->Location - Start, Case.Moved);
        EXPECT_EQ(Point->Location - Light->Location, Beside);
        Run(TEXT("TRANSACTION UNDO"));
        EXPECT_EQ(Light->Location, Start);
        EXPECT_FALSE(Editor->UndoTracker->CanUndo());
    }
}

// A doorway has corners on the grid and others between grid points. It stays on the grid wherever it is grabbed.
TEST_F(FViewMouseTest, BrushesWithCornersOnTheGridStayThere)
{
    TArray<FVector> Outline;
    for (const FVector& Corner :
         {FVector(0, 0, 0), FVector(119, 0, 0), FVector(128, 32, 0), FVector(128, 64, 0), FVector(0, 64, 0)})
        Outline.AddItem(Corner);
    Editor->SetBuilderBrush(MakePrism(Outline, FVector(0, 0, 64)), TEXT("Shape"));
    ABrush* const Builder = Editor->EditLevel->Brush();
    Builder->bSelected = 1;
    Drag(View, ProjectPoint(View, FVector(117, 2, 0)), ProjectPoint(View, FVector(147, -40, 0)));
    EXPECT_EQ(Builder->Location, FVector(32, -48, 0));

    // A column has no corners on the grid, but its sides are there, and stay there. The same applies to the top of a tent. A
    // box of 100 units gets a corner on the grid, so that it can be placed beside other rooms.
    constexpr FLOAT Short = 27;
    Outline.Empty();
    for (const FVector& Corner :
         {FVector(64, -Short, 0), FVector(64, Short, 0), FVector(Short, 64, 0), FVector(-Short, 64, 0),
          FVector(-64, Short, 0), FVector(-64, -Short, 0), FVector(-Short, -64, 0), FVector(Short, -64, 0)})
        Outline.AddItem(Corner);
    TArray<FVector> Tent;
    for (const FVector& Corner : {FVector(-50, 0, 0), FVector(50, 0, 0), FVector(0, 0, 64)})
        Tent.AddItem(Corner);
    const struct
    {
        TArray<FPoly> Shape;
        FVector Grabbed, Location;
    } Cases[] = {
        {MakePrism(Outline, FVector(0, 0, 64)), FVector(64, Short, 0), FVector(32, -48, 0)},
        {MakePrism(Tent, FVector(0, 64, 0)), FVector(50, 64, 0), FVector(32, -48, 0)},
        {MakeBox(FVector(-50, -50, 0), FVector(50, 50, 64)), FVector(50, 50, 0), FVector(30, -50, 0)}};
    for (const auto& [Shape, Grabbed, Location] : Cases)
    {
        Editor->SetBuilderBrush(Shape, TEXT("Shape"));
        Builder->Location = FVector(0, 0, 0);
        Drag(View, ProjectPoint(View, Grabbed), ProjectPoint(View, Grabbed + FVector(30, -46, 0)));
        EXPECT_EQ(Builder->Location, Location);
    }
}

// The mouse wheel does nothing during a drag: zooming would throw the dragged actor off.
TEST_F(FViewMouseTest, TheWheelDoesntDisturbDrags)
{
    AActor* const Light = FindActor(TEXT("Light"));
    Light->Location = FVector(-96, -96, 64);
    Light->bSelected = 1;
    const FVector From = ProjectPoint(View, Light->Location), To = From + FVector(64, 32, 0);
    Drag(View, From, To, CLICK_Left, 0);
    Editor->InputEvent(View, IK_WheelUp, IST_Press);
    Move(View, To, CLICK_Left);
    Release(View, To, CLICK_Left);
    EXPECT_EQ(Light->Location, FVector(-32, -64, 64));
}

// In the 3D view, which doesn't show the builder brush, a drag moves the camera, not the selected builder brush.
TEST_F(FViewMouseTest, DragsDontMoveWhatTheViewHides)
{
    ABrush* const Builder = Editor->EditLevel->Brush();
    Builder->bSelected = 1;
    UViewport* const Eye = AddView(VIEW_Textured, FVector(-400, 0, 100));
    Eye->Actor->ShowFlags &= ~SHOW_Brush;
    Drag(Eye, FVector(200, 150, 0), FVector(260, 150, 0));
    EXPECT_EQ(Builder->Location, FVector(0, 0, 0));
}

// Snapping prefers the level's vertices to the grid. In orthographic views, the depth of the vertices doesn't
// matter.
TEST_F(FViewMouseTest, DragsLandOnCornersOfTheLevel)
{
    AActor* const Light = FindActor(TEXT("Light"));
    Editor->SnapFlags = SNAP_Grid | SNAP_Vertex;
    Light->Location = FVector(-100, -100, 60);
    Light->bSelected = 1;
    Drag(View, ProjectPoint(View, Light->Location), ProjectPoint(View, FVector(-59, -66, 0)));
    EXPECT_EQ(Light->Location, FVector(-64, -64, 60)); // the light has snapped to a corner of the pillar

    // A build divides surfaces. The points that this makes on the edges of walls are no corners. Those of a free sheet,
    // such as a banner, are corners.
    SetBox(FVector(128, -512, 0), FVector(192, -128, 64));
    Run(TEXT("BRUSH ADD"));
    Run(TEXT("BRUSH SET\n\nBegin Polygon Flags=0\nVertex -300, -200, 100\nVertex -300, -100, 100\n"
             "Vertex -200, -100, 100\nVertex -200, -200, 100\nEnd Polygon\n"));
    Run(*FString::Printf(TEXT("BRUSH ADD FLAGS=%i"), PF_NotSolid | PF_TwoSided));
    SetBox(FVector(-1536, -256, 0), FVector(-512, 256, 128));
    Run(TEXT("BRUSH SUBTRACT"));
    Editor->SnapFlags = SNAP_Vertex;
    const std::pair<FVector, UBOOL> Points[] = {{FVector(512, -64, 0), 0},
                                                {FVector(-64, -64, 0), 1},
                                                {FVector(128, -512, 0), 1},
                                                {FVector(-200, -100, 0), 1},
                                                {FVector(192, -128, 0), 1}};
    for (const auto& [Point, IsAtCorner] : Points)
    {
        const FVector Height(0, 0, 60), Beside = Point + Height + FVector(3, 2, 0);
        View->Actor->Location = Point;
        Light->Location = Beside + FVector(30, 30, 0);
        Light->bSelected = 1;
        Drag(View, ProjectPoint(View, Light->Location), ProjectPoint(View, Beside));
        EXPECT_EQ(Light->Location, IsAtCorner ? Point + Height : Beside);
    }
    View->Actor->Location = FVector(0, 0, 0);
    Editor->SnapFlags = SNAP_Grid | SNAP_Vertex;

    // A brush doesn't snap to its own old vertices.
    Run(TEXT("SELECT NONE"));
    AActor* const Pillar = Editor->EditLevel->Actors(3);
    Pillar->bSelected = 1;
    Drag(View, ProjectPoint(View, FVector(60, 0, 0)), ProjectPoint(View, FVector(66, 0, 0)));
    EXPECT_EQ(Pillar->Location, FVector(0, 0, 0)); // the pillar has snapped to the grid, not to a vertex
    Editor->SnapFlags = SNAP_Vertex;
    Drag(View, ProjectPoint(View, FVector(60, 0, 0)), ProjectPoint(View, FVector(66, 0, 0)));
    EXPECT_EQ(Pillar->Location, FVector(6, 0, 0));
}

// After undoing a drag of corners, the user drags the same corners again.
TEST_F(FViewMouseTest, UndoKeepsTheChosenCorners)
{
    AActor* const Pillar = Editor->EditLevel->Actors(3);
    Editor->DeselectAll();
    Pillar->bSelected = 1;
    Editor->SetEditMode(EDIT_Vertex);
    const auto At = [this](FLOAT X, FLOAT Y) { return ProjectPoint(View, FVector(X, Y, 0)); };
    Click(View, At(64, -64));
    Click(View, At(64, 64), CLICK_Left | CLICK_Ctrl);
    for (const FLOAT X : {128.f, 192.f})
        Drag(View, At(X - 64, 64), At(X, 64));
    Run(TEXT("TRANSACTION UNDO; TRANSACTION UNDO; TRANSACTION REDO"));
    Drag(View, At(128, 64), At(96, 64));
    const TArray<FPoly>& Polys = Pillar->Brush->Polys->PolyArray;
    EXPECT_EQ(Polys.Num(), 6);
    EXPECT_EQ(Pillar->Brush->BoundingBox.Max, FVector(96, 64, 256));
}

// Reshaping a mover updates its collision model. Undo restores the old model.
TEST_F(FViewMouseTest, MoversAreReshapedLikeOthers)
{
    SetBox(FVector(-32, 100, 0), FVector(32, 132, 128));
    Run(TEXT("BRUSH ADDMOVER"));
    AActor* Mover = nullptr;
    for (AActor* Actor : Editor->EditLevel->Actors)
        if (Actor && Actor->IsMovingBrush())
            Mover = Actor;
    ASSERT_TRUE(Mover);
    Editor->DeselectAll();
    Mover->bSelected = 1;
    Editor->SetEditMode(EDIT_Vertex);
    const DWORD Before = GetLevelChecksum(Editor->EditLevel);
    for (const UBOOL MustEnd : {0, 1})
    {
        Drag(View, ProjectPoint(View, FVector(32, 132, 0)), ProjectPoint(View, FVector(64, 132, 0)),
             CLICK_Left, MustEnd);
        if (!MustEnd)
        {
            Editor->InputEvent(View, IK_Escape, IST_Press);
            Release(View, FVector(0, 0, 0), CLICK_Left);
            EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), Before);
        }
    }
    FCheckResult Hit;
    // this point is inside of the mover since the mover was reshaped
    EXPECT_FALSE(Mover->Brush->PointCheck(Hit, Mover, FVector(40, 130, 60), FVector(0, 0, 0), 0));
    Run(TEXT("TRANSACTION UNDO"));
    EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), Before);

    // Rotating a gate rotates its keyframes, too, so that it still slides along its wall.
    FVector& Opened = static_cast<AMover*>(Mover)->KeyOffsets[1];
    Opened = FVector(64, 0, 0);
    Editor->SetEditMode(EDIT_BrushRotate);
    Editor->ClickLocation = FVector(0, 0, 0);
    Run(TEXT("PIVOT HERE"));
    Drag(View, ProjectPoint(View, FVector(100, 0, 0)), ProjectPoint(View, FVector(0, 100, 0)));
    EXPECT_EQ(Opened, FVector(0, 64, 0));

    // Splitting an open gate leaves both parts where they are.
    Run(TEXT("ACTOR KEYFRAME NUM=1"));
    const FVector Place = Mover->Location;
    Editor->SetEditMode(EDIT_BrushClip);
    const FBox Box = Mover->Brush->BoundingBox.TransformBy(Mover->ToWorld());
    const FVector Middle = ProjectPoint(View, (Box.Min + Box.Max) * 0.5f);
    Drag(View, Middle - FVector(100, 100, 0), Middle + FVector(100, 100, 0));
    Run(TEXT("BRUSHCLIP SPLIT"));
    const AActor* const Part = Editor->EditLevel->Actors.Last();
    EXPECT_NE(Part, Mover);
    EXPECT_EQ(Part->Location, Place);
    EXPECT_EQ(Mover->Location, Place);
}

// An interrupted drag is undone completely, and the next drag works.
TEST_F(FViewMouseTest, WhateverInterruptsADragTakesItBack)
{
    const TCHAR* const Lines[] = {TEXT("ESCAPE"), TEXT("MODE CINEROLL"), TEXT("TRANSACTION UNDO"),
                                  TEXT("ACTOR DELETE"), TEXT("MAP NEW")};
    for (const TCHAR* Line : Lines)
    {
        SCOPED_TRACE(appToUtf8(Line));
        Editor->SetEditMode(EDIT_Camera);
        Editor->DeselectAll();
        AActor* Light = FindActor(TEXT("Light"));
        Light->Location = FVector(-96, 96, 64);
        Light->bSelected = 1;
        const FVector Old = Light->Location, From = ProjectPoint(View, Old);
        const DWORD Before = GetLevelChecksum(Editor->EditLevel);
        Drag(View, From, From + FVector(-60, 30, 0), CLICK_Left, 0);
        EXPECT_NE(GetLevelChecksum(Editor->EditLevel), Before);
        if (!appStrcmp(Line, TEXT("ESCAPE")))
            EXPECT_TRUE(Editor->InputEvent(View, IK_Escape, IST_Press));
        else
            Run(Line);
        if (FindActor(TEXT("Light")))
        {
            EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), Before);
            EXPECT_FALSE(Editor->UndoTracker->CanUndo());
        }
        Move(View, From + FVector(-80, 50, 0), CLICK_Left);
        Release(View, From, CLICK_Left);
        Editor->ClickLocation = FVector(-96, 96, 64);
        if (!FindActor(TEXT("Light")))
            Run(TEXT("ACTOR ADD CLASS=Light"));

        View->Actor->ViewZoom = 400 * 15; // restores the view, which opening another map has changed
        View->Actor->Location = FVector(0, 0, 0);
        Light = FindActor(TEXT("Light"));
        const FVector Start = Light->Location;
        Drag(View, ProjectPoint(View, Start), ProjectPoint(View, Start) + FVector(64, 0, 0));
        EXPECT_EQ(Light->Location - Start, FVector(64, 0, 0));
        Run(TEXT("TRANSACTION UNDO"));
    }
}

// The brush turns with the mouse around the pivot. The resulting angle is snapped, so a brush that was
// rotated freely can be straightened.
TEST_F(FViewMouseTest, TurnsEndOnStepsOfAngles)
{
    ABrush* const Brush = Editor->EditLevel->Brush();
    Brush->bSelected = 1;
    Editor->SetEditMode(EDIT_BrushRotate);
    const auto At = [](FLOAT Degrees) {
        return FVector(200 + 80 * std::cos(Degrees * 0.0174533f), 150 + 80 * std::sin(Degrees * 0.0174533f),
                       0);
    };
    const struct
    {
        UBOOL SnapsToSteps;
        FLOAT Degrees;
        FRotator Turned;
    } Cases[] = {
        {1, 47, FRotator(0, 8192, 0)},
        {0, 10, FRotator(0, 8192 + 1820, 0)},
        {1, 36, FRotator(0, 16384, 0)},
        {1, -90, FRotator(0, 0, 0)},
    };
    for (const auto& Case : Cases)
    {
        Editor->RotGridSwitch = Case.SnapsToSteps;
        Drag(View, At(200), At(200 + Case.Degrees));
        EXPECT_EQ(Brush->Rotation.Yaw, Case.Turned.Yaw);
        EXPECT_EQ(Brush->Rotation.Pitch | Brush->Rotation.Roll, 0);
        EXPECT_EQ(Brush->Location, FVector(0, 0, 0));
    }
    UViewport* const Front = AddView(VIEW_Front, FVector(0, 0, 128));
    Drag(Front, At(0), At(45));
    EXPECT_EQ(Brush->Rotation, FRotator(65536 - 8192, 0, 0));
    Run(TEXT("TRANSACTION UNDO"));
    EXPECT_EQ(Brush->Rotation, FRotator(0, 0, 0));

    // A pivot that was set by the user stays in place until the selection changes.
    Editor->ClickLocation = FVector(64, 64, 0);
    Run(TEXT("PIVOT HERE"));
    Drag(View, FVector(300, 214, 0), FVector(264, 300, 0));
    EXPECT_EQ(Brush->Location, FVector(128, 0, 0));
    EXPECT_EQ(Brush->Rotation, FRotator(0, 16384, 0));
}

// Dragging resizes the brush: it moves the side next to the mouse, or two sides if the mouse is at a corner.
// The opposite sides stay in place.
TEST_F(FViewMouseTest, SidesArePulledOntoTheGrid)
{
    const struct
    {
        FVector From, To, Min, Max;
    } Cases[] = {
        {FVector(60, 10, 0), FVector(124, 40, 0), FVector(-64, -64, 0), FVector(128, 64, 256)},
        {FVector(-62, -70, 0), FVector(-113, -101, 0), FVector(-112, -96, 0), FVector(64, 64, 256)},
        {FVector(10, 90, 0), FVector(10, 60, 0), FVector(-64, -64, 0), FVector(64, 32, 256)},
        {FVector(60, 10, 0), FVector(-140, 10, 0), FVector(-64, -64, 0),
         FVector(-48, 64, 256)}, // a dragged side can't pass the opposite side of the brush
    };
    ABrush* const Brush = Editor->EditLevel->Brush();
    Editor->SetEditMode(EDIT_BrushScale);
    const auto GetBounds = [&]
    {
        FBox Box(0);
        const FCoords ToWorld = Brush->ToWorld();
        for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
            for (INT i = 0; i < Poly.NumVertices; i++)
                Box += Poly.Vertex[i].TransformPointBy(ToWorld);
        return Box;
    };
    for (const auto& Case : Cases)
    {
        Brush->bSelected = 1;
        const DWORD Before = GetLevelChecksum(Editor->EditLevel);
        Drag(View, ProjectPoint(View, Case.From), ProjectPoint(View, Case.To));
        EXPECT_EQ(GetBounds().Min, Case.Min);
        EXPECT_EQ(GetBounds().Max, Case.Max);
        Run(TEXT("TRANSACTION UNDO"));
        EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), Before);
    }

    // Resizing a rotated brush keeps its right angles, and its opposite side stays in place.
    Brush->Rotation.Yaw = 8192;
    Drag(View, ProjectPoint(View, FVector(50, 50, 0)), ProjectPoint(View, FVector(90, 90, 0)));
    FBox Own(0);
    for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
        for (INT i = 0; i < Poly.NumVertices; i++)
            Own += Poly.Vertex[i];
    EXPECT_EQ(Own.Min, FVector(-64, -64, 0));
    EXPECT_EQ(Own.Max, FVector(128, 64, 256));
}

// A selection rectangle selects the actors that are completely inside. In perspective views, walls hide
// actors from it.
TEST_F(FViewMouseTest, FramesAddActors)
{
    AActor* const Light = FindActor(TEXT("Light"));
    AActor* const Start = FindActor(TEXT("PlayerStart"));
    Light->Location = FVector(150, 30, 100);
    // The last part of this test uses a perspective view, Eye. Seen from there, the player start is in front
    // of the pillar, and the light is hidden behind the pillar.
    Start->Location = FVector(-150, 30, 100);
    View->Actor->ShowFlags &= ~SHOW_Brush;
    Drag(View, ProjectPoint(View, FVector(-160, 10, 0)), ProjectPoint(View, FVector(160, 50, 0)),
         CLICK_Left | CLICK_Ctrl);
    // The pillar isn't selected, because it is only partly inside of the selection rectangle.
    EXPECT_THAT(GetSelected(), testing::UnorderedElementsAre(Light, Start));
    Drag(View, ProjectPoint(View, FVector(-70, -70, 0)), ProjectPoint(View, FVector(70, 70, 0)),
         CLICK_Left | CLICK_Ctrl);
    EXPECT_EQ(GetSelected().size(), 3u);

    Editor->DeselectAll();
    UViewport* const Eye = AddView(VIEW_Textured, FVector(-400, 0, 100));
    Drag(Eye, FVector(1, 1, 0), FVector(399, 299, 0), CLICK_Left | CLICK_Ctrl);
    EXPECT_THAT(GetSelected(), testing::Contains(Start));
    EXPECT_THAT(GetSelected(), testing::Not(testing::Contains(Light)));
}

TEST_F(FViewMouseTest, CamerasFollowTheMouse)
{
    const APlayerPawn* const Flat = View->Actor;
    const auto GetUnder = [&](const FVector& At)
    { return Flat->Location + (At - FVector(200, 150, 0)) * (Flat->ViewZoom / (400 * 15)); };
    const FVector At(300, 40, 0), Under = GetUnder(At);
    Move(View, At);
    for (const EInputKey Wheel : {IK_WheelUp, IK_WheelUp, IK_WheelDown})
        Editor->InputEvent(View, Wheel, IST_Press);
    EXPECT_LT(Flat->ViewZoom, 400 * 15);
    EXPECT_LT((GetUnder(At) - Under).Size(), 0.01f);
    // The left button moves the view only while nothing is selected.
    for (const DWORD Button : {CLICK_Right, CLICK_Middle, CLICK_Left})
    {
        const FVector Held = GetUnder(At);
        Drag(View, At, At + FVector(-50, 30, 0), Button);
        EXPECT_LT((GetUnder(At + FVector(-50, 30, 0)) - Held).Size(), 0.01f);
    }

    UViewport* const Eye = AddView(VIEW_Textured, FVector(-400, 0, 100));
    const APlayerPawn* const Camera = Eye->Actor;
    const auto Turn = [&]
    {
        Drag(Eye, At, At + FVector(0, 8, 0), CLICK_Right, 0);
        Editor->MouseDelta(Eye, CLICK_Right, 100, 50); // moves the mouse to the right and up
        EXPECT_GT(Camera->Rotation.Yaw, 0);
        EXPECT_GT(Camera->Rotation.Pitch, 0);
    };
    Turn();
    EXPECT_TRUE(Editor->InputEvent(Eye, IK_Escape, IST_Press));
    EXPECT_EQ(Camera->Rotation, FRotator(0, 0, 0));
    Release(Eye, At, CLICK_Right);

    Turn();
    // The view uses this key to move the camera, so the key must not run a command, too.
    EXPECT_TRUE(Editor->InputEvent(Eye, IK_W, IST_Press));
    Editor->CameraSpeed = 1;
    Editor->Tick(0.5f);
    EXPECT_LT((Camera->Location - FVector(-400, 0, 100) - Camera->Rotation.Vector() * 50).Size(), 0.1f);
    Editor->InputEvent(Eye, IK_W, IST_Release);
    Release(Eye, At, CLICK_Right);
    EXPECT_FALSE(Editor->InputEvent(Eye, IK_W, IST_Press));
    EXPECT_FALSE(Editor->UndoTracker->CanUndo());

    // While the right mouse button is held, keys move the camera, even if the mouse hasn't moved. Releasing
    // the button normally opens a menu, but not after the camera was moved in this way.
    Editor->InputEvent(Eye, IK_W, IST_Release);
    Press(Eye, At);
    Editor->InputEvent(Eye, IK_RightMouse, IST_Press);
    const FVector Before = Camera->Location;
    EXPECT_TRUE(Editor->InputEvent(Eye, IK_S, IST_Press));
    Editor->Tick(0.5f);
    EXPECT_GT((Camera->Location - Before).Size(), 10);
    Editor->InputEvent(Eye, IK_S, IST_Release);
    Editor->InputEvent(Eye, IK_RightMouse, IST_Release);
    Windows.Take();
    Release(Eye, At, CLICK_Right);
    EXPECT_EQ(Windows.Take().size(), 0u);
}

// The user clicks on surfaces to set markers, which define the plane of a cut. Three markers are enough, but
// two aren't. The test does this in two views. The camera of the first one is inside the room. The camera of
// the second one is in the solid space around the room, and clicks must find the surfaces from there, too.
TEST_F(FViewMouseTest, MarkersAreSetOnSurfaces)
{
    AActor* const Pillar = Editor->EditLevel->Actors(3);
    Pillar->bSelected = 1;
    Editor->ReportSelection();
    Editor->SetEditMode(EDIT_BrushClip);
    for (const FLOAT X : {-400.f, -700.f})
    {
        SCOPED_TRACE(X);
        UViewport* const Eye = AddView(VIEW_Textured, FVector(X, 0, 100));
        Click(Eye, ProjectPoint(Eye, FVector(-64, 50, 130)));
        Click(Eye, ProjectPoint(Eye, FVector(-64, -50, 130)));
        ExpectFailure(TEXT("BRUSHCLIP"));
        // All three markers of the cut's plane snap to the grid.
        Click(Eye, ProjectPoint(Eye, FVector(-225, 10, 0)));
        Run(TEXT("BRUSHCLIP FLIP"));
        Run(TEXT("BRUSHCLIP"));
        FBox Box(0);
        for (const FPoly& Poly : Pillar->Brush->Polys->PolyArray)
            for (INT i = 0; i < Poly.NumVertices; i++)
                Box += Poly.Vertex[i];
        EXPECT_EQ(Box.Min, FVector(-64, -64, 0));
        EXPECT_NEAR(Box.Max.Z, 230.4f, 0.01f); // only the part of the pillar below the cut is left
        // A second cut must fail. The first one has removed the three markers that define the plane of a cut.
        ExpectFailure(TEXT("BRUSHCLIP"));
        Run(TEXT("TRANSACTION UNDO"));
    }
}

// Two clicks define a cut along the view direction. A third click begins another cut.
TEST_F(FViewMouseTest, AThirdClickInTheTopViewBeginsANewCut)
{
    Run(TEXT("SELECT NONE"));
    Editor->EditLevel->Actors(3)->bSelected = 1;
    Editor->ReportSelection();
    Editor->SetEditMode(EDIT_BrushClip);
    for (const FLOAT X : {-32.f, 0.f})
        Click(View, ProjectPoint(View, FVector(X, -100, 0)));
    Click(View, ProjectPoint(View, FVector(32, 100, 0)));
    ExpectFailure(TEXT("BRUSHCLIP"));
    Click(View, ProjectPoint(View, FVector(32, -100, 0)));
    Run(TEXT("BRUSHCLIP"));
    const FBox Box = Editor->EditLevel->Actors(3)->Brush->BoundingBox;
    EXPECT_EQ(Box.Max.Z - Box.Min.Z, 256);
    EXPECT_NE(Box.Max.X - Box.Min.X, 128);
}

// Makes a room, a pillar and a light, as a user would. The mouse selects, scales, rotates and moves them.
// Commands, such as those of the menus, subtract the room from solid space, add the pillar and the light, and
// cut the pillar. Each change by the mouse and each command must be one undo step.
TEST_F(FViewMouseTest, ALevelIsMadeWithTheMouse)
{
    Run(TEXT("MAP NEW"));
    SetBox(FVector(-128, -128, -128), FVector(128, 128, 128));
    Editor->UndoTracker->Forget(Editor->EditLevel);
    UViewport* const Front = AddView(VIEW_Front);
    for (UViewport* Viewport : {View, Front})
    {
        Viewport->Actor->ViewZoom = 400 * 15 * 4; // zooms out until a pixel is four units wide
        Viewport->Actor->Location = FVector(0, 0, 0);
    }
    const DWORD Before = GetLevelChecksum(Editor->EditLevel);
    INT NumSteps = 0;
    const auto At = [&](UViewport* Viewport, const FVector& Point)
    { return FVector(200 + Point.X / 4, 150 + (Viewport == View ? Point.Y : -Point.Z) / 4, 0); };
    const auto Pull = [&](UViewport* Viewport, const FVector& From, const FVector& To)
    {
        Drag(Viewport, At(Viewport, From), At(Viewport, To));
        NumSteps++;
    };
    const auto Do = [&](const TCHAR* Line)
    {
        Run(Line);
        NumSteps++;
    };

    Click(View, At(View, FVector(128, 0, 0)));
    Editor->SetEditMode(EDIT_BrushScale);
    Pull(View, FVector(128, 128, 0), FVector(512, 384, 0));
    Pull(View, FVector(-128, -128, 0), FVector(-512, -384, 0));
    Do(TEXT("BRUSH SUBTRACT"));
    // Selects the builder brush, whose lines cover those of the room.
    Click(View, At(View, FVector(512, 0, 0)));
    Pull(View, FVector(512, 384, 0), FVector(64, 64, 0));
    Pull(View, FVector(-512, -384, 0), FVector(-64, -64, 0));
    Do(TEXT("BRUSH ADD"));
    Click(View, At(View, FVector(64, 0, 0)));
    Click(View, At(View, FVector(64, 0, 0)));
    ABrush* const Pillar = Cast<ABrush>(GetSelected()[0]);
    Editor->SetEditMode(EDIT_BrushRotate);
    Pull(View, FVector(200, 0, 0), FVector(150, 150, 0));
    Editor->SetEditMode(EDIT_Vertex);
    Pull(View, FVector(90, 0, 0), FVector(160, 0, 0));
    Editor->SetEditMode(EDIT_BrushClip);
    Drag(Front, At(Front, FVector(-160, 0, 0)), At(Front, FVector(160, 0, 64)));
    Do(TEXT("BRUSHCLIP"));
    Editor->ClickLocation = FVector(256, 256, 0);
    Do(TEXT("ACTOR ADD CLASS=Light"));
    Editor->SetEditMode(EDIT_Camera);
    const FVector Light = FindActor(TEXT("Light"))->Location;
    Pull(Front, Light, FVector(Light.X, 0, 112));

    const std::string Text = appToUtf8(*ExportMap(Editor->EditLevel));
    using testing::HasSubstr;
    EXPECT_THAT(Text, HasSubstr("Vertex   -512.0, 384.0, -128.0\n"));
    EXPECT_THAT(Text, HasSubstr("Vertex   512.0, -384.0, 128.0\n"));
    EXPECT_THAT(Text, HasSubstr("Rotation=(Yaw=8192)"));
    EXPECT_THAT(Text, HasSubstr(",112.000000)"));
    FBox Box(0);
    const FCoords ToWorld = Pillar->ToWorld();
    for (const FPoly& Poly : Pillar->Brush->Polys->PolyArray)
        for (INT i = 0; i < Poly.NumVertices; i++)
            Box += Poly.Vertex[i].TransformPointBy(ToWorld);
    EXPECT_NEAR(Box.Max.X, 160, 0.001f);
    EXPECT_NEAR(Box.Max.Z, 64, 0.001f);
    EXPECT_EQ(Box.Min.Z, -128);

    for (; NumSteps; NumSteps--)
        Run(TEXT("TRANSACTION UNDO"));
    EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), Before);
    EXPECT_FALSE(Editor->UndoTracker->CanUndo());
}
