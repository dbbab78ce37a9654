// The build and the level editor write to the same folders: a build must not lose files that the user has
// edited.

#include <gmock/gmock.h>
#include "KvProgramTest.h"

namespace
{
using testing::HasSubstr;

// The build script of a small game, which copies its files from the folder "Sources"
constexpr const char* Project = R"(
cmake_minimum_required(VERSION 3.25)
project(Game NONE)
set(KV_TREE ${CMAKE_BINARY_DIR}/tree)
include(")" LAY_OUT R"(")
function(add File)
    set(Source ${CMAKE_SOURCE_DIR}/Sources/${File})
    set(Made ${CMAKE_BINARY_DIR}/made/${File})
    add_custom_command(OUTPUT ${Made} COMMAND ${CMAKE_COMMAND} -E copy ${Source} ${Made} DEPENDS ${Source})
    kv_lay_out(${Made} ${KV_TREE}/${File} ${ARGN})
    set_property(GLOBAL APPEND PROPERTY FILES ${KV_TREE}/${File})
endfunction()
add(Maps/Harbour.kvnr)
add(System/VGame.kv REPLACE)
add(Textures/VTextures.kvtx REPLACE)
kv_lay_out_now(${CMAKE_SOURCE_DIR}/Menu.int ${CMAKE_BINARY_DIR}/made/Menu.int System/Menu.int)
get_property(Files GLOBAL PROPERTY FILES)
add_custom_target(Game ALL DEPENDS ${Files})
)";

class FLayOutTest : public FProgramTest
{
protected:
    void WriteSources(const std::string& Content) const
    {
        for (const char* File : Files)
            WriteFile(std::string("Sources/") + File, Content);
    }
    std::string Build() const
    {
        const FProgramResult Result = Run({CMAKE, "--build", "build"});
        EXPECT_EQ(Result.ExitCode, 0) << Result.Output;
        return Result.Output + Result.Errors;
    }

    static constexpr const char* Files[] = {"Maps/Harbour.kvnr", "System/VGame.kv",
                                            "Textures/VTextures.kvtx"};
};
} // namespace

TEST_F(FLayOutTest, EditedTextsAreKept)
{
    WriteFile("CMakeLists.txt", Project);
    WriteSources("any");
    const auto Configure = [&](const char* Source)
    {
        WriteFile("Menu.int", Source);
        const FProgramResult Result = Run({CMAKE, "-G", "Ninja", "-B", "build"});
        EXPECT_EQ(Result.ExitCode, 0) << Result.Errors;
        return ReadFile("build/tree/System/Menu.int");
    };
    // The user has translated the menu before the game comes with its own translation.
    WriteFile("build/tree/System/Menu.int", "my old menu");
    EXPECT_EQ(Configure("first"), "first");
    EXPECT_EQ(ReadFile("build/tree/Edited/Menu_edited.int"), "my old menu");
    // The copy isn't newer than its source, or a new build folder would reset the user's settings.
    EXPECT_LE(std::filesystem::last_write_time(Scratch / "build/tree/System/Menu.int"),
              std::filesystem::last_write_time(Scratch / "Menu.int"));
    EXPECT_EQ(Configure("second"), "second");

    // Switching to another branch and back writes the same text again. A newer copy would reset the user's settings.
    const std::filesystem::path Copy = Scratch / "build/tree/System/Menu.int";
    const auto Time = std::filesystem::last_write_time(Copy) - std::chrono::hours(1);
    std::filesystem::last_write_time(Copy, Time);
    EXPECT_EQ(Configure("second"), "second");
    EXPECT_EQ(std::filesystem::last_write_time(Copy), Time);

    WriteFile("build/tree/System/Menu.int", "my menu");
    for (int i = 0; i < 2; i++)
        EXPECT_EQ(Configure("second"), "my menu");
    EXPECT_EQ(Configure("third"), "third");
    EXPECT_EQ(ReadFile("build/tree/Edited/Menu_edited2.int"), "my menu");
}

TEST_F(FLayOutTest, EditedFilesAreKept)
{
    WriteFile("CMakeLists.txt", Project);
    WriteFile("Menu.int", "menu");
    WriteSources("first");
    WriteFile("build/tree/Maps/Harbour.kvnr", "older than the game's");
    ASSERT_EQ(Run({CMAKE, "-G", "Ninja", "-B", "build"}).ExitCode, 0);
    EXPECT_THAT(Build(),
                testing::AllOf(HasSubstr("Harbour_edited.kvnr"), testing::Not(HasSubstr("was edited"))));
    EXPECT_EQ(ReadFile("build/tree/Edited/Harbour_edited.kvnr"), "older than the game's");
    EXPECT_EQ(ReadFile("build/tree/Maps/Harbour.kvnr"), "first");

    // Changes the sources of the game's files. Then changes two files that the last build has made from them,
    // as if the user had edited these in the level editor. The edited files are now newer than their sources,
    // so they seem to be up to date. The next build must still notice that their sources have changed.
    WriteSources("second");
    WriteFile("build/tree/Maps/Harbour.kvnr", "my harbour");
    WriteFile("build/tree/System/VGame.kv", "my classes");
    std::string Output = Build();
    EXPECT_EQ(ReadFile("build/tree/Maps/Harbour.kvnr"), "my harbour");
    EXPECT_THAT(Output, HasSubstr("Maps/Harbour.kvnr was edited and stays as it is"));
    EXPECT_EQ(ReadFile("build/tree/System/VGame.kv"), "second");
    EXPECT_EQ(ReadFile("build/tree/Edited/VGame_edited.kv"), "my classes");
    EXPECT_THAT(Output, HasSubstr("Export All Scripts"));
    EXPECT_EQ(ReadFile("build/tree/Textures/VTextures.kvtx"), "second");

    // The user edits a package again. The next build must keep the edited package, because the package's
    // sources haven't changed. After a change of the sources, a build replaces the package by a new one. It
    // must then move the edited package to the folder Edited, beside the one that it has moved there before.
    WriteFile("build/tree/System/VGame.kv", "more classes");
    EXPECT_THAT(Build(), testing::Not(HasSubstr("was edited")));
    EXPECT_EQ(ReadFile("build/tree/System/VGame.kv"), "more classes");
    WriteSources("third");
    Build();
    EXPECT_EQ(ReadFile("build/tree/Edited/VGame_edited2.kv"), "more classes");
    EXPECT_EQ(ReadFile("build/tree/Edited/VGame_edited.kv"), "my classes");

    // If the user removes an edited map, as the build's message suggests, the next build restores the game's
    // own map.
    std::filesystem::remove(Scratch / "build/tree/Maps/Harbour.kvnr");
    EXPECT_THAT(Build(), testing::Not(HasSubstr("was edited")));
    EXPECT_EQ(ReadFile("build/tree/Maps/Harbour.kvnr"), "third");
}
