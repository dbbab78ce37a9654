// Tests how the editor opens and saves the map's file: it never drops changes without asking, and a failure
// doesn't change the map's name.

#include <gmock/gmock.h>
#include "Frame/KvEditorFrame.h"
#include "Frame/KvMapFiles.h"
#include "Frame/KvRecentFiles.h"
#include "KvEditorWindowsTest.h"
#include "KvFilesFolder.h"
#include "KvGameCopy.h"
#include "Level/KvLevelFrame.h"
#include "Main/KvCommandIds.h"

using testing::Contains;
using testing::ElementsAre;

namespace
{
class FMapFilesTest : public FEditorWindowsTest
{
protected:
    static void Answer(const char* Button)
    {
        FUser::InNextDialog([=](const FUser& Question) { Question.PressText(Button); });
    }
    static void AnswerNote(std::string& Message) // closes the next message, and stores its text
    {
        FUser::InNextDialog(
            [&](const FUser& Note)
            {
                Message = Note.GetTexts();
                Note.PressText("OK");
            });
    }
    static void Change() { GEditor->Exec(TEXT("ACTOR ADD CLASS=Light")); }
    static void ChooseCommand(INT Command)
    {
        if (Command)
            FUser(*GEditorFrame).Choose(Command);
        else
            GEditorFrame->_CloseWindow();
        PumpMessages();
    }

    const std::string Map = Scratch / "Own.kvnr";
    FString MapName() const { return appFromHostPath(Map); }
};
} // namespace

TEST_F(FMapFilesTest, ClosingAMapAsksWhetherToSaveIt)
{
    Run(
        [&]
        {
            SetMapFilename(MapName());
            ASSERT_TRUE(SaveMap());
            constexpr INT Close = 0;
            for (const INT Command :
                 std::initializer_list<INT>{CMD_MapNew, CMD_MapOpen, CMD_FirstRecent, CMD_Exit, Close})
            {
                // The user answers "Yes" when asked whether to save the map, but saving fails: nothing
                // changes.
                SetMapFilename(appFromHostPath(Scratch / "missing/Own.kvnr"));
                Change();
                const ULevel* Level = GEditor->EditLevel;
                Answer("Yes");
                Answer("OK");
                ChooseCommand(Command);
                EXPECT_EQ(GEditor->EditLevel, Level) << Command;
                EXPECT_TRUE(GEditor->UndoTracker->IsChanged()) << Command;
                ASSERT_FALSE(GIsRequestingExit) << Command;
            }

            // The user answers "Yes" when asked whether to save the map, and saving succeeds.
            SetMapFilename(MapName());
            std::filesystem::remove(Map);
            Answer("Yes");
            ChooseCommand(CMD_MapNew);
            EXPECT_TRUE(std::filesystem::exists(Map));
            EXPECT_EQ(GLevelFrame->MapFilename, TEXT(""));

            // The editor asks whether to save the map. Escape must leave this question open, so that nobody
            // loses changes by accident. "No" drops the changes and opens the other map.
            Change();
            FUser::InNextDialog(
                [](const FUser& Question)
                {
                    Question.Key("Escape");
                    Question.PressText("No");
                });
            ChooseCommand(CMD_FirstRecent);
            EXPECT_EQ(GLevelFrame->MapFilename, MapName());

            ChooseCommand(CMD_Exit); // the editor doesn't ask whether to save, as nothing has changed
            EXPECT_TRUE(GIsRequestingExit);
        });
}

// The desktop session ends while the editor asks whether to save the map: the changes must not be lost.
TEST_F(FMapFilesTest, TheSystemEndsDuringAQuestion)
{
    Run(
        [&]
        {
            Change();
            FUser::InNextDialog([](const FUser&) { GIsRequestingExit = 1; });
            ChooseCommand(0);
        });
    EXPECT_FALSE(std::filesystem::is_empty(Scratch / "Documents/Veltharn Saga/Autosave"));
}

TEST_F(FMapFilesTest, AFileThatIsNoMapChangesNothing)
{
    const std::string Bad = Scratch / "Bad.kvnr";
    std::ofstream(Bad) << "a letter to my aunt";
    Run(
        [&]
        {
            SetMapFilename(MapName());
            ASSERT_TRUE(SaveMap());
            FUser::InNextDialog([](const FUser& User) { User.ChooseFile("Bad.kvnr", "Open"); });
            Answer("OK");
            ChooseCommand(CMD_MapOpen);
            std::filesystem::remove(Map);
            ChooseCommand(CMD_MapSave);
            EXPECT_TRUE(std::filesystem::exists(Map));
            EXPECT_EQ(std::filesystem::file_size(Bad), 19u);
            EXPECT_EQ(GRecentMaps->EntryCount, 1);
            EXPECT_EQ(GRecentMaps->Entries[0], MapName());
        });
}

// A map can also be opened by a command that was typed or sent by a button. "Save" must then write this map
// to its own file.
TEST_F(FMapFilesTest, OpeningAMapByCommandSetsItsFileName)
{
    Run(
        [&]
        {
            const FString Text = appFromHostPath(Scratch / "Map.t3d");
            const auto Send = [](const TCHAR* Command, const FString& File)
            {
                GEditor->Exec(*(FString(Command) + TEXT(" FILE=") + File));
                EXPECT_EQ(GEditor->LastError, TEXT(""));
                return GLevelFrame->MapFilename;
            };
            EXPECT_EQ(Send(TEXT("MAP SAVE"), MapName()), MapName());
            Change();
            EXPECT_EQ(Send(TEXT("MAP EXPORT"), Text), MapName());
            EXPECT_EQ(Send(TEXT("MAP IMPORTADD"), Text), MapName());
            EXPECT_EQ(Send(TEXT("MAP IMPORT"), Text), TEXT(""));
            EXPECT_EQ(Send(TEXT("MAP LOAD"), MapName()), MapName());
            EXPECT_EQ(Send(TEXT("MAP NEW"), TEXT("")), TEXT(""));
        });
}

// After the user has opened an autosave, "Save" must propose neither its name nor the autosave folder, whose
// files get deleted.
TEST_F(FMapFilesTest, ARecoveredMapIsntSavedInTheAutosaveFolder)
{
    Run(
        [&]
        {
            Change();
            GEditor->Exec(TEXT("MAYBEAUTOSAVE"));
            const FString Folder = FString(appUserDir()) + TEXT("Autosave"), MapFolder = GLastDirs[DIR_Maps];
            const TArray<FString> Copies = GFileManager->FindFiles(*(Folder * TEXT("*.kvnr")), 1, 0);
            ASSERT_EQ(Copies.Num(), 1);
            const std::string Copy = appToHostPath(*(Folder * Copies(0)));
            Answer("No");
            FUser::InNextDialog([=](const FUser& User) { User.ChooseFile(Copy.c_str(), "Open"); });
            ChooseCommand(CMD_MapOpen);
            EXPECT_TRUE(GEditor->UndoTracker->IsChanged());
            EXPECT_EQ(GLevelFrame->MapFilename, TEXT(""));
            EXPECT_EQ(GLastDirs[DIR_Maps], MapFolder);
            GEditor->Exec(*FString::Printf(TEXT("MAP SAVE FILE=\"%s\""), *(Folder * TEXT("Own.kvnr"))));
            EXPECT_NE(GEditor->LastError, TEXT(""));
        });
}

// At the console, "open Tower.v2" would look for a server, and "open Tower #2" for the map "Tower".
TEST_F(FMapFilesTest, MapsHaveNamesThatTheGameCanOpen)
{
    Run(
        [&]
        {
            for (const char* Name : {"Tower.v2", "Tower #2", "Tower?"})
            {
                FUser::InNextDialog([=](const FUser& User) { User.ChooseFile(Name, "Save"); });
                FUser::InNextDialog([](const FUser& Message) { Message.PressText("OK"); });
                ChooseCommand(CMD_MapSaveAs);
                EXPECT_EQ(GLevelFrame->MapFilename, TEXT(""));
            }
        });
}

// The settings must store a map's full file name: for an editor that is started in another folder, a relative
// name would mean another map.
TEST_F(FMapFilesTest, RecentMapsHaveFullNamesAndNoDuplicates)
{
    Run(
        [&]
        {
            const TCHAR* const Old[] = {TEXT("..\\maps\\Cellar.kvnr"), TEXT("..\\Maps\\Cellar.kvnr"),
                                        TEXT("VGame.kv")};
            for (INT i = 0; const TCHAR* Entry : Old)
                GConfig->SetString(TEXT("MRU"), *FString::Printf(TEXT("MRUItem%i"), i++), Entry,
                                   GetEditorIni());
            GRecentMaps->ReadINI();
            const FString Cellar = appFromHostPath(
                std::filesystem::canonical(appToHostPath(TEXT("..\\Maps\\Cellar.kvnr"))).string());
            ASSERT_EQ(GRecentMaps->EntryCount, 2);
            EXPECT_EQ(GRecentMaps->Entries[0], Cellar);
            EXPECT_EQ(GRecentMaps->Entries[1],
                      // This entry in the list of recent files is a package's name without a folder. It isn't
                      // replaced by a full path, because the engine searches several folders for the package.
                      TEXT("VGame.kv"));

            GLastDirs[DIR_Maps] = TEXT("..\\maps"); // file dialogs open in this folder at first
            FUser::InNextDialog([](const FUser& User) { User.ChooseFile("Cellar", "Open"); });
            ChooseCommand(CMD_MapOpen);
            EXPECT_EQ(GLevelFrame->MapFilename, Cellar);
            EXPECT_EQ(GRecentMaps->EntryCount, 2);
        });
}

// After a crash, the user finds the maps again in the menu: first the newest copy of unsaved work, and below
// the copies the map that was saved last.
TEST_F(FMapFilesTest, RecentMapsSurviveACrash)
{
    Run(
        [&]
        {
            SetMapFilename(MapName());
            ASSERT_TRUE(SaveMap());
            const std::filesystem::path Copies = Scratch / "Documents/Veltharn Saga/Autosave";
            std::filesystem::create_directories(Copies);
            const std::string Process = "-" + std::to_string(getpid()) + ".kvnr";
            std::ofstream(Copies / ("New" + Process)) << "a map";
            std::ofstream(Copies / ("Old" + Process)) << "a map";
            std::filesystem::last_write_time(Copies / ("Old" + Process),
                                             std::filesystem::file_time_type::clock::now() -
                                                 std::chrono::hours(1));
            std::ifstream File(appToHostPath(GetEditorIni()));
            const std::string Settings{std::istreambuf_iterator<char>(File), {}};
            EXPECT_THAT(Settings, testing::HasSubstr("Own.kvnr"));
            std::string Message;
            AnswerNote(Message);
            ReportAbandonedCopies();
            const time_t Now = time(nullptr);
            EXPECT_THAT(Message, testing::HasSubstr(std::to_string(localtime(&Now)->tm_year + 1900) + "-"));
            ASSERT_EQ(GRecentMaps->EntryCount, 3);
            EXPECT_THAT(appToUtf8(*GRecentMaps->Entries[0]), testing::HasSubstr("New"));
            EXPECT_THAT(appToUtf8(*GRecentMaps->Entries[1]), testing::HasSubstr("Old"));
            EXPECT_EQ(GRecentMaps->Entries[2], MapName());

            // Copies that are gone leave the list, also in the settings.
            std::filesystem::remove(Copies / ("Old" + Process));
            ASSERT_TRUE(SaveMap());
            GRecentMaps->ReadINI();
            ASSERT_EQ(GRecentMaps->EntryCount, 2);
            EXPECT_EQ(GRecentMaps->Entries[1], MapName());
        });
}

// Whoever accepts the proposed package for a new texture changes one of the game's.
TEST_F(FMapFilesTest, SavingAPackageOfTheGameTellsThatNewVersionsReplaceIt)
{
    Run(
        [&]
        {
            UseGameCopy(Scratch);
            for (const TCHAR* Package : {TEXT("Mine"), TEXT("VTextures")})
                GEditor->Exec(*FString::Printf(
                    TEXT("TEXTURE NEW NAME=Moss CLASS=Texture USIZE=8 VSIZE=8 PACKAGE=%s"), Package));
            GEditor->Exec(TEXT("OBJ SAVEPACKAGE PACKAGE=Mine"));
            std::string Message;
            AnswerNote(Message);
            GEditor->Exec(TEXT("OBJ SAVEPACKAGE PACKAGE=VTextures"));
            EXPECT_THAT(Message, testing::HasSubstr("VTextures belongs to the game"));
            GEditor->Exec(TEXT("OBJ SAVEPACKAGE PACKAGE=VTextures")); // the message appears only once
        });
}

// Whoever only presses Enter while he saves a map doesn't change the lights of all other maps.
TEST_F(FMapFilesTest, DefaultsOfTheGameAreSavedOnlyIfTheUserSaysYes)
{
    Run(
        [&]
        {
            UseGameCopy(Scratch);
            SetMapFilename(MapName());
            Change();
            for (const char* Key : {"Return", "Y"})
            {
                GEditor->EditLevel->Actors.Last()->LightBrightness++;
                GEditor->Exec(TEXT("ACTOR SETASDEFAULT"));
                ASSERT_EQ(GEditor->GetUnsavedPackages().Num(), 1);
                std::string Question, Note;
                FUser::InNextDialog(
                    [&](const FUser& Dialog)
                    {
                        Question = Dialog.GetTexts();
                        FUser::Key(Key);
                    });
                if (*Key == 'Y')
                    AnswerNote(Note);
                EXPECT_TRUE(SaveMap());
                EXPECT_THAT(Question,
                            testing::HasSubstr("Engine belongs to the game: saving it changes other maps"));
                EXPECT_TRUE(SaveMap()); // asks only once for each change
            }
            EXPECT_EQ(GEditor->GetUnsavedPackages().Num(), 0);

            // But the game needs changed scripts to play the map, and Enter saves them.
            GEditor->Exec(TEXT("ACTOR ADD CLASS=Crate"));
            GEditor->Set(TEXT("SCRIPT"), TEXT("Crate"), TEXT("class Crate expands Decoration;"));
            EXPECT_EQ(GEditor->GetUnsavedPackages().Num(), 1);
            std::string Note;
            FUser::InNextDialog([](const FUser&) { FUser::Key("Return"); });
            AnswerNote(Note);
            EXPECT_TRUE(SaveMap());
            EXPECT_EQ(GEditor->GetUnsavedPackages().Num(), 0);
        });
}

// When the editor closes, Enter saves the user's own packages, but not changed defaults of the game.
TEST_F(FMapFilesTest, ClosingAsksAboutDefaultsOfTheGameSeparately)
{
    Run(
        [&]
        {
            UseGameCopy(Scratch);
            Change();
            GEditor->EditLevel->Actors.Last()->LightBrightness = 100;
            GEditor->Exec(TEXT("ACTOR SETASDEFAULT"));
            GEditor->Exec(TEXT("TEXTURE NEW NAME=Moss CLASS=Texture USIZE=8 VSIZE=8 PACKAGE=Mine"));
            Answer("No"); // to saving the map
            for (INT i = 0; i < 2; i++)
                FUser::InNextDialog([](const FUser&) { FUser::Key("Return"); });
            ChooseCommand(CMD_Exit);
            const TArray<UPackage*> Unsaved = GEditor->GetUnsavedPackages();
            ASSERT_EQ(Unsaved.Num(), 1);
            EXPECT_EQ(FString(Unsaved(0)->GetName()), TEXT("Engine"));
            EXPECT_TRUE(GIsRequestingExit);
        });
}

TEST_F(FMapFilesTest, ImportDialogsSetTheOptionsOfTheCommand)
{
    std::ofstream(Scratch / "Part.t3d") << "text";
    RunWithStandIn(
        [&]
        {
            GLastDirs[DIR_Brushes] = GLastDirs[DIR_Maps];
            const std::string File = "FILE=\"" + appToUtf8(*(GLastDirs[DIR_Maps] * TEXT("Part.t3d"))) + "\"";
            const auto Import = [](INT Command, std::initializer_list<INT> Boxes, INT Button = ID_Ok)
            {
                FUser::InNextDialog([](const FUser& User) { User.ChooseFile("Part.t3d", "Open"); });
                FUser::InNextDialog(
                    [=](const FUser& Dialog)
                    {
                        for (const INT Box : Boxes)
                            Dialog.Press(Box);
                        Dialog.Press(Button);
                    });
                FUser(*GEditorFrame).Choose(Command);
                return TakeCommands();
            };
            EXPECT_THAT(Import(CMD_MapImport, {ID_ImportIntoMap}), Contains("MAP IMPORTADD " + File));
            EXPECT_THAT(Import(CMD_MapImport, {}), Contains("MAP IMPORT " + File));
            EXPECT_THAT(Import(CMD_BrushImport, {}),
                        ElementsAre("BRUSH IMPORT " + File + " MERGE=off FLAGS=8"));
            EXPECT_THAT(Import(CMD_BrushImport, {ID_ImportMergeFaces, ID_ImportNonsolid}),
                        ElementsAre("BRUSH IMPORT " + File + " MERGE=on FLAGS=0"));
            for (const INT Command : {CMD_MapImport, CMD_BrushImport})
                EXPECT_THAT(Import(Command, {}, ID_Cancel), ElementsAre());
        });
}
