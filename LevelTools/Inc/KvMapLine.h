#pragma once
// Parses the lines of a map text.

#include "KvMapText.h"

// A value in a line of a map text: "Key=Value" or "Key(Index)=Value"
struct FMapValue
{
    FString Key;
    INT Index = INDEX_NONE;
    FString Value;
    INT Column = 1;
};

// Returns whether a map text contains the value of this variable. A map text is a level that was exported as
// text. Of an actor's variables, it contains only those that users can edit, and one that the next build of
// the navigation network needs.
UBOOL IsStoredInText(const UProperty* Property);

// Returns an object's name in the form that FMapLine::Get reads: quoted if it has blanks, quotes or
// parentheses.
FString DescribeName(const FString& Name);

TArray<FLOAT> ReadNumbers(const TCHAR* Text); // returns all numbers in the text

// Returns the next line without its line end, and moves Text to the start of the line after it.
LEVELTOOLS_API FString TakeMapLine(const TCHAR*& Text);

class FMapLine
{
public:
    FMapLine(const FString& Text, INT InLine); // throws a const TCHAR* message if the line is invalid
    INT GetLine() const { return Line; }
    const TArray<FMapValue>& GetValues() const { return Values; }

    const FMapValue* Find(const TCHAR* Key) const;
    FString Get(const TCHAR* Key, const TCHAR* Default = TEXT("")) const; // the key's value without quotes
    TArray<FLOAT> GetNumbers(const TCHAR* Key) const; // reads numbers: "(1,2,3)"; none if the key is missing
    // Reads a value that must be one of the given words, and returns the index of this word in Words. If the
    // line doesn't contain the key, returns 0, because the first word is the default. Throws an error message
    // if the value is any other word.
    INT GetChoice(const TCHAR* Key, std::initializer_list<const TCHAR*> Words) const;

private:
    INT Line;
    TArray<FMapValue> Values;
};
