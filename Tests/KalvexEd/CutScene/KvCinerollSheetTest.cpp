// Cut scenes are shown and played in the editor's windows.

#include <gmock/gmock.h>
#include "Actor/KvKeypoint.h"
#include "Frame/KvEditorFrame.h"
#include "KvCutScenes.h"
#include "KvEditorWindowsTest.h"
#include "KvInProcess.h"
#include "Main/KvSheets.h"

// Drives the editor with Exec commands and simulated mouse and keyboard input, then reads the
// results back from widgets, views and the level. The helpers find a view by its render mode,
// centre it on an actor, click or drag there, and type into the property list. The first test is
// one long sequence: later steps rely on the state that earlier ones left, for example the ranges
// that two undo steps must bring back. The other tests follow the property window, which is docked
// in the dialog while the cut scene mode is on.
static AInterpolationPoint* AddPoint(INT Number, const FVector& Location)
{
    GEditor->ClickLocation = Location;
    GEditor->Exec(TEXT("ACTOR ADD CLASS=InterpolationPoint"));
    AInterpolationPoint* Point = CastChecked<AInterpolationPoint>(GEditor->EditLevel->Actors.Last());
    Point->PointNumber = Number;
    return Point;
}

// Returns the first view with this render mode, or null. The callers use the result without a
// check, so a view of that mode has to be open.
static UViewport* FindView(EViewMode Mode)
{
    for (UViewport* View : GEditor->Client->Viewports)
        if (View->Actor->RendMap == Mode)
            return View;
    return nullptr;
}

// Centres the front view on the actor and clicks it.
static void ClickOn(const AActor* Actor)
{
    UViewport* const View = FindView(VIEW_Front);
    View->Actor->Location = Actor->Location;
    View->RequestRepaint(1);
    // The camera now has the actor's location, so the actor is drawn in the middle of the view and
    // the click hits it.
    FUser(*WWindow::Find(View->GetWindowHandle())).ClickAt({View->SizeX / 2, View->SizeY / 2});
}

// Moves the actor up in the front view.
static void DragUp(const AActor* Actor, FLOAT Distance)
{
    ClickOn(Actor);
    UViewport* const View = FindView(VIEW_Front);
    // Converts a distance in the level to pixels. In a view that is 400 pixels wide with a
    // ViewZoom of 6000, 100 units become 100 * 400 * 15 / 6000 = 100 pixels. A larger ViewZoom
    // gives fewer pixels.
    const INT Pixels = appRound(Distance * View->SizeX * 15 / View->Actor->ViewZoom);
    const FWindowPoint Middle{View->SizeX / 2, View->SizeY / 2};
    const FUser User(*WWindow::Find(View->GetWindowHandle()));
    // Window coordinates grow downwards, so Y is reduced to move up.
    User.Drag({Middle, {Middle.X, Middle.Y - Pixels / 2}, {Middle.X, Middle.Y - Pixels}});
}

// Types a value for the first element of an array, in the property list beside the dialog.
static void TypeFirst(const FUser& Sheet, const char* Array, const char* Text)
{
    constexpr INT List = 1;
    // The slider belongs to the dialog, and the search starts at its top-level window. The tree is
    // therefore found only while the property window is docked there.
    QTreeView* Tree = Sheet.Find(ID_CutSceneSlider)->window()->findChild<QTreeView*>();
    ASSERT_TRUE(Tree);
    // ClickRow addresses a list by its Id, so the tree is given one.
    Tree->setProperty("Id", List);
    Sheet.ClickRow(List, Array);
    // The click made the array's row the current one. Qt models give children to column 0, so the
    // parent index has to be moved to that column first.
    const QModelIndex First = Tree->model()->index(0, 0, Tree->currentIndex().siblingAtColumn(0));
    Tree->scrollTo(First); // shows the array's elements
    const QPoint Point = Tree->visualRect(First).center();
    // visualRect is relative to the tree's viewport, so the click has to go there and not to the
    // tree itself. It also gives the element the focus that TypeText needs.
    FUser(*Tree->viewport()).ClickAt({Point.x(), Point.y()});
    FUser::TypeText(Text);
}

// Reads the maximum by its property name, which works for the scroll bar and the slider alike.
static INT GetRange(const FUser& Sheet, INT Id)
{
    return Sheet.Find(Id)->property("maximum").toInt();
}

TEST_F(FEditorWindowsTest, ACutSceneIsShownAndPlayed)
{
    Run(
        []
        {
            GEditor->SetBuilderBrush(MakeBox(FVector(-512, -512, 0), FVector(512, 512, 256)), TEXT("Box"));
            GEditor->Exec(TEXT("BRUSH SUBTRACT"));
            // The points lie at X = -300, -100 and 100, so the path has two stretches of 200
            // units.
            for (INT i = 0; i < 3; i++)
                AddPoint(i, FVector(-300 + 200.f * i, 0, 100));
            const FUser Sheet(*GCinerollSheet);

            // The actor properties are in a window of their own. While the cut scene dialog is open, they are
            // shown inside of it.
            GEditor->Exec(TEXT("HOOK ACTORPROPERTIES"));
            WWindow* Properties = GEditor->ActorPropertiesWindow;
            // Gives the window a known place of its own, which it must get back at the end of the
            // test.
            Properties->MoveWindow(40, 50, 300, 200);
            PumpMessages();
            const FWindowRect Before = Properties->GetWindowRect();
            GEditor->Exec(TEXT("MODE CINEROLL"));
            Tick();
            EXPECT_TRUE(GCinerollSheet->IsVisible() && Properties->IsVisible());
            const FWindowRect Docked = Properties->GetWindowRect(),
                              SheetArea = GCinerollSheet->GetClientRect();
            EXPECT_EQ(Docked.XL, 256);
            EXPECT_EQ(Docked.X + Docked.XL + 16, SheetArea.XL);
            EXPECT_EQ(Docked.Y + Docked.YL + 12, SheetArea.YL);
            const UViewport* Picture = FindView(VIEW_CutScene);
            EXPECT_GE(Picture->SizeX, 320);
            // The picture has the proportions 4:3. At 320 x 239, 960 is compared with 956, so the
            // tolerance allows for one row of pixels.
            EXPECT_NEAR(Picture->SizeX * 3, Picture->SizeY * 4, 4);

            // The ranges of the dialog's scroll bar and slider follow changes of the camera's path.
            const auto GetRanges = [&] {
                return std::make_pair(GetRange(Sheet, ID_CutSceneScrollBar),
                                      GetRange(Sheet, ID_CutSceneSlider));
            };
            const auto Ranges = GetRanges();
            // The scroll bar covers the length of the path, 2 * 200 units.
            EXPECT_NEAR(Ranges.first, 400, 20);
            EXPECT_GT(Ranges.second, 700);
            DragUp(cnrIPList(1), 100);
            Tick();
            EXPECT_NEAR(cnrIPList(1)->Location.Z, 200, 16);
            // With the middle point 100 units higher, each straight stretch grows from 200 to
            // about 224 units, so the path gets about 47 units longer.
            EXPECT_GT(GetRange(Sheet, ID_CutSceneScrollBar), Ranges.first + 30);
            const INT Count = GetRange(Sheet, ID_CutSceneSlider);
            TypeFirst(Sheet, "PauseTimes", "1\n");
            Tick();
            // The slider counts time: a pause of 1 adds about 100 steps.
            EXPECT_NEAR(GetRange(Sheet, ID_CutSceneSlider), Count + 100, 3);
            GEditor->Exec(TEXT("TRANSACTION UNDO"));
            // One undo takes back the pause and the other one the drag.
            GEditor->Exec(TEXT("TRANSACTION UNDO"));
            Tick();
            EXPECT_EQ(GetRanges(), Ranges);

            // The view keeps the keyboard when the selection changes.
            GEditorFrame->BringWindowToTop(); // desktops do that when the view is clicked
            ClickOn(cnrIPList(2));
            Tick();
            FUser::Key("Delete");
            // One of three points is gone, so the key reached the view and not the property list.
            // The undo below restores the point for the ride.
            EXPECT_EQ(cnrGetCount(), 2);
            GEditor->Exec(TEXT("TRANSACTION UNDO"));
            Tick();

            // Stepping back from the first frame leads to the last one. Playing doesn't move the cameras of
            // orthographic views.
            const auto GetCamera = [](EViewMode Mode) { return FindView(Mode)->Actor->Location; };
            const FVector Top = GetCamera(VIEW_Top);
            Sheet.Press(ID_CutSceneBackward);
            Sheet.Press(ID_CutScenePlay);
            EXPECT_FALSE(Sheet.Find(ID_CutScenePlay)->isEnabled());
            // The ride and the level are as fast as in the game, although the editor handles events only 30 times in a
            // second.
            const FTime Start = appSeconds(), LevelStart = GEditor->EditLevel->TimeSeconds;
            // Sleeps for about half a second in short steps and handles messages in between,
            // because the ride advances only while they are handled. The real time is measured,
            // since sleeping can take longer than asked.
            for (INT i = 0; i < 10; i++)
            {
                appSleep(0.05f);
                PumpMessages();
            }
            const FLOAT Seconds = (appSeconds() - Start).GetFloat();
            const INT Left = Sheet.Find(ID_CutSceneSlider)->property("value").toInt();
            EXPECT_GT(GetRange(Sheet, ID_CutSceneSlider) - Left, 50 * Seconds);
            EXPECT_LT((GEditor->EditLevel->TimeSeconds - LevelStart).GetFloat(), 1.3f * Seconds);
            // The middle point is at X = -100, so the camera has to be on the second stretch.
            EXPECT_GT(GetCamera(VIEW_Lit).X, -100);
            EXPECT_EQ(GetCamera(VIEW_Top), Top);
            Sheet.Press(ID_CutSceneStop);
            EXPECT_TRUE(Sheet.Find(ID_CutScenePlay)->isEnabled());
            // Starts the ride again, so that the window is closed while it plays.
            Sheet.Press(ID_CutScenePlay);

            GCinerollSheet->_CloseWindow();
            Tick();
            EXPECT_EQ(GEditor->EditMode, EDIT_Camera);
            EXPECT_FALSE(GCinerollSheet->IsVisible());
            const FVector Stopped = GetCamera(VIEW_Lit);
            // qWait handles events, so a ride that went on after closing would move the camera
            // here.
            QTest::qWait(50);
            PumpMessages();
            EXPECT_EQ(GetCamera(VIEW_Lit), Stopped);
            const FWindowRect After = Properties->GetWindowRect();
            EXPECT_TRUE(Properties->IsVisible());
            EXPECT_THAT(std::vector({After.X, After.Y, After.XL, After.YL}),
                        testing::ElementsAre(Before.X, Before.Y, Before.XL, Before.YL));
        });
}

TEST_F(FEditorWindowsTest, ADockedPropertyWindowIsRestoredAtTheNextStart)
{
    constexpr FWindowRect Rect{140, 150, 330, 260};
    const auto Open = []
    {
        GEditor->Exec(TEXT("ACTOR ADD CLASS=Light"));
        GEditor->Exec(TEXT("HOOK ACTORPROPERTIES"));
        return GEditor->ActorPropertiesWindow;
    };
    // The first run has a process of its own, so the second one can know the window's place only
    // from what was stored. The first run ends while the window is docked, but the place from
    // before the docking must be kept.
    RunInChildProcess(
        [&]
        {
            Run(
                [&]
                {
                    Open()->MoveWindow(Rect.X, Rect.Y, Rect.XL, Rect.YL);
                    GEditor->Exec(TEXT("MODE CINEROLL"));
                    Tick();
                    // The window was 330 wide, so a width of 256 shows that it is docked.
                    EXPECT_EQ(GEditor->ActorPropertiesWindow->GetWindowRect().XL, 256);
                });
        });
    Run(
        [&]
        {
            const FWindowRect Now = Open()->GetWindowRect();
            EXPECT_THAT(std::vector({Now.X, Now.Y, Now.XL, Now.YL}),
                        testing::ElementsAre(Rect.X, Rect.Y, Rect.XL, Rect.YL));
        });
}

// Unlike in the first test, nobody opened the property window before the mode began. Leaving the
// mode must then destroy the window, not just undock it.
TEST_F(FEditorWindowsTest, APropertyWindowThatCutSceneModeOpensClosesWithIt)
{
    Run(
        []
        {
            GEditor->Exec(TEXT("MODE CINEROLL"));
            Tick();
            ASSERT_TRUE(GEditor->ActorPropertiesWindow);
            EXPECT_TRUE(GEditor->ActorPropertiesWindow->IsVisible());
            GEditor->SetEditMode(EDIT_Camera);
            Tick();
            EXPECT_FALSE(GEditor->ActorPropertiesWindow);
        });
}
