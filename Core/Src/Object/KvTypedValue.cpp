/*
 * Turns text that was typed or stored into the value of a variable, or explains what the variable
 * takes instead. appReadTypedValue lets an FTypedValueReader fill a copy of the variable, and
 * copies it back only if the whole text could be read. The reader chooses a method by the class of
 * the property. Structs and arrays are split at their commas, and their parts go through Read
 * again, so values can be nested. Objects are looked up with the function that the caller passes
 * in.
 */
#include "Object/KvTypedValue.h"
#include <algorithm>
#include <charconv>
#include "Base/KvTrim.h"
#include "Core.h"

// ---- Words and numbers -------------------------------------------------------------------------------------

const TCHAR* appFindValueEnd(const TCHAR* Text, const TCHAR* Ends)
{
    UBOOL IsQuoted = 0;
    // Characters in Ends count only outside double quotes and parentheses. With Ends ",)", the
    // text (1,2),3 ends at its second comma, because Depth is 1 at the first. If there is no such
    // character, or a quote stays open, the result points to the terminating zero, so callers test
    // for that.
    for (INT Depth = 0; *Text && (IsQuoted || Depth > 0 || !appStrchr(Ends, *Text)); Text++)
        if (IsQuoted && Text[0] == '\\' && Text[1])
            Text++; // an escaped character, which can be a quote
        else if (*Text == '"')
            IsQuoted = !IsQuoted;
        else if (!IsQuoted)
            Depth += (*Text == '(') - (*Text == ')');
    return Text;
}

template<class T>
static UBOOL ReadNumber(const FString& Text, T& Number)
{
    std::string Digits = appToUtf8(*Text);
    const size_t Dot = Digits.find('.');
    if (std::is_integral_v<T> && Dot != std::string::npos &&
        Digits.find_first_not_of('0', Dot + 1) == std::string::npos)
        Digits.resize(Dot); // script writes the float 5 as 5.000000
    const char* End = Digits.data() + Digits.size();
    if (Digits.empty() || !(appIsDigit(End[-1]) || End[-1] == '.')) // from_chars also reads "inf" and "nan"
        return 0;
    // from_chars doesn't accept a plus sign, so it is skipped. Rest must reach End, or else a text
    // such as 12abc would pass as 12.
    const auto [Rest, Error] = std::from_chars(Digits.data() + (Digits[0] == '+'), End, Number);
    return Rest == End && Error == std::errc();
}

static UBOOL IsQuoted(const FString& Text, TCHAR Quote)
{
    // The length check keeps a single quote character from counting as both the opening and the
    // closing one.
    return Text.Len() > 1 && **Text == Quote && (*Text)[Text.Len() - 1] == Quote;
}

// Reads the rest of an escape sequence behind its backslash. Returns 0 if there is no such sequence.
static TCHAR ReadEscaped(const TCHAR*& Cursor)
{
    const TCHAR Character = *Cursor++;
    if (!appIsDigit(Character))
        return Character == 'n' ? '\n' : appStrchr(TEXT("\"'\\"), Character) ? Character : 0;
    // Takes two characters, starting with the digit already read, and moves Cursor behind them.
    // For \5A, Code is 5A and the result is Z. The first of the two must be a decimal digit, as
    // letters are handled above.
    const FString Code(2, Cursor++ - 1);
    const TCHAR* Rest;
    const DWORD Number = appStrtoi(*Code, &Rest, 16);
    return *Rest ? 0 : TCHAR(Number);
}

// Reads a text in quotes. There, \" is a quote, \\ a backslash, \n a line end, and \22 the character with this
// hexadecimal number.
static UBOOL ReadQuoted(const FString& Text, FString& Result)
{
    std::u16string Characters;
    const TCHAR* const End = *Text + Text.Len() - 1; // the closing quote
    for (const TCHAR* Cursor = *Text + 1; Cursor != End;)
    {
        const TCHAR Character = *Cursor++;
        Characters += Character == '\\' ? ReadEscaped(Cursor) : Character;
        // Refuses a bare quote inside the text and an unknown escape, for which ReadEscaped
        // returned 0. Cursor passes End if a backslash stands before the closing quote, as in
        // "abc\". Without that check the loop would miss End and read on behind the text.
        if (Character == *End || !Characters.back() || Cursor > End)
            return 0;
    }
    Result = Characters.c_str();
    return 1;
}

// Returns whether a name or text may stand without quotes in a larger text.
static UBOOL IsPlain(const FString& Text)
{
    // An empty text passes, so an empty part such as the first one in (,2) is accepted as an empty
    // text.
    return std::all_of(*Text, *Text + Text.Len(),
                       [](TCHAR c) { return appIsAlnum(c) || c >= 0x80 || appStrchr(TEXT("_-."), c); });
}

// ---- Lists -------------------------------------------------------------------------------------------------

// Splits a list or struct in parentheses. An empty part at its end doesn't count, as in () and (1,2,).
static UBOOL SplitList(const FString& Text, TArray<FString>& Parts)
{
    const TCHAR* Start = *Text;
    if (*Start != '(')
        return 0;
    while (*Start != ')')
    {
        const TCHAR* const End = appFindValueEnd(++Start, TEXT(",)"));
        if (!*End)
            return 0;
        // An empty part before a comma is kept because positions matter: (1,,2) gives three parts,
        // the second of them empty.
        const FString Part = appTrimBlanks(FString(INT(End - Start), Start));
        if (Part || *End == ',')
            Parts.AddItem(Part);
        Start = End;
    }
    // Nothing may follow the closing parenthesis, so (1,2)x is refused.
    return !Start[1];
}

// ---- Values ------------------------------------------------------------------------------------------------

UBOOL appFindTypedObject(UClass* Class, const FString& Path, UObject*& Object)
{
    Object = appFindReferenced(Class, *Path);
    const INT Dot = Path.InStr(TEXT("."));
    // A path with a dot must begin with the name of the object's outermost package. If
    // Castle.Stone leads to an object in the package Cave, it counts as not found.
    if (Object && Dot != INDEX_NONE && Path.Left(Dot) != Object->GetOutermost()->GetName())
        Object = nullptr;
    return Object != nullptr;
}

// Looks in memory first and loads only if the path names a package. The loaded object is then
// searched for again, so that it has to pass the same package check.
UBOOL appLoadTypedObject(UClass* Class, const FString& Path, UObject*& Object)
{
    return appFindTypedObject(Class, Path, Object) ||
           (Path.InStr(TEXT(".")) > 0 &&
            UObject::StaticLoadObject(Class, nullptr, *Path, nullptr, LOAD_NoWarnDevice | LOAD_NoLogLine,
                                      nullptr) &&
            appFindTypedObject(Class, Path, Object));
}

// Reads into memory that the caller can throw away: after a failure, the value may be partly
// changed. IsStored makes ReadStruct skip parts whose member doesn't exist, where typed text would
// fail.
class FTypedValueReader
{
public:
    FTypedValueReader(const FFindTypedObject& InFind, UBOOL InIsStored) : Find(InFind), IsStored(InIsStored)
    {
    }

    // Reads a value, which is a part of a larger text or stands alone. Name is that of the variable.
    UBOOL Read(const UProperty* Property, const TCHAR* Name, const FString& Text, BYTE* Value, UBOOL IsPart)
    {
        if (ReadValue(Property, Name, Text, Value, IsPart))
            return 1;
        const FString Shown = Text ? FString::Printf(TEXT("'%s'"), *Text.Left(200)) : FString(TEXT("empty"));
        if (!Fault) // or else it names the member of the struct that is wrong
            Fault = FString::Printf(TEXT("%s can't be %s: it takes %s"), Name, *Shown, *Describe(Property));
        return 0;
    }

    FString Fault;

private:
    UBOOL ReadValue(const UProperty* Property, const TCHAR* Name, const FString& Text, BYTE* Value,
                    UBOOL IsPart)
    {
        // An enum value can be given as its number or by its name; the number is tried first.
        if (const UByteProperty* Byte = Cast<UByteProperty>(Property))
            return ReadNumber(Text, *Value) || (Byte->Enum && ReadChoice(Byte->Enum, Text, *Value));
        if (const UBoolProperty* Bool = Cast<UBoolProperty>(Property))
            return ReadBool(Text, *reinterpret_cast<DWORD*>(Value), Bool->BitMask);
        if (Property->IsA(UIntProperty::StaticClass()))
            return ReadNumber(Text, *reinterpret_cast<INT*>(Value));
        if (Property->IsA(UFloatProperty::StaticClass()))
            return ReadNumber(appGetNumberText(Text), *reinterpret_cast<FLOAT*>(Value));
        if (Property->IsA(UNameProperty::StaticClass()))
            return ReadName(Text, *reinterpret_cast<FName*>(Value), IsPart);
        if (Property->IsA(UStrProperty::StaticClass()))
            return ReadText(Text, *reinterpret_cast<FString*>(Value), IsPart);
        if (const UObjectProperty* Reference = Cast<UObjectProperty>(Property))
            return ReadReference(Reference, Text, *reinterpret_cast<UObject**>(Value), IsPart);
        if (const UStructProperty* Struct = Cast<UStructProperty>(Property))
            return ReadStruct(Struct->Struct, Text, Value);
        if (const UArrayProperty* Array = Cast<UArrayProperty>(Property))
            return ReadArray(Array, Name, Text, *reinterpret_cast<FArray*>(Value));
        // A fixed array or a map: scripts can't declare them, but settings and travelling items of native classes can
        // contain them.
        const TCHAR* End = Property->ImportText(*Text, Value, PORT_Delimited);
        // ImportText must have used up the text: a null result or remaining characters mean
        // failure.
        return End && !*End;
    }

    static UBOOL ReadBool(const FString& Text, DWORD& Value, DWORD BitMask)
    {
        const UBOOL IsTrue = Text == TEXT("1") || Text == TEXT("True") || Text == GTrue;
        // Several flags can share one DWORD, so only the bits in BitMask change. With BitMask 4
        // and Value 3, True gives 7 and False leaves 3.
        Value = IsTrue ? Value | BitMask : Value & ~BitMask;
        return IsTrue || Text == TEXT("0") || Text == TEXT("False") || Text == GFalse;
    }
    static UBOOL ReadChoice(const UEnum* Enum, const FString& Text, BYTE& Value)
    {
        for (INT i = 0; i < Enum->Names.Num(); i++)
            if (Text == *Enum->Names(i))
            {
                // The value of a name is its position in the enum, so the third name gives 2.
                Value = BYTE(i);
                return 1;
            }
        return 0;
    }
    static UBOOL ReadText(const FString& Text, FString& Value, UBOOL IsPart)
    {
        // Quotes and escapes have a meaning only inside a larger text. A text that stands alone is
        // taken literally, with any quotes it contains.
        if (IsPart && IsQuoted(Text, '"'))
            return ReadQuoted(Text, Value);
        Value = Text;
        return !IsPart || IsPlain(Text);
    }
    static UBOOL ReadName(const FString& Text, FName& Value, UBOOL IsPart)
    {
        FString Name = Text;
        // Unlike texts, names lose their quotes even when they stand alone. Only an unquoted name
        // in a larger text has to be plain.
        if (IsQuoted(Text, '"') || IsQuoted(Text, '\'') ? !ReadQuoted(Text, Name) : IsPart && !IsPlain(Text))
            return 0;
        // Counts the characters after escapes were read. NAME_SIZE itself is too long, which
        // agrees with the limit that Describe reports.
        if (Name.Len() >= NAME_SIZE)
            return 0;
        Value = FName(*Name);
        return 1;
    }
    // Reads a path, or one in quotes behind its class, such as Texture'Castle.Stone' and Texture'"Castle.Old stone"'.
    UBOOL ReadReference(const UObjectProperty* Property, const FString& Text, UObject*& Value,
                        UBOOL IsPart) const
    {
        UObject* Class = Property->PropertyClass;
        FString Path = Text;
        // For Texture'Castle.Stone', Quote is 7: the text before it is looked up as a class, and
        // the path is what remains between the quotes. Without a class in front, the search uses
        // the property's own class.
        const INT Quote = Text.InStr(TEXT("'"));
        if (Quote > 0)
        {
            Path = Text.Mid(Quote);
            if (!IsQuoted(Path, '\'') ||
                !Find(UClass::StaticClass(), appTrimBlanks(Text.Left(Quote)), Class) || !Class)
                return 0;
            Path = Path.Mid(1, Path.Len() - 2);
        }
        // Double quotes around a path are only removed; escapes inside them aren't read, as they
        // would be in a name.
        if (IsQuoted(Path, '"'))
            Path = Path.Mid(1, Path.Len() - 2);
        else if (IsPart && Quote <= 0 && !IsPlain(Path))
            return 0;
        Value = nullptr;
        // An empty path and None are valid and give null. MayReferTo has the last word on a found
        // object, since the class written in front can differ from the property's class.
        return !Path || Path == TEXT("None") ||
               (Find(static_cast<UClass*>(Class), Path, Value) && Property->MayReferTo(Value));
    }
    // Reads a struct such as (X=1,Y=2) or (1,2). Members that it doesn't contain stay unchanged.
    UBOOL ReadStruct(UStruct* Struct, const FString& Text, BYTE* Data)
    {
        TArray<FString> Parts;
        if (!SplitList(Text, Parts))
            return 0;
        TFieldCursor<UProperty> Next(Struct); // the member of a part without a name
        for (const FString& Part : Parts)
        {
            const UProperty* Member = Next ? *Next : nullptr;
            FString Value = Part, Index;
            // Only an equals sign outside parentheses and quotes separates a name from its value.
            // The part (X=1) is therefore a nested struct without a name, not a member called (X.
            if (const TCHAR* Sign = appFindValueEnd(*Part, TEXT("=")); *Sign)
            {
                FString Name = appTrimBlanks(Part.Left(INT(Sign - *Part)));
                Name.Split(TEXT("["), &Name, &Index);
                Member = FindField(Struct, *Name);
                Value = appTrimBlanks(Sign + 1);
            }
            // For Pos[2]=5, Index holds what follows the bracket and Element becomes 2. Without a
            // bracket, Index is empty and Element is 0. The range check below keeps the write
            // inside the member: with an ArrayDim of 4, Pos[4] is refused.
            const INT Element = appAtoi(*Index);
            const UBOOL Exists = Member && Member->Port() && Element >= 0 && Element < Member->ArrayDim;
            // Stored text can name members that the struct has since lost; skipping them keeps the
            // rest of the value. In typed text this is an error, and Read then reports the struct
            // with a list of its members.
            if (!Exists && IsStored)
            {
                GLog->Logf(NAME_Warning, TEXT("%s no longer has a member for '%s'"), Struct->GetName(),
                           *Part);
                continue;
            }
            if (!Exists || !Read(Member, Member->GetName(), Value,
                                 Data + Member->Offset + Element * Member->ElementSize, 1))
                return 0;
            // Moves on after a named part too, so (X=1,2) puts 2 into the second member.
            if (Next)
                ++Next;
        }
        return 1;
    }
    UBOOL ReadArray(const UArrayProperty* Property, const TCHAR* Name, const FString& Text, FArray& Array)
    {
        TArray<FString> Parts;
        if (!SplitList(Text, Parts))
            return 0;
        const INT Size = Property->Inner->ElementSize;
        Property->Empty(Array);
        // Elements start as zeros, which is a valid empty state for the assignments in Read.
        // Struct members that an element's text leaves out therefore stay zero. The array gets its
        // full size before the loop, so its memory doesn't move while elements are read.
        Array.AddZeroed(Parts.Num(), Size);
        // Elements have no name of their own, so a message about one of them names the array.
        for (INT i = 0; i < Parts.Num(); i++)
            if (!Read(Property->Inner, Name, Parts(i), static_cast<BYTE*>(Array.GetData()) + i * Size, 1))
                return 0;
        return 1;
    }

    // Returns what a property takes, as in "it takes a whole number".
    static FString Describe(const UProperty* Property)
    {
        FString Parts;
        const auto Add = [&](const TCHAR* Part, const TCHAR* End)
        { Parts += FString(Parts ? TEXT(", ") : TEXT("")) + Part + End; };
        if (const UByteProperty* Byte = Cast<UByteProperty>(Property))
        {
            if (!Byte->Enum)
                return TEXT("0 to 255");
            for (const FName& Name : Byte->Enum->Names)
                Add(*Name, TEXT(""));
            return FString(TEXT("one of ")) + Parts;
        }
        if (const UStructProperty* Struct = Cast<UStructProperty>(Property))
        {
            for (TFieldCursor<UProperty> It(Struct->Struct); It; ++It)
                Add(It->GetName(), TEXT("=..."));
            return FString(TEXT("(")) + Parts + TEXT(")");
        }
        if (const UArrayProperty* Array = Cast<UArrayProperty>(Property))
            return FString(TEXT("values in parentheses, each ")) + Describe(Array->Inner);
        // Comes before the test for object references, which would also accept a class property
        // and describe it less precisely.
        if (const UClassProperty* Class = Cast<UClassProperty>(Property))
            return FString::Printf(TEXT("a kind of %s, as in Class'PACKAGE.NAME'"),
                                   Class->MetaClass->GetName());
        if (const UObjectProperty* Reference = Cast<UObjectProperty>(Property))
            return FString::Printf(TEXT("an existing %s, as in %s'PACKAGE.NAME'"),
                                   Reference->PropertyClass->GetName(), Reference->PropertyClass->GetName());
        if (Property->IsA(UNameProperty::StaticClass()))
            return FString::Printf(TEXT("up to %i characters in quotes"), NAME_SIZE - 1);
        return Property->IsA(UIntProperty::StaticClass())     ? TEXT("a whole number up to 2147483647")
               : Property->IsA(UFloatProperty::StaticClass()) ? TEXT("a number such as 0.5")
               : Property->IsA(UBoolProperty::StaticClass())  ? TEXT("True or False")
               : Property->IsA(UStrProperty::StaticClass())   ? TEXT("a text in quotes, with \\\\ for \\")
                                                              : TEXT("a text such as GET writes");
    }

    // Held by reference, so the function must outlive the reader.
    const FFindTypedObject& Find;
    const UBOOL IsStored;
};

// Returns an empty text on success, or else a message for the user. Value is untouched after a
// failure.
FString appReadTypedValue(const UProperty* Property, const FString& Typed, void* Value, INT PortFlags,
                          const FFindTypedObject& Find)
{
    const UBOOL IsPart = PortFlags & PORT_Delimited;
    const UBOOL HasBlanks = !IsPart && Property->IsA(UStrProperty::StaticClass()); // they belong to the text
    // Starts from the current value, so that struct members which the text doesn't mention keep
    // theirs.
    FValueCopy New(Property, Value);
    FTypedValueReader Reader(Find, PortFlags & PORT_Stored);
    if (Reader.Read(Property, Property->GetName(), HasBlanks ? Typed : appTrimBlanks(Typed), New.Get(),
                    IsPart))
        Property->CopySingleValue(Value, New.Get());
    return Reader.Fault;
}
