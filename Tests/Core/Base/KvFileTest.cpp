#include <sys/stat.h>
#include "KvFilesFixture.h"

using testing::ElementsAre;

TEST_F(FFilesTest, TextsKeepTheirCharactersInTheNarrowestForm)
{
    static const struct
    {
        std::string Bytes;
        std::u16string Text;
        bool SavedAlike;
    } Cases[] = {
        {"a\xE9\r\n", u"a\u00E9\r\n", true},
        {std::string("\xFF\xFE\x3A\x26\x41\0", 6), u"\u263A\u0041", true},
        {std::string("\xFE\xFF\x26\x3A\0\x41", 6), u"\u263A\u0041", false},
        {"\xFF\xFE\x41", u"\u00FF\u00FE\u0041", true}, // read as 8-bit text: UTF-16 can't have an odd size
        {std::string("a\0b", 3), std::u16string(u"a\0b", 3), true},
        {"Gr\xC3\xB6\xC3\x9F"
         "e",
         u"Gr\u00F6\u00DF"
         u"e",
         false}, // UTF-8 without a byte order mark, as most text editors save it
        {"\xEF\xBB\xBF"
         "a\xE2\x98\xBA",
         u"a\u263A", false},
        // This text must be saved as UTF-16. As 8-bit text, its two characters would be the bytes C3 and B6.
        // The same bytes are the UTF-8 form of a single other letter, so loading the file would give this
        // letter.
        {std::string("\xFF\xFE\xC3\0\xB6\0", 6), u"\u00C3\u00B6", true},
        // Must be saved as UTF-16: as 8-bit text, these characters would look like the byte order mark of
        // UTF-16.
        {std::string("\xFF\xFE\xFE\0\xFF\0", 6), u"\u00FE\u00FF", true},
        {"\xFF\xFE", u"", false},
        {"", u"", false},
    };
    for (const auto& Case : Cases)
    {
        WriteFile("System/Text", Case.Bytes);
        FString Text = TEXT("old");
        EXPECT_TRUE(appLoadFileToString(Text, TEXT("text")));
        EXPECT_EQ(std::u16string(*Text, Text.Len()), Case.Text);
        if (!Case.SavedAlike)
            continue;
        EXPECT_TRUE(appSaveStringToFile(Text, TEXT("Saved")));
        EXPECT_EQ(ReadFile("System/Saved"), Case.Bytes);
    }

    FString Kept = TEXT("kept");
    EXPECT_FALSE(appLoadFileToString(Kept, TEXT("Missing")));
    EXPECT_EQ(appToUtf8(*Kept), "kept");
    EXPECT_FALSE(appSaveStringToFile(FString(), TEXT("Empty")));
    EXPECT_FALSE(appSaveStringToFile(Kept, TEXT("Missing\\File")));
    EXPECT_THAT(ListFiles(), ElementsAre("System", "System/Saved", "System/Text"));
}

TEST_F(FFilesTest, TemporaryNamesAreFree)
{
    WriteFile("System/0000.tmp", "content");
    WriteFile("System/0001.tmp", "");
    TCHAR Name[256];
    appCreateTempFilename(TEXT(""), Name);
    EXPECT_EQ(appToUtf8(Name), "0001.tmp");
    appCreateTempFilename(TEXT("..\\System\\"), Name);
    EXPECT_EQ(appToUtf8(Name), "..\\System\\0002.tmp");
    appCreateTempFilename(*FString(TEXT("Long")).RightPad(255), Name);
    EXPECT_EQ(appToUtf8(Name), "");
}

TEST_F(FFilesTest, AReplacedFileKeepsItsPlaceAndMode)
{
    WriteFile("Home/Settings", "old");
    std::filesystem::permissions(Scratch / "Home/Settings", std::filesystem::perms(0600));
    std::filesystem::create_symlink("../Home/Settings", Scratch / "System/Settings");
    // a temporary file that a killed process has left: no running process can have this ID
    WriteFile("Home/Settings.4194305.tmp", "of a killed save");
    WriteFile("Home/Settings." + std::to_string(getppid()) + ".tmp", "of a running one");
    // The process with the ID 1 is running, but it was started after this temporary file was written. So the
    // file belongs to an earlier process with the same ID, and must be deleted.
    WriteFile("Home/Settings.1.tmp", "of a save before the system's restart");
    std::filesystem::last_write_time(Scratch / "Home/Settings.1.tmp",
                                     std::filesystem::file_time_type::clock::now() - std::chrono::years(30));

    EXPECT_TRUE(appSaveStringToFile(TEXT("new"), TEXT("Settings")));
    EXPECT_EQ(ReadFile("Home/Settings"), "new");
    EXPECT_TRUE(std::filesystem::is_symlink(Scratch / "System/Settings"));
    EXPECT_EQ(std::filesystem::status(Scratch / "Home/Settings").permissions(), std::filesystem::perms(0600));
    EXPECT_FALSE(Exists("Home/Settings.4194305.tmp"));
    EXPECT_FALSE(Exists("Home/Settings.1.tmp"));
    EXPECT_TRUE(Exists("Home/Settings." + std::to_string(getppid()) + ".tmp"));

    // Root could otherwise replace /dev/null by a file.
    ASSERT_EQ(mkfifo((Scratch / "System/Pipe").c_str(), 0666), 0);
    EXPECT_FALSE(appSaveStringToFile(TEXT("new"), TEXT("Pipe")));
    EXPECT_TRUE(std::filesystem::is_fifo(Scratch / "System/Pipe"));
}
