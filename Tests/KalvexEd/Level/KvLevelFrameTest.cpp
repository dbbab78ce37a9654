// Views of the level: after a restart they are where they were, they stay within reach in a smaller window,
// and one of them has the keyboard focus.

#include <gmock/gmock.h>
#include "Bars/KvBars.h"
#include "KvEditorWindowsTest.h"
#include "KvInProcess.h"
#include "Level/KvLevelFrame.h"
#include "Main/KvSheets.h"
#include "Main/KvCommandIds.h"

using testing::ElementsAre;

namespace
{
// Gives the tests access to the views by their index in GLevelFrame->Frames, and to their places
// as rectangles and text. The helpers read global windows, so they work only inside of a function
// passed to Run or RunWithStandIn. An index stays valid only as long as the list of frames isn't
// rebuilt.
class FLevelFrameTest : public FEditorWindowsTest
{
protected:
    static WViewportFrame& GetView(size_t Index) { return *GLevelFrame->Frames[Index]; }
    // Input goes to the viewport's own window, not to the frame around it, as it does when the
    // user clicks into the picture.
    static FUser InView(size_t Index)
    {
        return FUser(*WWindow::Find(GetView(Index).Viewport->GetWindowHandle()));
    }
    static void ChooseFor(WViewportFrame& View, INT Command)
    {
        // The menu must be open, and its messages handled, before a command can be chosen from it.
        View.ShowMenu();
        PumpMessages();
        FUser(View).Choose(Command);
    }
    static std::vector<FWindowRect> GetViewRects()
    {
        std::vector<FWindowRect> Rects;
        // A closed view can still be in the list without a window, and has no rectangle then.
        for (const auto& Frame : GLevelFrame->Frames)
            if (Frame->hWnd)
                Rects.push_back(Frame->GetWindowRect());
        return Rects;
    }
    static std::string ToText(const FWindowRect& Rect)
    {
        return std::to_string(Rect.X) + " " + std::to_string(Rect.Y) + " " + std::to_string(Rect.XL) + " " +
               std::to_string(Rect.YL);
    }

    // Checks that the views don't overlap and fill the frame, except for a pixel here and there.
    static void CheckViewsFillFrame()
    {
        // If no two views overlap, the sum of their areas is the area they cover. One column and
        // one row of pixels may be missing: in an area of 801 by 603, at least 800 * 602 = 481600
        // pixels must be covered.
        const FWindowRect Area = GLevelFrame->GetClientRect();
        const std::vector<FWindowRect> Rects = GetViewRects();
        INT Covered = 0;
        for (size_t i = 0; i < Rects.size(); i++)
        {
            const FWindowRect& A = Rects[i];
            Covered += A.XL * A.YL;
            for (size_t k = 0; k < i; k++)
            {
                const FWindowRect& B = Rects[k];
                // The comparisons are strict, so views that only share an edge don't overlap. With
                // B from 0 to 400 and A starting at 400, "A.X < B.X + B.XL" is 400 < 400, which is
                // false.
                EXPECT_FALSE(A.X < B.X + B.XL && B.X < A.X + A.XL && A.Y < B.Y + B.YL && B.Y < A.Y + A.YL)
                    << ToText(A) << " / " << ToText(B);
            }
        }
        EXPECT_GE(Covered, (Area.XL - 1) * (Area.YL - 1));
    }
};
} // namespace

TEST_F(FLevelFrameTest, FixedViewsFillTheFrame)
{
    RunWithStandIn(
        []
        {
            for (INT Config = 0; Config < 4; Config++)
            {
                GLevelFrame->CreateNewViewports(1, Config);
                EXPECT_EQ(GLevelFrame->Frames.size(), Config == 3 ? 2u : 4u);
                // The size 0 in the middle checks that the views' shares of the frame survive when
                // there is no room at all: the third size must be filled again. The odd sizes
                // can't be halved evenly, so rounding is tested too.
                for (const FWindowRect& Size :
                     {FWindowRect{0, 0, 1283, 971}, FWindowRect{0, 0, 0, 0}, FWindowRect{0, 0, 637, 401}})
                {
                    GLevelFrame->MoveWindow(0, 0, Size.XL, Size.YL);
                    if (Size.XL)
                        CheckViewsFillFrame();
                }
                // The frame is resized while one view is maximised. The second press must then lay
                // out all views for the new size, not for the one they had before.
                FUser(*GBottomBar).Press(ID_Maximize);
                GLevelFrame->MoveWindow(0, 0, 801, 603);
                EXPECT_TRUE(WWindow::Find(GCurrentViewportFrameWindow)->IsMaximized());
                FUser(*GBottomBar).Press(ID_Maximize);
                CheckViewsFillFrame();
                GLevelFrame->CreateNewViewports(0, Config);
                CheckViewsFillFrame(); // floating views start where the fixed ones were
            }
        });
}

TEST_F(FLevelFrameTest, FloatingViewsComeBackWhereTheyCanBeReached)
{
    // The first session runs in a child process, so the second one begins with fresh globals and
    // knows only what the first one saved.
    RunInChildProcess(
        [this]
        {
            RunWithStandIn(
                []
                {
                    GLevelFrame->MoveWindow(0, 0, 1800, 1000);
                    GLevelFrame->CloseAll();
                    FUser(*GEditorFrame).Choose(CMD_ViewportsFloating);
                    // The modes are 1 to 6, then 13 and 14, so each view can be recognised by its
                    // mode after the restart. The last view is placed at 7 * 200 = 1400 and 7 * 90
                    // = 630.
                    for (INT i = 0; i < 8; i++)
                        GLevelFrame->OpenFrameViewport(i < 6 ? i + 1 : i + 7, i * 200, i * 90, 400, 300);
                    // The answer must be prepared before the command, because the dialog opens
                    // while the command runs. Eight views are open, and the ninth is refused with
                    // a message.
                    FUser::InNextDialog([](const FUser& User) { User.PressText("OK"); });
                    FUser(*GEditorFrame).Choose(CMD_ViewportNew);
                    EXPECT_EQ(GLevelFrame->Frames.size(), 8u);
                    // The closed view keeps its place in the list for now, so the indices 1 to 3
                    // below still mean the views with the modes 2 to 4.
                    GetView(0)._CloseWindow();
                    GetView(1).SetMaximized(1);
                    GetView(2).SetMinimized(1);
                    GetView(3).MoveWindow(5, 7, 390, 280);
                });
        });
    RunWithStandIn(
        []
        {
            EXPECT_EQ(GViewportStyle, 0);
            std::vector<INT> Modes;
            for (const auto& Frame : GLevelFrame->Frames)
                Modes.push_back(Frame->Viewport->Actor->RendMap);
            // The modes 1, 2 and 3 are absent: the closed, the maximised and the minimised view
            // don't come back. So the first view is now the one with mode 4, which was moved to 5,
            // 7.
            EXPECT_THAT(Modes, ElementsAre(4, 5, 6, 13, 14));
            EXPECT_EQ(ToText(GetViewRects().front()), "5 7 390 280");

            const auto CheckReach = []
            {
                const FWindowRect Area = GLevelFrame->GetClientRect();
                for (const FWindowRect& Rect : GetViewRects())
                {
                    // At least 80 pixels of the width and the top 24 pixels must lie inside of the
                    // frame, so that the mouse can grab the view. A view left at 1400 in a frame
                    // 700 wide would give Min(1800, 700) - Max(1400, 0) = -700.
                    EXPECT_GE(Min(Rect.X + Rect.XL, Area.XL) - Max(Rect.X, 0), 80) << ToText(Rect);
                    EXPECT_TRUE(Rect.Y >= 0 && Rect.Y + 24 <= Area.YL) << ToText(Rect);
                }
            };
            GLevelFrame->MoveWindow(0, 0, 700, 500);
            CheckReach();
            GLevelFrame->MoveWindow(0, 0, 1800, 1000);
            // The small frame moved this view only for the time being. Its own place is
            // remembered, and it returns there when the frame has room again.
            EXPECT_EQ(ToText(GetViewRects().back()), "1400 630 400 300");
        });
}

TEST_F(FLevelFrameTest, AMaximisedViewIsOneOfFourAfterARestart)
{
    RunInChildProcess([this] { RunWithStandIn([] { FUser(*GBottomBar).Press(ID_Maximize); }); });
    RunWithStandIn(
        []
        {
            EXPECT_EQ(GLevelFrame->Frames.size(), 4u);
            GLevelFrame->MoveWindow(0, 0, 801, 603);
            CheckViewsFillFrame();
        });
}

// With a damaged settings file, all views must still be visible, whether fixed or floating.
TEST_F(FLevelFrameTest, ViewsWithBadSettingsCanBeReached)
{
    // Each entry damages the settings of one view: numbers out of range, shares of zero, negative
    // or huge positions, and text instead of a number.
    const char* const Bad[] = {"RendMap=99", "PctLeft=1.5", "PctRight=0",         "PctBottom=-2",
                               "Right=0",    "Bottom=1e30", "Left=-1e9\nTop=1e9", "PctTop=nonsense"};
    std::string Ini = "[Viewports]\nStyle=1\n";
    // The first section, for example, becomes "[Kv2Viewport0]", "Active=1", "RendMap=99". Settings
    // that aren't written are missing for that view, so defaults are tested as well.
    for (size_t i = 0; i < std::size(Bad); i++)
        Ini += "[Kv2Viewport" + std::to_string(i) + "]\nActive=1\n" + Bad[i] + "\n";
    // The file must exist before the windows are created, because they read it when they start.
    WriteFile("Documents/Veltharn Saga/KalvexEd.ini", Ini);
    RunWithStandIn(
        []
        {
            ASSERT_EQ(GLevelFrame->Frames.size(), 8u);
            GLevelFrame->MoveWindow(0, 0, 800, 600);
            // The views start fixed, due to Style=1, and the same views are then made floating, so
            // both ways of placing them meet the bad values.
            for (const INT Floating : {0, 1})
            {
                if (Floating)
                    FUser(*GEditorFrame).Choose(CMD_ViewportsFloating);
                for (const FWindowRect& Rect : GetViewRects())
                {
                    EXPECT_GE(Min(Rect.X + Rect.XL, 800) - Max(Rect.X, 0), 80) << ToText(Rect);
                    EXPECT_TRUE(Rect.YL >= 24 && Rect.Y >= 0 && Rect.Y + 24 <= 600) << ToText(Rect);
                }
            }
            // Neither a mode of 99 nor a missing one is used: both give the top view.
            for (const auto& Frame : GLevelFrame->Frames)
                EXPECT_EQ(Frame->Viewport->Actor->RendMap, VIEW_Top);
        });
}

TEST_F(FLevelFrameTest, OneWindowAlwaysHasTheKeyboardFocus)
{
    RunWithStandIn(
        []
        {
            // Commands recorded earlier are dropped first, so the result holds only what these two
            // keys sent.
            const auto PressKeys = []
            {
                TakeCommands();
                for (const char* Key : {"Delete", "F4"})
                    FUser::Key(Key);
                return TakeCommands();
            };
            // Each key must send its command exactly once. An empty list would mean that no window
            // had the focus, and a doubled entry that two windows handled the same key.
            const auto Once = ElementsAre("DELETE", "HOOK ACTORPROPERTIES");
            InView(1).ClickAt({20, 20});
            EXPECT_TRUE(GetView(1).IsCurrent());
            EXPECT_THAT(PressKeys(), Once);
            FUser::Key("F5");
            EXPECT_TRUE(GSurfaceSheet->IsShown);
            // Escape hides the sheet that had the focus, so the focus must go back to the view, or
            // the next keys would be lost.
            FUser::Key("Escape");
            EXPECT_THAT(PressKeys(), Once);
            FUser::Key("F7");
            EXPECT_THAT(TakeCommands(), ElementsAre("SCRIPT MAKE"));
            FUser::Key("F8");
            EXPECT_TRUE(GBuildSheet->IsShown);
            FUser::Key("Escape");
            FUser::Key("F6");
            ASSERT_TRUE(GEditor->LevelPropertiesWindow);
            EXPECT_TRUE(GEditor->LevelPropertiesWindow->IsShown);
            // Hides the window from code instead of by a key. The focus must return in this case
            // too.
            GEditor->LevelPropertiesWindow->Show(0);
            PumpMessages();
            EXPECT_THAT(PressKeys(), Once);
            // Buttons, a list and three different bars are used in turn, since any of these
            // controls could keep the focus after a click.
            FUser(*GButtonBar).Press(ID_ModeScale);
            FUser(*GBottomBar).Press(ID_DragGrid);
            FUser(*GBottomBar).Pick(ID_GridSize, "32");
            FUser(*GTopBar).Press(CMD_Undo);
            EXPECT_THAT(PressKeys(), Once);

            APlayerPawn* Camera = GetView(1).Viewport->Actor;
            const INT Flags = Camera->ShowFlags;
            FUser::Key("Alt+5");
            EXPECT_EQ(Camera->RendMap, VIEW_Lit);
            FUser::Key("P");
            // The exclusive or expects that P flips this one flag and leaves the others alone,
            // whatever its state was before.
            EXPECT_EQ(Camera->ShowFlags, Flags ^ SHOW_Realtime);

            FUser(*GEditorFrame).Choose(CMD_ViewportsFloating);
            // Closes the view that has the focus, so another one must become current and receive
            // the keys.
            GetView(1)._CloseWindow();
            PumpMessages();
            EXPECT_TRUE(GetView(0).IsCurrent());
            EXPECT_THAT(PressKeys(), Once);
            // With no view left, shortcuts must still reach the editor by way of another window.
            FUser(*GEditorFrame).Choose(CMD_ViewportsClose);
            FUser::Key("Ctrl+Z");
            EXPECT_THAT(TakeCommands(), ElementsAre("TRANSACTION UNDO"));
        });
}

TEST_F(FLevelFrameTest, TheMenuChangesOneView)
{
    RunWithStandIn(
        []
        {
            WViewportFrame& View = GetView(0);
            APlayerPawn* Camera = View.Viewport->Actor;
            const INT Other = GetView(1).Viewport->Actor->RendMap;
            ChooseFor(View, CMD_ViewTextured);
            EXPECT_EQ(Camera->RendMap, VIEW_Textured);
            EXPECT_EQ(GetView(1).Viewport->Actor->RendMap, Other);
            EXPECT_EQ(View.GetText(), TEXT("Textured"));
            ChooseFor(View, CMD_ViewActorRadii);
            // The mask covers the bits 0x20, 8 and 2. Showing radii must set 8 and 2 and clear
            // 0x20, and hiding the actors must clear all three.
            EXPECT_EQ(Camera->ShowFlags & 0x2A, 0xA);
            ChooseFor(View, CMD_ViewHideActors);
            EXPECT_EQ(Camera->ShowFlags & 0x2A, 0);
            ChooseFor(View, 253);
            EXPECT_TRUE(Camera->ShowFlags & SHOW_Backdrop);
        });
}

TEST_F(FLevelFrameTest, RealtimeViewsShowTheLevelInMotion)
{
    Run(
        []
        {
            GEditor->Exec(TEXT("MAP LOAD FILE=..\\Maps\\Wyldmoor.kvnr"));
            WViewportFrame& Hall = GetView(2);
            const auto GetPicture = [&]
            {
                Tick();
                return const_cast<QWidget*>(FUser(Hall).GetWindow())->grab().toImage();
            };
            // This picture is thrown away: the first one after loading may still differ from those
            // that follow.
            GetPicture();
            const QImage Still = GetPicture();
            EXPECT_EQ(GetPicture(), Still);
            Hall.ButtonClicked(CMD_ViewRealtime);
            const QImage Moving = GetPicture();
            // Two pictures taken one after the other differ only if the level moves between them.
            EXPECT_NE(GetPicture(), Moving);
            EXPECT_FALSE(GEditor->UndoTracker->IsChanged());
        });
}

// A view shows a monster with the animations of its mesh. They must not become the monster's own property: it would keep
// them when the user chooses another mesh.
TEST_F(FLevelFrameTest, ViewsDontChangeMonsters)
{
    Run(
        []
        {
            GEditor->Exec(TEXT("MAP LOAD FILE=..\\Maps\\Wyldmoor.kvnr"));
            AActor* Monster = FindObject<AActor>(GEditor->EditLevel->GetOuter(), TEXT("Prowler1"));
            ASSERT_TRUE(Monster);
            GEditor->DeselectAll();
            Monster->bSelected = 1;
            // The monster must be in sight, because the animations matter only once Tick has drawn
            // it.
            GEditor->LookAtSelection();
            Tick();
            EXPECT_FALSE(Monster->LinkedSkelAnim);
        });
}

// If the graphics card's device can't start, a single message says so, and the software device stays in use.
TEST_F(FLevelFrameTest, DevicesChangeWhileOthersDraw)
{
    Run(
        []
        {
            UViewport* const Moving = GetView(2).Viewport;
            GetView(2).ButtonClicked(CMD_ViewRealtime);
            Tick();
            INT Messages = 0;
            const auto Read = [&](const FUser& User)
            {
                Messages++;
                User.PressText("OK");
            };
            // The first view changes twice, so a device is also started again after it was given
            // up.
            for (const size_t Index : {0, 1, 0})
            {
                WViewportFrame& View = GetView(Index);
                FUser::InNextDialog(Read);
                const INT Before = Messages, Frames = Moving->FrameCount;
                ChooseFor(View, CMD_ViewGraphicsCard);
                // Holds with and without a usable graphics card: one message if the view fell back
                // to software, none if the card's device started. The difference of 1 or 0 is
                // compared with the truth value.
                EXPECT_EQ(Messages - Before, View.GetDevice() == TEXT("SoftDrv.SoftwareRenderDevice"));
                Tick();
                // The realtime view must go on drawing while another view changes its device.
                EXPECT_GT(Moving->FrameCount, Frames);
                EXPECT_TRUE(View.Viewport->ScreenPointer);
                ChooseFor(View, CMD_ViewSoftware);
                EXPECT_EQ(View.GetDevice(), TEXT("SoftDrv.SoftwareRenderDevice"));
            }
        });
}
