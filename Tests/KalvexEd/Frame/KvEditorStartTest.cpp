// The editor opens all its windows at the start, and remembers the last maps.

#include <gmock/gmock.h>
#include "Browsers/KvBrowserMaster.h"
#include "Frame/KvEditorFrame.h"
#include "Frame/KvMapFiles.h"
#include "KvEditorWindowsTest.h"
#include "KvInProcess.h"
#include "Level/KvLevelFrame.h"
#include "Main/KvCommandIds.h"

using testing::ElementsAre;
using testing::HasSubstr;

// Starts the editor in different ways and checks what the user finds: menus and keys that send
// commands, the log window, the map named on the command line, an error message and the list of
// recent maps. A dialog holds up the code that opens it, so a test hands its answer to
// FUser::InNextDialog beforehand. Where a test is about a later start, the earlier one runs in a
// child process, so that the two share files but no memory.
TEST_F(FEditorWindowsTest, MenusAndKeysSendCommands)
{
    RunWithStandIn(
        []
        {
            const FUser User(*GEditorFrame);
            User.Choose(CMD_Undo);
            GEditorFrame->SetFocus();
            User.Key("Ctrl+S");
            // ElementsAre allows no further commands, so each input must send exactly one. Ctrl+S
            // subtracts the brush here instead of saving the map.
            EXPECT_THAT(TakeCommands(), ElementsAre("TRANSACTION UNDO", "BRUSH SUBTRACT"));
            for (const QWidget* Each : QApplication::allWidgets())
                if (const QMenu* Menu = qobject_cast<const QMenu*>(Each))
                {
                    EXPECT_EQ(Menu->menuAction()->isEnabled(), Menu->title() != "&Level Plug-ins")
                        << Menu->title().toStdString();
                }
        });
}

TEST_F(FEditorWindowsTest, TheLogStaysBeforeTheMainWindow)
{
    Run(
        []
        {
            EXPECT_TRUE(GLogWindow->IsVisible());
            const QWidget* Log = FUser(*GLogWindow).GetWindow();
            ASSERT_TRUE(Log->parentWidget());
            // Qt keeps a window with a parent in front of that parent's window. The parent may be
            // a widget inside the main window, so window() climbs to the top level before the
            // comparison.
            EXPECT_EQ(Log->parentWidget()->window(), FUser(*GEditorFrame).GetWindow());
        },
        TEXT("test -log"));
}

TEST_F(FEditorWindowsTest, TheCommandLineNamesAMapAmongSwitches)
{
    // The quoted value contains a space, so a parser that ignored the quotes would take b.txt for
    // the map's name. The map gets its extension although the command line leaves it out.
    Run([] { EXPECT_THAT(appToUtf8(*GEditor->MapFile), HasSubstr("Wyldmoor.kvnr")); },
        TEXT("test -log EXEC=\"a b.txt\" Wyldmoor -server"));
}

TEST_F(FEditorWindowsTest, AWrongEngineClassIsReported)
{
    std::string Message;
    const auto Main = [&]
    {
        HasScreen(); // starts Qt, which FUser needs
        FUser::InNextDialog(
            [&](const FUser& User)
            {
                Message = User.GetTexts();
                User.PressText("OK");
            });
        GConfig->SetString(TEXT("Engine.Engine"), TEXT("EditorEngine"), TEXT("Engine.GameEngine"));
        // RunEditor must stop at the failed cast and not reach this callback, which would record a
        // failure.
        return RunEditor([] { ADD_FAILURE() << "The editor has started"; });
    };
    RunProgram({.CommandLine = TEXT("test -server"), .Package = EditorSettingsPackage, .Main = Main});
    EXPECT_THAT(Message, HasSubstr("Cast of GameEngine"));
}

TEST_F(FEditorWindowsTest, ANewcomerSeesFourViewsAndComesBackToHisMap)
{
    const char* Name = "First & only.kvnr";
    const std::string Map = Scratch / Name;
    RunInChildProcess(
        [&]
        {
            Run(
                [&]
                {
                    EXPECT_EQ(GLevelFrame->Frames.size(), 4u);
                    EXPECT_EQ(GEditor->CurrentTexture, FindObject<UTexture>(ANY_OUTER, TEXT("Stone")));
                    EXPECT_TRUE(GEditor->CurrentTexture);
                    for (const WBrowser* Browser : GBrowsers)
                        EXPECT_FALSE(Browser && Browser->IsShown);
                    EXPECT_FALSE(GBrowserMaster->IsShown || GLogWindow->IsShown);
                    EXPECT_EQ(GEditorFrame->GetText(), TEXT("Kalvex Editor"));

                    FUser::InNextDialog([=](const FUser& User) { User.ChooseFile(Name, "Save"); });
                    FUser(*GEditorFrame).Choose(CMD_MapSave);
                    EXPECT_THAT(appToUtf8(*GEditorFrame->GetText()), HasSubstr(Map));
                });
        });
    Run(
        [&]
        {
            // Qt takes a single ampersand in a menu text as the mark of a shortcut key. The one in
            // the file name is therefore doubled, while "&1" makes 1 the key of this row.
            EXPECT_EQ(appToUtf8(*GFrameMenu->GetText(CMD_FirstRecent)),
                      "&1 " + Scratch.string() + "/First && only.kvnr");
            FUser(*GEditorFrame).Choose(CMD_FirstRecent);
            // The row shows two ampersands where the file name has one, so the doubled form must
            // not end up in the name of the opened map.
            EXPECT_EQ(GLevelFrame->MapFilename, appFromHostPath(Map));
        });
}

TEST_F(FEditorWindowsTest, TheStartAfterACrashLeadsToTheUnsavedWork)
{
    RunInChildProcess(
        [&]
        {
            Run(
                []
                {
                    GEditor->Exec(TEXT("BRUSH SUBTRACT"));
                    GEditor->Exec(TEXT("MAYBEAUTOSAVE"));
                    // ends the process without any clean-up, like a power cut
                    _exit(testing::Test::HasFailure());
                });
        });
    // Prepare runs after Qt has started but before the editor does. The message about unsaved work
    // appears during the start, before Work is called, so its answer has to be ready by then.
    const auto Start = [](const std::function<void()>& Prepare, const std::function<void()>& Work)
    {
        const auto Main = [&]
        {
            HasScreen(); // starts Qt, which FUser needs
            Prepare();
            return RunEditor(Work);
        };
        RunProgram({.CommandLine = TEXT("test -server"), .Package = EditorSettingsPackage, .Main = Main});
    };
    RunInChildProcess(
        [&]
        {
            std::string Message;
            const auto Read = [&](const FUser& User)
            {
                Message = User.GetTexts();
                User.PressText("OK");
            };
            Start([&] { FUser::InNextDialog(Read); },
                  []
                  {
                      FUser(*GEditorFrame).Choose(CMD_FirstRecent);
                      // The room has six surfaces: its walls, floor and ceiling.
                      EXPECT_EQ(GEditor->EditLevel->Model->Surfs.Num(), 6);
                      // The opened copy must count as changed, although nothing has been edited
                      // since it was opened.
                      EXPECT_TRUE(GEditor->UndoTracker->IsChanged());
                      GEditor->Exec(TEXT("MAP NEW")); // discards the changes, so that no autosave is left
                  });
            EXPECT_THAT(Message, HasSubstr(Scratch.string()));
        });
    Start([] {}, [] {}); // this start must show no message box: nobody would close it
}
