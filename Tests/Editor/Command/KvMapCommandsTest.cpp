// Opening, saving, importing and exporting maps, and the automatic copies of unsaved maps.

#include <csignal>
#include "KvEditorTest.h"
#include "KvGuestError.h"
#include "KvInProcess.h"
#include "KvMapText.h"
#include "KvSmallDisk.h"

// The tests drive a running editor with text commands and compare what comes out: the exported
// text or checksum of the level, files in the scratch folder, and copies in the Autosave folder
// below the user folder. A name with @ in a command means a file in the scratch folder, the same
// one that WriteFile and ReadFile reach by its bare name. Run takes commands that should work,
// ExpectFailure those that should fail, and it hands back their message. Warn collects messages
// and questions until Take empties it, and Warn.Answer decides the reply, so a test must call Take
// before the step whose messages it wants to see alone.
class FMapCommandsTest : public FEditorTest
{
protected:
    // Gives bare file names without their folder. A missing folder gives an empty list, just as an
    // empty folder does, because directory_iterator would throw on it. The order is up to the file
    // system, so comparing whole lists is reliable for a single file at most.
    std::vector<std::string> ListFolder(const char* Name) const
    {
        std::vector<std::string> Files;
        const std::filesystem::path Folder = std::filesystem::path(appToHostPath(appUserDir())) / Name;
        if (std::filesystem::exists(Folder))
            for (const auto& Entry : std::filesystem::directory_iterator(Folder))
                Files.push_back(Entry.path().filename().string());
        return Files;
    }
};

TEST_F(FMapCommandsTest, AMapComesBackFromItsFile)
{
    const FString Map = ExportMap(Editor->EditLevel);
    // The selection is made before saving so that the load below has something to lose.
    Run(TEXT("ACTOR SELECT ALL; POLY SELECT ALL; MAP SAVE FILE=@Map.kvnr"));
    EXPECT_GT(GetSelection(Editor->EditLevel).Actors.Num(), 0);
    Run(TEXT("MAP NEW"));
    EXPECT_FALSE(Editor->UndoTracker->IsChanged());
    EXPECT_EQ(Editor->CurrentClass, APlayerStart::StaticClass());
    // In every new map, the builder brush is a box.
    EXPECT_EQ(Editor->EditLevel->Brush()->Brush->Polys->PolyArray.Num(), 6);
    Run(TEXT("MAP LOAD FILE=@Map.kvnr"));
    EXPECT_EQ(ExportMap(Editor->EditLevel), Map);
    const FSelection Selection = GetSelection(Editor->EditLevel); // no selection: a map's file stores none
    EXPECT_EQ(Selection.Actors.Num() + Selection.Polys.Num(), 0);
    // Removes the light maps. A change of a brush does this, too, if computing them again would take long.
    // Saving the map must then compute them.
    RemoveLight(Editor->EditLevel);
    Run(TEXT("MAP SAVE FILE=@Map.kvnr; MAP NEW; MAP LOAD FILE=@Map.kvnr")); // MAP NEW closes the map's file
    EXPECT_GT(Editor->EditLevel->Model->LightMap.Num(), 0);
}

TEST_F(FMapCommandsTest, AFileWithoutALevelLeavesTheOldOne)
{
    // The subtraction comes after the save, so the level holds a change that no file has. A
    // command that wrongly replaced the level would lose it.
    Run(TEXT("MAP SAVE FILE=@Map.kvnr; BRUSH SUBTRACT"));
    WriteFile("Half.kvnr", ReadFile("Map.kvnr").substr(0, ReadFile("Map.kvnr").size() / 2));
    WriteFile("Letter.t3d", "Dear Sir or Madam,\n");
    // The pointer shows that the level wasn't exchanged for another, the checksum that it wasn't
    // altered in place.
    const ULevel* Level = Editor->EditLevel;
    const DWORD Before = GetLevelChecksum(Editor->EditLevel);
    for (const TCHAR* Command :
         {TEXT("MAP LOAD"), TEXT("MAP LOAD FILE=@Nowhere.kvnr"), TEXT("MAP LOAD FILE=@Half.kvnr"),
          TEXT("MAP LOAD FILE=Engine.kv"), TEXT("MAP IMPORT FILE=@Nowhere.t3d"),
          TEXT("MAP IMPORT FILE=@Letter.t3d"), TEXT("MAP IMPORTADD FILE=@Letter.t3d")})
    {
        ExpectFailure(Command);
        EXPECT_EQ(Editor->EditLevel, Level) << appToUtf8(Command);
        EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), Before) << appToUtf8(Command);
    }
    // Undoing the subtraction shows that the failed commands left the undo history usable, and
    // saving that the level can still be written.
    Run(TEXT("TRANSACTION UNDO; MAP SAVE FILE=@Map.kvnr"));
}

TEST_F(FMapCommandsTest, TheMessageNamesADamagedFile)
{
    Run(TEXT("MAP SAVE FILE=@Map.kvnr"));
    WriteFile("Half.kvnr", ReadFile("Map.kvnr").substr(0, ReadFile("Map.kvnr").size() / 2));
    WriteFile("Letter.txt", "Dear Sir or Madam,\n");
    // The pattern wants the file's name before the word, so a message that just says something is
    // damaged fails.
    for (const TCHAR* Command : {TEXT("MAP LOAD FILE=@Half.kvnr"), TEXT("MAP LOAD FILE=@Letter.txt"),
                                 TEXT("BRUSH LOAD FILE=@Letter.txt"), TEXT("OBJ LOAD FILE=@Half.kvnr")})
        EXPECT_THAT(appToUtf8(*ExpectFailure(Command)), testing::ContainsRegex("(Half|Letter).*damaged"));
}

TEST_F(FMapCommandsTest, AMapOpensWithoutTheShapeOfItsBuilder)
{
    Run(TEXT("MAP SAVE FILE=@Map.kvnr"));
    AActor* Builder = Editor->EditLevel->Brush();
    // Shape keeps the model while the builder lacks it, so that it can be put back once the file
    // is written.
    UModel* Shape = std::exchange(Builder->Brush, nullptr);
    const FString Damaged = appFromHostPath((Scratch / "Damaged.kvnr").string());
    EXPECT_TRUE(UObject::SavePackage(Editor->EditLevel->GetOuter(), Editor->EditLevel, 0, *Damaged));
    Builder->Brush = Shape;
    Run(TEXT("MAP NEW; MAP LOAD FILE=@Damaged.kvnr"));
    EXPECT_TRUE(Editor->EditLevel->Brush()->Brush);
}

TEST_F(FMapCommandsTest, AMapWithoutGeometryOrLevelInfoIsRefused)
{
    // Error is declared before Scope and so outlives it: GError doesn't point to a destroyed
    // object.
    FGuestError Error;
    const TScopedValue<FOutputDeviceError*> Scope(GError, &Error);
    const FString Damaged = appFromHostPath((Scratch / "Damaged.kvnr").string());
    // One part is missing in each round. With 0, Model is null and the first actor stays; with 1,
    // Model stays and the first actor is null.
    for (const UBOOL HasGeometry : {0, 1})
    {
        // Read anew in each round, because the failed load of the round before has put another
        // level in place.
        ULevel* Level = Editor->EditLevel;
        {
            // The inner block ends before the load, so the level in memory is whole again by then
            // and just the file lacks a part.
            const TScopedValue<UModel*> Geometry(Level->Model, HasGeometry ? Level->Model : nullptr);
            const TScopedValue<AActor*> Info(Level->Actors(0), HasGeometry ? nullptr : Level->Actors(0));
            EXPECT_TRUE(UObject::SavePackage(Level->GetOuter(), Level, 0, *Damaged));
        }
        ExpectFailure(TEXT("MAP LOAD FILE=@Damaged.kvnr"));
        EXPECT_TRUE(Editor->EditLevel->Model); // a new map replaces the damaged one
    }
}

// Such a file isn't damaged: the message must not say so.
TEST_F(FMapCommandsTest, TheUserCanRefuseAFileOfAnOlderVersion)
{
    Run(TEXT("MAP SAVE FILE=@Map.kvnr"));
    std::string File = ReadFile("Map.kvnr");
    // One below the minimum is the nearest version that must raise the question.
    File[4] = PACKAGE_MIN_VERSION - 1;
    // In old versions, the number and the offset of GUIDs take the place of the GUID.
    const INT Guids[] = {1, PACKAGE_GUID_OFFSET};
    // Stands for a list of one GUID whose offset points back to this very place, so a reader that
    // follows it stays inside the file.
    std::memcpy(&File[PACKAGE_GUID_OFFSET], Guids, sizeof(Guids));
    WriteFile("Old.kvnr", File);
    Warn.Answer = 0;
    // The whole message must equal the text for an aborted action, which rules out any mention of
    // damage.
    for (const TCHAR* Command : {TEXT("MAP LOAD FILE=@Old.kvnr"), TEXT("OBJ LOAD FILE=@Old.kvnr")})
        EXPECT_EQ(ExpectFailure(Command), LocalizeError("Aborted", TEXT("Core")));
    const auto IsQuestion = testing::HasSubstr("older version");
    // Exactly two questions, one for each command.
    EXPECT_THAT(Warn.Take(), testing::ElementsAre(IsQuestion, IsQuestion));
}

// A map can be opened although a package that it uses is missing. The user is told that saving the map would
// lose its references to this package.
TEST_F(FMapCommandsTest, AMapThatLacksAPackage)
{
    // This package exists in memory alone and isn't saved to a file, so the map will refer to
    // something that can't be loaded.
    UPackage* Gone = UObject::CreatePackage(nullptr, TEXT("Gone"));
    UTexture* Texture = new (Gone, TEXT("Moss"), RF_Public) UTexture;
    Texture->Init(8, 8);
    Texture->PostLoad();
    Editor->CurrentTexture = Texture;
    Run(TEXT("POLY SELECT ALL; POLY SETTEXTURE; MAP SAVE FILE=@Map.kvnr"));
    // The editor's own reference would otherwise keep the texture alive after MAP NEW.
    Editor->CurrentTexture = nullptr;
    Run(TEXT("MAP NEW"));
    // If the texture were still in memory, the load could find it there and the test would prove
    // nothing.
    ASSERT_FALSE(FindObject<UTexture>(ANY_OUTER, TEXT("Moss")));
    Warn.Take();
    Run(TEXT("MAP LOAD FILE=@Map.kvnr"));
    EXPECT_THAT(Warn.Take(),
                testing::Contains(testing::HasSubstr((Scratch / "Map.kvnr").string() + " uses is missing")));
    // The polygons must still be there although their texture is gone.
    EXPECT_EQ(Ask(TEXT("BSP"), TEXT("POLYS")), TEXT("10"));
}

// Packages of textures can have the name of a map that comes from another folder, or that of a new map. They stay
// apart from the map.
TEST_F(FMapCommandsTest, AMapOpensBesideAPackageOfItsName)
{
    const FString Map = ExportMap(Editor->EditLevel);
    // Afterwards Other is the open map and Castle is just a file, so a texture package named
    // Castle can be made before that map is opened again.
    Run(TEXT("MAP SAVE FILE=@Castle.kvnr; MAP LOAD FILE=@Castle.kvnr; MAP SAVE FILE=@Other.kvnr; MAP LOAD "
             "FILE=@Other.kvnr"));
    for (const TCHAR* Name : {TEXT("Castle"), TEXT("Untitled")})
        Run(*FString::Printf(TEXT("TEXTURE NEW NAME=Moss CLASS=Texture USIZE=8 VSIZE=8 PACKAGE=%s"), Name));
    Run(TEXT("MAP LOAD FILE=@Castle.kvnr"));
    EXPECT_EQ(ExportMap(Editor->EditLevel), Map);
    Run(TEXT("MAP NEW"));
    // Saving both packages shows that they outlived the loading of Castle and the new map.
    for (const TCHAR* Name : {TEXT("Castle"), TEXT("Untitled")})
        Run(*FString::Printf(TEXT("OBJ SAVEPACKAGE PACKAGE=%s FILE=@%s.kvtx"), Name, Name));
}

TEST_F(FMapCommandsTest, AFullDiskLeavesTheOldFile)
{
    const FSmallDisk Disk(Scratch / "Disk");
    if (!Disk.Mounted)
        GTEST_SKIP() << "no right to mount a small disk";
    // Must be written before the disk is filled, as there would be no room later.
    WriteFile("Disk/Map.kvnr", "old");
    Disk.Fill();
    Run(TEXT("BRUSH SUBTRACT"));
    // A command that emptied the old file before the new contents were complete would lose it
    // here.
    ExpectFailure(TEXT("MAP SAVE FILE=@Disk/Map.kvnr"));
    ExpectFailure(TEXT("MAP EXPORT FILE=@Disk/Map.kvnr"));
    EXPECT_EQ(ReadFile("Disk/Map.kvnr"), "old");
    // A failed save must not mark the changes as saved.
    EXPECT_TRUE(Editor->UndoTracker->IsChanged());
}

TEST_F(FMapCommandsTest, AMapThatAnotherEditorSavedIsReplacedOnlyIfTheUserAgrees)
{
    Run(TEXT("MAP SAVE FILE=@Map.kvnr"));
    // Changes the file behind the editor's back, after the editor has saved it.
    WriteFile("Map.kvnr", "theirs");
    Warn.Answer = 0;
    ExpectFailure(TEXT("MAP SAVE FILE=@Map.kvnr"));
    EXPECT_EQ(ReadFile("Map.kvnr"), "theirs");
    Warn.Answer = 1;
    Run(TEXT("MAP SAVE FILE=@Map.kvnr"));
    Warn.Take();
    // After the user has agreed, the file is the editor's own again, so another save asks nothing.
    Run(TEXT("MAP SAVE FILE=@Map.kvnr"));
    EXPECT_THAT(Warn.Take(), testing::IsEmpty());
}

TEST_F(FMapCommandsTest, ATextBecomesAMapOrAPartOfOne)
{
    Run(TEXT("ACTOR SELECT ALL"));
    const INT NumActors = GetSelection(Editor->EditLevel).Actors.Num();
    // A letter outside ASCII checks that the text file is written as UTF-8 and read back the same.
    GetSelection(Editor->EditLevel).Actors(0)->Tag = TEXT("T\u00FCr");
    const FString Map = ExportMap(Editor->EditLevel);
    Run(TEXT("MAP EXPORT FILE=@Map.t3d; MAP IMPORTADD FILE=@Map.t3d"));
    EXPECT_THAT(ReadFile("Map.t3d"), testing::HasSubstr(appToUtf8(TEXT("T\u00FCr"))));
    // The old and the added actors must not be selected together, or the count would be larger.
    EXPECT_EQ(GetSelection(Editor->EditLevel).Actors.Num(), NumActors);
    Run(TEXT("MAP IMPORT FILE=@Map.t3d"));
    // MAP IMPORT replaces the level, so the actors that IMPORTADD added must be gone.
    EXPECT_EQ(ExportMap(Editor->EditLevel), Map);
    EXPECT_TRUE(Editor->UndoTracker->IsChanged()); // the map counts as changed, as it has no file yet
}

// The autosave folder holds one copy while there are unsaved changes, and nothing otherwise.
TEST_F(FMapCommandsTest, OneCopyOfUnsavedWork)
{
    // A copy is named after its map and the process: process 1234 writes Map-1234.kvnr.
    const std::string File = "Map-" + std::to_string(getpid()) + ".kvnr";
    Run(TEXT("MAP SAVE FILE=@Map.kvnr; MAYBEAUTOSAVE"));
    EXPECT_THAT(ListFolder("Autosave"), testing::IsEmpty());
    Run(TEXT("BRUSH SUBTRACT"));
    {
        // While this step is open, the level is in the middle of an action. Neither the command
        // nor a tick may write a copy then.
        FUndoStep Step(Editor->UndoTracker, TEXT("A drag"));
        Run(TEXT("MAYBEAUTOSAVE"));
        Editor->Tick(0.1f);
        EXPECT_THAT(ListFolder("Autosave"), testing::IsEmpty());
    }
    const FString Map = ExportMap(Editor->EditLevel);
    // The request made during the step was put off, not dropped: the first tick after the step
    // carries it out without another command.
    Editor->Tick(0.1f);
    EXPECT_THAT(ListFolder("Autosave"), testing::ElementsAre(File));
    // An automatic copy doesn't count as saving.
    EXPECT_TRUE(Editor->UndoTracker->IsChanged());

    const FString Copy = (FString(appUserDir()) + TEXT("Autosave")) * appFromUtf8(File);
    // The copy is loaded under another name, since opening a map removes the editor's own file
    // from the autosave folder.
    GFileManager->Copy(*InFolder(TEXT("@Copy.kvnr")), *Copy, 1, 1, 0, nullptr);
    Run(TEXT("MAP LOAD FILE=@Copy.kvnr"));
    EXPECT_EQ(ExportMap(Editor->EditLevel), Map);
    EXPECT_THAT(ListFolder("Autosave"), testing::IsEmpty());
}

// The editor starts the game with a copy of the map, whose path the game reads as a URL.
TEST_F(FMapCommandsTest, TheGameFindsCopiesOfAllMaps)
{
    // In a URL, ? and # start other parts. The quotes keep the blanks inside the file name.
    Run(TEXT("MAP SAVE FILE=\"@Why? Cave #2.kvnr\"; BRUSH SUBTRACT; MAYBEAUTOSAVE"));
    ASSERT_EQ(ListFolder("Autosave").size(), 1u);
    const FString Copy = FString(appUserDir()) + TEXT("Autosave\\") + appFromUtf8(ListFolder("Autosave")[0]);
    // If the copy's name kept these characters, the URL would split there and Map would be shorter
    // than the path, for example ending in Why.
    EXPECT_EQ(FURL(nullptr, *Copy, TRAVEL_Absolute).Map, Copy);
}

// If the editor is killed, the map's file stays as it was last saved, and the automatic copy contains the
// later changes.
TEST_F(FMapCommandsTest, AKilledEditorLosesOnlyTheRunningAction)
{
    Run(TEXT("MAP SAVE FILE=@Map.kvnr"));
    const FString Saved = ExportMap(Editor->EditLevel);
    Run(TEXT("BRUSH SUBTRACT"));
    // Work differs from Saved by one subtraction that is in memory but not yet in the map's file.
    const FString Work = ExportMap(Editor->EditLevel);
    // The step stays open for good, so the kill hits an unfinished action. None of its changes may
    // show up in the copy.
    const auto Drag = [this]
    {
        FUndoStep Step(Editor->UndoTracker, TEXT("A drag"));
        for (;;)
            Run(TEXT("ACTOR SELECT ALL; ACTOR DUPLICATE; ACTOR DELETE"));
    };
    const auto Build = [this]
    {
        for (;;)
            Run(TEXT("MAP REBUILD; LIGHT APPLY"));
    };
    // Redo and undo make the file switch between Work and Saved. Whenever the kill comes, one of
    // the two must be there in full.
    const auto Save = [this]
    {
        for (;;)
            Run(TEXT("MAP SAVE FILE=@Map.kvnr; TRANSACTION UNDO; MAP SAVE FILE=@Map.kvnr; TRANSACTION REDO"));
    };
    const std::filesystem::path Copies = std::filesystem::path(appToHostPath(appUserDir())) / "Autosave";
    const auto Load = [this](const std::string& File)
    {
        Run(*FString::Printf(TEXT("MAP LOAD FILE=\"%s\""), *appFromHostPath(File)));
        return ExportMap(Editor->EditLevel);
    };
    // Drag and Build come first because they expect the file to hold Saved, whereas a Save round
    // may leave Work in it.
    const struct
    {
        std::function<void()> Execute;
        UBOOL MustSave = 0;
    } Actions[] = {{Drag}, {Build}, {Save, 1}, {Save, 1}, {Save, 1}};
    // Delay keeps growing over the rounds: 0.117, 0.134, 0.151, 0.168 and 0.185 seconds. The three
    // Save rounds are thus killed at different moments.
    for (FLOAT Delay = 0.1f; const auto& Action : Actions)
    {
        // A killed process leaves its copy behind, and ListFolder could return that one in the
        // next round. An old Ready file would end the wait too early.
        std::filesystem::remove_all(Copies);
        std::filesystem::remove(Scratch / "Ready");
        const pid_t Process = StartProcess(
            [&]
            {
                // The copy is complete before Ready appears, so the delay counts from the start of
                // the action.
                Run(TEXT("MAYBEAUTOSAVE"));
                WriteFile("Ready", "");
                Action.Execute();
            });
        while (!std::filesystem::exists(Scratch / "Ready"))
            appSleep(0.01f);
        appSleep(Delay += 0.017f);
        kill(Process, SIGKILL);
        // A process that ended by itself would mean that the endless action had stopped.
        EXPECT_TRUE(WIFSIGNALED(GetWaitStatus(Process)));
        // Loading in another process leaves this one's level at Work, from which the next round
        // starts.
        RunInChildProcess(
            [&]
            {
                const FString Map = Load(Scratch / "Map.kvnr");
                EXPECT_TRUE(Map == Saved || (Action.MustSave && Map == Work));
                // No copy is looked for after Save, as a saved map has none.
                if (!Action.MustSave)
                {
                    EXPECT_TRUE(Load(Copies / ListFolder("Autosave").at(0)) == Work);
                }
            });
    }
}

TEST_F(FMapCommandsTest, CopiesOfKilledEditorsStay)
{
    // An autosave file from an earlier run.
    const std::string Left = "Autosave/Untitled-" + std::to_string(getpid()) + ".kvnr";
    const std::filesystem::path File = std::filesystem::path(appToHostPath(appUserDir())) / Left;
    std::filesystem::create_directory(File.parent_path());
    std::ofstream(File) << "a day's work";
    for (INT i = 0; i < 2; i++)
        Run(TEXT("BRUSH SUBTRACT; MAYBEAUTOSAVE"));
    // The older file and one copy of this editor's. The second autosave must replace its own copy
    // instead of adding a third file.
    EXPECT_EQ(ListFolder("Autosave").size(), 2u);
    Run(TEXT("MAP NEW"));
    EXPECT_THAT(ListFolder("Autosave"), testing::ElementsAre(File.filename().string()));
    // The text above has 12 characters, so the size shows that nothing was written over it.
    EXPECT_EQ(std::filesystem::file_size(File), 12u);
}

TEST_F(FMapCommandsTest, AFailedAutosaveIsReportedOnce)
{
    const std::filesystem::path Folder = std::filesystem::path(appToHostPath(appUserDir())) / "Autosave";
    // A plain file with the folder's name keeps the editor from creating the folder.
    std::ofstream(Folder) << "in the way";
    Run(TEXT("BRUSH SUBTRACT"));
    Warn.Take();
    ExpectFailure(TEXT("MAYBEAUTOSAVE"));
    EXPECT_THAT(Warn.Take(), testing::Contains(testing::HasSubstr("copy")));
    // The second attempt fails as well, but without another message.
    ExpectFailure(TEXT("MAYBEAUTOSAVE"));
    EXPECT_THAT(Warn.Take(), testing::IsEmpty());
    std::filesystem::remove(Folder);
    // Once the obstacle is gone, the next attempt must work: an earlier failure doesn't switch
    // autosaving off.
    Run(TEXT("MAYBEAUTOSAVE"));
    EXPECT_EQ(ListFolder("Autosave").size(), 1u);
}

TEST_F(FMapCommandsTest, AFullDiskWhenTheSystemEndsLeavesTheLastCopy)
{
    // The small disk is the autosave folder itself, so just the copies run out of room.
    const FSmallDisk Disk(std::filesystem::path(appToHostPath(appUserDir())) / "Autosave");
    if (!Disk.Mounted)
        GTEST_SKIP() << "no right to mount a small disk";
    Run(TEXT("BRUSH SUBTRACT; MAYBEAUTOSAVE"));
    const std::vector<std::string> Copies = ListFolder("Autosave");
    Disk.Fill();
    // Without a newer change, there would be nothing to write to the full disk.
    Run(TEXT("BRUSH SUBTRACT"));
    ExpectFailure(TEXT("MAYBEAUTOSAVE LEAVE"));
    Disk.Clear();
    // The editor is destroyed in a child process, so that this one keeps its own. Its end must not
    // remove the earlier copy.
    RunInChildProcess([&] { Editor->ConditionalDestroy(); });
    EXPECT_EQ(ListFolder("Autosave"), Copies);
}

// RunWithoutLevel saves the level to a temporary file, runs some code, and loads the level again. What the
// user sees stays the same.
TEST_F(FMapCommandsTest, WorkWithoutALevel)
{
    // Selected actors and defined paths give the level a state that must outlast the trip through
    // the file.
    Run(TEXT("MAP SAVE FILE=@Map.kvnr; ACTOR SELECT OFCLASS CLASS=PathNode; PATHS DEFINE"));
    const FString Map = ExportMap(Editor->EditLevel), Name = Editor->EditLevel->GetPathName();
    // The second round works on the level that the first one loaded again, so it also shows that
    // the work can be repeated.
    for (const UBOOL Fails : {0, 1})
    {
        const auto Work = [&]
        {
            EXPECT_FALSE(Editor->EditLevel);
            // The level's actors must be gone from memory as well, not just the editor's pointer
            // to the level.
            EXPECT_FALSE(FindObject<APathNode>(ANY_OUTER, TEXT("PathNode0")));
            if (Fails)
                appThrowf(TEXT("a mistake"));
        };
        if (Fails)
            EXPECT_THROW(Editor->RunWithoutLevel(Work), const TCHAR*);
        else
            Editor->RunWithoutLevel(Work);
        EXPECT_EQ(ExportMap(Editor->EditLevel), Map);
        // The name of the temporary file must not become the name of the level.
        EXPECT_EQ(Editor->EditLevel->GetPathName(), Name);
        EXPECT_EQ(GetSelection(Editor->EditLevel).Actors.Num(), 2);
        // Writing the temporary file must not make the changes count as saved.
        EXPECT_TRUE(Editor->UndoTracker->IsChanged());
    }
}
