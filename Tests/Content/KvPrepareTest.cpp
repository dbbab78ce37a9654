// The build installs what is missing, on a machine that also has other uses.

#include <gmock/gmock.h>
#include "KvProgramTest.h"

// Stands in for the system's package manager: the new packages are in conflict with a cross compiler.
static constexpr const char* PackageManager = R"(#!/bin/sh
[ "$1" = install ] || exit 0
echo "The following packages will be REMOVED: gcc-arm-linux-gnueabihf"
case "$*" in *--no-remove*) exit 100 ;; esac
touch removed
)";

TEST_F(FProgramTest, PreparingABuildRemovesNoPackages)
{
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
    EXPECT_THAT(Result.Errors, testing::HasSubstr("gcc-arm-linux-gnueabihf"));
}
