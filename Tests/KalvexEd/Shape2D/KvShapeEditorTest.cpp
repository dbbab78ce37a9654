// The 2D shape editor, used with mouse and keys.

#include <gmock/gmock.h>
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "KvKeys.h"
#include "Shape2D/KvShapeEditor.h"
#include "Main/KvCommandIds.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

TEST_F(FEditorWindowsTest, OutlinesAreDrawnAndBecomeTheBuilderBrush)
{
    RunWithStandIn(
        []
        {
            FUser(*GEditorFrame).Choose(CMD_ShowShapeEditor);
            W2DShapeEditor& Editor = *static_cast<W2DShapeEditor*>(G2DShapeEditor);
            Editor.MoveWindow(0, 0, 800, 700);
            PumpMessages();
            const FUser User(Editor);
            const FWindowRect Rect = Editor.GetClientRect();
            const INT X = Rect.XL / 2, Y = Rect.YL / 2;
            const FShape& Shape = Editor.Drawing.Shapes[0];

            // Drags a corner of the shape out of the window and back. The corner snaps to the grid.
            User.Drag({{X - 128, Y - 128}, {-60, Y - 128}, {X - 150, Y - 128}});
            EXPECT_EQ(FVector(Shape.Segments[0].Vertex[1]), FVector(-144, 128, 0));
            EXPECT_EQ(FVector(Shape.Segments[1].Vertex[0]), FVector(-144, 128, 0));
            FUser::Key("Ctrl+I");
            EXPECT_EQ(Shape.Segments.size(), 5u);

            // "Set origin" moves the origin of the drawing to the place of the right click, at any zoom. The menu
            // opens although the mouse moves a little during the click.
            User.Choose(CMD_ShapeZoomIn);
            User.Drag({{X + 70, Y}, {X + 71, Y}}, Qt::RightButton);
            User.Choose(CMD_ShapeSetOrigin);
            EXPECT_EQ(FVector(Editor.Drawing.Origin), FVector(32, 0, 0));
            User.Choose(CMD_ShapeNew);

            // Deleting corners during a drag ends the drag. Otherwise the drag would move the remaining
            // corners to the positions of the deleted ones.
            User.ClickAt({X - 256, Y - 256});
            Editor.OnLeftButtonDown(MOUSE_Left | MOUSE_Ctrl, X + 256, Y + 256);
            Editor.OnKeyDown(WK_Delete);
            Editor.OnMouseMove(MOUSE_Left, X + 257, Y + 257);
            Editor.OnLeftButtonUp(0, X + 257, Y + 257);
            ASSERT_EQ(Shape.Segments.size(), 3u);
            EXPECT_EQ(FVector(Shape.Segments[2].Vertex[0]), FVector(128, -128, 0));
            User.Choose(CMD_ShapeNew);

            TakeCommands();
            FUser::InNextDialog(
                [](const FUser& Dialog)
                {
                    FUser::InNextDialog([](const FUser& Question) { Question.PressText("OK"); });
                    Dialog.Type(ID_ExtrudeDepth, "0");
                    Dialog.Press(ID_Ok); // the dialog refuses a depth of 0
                    Dialog.Type(ID_ExtrudeDepth, "64");
                    Dialog.Press(ID_Ok);
                });
            User.Choose(CMD_ShapeExtrude);
            const std::vector<std::string> Commands = TakeCommands();
            ASSERT_EQ(Commands.size(), 1u);
            EXPECT_THAT(Commands[0], StartsWith("BRUSH SET\n\nBegin Polygon Flags=0\nVertex   "));
            EXPECT_THAT(Commands[0], HasSubstr("128.0, 32.0\n"));

            // A shape that is too large for a level is refused at once.
            Editor.Drawing.Origin = FVector(512, 0, 0);
            FUser::InNextDialog(
                [](const FUser& Dialog)
                {
                    FUser::InNextDialog([](const FUser& Refusal) { Refusal.PressText("OK"); });
                    Dialog.Type(ID_RevolveSidesPer360, "20000");
                    Dialog.Type(ID_RevolveSidesUsed, "20000");
                    Dialog.Press(ID_Ok);
                });
            User.Choose(CMD_ShapeRevolve);
            EXPECT_THAT(TakeCommands(), ElementsAre());

            // Opening a file that can't be read leaves the drawing as it is.
            const FString File = FString(appUserDir()) + TEXT("Bad.2ds");
            appSaveStringToFile(TEXT("no shapes"), *File);
            FUser::InNextDialog([](const FUser& Dialog) { Dialog.ChooseFile("Bad.2ds", "Open"); });
            FUser::InNextDialog([](const FUser& Question) { Question.PressText("OK"); });
            GLastDirs[DIR_Shapes] = appUserDir();
            User.Choose(CMD_ShapeOpen);
            EXPECT_EQ(Editor.GetText(), TEXT("2D Shape Editor - []"));
            EXPECT_EQ(Shape.Segments.size(), 4u);
            User.Choose(CMD_Exit);
            EXPECT_FALSE(Editor.hWnd);
        });
}
