// Splits a source text into tokens, and its block of default values into lines.

#include "Base/KvTrim.h"
#include "KvTokens.h"

// Walks through the text with one cursor and fills the token list, the default lines and the block
// offsets of an FTokenizedText, whose constructor starts the run. Line ends are normalised first,
// because the line counting knows only "\n". Run chooses a reader by the next character. A
// "default" before a brace switches from tokens to whole lines, and no further tokens are made
// after that block. Errors are reported and reading goes on, so the list ends with a TOKEN_End
// even if the text is faulty or too long. AddDefaults reuses the offsets to insert lines into a
// text.
constexpr INT MAX_TEXT = 262144; // longest source text, in characters: the script editor's limit
constexpr INT MAX_STRING = 1023; // longest string, in characters: the script machine's limit

// Operators of several characters. Each stands before its own prefixes, because the first match is taken.
static constexpr FPunctuator LongPunctuators[] = {">>>", "||", "&&", "^^", "==", "!=", "~=", "<=", ">=",
                                                  "<<",  ">>", "**", "+=", "-=", "*=", "/=", "++", "--"};

static UBOOL IsWordPart(TCHAR Character)
{
    return appIsAlnum(Character) || Character == '_';
}
static UBOOL IsBlank(TCHAR Character)
{
    return Character == ' ' || Character == '\t' || Character == '\r' || Character == '\n';
}
static UBOOL IsComment(const TCHAR* Text)
{
    return *Text == '/' && (Text[1] == '/' || Text[1] == '*');
}

// Converts all line ends to "\n", so that equal texts make equal packages on every system.
FString WithLineEnds(const FString& Source)
{
    // The copy has the full size already, and the result is never longer than the source, so the
    // characters can be written over it. The "\r" of "\r\n" is dropped, while a lone "\r" becomes
    // "\n".
    FString Result = Source;
    TArray<TCHAR>& Characters = Result.GetCharArray();
    INT Length = 0;
    for (const TCHAR* c = *Source; *c; c++)
        if (*c != '\r')
            Characters(Length++) = *c;
        else if (c[1] != '\n')
            Characters(Length++) = '\n';
    // Removes what is left between the new end and the terminator, which Num counts too. "a\r\nb"
    // has Num 5 and Length 3, so one character goes. An empty string may have no characters at
    // all, and the count would then be -1.
    if (Characters.Num())
        Characters.Remove(Length, Characters.Num() - Length - 1);
    return Result;
}

// ---- Tokens ------------------------------------------------------------------------------------------------

class FTokenizer
{
public:
    // Members are initialised in the order of their declaration, and At and LineStart each take
    // the value of the one before, so keep that order. The pointers lead into InText.Text, which
    // must not change during the run.
    explicit FTokenizer(FTokenizedText& InText) : Text(InText), Start(*InText.Text), At(Start), LineStart(At)
    {
    }
    void Run();

private:
    // Skip blanks and comments between the tokens
    UBOOL SkipBlank();
    void SkipComment();
    void Advance(INT Count); // moves ahead by Count characters, and counts the lines

    // Functions that read one kind of token each
    void TakeWord(FToken& Token);
    void TakeNumber(FToken& Token);
    void TakeQuoted(FToken& Token);
    UBOOL TakeString();
    UBOOL TakeName();
    UBOOL TakePunctuator(FToken& Token);

    // Find the block of default values, and split it into lines
    UBOOL IsDefaultBlock(const FToken& Word) const;
    void TakeDefaults();
    void TakeDefault();
    FString TakeDefaultValue();
    void CheckNothingFollows();

    // Cursor must lie on the current line, because the column is counted from LineStart. So report
    // an error before Advance moves past a line end.
    void Report(const TCHAR* Cursor, const FString& Message) const
    {
        Text.Report(Line, INT(Cursor - LineStart) + 1, Message);
    }

    FTokenizedText& Text;
    const TCHAR* const Start;
    const TCHAR* At;
    const TCHAR* LineStart;
    INT Line = 1;
};

// Only this function updates Line and LineStart. Code that moves At directly must therefore stop
// before a "\n", or all later positions would be wrong.
void FTokenizer::Advance(INT Count)
{
    for (; Count > 0; Count--)
        if (*At++ == '\n')
        {
            Line++;
            LineStart = At;
        }
}

void FTokenizer::SkipComment()
{
    const TCHAR* End = appStrstr(At + 2, TEXT("*/"));
    if (!End)
        Report(At, TEXT("this comment has no end"));
    Advance(End ? INT(End + 2 - At) : appStrlen(At));
}

// Skips one blank or one whole comment and returns 1, so callers repeat it until it returns 0. A
// "//" comment leaves its "\n" for the next call, which counts the line.
UBOOL FTokenizer::SkipBlank()
{
    if (IsBlank(*At))
        Advance(1);
    else if (*At == '/' && At[1] == '/')
        while (*At && *At != '\n')
            At++;
    else if (*At == '/' && At[1] == '*')
        SkipComment();
    else
        return 0;
    return 1;
}

void FTokenizer::Run()
{
    Text.Tokens.Empty(Text.Text.Len() / 5 + 1);
    for (;;)
    {
        while (SkipBlank())
            ;
        // The token starts zeroed, so the one added at the end of the text has Length 0. Describe
        // recognises it by that.
        FToken Token = {};
        Token.Line = Line;
        Token.Column = INT(At - LineStart) + 1;
        Token.Start = INT(At - Start);
        if (!*At)
        {
            Text.Tokens.AddItem(Token);
            return;
        }
        // The order matters: a digit is a word part too, and ".5" must be read as a number before
        // "." can be taken as a punctuator.
        if (IsWordPart(*At) && !appIsDigit(*At))
            TakeWord(Token);
        else if (appIsDigit(*At) || (*At == '.' && appIsDigit(At[1])))
            TakeNumber(Token);
        else if (*At == '"' || *At == '\'')
            TakeQuoted(Token);
        else if (!TakePunctuator(Token))
            continue;
        Token.Length = INT(At - Start) - Token.Start;
        if (!IsDefaultBlock(Token))
        {
            Text.Tokens.AddItem(Token);
            continue;
        }
        Text.DefaultsStart = Token.Start;
        TakeDefaults();
        Text.DefaultsEnd = INT(At - Start);
        CheckNothingFollows();
        // The word "default" itself becomes the end token. It keeps its position and its length of
        // 7, so Describe quotes the word instead of speaking of the end of the text.
        Token.Kind = TOKEN_End;
        Text.Tokens.AddItem(Token);
        return;
    }
}

void FTokenizer::TakeWord(FToken& Token)
{
    // Characters that don't fit are left out of the name but still skipped, so the rest of a long
    // word doesn't become a second token.
    TCHAR Word[NAME_SIZE];
    INT Length = 0;
    const TCHAR* First = At;
    for (; IsWordPart(*At); At++)
        if (Length < NAME_SIZE - 1)
            Word[Length++] = *At;
    Word[Length] = 0;
    if (At - First > Length)
        Report(First, TEXT("a name may have 127 characters"));
    Token.Kind = TOKEN_Word;
    Token.Name = Text.Spelling ? Text.Spelling->GetName(Word) : FName(Word);
}

void FTokenizer::TakeNumber(FToken& Token)
{
    const TCHAR* First = At;
    Token.IsHex = *At == '0' && appToLower(At[1]) == 'x';
    Token.Kind = TOKEN_Int;
    // Capping Value at 2^32 before each digit keeps it from overflowing 64 bits, yet it stays
    // above 0xFFFFFFFF, so the check below still finds a number that is too large, however many
    // digits it has.
    QWORD Value = 0;
    if (Token.IsHex)
        for (At += 2; appIsDigit(*At) || (appToLower(*At) >= 'a' && appToLower(*At) <= 'f'); At++)
            Value =
                Min(Value, QWORD(1) << 32) * 16 + (appIsDigit(*At) ? *At - '0' : appToLower(*At) - 'a' + 10);
    else
        for (; appIsDigit(*At); At++)
            Value = Min(Value, QWORD(1) << 32) * 10 + (*At - '0');
    const auto SkipDigits = [&]
    {
        while (appIsDigit(*At))
            At++;
    };
    // The point needs a digit behind it: "3." gives the number 3 and then the punctuator ".".
    if (!Token.IsHex && *At == '.' && appIsDigit(At[1]))
    {
        Token.Kind = TOKEN_Float;
        At++;
        SkipDigits();
    }
    // Sign is 1 if the exponent has a sign. In "1e-5", At is on the "e", At[1] is "-", and the
    // digit is looked for at At[2]. Without a digit, the "e" stays and makes the number invalid
    // below.
    const INT Sign = At[0] && (At[1] == '+' || At[1] == '-');
    if (!Token.IsHex && appToLower(*At) == 'e' && appIsDigit(At[1 + Sign]))
    {
        Token.Kind = TOKEN_Float;
        At += 1 + Sign;
        SkipDigits();
    }
    if (!Token.IsHex && appToLower(*At) == 'f')
    {
        Token.Kind = TOKEN_Float;
        At++;
    }

    // Only "0x" was read, without digits. Letters directly after a number, as in "12ab", are an
    // error too. The whole word is skipped, and the token remains a number with the value 0.
    const UBOOL IsEmptyHex = Token.IsHex && At - First == 2;
    if (IsWordPart(*At) || IsEmptyHex)
    {
        while (IsWordPart(*At))
            At++;
        return Report(First,
                      FString::Printf(TEXT("'%s' is no number"), *FString(Min(INT(At - First), 40), First)));
    }
    if (Token.Kind == TOKEN_Float)
        Token.Float = appAtof(*FString(INT(At - First), First));
    else if (Value > 0xFFFFFFFF)
        Report(First, TEXT("the number is too large"));
    else
        Token.Int = DWORD(Value);
}

// Reads a string or name in quotes. If the closing quote is missing, the string has swallowed the end of the
// statement, so a ";" is added after the string.
void FTokenizer::TakeQuoted(FToken& Token)
{
    Token.Kind = *At == '"' ? TOKEN_String : TOKEN_Name;
    if (*At == '"' ? TakeString() : TakeName())
        return;
    // Run sets the length of the ";" only, so the string is stored with Length 0, and Decode
    // returns an empty text for it.
    Text.Tokens.AddItem(Token);
    Token.Kind = TOKEN_Punctuator;
    Token.Punctuator = FPunctuator(";").Code;
}

UBOOL FTokenizer::TakeString()
{
    const TCHAR* First = At++;
    INT Length = 0;
    // Length counts an escape as one character, as Decode does, so the limit applies to the
    // decoded text.
    for (; *At && *At != '"' && *At != '\n'; At++, Length++)
    {
        if (*At != '\\')
            continue;
        At++;
        if (*At != '"' && *At != '\\' && *At != 'n')
        {
            Report(At - 1, TEXT("\\ stands before a quote, another \\ or an n"));
            // Goes back to the "\\", so that the loop looks at the character behind it next.
            // Otherwise a line end or the end of the text would be skipped.
            At--;
        }
    }
    if (Length > MAX_STRING)
        Report(First, TEXT("a text may have 1023 characters"));
    if (*At == '"')
        return At++ != nullptr;
    Report(First, TEXT("this text has no closing quote"));
    return 0;
}

// Unlike a string, a name has no escapes: a "\\" is an ordinary character here.
UBOOL FTokenizer::TakeName()
{
    const TCHAR* First = At++;
    while (*At && *At != '\'' && *At != '\n')
        At++;
    if (*At == '\'')
        return At++ != nullptr;
    Report(First, TEXT("this name has no closing quote"));
    return 0;
}

UBOOL FTokenizer::TakePunctuator(FToken& Token)
{
    Token.Kind = TOKEN_Punctuator;
    for (const FPunctuator Punctuator : LongPunctuators)
        if (const INT Length = Punctuator.Match(At))
        {
            Token.Punctuator = Punctuator.Code;
            At += Length;
            return 1;
        }
    if (!appStrchr(TEXT("{}()[]<>=!~+-*/%&|^$@.,;:?#"), *At))
    {
        const UBOOL IsQuote = appStrchr(TEXT("`\u201C\u201D\u2018\u2019\u201E\u00AB\u00BB"), *At) != nullptr;
        Report(At, FString::Printf(IsQuote ? TEXT("'%c' is no quote here: write \" or '")
                                           : TEXT("'%c' means nothing here"),
                                   *At));
        // The character must be skipped although it gives no token, because Run would otherwise
        // meet it again forever.
        At++;
        return 0;
    }
    // The code of a single character is the character itself, since FPunctuator puts the first one
    // into the lowest byte.
    Token.Punctuator = *At++;
    return 1;
}

// ---- Default values ----------------------------------------------------------------------------------------

// Returns whether the word begins the block of default values. No other "default" stands before a brace, so
// the block is found even if a closing brace is missing above it.
UBOOL FTokenizer::IsDefaultBlock(const FToken& Word) const
{
    if (Word.Kind != TOKEN_Word || Word.Name != NAME_Default)
        return 0;
    // Looks ahead with a copy, so this tokenizer stays behind the word. In "default.Size" a "."
    // follows, and the word remains an ordinary token.
    FTokenizer Ahead = *this;
    while (Ahead.SkipBlank())
        ;
    return *Ahead.At == '{';
}

void FTokenizer::TakeDefaults()
{
    while (SkipBlank())
        ;
    // Passes the "{", which IsDefaultBlock has already found there.
    Advance(1);
    Text.DefaultsBody = INT(At - Start);
    for (;;)
    {
        while (SkipBlank())
            ;
        if (!*At)
            return Report(At, TEXT("the defaults have no closing '}'"));
        // The brace closes the block only where a new line of defaults could begin. In "A=1}" it
        // belongs to the value.
        if (*At == '}')
        {
            At++;
            return;
        }
        TakeDefault();
    }
}

// Reads a line of the block. Skips it if it has an error.
void FTokenizer::TakeDefault()
{
    const TCHAR* First = At;
    const TCHAR* c = At;
    while (IsWordPart(*c))
        c++;
    const FString Word(Min(INT(c - First), NAME_SIZE - 1), First);

    // The index of an array element is written (2) in exported objects, and [2] in structs of source texts.
    INT Index = INDEX_NONE;
    if (*c == '(' || *c == '[')
    {
        const TCHAR Closing = *c == '(' ? ')' : ']';
        for (Index = 0, c++; appIsDigit(*c); c++)
            Index = Min(Index * 10 + (*c - '0'), 0xFFFF);
        // If the closing bracket is missing, c returns to the start of the line. No "=" can stand
        // there, so the line counts as wrong.
        c = *c == Closing ? c + 1 : At;
    }
    while (appIsBlank(*c))
        c++;
    const UBOOL IsWrong = !Word || *c != '=';
    if (IsWrong)
        Report(At, TEXT("a default looks like Name=Value or Name(2)=Value"));
    At = c + !IsWrong;
    // Read even for a wrong line, because this moves At to the line's end or to a comment. The
    // value keeps the blanks around it.
    const FString Value = TakeDefaultValue();
    if (!IsWrong)
        Text.Defaults.AddItem({Line, INT(First - LineStart) + 1, FName(*Word), Index, Value});
}

// Reads a default value, which ends at the end of its line, or before a comment.
FString FTokenizer::TakeDefaultValue()
{
    const TCHAR* const First = At;
    // Comment signs within quotes belong to the value: Title="a//b" is kept whole. A missing
    // closing quote affects only this line.
    for (UBOOL IsQuoted = 0; *At && *At != '\n' && (IsQuoted || !IsComment(At)); At++)
        if (*At == '"')
            IsQuoted = !IsQuoted;
        else if (IsQuoted && *At == '\\' && At[1] != '\n' && At[1])
            At++; // an escaped character, which can be a quote
    return FString(INT(At - First), First);
}

void FTokenizer::CheckNothingFollows()
{
    while (SkipBlank())
        ;
    if (*At)
        Report(At, *At == ';' ? TEXT("leave out this ';'") : TEXT("the defaults stand last"));
}

// ---- Source texts ------------------------------------------------------------------------------------------

FTokenizedText::FTokenizedText(const FClassSource& Source, FMessages& InMessages, FSpelling* InSpelling)
    : File(Source.File)
    , Text(WithLineEnds(Source.Text))
    , DefaultsStart(Text.Len())
    , DefaultsBody(Text.Len())
    , DefaultsEnd(Text.Len())
    , Messages(InMessages)
    , Spelling(InSpelling)
{
    if (Text.Len() <= MAX_TEXT)
    {
        FTokenizer(*this).Run();
        // WithLineEnds stops at the first null character, so the length up to it is compared with
        // that of the original text.
        if (appStrlen(*Source.Text) < Source.Text.Len())
            Report(Tokens.Last(), TEXT("the text has a null character here: is the file damaged?"));
        return;
    }
    Report(1, 1, TEXT("a text may have 262144 characters"));
    // A zeroed token is a TOKEN_End, so readers find an end here too.
    Tokens.AddZeroed();
    Tokens(0).Line = Tokens(0).Column = 1;
}

FString AddDefaults(const FString& Text, const FString& Lines)
{
    if (!Lines)
        return Text;
    // These messages are dropped, since only the offsets matter here. Lines must end with "\n", or
    // the closing brace would become part of the last value.
    FMessages Messages;
    const FTokenizedText Tokenized({{}, Text}, Messages);
    // Without a block, this is the whole text. "var int A;" and "A=3\n" then give "var int
    // A;\ndefault\n{\nA=3\n}\n". In an existing block, the new lines come before the old ones.
    const FString Before = Tokenized.Text.Left(Tokenized.DefaultsBody);
    if (Tokenized.DefaultsStart < Tokenized.Text.Len())
        return Before + TEXT("\n") + Lines + Tokenized.Text.Mid(Tokenized.DefaultsBody);
    const TCHAR* LineEnd = !Before || Before.Right(1) == TEXT("\n") ? TEXT("") : TEXT("\n");
    return Before + LineEnd + TEXT("default\n{\n") + Lines + TEXT("}\n");
}

void FTokenizedText::Report(INT Line, INT Column, const FString& Message, UBOOL IsWarning) const
{
    Messages.Add({File, Line, Column, Message, IsWarning, Line <= LastHeaderLine});
}

FString FTokenizedText::Describe(const FToken& Token) const
{
    if (Token.Kind == TOKEN_End && !Token.Length)
        return TEXT("the end of the text");
    return FString::Printf(TEXT("'%s'"), *FString(Min(Token.Length, 40), *Text + Token.Start));
}

FString FTokenizedText::Decode(const FToken& String) const
{
    // Has room for the longest permitted string. The loop also stops at MAX_STRING, because a
    // longer one is reported but still becomes a token.
    TCHAR Result[MAX_STRING + 1];
    INT Length = 0;
    const TCHAR* End = *Text + String.Start + String.Length - 1;
    for (const TCHAR* c = *Text + String.Start + 1; c < End && Length < MAX_STRING; c++)
    {
        const UBOOL IsEscaped = *c == '\\' && c + 1 < End;
        c += IsEscaped;
        Result[Length++] = IsEscaped && *c == 'n' ? '\n' : *c;
    }
    return FString(Length, Result);
}
