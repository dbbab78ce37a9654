// Songs are played, and imported into packages of their own.

#include <gmock/gmock.h>
#include "Browsers/KvBrowser.h"
#include "Frame/KvBrowserCommands.h"
#include "KvEditorWindowsTest.h"
#include "KvInProcess.h"
#include "Main/KvCommandIds.h"

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

// Plays songs from the music browser, then takes a song through import, saving, export and
// reopening. Playing is checked by the recorded commands, so no sound is needed. The second test
// uses two processes: a child imports and saves, then the test's own process starts without the
// package and opens it from the recent files. The scratch folder carries the files from one to the
// other.
TEST_F(FEditorWindowsTest, SongsArePlayedByTheirNames)
{
    // The System folder becomes the default directory later, and the browser then finds the songs
    // in the Music folder beside it.
    std::filesystem::create_directories(Scratch / "System");
    // An empty file is enough, as the test checks the name in the list and in the command, not the
    // content.
    WriteFile("Music/Rain at night.ogg", "");
    RunWithStandIn(
        [this]
        {
            ShowBrowser(BROWSER_Music);
            const FUser User(*GBrowserMusic);
            User.DoubleClickRow(ID_Songs, "Wyldmoor");
            User.ClickRow(ID_Songs, "Cellar");
            User.PressTool(CMD_MusicPlay);
            // Stopping is sent as playing None, without quotes, unlike the names of songs.
            User.PressTool(CMD_MusicStop);
            EXPECT_THAT(TakeCommands(), ElementsAre("MUSIC PLAY NAME=\"Wyldmoor\"",
                                                    "MUSIC PLAY NAME=\"Cellar\"", "MUSIC PLAY NAME=None"));

            GFileManager->SetDefaultDirectory(*appFromHostPath((Scratch / "System").string()));
            // The list is built again because the default directory has changed since the browser
            // was opened.
            GBrowserMusic->RefreshAll();
            User.DoubleClickRow(ID_Songs, "Rain at night");
            EXPECT_THAT(TakeCommands(), ElementsAre("MUSIC PLAY NAME=\"Rain at night\""));
        });
}

TEST_F(FEditorWindowsTest, ASongIsImportedSavedAndOpenedAgain)
{
    const auto ChooseFile = [&](const char* Name, const char* Button) {
        // The inner function runs later, when the dialog appears, so it copies the two pointers
        // instead of referring to parameters that are gone by then.
        FUser::InNextDialog([=, this](const FUser& User)
                            { User.ChooseFile((Scratch / Name).c_str(), Button); });
    };
    RunInChildProcess(
        [&]
        {
            Run(
                [&]
                {
                    std::filesystem::copy_file(
                        appToHostPath(*(FString(appBaseDir()) + TEXT("..\\Music\\Cellar.ogg"))),
                        Scratch / "My song.ogg");
                    ShowBrowser(BROWSER_Music);
                    const FUser User(*GBrowserMusic);
                    // The answers queue up before the command and are used in this order: the file
                    // dialog, the import dialog with the refused name, the message, then the same
                    // import dialog again with the name Mine.
                    ChooseFile("My song.ogg", "Open");
                    FUser::InNextDialog(
                        [](const FUser& User)
                        {
                            // This name is refused, as another song has it. The dialog stays open.
                            FUser::TypeText("Cellar"); // replaces the proposed name
                            User.PressText("OK");
                        });
                    FUser::InNextDialog([](const FUser& User) { User.PressText("OK"); });
                    FUser::InNextDialog(
                        [](const FUser& User)
                        {
                            User.Type(ID_NameEdit, "Mine");
                            User.PressText("OK");
                        });
                    User.Choose(CMD_MusicImport); // the browser selects the song after the import
                    ChooseFile("Mine", "Save");
                    User.Choose(CMD_MusicSavePackage);
                    ChooseFile("Back", "Save");
                    User.Choose(CMD_MusicExport);
                    // Export adds the extension to the typed name, and the song must come out byte
                    // for byte as it went in.
                    EXPECT_EQ(ReadFile("Back.ogg"), ReadFile("My song.ogg"));
                });
        });
    Run(
        []
        {
            ShowBrowser(BROWSER_Music);
            const FUser User(*GBrowserMusic);
            // Shows that the song isn't there beforehand, so finding it below proves that the
            // recent file was opened.
            EXPECT_THAT(User.GetList(ID_Songs), Not(Contains("Mine")));
            User.Choose(CMD_FirstRecent);
            EXPECT_THAT(User.GetList(ID_Songs), Contains("Mine"));
        });
}
