// Tests how the editor rotates and mirrors the selection: about which point, and to which angles.

#include "KvEditorViewTest.h"

class FTurnTest : public FEditorViewTest
{
protected:
    FBox GetBounds(ABrush* Brush)
    {
        FBox Box(0);
        for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
            for (INT i = 0; i < Poly.NumVertices; i++)
                Box += Poly.Vertex[i].TransformPointBy(Brush->ToWorld());
        return Box;
    }
    void ExpectBounds(ABrush* Brush, const FVector& Min, const FVector& Max)
    {
        const FBox Box = GetBounds(Brush);
        EXPECT_LT((Box.Min - Min).Size(), 0.1f) << Box.Min.X << " " << Box.Min.Y << " " << Box.Min.Z;
        EXPECT_LT((Box.Max - Max).Size(), 0.1f) << Box.Max.X << " " << Box.Max.Y << " " << Box.Max.Z;
    }
    // Drags around a point of the level. In the top view, positive angles are clockwise.
    void TurnAround(UViewport* Viewport, const FVector& Point, FLOAT Degrees)
    {
        const auto At = [&](FLOAT Angle)
        {
            return ProjectPoint(Viewport, Point) +
                   FVector(std::cos(Angle * 0.0174533f), std::sin(Angle * 0.0174533f), 0) * 90;
        };
        Press(Viewport, At(20));
        for (INT i = 1; i <= 8; i++)
            Move(Viewport, At(20 + Degrees * i / 8), CLICK_Left);
        Release(Viewport, At(20 + Degrees), CLICK_Left);
    }
    AMover* AddMover(const FVector& Min, const FVector& Max)
    {
        SetBox(Min, Max);
        Run(TEXT("BRUSH ADDMOVER"));
        AMover* Mover = CastChecked<AMover>(Editor->EditLevel->Actors.Last());
        Editor->DeselectAll();
        Mover->bSelected = 1;
        Editor->ReportSelection();
        Editor->SetEditMode(EDIT_BrushRotate);
        return Mover;
    }
};

// A door is opened by 90 degrees in either direction, and a hatch by more than that. Halfway, they must be
// open by half of the angle, and the hinge must not move.
TEST_F(FTurnTest, DoorsAndHatchesSwingAboutTheirHinge)
{
    const struct
    {
        EViewMode Mode;
        FLOAT Degrees;
        FVector Size;
        const TCHAR* Then; // a command that is run afterwards
        FVector HalfOpen;  // where the door's free end is halfway, seen from the hinge
    } Cases[] = {
        {VIEW_Top, 90, FVector(128, 8, 96), TEXT("ACTOR MIRROR Y=-1"), FVector(90.5f, -90.5f, 0)},
        {VIEW_Top, -90, FVector(128, 8, 96), TEXT("ACTOR APPLYTRANSFORM"), FVector(90.5f, -90.5f, 0)},
        {VIEW_Front, -112.5f, FVector(128, 96, 8), TEXT("ACTOR MIRROR Y=-1"), FVector(71.1f, 0, 106.4f)},
        {VIEW_Side, -90, FVector(96, 128, 8), TEXT("ACTOR KEYFRAME NUM=0"), FVector(0, 90.5f, 90.5f)},
    };
    for (const auto& Case : Cases)
    {
        SCOPED_TRACE(testing::Message() << Case.Mode << " " << Case.Degrees);
        const FVector Hinge(100, 100, 16);
        AMover* const Door = AddMover(Hinge, Hinge + Case.Size);
        UViewport* const Viewport = AddView(Case.Mode, Hinge);
        Run(TEXT("ACTOR KEYFRAME NUM=1"));
        Editor->ClickLocation = Hinge;
        Run(TEXT("PIVOT HERE"));
        TurnAround(Viewport, Hinge, Case.Degrees);
        Run(TEXT("ACTOR KEYFRAME NUM=0"));
        ExpectBounds(Door, Hinge, Hinge + Case.Size);
        Run(Case.Then);

        Door->MoveFromPos = Door->Location;
        Door->MoveFromRot = Door->Rotation;
        Door->TargetKey = 1;
        Door->MoveAlpha = 0;
        Door->MoveRate = 1;
        Door->bKeyInterpolating = 1;
        Door->physMovingBrush(0.5f);
        FLOAT HingeOff = FLT_MAX, EndOff = FLT_MAX;
        for (const FPoly& Poly : Door->Brush->Polys->PolyArray)
            for (INT i = 0; i < Poly.NumVertices; i++)
            {
                const FVector Corner = Poly.Vertex[i].TransformPointBy(Door->ToWorld()) - Hinge;
                HingeOff = Min(HingeOff, Corner.Size());
                EndOff = Min(EndOff, (Corner - Case.HalfOpen).Size());
            }
        EXPECT_LT(HingeOff, 0.1f);
        EXPECT_LT(EndOff, 0.2f);
    }
}

TEST_F(FTurnTest, OnlyTurnedThingsStayInPlace)
{
    Editor->SetEditMode(EDIT_BrushRotate);
    AActor* const Light = FindActor(TEXT("Light"));
    const FVector Place(-101, 37, 60);
    Light->Location = Place;
    Light->bSelected = 1;
    Editor->ReportSelection();
    TurnAround(View, Place, 90);
    EXPECT_EQ(Light->Rotation.Yaw, 16384);
    EXPECT_EQ(Light->Location, Place);
    Run(TEXT("SELECT NONE"));

    // The middle of this brush is off the grid, but a quarter turn keeps its corners on the grid. Turning it
    // back restores it, even if it was selected anew or moved in between.
    SetBox(FVector(0, 0, 0), FVector(16, 32, 48));
    ABrush* const Brush = Editor->EditLevel->Brush();
    const FVector Pivot(0, 16, 0);
    const struct
    {
        FLOAT Degrees;
        FVector Offset; // how far the brush is moved before it is turned back
    } Cases[] = {{90, FVector(0.f)}, {45, FVector(0.f)}, {-90, FVector(0.f)}, {90, FVector(32, 64, 0)}};
    for (const auto& Case : Cases)
    {
        SCOPED_TRACE(testing::Message() << Case.Degrees << " " << Case.Offset.X);
        Brush->Location = FVector(0, 0, 0);
        Brush->Rotation = FRotator(0, 0, 0);
        Brush->bSelected = 1;
        Editor->ReportSelection();
        TurnAround(View, Pivot, Case.Degrees);
        const FBox Turned = GetBounds(Brush);
        if (Case.Degrees != 45)
        {
            EXPECT_LT((Turned.Min - Turned.Min.GridSnap(Editor->DragGrid)).Size(), 0.1f);
        }
        if (Case.Offset.IsZero())
        {
            Run(TEXT("SELECT NONE"));
            Brush->bSelected = 1;
            Editor->ReportSelection();
        }
        else
        {
            Editor->SetEditMode(EDIT_Camera);
            Drag(View, ProjectPoint(View, Turned.Min), ProjectPoint(View, Turned.Min + Case.Offset));
            Editor->SetEditMode(EDIT_BrushRotate);
        }
        TurnAround(View, Pivot + Case.Offset, -Case.Degrees);
        ExpectBounds(Brush, Case.Offset, Case.Offset + FVector(16, 32, 48));
    }
}

TEST_F(FTurnTest, MirroredBrushesStayInPlace)
{
    SetBox(FVector(0, -16, 0), FVector(48, 64, 80));
    ABrush* const Brush = Editor->EditLevel->Brush();
    Brush->bSelected = 1;
    Editor->ReportSelection();
    for (const TCHAR* Axis : {TEXT("X"), TEXT("Y"), TEXT("Z")})
    {
        Run(*FString::Printf(TEXT("ACTOR MIRROR %s=-1"), Axis));
        ExpectBounds(Brush, FVector(0, -16, 0), FVector(48, 64, 80));
    }
}

// The pivot that the user has placed belongs to the selection. It also comes back when a movement is undone, and stays
// when the level is reloaded, as when scripts are compiled.
TEST_F(FTurnTest, PlacedPivotsMoveWithTheSelection)
{
    SetBox(FVector(0, 0, 0), FVector(64, 16, 48));
    ABrush* const Brush = Editor->EditLevel->Brush();
    Brush->bSelected = 1;
    Editor->ReportSelection();
    Editor->ClickLocation = FVector(0, 0, 0);
    Run(TEXT("PIVOT HERE"));
    Drag(View, ProjectPoint(View, FVector(64, 16, 0)), ProjectPoint(View, FVector(96, 80, 0)));
    EXPECT_EQ(Brush->Location, FVector(32, 64, 0));
    Editor->SetEditMode(EDIT_BrushRotate);
    TurnAround(View, FVector(32, 64, 0), 90);
    ExpectBounds(Brush, FVector(16, 64, 0), FVector(32, 128, 48));
    Run(TEXT("TRANSACTION UNDO; TRANSACTION UNDO"));
    TurnAround(View, FVector(0, 0, 0), 90);
    ExpectBounds(Brush, FVector(-16, 0, 0), FVector(0, 64, 48));
    Editor->RunWithoutLevel([] {});
    Editor->ReportSelection();
    TurnAround(View, FVector(0, 0, 0), 90);
    ExpectBounds(Editor->EditLevel->Brush(), FVector(-64, -16, 0), FVector(0, 0, 48));
}
