/*
 * Checks the cache of settings files from reading to saving. The cache reads a file when it is
 * first asked for something in it, keeps changes in memory and writes them on Flush or Exit.
 * Saving merges the cache's own changes with what the file holds by then, so several programs can
 * share a file. A null file name means the system file. Flush with 1 also makes the cache read the
 * file again at the next access, so tests use it to see what really reached the disk.
 */
#include "Host/FConfigCacheIni.h"
#include "KvFilesFixture.h"

using testing::ElementsAre;

// Tests the cache of settings files. The system file is System/Game.ini, the user file Home/Me.ini.
class FConfigCacheTest : public FFilesTest
{
protected:
    FConfigCacheTest() { Config.Init(TEXT("Game.ini"), TEXT("..\\Home\\Me.ini"), 1); }

    // Joins the result and the output text. A missing key must clear the output: if it didn't, the
    // result would be (none)old instead of (none).
    std::string Get(const TCHAR* Section, const TCHAR* Key, const TCHAR* Filename = nullptr)
    {
        FString Value = TEXT("old");
        return Config.GetString(Section, Key, Value, Filename) ? appToUtf8(*Value)
                                                               : "(none)" + appToUtf8(*Value);
    }

    FConfigCacheIni Config;
};

TEST_F(FConfigCacheTest, ReadsLinesAsTheyStand)
{
    // The file is found although its name differs in case from the one given to Init. An entry
    // before the first section is dropped, and so are lines that are neither a section nor an
    // entry.
    WriteFile("System/game.INI",
              "Lost=1\r\n; remark\r\n[A]\r\n Key = a=b \r\nQuoted=\"x=\"y\" \"\r\nOne=\"\r\n"
              "[not a section\r\nno entry\r\n[B]\nKey=1\n[a]\nkey=2\nEmpty=\n[]\nNameless=yes");
    EXPECT_EQ(Get(TEXT("A"), TEXT("Lost")), "(none)");
    // The line is split at its first equals sign, so the value may contain others. Asked for with
    // its blanks, the key gives the value with its blanks too.
    EXPECT_EQ(Get(TEXT("A"), TEXT(" key ")), " a=b ");
    // One pair of quotation marks around the value is removed, while inner marks and the blank
    // before the closing one stay. A single mark, as in the next check, is no pair and is kept.
    EXPECT_EQ(Get(TEXT("a"), TEXT("QUOTED")), "x=\"y\" ");
    EXPECT_EQ(Get(TEXT("A"), TEXT("One")), "\"");
    // The later section [a] continues [A], because section names ignore case. If a key occurs more
    // than once, the last value wins.
    EXPECT_EQ(Get(TEXT("A"), TEXT("Key")), "2");
    EXPECT_EQ(Get(TEXT("B"), TEXT("Key")), "1");
    EXPECT_EQ(Get(TEXT("A"), TEXT("Empty")), "");
    EXPECT_EQ(Get(TEXT(""), TEXT("Nameless")), "yes");
}

TEST_F(FConfigCacheTest, ValuesComeInTheirTypes)
{
    WriteFile("System/Game.ini",
              "[S]\nYes=yes\nTrue=tRUE\nOne=1\nTwo=2\nFalse=False\nReal=-1.5e1\nComma= 0,5\n");
    for (const auto& [Key, Expected] : {std::pair<const TCHAR*, UBOOL>{TEXT("Yes"), 0},
                                        {TEXT("True"), 1},
                                        {TEXT("One"), 1},
                                        {TEXT("Two"), 0},
                                        {TEXT("False"), 0}})
    {
        // 7 is neither true nor false, so the checks show that GetBool writes the value. Only 1
        // and the word True in any case give 1. Yes and 2 are found but give 0.
        UBOOL Value = 7;
        EXPECT_TRUE(Config.GetBool(TEXT("S"), Key, Value, nullptr));
        EXPECT_EQ(Value, Expected) << appToUtf8(Key);
    }
    INT Int = 7;
    FLOAT Float = 7;
    EXPECT_TRUE(Config.GetInt(TEXT("S"), TEXT("Two"), Int, nullptr));
    EXPECT_TRUE(Config.GetFloat(TEXT("S"), TEXT("Real"), Float, nullptr));
    // For a missing key, numbers keep their old value. Texts behave differently: the buffer below
    // is emptied.
    EXPECT_FALSE(Config.GetInt(TEXT("S"), TEXT("Missing"), Int, nullptr));
    EXPECT_FALSE(Config.GetFloat(TEXT("S"), TEXT("Missing"), Float, nullptr));
    EXPECT_EQ(Int, 2);
    EXPECT_EQ(Float, -15.f);
    EXPECT_TRUE(Config.GetFloat(TEXT("S"), TEXT("Comma"), Float, nullptr));
    EXPECT_EQ(Float, 0.5f) << "as some number pads type it";

    // There is room for two characters and the terminator. The value yes is cut to ye and still
    // counts as found.
    TCHAR Short[3] = TEXT("xx");
    EXPECT_TRUE(Config.GetString(TEXT("S"), TEXT("Yes"), Short, 3, nullptr));
    EXPECT_EQ(appToUtf8(Short), "ye");
    EXPECT_FALSE(Config.GetString(TEXT("S"), TEXT("Missing"), Short, 3, nullptr));
    EXPECT_EQ(appToUtf8(Short) + appToUtf8(Config.GetStr(TEXT("S"), TEXT("Missing"), nullptr)), "");
}

TEST_F(FConfigCacheTest, PeopleMayTypeBlanks)
{
    // In lines with blanks or tabs before the equals sign, those around key and value don't count.
    // Prompt has none before the sign, so its value keeps its blanks. Quotation marks keep the
    // blanks of Quoted.
    WriteFile("System/Game.ini",
              "[S] \nPassword=\nPassword = secret \n\tPort\t=\t7\nQuoted = \" a \"\nPrompt= Name: \n"
              "[DefaultPlayer]\nName = Ann\nClass=Hero\n");
    Config.SetString(TEXT("S"), TEXT("Port"), TEXT("8"), nullptr);
    for (const auto& [Key, Value] : {std::pair(TEXT("Password"), "secret"),
                                     {TEXT("Port"), "8"},
                                     {TEXT("Quoted"), " a "},
                                     {TEXT("Prompt"), " Name: "}})
        EXPECT_EQ(appToUtf8(Config.GetStr(TEXT("S"), Key, nullptr)), Value);
    TCHAR Lines[100];
    EXPECT_TRUE(Config.GetSection(TEXT("DefaultPlayer"), Lines, 100, nullptr));
    // The list separates its entries with terminators, so this comparison sees just the first one.
    // It shows the entry without the blanks that were typed.
    EXPECT_EQ(appToUtf8(Lines), "Name=Ann");
}

// A server and a game, for example, run at the same time and share Game.ini.
TEST_F(FConfigCacheTest, ProgramsKeepEachOthersChanges)
{
    WriteFile("System/Game.ini", "[A]\nRuns=1\nVolume=5\nName=ann\nPaths=1\nPaths=2\nOld=1\n");
    const auto Set = [](FConfigCacheIni& Program, const TCHAR* Key, const TCHAR* Value)
    { Program.SetString(TEXT("A"), Key, Value, nullptr); };
    // Config reads the file here and keeps its changes in memory. Game therefore still reads the
    // original values below, and both hold changes to the same old state.
    Set(Config, TEXT("Runs"), TEXT("2"));
    Set(Config, TEXT("Both"), TEXT("server"));
    FConfigCacheIni Game;
    Game.Init(TEXT("Game.ini"), TEXT("..\\Home\\Me.ini"), 1);
    Set(Game, TEXT("Volume"), TEXT("7"));
    Set(Game, TEXT("Both"), TEXT("game"));
    Set(Game, TEXT("Paths"), TEXT("3"));
    // With 0 as the third argument, the section is returned for writing, so removing an entry
    // directly counts as a change.
    Game.GetSectionPrivate(TEXT("A"), 0, 0, nullptr)->Remove(TEXT("Old"));
    Game.SetInt(TEXT("B"), TEXT("New"), 1, nullptr);
    Game.Flush(0, nullptr);
    // Game has saved already, so Config merges its changes into the new file. Its own keys win,
    // which gives Runs=2 and Both=server. The rest comes from Game: Volume=7, the second path 3,
    // no Old and the section B.
    Config.Flush(0, nullptr);
    EXPECT_EQ(ReadFile("System/Game.ini"), "[A]\r\nRuns=2\r\nName=ann\r\nBoth=server\r\nVolume=7\r\n"
                                           "Paths=1\r\nPaths=3\r\n\r\n[B]\r\nNew=1\r\n\r\n");
    Set(Game, TEXT("Volume"), TEXT("8"));
    Game.Flush(1, nullptr);
    // Config took over 7 when it merged. It doesn't see the 8 until Flush with 1 makes it read the
    // file again.
    EXPECT_EQ(Get(TEXT("A"), TEXT("Volume")), "7");
    Config.Flush(1, nullptr);
    EXPECT_EQ(Get(TEXT("A"), TEXT("Volume")) + Get(TEXT("A"), TEXT("Runs")), "82");

    // The user types values into the file while the program runs.
    for (const auto& [Value, Runs] : {std::pair("9", TEXT("3")), {"4", TEXT("5")}})
    {
        WriteFile("System/Game.ini", std::string("[A]\nVolume = ") + Value + "\n");
        // Runs gets a new value in each round, because setting the same value again is no change
        // and Flush would have nothing to save. Saving then also brings the typed Volume into the
        // cache.
        Set(Config, TEXT("Runs"), Runs);
        Config.Flush(0, nullptr);
        EXPECT_EQ(Get(TEXT("A"), TEXT("Volume")), Value);
    }
}

TEST_F(FConfigCacheTest, WritesWhatItReadsBack)
{
    // Saving writes the file anew from the cache: the remark is lost, the two sections B become
    // one and the quotation marks around K disappear.
    WriteFile("System/Game.ini", "; lost\n[B]\nPaths=1\nPaths=2\n[A]\nK=\"quoted\"\n[B]\nLast=x\n");
    // replaces the last of the key's two values
    Config.SetString(TEXT("b"), TEXT("PATHS"), TEXT("3"), nullptr);
    // Reading removes one outer pair of quotation marks. A value that begins and ends with such
    // marks therefore gets another pair when it is saved, or it would come back changed.
    Config.SetString(TEXT("B"), TEXT("Quotes"), TEXT("\"a\" \"b\""), nullptr);
    // Each line break becomes one blank, also the pair of carriage return and line feed. Otherwise
    // the rest of the value would become a line of its own in the file.
    Config.SetString(TEXT("B"), TEXT("Lines"), TEXT("a\r\nb\nc"), nullptr);
    Config.SetInt(TEXT("New"), TEXT("Int"), -5, nullptr);
    Config.SetFloat(TEXT("New"), TEXT("Float"), 0.5f, nullptr);
    Config.SetBool(TEXT("New"), TEXT("Bool"), 1, nullptr);
    Config.Flush(1, nullptr);
    EXPECT_EQ(ReadFile("System/Game.ini"),
              "[B]\r\nPaths=1\r\nPaths=3\r\nLast=x\r\nQuotes=\"\"a\" \"b\"\"\r\nLines=a b c\r\n\r\n"
              "[A]\r\nK=quoted\r\n\r\n"
              "[New]\r\nInt=-5\r\nFloat=0.500000\r\nBool=True\r\n\r\n");
    EXPECT_EQ(Get(TEXT("B"), TEXT("Quotes")), "\"a\" \"b\"");

    // Three entries with their terminators take 8 + 8 + 7 = 23 characters, and one more terminator
    // ends the list, which makes 24. The last character of the buffer isn't part of the list, so
    // it is compared with itself.
    TCHAR List[25];
    EXPECT_TRUE(Config.GetSection(TEXT("B"), List, 25, nullptr));
    EXPECT_EQ(std::u16string(List, 25), std::u16string(u"Paths=1\0Paths=3\0Last=x\0\0", 24) + List[24]);
    // the buffer is one character too small for the third entry
    EXPECT_TRUE(Config.GetSection(TEXT("B"), List, 23, nullptr));
    EXPECT_EQ(std::u16string(List, 17), std::u16string(u"Paths=1\0Paths=3\0\0", 17));
    // For a missing section, the buffer holds an empty list, not the entries of the previous call.
    EXPECT_FALSE(Config.GetSection(TEXT("C"), List, 25, nullptr));
    EXPECT_EQ(List[0], 0);

    // A character above 255 in a value makes the settings file UTF-16.
    Config.SetString(TEXT("A"), TEXT("K"), TEXT("\u263A"), TEXT("Wide"));
    // The name without an extension above and this one mean the same file, because .ini is added
    // and case is ignored.
    Config.Flush(1, TEXT("WIDE.ini"));
    // The file starts with the byte order mark FF FE, and each character takes two bytes with the
    // low one first. The explicit length is needed because the text contains zero bytes.
    EXPECT_EQ(ReadFile("System/Wide.ini"),
              std::string("\xFF\xFE[\0A\0]\0\r\0\n\0K\0=\0\x3A\x26\r\0\n\0\r\0\n\0", 26));
    EXPECT_EQ(Get(TEXT("A"), TEXT("K"), TEXT("Wide")), "\xE2\x98\xBA");
}

TEST_F(FConfigCacheTest, AFileThatAnEditorSavedInUtf8StaysSo)
{
    // The first name would fit into one byte per character and the second would call for UTF-16.
    // Both must stay in the UTF-8 that the file already uses.
    for (const std::string Name : {"J\u00FCrgen", "\u0141ukasz"})
    {
        WriteFile("System/Game.ini", "[S]\nName=" + Name + "\n");
        Config.SetInt(TEXT("S"), TEXT("Runs"), 1, nullptr);
        // The argument 1 also matters for the next round, which must read the newly written file
        // instead of the cached one.
        Config.Flush(1, nullptr);
        EXPECT_EQ(ReadFile("System/Game.ini"), "[S]\r\nName=" + Name + "\r\nRuns=1\r\n\r\n");
    }
}

TEST_F(FConfigCacheTest, NamesStandForFiles)
{
    std::filesystem::create_directory(Scratch / "Home");
    const std::string LongName = std::string(200, 'l') + ".ini";
    const FString Long = appFromUtf8(LongName);
    // System and user.INI stand for the two files given to Init, whatever those are called. Other
    // names are files in the System folder. They get .ini unless they already end in .ini or .int,
    // so a.b becomes a.b.ini.
    for (const TCHAR* Name :
         {TEXT("System"), TEXT("user.INI"), TEXT("Other"), TEXT("Core.int"), TEXT("a.b"), *Long})
        Config.SetString(TEXT("S"), TEXT("Name"), Name, Name);
    Config.Flush(0, nullptr);
    EXPECT_THAT(ListFiles(),
                ElementsAre("Home", "Home/Me.ini", "System", "System/Core.int", "System/Game.ini",
                            "System/Other.ini", "System/a.b.ini", "System/" + LongName));
    EXPECT_EQ(Get(TEXT("S"), TEXT("Name")), "System");
    EXPECT_EQ(ReadFile("Home/Me.ini"), "[S]\r\nName=user.INI\r\n\r\n");
}

TEST_F(FConfigCacheTest, OnlyChangesAreWritten)
{
    const std::string Original = "[S]\nKey=Value ; kept with its layout\n[Empty]\n";
    WriteFile("System/Game.ini", Original);
    INT Value;
    EXPECT_FALSE(Config.GetInt(TEXT("S"), TEXT("Key"), Value, TEXT("Missing")));
    // The new value differs from the old one only in case, which doesn't count as a change.
    // Emptying a section that is empty or missing is no change either. The file therefore keeps
    // its bytes, including the layout that saving would lose.
    Config.SetString(TEXT("s"), TEXT("KEY"), TEXT("VALUE ; kept with its layout"), nullptr);
    Config.EmptySection(TEXT("Empty"), nullptr);
    Config.EmptySection(TEXT("Missing"), nullptr);
    // The second argument would create a missing section. With 0, the result is null and nothing
    // is added.
    EXPECT_EQ(Config.GetSectionPrivate(TEXT("Missing"), 0, 1, nullptr), nullptr);
    EXPECT_EQ(Config.GetSectionPrivate(TEXT("S"), 0, 1, nullptr)->Num(), 1);
    Config.Flush(0, nullptr);
    EXPECT_EQ(ReadFile("System/Game.ini"), Original);
    EXPECT_THAT(ListFiles(), ElementsAre("System", "System/Game.ini"));

    // GetSectionPrivate marks a section as changed if it returns the section for writing.
    Config.GetSectionPrivate(TEXT("S"), 0, 0, nullptr)->Add(TEXT("Key"), TEXT("2"));
    // Emptying a section that doesn't exist creates nothing, so only the forced section appears in
    // this file. Creating a section counts as a change even if it is returned for reading.
    Config.EmptySection(TEXT("S"), TEXT("Other"));
    Config.GetSectionPrivate(TEXT("Forced"), 1, 1, TEXT("Other"));
    Config.SetInt(TEXT("S"), TEXT("Key"), 1, TEXT("Never"));
    // Cancel drops the pending change, so Exit, which saves the changed files, doesn't create this
    // one.
    Config.Cancel(TEXT("Never"));
    Config.Exit();
    EXPECT_EQ(ReadFile("System/Game.ini"),
              "[S]\r\nKey=Value ; kept with its layout\r\nKey=2\r\n\r\n[Empty]\r\n\r\n");
    EXPECT_EQ(ReadFile("System/Other.ini"), "[Forced]\r\n\r\n");
    EXPECT_FALSE(Exists("System/Never.ini"));
}

// If the user's folder can't be written, the program uses the installed default settings, and must not change
// them. Detecting the graphics card reads all settings again.
TEST_F(FConfigCacheTest, ACancelledFileStaysUnchangedAfterItIsReadAgain)
{
    WriteFile("System/Game.ini", "[S]\nKey=1\n");
    // The file is cancelled before the cache has read it. This must outlast Flush with 1, which
    // reads the file again, and the change made after that.
    Config.Cancel(nullptr);
    Config.Flush(1, nullptr);
    Config.SetInt(TEXT("S"), TEXT("Key"), 2, nullptr);
    Config.Flush(0, nullptr);
    EXPECT_EQ(ReadFile("System/Game.ini"), "[S]\nKey=1\n");
}

TEST_F(FConfigCacheTest, DumpsItsMap)
{
    WriteFile("System/Game.ini", "[S]\n");
    // Asking for a key makes the cache read the file, so the map has one item to show.
    Get(TEXT("S"), TEXT("Key"));
    Config.Dump(Log);
    // One heading, one summary and a line for each of the 8 hash slots make 10 lines. With a
    // single file, exactly one slot has the count 1.
    ASSERT_EQ(Log.Lines.size(), 10u);
    EXPECT_EQ(Log.Lines[0].second, "Files map:");
    EXPECT_EQ(Log.Lines[1].second, "TMapBase: 1 items, 8 hash slots");
    const std::vector<std::string> Lines = Log.Of(NAME_Log);
    EXPECT_EQ(std::count_if(Lines.begin(), Lines.end(), [](auto& Line) { return Line.ends_with("] = 1"); }),
              1);
}

TEST_F(FConfigCacheTest, AFullDiskLosesNothing)
{
    FSmallDisk Disk(Scratch / "Disk");
    if (!Disk.Mounted)
        GTEST_SKIP() << "no right to mount a small disk";
    const std::string Old = "[S]\r\nKey=old\r\n\r\n";
    WriteFile("Disk/Game.ini", Old);
    // The time is compared too, because a failed save must not touch the old file even if its
    // bytes end up the same.
    const auto OldTime = std::filesystem::last_write_time(Scratch / "Disk/Game.ini");
    // Moves the system file to the small disk. The path is written in another case, and the
    // warning below shows it as it stands on the disk.
    Config.Init(TEXT("..\\disk\\GAME.ini"), TEXT("User.ini"), 1);
    const std::string Value(10000, 'x');
    Config.SetString(TEXT("S"), TEXT("Key"), *appFromUtf8(Value), nullptr);
    // The disk is filled only after the old file was written and the change made, so saving is the
    // first step that lacks space.
    Disk.Fill();
    // Saving the settings fails below, because the disk is full. The error message is a localised text, and
    // localised texts are read through GConfig. In the game, GConfig is the same cache that is being saved.
    // The two lines below create this situation: the cache must be able to look up the message while it is
    // saving. GIsStarted turns localisation on.
    GIsStarted = 1;
    GConfig = &Config;

    // The argument 1 asks the cache to forget the file after saving. Since saving fails, it must
    // keep the changed value, which would otherwise be lost.
    Config.Flush(1, nullptr);
    EXPECT_THAT(Log.Of(NAME_Warning), testing::Contains("Can't save ../Disk/Game.ini"));
    EXPECT_EQ(ReadFile("Disk/Game.ini"), Old);
    EXPECT_EQ(std::filesystem::last_write_time(Scratch / "Disk/Game.ini"), OldTime);
    // The failed save must leave no partly written file behind.
    EXPECT_THAT(ListFiles(), ElementsAre("Disk", "Disk/Filler", "Disk/Game.ini", "System"));
    EXPECT_EQ(Get(TEXT("S"), TEXT("Key")), Value);

    Disk.Clear();
    // The change still counts as unsaved after the failure, so once there is space, the same call
    // writes it without another SetString.
    Config.Flush(1, nullptr);
    EXPECT_EQ(ReadFile("Disk/Game.ini"), "[S]\r\nKey=" + Value + "\r\n\r\n");
    // Config belongs to the fixture and is destroyed with it, so GConfig must not keep pointing to
    // it.
    GConfig = nullptr;
}
