#pragma once
// The tokens of a source text, and the base of all classes that read them.

#include <span>
#include <string_view>
#include "KvCompiler.h"

// ---- Tokens ------------------------------------------------------------------------------------------------

// An operator or punctuation mark of up to three characters, stored as a number
struct FPunctuator
{
    DWORD Code;

    template<size_t Size>
    consteval FPunctuator(const char (&Text)[Size]) : Code(0)
    {
        static_assert(Size <= 4);
        for (size_t i = 0; i + 1 < Size; i++)
            Code |= DWORD(BYTE(Text[i])) << 8 * i;
    }
    explicit constexpr FPunctuator(DWORD InCode) : Code(InCode) {}

    // Returns the length of this operator or punctuation mark if Text begins with it, otherwise 0.
    INT Match(const TCHAR* Text) const
    {
        INT Length = 0;
        while (Length < 3 && Code >> 8 * Length && Text[Length] == (Code >> 8 * Length & 0xFF))
            Length++;
        return Length == 3 || !(Code >> 8 * Length) ? Length : 0;
    }
    constexpr bool operator==(const FPunctuator&) const = default;
};

enum ETokenKind : BYTE
{
    TOKEN_End, // end of the source text
    TOKEN_Word,
    TOKEN_Punctuator,
    TOKEN_Int,
    TOKEN_Float,
    TOKEN_String,
    TOKEN_Name, // in single quotes: a name or an object's path
};

struct FToken
{
    ETokenKind Kind;
    UBOOL IsHex; // the number is written as 0x..., so it may use all 32 bits
    INT Line;
    INT Column;
    INT Start; // index of the token's first character in the source text
    INT Length;
    FName Name; // the word as a name; set only for TOKEN_Word
    union
    {
        DWORD Punctuator;
        DWORD Int;
        FLOAT Float;
    };
};

// A line of the block of default values, such as "Moths(0)=(Size=2.5)"
struct FDefaultLine
{
    INT Line;
    INT Column;
    FName Name;
    INT Index; // index of an array element; INDEX_NONE if there is none
    FString Value;
};

// Keywords that aren't in the predefined name table
struct FExtraKeywords
{
    static FName Edit, Void, Dot, Cross;
    // Call this before each compilation: a garbage collection may have freed the keywords' names.
    static void Find();
};

// ---- Compiler messages -------------------------------------------------------------------------------------

// Thrown after an error was reported. The reader catches it and continues after the statement or declaration.
struct FCompileError
{
};

// Collects the errors and warnings that the compiler finds in all source texts of a package. Also stores the
// names whose declaration has an error. The compiler doesn't report the uses of such a name as further
// errors, because only the declaration must be corrected.
class FMessages
{
public:
    void Add(const FCompilerMessage& Message);
    void AddFailedName(FName Name) { FailedNames.Set(Name, 1); }
    UBOOL IsFailedName(FName Name) const { return FailedNames.Find(Name) != nullptr; }

    UBOOL HasErrors() const { return ErrorCount != 0; }
    TArray<FCompilerMessage> TakeSorted();

private:
    TArray<FCompilerMessage> All;
    TMap<FName, BYTE> FailedNames;
    INT ErrorCount = 0;
};

// Returns a hint for words of other languages, to be added to an error message: ": write 'none'" for "null".
// Empty for all other words.
FString GetWordHint(FName Word);

// Returns the name that the function to change a constant variable would have, such as SetLocation for Location.
FString GetSetter(FName Variable);

// ---- Spelling of names -------------------------------------------------------------------------------------

// Decides in which letter case names are stored. "Count" and "COUNT" are the same name, and the name table
// stores only the spelling that it got first. This can be a spelling from the user's settings files. Then the
// same source texts would give different packages on different machines. To prevent this, a name gets the
// spelling of its first use in the source texts. Only names that loaded packages or native classes already
// use keep their spelling.
class FSpelling
{
public:
    // Collects the names that loaded packages and native classes use. The spelling of these names must not
    // change. All packages share one name table, so a source text that writes such a name in other letter
    // case would change it for every package.
    FSpelling();
    FName GetName(const TCHAR* Word);

private:
    TMap<FName, BYTE> Settled;
};

// ---- Source texts ------------------------------------------------------------------------------------------

// A source text with normalised line ends, split into tokens
class FTokenizedText
{
public:
    FTokenizedText(const FClassSource& Source, FMessages& InMessages, FSpelling* InSpelling = nullptr);

    // Return the token as it is written in the text. Describe adds quotes, and shortens long tokens.
    FString GetText(const FToken& Token) const { return FString(Token.Length, *Text + Token.Start); }
    FString Describe(const FToken& Token) const;
    FString Decode(const FToken& String) const; // returns a string's value, without quotes and escapes

    // Report errors and warnings. Place is the token or the line of the default block that the message is
    // about.
    void Report(INT Line, INT Column, const FString& Message, UBOOL IsWarning = 0) const;
    template<class TPlace, class... T>
    void Report(const TPlace& Place, const TCHAR* Format, const T&... Args) const
    {
        Report(Place.Line, Place.Column, FString::Printf(Format, Args...));
    }
    template<class TPlace, class... T>
    [[noreturn]] void Fail(const TPlace& Place, const TCHAR* Format, const T&... Args) const
    {
        Report(Place, Format, Args...);
        throw FCompileError();
    }
    template<class TPlace>
    void Warn(const TPlace& Place, const FString& Message) const
    {
        Report(Place.Line, Place.Column, Message, 1);
    }
    // Reports an unknown name, unless its declaration has already failed.
    template<class... T>
    [[noreturn]] void FailUnknown(const FToken& Token, const TCHAR* Format, const T&... Args) const
    {
        if (Messages.IsFailedName(Token.Name))
            throw FCompileError();
        Fail(Token, TEXT("%s%s"), *FString::Printf(Format, Args...), *GetWordHint(Token.Name));
    }

    FString File;
    FString Text;
    TArray<FToken> Tokens; // the text's tokens; the last one is TOKEN_End
    TArray<FDefaultLine> Defaults;
    // Where the block of default values starts in Text, where its first line starts behind the '{', and where the
    // block ends. If there is no such block, all three are the length of the text.
    INT DefaultsStart;
    INT DefaultsBody;
    INT DefaultsEnd;
    FMessages& Messages;

    // The object that decides in which letter case the name table stores the words of this text. It is needed
    // for the source text of a class, because this text declares new names. For other texts, such as the
    // value of a constant, it is null.
    FSpelling* Spelling;
    INT LastHeaderLine = 1; // last line of the class header; 1 until the header is read
};

// The words of a type: "array<class<Pawn>>" has three, "int" has one.
struct FTypeName
{
    const FToken* Names[3] = {};
};

// A syntax error that is common, and what to write instead. KvSyntaxHints.cpp describes the patterns.
struct FSyntaxHint
{
    const TCHAR* Pattern;
    const TCHAR* Message;
};
extern const std::span<const FSyntaxHint> DeclarationHints, StatementHints;

// ---- Reading tokens ----------------------------------------------------------------------------------------

// Reads the tokens from First up to, but not including, Last. Functions such as Expect report an error if another
// token comes next. So classes that derive from this one need no checks for common mistakes: KvSyntaxHints.cpp explains
// these afterwards.
class FReader
{
public:
    FReader(const FTokenizedText& InText, INT First, INT InLast, std::span<const FSyntaxHint> InHints)
        : Text(InText)
        , At(First)
        , Last(InLast)
        , Start(First)
        , Hints(InHints)
    {
    }

protected:
    // Look at the next tokens without moving past them
    const FToken& Peek(INT Ahead = 0) const { return Text.Tokens(Min(At + Ahead, Last)); }
    UBOOL IsAtEnd() const { return At >= Last; }
    UBOOL Is(FPunctuator Punctuator, INT Ahead = 0) const
    {
        return At + Ahead < Last && Peek(Ahead).Kind == TOKEN_Punctuator &&
               Peek(Ahead).Punctuator == Punctuator.Code;
    }
    UBOOL Is(FName Word, INT Ahead = 0) const { return IsWord(Ahead) && Peek(Ahead).Name == Word; }
    UBOOL IsWord(INT Ahead = 0) const { return At + Ahead < Last && Peek(Ahead).Kind == TOKEN_Word; }

    // Return the next token and move past it
    const FToken& Take() { return Text.Tokens(At < Last ? At++ : Last); }
    // Takes a word. If the next token is no word, the error message says that Meaning is missing, such as "a
    // name".
    const FToken& TakeWord(const TCHAR* Meaning);
    // Does the same as TakeWord, but also refuses the word "none". Use it to read the name of something that
    // is being declared.
    const FToken& TakeName(const TCHAR* Meaning = TEXT("a name"));
    UBOOL Accept(FPunctuator Punctuator) { return AdvanceIf(Is(Punctuator)); }
    UBOOL Accept(FName Word) { return AdvanceIf(Is(Word)); }
    void Expect(FPunctuator Punctuator);
    void Expect(FName Word);
    FTypeName TakeType();
    const FToken* TakeDim(); // reads an array size such as "[MaxMoths]"; null if there is none
    // Returns the source text from First to the last token that was read. If this text is long or spans
    // several lines, returns only "...".
    FString Quote(const FToken& First) const;
    // Reports a syntax error at the next token if KvSyntaxHints.cpp has a hint for it.
    void Explain() const;
    [[noreturn]] void
    FailMissing(const FString& What) const; // reports that What is missing, unless there is a hint
    // Returns the distance to the token that closes the block or the parentheses around the token at Ahead. If it is
    // missing, returns the distance to the end.
    INT FindClosing(FPunctuator Open, FPunctuator Close, INT Ahead = 0) const;
    INT SkipBlock();         // skips a block with its braces; returns the index of the closing brace
    void ExpectOpen();       // expects a '{'; if it is missing at a line's end, reports it and goes on
    void ExpectEnd();        // does the same for a ';'
    void ExpectNext();       // expects the ',' before the next item in parentheses, or their end
    void Recover(INT First); // skips the failed statement or declaration that started at First
    void AddFailedNames(INT First) const; // prevents more errors about names from the failed declaration

    // Compares the next tokens with a pattern as in KvSyntaxHints.cpp, but without '|'. Returns null if they don't
    // match, and otherwise the token at which an error is reported.
    const FToken* Match(const TCHAR* Pattern) const;

    const FTokenizedText& Text;
    INT At;
    INT Last;
    INT Start; // the first token of the declaration or statement that is being read

private:
    UBOOL Fits(std::u16string_view Pattern, INT Ahead, const FToken*& Named) const;
    UBOOL AdvanceIf(UBOOL IsThere)
    {
        At += IsThere;
        return IsThere;
    }
    void ExpectAtLineEnd(FPunctuator Punctuator);

    const std::span<const FSyntaxHint> Hints;
};
