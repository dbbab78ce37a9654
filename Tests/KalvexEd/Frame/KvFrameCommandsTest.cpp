// Each command number that a menu or a key sends has exactly one action.

#include <gmock/gmock.h>
#include <map>
#include "Frame/KvFrameCommands.h"
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvSheets.h"
#include "Script/KvCodeFrame.h"
#include "Main/KvCommandIds.h"

namespace
{
std::map<INT, INT> CountRows()
{
    std::map<INT, INT> Rows;
    for (const FFrameTables* Tables = FFrameTables::First; Tables; Tables = Tables->Next)
    {
        for (const FTextCommand& Row : Tables->Texts)
            Rows[Row.Id]++;
        for (const FFrameAction& Row : Tables->Actions)
            for (INT i = 0; i < Row.Count; i++)
                Rows[Row.Id + i]++;
    }
    return Rows;
}

// Returns the commands of the main window's menus and keys.
std::set<INT> FindCommands()
{
    // The menus of the editor's main window have numbers up to this one. The menus of all other windows, such
    // as the browsers, have higher numbers.
    constexpr INT LastMenu = 108;
    std::set<INT> Commands;
    for (const FWindowTables* Tables = FirstProgramTables; Tables; Tables = Tables->Next)
    {
        for (const FMenuTemplate& Menu : Tables->Menus)
            for (const FMenuRow& Row : Menu.Rows)
                if (Menu.Id <= LastMenu && Row.Id > 0 && Row.IsEnabled)
                    Commands.insert(Row.Id);
        for (const FAccelerator& Accelerator : Tables->Accelerators)
            Commands.insert(Accelerator.Command);
    }
    return Commands;
}
} // namespace

TEST(FFrameCommandsTest, MenusAndKeysLeadToOneActionEach)
{
    const std::set<INT> Idle = {CMD_KeyCtrlF, CMD_KeyCtrlH, CMD_KeyF9, CMD_AlignReset, CMD_KeyF7};
    // Ranges of the numbers by which the engine reports events to the main window
    static constexpr INT Reports[][2] = {{REPORT_Browse, REPORT_Play},
                                         {REPORT_Mode, REPORT_Mode},
                                         {REPORT_Viewport, REPORT_Viewport},
                                         {REPORT_Settings, REPORT_Settings},
                                         {CMD_DockBrowser, REPORT_CutScene}};
    std::map<INT, INT> Rows = CountRows();
    for (const INT Command : FindCommands())
        EXPECT_EQ(Rows[Command], Idle.count(Command) ? 0 : 1) << Command;
    for (const auto& [Command, Count] : Rows)
        EXPECT_LE(Count, 1) << Command;
    for (const auto& [First, Last] : Reports)
        for (INT Report = First; Report <= Last; Report++)
            EXPECT_EQ(Rows[Report], 1) << Report;
}

// Keys that change the level must not work while the user types a script, draws a shape or types into the log
// window: he wouldn't notice the change.
TEST_F(FEditorWindowsTest, TheLevelStaysAsItIsWhileScriptsAndShapesAreEdited)
{
    RunWithStandIn(
        []
        {
            const auto PressKeys = []
            {
                TakeCommands();
                for (const char* Key : {"Ctrl+S", "Ctrl+Z", "Ctrl+Z", "Ctrl+Y", "Ctrl+N", "Ctrl+A", "Ctrl+D",
                                        "Ctrl+W", "Ctrl+X", "Ctrl+V", "Ctrl+P"})
                    FUser::Key(Key);
                return TakeCommands();
            };
            const auto OnlyPlays = testing::ElementsAre("HOOK PLAYMAP");
            GCodeFrame->AddClass(FindObject<UClass>(ANY_OUTER, TEXT("PlayerPawn")), -1, -1);
            FUser::TypeText("// now");
            EXPECT_THAT(PressKeys(), OnlyPlays);
            GCodeFrame->FindReplaceDlg.Open();
            PumpMessages();
            EXPECT_THAT(PressKeys(), OnlyPlays);
            FUser(*GEditorFrame).Choose(CMD_ShowShapeEditor);
            PumpMessages();
            EXPECT_THAT(PressKeys(), OnlyPlays);
            FUser(*GEditorFrame).Choose(CMD_ShowLog);
            PumpMessages();
            EXPECT_THAT(PressKeys(), testing::IsEmpty());
        });
}

TEST_F(FEditorWindowsTest, BuildCommandsUseTheSheetsSettings)
{
    RunWithStandIn(
        []
        {
            FUser(*GEditorFrame).Choose(CMD_ShowBuildOptions);
            FUser(*GBuildSheet).Press(ID_BuildSelectedOnly);
            for (const INT Command : {CMD_BuildGeometry, CMD_BuildLighting, CMD_BuildPaths})
                FUser(*GEditorFrame).Choose(Command);
            EXPECT_THAT(TakeCommands(),
                        testing::ElementsAre("MAP REBUILD VISIBLEONLY=0",
                                             "LIGHT APPLY SELECTED=1 VISIBLEONLY=0", "PATHS DEFINE"));
        });
}

// A window that is already open may be hidden behind another one.
TEST_F(FEditorWindowsTest, CommandsBringOpenWindowsToTheFront)
{
    RunWithStandIn(
        []
        {
            for (const INT Command : {CMD_ShowBuildOptions, CMD_ShowSurfaceProperties, CMD_SearchActors,
                                      CMD_BrushAddSpecial, CMD_ShowLevelProperties, CMD_ShowPreferences})
            {
                FUser(*GEditorFrame).Choose(Command);
                const QWidget* Window = QApplication::activeWindow();
                FUser(*GEditorFrame).Choose(CMD_ShowMeshBrowser);
                ASSERT_NE(QApplication::activeWindow(), Window);
                FUser(*GEditorFrame).Choose(Command);
                EXPECT_EQ(QApplication::activeWindow(), Window) << Command;
            }
        });
}
