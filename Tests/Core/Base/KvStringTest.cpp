/*
 * Checks FString: cutting, padding, searching, splitting and joining. Several tests pass a string
 * a pointer into its own buffer, which must work even when the buffer grows or is overwritten
 * during the call.
 */
#include "KvCoreTest.h"

class FStringTest : public FCoreTest
{
};

TEST_F(FStringTest, Pieces)
{
    const FString Text(TEXT("abcb"));
    // Counts outside the text are clamped: Left(-1) is empty and Left(9) is the whole text. Mid
    // with a negative start is empty. Padding to less than the present length changes nothing.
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
    // Only ASCII letters change their case. appStrcmp is used because it tells upper from lower
    // case.
    EXPECT_EQ(appStrcmp(*FString(TEXT("aZ\u00E9")).Caps(), TEXT("AZ\u00E9")), 0);
    EXPECT_EQ(appStrcmp(*FString(TEXT("aZ\u00C9")).Locs(), TEXT("az\u00C9")), 0);

    EXPECT_EQ(Text.InStr(TEXT("b")), 1);
    // The second argument searches from the right. An empty text is then found at the last
    // character, 3, not at the length, 4.
    EXPECT_EQ(Text.InStr(TEXT("b"), 1), 3);
    EXPECT_EQ(Text.InStr(TEXT("B")), INDEX_NONE);
    EXPECT_EQ(Text.InStr(TEXT("")), 0);
    EXPECT_EQ(Text.InStr(TEXT(""), 1), 3);

    // Left is both the source and an output. A failed split must leave it whole, and a successful
    // one must not overwrite it before the right part is taken.
    FString Left(TEXT("key=value")), Right;
    EXPECT_FALSE(Left.Split(TEXT(":"), &Left, &Right));
    EXPECT_TRUE(Left.Split(TEXT("="), &Left, &Right));
    EXPECT_EQ(Left, TEXT("key"));
    EXPECT_EQ(Right, TEXT("value"));
}

TEST_F(FStringTest, PathJoin)
{
    // A backslash is added unless the folder is empty or already ends in one. A slash doesn't
    // count as a separator here.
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
    FString Text(TEXT("ab"));
    // Each round appends the text to itself, so six rounds turn 2 characters into 128. The
    // argument lies in the buffer that may move while it grows.
    for (INT i = 0; i < 6; i++)
        Text += *Text;
    EXPECT_EQ(Text.Len(), 128);
    EXPECT_EQ(Text, FString(128, *Text));
    // The source is the tail of the buffer that is being assigned: characters 126 and 127, which
    // are ab.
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
    // Even without a buffer, reading the text must give a terminator instead of following a null
    // pointer.
    EXPECT_EQ(**Text, 0);
    EXPECT_FALSE(Text);
}
