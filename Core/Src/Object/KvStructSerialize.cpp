// Serialises fields, structs, functions, states and classes.

#include "../Script/KvDecodedScript.h"
#include "Object/KvClassDefaults.h"

// Versions in which the format of package files changed. Since VerWithoutParmSizes, a package no longer
// stores the number and size of a function's parameters, because loading computes them. Since
// VerWithClassWithin, a package stores ClassWithin for each class. Objects of a class can be created only
// inside an object of its ClassWithin.
static constexpr INT VerWithoutParmSizes = 64;
static constexpr INT VerWithClassWithin = 62;

FArchive& operator<<(FArchive& Ar, FDependency& Dependency)
{
    return Ar << Dependency.Class << Dependency.Deep << Dependency.ClassCrc;
}

FArchive& operator<<(FArchive& Ar, FLabelEntry& Label)
{
    return Ar << Label.Name << Label.CodeOffset;
}

// ---- Fields, enumerations and constants --------------------------------------------------------------------

void UField::Serialize(FArchive& Ar)
{
    guard(UField::Serialize);
    UObject::Serialize(Ar);
    UField* const KnownSuper = SuperField;
    Ar << SuperField << Next;
    if (!Ar.IsLoading())
        return;
    HashNext = nullptr;
    // A package file names the super struct of a struct twice: in its export table, and in the struct's own
    // data. When the file was opened, the loader checked that no struct derives from itself. But it checked
    // only the export table. So a struct is refused if its data names another super struct than the table.
    if ((GetFlags() & RF_InPreload) && IsA(UStruct::StaticClass()) && SuperField != KnownSuper)
        appThrowf(TEXT("%s has two supers"), GetFullName());
    unguard;
}

void UEnum::Serialize(FArchive& Ar)
{
    guard(UEnum::Serialize);
    UField::Serialize(Ar);
    Ar << Names;
    unguard;
}

void UConst::Serialize(FArchive& Ar)
{
    guard(UConst::Serialize);
    UField::Serialize(Ar);
    Ar << Value;
    unguard;
}

// ---- Structs, functions and states -------------------------------------------------------------------------

// Loads the linked list of fields. In a damaged file it could be circular, or continue in another struct's
// list, whose members lie outside of this struct.
static void PreloadFields(UStruct* Struct, FArchive& Ar)
{
    // Detects a circular list: Mark is a field that the loop has already visited. If the loop reaches it
    // again, the list has no end. Mark moves to the current field whenever Count is a power of two. So it
    // gets into the cycle at some point, and then stays there long enough for the loop to come round.
    UField* Mark = nullptr;
    DWORD Count = 1;
    for (UField* Field = Struct->Children; Field; Field = Field->Next, Count++)
    {
        Ar.Preload(Field);
        if (Field == Mark || Field->GetOuter() != Struct)
            appThrowf(TEXT("The fields of %s are mixed up"), Struct->GetFullName());
        if (std::has_single_bit(Count))
            Mark = Field;
    }
}

void UStruct::Serialize(FArchive& Ar)
{
    guard(UStruct::Serialize);
    UField::Serialize(Ar);
    Ar << ScriptText << Children << FriendlyName;
    checktext(FriendlyName != NAME_None, "FriendlyName!=NAME_None");
    Ar << Line << TextPos;

    INT ScriptSize = Script.Num();
    Ar << ScriptSize;
    if (Ar.IsLoading())
    {
        // Refuses a script that is too large for the rest of the file. In memory, a script is at most 4 times
        // as large as in the file: a reference takes 4 bytes in memory and at least 1 in the file.
        if (ScriptSize < 0 || !Ar.CheckCount(ScriptSize / 4))
            appThrowf(TEXT("Bad script size %i of %s"), ScriptSize, GetFullName());
        AllocateScript(ScriptSize);
    }
    INT iCode = 0;
    while (iCode < ScriptSize)
        SerializeExpr(iCode, Ar);
    if (Ar.IsLoading())
    {
        PreloadFields(this, Ar);
        Link(Ar, 1);
    }
    unguard;
}

// Allocates the script and fills it with zeros. Also allocates eight zero bytes behind its end, which stop
// code that runs too far.
void UStruct::AllocateScript(INT Size)
{
    constexpr INT Behind = 8;
    FDecodedScript::ForgetAll();
    Script.Empty(Size + Behind);
    Script.Add(Size);
    appMemzero(Script.GetData(), Size + Behind);
}

void UFunction::Serialize(FArchive& Ar)
{
    guard(UFunction::Serialize);
    UStruct::Serialize(Ar);
    if (Ar.Ver() < VerWithoutParmSizes)
        Ar << ParmsSize << iNative << NumParms << OperPrecedence << ReturnValueOffset << FunctionFlags;
    else
        Ar << iNative << OperPrecedence << FunctionFlags;
    if (FunctionFlags & FUNC_Net)
        Ar << RepOffset;
    if (!Ar.IsLoading())
        return;
    if (!GetOwnerClass())
        appThrowf(TEXT("%s belongs to no class"), GetFullName());
    LinkParameters();
    // Refuses a native function whose number belongs to a bytecode token, because tokens store their operands
    // in another way than function parameters.
    if (iNative && iNative < EX_FirstNative)
        appThrowf(TEXT("%s has the native number %i"), GetFullName(), iNative);
    VerifyScript();
    unguard;
}

void UState::Serialize(FArchive& Ar)
{
    guard(UState::Serialize);
    UStruct::Serialize(Ar);
    Ar << ProbeMask << IgnoreMask << LabelTableOffset << StateFlags;
    if (!Ar.IsLoading())
        return;
    if (GetSuperState()) // it may handle more events than when this class or state was compiled
        ProbeMask |= GetSuperState()->ProbeMask;
    VerifyScript();
    unguard;
}

// ---- Classes -----------------------------------------------------------------------------------------------

// Returns whether C++ can construct objects of the class. ClassConstructor points to the C++ function that
// does this. A script class uses the function of its closest native super class.
//
// A native class that is abstract in C++ has no function of its own, and inherits the pointer from its super
// class. That function would construct an object of the super class, with the wrong virtual functions. So
// objects can't be constructed if the native class has the same pointer as its super class.
static UBOOL IsConstructible(const UClass* Class)
{
    while (!Class->NativeSize && Class->GetSuperClass())
        Class = Class->GetSuperClass();
    const UClass* Super = Class->GetSuperClass();
    return !Super || Class->ClassConstructor != Super->ClassConstructor;
}

void UClass::Serialize(FArchive& Ar)
{
    guard(UClass::Serialize);
    UState::Serialize(Ar);
    // Refuses a class if objects have another size in its package than in C++, because native code and
    // existing objects rely on the size in C++. The size in C++ may be up to 7 bytes larger, because the
    // compiler can add padding at the end of an object.
    if (Ar.IsLoading() && NativeSize &&
        (Align(PropertiesSize, 8) < NativeSize || PropertiesSize > NativeSize))
        appThrowf(TEXT("%s has %i bytes in its package, but native code needs %i"), GetFullName(),
                  PropertiesSize, NativeSize);

    const UBOOL StoresClassWithin = Ar.Ver() >= VerWithClassWithin;
    if (!StoresClassWithin)
    {
        INT Unused = 0;
        Ar << Unused;
        SetFlags(RF_Public | RF_KeepUnref);
    }
    Ar << ClassFlags << ClassGuid << Dependencies << PackageImports;
    if (StoresClassWithin)
        Ar << ClassWithin << ClassConfigName;
    else
        ClassConfigName = NAME_System;

    if (Ar.IsLoading())
    {
        if (!IsConstructible(this))
            ClassFlags |= CLASS_Abstract;
        LoadDefaults(Ar);
        if (!StoresClassWithin)
            ClassWithin = UObject::StaticClass();
        FinishReload();
        return;
    }
    checktext(Defaults.Num() == GetPropertiesSize(), "Defaults.Num()==GetPropertiesSize()");
    if (Ar.IsSaving())
    {
        const FPackageValues Own(this), Inherited(GetSuperClass());
        SerializeTaggedProperties(Ar, Defaults.GetData(), GetSuperClass());
        return;
    }
    Defaults.CountBytes(Ar);
    SerializeBin(Ar, Defaults.GetData());
    for (const UProperty* P = PackageConfig.Num() ? ConfigLink : nullptr; P; P = P->ConfigLinkNext)
        for (INT i = 0; i < P->ArrayDim; i++)
            P->SerializeItem(Ar, PackageConfig.GetData() + P->Offset + i * P->ElementSize);
    unguardf((TEXT("(%s)"), GetFullName()));
}
