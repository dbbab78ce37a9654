// Parses the lines of a map text.

#include "KvMapLine.h"
#include "Object/KvTypedValue.h"

static UBOOL IsBlank(TCHAR Character)
{
    return Character == ' ' || Character == '\t' || Character == '\r';
}

static const TCHAR* FindEnd(const TCHAR* Text)
{
    return appFindValueEnd(Text, TEXT(" \t\r"));
}

FString TakeMapLine(const TCHAR*& Text)
{
    const TCHAR* Start = Text;
    while (*Text && *Text != '\n')
        Text++;
    const INT Length = INT(Text - Start);
    // Steps over the line feed, but stays on the terminating zero at the end of the text, which
    // ends the caller's loop. A carriage return stays in the line and counts as a blank.
    Text += *Text == '\n';
    return FString(Length, Start);
}

FMapLine::FMapLine(const FString& Text, INT InLine) : Line(InLine)
{
    for (const TCHAR* Cursor = *Text;;)
    {
        while (IsBlank(*Cursor))
            Cursor++;
        // Two slashes start a comment only where a key could start, so Name=a//b keeps them in its
        // value.
        if (!*Cursor || (Cursor[0] == '/' && Cursor[1] == '/'))
            return;
        const TCHAR *Sign = appStrchr(Cursor, '='), *End = FindEnd(Cursor);
        // A sign at or after End belongs to a later entry: in "Box Name=A", Box ends at 3 and the
        // sign is at 8, so Box has no value.
        if (!Sign || Sign >= End)
            appThrowf(TEXT("%s has no value"), *FString(INT(End - Cursor), Cursor).Left(100));
        FMapValue Value;
        Value.Column = INT(Cursor - *Text) + 1;
        Value.Key = FString(INT(Sign - Cursor), Cursor);
        FString Index;
        // Skins(2) is split into Skins and "2)", and appAtoi stops at the parenthesis and gives 2.
        if (Value.Key.Split(TEXT("("), &Value.Key, &Index))
            Value.Index = appAtoi(*Index);
        Cursor = FindEnd(Sign + 1);
        // The difference counts the sign itself, hence the -1: for Name=Crate1 it is 11 - 4 - 1 =
        // 6 characters.
        Value.Value = FString(INT(Cursor - Sign) - 1, Sign + 1);
        Values.AddItem(Value);
    }
}

// If a key occurs twice, the first one counts here, while SetVariables applies both in turn and so
// keeps the last.
const FMapValue* FMapLine::Find(const TCHAR* Key) const
{
    for (const FMapValue& Value : Values)
        if (Value.Key == Key)
            return &Value;
    return nullptr;
}

FString DescribeName(const FString& Name)
{
    std::u16string Quoted;
    UBOOL IsPlain = 1;
    for (const TCHAR* c = *Name; *c; c++)
    {
        IsPlain = IsPlain && !IsBlank(*c) && !appStrchr(TEXT("()\""), *c);
        // The backslashes are used only if the name ends up in quotes; a plain name is returned
        // unchanged.
        if (*c == '"' || *c == '\\')
            Quoted += '\\';
        Quoted += *c;
    }
    return IsPlain ? Name : FString((u'"' + Quoted + u'"').c_str());
}

FString FMapLine::Get(const TCHAR* Key, const TCHAR* Default) const
{
    const FMapValue* Value = Find(Key);
    if (!Value)
        return Default;
    const TCHAR* Text = *Value->Value;
    return *Text == '"' ? ParseToken(Text, 1) : Value->Value;
}

TArray<FLOAT> ReadNumbers(const TCHAR* Text)
{
    const auto IsStart = [](TCHAR Character)
    { return appIsDigit(Character) || Character == '-' || Character == '.'; };
    TArray<FLOAT> Numbers;
    while (*Text)
    {
        if (!IsStart(*Text))
        {
            Text++;
            continue;
        }
        // Parsing starts at a sign, digit or dot and skips everything else, so (1,-2.5,3) gives
        // three numbers.
        Numbers.AddItem(appAtof(Text));
        // appStrchr also finds the terminating zero, so without the test of *Text the loop would
        // run past the end. Numbers need a separator: 10-20 gives only 10.
        while (IsStart(*Text) || (appStrchr(TEXT("eE+"), *Text) && *Text)) // "1e+5" is one number
            Text++;
    }
    return Numbers;
}

TArray<FLOAT> FMapLine::GetNumbers(const TCHAR* Key) const
{
    const FMapValue* Value = Find(Key);
    return Value ? ReadNumbers(*Value->Value) : TArray<FLOAT>();
}

INT FMapLine::GetChoice(const TCHAR* Key, std::initializer_list<const TCHAR*> Words) const
{
    const FMapValue* Value = Find(Key);
    // A missing key selects the first word, so callers must list their default first.
    if (!Value)
        return 0;
    FString List;
    for (const TCHAR* const& Word : Words)
    {
        if (Value->Value == Word)
            return INT(&Word - Words.begin());
        List += FString(List.Len() ? TEXT(", ") : TEXT("")) + Word;
    }
    appThrowf(TEXT("%s can't be '%s', only one of: %s"), Key, *Value->Value.Left(100), *List);
}
