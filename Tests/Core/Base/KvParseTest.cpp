/*
 * Checks the readers of command lines and similar texts: values behind a key, switches, command
 * words, tokens and lines. The key and switch readers search the whole text and report whether
 * they found something. The command, token and line readers move the caller's pointer behind what
 * they took, so repeated calls walk through one text, and the tests check where the pointer stops.
 * The last test uses the object fixture, because it looks up a live object by name, class and
 * package.
 */
#include <optional>
#include "KvObjectFixture.h"

using testing::ElementsAre;

class FParseTest : public FCoreTest
{
};

// Returns the parsed value, or nothing if the parser reports the key as missing.
template<class T>
static std::optional<T> ParseAs(const TCHAR* Stream, const TCHAR* Match)
{
    // The return value of Parse alone decides between a value and nothing, so a parsed 0 differs
    // from a missing key.
    T Value{};
    return Parse(Stream, Match, Value) ? std::optional<T>(Value) : std::nullopt;
}

TEST_F(FParseTest, FindsTheTextOfAKey)
{
    // A key must not start inside a word: in XA=2 A=1 the first A= is passed over, but an
    // underscore may stand before it. A bare value ends at a blank, tab or comma, a quoted one at
    // the closing quote or the end of the text. LOG also matches the start of LOGFILE, which is
    // why the other keys include their equals sign.
    static const struct
    {
        const TCHAR* Stream;
        const TCHAR* Match;
        std::string Value;
    } Cases[] = {
        {TEXT("XA=2 A=1"), TEXT("A="), "1"},
        {TEXT("_A=5"), TEXT("a="), "5"},
        {TEXT("Name=\"Big Map, 2\" X=1"), TEXT("NAME="), "Big Map, 2"},
        {TEXT("Name=a,b c"), TEXT("Name="), "a"},
        {TEXT("Name=a\tb"), TEXT("Name="), "a"},
        {TEXT("Name=\"no end"), TEXT("Name="), "no end"},
        {TEXT("Name= x"), TEXT("Name="), ""},
        {TEXT("LOGFILE=a"), TEXT("LOG"), "FILE=a"},
    };
    for (const auto& Case : Cases)
    {
        // The old content shows that an empty value is really written, as for the key followed by
        // a blank.
        TCHAR Value[16] = TEXT("untouched");
        EXPECT_TRUE(Parse(Case.Stream, Case.Match, Value));
        EXPECT_EQ(appToUtf8(Value), Case.Value) << appToUtf8(Case.Stream);
    }

    // A missing or empty key leaves the buffer alone. A value that is too long is cut to three
    // characters and the terminator, and still counts as found.
    TCHAR Short[4] = TEXT("old");
    EXPECT_FALSE(Parse(TEXT("XA=1"), TEXT("A="), Short));
    EXPECT_FALSE(Parse(TEXT("XA=1"), TEXT(""), Short));
    EXPECT_EQ(appToUtf8(Short), "old");
    EXPECT_TRUE(Parse(TEXT("A=\"1234\""), TEXT("A="), Short));
    EXPECT_EQ(appToUtf8(Short), "123");
}

TEST_F(FParseTest, ReadsNumbersInTheirWidth)
{
    EXPECT_EQ(ParseAs<INT>(TEXT("N=-12x"), TEXT("N=")), -12);
    // Unlike the small types below, INT reports a key without a number as found, with the value 0.
    EXPECT_EQ(ParseAs<INT>(TEXT("N=x"), TEXT("N=")), 0);
    // This value doesn't fit a signed 32-bit integer, so it must not be clamped to MAXINT on the
    // way.
    EXPECT_EQ(ParseAs<DWORD>(TEXT("N=4294967295"), TEXT("N=")), 0xFFFFFFFF);
    EXPECT_EQ(ParseAs<FLOAT>(TEXT("N=-2.5,3"), TEXT("N=")), -2.5f);
    EXPECT_EQ(ParseAs<SQWORD>(TEXT("N=-9876543210"), TEXT("N=")), -9876543210);
    EXPECT_EQ(ParseAs<QWORD>(TEXT("N=\"18446744073709551615\""), TEXT("N=")), ~QWORD(0));

    // Small integer types keep the low bits of a larger value. Without a number, the value counts as missing,
    // not as 0.
    EXPECT_EQ(ParseAs<BYTE>(TEXT("N=300"), TEXT("N=")), 44);
    EXPECT_EQ(ParseAs<BYTE>(TEXT("N=0"), TEXT("N=")), 0);
    EXPECT_EQ(ParseAs<BYTE>(TEXT("N=x"), TEXT("N=")), std::nullopt);
    // 255 is 0xFF, which is -1 as a signed byte. 65537 is 0x10001, whose low 16 bits are 1.
    EXPECT_EQ(ParseAs<SBYTE>(TEXT("N=255"), TEXT("N=")), -1);
    EXPECT_EQ(ParseAs<_WORD>(TEXT("N=65537"), TEXT("N=")), 1);
    EXPECT_EQ(ParseAs<SWORD>(TEXT("N="), TEXT("N=")), std::nullopt);
}

TEST_F(FParseTest, ReadsNamesGuidsAndSwitchedValues)
{
    EXPECT_STREQ(appToAnsi(*ParseAs<FName>(TEXT("N=\"New Name\""), TEXT("N=")).value()), "New Name");

    const FGuid Guid{0x00112233, 0x44556677, 0x8899AABB, 0xCCDDEEFF};
    EXPECT_EQ(ParseAs<FGuid>(TEXT("G=00112233445566778899aabbccddeeff"), TEXT("G=")), Guid);
    // This text has 31 digits instead of 32. The key still counts as found, but the result is a
    // default GUID rather than a partly filled one.
    EXPECT_EQ(ParseAs<FGuid>(TEXT("G=0112233445566778899AABBCCDDEEFF"), TEXT("G=")), FGuid());

    for (const TCHAR* Text : {TEXT("S=on"), TEXT("S=TRUE"), TEXT("S=1"), TEXT("S=\"oui\"")})
    {
        // GTrue holds a further word for true, compared without regard to case, so oui is accepted
        // beside on, true and 1.
        appStrcpy(GTrue, TEXT("Oui"));
        UBOOL Value = 0;
        EXPECT_TRUE(ParseUBOOL(Text, TEXT("S="), Value));
        EXPECT_TRUE(Value) << appToUtf8(Text);
    }
    // The word sound starts with the letter of the key but has no equals sign, so the value stays
    // 1. The key with yes is found, but yes isn't a word for true here, so it gives 0.
    UBOOL Value = 1;
    EXPECT_FALSE(ParseUBOOL(TEXT("sound"), TEXT("S="), Value));
    EXPECT_TRUE(Value);
    EXPECT_TRUE(ParseUBOOL(TEXT("S=yes"), TEXT("S="), Value));
    EXPECT_FALSE(Value);
}

TEST_F(FParseTest, FindsSwitches)
{
    // The bare word log is no switch. The match comes from -LOGFILE, because a switch only has to
    // begin with the text.
    EXPECT_TRUE(ParseParam(TEXT("game log -LOGFILE"), TEXT("log")));
    EXPECT_TRUE(ParseParam(TEXT("/nosound"), TEXT("NoSound")));
    EXPECT_FALSE(ParseParam(TEXT("LOG"), TEXT("LOG")));
    // The text must follow the dash directly, so neither -nolog nor x.log matches.
    EXPECT_FALSE(ParseParam(TEXT("-nolog x.log"), TEXT("log")));
    EXPECT_FALSE(ParseParam(TEXT(""), TEXT("log")));
    // The slash before Server belongs to an address and doesn't start a switch, but the search
    // goes on behind the quotes and finds -log.
    EXPECT_FALSE(ParseParam(TEXT("\"vt://host/Server\" -log"), TEXT("server")));
    EXPECT_TRUE(ParseParam(TEXT("\"vt://host/Server\" -log"), TEXT("log")));
}

TEST_F(FParseTest, MatchesCommandWords)
{
    const TCHAR* Line = TEXT(" \tSETTINGS");
    // SET must not match the start of SETTINGS. Even a failed match moves the pointer past the
    // leading blanks.
    EXPECT_FALSE(ParseCommand(&Line, TEXT("SET")));
    EXPECT_EQ(appToUtf8(Line), "SETTINGS");
    Line = TEXT("set   x y");
    EXPECT_TRUE(ParseCommand(&Line, TEXT("SET")));
    // A match also skips the blanks behind the word, so the pointer stands at the first argument.
    EXPECT_EQ(appToUtf8(Line), "x y");

    // ParseNext skips blanks, line ends and remarks that run from a semicolon to the end of their
    // line. It stops at X, so the remark behind X stays.
    Line = TEXT("  ; remark\r\n\t; more\nX ; end");
    ParseNext(&Line);
    EXPECT_EQ(appToUtf8(Line), "X ; end");
}

TEST_F(FParseTest, TakesTokens)
{
    const TCHAR* Text = TEXT(" plain \"two words\"\"\" \"a\\\"b\" \"c\\d\" last");
    EXPECT_EQ(appToUtf8(*ParseToken(Text, 0)), "plain");
    EXPECT_EQ(appToUtf8(*ParseToken(Text, 0)), "two words");
    FString Kept = TEXT("kept");
    // The next token is empty: it consists of two quotation marks. ParseToken returns 0 for it, but moves
    // Text behind it.
    EXPECT_FALSE(ParseToken(Text, Kept, 0));
    EXPECT_EQ(appToUtf8(*Kept), "kept");
    // With 1 as the last argument, a backslash makes the next quotation mark part of the token.
    // With 0, as in the next call, a backslash is an ordinary character.
    EXPECT_EQ(appToUtf8(*ParseToken(Text, 1)), "a\"b");
    EXPECT_EQ(appToUtf8(*ParseToken(Text, 0)), "c\\d");
    // There is room for two characters. For a token without quotes, the rest is skipped, so the
    // pointer reaches the end of the text.
    TCHAR Short[3];
    EXPECT_TRUE(ParseToken(Text, Short, 3, 0));
    EXPECT_EQ(appToUtf8(Short), "la");
    EXPECT_EQ(*Text, 0);

    Text = TEXT("\"abc\" d"); // when the buffer for the token is full, the cursor stays inside the quotes
    EXPECT_TRUE(ParseToken(Text, Short, 3, 0));
    EXPECT_EQ(appToUtf8(Text), "c\" d");
    // A backslash as the last character has nothing to escape. The reader must stop at the
    // terminator and not step over it.
    Text = TEXT("\"ab\\");
    EXPECT_EQ(appToUtf8(*ParseToken(Text, 1)), "ab");
    EXPECT_EQ(*Text, 0);
}

// Collects lines until ParseLine returns 0. Text is a copy of the caller's pointer, so the same
// text can be read again in the other mode.
static std::vector<std::string> LinesOf(const TCHAR* Text, UBOOL Exact)
{
    std::vector<std::string> Lines;
    for (FString Line; ParseLine(&Text, Line, Exact);)
        Lines.push_back(appToUtf8(*Line));
    return Lines;
}

TEST_F(FParseTest, TakesLines)
{
    // Without Exact, two slashes start a remark, a bar ends a line as a line break does, and empty
    // lines are dropped. Quotation marks protect slashes and bars. With Exact, only line breaks
    // separate, and the empty second line is kept.
    const TCHAR* Text = TEXT("a // note\r\n\r\n\"b//|c\"|d||\ne");
    EXPECT_THAT(LinesOf(Text, 0), ElementsAre("a ", "\"b//|c\"", "d", "e"));
    EXPECT_THAT(LinesOf(Text, 1), ElementsAre("a // note", "", "\"b//|c\"|d||", "e"));

    TCHAR Short[4];
    Text = TEXT("abcdef");
    EXPECT_TRUE(ParseLine(&Text, Short, 4));
    // A line that is too long isn't lost: the pointer stays behind the copied part, so the next
    // call would continue with def.
    EXPECT_EQ(appToUtf8(Short) + "," + appToUtf8(Text), "abc,def");
}

TEST_F(FObjectTest, IsFoundByACommandText)
{
    UObject* Buffer = ConstructObject<UTextBuffer>(UTextBuffer::StaticClass(), Package, TEXT("Some Text"));
    UObject* Found = nullptr;
    EXPECT_TRUE(
        ParseObject(TEXT("Obj=\"some text\""), TEXT("OBJ="), UTextBuffer::StaticClass(), Found, Package));
    EXPECT_EQ(Found, Buffer);
    // An unknown name and an object of another class both fail and leave Found as it was.
    EXPECT_FALSE(ParseObject(TEXT("Obj=Other"), TEXT("OBJ="), UTextBuffer::StaticClass(), Found, Package));
    EXPECT_FALSE(
        ParseObject(TEXT("Obj=\"Some Text\""), TEXT("OBJ="), UPackage::StaticClass(), Found, Package));
    EXPECT_EQ(Found, Buffer);
    // The word none is a successful result with a null object, so a caller can tell it from an
    // object that wasn't found.
    EXPECT_TRUE(ParseObject(TEXT("Obj=none"), TEXT("OBJ="), UTextBuffer::StaticClass(), Found, Package));
    EXPECT_EQ(Found, nullptr);
}
