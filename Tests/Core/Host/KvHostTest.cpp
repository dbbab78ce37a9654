// Tests a program's start and end, its services in between, and how it ends after an error.

#include <csignal>
#include <fcntl.h>
#include <map>
#include <set>
#include <sys/file.h>
#include <sys/wait.h>
#include <unistd.h>
#include <gmock/gmock.h>
#include "Base/KvErrorAdvice.h"
#include "Host/KvProgram.h"
#include "KvScratchFolder.h"
#include "KvSmallDisk.h"

namespace
{
// Takes the place of the desktop and keeps each message as "Caption|Text" instead of showing it.
// Its answer 1 means yes to a question, which the test of YesNof relies on.
struct FMessageKeeper final : FDesktop
{
    UBOOL MessageBox(const TCHAR* Text, const TCHAR* Caption, EMessageBox Kind) override
    {
        Messages.push_back(appToUtf8(Caption) + "|" + appToUtf8(Text));
        return 1;
    }
    std::vector<std::string> Messages;
};

// Starts the core and runs code in it. A process can start the core only once.
class FHostTest : public testing::Test, protected FScratchFolder
{
protected:
    FHostTest()
    {
        // Must happen before the core starts, so that the user's folder, with its log, settings
        // and saved games, lies in the scratch folder and not in the real home folder.
        setenv("HOME", Scratch.c_str(), 1);
        GDesktop = &Desktop;
        GIsClient = 1;
    }
    // Runs Action as the main function of a program and returns the exit code: 0 if Action returns
    // normally, 1 after a critical error. Code that needs services such as GSys or GLog belongs
    // into Action, while log and settings files are best checked after Run. A test that needs
    // several runs puts each into a child process with EXPECT_EXIT.
    template<class T>
    INT Run(T Action)
    {
        return RunProgram({.CommandLine = TEXT("test"),
                           .Main = [&]
                           {
                               Action();
                               return 0;
                           }});
    }
    // Turns a path in the scratch folder into the program's own notation, so that it can be
    // compared with settings or assigned to them.
    FString Inside(const std::filesystem::path& Name) const
    {
        return appFromHostPath((Scratch / Name).string());
    }

    // Relative to the scratch folder, which the constructor makes the home folder.
    const std::filesystem::path User = "Documents/Veltharn Saga";
    FMessageKeeper Desktop;
};

// The pointer itself is volatile, so the compiler can't know that it is null. Otherwise it could
// remove the write that must cause the fault, because writing through a null pointer is undefined
// behavior.
INT* volatile Nowhere = nullptr;

// One way for a program to fail, and the full text that the user must see. Fail is a plain
// function pointer, so only lambdas without captures fit.
struct FFailure
{
    const char* Name;
    void (*Fail)();
    const char* Message;

    // GoogleTest finds this function by the type of its argument and prints the name instead of
    // the bytes of the structure.
    friend void PrintTo(const FFailure& Failure, std::ostream* Out) { *Out << Failure.Name; }
};
// Makes the name a part of the test's name. GoogleTest therefore needs names that are unique
// within a suite and consist of letters and digits.
std::string GetName(const testing::TestParamInfo<FFailure>& Info)
{
    return Info.param.Name;
}
class FFailingHostTest : public FHostTest, public testing::WithParamInterface<FFailure>
{
};
} // namespace

TEST_P(FFailingHostTest, TellsTheUserAndTheLogWhatHappened)
{
    // The nested guards produce the history in the messages, which lists the innermost guard
    // first. Each guard needs its own unguard.
    const auto FailInThreeGuards = []
    {
        guard(Outer);
        guard(Middle);
        guard(Inner);
        GetParam().Fail();
        unguard;
        unguard;
        unguard;
    };
    // Even a memory fault comes back as an exit code. It doesn't end the test process.
    EXPECT_EQ(Run(FailInThreeGuards), 1);
    EXPECT_THAT(Desktop.Messages, testing::ElementsAre(std::string("Critical Error|") + GetParam().Message));
    const std::string Message = GetParam().Message;
    // Compares only the first line of the message with the log, for example "Critical: General
    // protection fault!". If the message has no line break, find returns npos and substr takes all
    // of it. The exit line proves that the program shut down in good order after the error.
    EXPECT_THAT(ReadFile(User / "CoreHostTests.log"),
                testing::AllOf(testing::HasSubstr("Critical: " + Message.substr(0, Message.find('\r'))),
                               testing::HasSubstr("Exit: Exiting.")));
}
// A friendly error shows no history, and neither does an exception that nobody catches. Advice in
// GErrorAdvice comes before the message itself, so it must be set before the error is logged.
INSTANTIATE_TEST_SUITE_P(
    , FFailingHostTest,
    testing::Values(
        FFailure{"Fault", [] { *Nowhere = 1; },
                 "General protection fault!\r\n\r\nHistory: Inner <- Middle <- Outer"},
        FFailure{"FatalError", [] { GError->Logf(TEXT("Broken: %i%%"), 7); },
                 "Broken: 7%\r\n\r\nHistory: Inner <- Middle <- Outer"},
        FFailure{"FriendlyError", [] { GError->Logf(NAME_FriendlyError, TEXT("Sorry")); }, "Sorry\r\n\r\n"},
        FFailure{"Assertion", [] { appFailAssert("Here==There", "File.cpp", 12); },
                 "Assertion failed: Here==There [File:File.cpp] [Line: 12]\r\n\r\nHistory: Inner <- Middle "
                 "<- Outer"},
        FFailure{"WithAdvice",
                 []
                 {
                     appStrcpy(GErrorAdvice, TEXT("Your work is safe"));
                     GError->Log(TEXT("Broken"));
                 },
                 "Your work is safe\r\n\r\nBroken\r\n\r\nHistory: Inner <- Middle <- Outer"},
        FFailure{"UnheardMessage", [] { appThrowf(TEXT("Nobody listens")); }, "Nobody listens"},
        FFailure{"ByRequest", [] { GSys->Exec(TEXT("debug crash")); },
                 "Kalvex crashed at your request\r\n\r\nHistory: Inner <- Middle <- Outer"}),
    GetName);

// Leaves this test out of builds with KV_SYSTEM_MALLOC. These builds are for memory-checking tools, which
// abort the program when memory runs out.
#if !KV_SYSTEM_MALLOC
INSTANTIATE_TEST_SUITE_P(
    Memory, FFailingHostTest,
    testing::Values(FFailure{
        "Eaten", [] { GSys->Exec(TEXT("debug eatmem")); },
        "There is no memory left\r\n\r\nHistory: FMallocWindows::Malloc <- Inner <- Middle <- Outer"}),
    GetName);
#endif

TEST_F(FHostTest, EndsAtTheUsersSecondBreak)
{
    signal(SIGHUP, SIG_IGN); // ignores the hang-up signal, as "nohup" does for the programs that it starts
    // Restores the default, because the test itself may have been started with this signal
    // ignored.
    signal(SIGINT, SIG_DFL);
    // Sends a hang-up first, which must have no effect as it was ignored before the program
    // started. If it requests an exit nevertheless, the code 2 makes the test fail, because the
    // callers expect 0 or 1. Then sends the first break and waits until the program has noticed
    // it.
    const auto Break = []
    {
        kill(getpid(), SIGHUP);
        appSleep(0.1f);
        if (GIsRequestingExit)
            std::_Exit(2);
        kill(getpid(), SIGINT);
        while (!GIsRequestingExit)
            appSleep(0.01f);
    };
    // A single break is a request: the program ends normally with code 0. EXPECT_EXIT runs this in
    // a child process, so the core can be started again below.
    EXPECT_EXIT(std::_Exit(Run(Break)), testing::ExitedWithCode(0), "");
    const auto BreakTwice = [&]
    {
        Break();
        kill(getpid(), SIGINT);
        // The second break must end the process during this pause. The pause only gives it time to
        // do so.
        appSleep(60.f);
    };
    // Here std::_Exit is missing on purpose: the process must end by itself, and the test fails if
    // Run returns.
    EXPECT_EXIT(Run(BreakTwice), testing::ExitedWithCode(1), "");
    EXPECT_THAT(ReadFile(User / "CoreHostTests.log"), testing::EndsWith("Critical: Aborted!\r\n"));

    // A closed terminal or a logout sends several signals at once.
    const auto LogOut = []
    {
        for (INT i = 0; i < 2; i++)
        {
            // Unlike a second SIGINT, a second SIGTERM must not abort the program. The pause keeps
            // the two signals apart, since the system merges equal signals that are still pending.
            kill(getpid(), SIGTERM);
            appSleep(0.1f);
        }
    };
    EXPECT_EXIT(std::_Exit(Run(LogOut)), testing::ExitedWithCode(0), "");
}

// ---- Save slots --------------------------------------------------------------------------------------------

class FSaveSlotTest : public FHostTest
{
protected:
    // Returns the names and contents of the saved levels in a folder.
    std::map<std::string, std::string> Levels(const std::filesystem::path& Folder) const
    {
        // The map sorts by file name, so the order in which the system lists the folder doesn't
        // matter. Subfolders are left out, which matters for the slot because its cache is a
        // folder inside it.
        std::map<std::string, std::string> Result;
        for (const auto& Entry : std::filesystem::directory_iterator(Scratch / Folder))
            if (Entry.is_regular_file())
                Result[Entry.path().filename()] = ReadFile(Entry.path());
        return Result;
    }
    using FLevels = std::map<std::string, std::string>;

    // Members are initialized in the order of their declaration, so Slot must stand before Cache.
    const std::filesystem::path Slot = User / "Save", Cache = Slot / "cache";
};

// Starting the program fills the cache from the slot. The leftover "Left_pa.kvsa" disappears, and
// neither the empty level nor "Save.kvsa", whose name lacks "_pa", is copied.
TEST_F(FSaveSlotTest, TheCacheIsACopyOfTheSlotUntilItIsSaved)
{
    WriteFile(Slot / "Town_pa.kvsa", "old");
    WriteFile(Slot / "Gone_pa.kvsa", "old");
    WriteFile(Slot / "Empty_pa.kvsa", "");
    WriteFile(Slot / "Save.kvsa", "game");
    WriteFile(Cache / "Left_pa.kvsa", "over");
    Run(
        [&]
        {
            EXPECT_EQ(Levels(Cache), (FLevels{{"Town_pa.kvsa", "old"}, {"Gone_pa.kvsa", "old"}}));
            WriteFile(Cache / "Town_pa.kvsa", "new");
            WriteFile(Cache / "Cave_pa.kvsa", "new");
            // A level that was in the cache and is deleted there must also vanish from the slot
            // when the game is saved.
            std::filesystem::remove(Scratch / Cache / "Gone_pa.kvsa");
            SavePersistentActorCache();
            // "Empty_pa.kvsa" was never in the cache, so its absence there must not delete it from
            // the slot.
            EXPECT_EQ(Levels(Slot), (FLevels{{"Town_pa.kvsa", "new"},
                                             {"Cave_pa.kvsa", "new"},
                                             {"Empty_pa.kvsa", ""},
                                             {"Save.kvsa", "game"}}));
        });
}

// Distinguishes a level that the game deleted from one that never reached the cache. Saving must
// remove the first kind from the slot, but keep the second.
TEST_F(FSaveSlotTest, LevelsThatDidNotFitIntoTheCacheStay)
{
    WriteFile(Slot / "Town_pa.kvsa", "old");
    WriteFile(Slot / "Cave_pa.kvsa", "old");
    // a folder of this name prevents copying the level to the cache
    std::filesystem::create_directories(Scratch / Cache / "Cave_pa.kvsa");
    Run(
        [&]
        {
            WriteFile(Cache / "Town_pa.kvsa", "new");
            SavePersistentActorCache();
            EXPECT_EQ(Levels(Slot), (FLevels{{"Town_pa.kvsa", "new"}, {"Cave_pa.kvsa", "old"}}));
        });
}

TEST_F(FSaveSlotTest, OnlyTheFirstProgramChangesIt)
{
    WriteFile(Slot / "Town_pa.kvsa", "old");
    WriteFile(Cache / "Town_pa.kvsa", "being played");
    // Plays the part of another program that uses the slot. A lock by flock belongs to the opened
    // file, not to the process, so it also shuts out a second opening of the folder within this
    // process.
    const int First = open((Scratch / Slot).c_str(), O_RDONLY);
    ASSERT_EQ(flock(First, LOCK_EX), 0);
    Run(
        [&]
        {
            // While the slot is locked, saving must change neither the slot nor the cache, since
            // both belong to the other program.
            SavePersistentActorCache();
            EXPECT_EQ(Levels(Cache), (FLevels{{"Town_pa.kvsa", "being played"}}));
            EXPECT_EQ(Levels(Slot), (FLevels{{"Town_pa.kvsa", "old"}}));

            // Unlocks the save slot, as if the other program that used it had ended. The slot's folder
            // "cache" still contains the levels of the game that was played there. This program must not save
            // these levels as its own. It must replace them by copies of the levels that are saved in the
            // slot.
            close(First);
            WriteFile(Cache / "Cave_pa.kvsa", "being played");
            SavePersistentActorCache();
            // "Cave_pa.kvsa" is gone and "Town_pa.kvsa" has the content from the slot, so this
            // call refreshed the cache instead of saving it.
            EXPECT_EQ(Levels(Cache), (FLevels{{"Town_pa.kvsa", "old"}}));
            EXPECT_EQ(Levels(Slot), (FLevels{{"Town_pa.kvsa", "old"}}));
        });
}

// However full the disk is, saving a game either replaces all levels of the save slot, or keeps all old ones.
TEST_F(FSaveSlotTest, AFullDiskCostsNoLevel)
{
    // The parent folder must exist before the small disk is mounted at the place of the slot.
    std::filesystem::create_directories(Scratch / User);
    const FSmallDisk Disk(Scratch / Slot);
    if (!Disk.Mounted)
        GTEST_SKIP() << "no right to mount a small disk";
    for (const char* Level : {"A_pa.kvsa", "B_pa.kvsa", "C_pa.kvsa"})
        WriteFile(Slot / Level, "old");
    // Leaves room for a single small file, so the start of the program can copy only the first of
    // the three levels to the cache.
    Disk.Fill(1);
    Run(
        [&]
        {
            Disk.Clear();
            EXPECT_EQ(Levels(Cache), (FLevels{{"A_pa.kvsa", "old"}}));
            WriteFile(Cache / "A_pa.kvsa", "new");
            SavePersistentActorCache();
            // Levels B and C were not in the cache, so saving must not take them for deleted ones.
            FLevels Old = {{"A_pa.kvsa", "new"}, {"B_pa.kvsa", "old"}, {"C_pa.kvsa", "old"}};
            EXPECT_EQ(Levels(Slot), Old);

            // Now that the disk has room, this brings all three levels into the cache. From here
            // on, a missing level counts as deleted.
            LoadPersistentActorCache();
            std::filesystem::remove(Scratch / Cache / "C_pa.kvsa");
            WriteFile(Cache / "B_pa.kvsa", "newer");
            const FLevels New = {{"A_pa.kvsa", "new"}, {"B_pa.kvsa", "newer"}};
            // Each pass leaves room for one more file, until saving succeeds. A failed save must
            // leave exactly the old levels. A mixture of old and new ones also ends the loop, but
            // then the comparison after it fails.
            for (INT FilesLeft = 0; Levels(Slot) == Old; FilesLeft++)
            {
                // Ends the test if saving doesn't succeed even with plenty of room, as the loop
                // would otherwise run forever.
                ASSERT_LT(FilesLeft, 10);
                Disk.Fill(FilesLeft);
                SavePersistentActorCache();
                Disk.Clear();
            }
            EXPECT_EQ(Levels(Slot), New);
        });
}

// If the game is killed while it saves, all levels must be from the same save. To check this, each save
// writes its number into all of its levels.
TEST_F(FSaveSlotTest, AKillLeavesOneWholeSave)
{
    Run(
        [&]
        {
            for (INT Kill = 1; Kill <= 8; Kill++)
            {
                const pid_t Game = fork();
                // The child process never leaves this loop. Its numbers start at Kill * 1000, so
                // they differ from those of earlier children as long as none of these saves a
                // thousand times.
                if (!Game)
                    for (INT Save = Kill * 1000;; Save++)
                    {
                        // Each pass of this loop saves a game with six levels. First deletes the levels of
                        // the previous save. The new levels have partly other file names: for example, the
                        // names 0 to 5 are followed by 1 to 6. The test kills this process while it saves,
                        // and then checks the saved levels. If they were a mixture of two saves, there would
                        // be more or fewer than six, or they would contain different save numbers.
                        for (const auto& [Name, Content] : Levels(Cache))
                            std::filesystem::remove(Scratch / Cache / Name);
                        // Uses six of nine possible names. Save 1000 writes the levels 1 to 6
                        // (1000 % 9 = 1) and save 1001 writes 2 to 7, so each save has to delete
                        // one old file and add a new one.
                        for (INT Level = 0; Level < 6; Level++)
                            WriteFile(Cache / (std::to_string((Save + Level) % 9) + "_pa.kvsa"),
                                      std::to_string(Save));
                        SavePersistentActorCache();
                    }
                // Waits between 0.063 and 0.154 seconds, so that each kill hits a different moment
                // of the work.
                appSleep(0.05f + 0.013f * FLOAT(Kill));
                kill(Game, SIGKILL);
                // The child must be gone before its files are examined. This also removes its
                // entry from the process table.
                waitpid(Game, nullptr, 0);
                // Loading comes before the check, so what counts is the state in which the game
                // would continue, not the one at the instant of the kill.
                LoadPersistentActorCache();
                FLevels Whole = Levels(Slot);
                std::erase_if(Whole, [](const auto& File) { return !File.first.ends_with("_pa.kvsa"); });
                std::set<std::string> Saves;
                for (const auto& [Name, Save] : Whole)
                    Saves.insert(Save);
                // There may be no levels at all, if the first child was killed before it finished
                // a save.
                EXPECT_LE(Saves.size(), 1u) << testing::PrintToString(Whole);
                EXPECT_TRUE(Whole.empty() || Whole.size() == 6) << testing::PrintToString(Whole);
            }
        });
}

// ---- Log, settings and other program services --------------------------------------------------------------

TEST_F(FHostTest, WritesItsLogInPlainLines)
{
    struct FHook final : FOutputDevice
    {
        // Counts titles alone. The hook must hear them although they don't appear in the log file.
        void Serialize(const TCHAR* Text, EName Event) override { Heard += Event == NAME_Title; }
        INT Heard = 0;
    } Hook;
    // Stands for the log of an earlier run, which the next start must keep under the name
    // ".log.old".
    WriteFile(User / "CoreHostTests.log", "Critical: Aborted!");
    Run(
        [&]
        {
            GLogHook = &Hook;
            GLog->Log(NAME_Title, TEXT("A window's title"));
            GLog->Log(TEXT("K\u00F6nig \u0416"));
            GLog->Log(*FString(2000, std::u16string(2000, 'x').c_str()));
            GLogHook = nullptr;
            EXPECT_EQ(Hook.Heard, 1);
        });
    const std::string Log = ReadFile(User / "CoreHostTests.log");
    EXPECT_THAT(Log, testing::HasSubstr("Log: K\xF6nig \x7F\r\nLog: " + std::string(1016, 'x') + "\r\n"));
    EXPECT_THAT(Log, testing::Not(testing::HasSubstr("title")));
    EXPECT_EQ(ReadFile(User / "CoreHostTests.log.old"), "Critical: Aborted!") << "that of the last start";
}

TEST_F(FHostTest, AsksAndShowsProgressWhereThereIsAUser)
{
    // Joins all calls into one text, so that a single comparison checks their order as well.
    struct FProgress final : FProgressDialog
    {
        void Show(const TCHAR* Task) override { Steps += appToUtf8(Task); }
        void Update(const TCHAR* Text, INT Percent) override { Steps += " " + std::to_string(Percent); }
        void Hide() override { Steps += " done"; }
        std::string Steps;
    } Progress;
    Run(
        [&]
        {
            GProgramWarn.ProgressDialog = &Progress;
            // No task is running yet, so this must not reach the dialog.
            GWarn->StatusUpdatef(1, 2, TEXT("nothing runs"));
            EXPECT_TRUE(GWarn->BeginSlowTask(TEXT("Building"), 1, 0));
            // A nested task shows its own text, but its end must not hide the dialog. Only the end
            // of the outer task adds " done".
            GWarn->BeginSlowTask(TEXT("+"), 1, 0);
            GWarn->StatusUpdatef(1, 3, TEXT("%i"), 1);
            GWarn->EndSlowTask();
            // A total of 0 must not cause a division by zero. It gives 0 percent, whereas 1 of 3
            // above gives 33.
            GWarn->StatusUpdatef(3, 0, TEXT("%i"), 2);
            GWarn->EndSlowTask();
            EXPECT_FALSE(GIsSlowTask);
            EXPECT_EQ(Progress.Steps, "Building+ 33 0 done");

            EXPECT_TRUE(GWarn->YesNof(TEXT("Really %s?"), TEXT("so")));
            // Without a client there is nobody to ask: the answer is no, and no message box
            // appears.
            GIsClient = 0;
            EXPECT_FALSE(GWarn->YesNof(TEXT("Anyone?")));
            EXPECT_THAT(Desktop.Messages, testing::ElementsAre("Question|Really so?"));
        });
}

TEST_F(FHostTest, CleansTheDownloadCache)
{
    using namespace std::chrono;
    const auto WriteAged = [&](const char* Name, FLOAT Days)
    {
        WriteFile(Name, "data");
        // Sets the time of the last change back, because the age of a file is measured from it.
        std::filesystem::last_write_time(Scratch / Name, file_clock::now() - seconds(INT(Days * 86400)));
    };
    Run(
        [&]
        {
            // Carries the number of this running process, so the file counts as still in use and
            // must survive the cleaning.
            const std::string Mine = std::to_string(getpid()) + "-0000.tmp";
            WriteAged("a.tmp", 0);
            WriteAged("99999999-0000.tmp", 0); // temporary file of a process that doesn't exist
            WriteAged(Mine.c_str(), 0);
            WriteAged("Young.kvcache", 30.4f);
            WriteAged("Old.kvcache", 30.6f);
            WriteAged("Old.txt", 100);
            GSys->PurgeCacheDays = 30;
            GSys->CachePath = Inside("");
            GSys->CacheExt = TEXT("");
            appCleanFileCache();
            EXPECT_FALSE(Exists("a.tmp"));
            EXPECT_FALSE(Exists("99999999-0000.tmp"));
            EXPECT_TRUE(Exists(Mine));
            EXPECT_TRUE(Exists("Old.kvcache"));

            // Age matters only for files with this extension: "Old.txt" is 100 days old and stays.
            // With a limit of 30 days, a file of 30.4 days is kept and one of 30.6 days is
            // deleted.
            GSys->CacheExt = TEXT(".kvcache");
            appCleanFileCache();
            EXPECT_TRUE(Exists("Young.kvcache"));
            EXPECT_FALSE(Exists("Old.kvcache"));
            EXPECT_TRUE(Exists("Old.txt"));
        });
}

TEST_F(FHostTest, KnowsItsSettings)
{
    Run(
        [&]
        {
            const FString BaseDir = appBaseDir();
            EXPECT_EQ(GSys->SavePath, Inside(User / "Save"));
            // Cuts the 7 characters of "System\" from the end of the base folder, which leads to
            // its parent.
            EXPECT_EQ(GSys->MapPath, BaseDir.LeftChop(7) + TEXT("Maps"));
            ASSERT_EQ(GSys->Paths.Num(), 6);
            EXPECT_EQ(GSys->Paths(0), TEXT("..\\System\\*.kv"));
            // The last path is the user's own save folder, as a full path, while the first one is
            // relative to the program.
            EXPECT_EQ(GSys->Paths(5), Inside(User / "Save/*.kvsa"));
            GLog->Log(NAME_DevLoad, TEXT("Suppressed"));
        });
    EXPECT_THAT(ReadFile(User / "CoreHostTests.log"), testing::Not(testing::HasSubstr("Suppressed")));
}

TEST_F(FHostTest, FoldersOfOnesOwnReplaceNoOthers)
{
    // Contains a forward slash, and spaces around a value. The program must cope with both when it
    // reads the paths, but must not tidy them up in the file.
    const std::string
        Before = "[Core.System]\r\nPaths=Mine/*.kvnr\r\nPaths=..\\System\\*.kv\r\nPaths=..\\Maps\\*.kvnr\r\n"
                 "Paths=..\\Textures\\*.kvtx\r\nPaths=..\\Sounds\\*.kvax\r\nPaths= ..\\Music\\*.kvmx \r\n",
        After = "Paths=More\\*.kvnr\r\nCachePath=" + (Scratch / "Cache").string() + "/ \r\n";
    WriteFile(User / "CoreHostTests.ini", Before + "Paths=..\\Save\\*.kvsa\r\n" + After);
    Run(
        [&]
        {
            // The user's seven paths and the one for saved games make eight. The latter keeps its
            // place in the list, but now points to the user's save folder.
            ASSERT_EQ(GSys->Paths.Num(), 8);
            EXPECT_EQ(appToUtf8(*GSys->Paths(0)), "Mine\\*.kvnr");
            EXPECT_EQ(appToUtf8(*GSys->Paths(5)), "..\\Music\\*.kvmx");
            EXPECT_EQ(GSys->Paths(6), Inside(User / "Save/*.kvsa"));
            EXPECT_TRUE(GFileManager->MakeDirectory(*GSys->CachePath, 1));
            // The setting ends in a slash and a space. If the space were kept, the folder would
            // have a different name.
            EXPECT_TRUE(Exists("Cache"));
        });
    // Saving the settings changes one path and adds new settings behind the user's lines. The
    // others stay as they were written, including their spaces.
    EXPECT_THAT(ReadFile(User / "CoreHostTests.ini"),
                testing::StartsWith(Before + "Paths=" + appToUtf8(*Inside(User / "Save/*.kvsa")) + "\r\n" +
                                    After + "SavePath="));
}

TEST_F(FHostTest, RunsOnTheShippedSettingsWhereNoneCanBeSaved)
{
    const std::filesystem::path Shipped = std::filesystem::path(PROGRAM).parent_path() / "System/Default.ini";
    const std::string Before = ReadFile(Shipped);
    // a folder of this name prevents saving the settings
    std::filesystem::create_directories(Scratch / User / "CoreHostTests.ini");
    Run([] { EXPECT_EQ(GSys->Paths.Num(), 6); });
    // The shipped settings serve as a source only. They must not be written to when the user's own
    // file can't be saved.
    EXPECT_EQ(ReadFile(Shipped), Before);
}

TEST_F(FHostTest, KnowsItsConsoleCommands)
{
    Run(
        []
        {
            // Letter case doesn't matter for commands, but whole words do: "MEMSTATS" below must
            // not pass for "MEMSTAT".
            for (const TCHAR* Command : {TEXT("memstat"), TEXT("CONFIGHASH")})
                EXPECT_TRUE(GSys->Exec(Command, *GNull)) << appToUtf8(Command);
            for (const TCHAR* Command : {TEXT("DEBUG"), TEXT("DEBUG NOTHING"), TEXT("MEMSTATS"), TEXT("")})
                EXPECT_FALSE(GSys->Exec(Command, *GNull)) << appToUtf8(Command);
        });
}

// The size of a server's log files must be limited, because script and refused packets can cause any number
// of messages.
TEST_F(FHostTest, ServersDoNotFillTheDiskWithTheLog)
{
    Run(
        []
        {
            // Without a limit, the two loops would write about 60 MB: 60000 lines of 1000
            // characters and a little more. The checks below expect about 50 MB for all log files
            // together.
            const std::u16string Line(1000, 'x');
            for (INT i = 0; i < 30000; i++)
                GLog->Log(NAME_DevNet, Line.c_str());
            const FScriptEntry Entry;
            for (INT i = 0; i < 30000; i++)
                GLog->Log(NAME_ScriptLog, Line.c_str());
        });
    std::uintmax_t Size = 0;
    // Adds up all log files in the folder. A file that ends in ".log.old" has the extension ".old"
    // and doesn't count.
    for (const auto& File : std::filesystem::directory_iterator(Scratch / User))
        Size += File.path().extension() == ".log" ? File.file_size() : 0;
    EXPECT_GT(Size, 49000000u);
    EXPECT_LT(Size, 51000000u);
}

// The command RELAUNCH starts this test program again, with parameters that make it only list its tests.
TEST_F(FHostTest, RelaunchesItself)
{
    Run(
        [&]
        {
            // The space in the file name checks that the quoted parameter reaches the new process
            // in one piece.
            const std::string List = (Scratch / "Test List.xml").string();
            const FString Command = FString(TEXT("RELAUNCH --gtest_list_tests \"--gtest_output=xml:")) +
                                    appFromUtf8(List) + TEXT("\"");
            EXPECT_TRUE(GSys->Exec(*Command, *GNull));
            EXPECT_TRUE(GIsRequestingExit);
            // The new process runs on its own, so its output file is the only sign of it. Waits
            // for it for up to 3000 * 0.02 = 60 seconds.
            for (INT i = 0; i < 3000 && !Exists("Test List.xml"); i++)
                appSleep(0.02f);
            EXPECT_TRUE(Exists("Test List.xml"));
        });
}

// Doesn't start the core, so it needs nothing of FHostTest but the scratch folder.
class FCommandLineTest : public testing::Test, protected FScratchFolder
{
};

TEST_F(FCommandLineTest, FilesGetTheirPathsAndAddressesStay)
{
    // Relative paths in the arguments are completed with the current folder, so it must be the one
    // that contains the files.
    std::filesystem::current_path(Scratch);
    WriteFile("Maps/Entry.kvnr", "");
    WriteFile("v=2/Old.t3d", "");
    std::string Here = Scratch;
    std::ranges::replace(Here, '/', '\\');
    const struct
    {
        const ANSICHAR* Arg;
        std::string Result;
    } Cases[] = {
        {"/opt/My=1 Game/Game", R"("\opt\My=1 Game\Game")"},
        {"LOG=a/b c", R"(LOG="a\b c")"},
        {"-ini=My.ini", "-ini=\"" + Here + "\\My.ini\""},
        {"/my-server/x", R"("\my-server\x")"},
        {"Maps/Entry.kvnr", '"' + Here + "\\Maps\\Entry.kvnr\""},
        {"Maps/New.kvnr", '"' + Here + "\\Maps\\New.kvnr\""},
        {"v=2/New.t3d", '"' + Here + "\\v=2\\New.t3d\""},
        {"my-server", R"("my-server")"},
        {"-x=-1e-5", "-x=-1e-5"},
        {"Maps", "Maps"},
        {"Entry.kvnr?Game=A.B?List=x,y?LOG=x.log", R"("Entry.kvnr?Game=A.B?List=x,y?LOG=x.log")"},
        {"192.168.0.5/Entry", R"("192.168.0.5/Entry")"},
        {"vt://host/Server", R"("vt://host/Server")"},
        {"vt://host/Map\" -SERVER", R"("vt://host/Map -SERVER")"},
        {"consolecommand=OPEN vt://host/Map", R"(consolecommand="OPEN vt://host/Map")"},
        {"-x=1,2", R"(-x="1,2")"},
        {"", R"("")"},
        {"E=\"q r\"", R"(E="q r")"},
    };
    for (const auto& Case : Cases)
    {
        // GetCommandLine takes its arguments like those of main, as pointers to writable text.
        // These point to string literals, so it may only read them.
        ANSICHAR* Arg = const_cast<ANSICHAR*>(Case.Arg);
        EXPECT_EQ(appToUtf8(GetCommandLine(1, &Arg).c_str()), Case.Result) << Case.Arg;
    }
}
