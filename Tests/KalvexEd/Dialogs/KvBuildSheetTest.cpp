// The build dialog: the commands that it sends, building as one undo step, and the progress that users see.

#include <gmock/gmock.h>
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvSheets.h"
#include "Main/KvCommandIds.h"

using testing::ElementsAre;

// Presses the controls of the build dialog and checks what follows from them. The first and the
// last test read the commands that were sent with TakeCommands, which also empties the record. The
// test in between builds a real level and compares its numbers of surfaces, light bits and reach
// specs after a failure, a build, an undo and a redo. FFailure takes the place of the progress
// dialog there, so that the build breaks off at a chosen step.
TEST_F(FEditorWindowsTest, CheckBoxesSelectWhatIsBuilt)
{
    RunWithStandIn(
        []
        {
            FUser(*GEditorFrame).Choose(CMD_ShowBuildOptions);
            const FUser Sheet(*GBuildSheet);
            const auto Build = [&]
            {
                Sheet.Press(ID_Build);
                return TakeCommands();
            };
            EXPECT_THAT(Build(), ElementsAre("MAP REBUILD VISIBLEONLY=0",
                                             "BSP REBUILD OPTIMAL OPTGEOM ZONES BALANCE=15 PORTALBIAS=70",
                                             "LIGHT APPLY SELECTED=0 VISIBLEONLY=0", "PATHS DEFINE"));
            // Each press reverses a setting or picks another one. Afterwards OPTGEOM, ZONES and
            // the command for paths are missing, while the two restrictions are 1.
            for (const INT Id : {ID_BuildVisibleOnly, ID_BuildSelectedOnly, ID_BspLame,
                                 ID_BspOptimizeGeometry, ID_BspZones, ID_BuildPaths})
                Sheet.Press(Id);
            EXPECT_THAT(Build(),
                        ElementsAre("MAP REBUILD VISIBLEONLY=1", "BSP REBUILD LAME BALANCE=15 PORTALBIAS=70",
                                    "LIGHT APPLY SELECTED=1 VISIBLEONLY=1"));
            for (const INT Id : {ID_BuildGeometry, ID_BuildBsp, ID_BuildLighting})
                Sheet.Press(Id);
            // Paths were switched off above, so nothing is left to build and no command is sent.
            EXPECT_THAT(Build(), ElementsAre());
            for (const INT Id : {ID_BuildVisibleOnly, ID_BspBalance, ID_BspZones, ID_BuildSelectedOnly})
                EXPECT_FALSE(Sheet.Find(Id)->isEnabled()) << Id;
            EXPECT_TRUE(Sheet.Find(ID_BspPortalBias)->isEnabled());

            for (const char* Answer : {"No", "Yes"})
            {
                // The answer has to be prepared before the button is pressed, because the press
                // returns only after the question was closed.
                FUser::InNextDialog([=](const FUser& Question) { Question.PressText(Answer); });
                Sheet.Press(ID_BuildNewPaths);
            }
            // Two presses lead to one command: "No" sends nothing.
            EXPECT_THAT(TakeCommands(), ElementsAre("PATHS BUILD"));

            // The build dialog keeps its settings after it was closed.
            Sheet.Press(ID_Cancel);
            EXPECT_FALSE(GBuildSheet->IsVisible());
            FUser(*GEditorFrame).Choose(CMD_BuildAll);
            // The menu command for building all uses the dialog's settings too, and there all
            // parts are switched off.
            EXPECT_THAT(TakeCommands(), ElementsAre());
            FUser(*GEditorFrame).Choose(CMD_BuildGeometry);
            // The command for a single part builds it although its check box is off, but still
            // takes VISIBLEONLY from the dialog.
            EXPECT_THAT(TakeCommands(), ElementsAre("MAP REBUILD VISIBLEONLY=1"));
        });
}

// Simulates a failing build: throws an error as soon as the build reports Text as its progress.
struct FFailure : FProgressDialog
{
    explicit FFailure(const TCHAR* InText) : Text(InText) {}
    void Show(const TCHAR*) override {}
    void Update(const TCHAR* Now, INT) override
    {
        if (FString(Now) == Text)
            appThrowf(TEXT("out of lamps"));
    }
    void Hide() override {}

    // Only the pointer is kept, so the text must live as long as this object. A literal does.
    const TCHAR* const Text;
};

// Light and paths are undone together with the geometry that they were built for.
TEST_F(FEditorWindowsTest, ABuildIsOneUndoStep)
{
    Run(
        []
        {
            // Checks the error after each command, so that a refused one is noticed here and not
            // as a wrong count later.
            const auto Send = [](const TCHAR* Command)
            {
                GEditor->Exec(Command);
                EXPECT_EQ(appToUtf8(*GEditor->LastError), "");
            };
            const auto SetBox = [](const FVector& Min, const FVector& Max)
            { GEditor->SetBuilderBrush(MakeBox(Min, Max), TEXT("Box")); };
            SetBox(FVector(-512, -512, 0), FVector(512, 512, 256));
            Send(TEXT("BRUSH SUBTRACT"));
            // A wall 64 units thick that spans the room's full length and height and divides it in
            // two.
            SetBox(FVector(-32, -512, 0), FVector(32, 512, 256));
            Send(TEXT("BRUSH ADD"));
            for (const FLOAT X : {-200.f, 200.f})
            {
                GEditor->ClickLocation = FVector(X, 0, 60);
                Send(TEXT("ACTOR ADD CLASS=PathNode"));
            }
            // The light is added at the last click location, X = 200.
            Send(TEXT("ACTOR ADD CLASS=Light"));
            FUser(*GEditorFrame).Choose(CMD_BuildAll);
            // This third point is on the same side of the wall as the one at X = 200. It is added
            // after the build, so no path leads to it yet.
            GEditor->ClickLocation = FVector(200, 200, 60);
            Send(TEXT("ACTOR ADD CLASS=PathNode"));
            ULevel* Level = GEditor->EditLevel;
            const auto Describe = [&]
            {
                return std::make_tuple(Level->Model->Surfs.Num(), Level->Model->LightBits.Num(),
                                       Level->ReachSpecs.Num());
            };
            const auto Before = Describe();
            EXPECT_EQ(Level->ReachSpecs.Num(), 0);

            // The brush between two of the navigation points. No path leads through it even if it is hidden, because the
            // game has it.
            AActor* Wall = nullptr;
            // The wall was the last brush to be added, so the last match is the right one. The
            // list can have empty entries.
            for (AActor* Actor : Level->Actors)
                if (Actor && Actor->IsBrush())
                    Wall = Actor;
            Wall->bHiddenInEditor = 1;
            FUser(*GEditorFrame).Choose(CMD_ShowBuildOptions);
            const FUser Sheet(*GBuildSheet);
            Sheet.Press(ID_BuildVisibleOnly);
            {
                FFailure Failure(TEXT("Lighting"));
                // Declared after Failure and thus destroyed before it, so the old progress dialog
                // is back in place before Failure ends.
                const TScopedValue<FProgressDialog*> Fails(GProgramWarn.ProgressDialog, &Failure);
                FUser::InNextDialog(
                    [](const FUser& Message)
                    {
                        EXPECT_TRUE(Message.Shows("out of lamps"));
                        Message.PressText("OK");
                    });
                Sheet.Press(ID_Build);
            }
            // Lighting comes after the geometry, so the failed build had already changed the
            // level. All of it must be taken back.
            EXPECT_EQ(Describe(), Before);
            Sheet.Press(ID_Build);
            // Without the hidden wall, only the six sides of the room are left.
            EXPECT_EQ(Level->Model->Surfs.Num(), 6);
            // One path in each direction between the two points at X = 200. If the wall were
            // ignored here too, there would be more.
            EXPECT_EQ(Level->ReachSpecs.Num(), 2);
            EXPECT_GT(Level->Model->LightBits.Num(), 0);
            GBuildSheet->SetCurrent(1);
            PumpMessages();
            EXPECT_TRUE(Sheet.Shows("6"));
            Send(TEXT("TRANSACTION UNDO"));
            EXPECT_EQ(Describe(), Before);
            Send(TEXT("TRANSACTION REDO"));
            EXPECT_EQ(Level->ReachSpecs.Num(), 2);

            // After the undo, adding a brush must not bring back any part of the undone build.
            Send(TEXT("TRANSACTION UNDO"));
            // This box lies outside the room, whose side is at X = 512. Solid space within solid
            // space adds no surfaces, so the count must stay as it was.
            SetBox(FVector(600, 0, 0), FVector(700, 100, 100));
            Send(TEXT("BRUSH ADD"));
            EXPECT_EQ(Level->Model->Surfs.Num(), std::get<0>(Before));
        });
}

TEST_F(FEditorWindowsTest, LongTasksShowProgressAndBlockInput)
{
    RunWithStandIn(
        []
        {
            FUser(*GEditorFrame).Choose(CMD_ShowBuildOptions);
            const FUser Sheet(*GBuildSheet), Progress(*GDlgProgress);
            const auto Work = [&](UBOOL MustFail)
            {
                // Limits the wait for the progress dialog to 1000 steps of 50 ms, so that the test
                // fails instead of running forever if it is not shown.
                constexpr INT MaxSteps = 1000;
                INT Shown = 0;
                // The task ends with this object, also when the error below leaves the function.
                // That is why the progress must be hidden in both cases.
                const FSlowTask Task(TEXT("Lighting"));
                for (INT Step = 0; Step < MaxSteps && Shown < 3; Step++)
                {
                    appSleep(0.05f);
                    QWidget* Button = Sheet.Find(ID_Build);
                    const QPoint Point = Button->mapTo(Button->window(), Button->rect().center());
                    // Clicks the build button while the task runs. The event goes to the native
                    // window, the way a real click arrives, and not through Sheet.Press.
                    QTest::mouseClick(Button->window()->windowHandle(), Qt::LeftButton, {}, Point);
                    GWarn->StatusUpdatef(30, 60, TEXT("Half of it"));
                    Shown += GDlgProgress->IsVisible() && Progress.Shows("Half of it");
                }
                EXPECT_EQ(Shown, 3);
                if (MustFail)
                    appThrowf(TEXT("out of lamps"));
            };
            Work(0);
            EXPECT_FALSE(GDlgProgress->IsVisible());
            PumpMessages();
            EXPECT_THROW(Work(1), const TCHAR*);
            EXPECT_FALSE(GDlgProgress->IsVisible());
            PumpMessages();
            // Empties the record, so that the four commands below come from the next press alone.
            TakeCommands();
            Sheet.Press(ID_Build);
            EXPECT_EQ(TakeCommands().size(), 4u);
        });
}
