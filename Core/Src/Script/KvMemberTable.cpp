// From native members to properties, and the proof that both lie at the same place.

#include <algorithm>
#include "KvAssembler.h"
#include "KvMemberTable.h"

// Tries whole names first, then templates, then enums, which keep their names. The last rule drops
// the one-letter prefix and a closing star, so "AActor*" becomes "Actor" and "FVector" becomes
// "Vector".
static FString GetScriptType(const FString& Native)
{
    struct FTypeNames
    {
        const TCHAR *Native, *Script;
    };
    // These names must match before the last rule sees them, as it would turn "INT" into "NT".
    static constexpr FTypeNames Types[] = {
        {TEXT("BYTE"), TEXT("byte")},     {TEXT("INT"), TEXT("int")},
        {TEXT("DWORD"), TEXT("int")},     {TEXT("FLOAT"), TEXT("float")},
        {TEXT("FName"), TEXT("name")},    {TEXT("FString"), TEXT("string")},
        {TEXT("UClass*"), TEXT("class")}, {TEXT("FStringNoInit"), TEXT("string")},
    };
    static constexpr FTypeNames Templates[] = {
        {TEXT("TClassOf<"), TEXT("class<")},
        {TEXT("TArray<"), TEXT("array<")},
        {TEXT("TArrayNoInit<"), TEXT("array<")},
    };
    for (const auto& Type : Types)
        if (Native == Type.Native)
            return Type.Script;
    // The element type goes through the same rules again, without the prefix and the closing
    // bracket: "TArray<AActor*>" gives "array<Actor>".
    for (const auto& Template : Templates)
        if (const INT Length = appStrlen(Template.Native); Native.Left(Length) == Template.Native)
            return FString(Template.Script) + GetScriptType(Native.Mid(Length).LeftChop(1)) + TEXT(">");
    if (Native.Left(1) == TEXT("E"))
        return Native;
    return Native.Mid(1).LeftChop(Native.Right(1) == TEXT("*"));
}

void FMemberTable::Add(const TCHAR* NativeType, const TCHAR* Name, INT Count, const TCHAR* Modifiers,
                       const void* Member)
{
    const FString Declaration =
        FString::Printf(TEXT("%s %s %s[%i]"), Modifiers, *GetScriptType(NativeType), Name, Count);
    // Member must point into Memory, because its distance from the start becomes the offset.
    DeclareProperty(Owner, *Declaration)->Offset = INT(static_cast<const BYTE*>(Member) - Memory);
}

// Finds a flag by its value instead of its address. The caller must have set this flag alone, in
// memory that is otherwise zero. If word 10 holds 4, the offset is 40 and the mask is 4.
void FMemberTable::AddFlag(const TCHAR* Name, const TCHAR* Modifiers)
{
    DWORD* Words = reinterpret_cast<DWORD*>(Memory);
    DWORD* Word = std::find_if(Words, Words + Size / 4, [](DWORD Bits) { return Bits != 0; });
    const FString Declaration = FString::Printf(TEXT("%s bool %s"), Modifiers, Name);
    UBoolProperty* Property = CastChecked<UBoolProperty>(DeclareProperty(Owner, *Declaration));
    Property->Offset = INT(Word - Words) * 4;
    // Clearing the word lets the next call find its own flag.
    Property->BitMask = std::exchange(*Word, 0);
}

static DWORD GetBitMask(const UProperty* Property)
{
    const UBoolProperty* Bool = Cast<UBoolProperty>(Property);
    return Bool ? Bool->BitMask : 0;
}

void ExportNativeClass(UClass* Class)
{
    guard(ExportNativeClass);
    struct FPlace
    {
        const UProperty* Property;
        INT Offset;
        DWORD BitMask;
    };
    // Copies the native places, because Link works them out again in the same property objects.
    TArray<FPlace> NativePlaces;
    // The cursor goes on into the superclass, so the loop ends at the first inherited property.
    for (TFieldCursor<UProperty> It(Class); It && It->GetOuter() == Class; ++It)
        NativePlaces.AddItem({*It, It->Offset, GetBitMask(*It)});

    Class->ClearFlags(RF_Transient);
    if (Class->GetSuperClass())
        Class->ProbeMask |= Class->GetSuperClass()->ProbeMask;
    FArchive Ar;
    Class->Link(Ar, 1);
    for (const FPlace& Native : NativePlaces)
        if (Native.Property->Offset != Native.Offset || GetBitMask(Native.Property) != Native.BitMask)
            GError->Logf(TEXT("%s is at %i (%X) in script, at %i (%X) in native code"),
                         Native.Property->GetFullName(), Native.Property->Offset, GetBitMask(Native.Property),
                         Native.Offset, Native.BitMask);
    // Finds what the offsets can't show, such as an undeclared member at the end.
    if (Class->PropertiesSize != Class->NativeSize)
        GError->Logf(TEXT("%s has %i bytes in script, %i in native code"), Class->GetFullName(),
                     Class->PropertiesSize, Class->NativeSize);
    unguard;
}
