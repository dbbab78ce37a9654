/*
 * Checks the free text functions: placeholders, blanks, trimming, file extensions, conversion
 * between narrow and wide characters, bounded copies and number reading. Several of them return
 * pointers to static memory, so the tests also fix how long such a result lasts and how much it
 * can hold.
 */
#include <cmath>

#include "KvCoreTest.h"

class FTextTest : public FCoreTest
{
};

TEST_F(FTextTest, FormatReplacesKnownPlaceholders)
{
    TMultiMap<FString, FString> Map;
    Map.Add(TEXT("WHO"), TEXT("World"));
    Map.Add(TEXT("Empty"), TEXT(""));
    // Placeholder names ignore case. An unknown name, a single percent sign and a pair of them
    // stay in the text as they are.
    static const struct
    {
        const TCHAR* Source;
        std::string Result;
    } Cases[] = {
        {TEXT("Hello %Who%!"), "Hello World!"},
        {TEXT("%who%%who%"), "WorldWorld"},
        {TEXT("[%empty%]"), "[]"},
        {TEXT("Hello %You%!"), "Hello %You%!"},
        {TEXT("100%"), "100%"},
        {TEXT("a%%b"), "a%%b"},
        {TEXT("x %open"), "x %open"},
        {TEXT(""), ""},
    };
    for (const auto& Case : Cases)
        EXPECT_EQ(appToUtf8(*appFormat(Case.Source, Map)), Case.Result);
}

TEST_F(FTextTest, SpacesStayWithinTheirBuffer)
{
    const TCHAR* Five = appSpc(5);
    // The same count gives the same pointer, so the blanks lie in static memory and a caller must
    // not free them. Counts are limited to the range from 0 to 256.
    EXPECT_EQ(appSpc(5), Five);
    EXPECT_EQ(appToUtf8(Five), "     ");
    EXPECT_EQ(appToUtf8(appSpc(0)), "");
    EXPECT_EQ(appStrlen(appSpc(1000)), 256);
    EXPECT_EQ(appStrlen(appSpc(-1)), 0);
}

TEST_F(FTextTest, TrimsSpacesButTheFirst)
{
    // The long text exceeds a buffer of 1024 characters, so trimming must not pass through one.
    // Only blanks at the end are removed, and the first character stays even if it is a blank.
    const std::string Long(1500, 'x');
    for (const auto& [Text, Trimmed] : {std::pair<std::string, std::string>{"ab  ", "ab"},
                                        {" a b", " a b"},
                                        {"   ", " "},
                                        {"", ""},
                                        {Long + " " + Long + " ", Long + " " + Long}})
    {
        std::string Buffer = Text;
        appTrimSpaces(Buffer.data());
        // Trimming only puts a terminator earlier in the buffer. The std::string keeps its old
        // size, so the comparison must use c_str.
        EXPECT_EQ(Buffer.c_str(), Trimmed);
    }
}

TEST_F(FTextTest, FindsExtensions)
{
    EXPECT_EQ(appToUtf8(appFExt(TEXT("C:\\Dir\\Name.ext"))), "ext");
    // The last dot counts, not one in a folder or in the middle of the name. Without any dot, the
    // result is the name behind the last slash.
    EXPECT_EQ(appToUtf8(appFExt(TEXT("Maps.old/Entry.v2.kvnr"))), "kvnr");
    EXPECT_EQ(appToUtf8(appFExt(TEXT("Dir/Readme"))), "Readme");
    EXPECT_EQ(appToUtf8(appFExt(TEXT("Name."))), "");
}

TEST_F(FTextTest, NarrowAndWideTextsMapOneToOne)
{
    // 0xE9 fits into one byte and is kept, while 0x263A doesn't and becomes 0x7F. On the way back,
    // 0xE9 must not turn negative when it is widened.
    const TCHAR Text[] = {0xE9, 0x263A, 'A', 0};
    EXPECT_STREQ(appToAnsi(Text), "\xE9\x7F\x41");
    EXPECT_EQ(appFromAnsi("\xE9\x41")[0], 0xE9);
    EXPECT_TRUE(appIsPureAnsi(TEXT("\u00FF")));
    // Puts the wide character at each position in turn, so a check that takes several characters
    // at once can't miss one.
    for (INT i = 0; i < 20; i++)
    {
        std::u16string Wide(20, 'x');
        Wide[i] = 0x100;
        EXPECT_FALSE(appIsPureAnsi(Wide.c_str())) << i;
    }

    // A static buffer holds 1023 characters and the terminator, so the text is cut. The version
    // with an array keeps all 2000, and Num doesn't count the terminator.
    const std::string Long(2000, 'x');
    EXPECT_EQ(appStrlen(appFromAnsi(Long.c_str())), 1023);
    TArray<TCHAR> Array;
    EXPECT_EQ(appStrlen(appFromAnsi(Array, Long.c_str())), 2000);
    EXPECT_EQ(Array.Num(), 2000);

    // Converted texts are in a ring of static buffers: each text stays valid for the next 127 calls.
    const ANSICHAR* First = appToAnsi(TEXT("first"));
    for (INT i = 0; i < 127; i++)
        appStaticString1024();
    EXPECT_STREQ(First, "first");
    // The 128th call takes the first buffer again and empties it, so the old pointer now shows an
    // empty text.
    appStaticString1024();
    EXPECT_STREQ(First, "");
}

TEST_F(FTextTest, BoundedCopies)
{
    TCHAR Text[5] = TEXT("....");
    // The limit includes the terminator. For appStrncat it is the size of the whole result, unlike
    // in the standard strncat: with 4, abc leaves no room, and with 5 one more letter fits.
    EXPECT_EQ(FString(appStrncpy(Text, TEXT("abcdef"), 4)), TEXT("abc"));
    EXPECT_EQ(FString(appStrncat(Text, TEXT("xyz"), 4)), TEXT("abc"));
    EXPECT_EQ(FString(appStrncat(Text, TEXT("xyz"), 5)), TEXT("abcx"));
}

TEST_F(FTextTest, ReadsNumbers)
{
    // Reading stops at the first character that isn't part of the number. A value that is too
    // large becomes MAXINT instead of wrapping.
    const std::pair<const TCHAR*, INT> Integers[] = {
        {TEXT(" -12x"), -12}, {TEXT("+7"), 7}, {TEXT("x"), 0}, {TEXT("99999999999"), MAXINT}};
    for (const auto& [Text, Value] : Integers)
        EXPECT_EQ(appAtoi(Text), Value) << appToUtf8(Text);

    // Infantry and nan must give 0, although the C library would read them as infinity and not a
    // number. An exponent that is too large still gives infinity, and one that is too small gives
    // 0.
    const std::pair<const TCHAR*, FLOAT> Reals[] = {
        {TEXT(" -1.5e2 "), -150.f}, {TEXT("+.5"), .5f},      {TEXT("+-5"), 0.f},
        {TEXT("x"), 0.f},           {TEXT("1e-999"), 0.f},   {TEXT("-1e999"), -INFINITY},
        {TEXT("2."), 2.f},          {TEXT("Infantry"), 0.f}, {TEXT("nan"), 0.f}};
    for (const auto& [Text, Value] : Reals)
        EXPECT_EQ(appAtof(Text), Value) << appToUtf8(Text);

    const TCHAR* End = nullptr;
    EXPECT_EQ(appStrtoi(TEXT("FFFFFFFFz"), &End, 16), 0xFFFFFFFF);
    EXPECT_EQ(*End, 'z');
    // Nine hexadecimal digits don't fit into 32 bits, so the result stays at the largest value
    // instead of wrapping to 0.
    EXPECT_EQ(appStrtoi(TEXT("100000000"), &End, 16), 0xFFFFFFFF);
    EXPECT_EQ(appStrtoi(TEXT("0x1F"), &End, 16), 31u);
}
