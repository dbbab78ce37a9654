// Tests the editor's commands that change the polygons of brushes: they apply a brush's rotation and scale to
// its polygons, mirror brushes, split and merge polygons, and intersect the builder brush with the level.

#include "KvEditorTest.h"

class FShapeCommandTest : public FEditorTest
{
protected:
    // A place in the room, and whether it is open or solid. TakeSamples leaves out places close to a wall.
    struct FSample
    {
        FVector Location;
        UBOOL IsOpenSpace;
    };
    UBOOL IsOpen(const FVector& Point)
    {
        FCheckResult Hit;
        return Editor->EditLevel->Model->PointCheck(Hit, nullptr, Point, FVector(0.f), 0);
    }
    std::vector<FSample> TakeSamples(INT Num, const FVector& Reach)
    {
        std::vector<FSample> Samples;
        while (INT(Samples.size()) < Num)
        {
            const FVector Point(appFrand(-Reach.X, Reach.X), appFrand(-Reach.Y, Reach.Y),
                                appFrand(-Reach.Z, Reach.Z));
            constexpr FLOAT Near = 0.3f;
            const UBOOL IsOpenSpace = IsOpen(Point);
            UBOOL IsSure = 1;
            for (INT i = 0; i < 6; i++)
            {
                FVector Next = Point;
                Next.Component(i / 2) += i % 2 ? Near : -Near;
                IsSure &= IsOpen(Next) == IsOpenSpace;
            }
            if (IsSure)
                Samples.push_back({Point, IsOpenSpace});
        }
        return Samples;
    }
    INT CountWrong(const std::vector<FSample>& Samples)
    {
        INT Wrong = 0;
        for (const FSample& Each : Samples)
            Wrong += IsOpen(Each.Location) != Each.IsOpenSpace;
        return Wrong;
    }

    void CutRoom()
    {
        Run(TEXT("MAP NEW"));
        SetBox(FVector(-500.f), FVector(500.f));
        Run(TEXT("BRUSH SUBTRACT"));
    }

    // The corners of a regular polygon around the Z axis
    static TArray<FVector> MakeRing(INT Sides, FLOAT Radius, FLOAT Z)
    {
        TArray<FVector> Ring;
        for (INT i = 0; i < Sides; i++)
            Ring.AddItem(FVector(Radius * std::cos(i * 6.2831853f / Sides),
                                 Radius * std::sin(i * 6.2831853f / Sides), Z));
        return Ring;
    }
    TArray<FPoly>& GetPolys(AActor* Brush) { return Brush->Brush->Polys->PolyArray; }
};

TEST_F(FShapeCommandTest, TransformsAndFacesLeaveSpaceAsItIs)
{
    CutRoom();
    ULevel* Level = Editor->EditLevel;
    INT NumFaces = 0;
    for (INT i = 0; i < 12; i++)
    {
        const INT Sides = 3 + i % 14;
        Editor->SetBuilderBrush(MakePrism(MakeRing(Sides, 60, -40), FVector(0, 0, 80)), TEXT("Column"));
        Run(i % 3 ? TEXT("BRUSH ADD") : TEXT("BRUSH SUBTRACT"));
        ABrush* Brush = static_cast<ABrush*>(Level->Actors.Last());
        FUndoStep Step(Editor->UndoTracker, TEXT("Turn"));
        Brush->Modify();
        Brush->Location = FVector(appFrand(-300, 300), appFrand(-300, 300), appFrand(-300, 300));
        Brush->PrePivot = FVector(appFrand(-50, 50), 0, 10);
        Brush->Rotation = FRotator(appRand(), appRand(), appRand());
        for (FScale* Scale : {&Brush->BrushScale, &Brush->OuterScale})
            *Scale = FScale(FVector(appFrand(0.5f, 3), appFrand(0.5f, 3), appFrand(0.5f, 3)),
                            i % 4 ? 0 : 0.5f, ESheerAxis(1 + appRand() % 6));
        Brush->BrushScale.Scale.X *= i % 2 ? 1 : -1;
        Editor->NoteBrushChange();
        Step.Keep();
        NumFaces += GetPolys(Brush).Num();
    }
    const std::vector<FSample> Samples = TakeSamples(1000, FVector(500.f));
    Run(TEXT("ACTOR SELECT ALL"));

    Run(TEXT("ACTOR APPLYTRANSFORM"));
    EXPECT_EQ(CountWrong(Samples), 0);
    for (AActor* Actor : Level->Actors)
        if (const ABrush* Brush = Cast<ABrush>(Actor))
        {
            EXPECT_TRUE(Brush->Rotation.IsZero() && Brush->BrushScale == GMath.UnitScale);
        }

    // Mirroring a brush twice in the same plane restores the original.
    Editor->ClickLocation = FVector(0.f);
    Run(TEXT("PIVOT HERE"));
    for (const TCHAR* Axis : {TEXT("X"), TEXT("Y"), TEXT("Z")})
        for (INT Round = 0; Round < 2; Round++)
        {
            Run(*FString::Printf(TEXT("ACTOR MIRROR %s=-1"), Axis));
            std::vector<FSample> Mirrored = Samples;
            for (FSample& Each : Mirrored)
                Each.Location.Component(*Axis - 'X') *= Round ? 1 : -1;
            EXPECT_EQ(CountWrong(Mirrored), 0) << appToUtf8(Axis) << Round;
        }
    Run(TEXT("ACTOR RESET PIVOT"));
    EXPECT_EQ(CountWrong(Samples), 0);

    const auto ChangeEachBrush = [&](const auto& Change)
    {
        FUndoStep Step(Editor->UndoTracker, TEXT("Faces"));
        INT Num = 0;
        for (AActor* Actor : TArray<AActor*>(Level->Actors))
            if (Actor && Actor->bSelected)
            {
                Change(static_cast<ABrush*>(Actor));
                Num += GetPolys(Actor).Num();
            }
        Step.Keep();
        return Num;
    };
    const INT NumParts = ChangeEachBrush([&](ABrush* Brush) { Editor->ModelSeparateFaces(Brush); });
    EXPECT_GT(NumParts, NumFaces);
    EXPECT_EQ(CountWrong(Samples), 0);
    EXPECT_EQ(ChangeEachBrush([&](ABrush* Brush) { Editor->ModelMergeFaces(Brush); }), NumFaces + 6);
    EXPECT_EQ(CountWrong(Samples), 0);
}

// The builder brush is a column, and one half of it is inside a wall. The command BRUSH FROM INTERSECTION
// must reduce the column to this half, and BRUSH FROM DEINTERSECTION to the other half. The wall is
// invisible, but must count as solid. For INTERSECTION, the faces of the column point inwards, because some
// brush builders make such columns, and the commands must accept them.
TEST_F(FShapeCommandTest, IntersectionCommandsKeepTheSolidOrTheOpenPart)
{
    for (const TCHAR* Command : {TEXT("BRUSH FROM INTERSECTION"), TEXT("BRUSH FROM DEINTERSECTION")})
    {
        SCOPED_TRACE(appToUtf8(Command));
        const UBOOL WantsSolid = Command[11] == 'I';
        CutRoom();
        SetBox(FVector(-300, -300, -50), FVector(20, 300, 70));
        Run(TEXT("BRUSH ADD FLAGS=33"));
        ABrush* Builder = Editor->EditLevel->Brush();
        TArray<FPoly> Column = MakePrism(MakeRing(16, 100, -100), FVector(0, 0, 200));
        for (FPoly& Poly : Column)
            if (WantsSolid)
                Poly.Reverse();
        Editor->SetBuilderBrush(Column, TEXT("Column"));
        Builder->Location = FVector(10, 20, 30);
        Builder->Rotation = FRotator(1000, 2000, 3000);
        const FCoords ToColumn = Builder->ToLocal();
        const std::vector<FSample> Samples = TakeSamples(1000, FVector(150.f));
        Run(Command);
        EXPECT_EQ(Builder->Location, FVector(10, 20, 30));
        Editor->ModelMergeFaces(Builder);

        // The command must have reduced the column to the part that was in solid space, or for DEINTERSECTION
        // to the part that was in open space. To check this, the remaining shape is built alone in a new
        // level.
        const TArray<FPoly> Rest = GetPolys(Builder);
        CutRoom();
        Editor->SetBuilderBrush(Rest, TEXT("Rest"));
        Editor->EditLevel->Brush()->Location = FVector(10, 20, 30);
        Run(TEXT("BRUSH ADD"));
        INT Wrong = 0, NumIn = 0;
        for (const FSample& Each : Samples)
        {
            const FVector Own = Each.Location.TransformPointBy(ToColumn);
            FLOAT Out = std::abs(Own.Z) - 100;
            for (INT i = 0; i < 16; i++)
            {
                const FLOAT Angle = (i + 0.5f) * 6.2831853f / 16;
                Out = Max(Out, Own.X * std::cos(Angle) + Own.Y * std::sin(Angle) -
                                   100 * std::cos(3.1415927f / 16));
            }
            if (std::abs(Out) < 0.3f)
                continue;
            const UBOOL IsInside = Out < 0 && Each.IsOpenSpace != WantsSolid;
            Wrong += IsOpen(Each.Location) == IsInside;
            NumIn += IsInside;
        }
        EXPECT_EQ(Wrong, 0);
        EXPECT_GT(NumIn, 20);
    }
}

// The corner of a turned crate sticks into the new brush by a fraction of a unit. The dent that it leaves must not be covered
// by a face, because a brush that isn't closed isn't solid.
TEST_F(FShapeCommandTest, DeintersectedBrushesAreSolidBesideACorner)
{
    for (const FLOAT Depth : {0.1f, 0.8f})
    {
        CutRoom();
        ABrush* const Builder = Editor->EditLevel->Brush();
        SetBox(FVector(-50.f), FVector(50.f));
        Builder->Rotation = FRotator(6000, 9000, 2000);
        FBox Crate(0);
        for (const FPoly& Poly : GetPolys(Builder))
            for (INT i = 0; i < Poly.NumVertices; i++)
                Crate += Poly.Vertex[i].TransformPointBy(Builder->ToWorld());
        Builder->Location = FVector(0, -Crate.Min.Y - Depth, 0);
        Run(TEXT("BRUSH ADD"));
        Builder->Location = FVector(0.f);
        Builder->Rotation = FRotator(0, 0, 0);
        SetBox(FVector(-100, -64, -100), FVector(100, 0, 100));
        Run(TEXT("BRUSH FROM DEINTERSECTION; BRUSH ADD"));
        EXPECT_FALSE(IsOpen(FVector(50, -32, 50))) << Depth;
    }
}

// The BSP tree divides space around the pillars of a room. This must not cut a box whose faces end nowhere else.
TEST_F(FShapeCommandTest, IntersectedBoxesKeepWholeFaces)
{
    CutRoom();
    for (INT i = 0; i < 6; i++)
    {
        SetBox(FVector(-400.f + i * 130, -400.f + i * 50, -500),
               FVector(-360.f + i * 130, -350.f + i * 50, 200));
        Run(TEXT("BRUSH ADD"));
    }
    for (const auto& [Low, High] :
         {std::pair(FVector(-450, 200, -10), FVector(450, 450, 200)),
          std::pair(FVector(-450, 200, -10), FVector(450, 550, 200))}) // half in a wall
    {
        SetBox(Low, High);
        Run(TEXT("BRUSH FROM DEINTERSECTION"));
        EXPECT_EQ(GetPolys(Editor->EditLevel->Brush()).Num(), 6) << High.Y;
    }
    SetBox(FVector(-450, 200, -10), FVector(450, 550, 200));
    Run(TEXT("BRUSH FROM INTERSECTION"));
    EXPECT_EQ(GetPolys(Editor->EditLevel->Brush()).Num(), 6);
}

// One half of the column is in a wall. The planes of two posts below it divide the other half.
TEST_F(FShapeCommandTest, DeintersectedColumnsKeepWholeFaces)
{
    CutRoom();
    SetBox(FVector(0, -500, -500), FVector(500.f));
    Run(TEXT("BRUSH ADD"));
    ABrush* const Builder = Editor->EditLevel->Brush();
    for (const auto& [Sides, Y] : {std::pair(6, -110.f), std::pair(3, 10.f)})
    {
        Editor->SetBuilderBrush(MakePrism(MakeRing(Sides, 40, -500), FVector(0, 0, 300)), TEXT("Post"));
        Builder->Location = FVector(-110, Y, 0);
        Run(TEXT("BRUSH ADD"));
    }
    Editor->SetBuilderBrush(MakePrism(MakeRing(16, 200, 0), FVector(0, 0, 40)), TEXT("Column"));
    Builder->Location = FVector(0.f);
    Run(TEXT("BRUSH FROM DEINTERSECTION"));
    EXPECT_EQ(GetPolys(Builder).Num(), 11);
}

// The faces of round and slanted brushes from the 2D shape editor are slightly bent, as their corners are rounded.
TEST_F(FShapeCommandTest, IntersectionsEndAtBentWalls)
{
    CutRoom();
    TArray<FPoly> Block = MakeBox(FVector(-100.f), FVector(100.f));
    for (FPoly& Poly : Block)
        for (INT i = 0; i < Poly.NumVertices; i++)
            if (Poly.Vertex[i] == FVector(100.f))
                Poly.Vertex[i].Z += 0.05f;
    Editor->SetBuilderBrush(Block, TEXT("Block"));
    Run(TEXT("BRUSH ADD"));
    for (const TCHAR* Command : {TEXT("BRUSH FROM INTERSECTION"), TEXT("BRUSH FROM DEINTERSECTION")})
    {
        SetBox(FVector(-50, -50, 0), FVector(50, 50, 200));
        Run(Command);
        EXPECT_EQ(GetPolys(Editor->EditLevel->Brush()).Num(), 6) << appToUtf8(Command);
    }
}

// The builder brush stands on the floor around a pillar. When it was reduced to the open space there and added, it must be
// solid.
TEST_F(FShapeCommandTest, BrushesThatTouchWallsStayClosed)
{
    SetBox(FVector(-100, -100, 0), FVector(100, 100, 100));
    Run(TEXT("BRUSH FROM DEINTERSECTION"));
    FLOAT TwiceArea = 0;
    for (FPoly& Poly : GetPolys(Editor->EditLevel->Brush()))
        TwiceArea += Poly.Area();
    EXPECT_NEAR(TwiceArea / 2, 4 * 200 * 100 + 4 * 128 * 100 + 2 * (200 * 200 - 128 * 128), 1);
    Run(TEXT("BRUSH ADD"));
    EXPECT_FALSE(IsOpen(FVector(80, 0, 50)));
    EXPECT_TRUE(IsOpen(FVector(80, 0, 110)));
}

// Splits a column's faces and merges them again. A face whose texture was moved isn't merged.
TEST_F(FShapeCommandTest, FacesJoinWhereTheyLookAlike)
{
    Editor->CurrentTexture = new (UObject::GetTransientPackage()) UTexture;
    Editor->CurrentTexture->USize = Editor->CurrentTexture->VSize = 256;
    TArray<FPoly> Column = MakePrism(MakeRing(12, 333, 0), FVector(0, 0, 40));
    for (FPoly& Poly : Column)
        Poly.TextureU = Poly.TextureV = FVector(0.f);
    Editor->SetBuilderBrush(Column, TEXT("Column"));
    ABrush* Builder = Editor->EditLevel->Brush();
    Editor->ModelSeparateFaces(Builder);
    EXPECT_EQ(GetPolys(Builder).Num(), 12 + 2 * 5);
    Run(TEXT("BRUSH ADD"));
    ABrush* Brush = CastChecked<ABrush>(Editor->EditLevel->Actors.Last());
    Editor->ModelMergeFaces(Brush);
    EXPECT_EQ(GetPolys(Brush).Num(), 14);
    Editor->ModelSeparateFaces(Brush);
    for (FPoly& Poly : GetPolys(Brush))
        if (std::abs(Poly.Normal.Z) > 0.5f)
        {
            Poly.PanU += 64;
            break;
        }
    Editor->ModelMergeFaces(Brush);
    EXPECT_EQ(GetPolys(Brush).Num(), 15);

    // A narrow strip beside a face is a little shorter. One face in place of both would cover the dent at its end.
    Run(TEXT("BRUSH SET\n\n"
             "Begin Polygon\nVertex 0,0,0\nVertex 192,0,0\nVertex 192,304,0\nVertex 0,304,0\nEnd Polygon\n"
             "Begin Polygon\nVertex 192,16,0\nVertex 192.3,16,0\nVertex 192.3,304,0\nVertex 192,304,0\n"
             "End Polygon\n"));
    Editor->ModelMergeFaces(Builder);
    EXPECT_EQ(GetPolys(Builder).Num(), 2);
}

// A mover moves between keyframes, each with a location and a rotation. The editor shows it at one of them.
// Moving the mover there changes only this keyframe. But moving it at keyframe 0 moves all other keyframes
// along.
//
// The command ACTOR APPLYTRANSFORM rotates the mover's polygons permanently, so that the mover's own rotation
// at keyframe 0 becomes zero. Here the command runs while the mover is shown at keyframe 2. At each keyframe,
// the polygons must stay where they were.
TEST_F(FShapeCommandTest, MovingAMoverChangesItsShownKeyframe)
{
    CutRoom();
    SetBox(FVector(-64, -8, -64), FVector(64, 8, 64));
    Run(TEXT("BRUSH ADDMOVER"));
    AMover* Mover = Cast<AMover>(Editor->EditLevel->Actors.Last());
    ASSERT_TRUE(Mover);
    EXPECT_GT(Mover->Brush->Nodes.Num(), 0);
    Mover->bSelected = 1;
    const auto MoveBy = [&](const FVector& Offset, INT Yaw)
    {
        FUndoStep Step(Editor->UndoTracker, TEXT("Move"));
        Mover->Modify();
        Mover->Location += Offset;
        Mover->Rotation.Yaw += Yaw;
        Mover->PostEditMove();
        Step.Keep();
    };
    const auto GetCorner = [&] { return GetPolys(Mover)(0).Vertex[0].TransformPointBy(Mover->ToWorld()); };
    Run(TEXT("ACTOR KEYFRAME NUM=2"));
    MoveBy(FVector(0, 0, 100), 16384);
    const FVector AtKey = GetCorner();
    Run(TEXT("ACTOR KEYFRAME NUM=0"));
    EXPECT_EQ(Mover->Location, FVector(0.f));
    MoveBy(FVector(32, 0, 0), 8192);
    EXPECT_EQ(Mover->KeyOffsets[2], FVector(0, 0, 100));
    const FVector AtBase = GetCorner();
    Run(TEXT("ACTOR KEYFRAME NUM=2"));
    EXPECT_EQ(Mover->Location, FVector(32, 0, 100));
    const FVector Turned = GetCorner();
    EXPECT_GT((Turned - AtKey).Size(), 32);

    Run(TEXT("ACTOR APPLYTRANSFORM"));
    EXPECT_LT((GetCorner() - Turned).Size(), 0.1f);
    Run(TEXT("ACTOR KEYFRAME NUM=0"));
    EXPECT_TRUE(Mover->Rotation.IsZero());
    EXPECT_LT((GetCorner() - AtBase).Size(), 0.1f);
    ExpectFailure(TEXT("ACTOR KEYFRAME NUM=8"));
    Editor->SelectBuilderBrush(); // a click on the mover's lines selects it if it is at the same place
    ExpectFailure(TEXT("ACTOR KEYFRAME NUM=1"));
}

// Applying a door's rotation to its polygons doesn't change how it opens: it swings in the same direction, and
// is at the same place halfway.
TEST_F(FShapeCommandTest, TransformedDoorsSwingAsBefore)
{
    const struct
    {
        INT Yaw;
        FRotator Turn;
    } Cases[] = {
        {0, FRotator(0, -16384, 0)},    {0, FRotator(0, 49152, 0)},       {8192, FRotator(0, 65536, 0)},
        {16384, FRotator(20480, 0, 0)}, {-16384, FRotator(0, 0, -16384)},
    };
    for (const auto& Case : Cases)
    {
        SCOPED_TRACE(testing::Message() << Case.Yaw << " " << Case.Turn.Pitch << " " << Case.Turn.Yaw);
        SetBox(FVector(0, 0, 0), FVector(64, 8, 96));
        Run(TEXT("BRUSH ADDMOVER"));
        AMover* Mover = CastChecked<AMover>(Editor->EditLevel->Actors.Last());
        Editor->DeselectAll();
        Mover->bSelected = 1;
        Mover->Rotation.Yaw = Case.Yaw;
        Mover->PostEditMove();
        Mover->KeyTurns[1] = Case.Turn;
        const auto GetHalfway = [&]
        {
            const TScopedValue<FRotator> Halfway(Mover->Rotation,
                                                 Mover->KeyBaseRot + Mover->KeyTurns[1] * 0.5f);
            return GetPolys(Mover)(0).Vertex[2].TransformPointBy(Mover->ToWorld());
        };
        const FVector Before = GetHalfway();
        Run(TEXT("ACTOR APPLYTRANSFORM"));
        EXPECT_TRUE(Mover->Rotation.IsZero());
        EXPECT_LT((GetHalfway() - Before).Size(), 0.1f);
    }
}
