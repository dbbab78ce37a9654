// Default values of classes: loads them from packages and settings, and passes changed ones on to subclasses
// and existing objects.

#include "Object/KvClassDefaults.h"

#include <algorithm>
#include "Core.h"

// ---- Default values from packages and settings -------------------------------------------------------------

UBOOL FindClassSetting(const UClass* Class, const TCHAR* Key, FString& Value)
{
    for (; Class; Class = Class->GetSuperClass())
        if (GConfig->GetString(Class->GetPathName(), Key, Value))
            return 1;
    return 0;
}

// Swaps the values of a property. Booleans share words with their neighbours, so only their own bits are
// swapped.
static void SwapValues(const UProperty* Property, BYTE* A, BYTE* B)
{
    const UBoolProperty* Bool = Cast<UBoolProperty>(Property);
    if (!Bool)
    {
        std::swap_ranges(A, A + Property->GetSize(), B);
        return;
    }
    for (INT i = 0; i < Bool->ArrayDim; i++)
    {
        DWORD &First = reinterpret_cast<DWORD*>(A)[i], &Second = reinterpret_cast<DWORD*>(B)[i];
        const DWORD Differs = (First ^ Second) & Bool->BitMask;
        First ^= Differs;
        Second ^= Differs;
    }
}

static void SwapConfig(UClass* Class)
{
    if (!Class || !Class->PackageConfig.Num())
        return;
    for (const UProperty* P = Class->ConfigLink; P; P = P->ConfigLinkNext)
        SwapValues(P, Class->Defaults.GetData() + P->Offset, Class->PackageConfig.GetData() + P->Offset);
}

FPackageValues::FPackageValues(UClass* InClass) : Class(InClass)
{
    SwapConfig(Class);
}

FPackageValues::~FPackageValues()
{
    SwapConfig(Class);
}

static void CopyConfig(const UClass* Class, TArray<BYTE>& To, const TArray<BYTE>& From)
{
    for (const UProperty* P = Class->ConfigLink; P; P = P->ConfigLinkNext)
        P->CopyCompleteValue(To.GetData() + P->Offset, From.GetData() + P->Offset);
}

static void EmptyConfig(const UClass* Class, TArray<BYTE>& Values)
{
    for (const UProperty* P = Values.Num() ? Class->ConfigLink : nullptr; P; P = P->ConfigLinkNext)
        P->DestroyValue(Values.GetData() + P->Offset);
    Values.Empty();
}

void UClass::DropDefaults()
{
    EmptyConfig(this, PackageConfig);
    if (Defaults.Num())
        ExitProperties(Defaults.GetData(), this);
    Defaults.Empty();
}

void UClass::InitDefaults()
{
    checktext(GetPropertiesSize() >= INT(sizeof(UObject)), "GetPropertiesSize()>=sizeof(UObject)");
    checktext(!GetSuperClass() || !(GetSuperClass()->GetFlags() & RF_NeedLoad),
              "!GetSuperClass() || !(GetSuperClass()->GetFlags()&RF_NeedLoad)");
    DropDefaults();
    Defaults.Add(GetPropertiesSize());
    GetDefaultObject()->InitClassDefaultObject(this);
    if (const UClass* Parent = GetSuperClass(); Parent && Parent->PackageConfig.Num())
        CopyConfig(Parent, Defaults, Parent->PackageConfig);
}

void UClass::LoadDefaults(FArchive& Ar)
{
    InitDefaults();
    SerializeTaggedProperties(Ar, Defaults.GetData(), GetSuperClass());
    ApplySettings();
    UniqueNameCounter = 0;
}

void UClass::ApplySettings()
{
    if (GIsEditor && GConfig && ConfigLink)
    {
        EmptyConfig(this, PackageConfig);
        PackageConfig.AddZeroed(Defaults.Num());
        CopyConfig(this, PackageConfig, Defaults);
        // If the package stores the same value for this class and its super class, this class takes the super
        // class's current value, which may come from settings.
        const UClass* Parent = GetSuperClass();
        for (const UProperty* P = Parent && Parent->PackageConfig.Num() ? Parent->ConfigLink : nullptr; P;
             P = P->ConfigLinkNext)
            for (INT i = 0; i < P->ArrayDim; i++)
                if (P->Matches(Defaults.GetData(), Parent->PackageConfig.GetData(), i))
                {
                    const INT Position = P->Offset + i * P->ElementSize;
                    P->CopySingleValue(Defaults.GetData() + Position, Parent->Defaults.GetData() + Position);
                }
    }
    GetDefaultObject()->LoadConfig();
    GetDefaultObject()->LoadLocalized();
}

// ---- Passing changes to subclasses and objects -------------------------------------------------------------

// The position of one value in the memory of an object. This is the value of a property or, if the property
// is a static array, one element of the array.
struct FElement
{
    UProperty* Property;
    INT Offset;

    UBOOL IsSame(const BYTE* A, const BYTE* B) const { return IsSameValue(Property, A + Offset, B + Offset); }
    void Copy(BYTE* To, const BYTE* From) const { Property->CopySingleValue(To + Offset, From + Offset); }
};

// Returns which default values of a class differ between the memory blocks Old and New. Each element of a
// static array counts as a value of its own. Leaves out properties that aren't stored in files.
static TArray<FElement> FindChanges(const UClass* Class, const BYTE* Old, const BYTE* New, UBOOL IsConfig)
{
    TArray<FElement> Changes;
    for (UProperty* P = IsConfig ? Class->ConfigLink : Class->PropertyLink; P;
         P = IsConfig ? P->ConfigLinkNext : P->PropertyLinkNext)
        for (INT i = 0; i < P->ArrayDim && !(P->PropertyFlags & (PROP_Native | PROP_Transient)); i++)
            if (const FElement Element{P, P->Offset + i * P->ElementSize}; !Element.IsSame(Old, New))
                Changes.AddItem(Element);
    return Changes;
}

// Passes changed default values of a class on to one of its subclasses or objects, whose values are in Data.
// Old and New are the values of the class before and after the change. A value in Data is replaced by the new
// one only if it still equals the old one. Otherwise the subclass or object has a value of its own, and keeps
// it. Returns the elements that were replaced.
static TArray<FElement> ApplyChanges(BYTE* Data, const TArray<FElement>& Changes, const BYTE* Old,
                                     const BYTE* New)
{
    TArray<FElement> Applied;
    for (const FElement& Element : Changes)
        if (Element.IsSame(Data, Old))
        {
            Element.Copy(Data, New);
            Applied.AddItem(Element);
        }
    return Applied;
}

std::function<void(const UClass*, const std::function<void(UObject*)>&)> GUpdateRecordedObjects;

// Passes changed default values on to the subclasses and objects that still have the old ones. Values is
// UClass::Defaults or UClass::PackageConfig.
static void PropagateValues(UClass* Class, TArray<BYTE> UClass::*Values, const TArray<BYTE>& Old,
                            const TMap<UClass*, INT>& Recompiled)
{
    const UBOOL IsConfig = Values == &UClass::PackageConfig;
    const BYTE* New = (Class->*Values).GetData();
    TMap<UClass*, TArray<FElement>> Changes;
    if (!New || !Old.Num() || !Changes.Set(Class, FindChanges(Class, Old.GetData(), New, IsConfig)).Num())
        return;
    for (UClass* Subclass :
         appFindClasses([&](const UClass* It) { return It != Class && It->IsChildOf(Class); }))
    {
        const TArray<FElement>* Inherited = Changes.Find(Subclass->GetSuperClass());
        if (!Inherited || Recompiled.Find(Subclass) || !(Subclass->*Values).Num())
            continue;
        const TArray<FElement> Applied =
            ApplyChanges((Subclass->*Values).GetData(), *Inherited, Old.GetData(), New);
        Changes.Set(Subclass, Applied);
    }
    if (IsConfig)
        return;
    const TScopedValue<FTransactionBase*> NoUndo(GUndo, nullptr);
    for (FObjectCursor It(Class); It; ++It)
        if (const TArray<FElement>* Inherited = Changes.Find(It->GetClass());
            Inherited && ApplyChanges(reinterpret_cast<BYTE*>(*It), *Inherited, Old.GetData(), New).Num())
            It->PostEditChange();
    for (const auto& Change : Changes)
        if (GUpdateRecordedObjects && Change.Value.Num())
            GUpdateRecordedObjects(
                Change.Key, [&](UObject* Object)
                { ApplyChanges(reinterpret_cast<BYTE*>(Object), Change.Value, Old.GetData(), New); });
}

void PropagateDefaults(UClass* Class, const TArray<BYTE>& Old, const TArray<BYTE>& OldPackageConfig,
                       const TMap<UClass*, INT>& Recompiled)
{
    guard(PropagateDefaults);
    PropagateValues(Class, &UClass::PackageConfig, OldPackageConfig, Recompiled);
    PropagateValues(Class, &UClass::Defaults, Old, Recompiled);
    unguardf((TEXT("(%s)"), Class->GetFullName()));
}

UBOOL HasUnsavedDefaults(const UClass* Class)
{
    while (Class && !(Class->GetFlags() & RF_UnsavedDefault))
        Class = Class->GetSuperClass();
    return Class != nullptr;
}

FDefaultsChange::FDefaultsChange(UClass* InClass) : Class(InClass)
{
    Old.AddZeroed(Class->Defaults.Num());
    UObject::InitProperties(Old.GetData(), Old.Num(), Class, nullptr, 0);
    OldPackageConfig.AddZeroed(Class->PackageConfig.Num());
    if (OldPackageConfig.Num())
        CopyConfig(Class, OldPackageConfig, Class->PackageConfig);
}

FDefaultsChange::~FDefaultsChange()
{
    EmptyConfig(Class, OldPackageConfig);
    UObject::ExitProperties(Old.GetData(), Class);
}

// Passes the changed default values on to subclasses and objects. Also copies changed config properties to
// PackageConfig, which is saved with the package.
void FDefaultsChange::Finish()
{
    for (const FElement& Element : FindChanges(Class, Old.GetData(), Class->Defaults.GetData(), 0))
    {
        Element.Property->SetFlags(RF_UnsavedDefault);
        Class->SetFlags(RF_UnsavedDefault);
    }
    if (Class->PackageConfig.Num())
        for (const FElement& Element : FindChanges(Class, Old.GetData(), Class->Defaults.GetData(), 1))
            Element.Copy(Class->PackageConfig.GetData(), Class->Defaults.GetData());
    PropagateDefaults(Class, Old, OldPackageConfig, {});
}
