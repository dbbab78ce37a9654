/*
 * Starts the converter as a separate program and judges it by its exit code, its printed text and
 * the files that it leaves. Each test lays out scripts and old results below the scratch folder,
 * calls Convert, and then reads the results back. The program runs in "work", so its ../CutScenes
 * is the scratch folder's CutScenes. Where a test checks the exit code, it is 0 even if single
 * files fail.
 */
#include "KvProgramTest.h"

// Runs the cut scene converter in the folder "work", because it reads and writes folders beside the current
// folder.
class CutsceneConvert : public FProgramTest
{
protected:
    CutsceneConvert() { std::filesystem::create_directory(Scratch / "work"); }

    FProgramResult Convert() const { return Run({PROGRAM}, "work"); }
};

TEST_F(CutsceneConvert, WritesOneSectionForEachThread)
{
    // The results below show a limit of 4095 bytes for a line: this text still fits, and what
    // follows it goes to the next line without its leading spaces. The accented letter after 4094
    // others takes two bytes in UTF-8 and would end at byte 4096, so it moves to the next line
    // whole.
    const std::string LongLine(4095, 'x');
    const struct
    {
        // A closing bracket outside a comment makes a line a heading, so "text] here" starts a
        // section and "Who [is there?" doesn't. Text before any heading opens Thread_0 itself.
        // Spaces at the ends are dropped, but tabs are kept.
        std::string Script, Result;
    } Cases[] = {
        {"Hello.\nWho [is there?", "[Thread_0]\nline_0=Hello.\nline_1=Who [is there?\n"},
        {"\n[Intro]\r\nOne\r\nTwo\r\n\r\n  text] here\r\nThree\r\n",
         "[Thread_0]\nline_0=One\nline_1=Two\n[Thread_1]\nline_0=Three\n"},
        {"[a]\n[b]\nHi\n", "[Thread_0]\n[Thread_1]\nline_0=Hi\n"},
        {"  Go on. // why ] not\nGo on.  ; why\n  Stop; go // on\n; // ]\n",
         "[Thread_0]\nline_0=Go on.\nline_1=Go on.\nline_2=Stop\n"},
        {" \t a=b \xE9\t \n", "[Thread_0]\nline_0=\t a=b \xE9\t\n"},
        {LongLine + "\n" + LongLine + "  tail\n",
         "[Thread_0]\nline_0=" + LongLine + "\nline_1=" + LongLine + "\nline_2=tail\n"},
        // A line isn't split within a letter: otherwise, the game couldn't read any accented letter of the file.
        {std::string(4094, 'x') + "\u00FC\n",
         "[Thread_0]\nline_0=" + std::string(4094, 'x') + "\nline_1=\u00FC\n"},
        {"// nothing\n\n   \n;\n", ""},
        // Some editors begin UTF-8 files with a byte order mark.
        {"\xEF\xBB\xBF// The harbour\n[Intro]\nOne\n", "[Thread_0]\nline_0=One\n"},
        {"", ""},
    };
    std::filesystem::create_directories(Scratch / "system/CutScenes");
    for (size_t Index = 0; Index < std::size(Cases); ++Index)
        WriteFile("CutScenes/scene" + std::to_string(Index) + ".txt", Cases[Index].Script);

    EXPECT_EQ(Convert().ExitCode, 0);

    for (size_t Index = 0; Index < std::size(Cases); ++Index)
        EXPECT_EQ(ReadFile("system/CutScenes/scene" + std::to_string(Index) + ".int"), Cases[Index].Result);
}

TEST_F(CutsceneConvert, TellsWhenItWasStartedInTheWrongFolder)
{
    EXPECT_EQ(Convert().Errors, "There are no cut scenes (*.txt) in ../CutScenes\n");
}

// Some editors write UTF-16 if the user chooses "Unicode".
TEST_F(CutsceneConvert, RefusesTextsInUtf16)
{
    // The length is given because the text contains zero bytes, and a plain literal would end at
    // the first one.
    WriteFile("CutScenes/a.txt", std::string("\xFF\xFEH\0i\0", 6));
    WriteFile("system/CutScenes/a.int", "old");
    EXPECT_EQ(Convert().Output, "a.txt->a.int\nError: a.txt is in UTF-16. Save it as UTF-8\n");
    EXPECT_EQ(ReadFile("system/CutScenes/a.int"), "old");
}

TEST_F(CutsceneConvert, FindsScriptsInAnyLetterCaseInNameOrder)
{
    WriteFile("cutscenes/b.txt", "b");
    // This script and a.1.Txt both become a.int, because the name is cut at its first dot. They
    // are converted in name order, so the text of this one remains.
    WriteFile("cutscenes/a.2.TXT", "second");
    WriteFile("cutscenes/a.1.Txt", "first");
    WriteFile("cutscenes/a.txt.bak", "no script");
    // If the converter overwrote this file without shortening it, the end of the old text would
    // remain.
    WriteFile("System/CUTSCENES/a.int", "an older and longer text than the new one");
    WriteFile("System/CUTSCENES/B.INT", "old");

    const FProgramResult Result = Convert();

    EXPECT_EQ(Result.ExitCode, 0);
    EXPECT_EQ(Result.Output, "a.1.Txt->a.int\na.2.TXT->a.int\nb.txt->b.int\n");
    EXPECT_EQ(ReadFile("System/CUTSCENES/a.int"), "[Thread_0]\nline_0=second\n");
    // The converter must replace a file whose name differs only in letter case. The engine ignores case, so
    // it could read the old file instead of the new one.
    EXPECT_EQ(ReadFile("System/CUTSCENES/B.INT"), "[Thread_0]\nline_0=b\n");
    EXPECT_FALSE(Exists("System/CUTSCENES/b.int"));
}

TEST_F(CutsceneConvert, ReportsFilesThatCannotBeOpenedAndGoesOn)
{
    std::filesystem::create_directories(Scratch / "CutScenes/a.txt");
    WriteFile("CutScenes/b.txt", "b");
    WriteFile("CutScenes/c.txt", "c");

    const FProgramResult WithoutFolder = Convert();
    EXPECT_EQ(WithoutFolder.ExitCode, 0);
    EXPECT_EQ(WithoutFolder.Output, "a.txt->a.int\nError: Can't open input file:a.txt\n"
                                    "b.txt->b.int\nError: Can't open output file:b.int\n"
                                    "c.txt->c.int\nError: Can't open output file:c.int\n");
    EXPECT_FALSE(Exists("system"));

    // A folder now occupies the name of one output file, so b still fails while c is converted.
    std::filesystem::create_directories(Scratch / "system/CutScenes/b.int");
    const FProgramResult WithFolder = Convert();
    EXPECT_EQ(WithFolder.ExitCode, 0);
    EXPECT_EQ(WithFolder.Output, "a.txt->a.int\nError: Can't open input file:a.txt\n"
                                 "b.txt->b.int\nError: Can't open output file:b.int\n"
                                 "c.txt->c.int\n");
    EXPECT_EQ(ReadFile("system/CutScenes/c.int"), "[Thread_0]\nline_0=c\n");
}

TEST_F(CutsceneConvert, KeepsTheOldFileWhenTheNewOneCannotBeWritten)
{
    // The shell counts its limit in blocks of 512 bytes, so 200 blocks are 102400 bytes, too few
    // for this script's result. The trap makes the program ignore the signal for files that grow
    // too large, so that writing fails with an error instead of ending the program.
    WriteFile("CutScenes/long.txt", std::string(200000, 'x'));
    WriteFile("system/CutScenes/long.int", "old");

    // Limits the size of files, which has the effect of a full disk.
    const FProgramResult Result =
        Run({"sh", "-c", "trap '' XFSZ; ulimit -f 200; exec \"$0\"", PROGRAM}, "work");

    EXPECT_EQ(Result.ExitCode, 0);
    EXPECT_EQ(Result.Output, "long.txt->long.int\nError: Can't open output file:long.int\n");
    EXPECT_EQ(ReadFile("system/CutScenes/long.int"), "old");
    // The old result must be the only entry: no partly written file may stay beside it.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(Scratch / "system/CutScenes"), {}), 1);
}

TEST_F(CutsceneConvert, ReplacesNoOtherFileOfTheUser)
{
    WriteFile("CutScenes/a.txt", "a");
    WriteFile("system/CutScenes/a.int.new", "my next version");
    WriteFile("mine.int", "old");
    // The link's target is relative to the folder of the link, so it leads to mine.int in the
    // scratch folder. The converter must write through the link and leave the link itself in
    // place.
    std::filesystem::create_symlink("../../mine.int", Scratch / "system/CutScenes/a.int");

    EXPECT_EQ(Convert().ExitCode, 0);

    EXPECT_EQ(ReadFile("system/CutScenes/a.int.new"), "my next version");
    EXPECT_EQ(ReadFile("mine.int"), "[Thread_0]\nline_0=a\n");
    EXPECT_TRUE(std::filesystem::is_symlink(Scratch / "system/CutScenes/a.int"));
}
