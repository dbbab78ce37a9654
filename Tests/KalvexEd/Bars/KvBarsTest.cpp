// The editor's button bars: each button sends its command, shows the engine's state, and doesn't take the
// keyboard focus.

#include <QApplication>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <gmock/gmock.h>
#include "Bars/KvBars.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvCommandIds.h"

using testing::ElementsAre;

// Finds a button by its tool tip, because the buttons of brush builders have no fixed numbers.
static INT FindButton(const char* ToolTip)
{
    for (const QWidget* Button : QApplication::allWidgets())
        if (Button->toolTip() == ToolTip)
            return Button->property("Id").toInt();
    return 0;
}

TEST_F(FEditorWindowsTest, ButtonsSendTheirCommandsAndShowTheMode)
{
    struct FButton
    {
        INT Id;
        const char* Command;
    };
    static constexpr FButton Buttons[] = {
        {ID_ModeCutScene, "MODE CINEROLL"},
        {ID_ClipBrushes, "BRUSHCLIP"},
        {ID_SplitBrushes, "BRUSHCLIP SPLIT"},
        {ID_FlipClipPlane, "BRUSHCLIP FLIP"},
        {ID_DeleteClipPlane, "BRUSHCLIP DELETE"},
        {ID_AddBrush, "BRUSH ADD"},
        {ID_SubtractBrush, "BRUSH SUBTRACT"},
        {ID_IntersectBrush, "BRUSH FROM INTERSECTION"},
        {ID_DeintersectBrush, "BRUSH FROM DEINTERSECTION"},
        {ID_AddMover, "BRUSH ADDMOVER"},
        {ID_ShowSelectedOnly, "ACTOR HIDE UNSELECTED"},
        {ID_HideSelected, "ACTOR HIDE SELECTED"},
        {ID_ShowAllActors, "ACTOR UNHIDE ALL"},
        {ID_InvertSelection, "ACTOR SELECT INVERT"},
        {ID_CameraSpeed, "MODE SPEED=4"},
    };
    static constexpr INT Modes[][2] = {
        {ID_ModeVertex, 24},        {ID_ModeScale, 18},     {ID_ModeRotate, 5}, {ID_ModeTexturePan, 11},
        {ID_ModeTextureRotate, 13}, {ID_ModeBrushClip, 23}, {ID_ModeCamera, 1}};
    RunWithStandIn(
        []
        {
            const FUser Bar(*GButtonBar);
            GEditor->CameraSpeed = 1;
            for (const FButton& Button : Buttons)
            {
                Bar.Press(Button.Id);
                EXPECT_THAT(TakeCommands(), ElementsAre(Button.Command)) << Button.Id;
            }
            for (const auto& [Id, Mode] : Modes)
            {
                Bar.Press(Id);
                EXPECT_EQ(GEditor->EditMode, Mode) << Id;
                for (const auto& Other : Modes)
                    EXPECT_EQ(qobject_cast<QAbstractButton*>(Bar.Find(Other[0]))->isChecked(), Other[0] == Id)
                        << Id << " " << Other[0];
                TakeCommands();
            }
            Bar.Press(ID_AddMover, Qt::RightButton);
            Bar.Choose(ID_FirstMoverType);
            EXPECT_THAT(TakeCommands(), ElementsAre("BRUSH ADDMOVER CLASS=Mover"));

            const FUser Top(*GTopBar);
            for (const INT Id : {CMD_Undo, CMD_Redo, CMD_PlayMap})
                Top.Press(Id);
            EXPECT_THAT(TakeCommands(), ElementsAre("TRANSACTION UNDO", "TRANSACTION REDO", "HOOK PLAYMAP"));

            const FUser Bottom(*GBottomBar);
            const DWORD Flags = GEditor->SnapFlags;
            Bottom.Press(ID_SnapVertex);
            EXPECT_EQ(GEditor->SnapFlags, Flags ^ 2);
            Bottom.Press(ID_DragGrid);
            EXPECT_EQ(GEditor->SnapFlags, Flags ^ 3);
            const UBOOL WasOn = GEditor->RotGridSwitch;
            Bottom.Press(ID_RotGrid);
            EXPECT_EQ(GEditor->RotGridSwitch, !WasOn);
            Bottom.Pick(ID_GridSize, "32");
            EXPECT_EQ(GEditor->DragGrid, FVector(32, 32, 32));
        });
}

// The command line sends a command when the user presses Enter, or picks the command in the open list.
TEST_F(FEditorWindowsTest, TheCommandLineSendsWhatIsEntered)
{
    RunWithStandIn(
        []
        {
            const FUser Bar(*GBottomBar);
            const std::string Long(300, 'x');
            Bar.Press(ID_CommandLine);
            for (const char* Text : {"MAP GRID X=16\n", "DELETE\n", "map grid x=16\n"})
                FUser::TypeText(Text); // replaces the last command
            EXPECT_THAT(TakeCommands(), ElementsAre("MAP GRID X=16", "DELETE", "map grid x=16"));
            EXPECT_THAT(Bar.GetList(ID_CommandLine), ElementsAre("MAP GRID X=16", "DELETE"));

            Bar.Key("Up");
            Bar.Key("Down");
            Bar.Type(ID_CommandLine, "delete");
            Bar.Key("Delete"); // this key edits the text, and must not delete actors
            Bar.Press(ID_DragGrid);
            GEditorFrame->SetFocus();
            PumpMessages();
            EXPECT_THAT(TakeCommands(), ElementsAre());

            Bar.Pick(ID_CommandLine, "DELETE");
            Bar.Type(ID_CommandLine, (Long + "\n").c_str());
            EXPECT_THAT(TakeCommands(), ElementsAre("DELETE", Long.substr(0, 255)));
            for (INT i = 0; i < 16; i++)
                Bar.Type(ID_CommandLine, ("C" + std::to_string(i) + "\n").c_str());
            EXPECT_EQ(Bar.GetList(ID_CommandLine).size(), 16u);
            EXPECT_EQ(Bar.GetList(ID_CommandLine).front(), "C0");
        });
}

TEST_F(FEditorWindowsTest, ShowingTheLogScrollsToItsEnd)
{
    RunWithStandIn(
        []
        {
            const FUser Bar(*GBottomBar);
            Bar.Press(ID_ShowLog);
            for (INT i = 0; i < 100; i++)
                GLog->Logf(TEXT("%i"), i);
            PumpMessages();
            QScrollBar* ScrollBar =
                QApplication::activeWindow()->findChild<QPlainTextEdit*>()->verticalScrollBar();
            ScrollBar->setValue(0);
            Bar.Press(ID_ShowLog);
            EXPECT_GE(ScrollBar->value(), 50);
            EXPECT_EQ(ScrollBar->value(), ScrollBar->maximum());
        });
}

// The pictures of the user's own buttons are in his folder, and may be named with or without their extension.
TEST_F(FEditorWindowsTest, ButtonsShowTheirPictures)
{
    WriteFile("Documents/Veltharn Saga/KalvexEd.ini",
              "[UserDefinedGroup]\nNumButtons=2\nButton0=One,Red,DELETE\nButton1=Two, red.BMP, DELETE\n");
    WriteFile("Documents/Veltharn Saga/editorres/Red.bmp", "");
    QImage Red(26, 26, QImage::Format_RGB32);
    Red.fill(Qt::red);
    ASSERT_TRUE(Red.save((Scratch / "Documents/Veltharn Saga/editorres/Red.bmp").c_str()));
    Run(
        []
        {
            const auto GetPicture = [](INT Id) { return FUser(*GButtonBar).Find(Id)->grab().toImage(); };
            for (INT i = 0; i < 2; i++)
                EXPECT_EQ(GetPicture(ID_FirstUserButton + i).pixelColor(16, 16).rgb(), qRgb(255, 0, 0)) << i;

            const QImage Before = GetPicture(ID_CameraSpeed);
            FUser(*GBottomBar).Type(ID_CommandLine, "MODE SPEED=1\n");
            EXPECT_NE(GetPicture(ID_CameraSpeed), Before);
        });
}

// The settings file asks for 51 buttons of the user's own. The editor creates only 50, because the next
// number belongs to the first brush builder's button. The test also changes the settings of a brush builder.
// They must stay when another map is opened.
TEST_F(FEditorWindowsTest, BuildersAndTheUsersOwnButtonsWork)
{
    const std::string Ini =
        "[UserDefinedGroup]\nNumButtons=51\nButton0=Big grid,BrushClip,MAP GRID X=64,Y=2\n";
    WriteFile("Documents/Veltharn Saga/KalvexEd.ini", Ini);
    Run(
        []
        {
            const FUser Bar(*GButtonBar);
            Bar.Press(ID_FirstUserButton);
            EXPECT_EQ(GEditor->DragGrid.X, 64);
            EXPECT_NE(GEditor->DragGrid.Y, 2);

            // In a new level, the builder brush is already a box. The button "Box" must build the same box at
            // the same place.
            const auto GetCorners = []
            {
                FBox Box(0);
                const ABrush* Brush = GEditor->EditLevel->Brush();
                for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
                    for (INT i = 0; i < Poly.NumVertices; i++)
                        Box += Poly.Vertex[i] + Brush->Location;
                return std::pair(Box.Min, Box.Max);
            };
            const auto First = GetCorners();
            Bar.Press(FindButton("Box"));
            EXPECT_EQ(GetCorners(), First);

            const auto CountFaces = [] { return GEditor->EditLevel->Brush()->Brush->Polys->PolyArray.Num(); };
            const INT Id = FindButton("Stairs");
            const QWidget* Stairs = Bar.Find(Id);
            ASSERT_TRUE(Stairs);
            Bar.Press(Id);
            const INT Faces = CountFaces();
            EXPECT_NE(Faces, 6);
            EXPECT_FALSE(GIsScriptable);

            // The first dialog opens at the mouse, and each later one where the previous one was closed. If
            // this place is off the screen, the dialog is moved onto the screen.
            Bar.Press(Id, Qt::RightButton);
            QWidget* Dialog = QApplication::activeWindow();
            ASSERT_TRUE(Dialog && Dialog->windowTitle() == "StairsShape");
            EXPECT_EQ(Dialog->x(), Stairs->mapToGlobal(Stairs->rect().center()).x());
            for (const QPoint Point : {QPoint(30, 40), QPoint(5000, 5000)})
            {
                Dialog->move(Point);
                Bar.Press(Id, Qt::RightButton);
                Dialog = QApplication::activeWindow();
                ASSERT_TRUE(Dialog && Dialog->windowTitle() == "StairsShape");
                EXPECT_TRUE(Dialog->screen()->geometry().contains(Dialog->frameGeometry()));
                EXPECT_EQ(Dialog->pos() == Point, Point.x() == 30);
            }
            UClass* Class = FindObject<UClass>(ANY_OUTER, TEXT("StairsShape"));
            const UProperty* Steps = FindObject<UIntProperty>(Class, TEXT("Steps"));
            for (FObjectCursor It(Class); It; ++It)
                *reinterpret_cast<INT*>(reinterpret_cast<BYTE*>(*It) + Steps->Offset) = 3;
            GButtonBar->RecreateBuilders(); // simulates opening another map
            GButtonBar->ForgetBuilders();   // simulates compiling scripts
            GButtonBar->RecreateBuilders();
            UObject::CollectGarbage(RF_Native);
            Bar.Press(Id);
            EXPECT_EQ(CountFaces(), 3 * 5 + 1);
        });
}

// Every button can be reached, even on a small screen.
TEST_F(FEditorWindowsTest, GroupsOfButtonsFoldAndScroll)
{
    WriteFile("Documents/Veltharn Saga/KalvexEd.ini", "[Groups]\nClipping=1\n");
    RunWithStandIn(
        []
        {
            const auto FindHeader = [](const char* Group)
            {
                QWidget* Header = nullptr;
                for (QWidget* Each : QApplication::allWidgets())
                    if (Each->property("Id") == ID_CollapseGroup && Each->toolTip() == Group)
                        Header = Each;
                return Header;
            };
            const auto GetTop = [&](const char* Group) { return FindHeader(Group)->parentWidget()->y(); };
            const auto ToggleGroup = [&](const char* Group)
            { QTest::mouseClick(FindHeader(Group), Qt::LeftButton); };
            const auto TurnWheel = [&](INT Steps) // turns the mouse wheel over a button
            {
                QWheelEvent Wheel({5, 5}, {5, 5}, {}, {0, Steps * 120}, {}, {}, Qt::NoScrollPhase, false);
                // without this flag, Qt sends the event only to the button and not to the bar around it
                QSpontaneKeyEvent::setSpontaneous(&Wheel);
                qApp->notify(FUser(*GButtonBar).Find(ID_ModeCamera), &Wheel);
            };
            const auto IsCollapsed = [](const TCHAR* Group)
            {
                INT IsCollapsed = -1;
                GConfig->GetInt(TEXT("Groups"), Group, IsCollapsed, GetEditorIni());
                return IsCollapsed;
            };

            constexpr INT Header = 20, Modes = 148, Height = 300;
            GButtonBar->MoveWindow(0, 0, 84, Height);
            EXPECT_EQ(GetTop("Builders") - GetTop("Clipping"), Header);
            ToggleGroup("Clipping");
            EXPECT_EQ(GetTop("Builders") - GetTop("Clipping"), 84);
            EXPECT_EQ(IsCollapsed(TEXT("Clipping")), 0);

            TurnWheel(-1);
            EXPECT_EQ(GetTop("Modes"), -64);
            TurnWheel(-100);
            // The button bar is now scrolled to its end, so the last group of buttons, UserDefined, is at the
            // bottom. This group has no buttons yet and consists only of its header.
            EXPECT_EQ(GetTop("UserDefined"), Height - Header);
            for (const char* Group : {"Builders", "CSG", "Misc", "Clipping"})
                ToggleGroup(Group);
            EXPECT_EQ(GetTop("Modes"), 0); // the bar is tall enough for all groups of buttons
            EXPECT_EQ(GetTop("UserDefined"), Modes + 4 * Header);
            EXPECT_EQ(IsCollapsed(TEXT("CSG")), 1);
            TurnWheel(-1);
            EXPECT_EQ(GetTop("Modes"), 0);
        });
    // When the editor closes, it saves the state of every group of buttons. The group Modes was never
    // collapsed, but must be in the settings, too: "Modes=0" means that it isn't collapsed.
    EXPECT_THAT(ReadFile("Documents/Veltharn Saga/KalvexEd.ini"), testing::HasSubstr("Modes=0"));
}
