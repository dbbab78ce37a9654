#include "KvTypedText.h"
#include <algorithm>
#include "KvProperty.h"
#include "KvTrim.h"

// ---- Numbers -----------------------------------------------------------------------------------------------

FLOAT ReadTypedNumber(const FString& Typed)
{
    return appAtof(*appGetNumberText(Typed));
}

// Returns whether a text is a number. Only the beginning of others would count: 1/2 and 1,000,000 would be 1.
static UBOOL IsNumber(const FString& Text)
{
    const TCHAR* End = *Text + Text.Len();
    return std::any_of(*Text, End, appIsDigit) &&
           std::all_of(*Text, End, [](TCHAR c) { return appIsDigit(c) || appStrchr(TEXT("+-.eE"), c); });
}

// ---- Quoted texts ------------------------------------------------------------------------------------------

// Writes a character into a quoted text, as an escape sequence if necessary.
static void AppendEscaped(FString& Text, TCHAR Character)
{
    if (Character == '\\' || Character == '"' || Character < ' ')
        Text += FString::Printf(TEXT("\\%02X"), INT(Character));
    else
        Text += FString::Chr(Character);
}

static FString Quote(const FString& Text)
{
    FString Result = TEXT("\"");
    for (const TCHAR* Cursor = *Text; *Cursor; Cursor++)
        AppendEscaped(Result, *Cursor);
    return Result + TEXT("\"");
}

// Converts the typed text of a list or a struct. In quotes, a backslash is an ordinary character, and two quotes
// stand for one.
static FString ReadTypedList(const FString& Typed)
{
    FString Result;
    UBOOL IsQuoted = 0;
    for (const TCHAR* Cursor = *Typed; *Cursor; Cursor++)
        if (IsQuoted && Cursor[0] == '"' && Cursor[1] == '"')
            AppendEscaped(Result, *Cursor++);
        else if (*Cursor == '"')
        {
            IsQuoted = !IsQuoted;
            Result += TEXT("\"");
        }
        else if (IsQuoted)
            AppendEscaped(Result, *Cursor);
        else
            Result += FString::Chr(*Cursor);
    return appTrimList(Result);
}

// The reverse of ReadTypedList, for a text that ExportTextItem has written with PORT_Exact
static FString ShowList(const FString& Text)
{
    const auto GetDigit = [](TCHAR c) { return appIsDigit(c) ? c - '0' : appToUpper(c) - 'A' + 10; };
    FString Result;
    for (const TCHAR* Cursor = *Text; *Cursor; Cursor++)
    {
        TCHAR Character = *Cursor;
        if (Character == '\\' && *++Cursor != '\\')
        {
            Character = TCHAR(16 * GetDigit(Cursor[0]) + GetDigit(Cursor[1]));
            Cursor++;
            if (Character == '"')
                Result += TEXT("\"");
        }
        Result += FString::Chr(Character);
    }
    return Result;
}

// ---- Object references -------------------------------------------------------------------------------------

// Returns the full path of the object that a typed text names, such as Texture'Castle.Stone' or Castle.Stone, and
// loads the object if necessary. Returns an empty text if package Castle has no such object: ImportText would take
// an object of the same name from another package.
static FString ReadTypedReference(UClass* Class, const FString& Typed)
{
    FString Path = Typed;
    if (const INT Quote = Path.InStr(TEXT("'")); Quote != INDEX_NONE)
        Path = Path.Mid(Quote + 1, Path.InStr(TEXT("'"), 1) - Quote - 1);
    if (const INT Last = Path.Len() - 1; Last > 0 && (*Path)[0] == '"' && (*Path)[Last] == '"')
        Path = Path.Mid(1, Last - 1);
    const INT Dot = Path.InStr(TEXT("."));
    if (Dot == INDEX_NONE)
        return Path;
    UObject* Object = UObject::StaticFindObject(Class, nullptr, *Path);
    if (!Object)
        Object = UObject::StaticLoadObject(Class, nullptr, *Path, nullptr, LOAD_NoWarnDevice | LOAD_NoLogLine,
                                           nullptr);
    if (!Object) // the path can lack the object's group
        Object = UObject::StaticFindObject(Class, ANY_OUTER, *Path);
    const UObject* Package = Object;
    while (Package && Package->GetOuter())
        Package = Package->GetOuter();
    return Package && Path.Left(Dot) == Package->GetName() ? FString(Object->GetPathName()) : FString();
}

// ---- Values ------------------------------------------------------------------------------------------------

FString ReadTypedValue(const UProperty& Property, const FString& Typed)
{
    if (Property.IsA(UStrProperty::StaticClass()))
        return Typed;
    const FString Text = appTrimBlanks(Typed);
    const UByteProperty* ByteProperty = Cast<UByteProperty>(&Property);
    const UBOOL IsFloat = Property.IsA(UFloatProperty::StaticClass()),
                IsByte = ByteProperty && !ByteProperty->Enum;
    const FString Number = IsFloat ? appGetNumberText(Text) : Text;
    if ((IsFloat || IsByte || Property.IsA(UIntProperty::StaticClass())) && !IsNumber(Number))
        return FString();
    if (IsFloat)
        return Number;
    if (IsByte)
        return appAtoi(*Text) > 255 ? TEXT("255") : Text;
    if (const UObjectProperty* ObjectProperty = Cast<UObjectProperty>(&Property))
    {
        const FString Path =
            Text ? ReadTypedReference(ObjectProperty->PropertyClass, Text) : FString(TEXT("None"));
        return Path ? Quote(Path) : FString();
    }
    if (Property.IsA(UNameProperty::StaticClass()) && **Text != '"')
        return Quote(Text); // names can have spaces
    return ReadTypedList(Text);
}

FString ShowValue(const UProperty& Property, BYTE* Value)
{
    const UBOOL IsList =
        Property.IsA(UArrayProperty::StaticClass()) || Property.IsA(UStructProperty::StaticClass());
    // ExportTextItem normally leaves out the members of a struct that have their default values. If the value
    // and the default are the same pointer, it doesn't compare them, and exports all members.
    FString Text;
    Property.ExportTextItem(Text, Value, Value, PORT_Localized | (IsList ? PORT_Exact : 0));
    return IsList ? ShowList(Text) : Text;
}
