// The build installs what is missing, on a machine that also has other uses.

#include <gmock/gmock.h>
#include "KvProgramTest.h"

// Stands in for the system's package manager: a repository that the new packages don't need is gone, and the packages
// are in conflict with a cross compiler.
static constexpr const char* PackageManager = R"(#!/bin/sh
[ "$1" = install ] || exit 100
echo "The following packages will be REMOVED: gcc-arm-linux-gnueabihf"
case "$*" in *--no-remove*) exit 100 ;; esac
touch removed
)";

// After a build by root, another user can't build. Root may write everywhere, so the script runs as "nobody" then.
TEST_F(FProgramTest, OnlyTheOwnerOfABuildCanBuild)
{
    // LAY_OUT is a file in a folder directly below the project's root, so taking the parent path
    // twice gives the root: P/a/b becomes P/a, then P.
    const std::filesystem::path Script =
        std::filesystem::path(LAY_OUT).parent_path().parent_path() / ".ci/build";
    std::filesystem::create_directories(Scratch / ".ci");
    std::filesystem::copy(Script, Scratch / ".ci");
    std::filesystem::create_directory(Scratch / "build");
    // Mode 0555 takes the write permission from the owner too. So an ordinary user who runs this
    // test is refused in the folder that he has just created, and no second account is needed.
    std::filesystem::permissions(Scratch / "build", std::filesystem::perms(0555));
    // The script may run as a user who doesn't own the scratch folder. He must be able to enter
    // it, so that the folder build is the only obstacle.
    std::filesystem::permissions(Scratch, std::filesystem::perms(0777));
    std::vector<std::string> Command = {(Scratch / ".ci/build").string(), "build"};
    if (geteuid() == 0)
        Command.insert(Command.begin(), {"setpriv", "--reuid=65534", "--clear-groups"});
    const FProgramResult Result = Run(Command);
    EXPECT_EQ(Result.ExitCode, 1);
    EXPECT_THAT(Result.Errors, testing::StartsWith("Only a user who can write to "));
}

TEST_F(FProgramTest, AFolderInWhichCMakeFailsIsNamed)
{
    const std::filesystem::path Script =
        std::filesystem::path(LAY_OUT).parent_path().parent_path() / ".ci/build";
    // Each name has characters with a special meaning in build files, shells or patterns. The last
    // one contains a single backslash.
    for (const char* Folder : {"C#", "kalvex [1]", "back\\slash"})
    {
        std::filesystem::create_directories(Scratch / Folder / ".ci");
        std::filesystem::copy(Script, Scratch / Folder / ".ci");
        EXPECT_THAT(Run({(Scratch / Folder / ".ci/build").string(), "build"}).Errors,
                    testing::StartsWith("CMake can't build in " + (Scratch / Folder).string()));
    }
}

// The folder "build" also has the user's maps, so deleting it must not be the cure.
TEST_F(FProgramTest, AProjectBuildsInItsNewFolder)
{
    const std::filesystem::path Script =
        std::filesystem::path(LAY_OUT).parent_path().parent_path() / ".ci/build";
    // The real script would install packages. This one does nothing and succeeds.
    WriteFile("Old/.ci/prepare", "#!/bin/sh\n");
    std::filesystem::permissions(Scratch / "Old/.ci/prepare", std::filesystem::perms::owner_all);
    std::filesystem::copy(Script, Scratch / "Old/.ci");
    WriteFile("Old/cmake/i686-linux-gnu.cmake", "");
    WriteFile("Old/CMakeLists.txt", "cmake_minimum_required(VERSION 3.25)\nproject(Game NONE)\n");
    // The first build leaves a CMake cache in Old/build, which records the absolute path of its
    // folder. CMake refuses such a cache after the folder has moved, so the second build only
    // succeeds if the script deals with that.
    ASSERT_EQ(Run({(Scratch / "Old/.ci/build").string(), "build"}).ExitCode, 0);
    WriteFile("Old/build/tree/Maps/Tower.kvnr", "my tower");
    std::filesystem::rename(Scratch / "Old", Scratch / "New");
    const FProgramResult Result = Run({(Scratch / "New/.ci/build").string(), "build"});
    EXPECT_EQ(Result.ExitCode, 0) << Result.Errors << Result.Output;
    EXPECT_EQ(ReadFile("New/build/tree/Maps/Tower.kvnr"), "my tower");
}

TEST_F(FProgramTest, PreparingABuildRemovesNoPackages)
{
    // The tools in bin hide the system's, because bin comes first in PATH. Here id prints 0, so
    // that the script takes itself to be run by root and has no need of sudo.
    WriteFile("bin/apt-get", PackageManager);
    WriteFile("bin/id", "#!/bin/sh\necho 0\n");
    for (const char* Tool : {"dpkg", "dpkg-query"})
        WriteFile(std::filesystem::path("bin") / Tool, "#!/bin/sh\n");
    for (const auto& Tool : std::filesystem::directory_iterator(Scratch / "bin"))
        std::filesystem::permissions(Tool, std::filesystem::perms::owner_all);
    const std::filesystem::path Project = std::filesystem::path(LAY_OUT).parent_path().parent_path();
    const FProgramResult Result = Run(
        {"env", "PATH=" + (Scratch / "bin").string() + ":/usr/bin:/bin", (Project / ".ci/prepare").string()});
    EXPECT_NE(Result.ExitCode, 0);
    EXPECT_FALSE(Exists("removed"));
    // apt-get prints the package's name to its standard output, but the user must find it among
    // the errors.
    EXPECT_THAT(Result.Errors, testing::HasSubstr("gcc-arm-linux-gnueabihf"));
}

// Desktops bring sudo, which refuses the user if root has a password.
TEST_F(FProgramTest, ThePrintedCommandSuitsTheUser)
{
    const std::filesystem::path Project = std::filesystem::path(LAY_OUT).parent_path().parent_path();
    for (const auto& [Answer, Command] :
         {std::pair("Sorry, user lyra may not run sudo on moor.", "  su - -c 'dpkg"),
          std::pair("sudo: a password is required", "  sudo sh -c 'dpkg")})
    {
        // sudo fails with exit code 1 in both cases, so only its message tells them apart: a user
        // without the right to use sudo needs su, while one who merely has to type a password can
        // use sudo.
        WriteFile("bin/sudo", "#!/bin/sh\necho '" + std::string(Answer) + "' >&2\nexit 1\n");
        WriteFile("bin/id", "#!/bin/sh\necho 1000\n");
        WriteFile("bin/dpkg-query", "#!/bin/sh\n");
        for (const auto& Tool : std::filesystem::directory_iterator(Scratch / "bin"))
            std::filesystem::permissions(Tool, std::filesystem::perms::owner_all);
        const std::string Path = "PATH=" + (Scratch / "bin").string() + ":/usr/bin:/bin";
        EXPECT_THAT(Run({"env", Path, (Project / ".ci/prepare").string()}).Errors,
                    testing::HasSubstr(Command));
    }
}

TEST_F(FProgramTest, ProgramsAreStartedByTheirNames)
{
    const std::filesystem::path Project = std::filesystem::path(LAY_OUT).parent_path().parent_path();
    std::filesystem::copy(Project / "run", Scratch);
    for (const char* Program : {".ci/build", "build/tree/Game", "build/tree/KalvexEd"})
    {
        // Prints the program's name without its folders, then its arguments. For build/tree/Game
        // with the argument Cellar, this is "Game Cellar".
        WriteFile(Program, "#!/bin/sh\necho \"${0##*/} $*\"\n");
        std::filesystem::permissions(Scratch / Program, std::filesystem::perms::owner_all);
    }
    // The build comes first each time. Without arguments the game starts, and the space after its
    // name is the one that echo puts before the empty list.
    EXPECT_EQ(Run({"./run"}).Output, "build build\nGame \n");
    EXPECT_EQ(Run({"./run", "Cellar", "-NOSOUND"}).Output, "build build\nGame Cellar -NOSOUND\n");
    // A first argument that names a program, in upper or lower case, selects it and isn't passed
    // on. Cellar above names none, so it went to the game.
    EXPECT_EQ(Run({"./run", "kalvexed", "Cellar"}).Output, "build build\nKalvexEd Cellar\n");
}

// ctest ignores a name without "-R", and would run all tests.
TEST_F(FProgramTest, ANameChoosesTests)
{
    const std::filesystem::path Project = std::filesystem::path(LAY_OUT).parent_path().parent_path();
    std::filesystem::copy(Project / "test", Scratch);
    for (const char* Program : {".ci/build", "bin/ctest"})
    {
        WriteFile(Program, "#!/bin/sh\necho \"$*\"\n");
        std::filesystem::permissions(Scratch / Program, std::filesystem::perms::owner_all);
    }
    // The script inherits this PATH from the test's own process, so it finds the ctest that only
    // prints its arguments.
    setenv("PATH", ((Scratch / "bin").string() + ":/usr/bin:/bin").c_str(), 1);
    EXPECT_THAT(Run({"./test", "FString"}).Output, testing::EndsWith(" -R FString\n"));
    EXPECT_THAT(Run({"./test", "-R", "FString"}).Output, testing::EndsWith(" -R FString\n"));
}
