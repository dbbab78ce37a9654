// The command-line tools, as somebody meets them who types a name to see what it does.

#include <gmock/gmock.h>
#include "KvProgramTest.h"

using FToolsTest = FProgramTest;

TEST_F(FToolsTest, TellHowTheyAreCalled)
{
    setenv("HOME", Scratch.c_str(), 1);
    for (const char* Tool : {"make", "pkg", "makemap", "exportmap", "checksum"})
    {
        const FProgramResult Result = Run({PROGRAM, Tool});
        EXPECT_EQ(Result.ExitCode, 1) << Tool;
        EXPECT_THAT(Result.Errors, testing::StartsWith(std::string("usage:  kvcc ") + Tool + " ")) << Tool;
    }
    EXPECT_THAT(Run({PROGRAM, "--help"}).Output,
                testing::HasSubstr("exportmap    Writes a map as text: kvcc exportmap MAP FILE\n"));
}
