#pragma once
// The lines of a map text.

#include "KvMapText.h"

// Key=Value, or Key(Index)=Value
struct FMapValue
{
    FString Key;
    INT Index = INDEX_NONE;
    FString Value;
    INT Column = 1;
};

// Whether texts tell a variable of an actor: users set it, or the next build of ways needs it.
UBOOL IsStoredInText(const UProperty* Property);

// The name of an object as FMapLine::Get reads it: in quotes if it has blanks, quotes or brackets
FString DescribeName(const FString& Name);

TArray<FLOAT> ReadNumbers(const TCHAR* Text); // all that stand in it

// Returns the next line without its line end, and moves Text behind it.
LEVELTOOLS_API FString TakeMapLine(const TCHAR*& Text);

class FMapLine
{
public:
    FMapLine(const FString& Text, INT InLine); // throws a message
    INT GetLine() const { return Line; }
    const TArray<FMapValue>& GetValues() const { return Values; }

    const FMapValue* Find(const TCHAR* Key) const;
    FString Get(const TCHAR* Key, const TCHAR* Default = TEXT("")) const; // without quotes
    TArray<FLOAT> GetNumbers(const TCHAR* Key) const;                     // "(1,2,3)"; none without the key
    // Returns the index of the key's value among Words, or 0 without the key. Throws a message for any other value.
    INT GetChoice(const TCHAR* Key, std::initializer_list<const TCHAR*> Words) const;

private:
    INT Line;
    TArray<FMapValue> Values;
};
