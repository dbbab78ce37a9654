// Sounds are imported into groups, and sounds of the same name in different groups aren't confused.

#include <fstream>
#include <gmock/gmock.h>
#include "Browsers/KvBrowser.h"
#include "Frame/KvBrowserCommands.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvCommandIds.h"

using testing::UnorderedElementsAre;

// Imports a file in the sound browser. Answer is called for the import dialog.
template<class T>
static void ImportSound(const char* File, T Answer)
{
    // Both answers must be registered before the command is chosen: the file dialog comes first,
    // then the import dialog. The file is given without folder or extension, so callers first
    // point the folder for sounds to the scratch folder.
    FUser::InNextDialog([=](const FUser& User) { User.ChooseFile(File, "Open"); });
    FUser::InNextDialog(Answer);
    FUser(*GBrowserSound).Choose(CMD_SoundImport);
}

// Imports one file three times, into two groups and without a group, so that three sounds differ
// by their group alone. Then it deletes one and checks that the others remain.
TEST_F(FEditorWindowsTest, OneOfTwoSoundsWithTheSameNameIsDeleted)
{
    Run(
        [&]
        {
            GLastDirs[DIR_Wav] = appFromHostPath(Scratch);
            // Exports a sound of the game to get a real sound file. The space in the file's name
            // matters for the object names below.
            GEditor->Exec(
                *FString::Printf(TEXT("OBJ EXPORT TYPE=SOUND PACKAGE=VSounds NAME=Gate FILE=\"%s\""),
                                 *appFromHostPath(Scratch / "My gate.wav")),
                *GLog);
            ShowBrowser(BROWSER_Sound);
            const FUser User(*GBrowserSound);
            for (const char* Group : {"In", "Out"})
            {
                ImportSound("My gate",
                            [=](const FUser& User)
                            {
                                User.Type(ID_PackageEdit, "My sounds");
                                // The answer to the message must be registered before OK is
                                // pressed. The message is closed while that press is handled, and
                                // the import dialog stays open, so the same function can go on to
                                // type a valid package.
                                FUser::InNextDialog(
                                    [](const FUser& Message)
                                    {
                                        EXPECT_THAT(Message.GetTexts(), testing::HasSubstr("My sounds"));
                                        Message.PressText("OK");
                                    });
                                User.PressText("OK");
                                User.Type(ID_PackageEdit, "Mine");
                                User.Type(ID_GroupEdit, Group);
                                User.PressText("OK");
                            });
                // The space in the file name becomes an underscore in the object name. For the
                // group In, the path is Mine.In.My_gate.
                EXPECT_EQ(GBrowserSound->GetCurrentPathName(),
                          FString::Printf(TEXT("Mine.%s.My_gate"), appToUtf16(Group).c_str()));
            }
            // A sound without a group is only listed while all groups are shown.
            ImportSound("My gate",
                        [](const FUser& User)
                        {
                            // The package is left as the dialog proposes it, but the group is
                            // emptied explicitly, so that a proposed group isn't used.
                            User.Type(ID_GroupEdit, "");
                            User.PressText("OK");
                        });
            EXPECT_THAT(User.GetList(ID_Sounds),
                        UnorderedElementsAre("In.My_gate", "Out.My_gate", "My_gate"));
            // Rows carry the group as a prefix, which is how the click tells this sound from
            // Out.My_gate and My_gate.
            User.ClickRow(ID_Sounds, "In.My_gate");
            User.Choose(CMD_SoundDelete);
            EXPECT_THAT(User.GetList(ID_Sounds), UnorderedElementsAre("Out.My_gate", "My_gate"));
            // The list could be right while the wrong object was deleted, so the objects are
            // looked up by their full paths, too.
            EXPECT_FALSE(FindObject<USound>(nullptr, TEXT("Mine.In.My_gate")));
            EXPECT_TRUE(FindObject<USound>(nullptr, TEXT("Mine.Out.My_gate")));
        });
}

// After a restart, the packages that the user has saved aren't open.
TEST_F(FEditorWindowsTest, ImportsIntoAClosedPackageTellToOpenIt)
{
    Run(
        [&]
        {
            GLastDirs[DIR_Wav] = appFromHostPath(Scratch);
            // The content is no sound, which doesn't matter because the import is refused on
            // account of the package.
            std::ofstream(Scratch / "Chime.wav") << "not read";
            ShowBrowser(BROWSER_Sound);
            ImportSound("Chime",
                        [](const FUser& User)
                        {
                            User.Type(ID_PackageEdit, "Samples");
                            FUser::InNextDialog(
                                [](const FUser& Message)
                                {
                                    EXPECT_THAT(Message.GetTexts(),
                                                testing::HasSubstr("Samples.kv isn't open"));
                                    Message.PressText("OK");
                                });
                            User.PressText("OK");
                            // The import dialog is still open after the message and has to be
                            // closed here.
                            User.PressText("Cancel");
                        });
        });
}

// The import dialog closes right after the message about its failures.
TEST_F(FEditorWindowsTest, BrowserHasTheFocusAfterAFailedImport)
{
    Run(
        [&]
        {
            GLastDirs[DIR_Wav] = appFromHostPath(Scratch);
            // The text is not a sound file, so the import fails after the dialog has accepted its
            // settings.
            std::ofstream(Scratch / "Broken.wav") << "no sound";
            ShowBrowser(BROWSER_Sound);
            ImportSound("Broken",
                        [](const FUser& User)
                        {
                            FUser::InNextDialog([](const FUser& Message) { Message.PressText("OK"); });
                            User.PressText("OK All");
                        });
            // Lets the windows handle pending events, such as the change of the active window,
            // before the focus is checked.
            Tick();
            // There may be no active window, so this is checked before the title is read from it.
            ASSERT_TRUE(QApplication::activeWindow());
            EXPECT_EQ(QApplication::activeWindow()->windowTitle(), "Sounds");
        });
}
