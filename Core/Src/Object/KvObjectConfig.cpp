// Loads and saves config properties in ini files, and loads localised properties.

#include "Core.h"
#include "Object/KvTypedValue.h"
#include "Script/KvServerScript.h"

// ---- Ini files, sections and keys --------------------------------------------------------------------------

// Returns whether the object has its own section of settings. This section is in a file named after the
// object's package.
static UBOOL HasOwnSection(const UObject* Object)
{
    return Object->GetIndex() != INDEX_NONE && (Object->GetClass()->ClassFlags & CLASS_PerObjectConfig);
}

// Returns whether a package name can serve as a file name. Packages are untrusted: a name with a path or an
// extension could refer to any file.
static UBOOL IsFileName(const TCHAR* Name)
{
    for (; *Name; Name++)
        if (*Name == '.' || *Name == '\\' || *Name == '/' || *Name == ':')
            return 0;
    return 1;
}

static FString ConfigFile(const UObject* Object, const TCHAR* Filename)
{
    if (Filename)
        return Filename;
    const UBOOL IsOwn = HasOwnSection(Object) && Object->GetOuter() != UObject::GetTransientPackage();
    const TCHAR* Name = IsOwn ? Object->GetOuter()->GetName() : *Object->GetClass()->ClassConfigName;
    return IsFileName(Name) ? Name : TEXT("System");
}

static FString ConfigSection(const UObject* Object, UClass* Class, UProperty* Property)
{
    if (HasOwnSection(Object))
        return Object->GetName();
    return (Property->PropertyFlags & PROP_GlobalConfig ? Property->GetOwnerClass() : Class)->GetPathName();
}

// Returns the key for one element of a property in the settings: "Name", or "Name[Index]" for static arrays.
static FString ValueKey(const UProperty* Property, INT Index)
{
    return Property->ArrayDim == 1 ? FString(Property->GetName())
                                   : FString::Printf(TEXT("%s[%i]"), Property->GetName(), Index);
}

// ---- Loading settings and localised properties -------------------------------------------------------------

// Reads a value from a settings file. If it is invalid, keeps the old one, and logs the reason.
static void ReadSetting(const UProperty* Property, const FString& Value, const TCHAR* Section, void* Data)
{
    if (const FString Fault = appReadTypedValue(Property, Value, Data, PORT_Stored))
        GLog->Logf(NAME_Warning, TEXT("Setting ignored in [%s]: %s"), Section, *Fault);
}

// Loads a dynamic array from the settings, where each element has its own line. All these lines have the same
// key.
static void LoadArray(const UArrayProperty* Property, FArray& Array, const FString& Section,
                      const FString& File)
{
    const TMultiMap<FString, FString>* Pairs = GConfig->GetSectionPrivate(*Section, 0, 1, *File);
    if (!Pairs)
        return;
    // Copies of the values, because importing a value can look up a setting, which may move the settings in
    // memory.
    TArray<FString> Values;
    for (const auto& [Link, Key, Value] : *Pairs)
        if (Key == Property->GetName())
            Values.AddItem(Value);

    const UProperty* Inner = Property->Inner;
    Property->DestroyValue(&Array);
    Array.AddZeroed(Values.Num(), Inner->ElementSize);
    for (INT i = 0; i < Values.Num(); i++)
        ReadSetting(Inner, Values(i), *Section, static_cast<BYTE*>(Array.GetData()) + i * Inner->ElementSize);
}

// Returns whether a property is loaded from settings. Classes from servers can't load settings: they could
// read any setting by choosing the names of their members and objects.
static UBOOL ComesFromSettings(const UProperty* Property)
{
    return (Property->PropertyFlags & PROP_Config) && !Property->IsA(UMapProperty::StaticClass()) &&
           !appIsFromServer(Property);
}

void UObject::LoadConfig(UBOOL Propagate, UClass* InClass, const TCHAR* Filename)
{
    guard(UObject::LoadConfig);
    if (!InClass)
        InClass = Class;
    if (!(InClass->ClassFlags & CLASS_Config) || !GConfig)
        return;
    if (Propagate && InClass->GetSuperClass())
        LoadConfig(1, InClass->GetSuperClass(), Filename);

    const FString File = ConfigFile(this, Filename);
    for (TFieldCursor<UProperty> It(InClass); It; ++It)
    {
        if (!ComesFromSettings(*It))
            continue;
        const FString Section = ConfigSection(this, InClass, *It);
        BYTE* Data = reinterpret_cast<BYTE*>(this) + It->Offset;
        if (const UArrayProperty* Array = Cast<UArrayProperty>(*It))
        {
            LoadArray(Array, *reinterpret_cast<FArray*>(Data), Section, File);
            continue;
        }
        FString Value;
        for (INT i = 0; i < It->ArrayDim; i++)
            if (GConfig->GetString(*Section, *ValueKey(*It, i), Value, *File))
                ReadSetting(*It, Value, *Section, Data + i * It->ElementSize);
    }
    unguardf((TEXT("(%s)"), GetFullName()));
}

void UObject::LoadLocalized(UBOOL Propagate, UClass* InClass)
{
    guard(UObject::LoadLocalized);
    if (!InClass)
        InClass = Class;
    if (!(InClass->ClassFlags & CLASS_Localized) || GIsEditor)
        return;
    if (Propagate && InClass->GetSuperClass())
        LoadLocalized(1, InClass->GetSuperClass());

    const UObject* Owner = Index == INDEX_NONE ? InClass : this;
    const TCHAR* Package = Owner->GetOuter()->GetName();
    FString Text;
    for (TFieldCursor<UProperty> It(InClass); It; ++It)
    {
        if (!(It->PropertyFlags & PROP_Localized))
            continue;
        for (INT i = 0; i < It->ArrayDim; i++)
            if (FindLocalized(Text, Owner->GetName(), *ValueKey(*It, i), Package) && Text.Len())
                ReadSetting(*It, Text, Owner->GetName(),
                            reinterpret_cast<BYTE*>(this) + It->Offset + i * It->ElementSize);
    }
    unguardf((TEXT("(%s)"), GetFullName()));
}

// ---- Saving and resetting settings -------------------------------------------------------------------------

// Returns how values of this property are written, so that loading gives the same values. A string has a line of
// its own and is written as it is. Names, and strings in structs, can need quotes and escaped characters.
static INT GetPortFlags(const UProperty* Property)
{
    return Property->IsA(UStrProperty::StaticClass()) ? 0 : PORT_Exact;
}

void appSaveSetting(const TCHAR* Section, const TCHAR* Key, const TCHAR* Value, const TCHAR* Filename)
{
    FString Old;
    if (GConfig->GetString(Section, Key, Old, Filename) && Old == Value && appStrcmp(*Old, Value) != 0)
        GConfig->SetString(Section, Key, TEXT(""), Filename); // or the old letter case would stay
    GConfig->SetString(Section, Key, Value, Filename);
}

static void SaveArray(const UArrayProperty* Property, FArray& Array, TMultiMap<FString, FString>& Pairs)
{
    const FString Key = Property->GetName();
    const UProperty* Inner = Property->Inner;
    Pairs.Remove(Key);
    for (INT i = 0; i < Array.Num(); i++)
    {
        // Writes all members of an element that is a struct. ExportTextItem normally leaves out members that
        // equal the default value. It writes all of them if the value and the default value have the same
        // address, so the element's address is passed for both.
        BYTE* Element = static_cast<BYTE*>(Array.GetData()) + i * Inner->ElementSize;
        FString Value;
        Inner->ExportTextItem(Value, Element, Element, GetPortFlags(Inner));
        Pairs.Add(Key, Value);
    }
}

static void ReloadDefaults(UClass* Base)
{
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (UClass* Class = static_cast<UClass*>(*It); Class->IsChildOf(Base))
            Class->GetDefaultObject()->LoadConfig(1);
}

void UObject::SaveConfig(DWORD Flags, const TCHAR* Filename)
{
    guard(UObject::SaveConfig);
    const FString File = ConfigFile(this, Filename);
    for (TFieldCursor<UProperty> It(Class); It; ++It)
    {
        if ((It->PropertyFlags & Flags) != Flags)
            continue;
        const FString Section = ConfigSection(this, Class, *It);
        if (It->IsA(UArrayProperty::StaticClass()) || It->IsA(UMapProperty::StaticClass()))
        {
            TMultiMap<FString, FString>* Sec = GConfig->GetSectionPrivate(*Section, 1, 0, *File);
            checkthat(Sec);
            BYTE* Data = reinterpret_cast<BYTE*>(this) + It->Offset;
            if (const UArrayProperty* Array = Cast<UArrayProperty>(*It))
                SaveArray(Array, *reinterpret_cast<FArray*>(Data), *Sec);
            else
                Sec->Remove(It->GetName());
            continue;
        }
        BYTE* Object = reinterpret_cast<BYTE*>(this);
        for (INT i = 0; i < It->ArrayDim; i++)
        {
            FString Value;
            It->ExportText(i, Value, Object, Object, GetPortFlags(*It));
            appSaveSetting(*Section, *ValueKey(*It, i), *Value, *File);
        }
    }
    GConfig->Flush(0);

    // Reloads the settings of all classes that share this section of the ini file.
    UClass* Base = Class;
    while (Base->GetSuperClass() && (Base->GetSuperClass()->ClassFlags & CLASS_Config))
        Base = Base->GetSuperClass();
    ReloadDefaults(Base);
    unguardf((TEXT("(%s)"), GetFullName()));
}

void UObject::ResetConfig(UClass* Class)
{
    guard(UObject::ResetConfig);
    const TCHAR* DefaultFile = Class->ClassConfigName == NAME_System ? TEXT("Default.ini")
                               : Class->ClassConfigName == NAME_User ? TEXT("DefUser.ini")
                                                                     : nullptr;
    if (!DefaultFile)
        return;

    const FString Section = Class->GetPathName();
    if (const auto* Shipped = GConfig->GetSectionPrivate(*Section, 0, 1, DefaultFile))
    {
        // A copy, because loading another ini file can move this file's settings in memory.
        const TMultiMap<FString, FString> Defaults = *Shipped;
        auto* Live = GConfig->GetSectionPrivate(*Section, 1, 0, *Class->ClassConfigName);
        for (const auto& [Link, Key, Value] : Defaults)
            Live->Remove(Key);
        for (const auto& [Link, Key, Value] : Defaults)
            Live->Add(Key, Value);
    }
    ReloadDefaults(Class);
    for (FObjectCursor It(Class); It; ++It)
    {
        It->LoadConfig(1);
        It->PostEditChange();
    }
    unguardf((TEXT("(%s)"), Class->GetFullName()));
}
