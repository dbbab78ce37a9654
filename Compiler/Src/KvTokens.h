#pragma once
// A text's words, numbers and signs, and the reader that takes them one by one.

#include "KvCompiler.h"

// ---- Tokens ------------------------------------------------------------------------------------------------

// A sign of up to three characters, as one number
struct FSign
{
    DWORD Code;

    template<size_t Size>
    consteval FSign(const char (&Text)[Size]) : Code(0)
    {
        static_assert(Size <= 4);
        for (size_t i = 0; i + 1 < Size; i++)
            Code |= DWORD(BYTE(Text[i])) << 8 * i;
    }
    explicit constexpr FSign(DWORD InCode) : Code(InCode) {}
    constexpr bool operator==(const FSign&) const = default;
};

enum ETokenKind : BYTE
{
    TOKEN_End, // of the text
    TOKEN_Word,
    TOKEN_Sign,
    TOKEN_Int,
    TOKEN_Float,
    TOKEN_String,
    TOKEN_Name, // in single quotes; may be a path
};

struct FToken
{
    ETokenKind Kind;
    UBOOL IsHex; // an integer that may use all 32 bits
    INT Line;
    INT Column;
    INT Start; // in the text
    INT Length;
    FName Name; // of a word
    union
    {
        DWORD Sign;
        DWORD Int;
        FLOAT Float;
    };
};

// A line of the default block: "Moths(0)=(Size=2.5)"
struct FDefaultLine
{
    INT Line;
    INT Column;
    FName Name;
    INT Index; // INDEX_NONE without one
    FString Value;
};

// Words of the language that the name table doesn't have from the start
struct FMoreWords
{
    static FName Edit, Void, Dot, Cross;
    static void Find(); // for each run: a collection may have freed them since the last
};

// ---- Messages ----------------------------------------------------------------------------------------------

// Thrown when a message has told what is wrong: the reader goes on behind the statement or declaration.
struct FMistake
{
};

// Collects the messages of all texts. Names that a failed declaration leaves unknown are no mistakes of their own.
class FMessages
{
public:
    void Add(const FCompilerMessage& Message);
    void AddLost(FName Name) { Lost.Set(Name, 1); }
    UBOOL IsLost(FName Name) const { return Lost.Find(Name) != nullptr; }

    UBOOL HasErrors() const { return ErrorCount != 0; }
    TArray<FCompilerMessage> TakeSorted();

private:
    TArray<FCompilerMessage> All;
    TMap<FName, BYTE> Lost;
    INT ErrorCount = 0;
};

// What to write instead of a word that only other languages have, as the end of a message: ": write 'none'". Empty for all
// other words.
FString GetAdvice(FName Word);

// ---- Names -------------------------------------------------------------------------------------------------

// Names ignore letter case, and are stored as they were first written. Those that only the user's settings brought into
// memory get the spelling of the texts, else equal texts would make different packages.
class FSpelling
{
public:
    FSpelling(); // keeps what loaded packages and native classes declare
    FName GetName(const TCHAR* Word);

private:
    TMap<FName, BYTE> Settled;
};

// ---- Texts -------------------------------------------------------------------------------------------------

// A text with the line ends that packages store, cut into tokens
class FTokenizedText
{
public:
    FTokenizedText(const FClassSource& Source, FMessages& InMessages, FSpelling* InSpelling = nullptr);

    FString Describe(const FToken& Token) const; // as it stands in the text
    FString Decode(const FToken& String) const;  // what a text in quotes means

    // Mistakes. Their places are tokens or the lines of defaults.
    void Note(INT Line, INT Column, const FString& Message, UBOOL IsWarning = 0) const;
    template<class TPlace, class... T>
    void Note(const TPlace& Place, const TCHAR* Format, const T&... Args) const
    {
        Note(Place.Line, Place.Column, FString::Printf(Format, Args...));
    }
    template<class TPlace, class... T>
    [[noreturn]] void Fail(const TPlace& Place, const TCHAR* Format, const T&... Args) const
    {
        Note(Place, Format, Args...);
        throw FMistake();
    }
    template<class TPlace>
    void Warn(const TPlace& Place, const FString& Message) const
    {
        Note(Place.Line, Place.Column, Message, 1);
    }
    // Silent where the unknown name belongs to a declaration that failed
    template<class... T>
    [[noreturn]] void FailUnknown(const FToken& Place, const TCHAR* Format, const T&... Args) const
    {
        if (Messages.IsLost(Place.Name))
            throw FMistake();
        Fail(Place, TEXT("%s%s"), *FString::Printf(Format, Args...), *GetAdvice(Place.Name));
    }

    FString File;
    FString Text;
    TArray<FToken> Tokens; // the last one is TOKEN_End
    TArray<FDefaultLine> Defaults;
    INT DefaultsStart; // in the text: the editor keeps what stands before them
    FMessages& Messages;

    FSpelling* Spelling; // null for texts that declare nothing
    INT StartEnd = 1;    // the last line of the class's first declaration, once that is read
};

// "array<class<Pawn>>" has three names, "int" has one.
struct FTypeName
{
    const FToken* Names[3] = {};
};

// ---- Reading -----------------------------------------------------------------------------------------------

// Reads the tokens from First up to Last.
class FReader
{
public:
    FReader(const FTokenizedText& InText, INT First, INT InLast) : Text(InText), At(First), Last(InLast) {}

protected:
    // What stands there
    const FToken& Now(INT Ahead = 0) const { return Text.Tokens(Min(At + Ahead, Last)); }
    UBOOL IsAtEnd() const { return At >= Last; }
    UBOOL Is(FSign Sign, INT Ahead = 0) const
    {
        return At + Ahead < Last && Now(Ahead).Kind == TOKEN_Sign && Now(Ahead).Sign == Sign.Code;
    }
    UBOOL Is(FName Word, INT Ahead = 0) const { return IsWord(Ahead) && Now(Ahead).Name == Word; }
    UBOOL IsWord(INT Ahead = 0) const { return At + Ahead < Last && Now(Ahead).Kind == TOKEN_Word; }

    // Going on
    const FToken& Take() { return Text.Tokens(At < Last ? At++ : Last); }
    const FToken& TakeWord(const TCHAR* Meaning); // "a name"
    UBOOL Accept(FSign Sign) { return Go(Is(Sign)); }
    UBOOL Accept(FName Word) { return Go(Is(Word)); }
    void Expect(FSign Sign);
    void Expect(FName Word);
    FTypeName TakeType();
    const FToken* TakeDim();                  // "[MaxMoths]", or null
    FString Quote(const FToken& First) const; // the text from there up to the next token; "..." if it is long
    INT SkipBlock();                          // braces included; returns the place of the closing one
    void ExpectEnd();                         // a ';'. One that is missing at a line's end costs nothing more
    void Recover(INT First);         // goes behind the declaration or statement that began there and failed
    void LoseNames(INT First) const; // that it would have declared

    const FTokenizedText& Text;
    INT At;
    INT Last;

private:
    UBOOL Go(UBOOL IsThere)
    {
        At += IsThere;
        return IsThere;
    }
    [[noreturn]] void FailMissing(const FString& What) const;
};
