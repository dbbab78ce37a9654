/*
 * Checks the core's string class and its free text functions against fixed expected results. Cases
 * that differ only in their data sit in tables, which a loop compares row by row. FCoreTest's
 * constructor sets GMalloc before a test body runs, and the strings are built inside these bodies.
 */
#include <cmath>

#include "../Common/KvCoreTest.h"

class FStringTest : public FCoreTest
{
};

TEST_F(FStringTest, Pieces)
{
    const FString Text(TEXT("abcb"));
    // Counts beyond the text are clamped: Left(9) gives all four characters, LeftChop(5) none. A
    // negative start isn't clamped: Mid(-1, 3) is empty, not "ab". Padding never shortens, so
    // LeftPad(3) keeps "abcb".
    const std::pair<FString, const TCHAR*> Cases[] = {
        {Text.Left(2), TEXT("ab")},      {Text.Left(-1), TEXT("")},         {Text.Left(9), TEXT("abcb")},
        {Text.LeftChop(1), TEXT("abc")}, {Text.LeftChop(5), TEXT("")},      {Text.Right(3), TEXT("bcb")},
        {Text.Mid(1), TEXT("bcb")},      {Text.Mid(1, 2), TEXT("bc")},      {Text.Mid(-1, 3), TEXT("")},
        {Text.Mid(4), TEXT("")},         {Text.LeftPad(6), TEXT("  abcb")}, {Text.RightPad(5), TEXT("abcb ")},
        {Text.LeftPad(3), TEXT("abcb")},
    };
    for (const auto& [Piece, Expected] : Cases)
        EXPECT_EQ(Piece, Expected);
    EXPECT_EQ(Text.LeftPad(700).Len(), 700);
    // Only ASCII letters change case; the accented letter stays as it is.
    EXPECT_EQ(appStrcmp(*FString(TEXT("aZ\u00E9")).Caps(), TEXT("AZ\u00E9")), 0);
    EXPECT_EQ(appStrcmp(*FString(TEXT("aZ\u00C9")).Locs(), TEXT("az\u00C9")), 0);

    EXPECT_EQ(Text.InStr(TEXT("b")), 1);
    EXPECT_EQ(Text.InStr(TEXT("b"), 1), 3);
    EXPECT_EQ(Text.InStr(TEXT("B")), INDEX_NONE);
    EXPECT_EQ(Text.InStr(TEXT("")), 0);
    // From the right, an empty text is found at the last character, 3, not at the length, 4.
    EXPECT_EQ(Text.InStr(TEXT(""), 1), 3);

    FString Left(TEXT("key=value")), Right;
    // A failed split must leave Left alone, because the next call still needs the whole text. That
    // call also writes its result into the string that it reads.
    EXPECT_FALSE(Left.Split(TEXT(":"), &Left, &Right));
    EXPECT_TRUE(Left.Split(TEXT("="), &Left, &Right));
    EXPECT_EQ(Left, TEXT("key"));
    EXPECT_EQ(Right, TEXT("value"));
}

TEST_F(FStringTest, PathJoin)
{
    // A backslash is inserted unless the folder is empty or already ends in one. A slash doesn't
    // count as an end, hence "a/\X.kvnr".
    const TCHAR* Cases[][2] = {
        {TEXT("Maps"), TEXT("Maps\\X.kvnr")},
        {TEXT("C:\\"), TEXT("C:\\X.kvnr")},
        {TEXT(""), TEXT("X.kvnr")},
        {TEXT("a/"), TEXT("a/\\X.kvnr")},
    };
    for (const auto& [Folder, Expected] : Cases)
    {
        FString Path(Folder);
        EXPECT_EQ(Path * TEXT("X.kvnr"), Expected);
        Path *= FString(TEXT("X.kvnr"));
        EXPECT_EQ(Path, Expected);
    }
}

TEST_F(FStringTest, TakesItsOwnText)
{
    // The source lies in the buffer that grows, so an append must survive its reallocation. Six
    // doublings of two characters give 2 * 64 = 128.
    FString Text(TEXT("ab"));
    for (INT i = 0; i < 6; i++)
        Text += *Text;
    EXPECT_EQ(Text.Len(), 128);
    EXPECT_EQ(Text, FString(128, *Text));
    // Assigns the last two of the 128 characters from the string's own buffer.
    Text = *Text + 126;
    EXPECT_EQ(Text, TEXT("ab"));
    Text *= *Text;
    EXPECT_EQ(Text, TEXT("ab\\ab"));
    Text = Text;
    EXPECT_EQ(Text, TEXT("ab\\ab"));
}

TEST_F(FStringTest, EmptyTextHasNoBuffer)
{
    FString Text(TEXT(""));
    Text += TEXT("");
    EXPECT_EQ(Text.GetCharArray().Capacity(), 0);
    // Even without a buffer, *Text must point to a terminator.
    EXPECT_EQ(**Text, 0);
    EXPECT_FALSE(Text);
}

TEST_F(FStringTest, Formats)
{
    const std::pair<FString, const TCHAR*> Cases[] = {
        {FString::Printf(TEXT("%s|%5s|%-5s|%.2s"), TEXT("abc"), TEXT("ab"), TEXT("ab"), TEXT("abc")),
         TEXT("abc|   ab|ab   |ab")},
        {FString::Printf(TEXT("%i %05d %+i %u"), -7, -7, 7, DWORD(-1)), TEXT("-7 -0007 +7 4294967295")},
        {FString::Printf(TEXT("%08X %x %i"), 0xBEEF, BYTE(255), SQWORD(-5000000000)),
         TEXT("0000BEEF ff -5000000000")},
        {FString::Printf(TEXT("%f %1.1f %06.2f %g"), 1.5f, 0.25, -1.0, 1e10),
         TEXT("1.500000 0.2 -01.00 1e+10")},
        {FString::Printf(TEXT("%c%c%%"), 'a', TCHAR(0x263A)), TEXT("a\u263A%")},
        // Localised texts are formats too: nothing in them may do harm.
        {FString::Printf(TEXT("%s %i %n %")), TEXT("%s %i %n %")},
        {FString::Printf(TEXT("%s %i"), 5, TEXT("five")), TEXT("%s 5")},
        {FString::Printf(TEXT("100%")), TEXT("100%")},
    };
    for (const auto& [Text, Expected] : Cases)
        EXPECT_EQ(Text, Expected);

    // Room for three characters and the terminator: 12345 is cut to "123" and reported by a
    // negative result.
    TCHAR Small[4];
    EXPECT_LT(appSprintf(Small, TEXT("%i"), 12345), 0);
    EXPECT_EQ(FString(Small), TEXT("123"));
    EXPECT_EQ(appSprintf(Small, TEXT("%i"), 123), 3);
}

TEST_F(FStringTest, BoundedCopies)
{
    // The count is the size of the whole buffer, with terminator. After "abc", a size of 4 leaves
    // no room, and 5 leaves room for "x" only.
    TCHAR Text[5] = TEXT("....");
    EXPECT_EQ(FString(appStrncpy(Text, TEXT("abcdef"), 4)), TEXT("abc"));
    EXPECT_EQ(FString(appStrncat(Text, TEXT("xyz"), 4)), TEXT("abc"));
    EXPECT_EQ(FString(appStrncat(Text, TEXT("xyz"), 5)), TEXT("abcx"));
}

TEST_F(FStringTest, ReadsNumbers)
{
    const std::pair<const TCHAR*, INT> Integers[] = {
        {TEXT(" -12x"), -12}, {TEXT("+7"), 7}, {TEXT("x"), 0}, {TEXT("99999999999"), MAXINT}};
    for (const auto& [Text, Value] : Integers)
        EXPECT_EQ(appAtoi(Text), Value) << appToUtf8(Text);

    // Words such as "nan", or the start of "Infantry", must not be read as special values; only
    // overflow gives infinity.
    const std::pair<const TCHAR*, FLOAT> Reals[] = {
        {TEXT(" -1.5e2 "), -150.f}, {TEXT("+.5"), .5f},      {TEXT("+-5"), 0.f},
        {TEXT("x"), 0.f},           {TEXT("1e-999"), 0.f},   {TEXT("-1e999"), -INFINITY},
        {TEXT("2."), 2.f},          {TEXT("Infantry"), 0.f}, {TEXT("nan"), 0.f}};
    for (const auto& [Text, Value] : Reals)
        EXPECT_EQ(appAtof(Text), Value) << appToUtf8(Text);

    const TCHAR* End = nullptr;
    EXPECT_EQ(appStrtoi(TEXT("FFFFFFFFz"), &End, 16), 0xFFFFFFFF);
    EXPECT_EQ(*End, 'z');
    // This is 2^32, one more than a DWORD holds, so the result stays at the maximum instead of
    // wrapping to 0.
    EXPECT_EQ(appStrtoi(TEXT("100000000"), &End, 16), 0xFFFFFFFF);
    EXPECT_EQ(appStrtoi(TEXT("0x1F"), &End, 16), 31u);
}
