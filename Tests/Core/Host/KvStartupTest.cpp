// The settings files that a program creates at its first start, and keeps or replaces at later starts.

#include <chrono>
#include <thread>
#include <sys/file.h>
#include <gmock/gmock.h>
#include "KvProgramTest.h"

namespace
{
using namespace std::chrono_literals;

// A copy of the installed files, and a user without any settings yet.
class FStartupTest : public FProgramTest
{
protected:
    FStartupTest()
    {
        const std::filesystem::path Program = PROGRAM;
        std::filesystem::create_directories(Scratch / "Game/System");
        std::filesystem::copy(Program, Scratch / "Game");
        for (const char* Name : {"Core.so", "Core.int", "Window.int", "Default.ini", "DefUser.ini"})
            std::filesystem::copy(Program.parent_path() / "System" / Name, Scratch / "Game/System");
        setenv("HOME", (Scratch / Home).c_str(), 1);
    }
    FProgramResult Start(std::vector<std::string> Args = {}) const
    {
        Args.insert(Args.begin(), (Scratch / "Game/kvcc").string());
        return Run(Args);
    }
    auto GetTime(const std::filesystem::path& Name) const
    {
        return std::filesystem::last_write_time(Scratch / Name);
    }
    void MakeOlder(const std::filesystem::path& Name, std::chrono::seconds Age) const
    {
        std::filesystem::last_write_time(Scratch / Name, GetTime(Name) - Age);
    }
    std::vector<std::string> GetPaths(const std::filesystem::path& Ini) const
    {
        std::vector<std::string> Result;
        std::istringstream Lines(ReadFile(Ini));
        for (std::string Line; std::getline(Lines, Line);)
            if (Line.starts_with("Paths="))
                Result.push_back(Line.substr(6, Line.find('\r') - 6));
        return Result;
    }
    std::string Inside(const std::filesystem::path& Name) const
    {
        std::string Result = (Scratch / Name).string();
        std::replace(Result.begin(), Result.end(), '/', '\\');
        return Result;
    }

    const std::string Home = std::string(230, 'h'); // a long name: the program must not truncate paths
    const std::filesystem::path User = Home + "/Documents/Veltharn Saga";
};
} // namespace

TEST_F(FStartupTest, PreparesSettingsAndSaveSlot)
{
    WriteFile(User / "Save/Slot3/cache/Town_pa.kvsa", "being played");

    const FProgramResult First = Start({"SAVESLOT=3"});
    EXPECT_EQ(First.ExitCode, 0) << First.Errors;
    EXPECT_EQ(First.Errors, "");
    EXPECT_THAT(First.Output, testing::HasSubstr("kvcc"));
    EXPECT_EQ(ReadFile(User / "User.ini"), ReadFile("Game/System/DefUser.ini"));
    EXPECT_EQ(ReadFile(User / "Save/Slot3/cache/Town_pa.kvsa"), "being played") << "by another program";
    const auto Paths = GetPaths(User / "kvcc.ini");
    ASSERT_EQ(Paths.size(), 6u);
    EXPECT_EQ(Paths[5], Inside(User / "Save/Slot3/*.kvsa"));

    const std::string Log = ReadFile(User / "kvcc.log");
    EXPECT_THAT(Log, testing::StartsWith("Log: Log file open, "));
    EXPECT_THAT(Log, testing::HasSubstr("Save Slot Path: " + Inside(User / "Save/Slot3")));
    EXPECT_LT(Log.find("Exit: Preparing to exit.\r\n"), Log.find("Exit: Exiting.\r\n"));
    EXPECT_NE(Log.find("Exit: Exiting.\r\n"), std::string::npos);

    // A program's second start doesn't change the settings files
    MakeOlder(User / "kvcc.ini", 10s);
    MakeOlder(User / "User.ini", 10s);
    MakeOlder("Game/System/Default.ini", 1h);
    MakeOlder("Game/System/DefUser.ini", 1h);
    const auto SystemTime = GetTime(User / "kvcc.ini"), UserTime = GetTime(User / "User.ini");
    EXPECT_EQ(Start({"SAVESLOT=3"}).ExitCode, 0);
    EXPECT_EQ(GetTime(User / "kvcc.ini"), SystemTime);
    EXPECT_EQ(GetTime(User / "User.ini"), UserTime);

    WriteFile(User / "kvcc.ini", "");
    EXPECT_EQ(Start().ExitCode, 0);
    EXPECT_THAT(ReadFile(User / "kvcc.ini"), testing::HasSubstr("Paths=..\\System")) << "after a power cut";

    // All programs share the player's key settings in User.ini, but each program also has a settings file of
    // its own. If this file is missing, the program is started for the first time. It must then create the
    // file, and leave an existing User.ini unchanged.
    WriteFile(User / "User.ini", "[Changed]\r\n");
    std::filesystem::remove(Scratch / User / "kvcc.ini");
    EXPECT_EQ(Start().ExitCode, 0);
    EXPECT_EQ(ReadFile(User / "User.ini"), "[Changed]\r\n");

    // If Default.ini is newer, the program replaces both its own settings and the player's key settings. It
    // keeps copies of the old files, so that the player's changes aren't lost.
    WriteFile("Game/System/Default.ini", ReadFile("Game/System/Default.ini") + "[New]\r\nKey=1\r\n");
    MakeOlder(User / "User.ini", 1h);
    MakeOlder(User / "kvcc.ini", 1h);
    EXPECT_EQ(Start().ExitCode, 0);
    EXPECT_THAT(ReadFile(User / "kvcc.ini"), testing::HasSubstr("[New]"));
    EXPECT_EQ(ReadFile(User / "User.ini"), ReadFile("Game/System/DefUser.ini"));
    EXPECT_EQ(ReadFile(User / "User.ini.old"), "[Changed]\r\n");

    // The next resets keep this copy, and need only one copy of the same settings.
    for (int i = 0; i < 2; i++)
    {
        WriteFile(User / "User.ini", "[Again]\r\n");
        MakeOlder(User / "User.ini", 1h);
        EXPECT_EQ(Start().ExitCode, 0);
    }
    EXPECT_EQ(ReadFile(User / "User.ini.old"), "[Changed]\r\n");
    EXPECT_EQ(ReadFile(User / "User.ini.old2"), "[Again]\r\n");
    EXPECT_FALSE(Exists(User / "User.ini.old3"));

    // If no copy can be made, the player's settings stay as they are. Here, a folder is in the way, which the
    // program doesn't notice before it copies, as the folder has no time.
    WriteFile(User / "User.ini", "[Mine]\r\n");
    MakeOlder(User / "User.ini", 1h);
    WriteFile(User / "User.ini.old3/file", "");
    const timespec NoTime[2] = {};
    ASSERT_EQ(utimensat(AT_FDCWD, (Scratch / User / "User.ini.old3").c_str(), NoTime, 0), 0);
    EXPECT_EQ(Start().ExitCode, 0);
    EXPECT_EQ(ReadFile(User / "User.ini"), "[Mine]\r\n");

    // Default settings from the future, as from a computer in another time zone, don't replace the user's at
    // each start.
    WriteFile(User / "User.ini", "[Changed]\r\n");
    for (const char* Name : {"Default.ini", "DefUser.ini"})
        MakeOlder(std::filesystem::path("Game/System") / Name, -3h);
    EXPECT_EQ(Start().ExitCode, 0);
    EXPECT_EQ(ReadFile(User / "User.ini"), "[Changed]\r\n");
}

// Two programs that start together mustn't both replace old settings: the second one would replace the copy, too.
TEST_F(FStartupTest, WaitsWhileAnotherProgramReplacesSettings)
{
    WriteFile(User / "User.ini", "[Mine]\r\n");
    MakeOlder(User / "User.ini", 10h);
    const int Folder = open((Scratch / User).c_str(), O_RDONLY | O_CLOEXEC);
    ASSERT_EQ(flock(Folder, LOCK_EX), 0);
    std::thread Other(
        [&]
        {
            std::this_thread::sleep_for(1s);
            WriteFile(User / "User.ini", "[New]\r\n");
            close(Folder);
        });
    EXPECT_EQ(Start().ExitCode, 0);
    Other.join();
    EXPECT_EQ(ReadFile(User / "User.ini"), "[New]\r\n");
    EXPECT_FALSE(Exists(User / "User.ini.old"));
}

// The game was built by root, and another user starts it.
TEST_F(FStartupTest, DownloadsGoWhereTheUserCanWrite)
{
    std::filesystem::create_directories(Scratch / Home);
    for (const std::filesystem::path& Folder : {Scratch / Home, std::filesystem::path(Scratch)})
        std::filesystem::permissions(Folder, std::filesystem::perms(0777));
    std::filesystem::permissions(Scratch / "Game", std::filesystem::perms(0555));
    std::vector<std::string> Command = {(Scratch / "Game/kvcc").string()};
    if (geteuid() == 0)
        Command.insert(Command.begin(), {"setpriv", "--reuid=65534", "--clear-groups"});
    EXPECT_EQ(Run(Command).ExitCode, 0);
    std::filesystem::permissions(Scratch / "Game", std::filesystem::perms(0755)); // can be deleted again
    EXPECT_THAT(ReadFile(User / "kvcc.log"),
                testing::HasSubstr("Downloads are stored in " + (Scratch / User / "Cache").string()));
}

TEST_F(FStartupTest, AddsTheSavePathWhereThereIsNone)
{
    WriteFile("My Settings.ini", "[Core.System]\r\nPaths=..\\Maps\\*.kvnr\r\n");
    const FProgramResult Result = Start(
        {"INI=" + (Scratch / "My Settings.ini").string(), "ABSLOG=" + (Scratch / "My Log.txt").string()});
    EXPECT_EQ(Result.ExitCode, 0) << Result.Errors;
    EXPECT_THAT(GetPaths("My Settings.ini"),
                testing::ElementsAre("..\\Maps\\*.kvnr", Inside(User / "Save/*.kvsa")));
    EXPECT_TRUE(Exists("My Log.txt"));
    EXPECT_FALSE(Exists(User / "kvcc.ini"));
}

TEST_F(FStartupTest, RunsToolsOfOtherModules)
{
    std::filesystem::copy(TOOL_MODULE, Scratch / "Game/System");
    WriteFile("Game/System/ToolModule.int",
              "[Public]\nObject=(Name=ToolModule.EchoCommandlet,Class=Class,MetaClass=Core.Commandlet)\n");
    EXPECT_THAT(Start().Output, testing::HasSubstr("  echo         says what it hears\n"));
    for (const char* Name : {"echo", "ToolModule.Echo", "toolmodule.echocommandlet"})
    {
        const FProgramResult Result = Start({"SAVESLOT=1", Name, "a", "b c"});
        EXPECT_EQ(Result.ExitCode, 7) << Name;
        EXPECT_EQ(Result.Output, "Heard a \"b c\", server 1, editor 0\n");
        EXPECT_EQ(Result.Errors, "Careful\n");
    }
    const FProgramResult Failed = Start({"echo", "-fail"});
    EXPECT_EQ(Failed.ExitCode, 1);
    EXPECT_THAT(Failed.Errors, testing::HasSubstr("Failed"));

    // Replaces the default settings by ones that don't set the language: the tool must still run.
    WriteFile("Game/System/Default.ini", "[Core.System]\nPaths=..\\System\\*.kv\n");
    EXPECT_EQ(Start({"echo", "again"}).ExitCode, 5);
}

TEST_F(FStartupTest, RunsWithoutTextsOnAFullDisk)
{
    std::filesystem::remove(Scratch / "Game/System/Core.int");
    EXPECT_EQ(Run({"timeout", "60", Scratch / "Game/kvcc", "ABSLOG=/dev/full"}).ExitCode, 0);
    EXPECT_TRUE(std::filesystem::is_character_file("/dev/full"));
}

TEST_F(FStartupTest, PrintsIntoNoFileWhenItsOutputIsClosed)
{
    EXPECT_EQ(Run({"sh", "-c", "exec \"$0\" Nonsense 2>&-", Scratch / "Game/kvcc"}).ExitCode, 1);
    EXPECT_THAT(ReadFile(User / "kvcc.log"), testing::Not(testing::HasSubstr("kvcc: Nonsense")));
}

TEST_F(FStartupTest, SaysWhatIsMissing)
{
    const FProgramResult NoTool = Start({"Nonsense"});
    EXPECT_EQ(NoTool.ExitCode, 1);
    EXPECT_THAT(NoTool.Errors, testing::HasSubstr("Nonsense"));

    WriteFile("Game/System/Broken.so", "no code");
    EXPECT_THAT(Start({"Broken.Tool"}).Errors, testing::HasSubstr("Broken.so: "));
    WriteFile("Damaged.ini", "no settings");
    EXPECT_THAT(Start({"INI=" + (Scratch / "Damaged.ini").string()}).Errors,
                testing::HasSubstr("Delete the settings file"));

    std::filesystem::remove(Scratch / "Game/System/DefUser.ini");
    std::filesystem::remove(Scratch / User / "User.ini");
    const FProgramResult NoIni = Start();
    EXPECT_EQ(NoIni.ExitCode, 1);
    EXPECT_THAT(NoIni.Errors, testing::HasSubstr("DefUser.ini"));
}
