// Declares the members of native classes to script, and checks that script and native code agree about their
// layout.

#include <algorithm>
#include "Script/KvAssembler.h"
#include "Script/KvClassTable.h"

// ---- Class table registration and lookup -------------------------------------------------------------------

static const FClassTable* FirstTable = nullptr;

FClassTable::FClassTable(UClass* InClass, const FClassRow* InRows)
    : Class(InClass)
    , Rows(InRows)
    , Next(std::exchange(FirstTable, this))
{
}

const FClassTable* FClassTable::Find(const UClass* Class)
{
    const FClassTable* Table = FirstTable;
    while (Table && Table->Class != Class)
        Table = Table->Next;
    return Table;
}

static UBOOL HasRow(const FClassTable& Table, FClassRow::EKind Kind)
{
    const FClassRow* Row = Table.Rows;
    while (Row->Kind != FClassRow::End && Row->Kind != Kind)
        Row++;
    return Row->Kind == Kind;
}

// ---- Member declarations and layout checks -----------------------------------------------------------------

static FString GetScriptType(const FString& Native)
{
    struct FTypeNames
    {
        const TCHAR *Native, *Script;
    };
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
    for (const auto& Template : Templates)
        if (const INT Length = appStrlen(Template.Native); Native.Left(Length) == Template.Native)
            return FString(Template.Script) + GetScriptType(Native.Mid(Length).LeftChop(1)) + TEXT(">");
    if (Native.Left(1) == TEXT("E"))
        return Native;
    return Native.Mid(1).LeftChop(Native.Right(1) == TEXT("*"));
}

static void DeclareMember(UClass* Class, const FClassRow& Row)
{
    const FString Declaration = FString::Printf(TEXT("%s %s %s[%i]"), Row.ModifiersOrSuper,
                                                *GetScriptType(Row.Text), Row.Name, Row.Count);
    DeclareProperty(Class, *Declaration)->Offset = Row.Value;
}

static void DeclareFlags(UClass* Class, const FClassRow& Row)
{
    for (INT Bit = Row.FirstBit; Bit < Row.FirstBit + Row.Count; Bit++)
    {
        const FString Name =
            Row.Name ? FString(Row.Name) : FString::Printf(TEXT("Spare%i_%i"), Row.Value, Bit);
        const FString Declaration = FString::Printf(TEXT("%s bool %s"), Row.ModifiersOrSuper, *Name);
        UBoolProperty* Property = CastChecked<UBoolProperty>(DeclareProperty(Class, *Declaration));
        Property->Offset = Row.Value;
        Property->BitMask = 1u << Bit;
    }
}

static UBOOL HasMembers(UClass* Class)
{
    const TFieldCursor<UProperty> It(Class);
    return It && It->GetOuter() == Class;
}

static void DeclareMembers(const FClassTable& Table)
{
    const UBOOL IsShared = !HasRow(Table, FClassRow::Unshared);
    for (const FClassRow* Row = Table.Rows; Row->Kind != FClassRow::End; Row++)
        if (Row->IsHidden && !IsShared)
            continue;
        else if (Row->Kind == FClassRow::Member)
            DeclareMember(Table.Class, *Row);
        else if (Row->Kind == FClassRow::Flags)
            DeclareFlags(Table.Class, *Row);
}

void DeclareMembers(UClass* Class)
{
    guard(DeclareMembers);
    const FClassTable* Table = FClassTable::Find(Class);
    checktext(Table, "The class has a member table");
    DeclareMembers(*Table);
    unguardf((TEXT("(%s)"), Class->GetFullName()));
}

static DWORD GetBitMask(const UProperty* Property)
{
    const UBoolProperty* Bool = Cast<UBoolProperty>(Property);
    return Bool ? Bool->BitMask : 0;
}

void ExportNativeClass(UClass* Class)
{
    guard(ExportNativeClass);
    struct FMemberLayout
    {
        const UProperty* Property;
        INT Offset;
        DWORD BitMask;
    };
    TArray<FMemberLayout> NativeLayouts;
    for (TFieldCursor<UProperty> It(Class); It && It->GetOuter() == Class; ++It)
        NativeLayouts.AddItem({*It, It->Offset, GetBitMask(*It)});

    Class->ClearFlags(RF_Transient);
    if (Class->GetSuperClass())
        Class->ProbeMask |= Class->GetSuperClass()->ProbeMask;
    FArchive Ar;
    Class->Link(Ar, 1);
    SetMemberFlags(Class);
    for (const FMemberLayout& Native : NativeLayouts)
        if (Native.Property->Offset != Native.Offset || GetBitMask(Native.Property) != Native.BitMask)
            GError->Logf(TEXT("%s is at %i (%X) in script, at %i (%X) in native code"),
                         Native.Property->GetFullName(), Native.Property->Offset, GetBitMask(Native.Property),
                         Native.Offset, Native.BitMask);
    if (Class->PropertiesSize != Class->NativeSize)
        GError->Logf(TEXT("%s has %i bytes in script, %i in native code"), Class->GetFullName(),
                     Class->PropertiesSize, Class->NativeSize);
    unguard;
}

// ---- Native classes of a package ---------------------------------------------------------------------------

// Returns whether a native class is stored in its package, so that script can use it. A class with a member
// table is stored, unless the table contains KV_UNSHARED.
//
// A class without a table is stored if its super class is stored, and if it adds no members of its own. There
// is one exception: it isn't stored if the objects of its super class are never saved (CLASS_Transient). This
// leaves out all command-line tools, for example.
static UBOOL IsShared(const UClass* Class)
{
    if (const FClassTable* Table = FClassTable::Find(Class))
        return !HasRow(*Table, FClassRow::Unshared);
    const UClass* Super = Class->GetSuperClass();
    return Super && !(Super->ClassFlags & CLASS_Transient) && Class->NativeSize == Super->NativeSize &&
           IsShared(Super);
}

// Returns the classes that are stored in the package. Each one follows its super class. Apart from that, they
// are sorted by name, so that every build gives the same order.
static TArray<UClass*> GetSharedClasses(const UPackage* Package)
{
    TArray<UClass*> Classes =
        appFindClasses([&](const UClass* Class)
                       { return Class->GetOuter() == Package && Class->NativeSize && IsShared(Class); });
    std::ranges::sort(Classes,
                      [](const UClass* A, const UClass* B)
                      {
                          const INT Difference = A->GetDepth() - B->GetDepth();
                          return Difference ? Difference < 0 : appStricmp(A->GetName(), B->GetName()) < 0;
                      });
    return Classes;
}

static void DeclareType(UClass* Class, const FClassRow& Row)
{
    if (Row.Kind == FClassRow::Enum)
        DeclareEnum(Class, Row.Name, Row.Text);
    else if (Row.Kind == FClassRow::Const)
        DeclareConst(Class, Row.Name, Row.Text);
    else if (Row.Kind == FClassRow::Struct)
    {
        UStruct* Super = Row.ModifiersOrSuper ? FindObject<UStruct>(Class, Row.ModifiersOrSuper) : nullptr;
        const UStruct* Struct = DeclareStruct(Class, Row.Name, Row.Text, Super);
        if (Struct->PropertiesSize != Row.Value)
            GError->Logf(TEXT("%s has %i bytes in script, %i in native code"), Struct->GetFullName(),
                         Struct->PropertiesSize, Row.Value);
    }
}

static void DeclareFunction(UClass* Class, const FClassRow& Row)
{
    if (Row.Kind == FClassRow::Function)
        DeclareNative(Class, Row.Value, Row.Name, Row.Text, Row.ModifiersOrSuper);
    else if (Row.Kind == FClassRow::Event)
        DeclareEvent(Class, Row.Name, Row.Text);
}

// Declares the native classes of a package to script: first their types, then the members of all classes,
// then the functions.
void DeclareNativeClasses(UPackage* Package)
{
    guard(DeclareNativeClasses);
    const TArray<UClass*> Classes = GetSharedClasses(Package);
    const auto ForEachRow = [&](auto Declare)
    {
        for (UClass* Class : Classes)
            if (const FClassTable* Table = FClassTable::Find(Class))
                for (const FClassRow* Row = Table->Rows; Row->Kind != FClassRow::End; Row++)
                    Declare(Class, *Row);
    };
    ForEachRow(DeclareType);
    for (UClass* Class : Classes)
    {
        const FClassTable* Table = FClassTable::Find(Class);
        if (Table && !HasMembers(Class)) // skips classes that declared their members at start-up
            DeclareMembers(*Table);
        ExportNativeClass(Class);
    }
    ForEachRow(DeclareFunction);
    unguardf((TEXT("(%s)"), Package->GetFullName()));
}
