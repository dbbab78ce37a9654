// Starts the game with various command lines, and checks its log and settings.

#include <gmock/gmock.h>

#include "KvProgramTest.h"

using testing::HasSubstr;
using testing::Not;

class FLaunchTest : public FProgramTest
{
protected:
    FLaunchTest() { setenv("HOME", Scratch.c_str(), 1); }

    std::string ReadUserFile(const char* Name) const
    {
        return ReadFile("Documents/Veltharn Saga/" + std::string(Name));
    }
};

TEST_F(FLaunchTest, PlaysUnseenUntilACommandEndsIt)
{
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    const std::string Macro =
        "A folder with a name that is so long that no short buffer can take it/macro.txt";
    WriteFile(Macro, "RMODE 6\nTHUMBNAIL\nexit\n");
    const FProgramResult Result =
        Run({PROGRAM, "-NOFRONTEND", "-NOSOUND", "EXEC=" + (Scratch / Macro).string()});
    EXPECT_EQ(Result.ExitCode, 0) << ReadUserFile("Game.log");
    EXPECT_THAT(ReadUserFile("Game.log"), HasSubstr("Init: Game engine initialized"));
    EXPECT_THAT(ReadUserFile("Game.ini"), HasSubstr("RunCount=1"));
    EXPECT_EQ(ReadUserFile("Running.ini"), "(no file)");
}

// Users who click twice start the game twice at once. The second process must leave the first one's log alone.
TEST_F(FLaunchTest, ASecondClickShowsNoSecondMenu)
{
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    const FProgramResult Result =
        Run({"timeout", "30", "bash", "-c",
             PROGRAM " LOG=a.log & " PROGRAM " LOG=b.log & wait -n; kill $(jobs -pr); wait"});
    EXPECT_EQ(Result.ExitCode, 0) << "both menus stay";
    EXPECT_NE(ReadUserFile("a.log") == "(no file)", ReadUserFile("b.log") == "(no file)");
}

TEST_F(FLaunchTest, FindsNoCardWhereThereIsNone)
{
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    setenv("__EGL_VENDOR_LIBRARY_DIRS", Scratch.c_str(),
           1); // hides the OpenGL drivers of this machine
    EXPECT_EQ(Run({PROGRAM, "testrendev=D3DDrv.D3DRenderDevice"}).ExitCode, 0);
    const std::string Settings = ReadUserFile("Game.ini");
    EXPECT_THAT(Settings, HasSubstr("dwVendorId=0\r\n"));
    EXPECT_THAT(Settings, HasSubstr("dwDeviceId=0\r\n"));
    EXPECT_THAT(Settings, HasSubstr("VRAM=0\r\n"));
    EXPECT_EQ(ReadUserFile("Detected.ini"), "");
    EXPECT_THAT(ReadUserFile("Game.log"), HasSubstr("there is no graphics card with a driver"));
}

// A server that runs as a service has no windows for messages. So it must print errors to the terminal.
TEST_F(FLaunchTest, AServerPrintsWhyItCantRun)
{
    unsetenv("QT_QPA_PLATFORM");
    unsetenv("DISPLAY");
    EXPECT_THAT(Run({PROGRAM, "NoSuchMap", "-SERVER"}).Errors, HasSubstr("There is no file NoSuchMap"));
    EXPECT_THAT(ReadUserFile("Game.log"), Not(HasSubstr("platform plugin")));

    std::string Settings = ReadUserFile("Game.ini");
    Settings.replace(Settings.find("Port=7777"), 9, "Port=none");
    WriteFile("Documents/Veltharn Saga/Game.ini", Settings);
    const FProgramResult Result = Run({PROGRAM, "Cellar", "-SERVER"});
    EXPECT_EQ(Result.ExitCode, 1);
    EXPECT_THAT(Result.Errors, HasSubstr("set Port to a number"));

    WriteFile("a file", "");
    setenv("HOME", (Scratch / "a file").c_str(), 1);
    EXPECT_THAT(Run({PROGRAM, "NoSuchMap", "-SERVER", "ABSLOG=/nowhere/log"}).Errors,
                HasSubstr("can't write its log file /nowhere/log"));

    // Whoever reads the output may end earlier than the server. Without this file, a library prints, too.
    setenv("FONTCONFIG_FILE", "/nowhere/fonts", 1);
    Run({"sh", "-c", "(" PROGRAM " NoSuchMap -SERVER ABSLOG=/nowhere/log; echo $? >code) 2>&1 | true"});
    EXPECT_EQ(ReadFile("code"), "1\n");
}

// An administrator has edited the settings as root, so the server can't read them. Because root can read any
// file, a folder takes the place of the file here.
TEST_F(FLaunchTest, AServerLogsThatItCantReadItsSettings)
{
    std::filesystem::create_directories(Scratch / "Documents/Veltharn Saga/Game.ini");
    Run({PROGRAM, "NoSuchMap", "-SERVER"});
    EXPECT_THAT(ReadUserFile("Game.log"), HasSubstr("Game.ini can't be read"));
}

TEST_F(FLaunchTest, SaysThatADisplayIsMissing)
{
    unsetenv("QT_QPA_PLATFORM");
    unsetenv("DISPLAY");
    const FProgramResult Result = Run({PROGRAM});
    EXPECT_EQ(Result.ExitCode, 1);
    EXPECT_THAT(Result.Errors, HasSubstr("needs a graphical desktop"));
}
