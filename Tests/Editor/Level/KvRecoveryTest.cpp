// After a crash of the editor, the automatic copy restores the map and all packages that weren't saved.

#include <algorithm>
#include "KvEditorTest.h"
#include "Base/KvErrorAdvice.h"
#include "KvGameCopy.h"
#include "KvInProcess.h"
#include "KvAbandonedCopies.h"
#include "KvMapText.h"
#include "KvTestPicture.h"

using testing::ElementsAre;
using testing::HasSubstr;

class FRecoveryTest : public FEditorTest
{
protected:
    FRecoveryTest() { UseGameCopy(Scratch); }

    // Runs Work in a child process that ends without shutting down the editor, as in a crash. Loads the
    // packages VGame and VTextures first.
    template<class T>
    void RunAndCrash(T Work)
    {
        RunInChildProcess(
            [&]
            {
                Run(TEXT("OBJ LOAD FILE=VGame; OBJ LOAD FILE=VTextures"));
                Warn.Take();
                Work();
            });
    }

    void Import(const TCHAR* Package, const TCHAR* Name)
    {
        WriteFile("Picture.pcx", MakePictureFile(8, 1));
        Run(*FString::Printf(TEXT("TEXTURE IMPORT FILE=@Picture.pcx NAME=%s PACKAGE=%s MIPS=1"), Name,
                             Package));
        Editor->CurrentTexture = FindObject<UTexture>(ANY_OUTER, Name);
    }
    void SetText(const TCHAR* Class, const TCHAR* Text) { Editor->Set(TEXT("SCRIPT"), Class, Text); }
    void MakeClass(const TCHAR* Name, const TCHAR* Package, const TCHAR* Parent, const TCHAR* Members)
    {
        Run(*FString::Printf(TEXT("CLASS NEW NAME=%s PACKAGE=%s PARENT=%s"), Name, Package, Parent));
        SetText(Name, *FString::Printf(TEXT("class %s expands %s;\n%s"), Name, Parent, Members));
    }

    std::vector<std::string> GetUnsaved()
    {
        std::vector<std::string> Names;
        for (const UPackage* Package : Editor->GetUnsavedPackages())
            Names.push_back(appToUtf8(Package->GetName()));
        std::ranges::sort(Names);
        return Names;
    }

    // Copies of unsaved maps in the autosave folder
    static TArray<FString> FindCopies()
    {
        return GFileManager->FindFiles(*(FString(appUserDir()) + TEXT("Autosave\\*.kvnr")), 1, 0);
    }
    static FString FindCopy()
    {
        const TArray<FString> Files = FindCopies();
        EXPECT_EQ(Files.Num(), 1);
        return FString(appUserDir()) + TEXT("Autosave\\") + (Files.Num() ? Files(0) : FString());
    }
    void Load(const FString& File) { Run(*FString::Printf(TEXT("MAP LOAD FILE=\"%s\""), *File)); }
};

// Changes existing packages and makes new ones, whose objects refer to each other. One of the changed classes
// is in package Engine, so all other classes are compiled, too.
TEST_F(FRecoveryTest, AKilledEditorLosesNoPackages)
{
    RunAndCrash(
        [&]
        {
            Import(TEXT("Walls"), TEXT("Brick"));
            Run(TEXT("POLY SELECT ALL; POLY SETTEXTURE"));
            Import(TEXT("VTextures"), TEXT("Moss"));
            SetText(TEXT("Crate"), *(Ask(TEXT("RTF"), TEXT("Crate")) + TEXT("\nedit int Weight;\n")));
            SetText(TEXT("Light"),
                    *(Ask(TEXT("RTF"), TEXT("Light")) + TEXT("\nint Seven() { return 7; }\n")));
            MakeClass(TEXT("Chest"), TEXT("Mine"), TEXT("Crate"), TEXT("edit texture Lid;\n"));
            Run(TEXT("SCRIPT MAKE; ACTOR ADD CLASS=Chest; MAYBEAUTOSAVE"));
            AActor* Chest = GetSelection(Editor->EditLevel).Actors(0);
            Field<INT>(Chest, TEXT("Weight")) = 7;
            Field<UTexture*>(Chest, TEXT("Lid")) = Editor->CurrentTexture;
            SetText(TEXT("Hero"), *(Ask(TEXT("RTF"), TEXT("Hero")) + TEXT("\n// half a thought")));
            Run(TEXT("ACTOR SELECT ALL; ACTOR DUPLICATE; MAYBEAUTOSAVE; MAP EXPORT FILE=@Before.t3d"));
        });
    const std::string Game = ReadFile("System/VGame.kv"), Textures = ReadFile("Textures/VTextures.kvtx");

    RunAndCrash(
        [&]
        {
            Load(FindCopy());
            Run(TEXT("MAP EXPORT FILE=@After.t3d"));
            EXPECT_EQ(ReadFile("After.t3d"), ReadFile("Before.t3d"));
            EXPECT_THAT(ReadFile("After.t3d"), HasSubstr("Weight=7"));
            EXPECT_THAT(appToUtf8(*Ask(TEXT("RTF"), TEXT("Hero"))), HasSubstr("half a thought"));
            EXPECT_THAT(GetUnsaved(), ElementsAre("Editor", "Engine", "Mine", "VGame", "VTextures", "Walls"));
            EXPECT_THAT(Warn.Take(), ElementsAre());
            EXPECT_EQ(ReadFile("System/VGame.kv"), Game);
            EXPECT_EQ(ReadFile("Textures/VTextures.kvtx"), Textures);

            // The recovered work can be compiled and saved as usual.
            EXPECT_EQ(Editor->MapFile, TEXT("")); // no file name, so that "Save" asks for one
            Run(TEXT("SCRIPT MAKE; MAP SAVE FILE=@Maps/Home.kvnr"));
            EXPECT_EQ(Warn.Take().size(), 5u); // asks whether to save each package that the map uses
            EXPECT_THAT(GetUnsaved(), ElementsAre("Editor"));
        });
    RunAndCrash(
        [&]
        {
            Run(TEXT("MAP LOAD FILE=@Maps/Home.kvnr; MAP EXPORT FILE=@Saved.t3d"));
            EXPECT_EQ(ReadFile("Saved.t3d"), ReadFile("Before.t3d"));
        });
}

// Maps must store default values that a recovered package has, but not yet its own file.
TEST_F(FRecoveryTest, RecoveredDefaultsAreUnsaved)
{
    RunAndCrash(
        [&]
        {
            Run(TEXT("ACTOR ADD CLASS=Light"));
            GetSelection(Editor->EditLevel).Actors(0)->LightBrightness = 220;
            Run(TEXT("ACTOR SETASDEFAULT; MAYBEAUTOSAVE"));
        });
    Load(FindCopy());
    EXPECT_THAT(appToUtf8(*ExportMap(Editor->EditLevel)), HasSubstr("LightBrightness=220"));
}

// The editor automatically saves copies of changed packages, even if the map has no changes, and also when
// another map is opened. Packages that the user has saved aren't copied any more.
TEST_F(FRecoveryTest, PackagesHaveCopiesUntilTheyAreSaved)
{
    Import(TEXT("Walls"), TEXT("Brick"));
    Import(TEXT("Roofs"), TEXT("Slate"));
    Run(TEXT("MAYBEAUTOSAVE; MAP NEW; OBJ SAVEPACKAGE PACKAGE=Walls; MAYBEAUTOSAVE"));
    const FString Copy = FindCopy();
    // Refused: package Roofs has unsaved changes.
    ExpectFailure(*FString::Printf(TEXT("MAP LOAD FILE=\"%s\""), *Copy));
    Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Roofs"));
    Load(Copy); // an editor can also load the autosave file that it has written itself
    EXPECT_THAT(GetUnsaved(), ElementsAre("Roofs"));
    GFileManager->Delete(*Copy);
    Run(TEXT("MAYBEAUTOSAVE"));
    FindCopy();
    Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Roofs; MAP SAVE FILE=@Maps/Home.kvnr"));
    EXPECT_EQ(FindCopies().Num(), 0);
}

// A recovered copy is deleted when the map and all packages in it were saved, but not if the user opens another
// map without saving.
TEST_F(FRecoveryTest, ACopyStaysUntilItsWorkIsSaved)
{
    RunAndCrash([&] { Run(TEXT("BRUSH SUBTRACT; MAYBEAUTOSAVE")); });
    RunInChildProcess(
        [&]
        {
            Load(FindCopy());
            Run(TEXT("MAP NEW; MAP SAVE FILE=@Maps/Other.kvnr"));
            GFileManager->Delete(*FindCopy());
            Run(TEXT("BRUSH SUBTRACT"));
            Import(TEXT("Walls"), TEXT("Brick"));
            Run(TEXT("MAYBEAUTOSAVE"));
        });
    const FString Copy = FindCopy();
    Load(Copy);
    Run(TEXT("MAP SAVE FILE=@Maps/Home.kvnr"));
    EXPECT_GT(GFileManager->FileSize(*Copy), 0);
    Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
    EXPECT_EQ(FindCopies().Num(), 0);
}

// When the editor ends, the user has been asked about everything that isn't saved.
TEST_F(FRecoveryTest, ARecoveredCopyGoesWhenTheEditorEnds)
{
    RunAndCrash(
        [&]
        {
            Import(TEXT("Walls"), TEXT("Brick"));
            Run(TEXT("BRUSH SUBTRACT; MAYBEAUTOSAVE"));
        });
    RunInChildProcess(
        [&]
        {
            Load(FindCopy());
            Warn.Answer = 0;
            Run(TEXT("MAP SAVE FILE=@Maps/Home.kvnr"));
            EXPECT_THAT(GetUnsaved(), ElementsAre("Walls"));
            Editor->ConditionalDestroy();
        });
    EXPECT_EQ(FindCopies().Num(), 0);
}

// The name of an autosave file contains the process ID of the editor that wrote it. If this process isn't
// running any more, the editor has crashed, and the file can be recovered. But after a restart of the system,
// another process can have the same ID. The editor must then recognise the file by its age: it is older than
// the process. The test uses the ID 1, because the process with this ID is always running.
TEST_F(FRecoveryTest, CopiesFromBeforeARestartOfTheSystemAreFound)
{
    const std::filesystem::path Folder = appToHostPath(*(FString(appUserDir()) + TEXT("Autosave")));
    std::filesystem::create_directories(Folder);
    for (const char* Name : {"Old-1.kvnr", "New-1.kvnr"})
        std::ofstream(Folder / Name) << "a map";
    std::filesystem::last_write_time(Folder / "Old-1.kvnr",
                                     std::filesystem::file_time_type::clock::now() - std::chrono::years(30));
    const TArray<FString> Left = FindAbandonedCopies(*Editor);
    ASSERT_EQ(Left.Num(), 1);
    EXPECT_THAT(appToUtf8(*Left(0)), HasSubstr("Old-1"));
}

TEST_F(FRecoveryTest, TheNewestCopyIsFirst)
{
    const std::filesystem::path Folder = appToHostPath(*(FString(appUserDir()) + TEXT("Autosave")));
    std::filesystem::create_directories(Folder);
    for (INT Age = 0; const char* Map : {"Barn", "Attic", "Cave"})
    {
        const std::filesystem::path File = Folder / (Map + ("-" + std::to_string(getpid())) + ".kvnr");
        std::ofstream(File) << "a map";
        std::filesystem::last_write_time(File, std::filesystem::file_time_type::clock::now() -
                                                   std::chrono::hours(Age++));
    }
    std::vector<std::string> Found;
    for (const FString& File : FindAbandonedCopies(*Editor))
        Found.push_back(appToUtf8(appGetFilePart(*File)));
    EXPECT_THAT(Found, ElementsAre(HasSubstr("Barn"), HasSubstr("Attic"), HasSubstr("Cave")));
}

// The user starts the editor again right after a crash. The system may still list the crashed editor, because
// the program that had started it hasn't read its exit code yet.
TEST_F(FRecoveryTest, CopiesAreFoundRightAfterACrash)
{
    const pid_t Crashed = fork();
    if (!Crashed)
        _exit(1);
    siginfo_t Info;
    ASSERT_EQ(waitid(P_PID, Crashed, &Info, WEXITED | WNOWAIT), 0); // waits, but leaves the exit code unread
    const std::filesystem::path Folder = appToHostPath(*(FString(appUserDir()) + TEXT("Autosave")));
    std::filesystem::create_directories(Folder);
    std::ofstream(Folder / ("Mine-" + std::to_string(Crashed) + ".kvnr")) << "a map";
    EXPECT_EQ(FindAbandonedCopies(*Editor).Num(), 1);
    waitpid(Crashed, nullptr, 0);
}

// This editor has unsaved changes in the package Walls when another editor saves that package. Saving it here
// must then ask the user before it replaces the other editor's file. The test does this with a new package,
// with one that this editor has saved before, and with one that was recovered after a crash.
TEST_F(FRecoveryTest, APackageThatAnotherEditorSavedIsReplacedOnlyIfTheUserAgrees)
{
    const auto SaveTheirs = [&](const TCHAR* Texture)
    {
        RunAndCrash(
            [&]
            {
                Import(TEXT("Walls"), Texture);
                Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls; MAYBEAUTOSAVE"));
            });
        return ReadFile("Textures/Walls.kvtx");
    };
    const auto SaveMine = [&](const std::string& Theirs)
    {
        Warn.Answer = 0;
        ExpectFailure(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
        EXPECT_EQ(ReadFile("Textures/Walls.kvtx"), Theirs);
        EXPECT_THAT(GetUnsaved(), ElementsAre("Walls"));
        Warn.Answer = 1;
        Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
        EXPECT_NE(ReadFile("Textures/Walls.kvtx"), Theirs);
        Warn.Take();
        Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
        EXPECT_THAT(Warn.Take(), ElementsAre());
    };
    Import(TEXT("Walls"), TEXT("Brick"));
    SaveMine(SaveTheirs(TEXT("Slate")));
    Import(TEXT("Walls"), TEXT("Plaster"));
    SaveMine(SaveTheirs(TEXT("Slate")));

    RunAndCrash(
        [&]
        {
            Import(TEXT("Walls"), TEXT("Moss"));
            Run(TEXT("MAYBEAUTOSAVE"));
        });
    const std::string Theirs = SaveTheirs(TEXT("Slate"));
    RunAndCrash(
        [&]
        {
            Load(FindCopy());
            SaveMine(Theirs);
        });
}

TEST_F(FRecoveryTest, TheCopyIsNeverOlderThanTheSavedMap)
{
    RunInChildProcess(
        [&]
        {
            Import(TEXT("Walls"), TEXT("Brick"));
            // The editor asks whether to save the package Walls together with the map. The user answers "no",
            // so only the map is saved.
            Warn.Answer = 0;
            Run(TEXT("MAYBEAUTOSAVE; BRUSH SUBTRACT; MAP SAVE FILE=@Maps/Home.kvnr; "
                     "MAP EXPORT FILE=@Saved.t3d"));
        });
    Load(FindCopy());
    Run(TEXT("MAP EXPORT FILE=@Copy.t3d"));
    EXPECT_EQ(ReadFile("Copy.t3d"), ReadFile("Saved.t3d"));
}

// The user saves a package, and the editor crashes before it writes the next automatic copy. So the last copy
// contains an older version of the package. Recovering the copy must not replace the saved package.
TEST_F(FRecoveryTest, TheCopyDoesntReplaceASavedPackage)
{
    RunInChildProcess(
        [&]
        {
            Import(TEXT("Walls"), TEXT("Brick"));
            Run(TEXT("BRUSH SUBTRACT; MAYBEAUTOSAVE"));
            Import(TEXT("Walls"), TEXT("Plaster"));
            Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
        });
    Load(FindCopy());
    EXPECT_THAT(GetUnsaved(), ElementsAre());
    Run(TEXT("OBJ LOAD FILE=Walls"));
    EXPECT_TRUE(FindObject<UTexture>(ANY_OUTER, TEXT("Plaster")));
}

// While the level has actors of a class, compiling a new variable into this class unloads the level for a
// moment. The editor then writes an automatic copy, which contains the old class. The next copy must contain
// the new one: loading the map would otherwise lose the values of the new variable.
TEST_F(FRecoveryTest, TheCopyHasTheClassesOfTheMap)
{
    RunInChildProcess(
        [&]
        {
            MakeClass(TEXT("Chest"), TEXT("Mine"), TEXT("Light"), TEXT(""));
            Run(TEXT("SCRIPT MAKE; ACTOR ADD CLASS=Chest"));
            SetText(TEXT("Chest"), TEXT("class Chest expands Light;\nedit int Weight;\n"));
            Run(TEXT("SCRIPT MAKE"));
            Field<INT>(Editor->EditLevel->Actors.Last(), TEXT("Weight")) = 7;
            Run(TEXT("ACTOR DUPLICATE; MAYBEAUTOSAVE"));
        });
    Load(FindCopy());
    Run(TEXT("MAP EXPORT FILE=@After.t3d"));
    EXPECT_THAT(ReadFile("After.t3d"), HasSubstr("Weight=7"));
}

// The map refers to its textures by name. So after a texture was renamed, the next copy must include the map,
// although renaming isn't an undo step.
TEST_F(FRecoveryTest, TheCopyHasTheNewNamesOfTextures)
{
    RunInChildProcess(
        [&]
        {
            Import(TEXT("Walls"), TEXT("Brick"));
            Run(TEXT("POLY SELECT ALL; POLY SETTEXTURE; MAYBEAUTOSAVE"));
            Editor->RenameObject(Editor->CurrentTexture, TEXT("Stone"));
            Run(TEXT("MAYBEAUTOSAVE"));
        });
    Load(FindCopy());
    Run(TEXT("MAP EXPORT FILE=@After.t3d"));
    EXPECT_THAT(ReadFile("After.t3d"), HasSubstr("Texture=Walls.Stone"));
}

// Loading a map finds its packages by name in the game's folders. The user has opened this one from elsewhere.
TEST_F(FRecoveryTest, TheCopyHasPackagesFromOtherFolders)
{
    std::filesystem::create_directory(Scratch / "Other");
    RunInChildProcess(
        [&]
        {
            Import(TEXT("Walls"), TEXT("Brick"));
            Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls FILE=@Other/Walls.kvtx"));
        });
    RunInChildProcess(
        [&]
        {
            Run(TEXT("OBJ LOAD FILE=@Other/Walls.kvtx"));
            Editor->CurrentTexture = FindObject<UTexture>(ANY_OUTER, TEXT("Brick"));
            Run(TEXT("POLY SELECT ALL; POLY SETTEXTURE; MAYBEAUTOSAVE"));
        });
    Load(FindCopy());
    Run(TEXT("MAP EXPORT FILE=@After.t3d"));
    EXPECT_THAT(ReadFile("After.t3d"), HasSubstr("Texture=Walls.Brick"));
}

TEST_F(FRecoveryTest, AFileThatEndsTheEditorIsNamed)
{
    Run(TEXT("MAP SAVE FILE=@Maps/Torn.kvnr"));
    std::string Map = ReadFile("Maps/Torn.kvnr");
    std::fill_n(Map.begin() + Map.size() / 3, Map.size() / 3, char(0xFF));
    WriteFile("Maps/Torn.kvnr", Map);
    Import(TEXT("Walls"), TEXT("Brick"));
    Run(TEXT("OBJ LOAD FILE=VSounds"));
    EXPECT_STREQ(appToUtf8(GErrorAdvice).c_str(), "");
    RunInChildProcess(
        [&]
        {
            EXPECT_THROW(Editor->Exec(*InFolder(TEXT("MAP LOAD FILE=@Maps/Torn.kvnr"))), FFatalError);
            EXPECT_THAT(appToUtf8(GErrorAdvice), HasSubstr((Scratch / "Maps/Torn.kvnr").string()));
            EXPECT_THAT(appToUtf8(GErrorAdvice), HasSubstr(appToHostPath(*FindCopy())));
        });
    RunInChildProcess(
        [&]
        {
            Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Walls"));
            Load(FindCopy());
            EXPECT_THAT(GetUnsaved(), ElementsAre("Walls"));
        });
}

// After a build of visible actors only, the copy lacks the hidden ones. The recovered map must have them all.
TEST_F(FRecoveryTest, TheRecoveredMapHasHiddenBrushes)
{
    const auto HasPillar = [this]
    {
        FCheckResult Hit;
        return !Editor->EditLevel->Model->PointCheck(Hit, nullptr, FVector(0, 0, 100), FVector(0.f), 0);
    };
    RunAndCrash(
        [&]
        {
            Editor->EditLevel->Actors(3)->bHiddenInEditor = 1;
            Run(TEXT("MAP REBUILD VISIBLEONLY=1; MAYBEAUTOSAVE"));
            EXPECT_FALSE(HasPillar());
        });
    Load(FindCopy());
    EXPECT_FALSE(Editor->UndoTracker->CanUndo());
    Run(TEXT("MAP SAVE FILE=@Maps/Home.kvnr; MAP LOAD FILE=@Maps/Home.kvnr"));
    EXPECT_TRUE(HasPillar());
}
