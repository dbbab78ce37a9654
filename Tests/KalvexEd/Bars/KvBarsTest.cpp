// Each button sends its command, shows the engine's state, and doesn't take the keyboard focus.

#include <QApplication>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <gmock/gmock.h>
#include "Bars/KvBars.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvCommandIds.h"

using testing::ElementsAre;

// Finds a button by its tool tip, as the numbers of builders' buttons vary.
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
        {19026, "MODE CINEROLL"},
        {19019, "BRUSHCLIP"},
        {19020, "BRUSHCLIP SPLIT"},
        {19021, "BRUSHCLIP FLIP"},
        {19022, "BRUSHCLIP DELETE"},
        {19008, "BRUSH ADD"},
        {19009, "BRUSH SUBTRACT"},
        {19010, "BRUSH FROM INTERSECTION"},
        {19011, "BRUSH FROM DEINTERSECTION"},
        {19013, "BRUSH ADDMOVER"},
        {19015, "ACTOR HIDE UNSELECTED"},
        {19016, "ACTOR HIDE SELECTED"},
        {19017, "ACTOR UNHIDE ALL"},
        {19018, "ACTOR SELECT INVERT"},
        {19025, "MODE SPEED=4"},
    };
    static constexpr INT Modes[][2] = {{19003, 24}, {19001, 18}, {19002, 5}, {19006, 11},
                                       {19007, 13}, {19004, 23}, {19000, 1}};
    RunWithStandIn(
        []
        {
            const FUser Bar(*GButtonBar);
            GEditor->CameraSpeed = 1;
            for (const FButton& Button : Buttons)
            {
                Bar.Press(Button.Id);
                EXPECT_THAT(TakeNotes(), ElementsAre(Button.Command)) << Button.Id;
            }
            for (const auto& [Id, Mode] : Modes)
            {
                Bar.Press(Id);
                EXPECT_EQ(GEditor->EditMode, Mode) << Id;
                for (const auto& Other : Modes)
                    EXPECT_EQ(qobject_cast<QAbstractButton*>(Bar.Find(Other[0]))->isChecked(), Other[0] == Id)
                        << Id << " " << Other[0];
                TakeNotes();
            }
            Bar.Press(19013, Qt::RightButton);
            Bar.Choose(19200);
            EXPECT_THAT(TakeNotes(), ElementsAre("BRUSH ADDMOVER CLASS=Mover"));

            const FUser Top(*GTopBar);
            for (const INT Id : {CMD_Undo, CMD_Redo, CMD_PlayMap})
                Top.Press(Id);
            EXPECT_THAT(TakeNotes(), ElementsAre("TRANSACTION UNDO", "TRANSACTION REDO", "HOOK PLAYMAP"));

            const FUser Bottom(*GBottomBar);
            const DWORD Flags = GEditor->SnapFlags;
            Bottom.Press(19504);
            EXPECT_EQ(GEditor->SnapFlags, Flags ^ 2);
            Bottom.Press(19505);
            EXPECT_EQ(GEditor->SnapFlags, Flags ^ 3);
            const UBOOL bTurns = GEditor->RotGridSwitch;
            Bottom.Press(19507);
            EXPECT_EQ(GEditor->RotGridSwitch, !bTurns);
            Bottom.Pick(19506, "32");
            EXPECT_EQ(GEditor->DragGrid, FVector(32, 32, 32));
        });
}

// Commands are sent by Enter, or when they are picked in the open list.
TEST_F(FEditorWindowsTest, TheCommandLineSendsWhatIsEntered)
{
    RunWithStandIn(
        []
        {
            constexpr INT Line = 19501;
            const FUser Bar(*GBottomBar);
            const std::string Long(300, 'x');
            for (const char* Text : {"MAP GRID X=16\n", "DELETE\n", "map grid x=16\n"})
                Bar.Type(Line, Text);
            EXPECT_THAT(TakeNotes(), ElementsAre("MAP GRID X=16", "DELETE", "map grid x=16"));
            EXPECT_THAT(Bar.GetList(Line), ElementsAre("MAP GRID X=16", "DELETE"));

            Bar.Key("Up");
            Bar.Key("Down");
            Bar.Type(Line, "delete");
            Bar.Key("Delete"); // deletes a letter at most, and no actor
            Bar.Press(19505);
            GEditorFrame->SetFocus();
            PumpMessages();
            EXPECT_THAT(TakeNotes(), ElementsAre());

            Bar.Pick(Line, "DELETE");
            Bar.Type(Line, (Long + "\n").c_str());
            EXPECT_THAT(TakeNotes(), ElementsAre("DELETE", Long.substr(0, 255)));
            for (INT i = 0; i < 16; i++)
                Bar.Type(Line, ("C" + std::to_string(i) + "\n").c_str());
            EXPECT_EQ(Bar.GetList(Line).size(), 16u);
            EXPECT_EQ(Bar.GetList(Line).front(), "C0");
        });
}

TEST_F(FEditorWindowsTest, TheLogComesAtItsLatestLines)
{
    RunWithStandIn(
        []
        {
            const FUser Bar(*GBottomBar);
            Bar.Press(19502);
            for (INT i = 0; i < 100; i++)
                GLog->Logf(TEXT("%i"), i);
            PumpMessages();
            QScrollBar* Place =
                QApplication::activeWindow()->findChild<QPlainTextEdit*>()->verticalScrollBar();
            Place->setValue(0);
            Bar.Press(19502);
            EXPECT_GE(Place->value(), 50);
            EXPECT_EQ(Place->value(), Place->maximum());
        });
}

// The pictures of the user's own buttons are in his folder, and may be named with or without their extension.
TEST_F(FEditorWindowsTest, ButtonsShowTheirPictures)
{
    WriteFile("Documents/Veltharn Saga/KalvexEd.ini",
              "[UserDefinedGroup]\nNumButtons=2\nButton0=One,Red,DELETE\nButton1=Two,red.BMP,DELETE\n");
    WriteFile("Documents/Veltharn Saga/editorres/Red.bmp", "");
    QImage Red(26, 26, QImage::Format_RGB32);
    Red.fill(Qt::red);
    ASSERT_TRUE(Red.save((Scratch / "Documents/Veltharn Saga/editorres/Red.bmp").c_str()));
    Run(
        []
        {
            const auto GetPicture = [](INT Id) { return FUser(*GButtonBar).Find(Id)->grab().toImage(); };
            for (const INT Id : {19050, 19051})
                EXPECT_EQ(GetPicture(Id).pixelColor(16, 16).rgb(), qRgb(255, 0, 0)) << Id;

            constexpr INT Speed = 19025, Line = 19501;
            const QImage Before = GetPicture(Speed);
            FUser(*GBottomBar).Type(Line, "MODE SPEED=1\n");
            EXPECT_NE(GetPicture(Speed), Before);
        });
}

// Settings typed into a builder stay when a new map is made. The settings file asks for more user buttons
// than there can be.
TEST_F(FEditorWindowsTest, BuildersAndTheUsersOwnButtonsWork)
{
    const std::string Ini =
        "[UserDefinedGroup]\nNumButtons=51\nButton0=Big grid,BrushClip,MAP GRID X=64,Y=2\n";
    WriteFile("Documents/Veltharn Saga/KalvexEd.ini", Ini);
    Run(
        []
        {
            const FUser Bar(*GButtonBar);
            Bar.Press(19050);
            EXPECT_EQ(GEditor->DragGrid.X, 64);
            EXPECT_NE(GEditor->DragGrid.Y, 2);

            // The first box is where its button builds the next one.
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

            // The first dialog opens at the mouse, later ones where the last one was closed, but always on
            // the screen.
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
            GButtonBar->RecreateBuilders(); // as for another map
            GButtonBar->ForgetBuilders();   // as after compiling scripts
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
                    if (Each->property("Id") == 19023 && Each->toolTip() == Group)
                        Header = Each;
                return Header;
            };
            const auto GetTop = [&](const char* Group) { return FindHeader(Group)->parentWidget()->y(); };
            const auto Fold = [&](const char* Group)
            { QTest::mouseClick(FindHeader(Group), Qt::LeftButton); };
            const auto Turn = [&](INT Steps) // with the mouse over a button
            {
                QWheelEvent Wheel({5, 5}, {5, 5}, {}, {0, Steps * 120}, {}, {}, Qt::NoScrollPhase, false);
                QSpontaneKeyEvent::setSpontaneous(&Wheel); // otherwise only the button receives it
                qApp->notify(FUser(*GButtonBar).Find(19000), &Wheel);
            };
            const auto IsFolded = [](const TCHAR* Group)
            {
                INT bFolded = -1;
                GConfig->GetInt(TEXT("Groups"), Group, bFolded, GetEditorIni());
                return bFolded;
            };

            constexpr INT Header = 20, Modes = 148, Height = 300;
            GButtonBar->MoveWindow(0, 0, 84, Height);
            EXPECT_EQ(GetTop("Builders") - GetTop("Clipping"), Header);
            Fold("Clipping");
            EXPECT_EQ(GetTop("Builders") - GetTop("Clipping"), 84);
            EXPECT_EQ(IsFolded(TEXT("Clipping")), 0);

            Turn(-1);
            EXPECT_EQ(GetTop("Modes"), -64);
            Turn(-100);
            EXPECT_EQ(GetTop("UserDefined"), Height - Header); // the last group, which is empty
            for (const char* Group : {"Builders", "CSG", "Misc", "Clipping"})
                Fold(Group);
            EXPECT_EQ(GetTop("Modes"), 0); // now all groups fit
            EXPECT_EQ(GetTop("UserDefined"), Modes + 4 * Header);
            EXPECT_EQ(IsFolded(TEXT("CSG")), 1);
            Turn(-1);
            EXPECT_EQ(GetTop("Modes"), 0);
        });
    // Also groups that were never folded are saved.
    EXPECT_THAT(ReadFile("Documents/Veltharn Saga/KalvexEd.ini"), testing::HasSubstr("Modes=0"));
}
