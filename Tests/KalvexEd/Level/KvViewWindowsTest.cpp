// Real mouse events in the views: they build the first room of a level.

#include <gmock/gmock.h>
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "Level/KvLevelFrame.h"
#include "Main/KvCommandIds.h"

namespace
{
// Turns points of the level into pixels of a view, so that the tests can aim the mouse at a brush
// and compare its box with the distance dragged.
class FViewWindowsTest : public FEditorWindowsTest
{
protected:
    // Returns null if no open view has this mode, so callers must check the result.
    static UViewport* FindView(INT Mode)
    {
        for (const auto& Frame : GLevelFrame->Frames)
            if (Frame->Viewport->Actor->RendMap == Mode)
                return Frame->Viewport;
        return nullptr;
    }
    static FUser In(UViewport* View) { return FUser(*WWindow::Find(View->GetWindowHandle())); }

    // Returns the pixel at which an orthographic view shows Point.
    static FWindowPoint ProjectPoint(const UViewport* View, const FVector& Point)
    {
        const APlayerPawn* Camera = View->Actor;
        // The factor is the number of pixels per unit. A view 400 pixels wide with a zoom of 12000
        // has 400 * 15 / 12000 = 0.5, so 64 units are 32 pixels.
        const FVector Off = (Point - Camera->Location) * (View->SizeX * 15.f / Camera->ViewZoom);
        const INT Mode = Camera->RendMap;
        // The side view shows Y across, the others X. The top view shows Y downwards. The others
        // show Z, negated because pixels count downwards while Z points up.
        return {View->SizeX / 2 + appRound(Mode == VIEW_Side ? Off.Y : Off.X),
                View->SizeY / 2 + appRound(Mode == VIEW_Top ? Off.Y : -Off.Z)};
    }
    static void Drag(UViewport* View, const FVector& From, const FVector& To)
    {
        const FWindowPoint A = ProjectPoint(View, From), B = ProjectPoint(View, To);
        // The mouse passes the middle, so the view gets more than one move between press and
        // release.
        In(View).Drag({A, {(A.X + B.X) / 2, (A.Y + B.Y) / 2}, B});
        Tick();
    }
    static FBox GetBox(const AActor* Brush)
    {
        // The box starts empty and grows by each vertex. The vertices are taken to world space
        // first, so the brush's position and scale count.
        FBox Box(0);
        const FCoords ToWorld = Brush->ToWorld();
        for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
            for (INT i = 0; i < Poly.NumVertices; i++)
                Box += Poly.Vertex[i].TransformPointBy(ToWorld);
        return Box;
    }
};
} // namespace

TEST_F(FViewWindowsTest, AFirstRoomIsMadeWithTheMouse)
{
    Run(
        []
        {
            UViewport* const Top = FindView(VIEW_Top);
            UViewport* const Front = FindView(VIEW_Front);
            ASSERT_TRUE(Top && Front);
            const FUser Frame(*GEditorFrame);
            AActor* const Builder = GEditor->EditLevel->Brush();
            ASSERT_EQ(GetBox(Builder).Max.X - GetBox(Builder).Min.X, 256);
            const FVector Corner = GetBox(Builder).Max;

            // The point lies on the brush's edge as seen from above, where a click hits its
            // outline.
            In(Top).ClickAt(ProjectPoint(Top, FVector(Corner.X, 0, 0)));
            EXPECT_TRUE(Builder->bSelected);
            GEditor->SetEditMode(EDIT_BrushScale);
            Drag(Top, Corner, Corner + FVector(64, 32, 0));
            EXPECT_EQ(GetBox(Builder).Max, Corner + FVector(64, 32, 0));
            Frame.Choose(CMD_BrushSubtract); // chooses "Subtract" in the menu
            GEditor->SetEditMode(EDIT_Camera);
            Drag(Front, Corner, Corner + FVector(0, 0, 32));
            EXPECT_EQ(GetBox(Builder).Max, Corner + FVector(64, 32, 32));
            EXPECT_GT(GEditor->EditLevel->Model->Nodes.Num(), 0);

            // One undo each for the scaling, the subtraction and the second drag. Nothing may be
            // left to undo afterwards, so the click that selected the brush must not have added a
            // step.
            for (INT i = 0; i < 3; i++)
                Frame.Choose(CMD_Undo); // chooses "Undo" in the menu
            EXPECT_EQ(GetBox(Builder).Max, Corner);
            EXPECT_FALSE(GEditor->UndoTracker->CanUndo());
        });
}
