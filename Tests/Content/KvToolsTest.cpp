// Runs the command-line tools with typical mistakes of new users.

#include <gmock/gmock.h>
#include "KvProgramTest.h"

class FToolsTest : public FProgramTest
{
protected:
    // Copies the tools into the folder "Game", where they save packages and maps. The copy has only the packages that
    // the build has made.
    void CopyGame()
    {
        setenv("HOME", Scratch.c_str(), 1);
        std::filesystem::create_directories(Scratch / "Game/Maps");
        std::filesystem::copy(PROGRAM, Scratch / "Game");
        std::filesystem::copy(std::filesystem::path(PROGRAM).parent_path() / "../made/System",
                              Scratch / "Game/System");
    }
};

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
    EXPECT_EQ(Run({PROGRAM, "tour", "-h"}).Output, "Shows what scripts can do\n");
    EXPECT_EQ(Run({PROGRAM, "make", "--help"}).Output, "Compiles script packages: kvcc make FOLDER ...\n");
}

// Relative file names refer to the user's current folder. Messages contain full paths, so that the user can
// open the files.
TEST_F(FToolsTest, TakeFilesFromTheFolderOfTheUser)
{
    CopyGame();
    WriteFile("Dusk/Moth.kvc", "class Moth expands Object;\n");
    EXPECT_EQ(Run({"Game/kvcc", "make", "Dusk"}).ExitCode, 0);
    EXPECT_TRUE(Exists("Game/System/Dusk.kv"));

    WriteFile("Dusk/Old/Fly.kvc", "class Fly expands Object;\n");
    EXPECT_EQ(Run({"Game/kvcc", "make", "Dusk"}).Errors,
              "warning: the class texts in " + (Scratch / "Dusk/Old").string() +
                  " are left out: move them to " + (Scratch / "Dusk").string() + "\n");

    EXPECT_EQ(Run({"Game/kvcc", "make", ""}).ExitCode, 1);

    std::vector<std::string> Long(300, "Dusk"); // as from "kvcc make Mods/*"
    Long.insert(Long.begin(), {"Game/kvcc", "make"});
    EXPECT_EQ(Run(Long).Errors, "kvcc: the command line is too long. Name fewer files at once\n");

    const std::string Tool = "class Count expands Commandlet;\nint Main(string Parms) { return 3; }\n";
    WriteFile("my-mod/Count.kvc", Tool);
    EXPECT_EQ(Run({"Game/kvcc", "make", "my-mod"}).ExitCode, 0);
    EXPECT_EQ(Run({"Game/kvcc", "my-mod.Count"}).ExitCode, 3);
    WriteFile("my mod/Count.kvc", Tool);
    EXPECT_THAT(Run({"Game/kvcc", "make", "my mod"}).Errors, testing::HasSubstr("rename the folder"));

    WriteFile("old.Dusk/Moth.kvc", "class Moth expands Object; int Wings;\n");
    const std::string Dusk = ReadFile("Game/System/Dusk.kv");
    const FProgramResult Old = Run({"Game/kvcc", "make", "old.Dusk"});
    EXPECT_EQ(Old.ExitCode, 1);
    EXPECT_EQ(Old.Errors,
              (Scratch / "old.Dusk").string() + ": a package's name can't contain '.': rename the folder\n");
    EXPECT_TRUE(ReadFile("Game/System/Dusk.kv") == Dusk);

    // The C++ sources of Engine lie in a folder of this name, too.
    WriteFile("Engine/Src/KvActor.cpp", "");
    const std::string Engine = ReadFile("Game/System/Engine.kv");
    const FProgramResult Wrong = Run({"Game/kvcc", "make", "Engine"});
    EXPECT_EQ(Wrong.ExitCode, 1);
    EXPECT_EQ(Wrong.Errors, "There are no class texts in " + (Scratch / "Engine").string() + "\n");
    EXPECT_TRUE(ReadFile("Game/System/Engine.kv") == Engine);

    const std::string Room = "Class=Brush Name=Room Operation=Subtract Box=(0,0,0,256,256,128)\n";
    const struct
    {
        std::string Text, Message;
        int ExitCode;
    } Maps[] = {
        {"", (Scratch / "Harbour.t3d").string() + " is empty\n", 1},
        {"Class=Brush Operation=Substract Box=(0,0,0,256,256,128)\n",
         (Scratch / "Harbour.t3d").string() +
             ":1:1: Operation can't be 'Substract', only one of: Add, Subtract, Sheet\n",
         1},
        {"Class=PlayrStart\n",
         (Scratch / "Harbour.t3d").string() + ":1:1: there is no actor class PlayrStart\n", 1},
        {"\nClass=Light LightBrightness=300\n",
         (Scratch / "Harbour.t3d").string() + ":2:1: LightBrightness can't be '300': it takes 0 to 255\n", 1},
        {Room, "The map can't be played without a player's start: add a line with Class=PlayerStart\n", 0},
        {Room + "Class=PlayerStart Name=Start Location=(900,128,64)\n",
         "The player's start Start lies in solid rock: move it into a room\n", 0},
        {Room + "Class=PlayerStart Name=Start Location=(128,128,40)\n"
                "Class=Pawn Name=Wolf Location=(900,128,64)\n",
         "The monster Wolf lies in solid rock: move it into a room\n", 0},
        // the player start is close to the floor, but a player still fits there
        {Room + "Class=PlayerStart Name=Start Location=(128,128,20)\n", "", 0},
    };
    for (const auto& [Text, Message, ExitCode] : Maps)
    {
        WriteFile("Harbour.t3d", Text);
        const FProgramResult Result = Run({"Game/kvcc", "makemap", "Harbour.t3d", "Engine"});
        EXPECT_EQ(Result.ExitCode, ExitCode) << Text;
        EXPECT_EQ(Result.Errors, Message) << Text;
    }

    // The packages of textures and classes are named after the text's file.
    for (const auto& [Line, HasAdvice] :
         {std::pair("Class=Light Brightness=3\n", false), {"Class=Torch\n", true}})
    {
        WriteFile("Harbour.t3d", Line);
        EXPECT_EQ(Run({"Game/kvcc", "makemap", "Harbour.t3d"}).Errors.find("named after the file") !=
                      std::string::npos,
                  HasAdvice);
    }

    EXPECT_THAT(Run({"Game/kvcc", "makemap", "Harbour.t3d", "Missing"}).Errors,
                testing::AllOf(testing::HasSubstr("There is no file Missing"),
                               testing::Not(testing::HasSubstr("Critical"))));

    // The user names the map's own file for the text, or another package, as with "exportmap *.kvnr".
    for (const char* File : {"Game/Maps/Harbour.kvnr", "Game/System/Dusk.kv"})
    {
        const std::string Package = ReadFile(File);
        EXPECT_EQ(Run({"Game/kvcc", "exportmap", "Harbour", File}).Errors,
                  (Scratch / File).string() + " is a map or a package: name another file for the text\n");
        EXPECT_TRUE(ReadFile(File) == Package) << File;
    }
    EXPECT_EQ(Run({"Game/kvcc", "exportmap", "Harbour"}).Errors, "usage:  kvcc exportmap MAP FILE\n");
}

// The game finds packages and maps by their names alone. So a map with the name of a package could not be
// started, and a package with the name of a map would hide it.
TEST_F(FToolsTest, MapsAndPackagesHaveDifferentNames)
{
    CopyGame();
    const std::string Room = "Class=Brush Name=Room Operation=Subtract Box=(0,0,0,256,256,128)\n"
                             "Class=PlayerStart Name=Start Location=(128,128,40)\n";
    WriteFile("Dusk/Moth.kvc", "class Moth expands Object;\n");
    WriteFile("Dusk.txt", Room);
    WriteFile("Dawn/Moth.kvc", "class Moth expands Object;\n");
    WriteFile("Dawn.txt", Room);
    EXPECT_EQ(Run({"Game/kvcc", "make", "Dusk"}).Errors, "");
    for (const char* File : {"Dusk.v2.txt", "Dusk#2.txt"})
    {
        WriteFile(File, "Class=PlayerStart Name=Start\n");
        EXPECT_THAT(Run({"Game/kvcc", "makemap", File}).Errors, testing::HasSubstr("name with a dot"));
    }
    EXPECT_EQ(Run({"Game/kvcc", "makemap", "Dusk.txt"}).Errors,
              (Scratch / "Dusk.txt").string() +
                  ": there is a Dusk.kv already, and a map can't have the same name: rename the text\n");
    for (int i = 0; i < 2; i++) // the second time, the map's file exists
        EXPECT_EQ(Run({"Game/kvcc", "makemap", "Dawn.txt"}).Errors, "");
    EXPECT_EQ(
        Run({"Game/kvcc", "make", "Dawn"}).Errors,
        (Scratch / "Dawn").string() +
            ": there is a Dawn.kvnr already, and a package can't have the same name: rename the folder\n");
    EXPECT_EQ(Run({"Game/kvcc", "pkg", "import", "sound", "Game/Sounds/Dusk", "Dusk"}).Errors,
              "There is a Dusk.kv already, and a package can't have the same name: choose another one\n");
    WriteFile("Game/Sounds/Owls.kvax", "old");
    // Replaces the old package, or makes it elsewhere.
    for (const char* Package : {"Game/Sounds/Owls", "Owls"})
        EXPECT_EQ(Run({"Game/kvcc", "pkg", "import", "sound", Package, "Dusk"}).Errors,
                  "There are no sounds in " + (Scratch / "Dusk").string() + "\n");
    EXPECT_FALSE(Exists("Game/Maps/Dusk.kvnr"));
    EXPECT_FALSE(Exists("Game/System/Dawn.kv"));
}

// A user compiles a folder that contains only the class that he has changed, or makes a map again from its text
// after he has edited it in the level editor.
TEST_F(FToolsTest, KeepOldFilesThatHadMore)
{
    CopyGame();
    WriteFile("Dusk/Moth.kvc", "class Moth expands Object;\n");
    WriteFile("Dusk/Bat.kvc", "class Bat expands Object;\n");
    WriteFile("Mine/Dusk/Moth.kvc", "class Moth expands Object; int Wings;\n");
    WriteFile("Dawn.txt", "Class=Brush Name=Room Operation=Subtract Box=(0,0,0,256,256,128)\n"
                          "Class=PlayerStart Name=Start Location=(128,128,40)\n");
    EXPECT_EQ(Run({"Game/kvcc", "make", "Dusk"}).Errors, "");
    EXPECT_EQ(Run({"Game/kvcc", "makemap", "Dawn.txt"}).Errors, "");
    const std::string Package = ReadFile("Game/System/Dusk.kv");
    std::string Map = ReadFile("Game/Maps/Dawn.kvnr");
    Map[36]++; // the editor gives each saved map a new GUID
    WriteFile("Game/Maps/Dawn.kvnr", Map);

    EXPECT_EQ(Run({"Game/kvcc", "make", "Mine/Dusk"}).Errors,
              "Dusk.kv had Bat, which the new file lacks. The old file is now " +
                  (Scratch / "Game/System/Dusk.kv.old").string() + "\n");
    EXPECT_EQ(Run({"Game/kvcc", "makemap", "Dawn.txt"}).Errors,
              "Dawn.kvnr was edited in the level editor. The old file is now " +
                  (Scratch / "Game/Maps/Dawn.kvnr.old").string() + "\n");
    WriteFile("Yours/Dusk/Owl.kvc", "class Owl expands Object;\n");
    EXPECT_THAT(Run({"Game/kvcc", "make", "Yours/Dusk"}).Errors, testing::HasSubstr("Dusk.kv.old2\n"));
    EXPECT_TRUE(ReadFile("Game/System/Dusk.kv.old") == Package);
    EXPECT_TRUE(ReadFile("Game/Maps/Dawn.kvnr.old") == Map);
}

// A server logs its number of players as its title in every second. This must not drive other lines out of the terminal.
TEST_F(FToolsTest, ATitleIsPrintedWhenItChanges)
{
    CopyGame();
    WriteFile("Dusk/Watch.kvc", R"(class Watch expands Commandlet;
int Main(string Parms)
{
    Log("0 players", 'Title');
    Log("Opened");
    Log("0 players", 'Title');
    Log("1 players", 'Title');
    Log("Opened");
    return 0;
}
default
{
    bLogToConsole=true
}
)");
    EXPECT_EQ(Run({"Game/kvcc", "make", "Dusk"}).Errors, "");
    EXPECT_EQ(Run({"Game/kvcc", "Dusk.Watch"}).Output, "0 players\nOpened\n1 players\nOpened\n");
}

// A null character ends the text for the compiler, which would leave out all that follows.
TEST_F(FToolsTest, ADamagedClassTextIsAnError)
{
    setenv("HOME", Scratch.c_str(), 1);
    WriteFile("Dusk/Moth.kvc", std::string("class Moth expands Object;\n\0int Wings;\n", 39));
    const FProgramResult Result = Run({PROGRAM, "make", "Dusk"});
    EXPECT_EQ(Result.ExitCode, 1);
    EXPECT_EQ(Result.Errors, (Scratch / "Dusk/Moth.kvc").string() +
                                 ":2:1: the text has a null character here: is the file damaged?\n");
}

TEST_F(FToolsTest, APackageThatUsesARenamedClassIsNamed)
{
    CopyGame();
    WriteFile("Dusk/Moth.kvc", "class Moth expands Object;\n");
    WriteFile("Moor/Hawk.kvc", "class Hawk expands Moth;\n");
    WriteFile("Dawn/Lark.kvc", "class Lark expands Object; struct Hawk { int Claws; }\n"); // must not matter
    EXPECT_EQ(Run({"Game/kvcc", "make", "Dusk", "Moor", "Dawn"}).Errors, "");
    WriteFile("Dusk/Moth.kvc", "class Midge expands Object;\n");
    EXPECT_THAT(Run({"Game/kvcc", "make", "Dusk"}).Errors,
                testing::HasSubstr("Moth.kvc:1:7: this is the text of class Moth\n"));
    std::filesystem::rename(Scratch / "Dusk/Moth.kvc", Scratch / "Dusk/Midge.kvc");
    EXPECT_EQ(Run({"Game/kvcc", "make", "Dusk"}).ExitCode, 0);
    WriteFile("Wood/Owl.kvc", "class Owl expands Hawk;\n");
    EXPECT_THAT(
        Run({"Game/kvcc", "make", "Wood"}).Errors,
        testing::HasSubstr("Moor can't be loaded: The Class that it needs is missing: Class Dusk.Moth\n"));
}
