// Cut scenes are looked at and played in the editor's windows.

#include <gmock/gmock.h>
#include "Actor/KvKeypoint.h"
#include "KvCutScenes.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvSheets.h"

constexpr INT ID_Play = 1184, ID_Stop = 18104, ID_Backward = 1185, ID_Slider = 18127, ID_ScrollBar = 18110;

static AInterpolationPoint* AddPoint(INT Number, const FVector& Place)
{
    GEditor->ClickLocation = Place;
    GEditor->Exec(TEXT("ACTOR ADD CLASS=InterpolationPoint"));
    AInterpolationPoint* Point = CastChecked<AInterpolationPoint>(GEditor->EditLevel->Actors.Last());
    Point->PointNumber = Number;
    return Point;
}

static UViewport* FindView(const char* Name)
{
    for (UViewport* View : GEditor->Client->Viewports)
        if (appToUtf8(View->GetName()) == Name)
            return View;
    return nullptr;
}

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
            for (INT i = 0; i < 3; i++)
                AddPoint(i, FVector(-300 + 200.f * i, 0, 100));
            const FUser Sheet(*GCinerollSheet);

            // The properties stand on their own before and after.
            GEditor->Exec(TEXT("HOOK ACTORPROPERTIES"));
            WWindow* Properties = GEditor->ActorPropertiesWindow;
            Properties->MoveWindow(40, 50, 300, 200);
            PumpMessages();
            const FWindowRect Before = Properties->GetWindowRect();
            GEditor->Exec(TEXT("MODE CINEROLL"));
            Tick();
            EXPECT_TRUE(GCinerollSheet->IsVisible() && Properties->IsVisible());
            const FWindowRect Docked = Properties->GetWindowRect(), Room = GCinerollSheet->GetClientRect();
            EXPECT_EQ(Docked.XL, 256);
            EXPECT_EQ(Docked.X + Docked.XL + 16, Room.XL);
            EXPECT_EQ(Docked.Y + Docked.YL + 12, Room.YL);
            const UViewport* Picture = FindView("CinerollIP");
            EXPECT_GE(Picture->SizeX, 320);
            EXPECT_NEAR(Picture->SizeX * 3, Picture->SizeY * 4, 4);

            // The sheet follows the way.
            EXPECT_NEAR(GetRange(Sheet, ID_ScrollBar), 400, 20);
            const INT Count = GetRange(Sheet, ID_Slider) + 1;
            EXPECT_GT(Count, 700);
            {
                FUndoStep Step(GEditor->UndoTracker, TEXT("Pause"));
                cnrIPList(1)->Modify();
                cnrIPList(1)->PauseTimes[0] = 1;
                Step.Keep();
            }
            Tick();
            EXPECT_NEAR(GetRange(Sheet, ID_Slider) + 1, Count + 100, 3);
            GEditor->Exec(TEXT("TRANSACTION UNDO"));
            Tick();
            EXPECT_EQ(GetRange(Sheet, ID_Slider) + 1, Count);

            // Backwards from the first place comes the last one. Flat views stay.
            const auto GetCamera = [](EViewMode Mode)
            {
                for (const UViewport* View : GEditor->Client->Viewports)
                    if (View->Actor->RendMap == Mode)
                        return View->Actor->Location;
                return FVector(0, 0, 0);
            };
            const FVector Top = GetCamera(VIEW_Top);
            Sheet.Press(ID_Backward);
            Sheet.Press(ID_Play);
            EXPECT_FALSE(Sheet.Find(ID_Play)->isEnabled());
            QTest::qWait(100);
            PumpMessages();
            EXPECT_GT(GetCamera(VIEW_Lit).X, 50);
            EXPECT_EQ(GetCamera(VIEW_Top), Top);
            Sheet.Press(ID_Stop);
            EXPECT_TRUE(Sheet.Find(ID_Play)->isEnabled());
            Sheet.Press(ID_Play);

            GCinerollSheet->_CloseWindow();
            Tick();
            EXPECT_EQ(GEditor->EditMode, EDIT_Camera);
            EXPECT_FALSE(GCinerollSheet->IsVisible());
            const FVector Stopped = GetCamera(VIEW_Lit);
            QTest::qWait(50);
            PumpMessages();
            EXPECT_EQ(GetCamera(VIEW_Lit), Stopped);
            const FWindowRect After = Properties->GetWindowRect();
            EXPECT_TRUE(Properties->IsVisible());
            EXPECT_THAT(std::vector({After.X, After.Y, After.XL, After.YL}),
                        testing::ElementsAre(Before.X, Before.Y, Before.XL, Before.YL));
        });
}
