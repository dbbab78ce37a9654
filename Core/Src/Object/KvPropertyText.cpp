// Writes property values as text, and reads what programs have written. KvTypedValue.cpp reads what people type.

#include <algorithm>
#include "Core.h"

// ---- Tokens ------------------------------------------------------------------------------------------------

constexpr INT TokenSize = 1024;
// The size includes the terminating zero, and ReadToken also rejects a text that fills the buffer
// completely. The longest string it accepts here has 4094 characters.
constexpr INT StringTokenSize = 4096;

static UBOOL EndsLine(TCHAR c)
{
    return c == 0 || c == '\r' || c == '\n';
}

// Returns whether a value in a list or a struct ends here. At its beginning, this means that it is left out.
static UBOOL EndsValue(TCHAR c)
{
    return EndsLine(c) || c == ')' || c == ',';
}

// Accepts both cases, so 'f' and 'F' give 15. A character that isn't a hexadecimal digit counts as
// 0 and isn't reported.
static INT HexDigit(TCHAR c)
{
    if (appIsDigit(c))
        return c - '0';
    c = appToUpper(c);
    return c >= 'A' && c <= 'F' ? c - 'A' + 10 : 0;
}

// Reads one character of a quoted text. A backslash is written as "\\", and special characters as "\" with
// two hexadecimal digits. Returns false at the end of the text.
static UBOOL ReadQuoted(const TCHAR*& Buffer, TCHAR& Character)
{
    // The closing quote isn't consumed. ReadToken looks at this character afterwards to tell a
    // complete text from one that is cut off by the end of the line.
    if (*Buffer == '"' || EndsLine(*Buffer))
        return 0;
    Character = *Buffer++;
    if (Character != '\\')
        return 1;
    if (*Buffer == '\\')
    {
        Buffer++;
        return 1;
    }
    // Both digits must exist before they are read, or the position would move past the terminating
    // zero. If one is missing, Buffer stops at the zero, where ReadToken finds no closing quote
    // and reports an error.
    for (INT i = 0; i < 2; i++)
        if (!Buffer[i])
        {
            Buffer += i;
            return 0;
        }
    // For example, "\22" gives 16 * 2 + 2 = 34, the code of the quotation mark.
    Character = TCHAR(16 * HexDigit(Buffer[0]) + HexDigit(Buffer[1]));
    Buffer += 2;
    return 1;
}

// Returns whether a word can begin with the character. This includes all letters outside of ASCII.
static UBOOL StartsWord(TCHAR c)
{
    return appIsAlnum(c) || c == '_' || c >= 0x80;
}

// Reads a token into Result: a quoted text, a word, or else the single character at Buffer. Returns the
// position at which the caller continues, or null after an error. For a text or a word, this is the position
// behind it. A single character is usually a comma or bracket that ends the value. The caller must still find
// it, so the position stays at this character.
static const TCHAR* ReadToken(const TCHAR* Buffer, TCHAR* Result, INT MaxLen, UBOOL Dots)
{
    INT Length = 0;
    if (*Buffer == '"')
    {
        Buffer++;
        // ReadQuoted may store a backslash in Result even if it then fails. Length doesn't count
        // it, so the terminating zero would overwrite it.
        while (Length < MaxLen - 1 && ReadQuoted(Buffer, Result[Length]))
            Length++;
        if (Length == MaxLen - 1)
        {
            GLog->Log(NAME_Warning, TEXT("ReadToken: Quoted string too long"));
            return nullptr;
        }
        // Steps over the closing quote, so the returned position is behind it.
        if (*Buffer++ != '"')
        {
            GWarn->Log(NAME_Warning, TEXT("ReadToken: Bad quoted string"));
            return nullptr;
        }
    }
    else if (StartsWord(*Buffer))
    {
        // A hyphen can continue a word but not begin one. Dots are accepted on request, for the
        // path names of objects.
        auto IsInWord = [&](TCHAR c) { return StartsWord(c) || c == '-' || (Dots && c == '.'); };
        while (Length < MaxLen - 1 && IsInWord(*Buffer))
            Result[Length++] = *Buffer++;
        if (Length == MaxLen - 1)
        {
            GLog->Log(NAME_Warning, TEXT("ReadToken: Alphanumeric overflow"));
            return nullptr;
        }
    }
    else
        Result[Length++] = *Buffer;
    Result[Length] = 0;
    return Buffer;
}

// Returns whether a text is written without quotes. ReadToken would also read other letters than those of ASCII.
static UBOOL IsToken(const TCHAR* Text, UBOOL Dots)
{
    // An empty text fails here, and so does one that begins with an underscore. Both are then
    // written in quotes, which ReadToken reads as well.
    if (!appIsAlnum(*Text))
        return 0;
    while (appIsAlnum(*Text) || *Text == '_' || *Text == '-' || (Dots && *Text == '.'))
        Text++;
    return !*Text;
}

// Escapes the characters that aren't allowed in a quoted text.
static FString Escape(const TCHAR* Text)
{
    // Produces what ReadQuoted decodes: a quotation mark becomes "\22" and a line feed "\0A". The
    // result contains no bare quotation mark or line break, so neither can end the quoted text too
    // early.
    FString Result;
    for (; *Text; Text++)
        if (*Text == '\\')
            Result += TEXT("\\\\");
        else if (*Text == '"' || *Text < ' ')
            Result += FString::Printf(TEXT("\\%02X"), INT(*Text));
        else
            Result += FString::Chr(*Text);
    return Result;
}

// ---- Numbers, names and strings ----------------------------------------------------------------------------

UBOOL UProperty::ExportText(INT ArrayIndex, FString& ValueStr, BYTE* Data, BYTE* Delta, INT PortFlags) const
{
    ValueStr.Empty();
    const INT Position = Offset + ArrayIndex * ElementSize;
    // Delta is the start of the object or struct that holds the defaults, not the default value
    // itself. Without one, Default must stay null instead of becoming a small invalid address.
    BYTE* Default = Delta ? Delta + Position : nullptr;
    const UBOOL IsDefault = PortFlags & PORT_Exact ? IsSameValue(this, Data + Position, Default)
                                                   : Identical(Data + Position, Default);
    // If Data and Delta are the same address, the caller wants the value in any case, although it
    // equals its default. ExportElements uses this to write all members of a struct. Otherwise, a
    // return value of 0 tells the caller to leave the property out.
    if (Data != Delta && IsDefault)
        return 0;
    ExportTextItem(ValueStr, Data + Position, Default, PortFlags);
    return 1;
}

void UByteProperty::ExportTextItem(FString& ValueStr, BYTE* PropertyValue, BYTE* DefaultValue,
                                   INT PortFlags) const
{
    const BYTE Value = *PropertyValue;
    // A value without a name in the enumeration is written as a number, which ImportText accepts,
    // too.
    if (Enum && Enum->Names.IsValidIndex(Value))
        ValueStr += *Enum->Names(Value);
    else
        ValueStr += FString::Printf(TEXT("%i"), Value);
}

const TCHAR* UByteProperty::ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const
{
    // Names are tried first, ignoring case. If none matches, or the token can't be read, the text
    // can still be a number. Buffer hasn't moved, because the position behind the token is kept in
    // End.
    if (Enum)
    {
        TCHAR Token[TokenSize];
        const TCHAR* End = ReadToken(Buffer, Token, TokenSize, 0);
        for (INT i = 0; End && i < Enum->Names.Num(); i++)
            if (appStricmp(*Enum->Names(i), Token) == 0)
            {
                *Data = BYTE(i);
                return End;
            }
    }
    // Unlike an integer property, a byte property fails if the value is left out.
    if (!appIsDigit(*Buffer))
        return nullptr;
    *Data = BYTE(appAtoi(Buffer));
    while (appIsDigit(*Buffer))
        Buffer++;
    return Buffer;
}

void UIntProperty::ExportTextItem(FString& ValueStr, BYTE* PropertyValue, BYTE* DefaultValue,
                                  INT PortFlags) const
{
    ValueStr += FString::Printf(TEXT("%i"), *reinterpret_cast<INT*>(PropertyValue));
}

const TCHAR* UIntProperty::ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const
{
    // If there is no number, the old value stays and the position doesn't move, but this isn't an
    // error. So an INT member that is left out, as in "A=,B=1", is accepted.
    auto IsInNumber = [](TCHAR c) { return c == '-' || appIsDigit(c); };
    if (IsInNumber(*Buffer))
        *reinterpret_cast<INT*>(Data) = appAtoi(Buffer);
    while (IsInNumber(*Buffer))
        Buffer++;
    return Buffer;
}

void UBoolProperty::ExportTextItem(FString& ValueStr, BYTE* PropertyValue, BYTE* DefaultValue,
                                   INT PortFlags) const
{
    // The bit can be anywhere in the word, so the masked value is reduced to 0 or 1.
    const UBOOL On = (*reinterpret_cast<DWORD*>(PropertyValue) & BitMask) != 0;
    if (PortFlags & PORT_Localized)
        ValueStr += On ? GTrue : GFalse;
    else
        ValueStr += On ? TEXT("True") : TEXT("False");
}

const TCHAR* UBoolProperty::ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const
{
    DWORD& Word = *reinterpret_cast<DWORD*>(Data);
    TCHAR Token[TokenSize];
    Buffer = ReadToken(Buffer, Token, TokenSize, 0);
    if (!Buffer)
        return nullptr;
    // Compares without regard to case. The localised words are accepted beside the English ones,
    // so text written with or without PORT_Localized can be read.
    auto IsAnyOf = [&](std::initializer_list<const TCHAR*> Words)
    { return std::ranges::any_of(Words, [&](const TCHAR* Word) { return appStricmp(Token, Word) == 0; }); };
    // Changes just the bit of this property, because the other bits of the word can belong to
    // other properties.
    if (IsAnyOf({TEXT("1"), TEXT("True"), GTrue}))
        Word |= BitMask;
    else if (IsAnyOf({TEXT("0"), TEXT("False"), GFalse}))
        Word &= ~BitMask;
    else
        return nullptr;
    return Buffer;
}

void UFloatProperty::ExportTextItem(FString& ValueStr, BYTE* PropertyValue, BYTE* DefaultValue,
                                    INT PortFlags) const
{
    const FLOAT Value = *reinterpret_cast<FLOAT*>(PropertyValue);
    // Seven digits are easy to read but can't tell all floats apart. The float after 1 is written
    // as "1", which reads back as a different value. With PORT_Exact, it is therefore written
    // again as "1.00000012". Nine digits are enough for any finite float.
    FString Text = FString::Printf(TEXT("%.7g"), Value);
    if ((PortFlags & PORT_Exact) && appAtof(*Text) != Value)
        Text = FString::Printf(TEXT("%.9g"), Value);
    ValueStr += Text;
}

const TCHAR* UFloatProperty::ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const
{
    *reinterpret_cast<FLOAT*>(Data) = appAtof(Buffer);
    // Skips to the next comma, closing bracket or end of line, so whatever follows the number
    // within the value is ignored.
    while (!EndsValue(*Buffer))
        Buffer++;
    return Buffer;
}

void UNameProperty::ExportTextItem(FString& ValueStr, BYTE* PropertyValue, BYTE* DefaultValue,
                                   INT PortFlags) const
{
    const FString Text = **reinterpret_cast<FName*>(PropertyValue);
    // With PORT_Exact, a name is quoted unless it is a plain token, and its special characters are
    // escaped. Otherwise, a space or comma is what calls for quotes.
    const UBOOL NeedsQuotes =
        PortFlags & PORT_Exact ? !IsToken(*Text, 0) : appStrchr(*Text, ' ') || appStrchr(*Text, ',');
    const TCHAR* Quote = NeedsQuotes ? TEXT("\"") : TEXT("");
    ((ValueStr += Quote) += PortFlags & PORT_Exact ? Escape(*Text) : Text) += Quote;
}

const TCHAR* UNameProperty::ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const
{
    TCHAR Token[TokenSize];
    *Token = 0;
    // A value that is left out gives an empty token. Without this test, ReadToken would return the
    // comma or bracket behind the value as if it were the name.
    if (!EndsValue(*Buffer))
        Buffer = ReadToken(Buffer, Token, TokenSize, 0);
    // After an error, the property keeps its old value.
    if (Buffer)
        *reinterpret_cast<FName*>(Data) = FName(Token);
    return Buffer;
}

void UStrProperty::ExportTextItem(FString& ValueStr, BYTE* PropertyValue, BYTE* DefaultValue,
                                  INT PortFlags) const
{
    // Quotes are needed where something else can follow the string, as in a list or struct. A
    // string on its own is written without them.
    const TCHAR* Quote = PortFlags & PORT_Delimited ? TEXT("\"") : TEXT("");
    const FString& Value = *reinterpret_cast<FString*>(PropertyValue);
    ((ValueStr += Quote) += PortFlags & PORT_Exact ? Escape(*Value) : Value) += Quote;
}

const TCHAR* UStrProperty::ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const
{
    FString& Value = *reinterpret_cast<FString*>(Data);
    // Without delimiters, the whole remaining text is the value, including commas and brackets.
    // The returned position is still the beginning of the text.
    if (!(PortFlags & PORT_Delimited))
    {
        Value = Buffer;
        return Buffer;
    }
    TCHAR Token[StringTokenSize];
    *Token = 0;
    // As for names, nothing between two separators means an empty string, not the separator
    // itself.
    if (!EndsValue(*Buffer))
        Buffer = ReadToken(Buffer, Token, StringTokenSize, 0);
    if (Buffer)
        Value = Token;
    return Buffer;
}

// ---- Object references -------------------------------------------------------------------------------------

void UObjectProperty::ExportTextItem(FString& ValueStr, BYTE* PropertyValue, BYTE* DefaultValue,
                                     INT PortFlags) const
{
    const UObject* Object = *reinterpret_cast<UObject**>(PropertyValue);
    if (!Object)
    {
        ValueStr += TEXT("None");
        return;
    }
    const FString Path = Object->GetPathName();
    // The class name and single quotes are written in both cases. With PORT_Exact, a path such as
    // "Pack.My Item" gets double quotes inside them, because ReadToken would end an unquoted path
    // at the space.
    const UBOOL NeedsQuotes = (PortFlags & PORT_Exact) && !IsToken(*Path, 1);
    ValueStr += FString::Printf(NeedsQuotes ? TEXT("%s'\"%s\"'") : TEXT("%s'%s'"),
                                Object->GetClass()->GetName(), *Path);
}

// Searches by name in all packages. While GScriptEntryTag is set, an object inside the transient
// package is treated as if it didn't exist, so ImportReference fails for it.
UObject* appFindReferenced(UClass* Class, const TCHAR* Name)
{
    UObject* Object = UObject::StaticFindObject(Class, ANY_OUTER, Name);
    const UBOOL IsOfProgram = Object && Object->IsIn(UObject::GetTransientPackage());
    return GScriptEntryTag && IsOfProgram ? nullptr : Object;
}

// Reads None, Class'Path', or the name of an object of the given class. Fails if there is no such object.
static const TCHAR* ImportReference(const TCHAR* Buffer, UClass* Class, UObject*& Object)
{
    TCHAR Token[TokenSize];
    Buffer = ReadToken(Buffer, Token, TokenSize, 1);
    if (!Buffer)
        return nullptr;
    if (appStricmp(Token, TEXT("None")) == 0)
    {
        Object = nullptr;
        return Buffer;
    }
    // Skips spaces to see whether the token was a class name. If no single quote follows, it was
    // the object's name, and the class given by the caller applies.
    while (*Buffer == ' ')
        Buffer++;
    if (*Buffer == '\'')
    {
        // The class must be looked up before the next ReadToken, which overwrites Token with the
        // path. A missing class or closing quote makes the import fail without changing Object.
        Class = FindObject<UClass>(ANY_OUTER, Token);
        Buffer = ReadToken(Buffer + 1, Token, TokenSize, 1);
        if (!Class || !Buffer || *Buffer++ != '\'')
            return nullptr;
    }
    // Object is assigned even if the search fails, so a reference to an unknown object leaves null
    // behind.
    Object = appFindReferenced(Class, Token);
    return Object ? Buffer : nullptr;
}

const TCHAR* UObjectProperty::ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const
{
    UObject*& Object = *reinterpret_cast<UObject**>(Data);
    Buffer = ImportReference(Buffer, PropertyClass, Object);
    // ImportReference takes the class from the text, so the object may not fit this property. Such
    // a reference is cleared and the import fails. None passes the test.
    if (!Buffer || MayReferTo(Object))
        return Buffer;
    Object = nullptr;
    return nullptr;
}

// Differs from UObjectProperty in one case: a class that exists but isn't allowed becomes None,
// and the import goes on. The other members of a surrounding struct are therefore still read. A
// class that can't be found is an error here as well.
const TCHAR* UClassProperty::ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const
{
    UObject*& Object = *reinterpret_cast<UObject**>(Data);
    Buffer = ImportReference(Buffer, PropertyClass, Object);
    if (Buffer && !MayReferTo(Object))
        Object = nullptr;
    return Buffer;
}

// ---- Arrays ------------------------------------------------------------------------------------------------

// Appends the text of an array element. The text of a struct is empty if the struct equals the default.
// Writes "()" in this case, because the text of the array would otherwise be invalid.
static void AppendPart(FString& ValueStr, const UProperty* Property, const FString& Text)
{
    if (Text.Len() == 0 && Property->IsA(UStructProperty::StaticClass()))
        ValueStr += TEXT("()");
    else
        ValueStr += Text;
}

// Writes the elements of an array. Leaves out struct members that are zero, because importing an array first
// sets its elements to zero. If Everything is set, writes these members, too.
static void ExportElements(FString& ValueStr, const UProperty* Inner, void* Data, INT Count, UBOOL Everything,
                           INT PortFlags)
{
    ValueStr += TEXT("(");
    for (INT i = 0; i < Count; i++)
    {
        BYTE* Element = static_cast<BYTE*>(Data) + i * Inner->ElementSize;
        FString Text;
        // Passing the element as its own default makes UProperty::ExportText write each member.
        // PORT_Delimited puts strings in quotes, since a comma inside one would otherwise look
        // like the end of the element.
        Inner->ExportTextItem(Text, Element, Everything ? Element : nullptr, PortFlags | PORT_Delimited);
        if (i)
            ValueStr += TEXT(",");
        AppendPart(ValueStr, Inner, Text);
    }
    ValueStr += TEXT(")");
}

void UFixedArrayProperty::ExportTextItem(FString& ValueStr, BYTE* PropertyValue, BYTE* DefaultValue,
                                         INT PortFlags) const
{
    // Equal addresses mean that everything is to be written. UProperty::ExportText passes them on
    // when its Data and Delta are the same.
    ExportElements(ValueStr, Inner, PropertyValue, Count, PropertyValue == DefaultValue, PortFlags);
}

const TCHAR* UFixedArrayProperty::ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const
{
    if (*Buffer++ != '(')
        return nullptr;
    // The old elements must be destroyed before the memory is cleared, because clearing it would
    // also erase their pointers to anything they own. After a later error, the old values are
    // gone.
    for (INT i = 0; i < Count; i++)
        Inner->DestroyValue(Data + i * Inner->ElementSize);
    // This is the ElementSize of the array property itself, not the one of Inner.
    appMemzero(Data, ElementSize);
    for (INT i = 0; i < Count; i++)
    {
        // The number of elements must be exact. With a Count of 3, "(1,2)" fails here and
        // "(1,2,3,4)" fails at the closing bracket. Integers can be left out: "(,2,)" gives 0, 2
        // and 0.
        if (i && *Buffer++ != ',')
            return nullptr;
        Buffer = Inner->ImportText(Buffer, Data + i * Inner->ElementSize, PortFlags | PORT_Delimited);
        if (!Buffer)
            return nullptr;
    }
    return *Buffer == ')' ? Buffer + 1 : nullptr;
}

void UArrayProperty::ExportTextItem(FString& ValueStr, BYTE* PropertyValue, BYTE* DefaultValue,
                                    INT PortFlags) const
{
    FArray& Array = *reinterpret_cast<FArray*>(PropertyValue);
    ExportElements(ValueStr, Inner, Array.GetData(), Array.Num(), PropertyValue == DefaultValue, PortFlags);
}

const TCHAR* UArrayProperty::ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const
{
    if (*Buffer++ != '(')
        return nullptr;
    FArray& Array = *reinterpret_cast<FArray*>(Data);
    // The text replaces the array instead of adding to it, so "()" gives an empty array. If an
    // element can't be read, the elements before it remain.
    Empty(Array);
    while (*Buffer != ')')
    {
        // Adding an element can move the array in memory, so the address is calculated anew for
        // each element.
        const INT Index = Array.AddZeroed(1, Inner->ElementSize);
        BYTE* Element = static_cast<BYTE*>(Array.GetData()) + Index * Inner->ElementSize;
        Buffer = Inner->ImportText(Buffer, Element, PortFlags | PORT_Delimited);
        if (!Buffer)
            return nullptr;
        // A comma directly before the closing bracket is accepted: "(1,2,)" gives two elements.
        if (*Buffer == ',')
            Buffer++;
        else if (*Buffer != ')')
            return nullptr;
    }
    return Buffer + 1;
}

// Writes nothing, because the text format for property values doesn't support map containers (TMap).
void UMapProperty::ExportTextItem(FString& ValueStr, BYTE* PropertyValue, BYTE* DefaultValue,
                                  INT PortFlags) const
{
}

const TCHAR* UMapProperty::ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const
{
    // Consumes nothing and leaves the map as it is. This matches the empty value that
    // ExportTextItem writes. In a struct, "Name=" is accepted, while any text behind it that
    // doesn't end the value is an error.
    return Buffer;
}

// ---- Structs -----------------------------------------------------------------------------------------------

void UStructProperty::ExportTextItem(FString& ValueStr, BYTE* PropertyValue, BYTE* DefaultValue,
                                     INT PortFlags) const
{
    // The opening bracket is written together with the first member that differs from its default.
    // If there is none, the text stays empty, and AppendPart turns it into "()" for a nested
    // struct. With defaults of zero, the INT members X=1, Y=0 and Z=2 give "(X=1,Z=2)".
    UBOOL IsFirst = 1;
    for (TFieldCursor<UProperty> It(Struct); It; ++It)
    {
        if (!It->Port())
            continue;
        for (INT i = 0; i < It->ArrayDim; i++)
        {
            FString Text;
            // ExportText adds the member's offset itself, so it gets the beginning of the struct.
            // Of the caller's flags, just PORT_Exact is passed on. Booleans in a struct are
            // therefore written as True or False even with PORT_Localized.
            if (!It->ExportText(i, Text, PropertyValue, DefaultValue,
                                PORT_Delimited | (PortFlags & PORT_Exact)))
                continue;
            ValueStr += IsFirst ? TEXT("(") : TEXT(",");
            ValueStr += It->GetName();
            if (It->ArrayDim != 1)
                ValueStr += FString::Printf(TEXT("[%i]"), i);
            ValueStr += TEXT("=");
            AppendPart(ValueStr, *It, Text);
            IsFirst = 0;
        }
    }
    if (!IsFirst)
        ValueStr += TEXT(")");
}

// Returns null so that a caller can report an error and fail in a single statement.
static const TCHAR* FailImport(FOutputDevice* Device, const TCHAR* Message)
{
    Device->Logf(NAME_Warning, TEXT("ImportText: %s"), Message);
    return nullptr;
}

// Reads the beginning of a property's line: "Key=" or "Key[Index]=".
static const TCHAR* ReadKey(const TCHAR* Buffer, TCHAR (&Key)[NAME_SIZE], INT& Index)
{
    INT Length = 0;
    // A key that is too long for the buffer is cut off. The character that follows is then neither
    // "=" nor "[", so the key is rejected below instead of being mistaken for a shorter name.
    while (*Buffer && *Buffer != '=' && *Buffer != '[' && Length < NAME_SIZE - 1)
        Key[Length++] = *Buffer++;
    Key[Length] = 0;

    Index = 0;
    if (*Buffer == '[')
    {
        // An index without digits counts as 0. A minus sign isn't skipped as a digit, so "[-1]"
        // fails at the test for the closing bracket.
        Index = appAtoi(++Buffer);
        while (appIsDigit(*Buffer))
            Buffer++;
        if (*Buffer++ != ']')
            return FailImport(GLog, TEXT("Illegal array element"));
    }
    if (*Buffer != '=')
        return FailImport(GLog, TEXT("Illegal or missing key name"));
    return Buffer + 1;
}

// Skips the text of a value for which there is no property.
static const TCHAR* SkipValue(const TCHAR* Buffer)
{
    INT Depth = 0;
    // Commas and closing brackets end the value just outside of nested brackets. In
    // "(X=1,Y=2),Z=3", the first comma is at depth 1 and is skipped, and the position stops at the
    // comma before Z.
    for (; !EndsLine(*Buffer) && (Depth || !EndsValue(*Buffer)); Buffer++)
    {
        if (*Buffer == '(')
            Depth++;
        else if (*Buffer == ')')
            Depth--;
        else if (*Buffer == '"')
        {
            // Brackets and commas inside quotes don't count. Escape writes a quotation mark as
            // "\22", so the next one in the text is the closing one.
            do
                Buffer++;
            while (*Buffer != '"' && !EndsLine(*Buffer));
            if (*Buffer != '"')
                return FailImport(GWarn, TEXT("Bad quoted string"));
        }
    }
    return Depth ? FailImport(GLog, TEXT("Incomplete parenthesised struct")) : Buffer;
}

// Changes the members named in the text and leaves the others as they are. The caller must set the
// defaults beforehand, as the array properties do by clearing their elements. After an error,
// members that were already read keep their new values.
const TCHAR* UStructProperty::ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const
{
    if (*Buffer++ != '(')
        return FailImport(GLog, TEXT("Struct missing '('"));
    while (*Buffer != ')')
    {
        TCHAR Key[NAME_SIZE];
        INT Index;
        Buffer = ReadKey(Buffer, Key, Index);
        if (!Buffer)
            return nullptr;

        // Just looks the name up, so that an unknown key doesn't add an entry to the name table.
        const FName Name(Key, NAMEFIND_Find);
        const TCHAR* End = nullptr;
        // Doesn't stop at the first match. Buffer stays at the beginning of the value until the
        // loop has ended, so each matching member would read the same text.
        for (TFieldCursor<UProperty> It(Struct); It; ++It)
        {
            // An index out of range is treated like an unknown name: the value is skipped with a
            // warning.
            if (It->GetFName() != Name || Index < 0 || Index >= It->ArrayDim || !It->Port())
                continue;
            End = It->ImportText(Buffer, Data + It->Offset + Index * It->ElementSize,
                                 PortFlags | PORT_Delimited);
            if (!End)
                return nullptr;
        }
        if (!End)
        {
            // An unknown member isn't an error, so text that mentions a member the struct doesn't
            // have can still be read. The import fails if the end of its value can't be found.
            GWarn->Logf(NAME_Warning, TEXT("ImportText: Unknown element %s of struct %s"), Key, GetName());
            End = SkipValue(Buffer);
            if (!End)
                return nullptr;
        }

        Buffer = End;
        // As in arrays, a comma may stand directly before the closing bracket. Anything else
        // behind a value, including the end of the text, is an error.
        if (*Buffer == ',')
            Buffer++;
        else if (*Buffer != ')')
            return FailImport(GLog, TEXT("Bad termination"));
    }
    return Buffer + 1;
}
