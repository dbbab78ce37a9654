// Native functions for objects and classes: creation, tests, properties by name, settings, loading.

#include "Object/KvTypedValue.h"
#include "Script/KvNativeFunction.h"
#include "Script/KvNativeMade.h"
#include "Script/KvServerScript.h"

// ---- Creating and loading objects --------------------------------------------------------------------------

// Returns whether a new object may replace an existing one of the same name. It can't replace classes and
// their fields, linkers, and objects with state code, because running script may be using them.
static UBOOL MayReplace(const UObject* Old)
{
    return !Old->IsA(UField::StaticClass()) && !Old->IsA(ULinker::StaticClass()) && !Old->GetStateFrame();
}

// Returns whether objects of this class are parts of the program itself. These are classes and their members,
// the linkers that read package files, and subsystems such as render devices. Script from servers can't
// create such objects.
static UBOOL IsInternalClass(const UClass* Class)
{
    return Class && (Class->IsChildOf(UField::StaticClass()) || Class->IsChildOf(ULinker::StaticClass()) ||
                     Class->IsChildOf(USubsystem::StaticClass()));
}

const FNativeMadeClass* FNativeMadeClass::Last = nullptr;

UBOOL FNativeMadeClass::Includes(const UClass* Class)
{
    for (const FNativeMadeClass* It = Last; It && Class; It = It->Next)
        if (Class->IsChildOf(It->Class))
            return 1;
    return 0;
}

void UObject::execNew(FFrame& Stack, void* Result)
{
    // An object's outer is the object that contains it. If the script doesn't name an outer, the object that
    // runs the script becomes the outer. A class's default object can't contain others, because it isn't in
    // the object table. In this case, the new object goes into the transient package.
    UObject* InOuter = Stack.Parm<UObject*>(Index == INDEX_NONE ? nullptr : this);
    const FName InName = Stack.Parm<FName>();
    const DWORD Flags = Stack.Parm<INT>();
    UClass* InClass = Stack.Parm<UClass*>();

    constexpr DWORD AllowedFlags =
        RF_Undoable | RF_Public | RF_Transient | RF_SkipClient | RF_SkipServer | RF_SkipEditor;
    if (Flags & ~AllowedFlags)
        Stack.Logf(TEXT("new: Flags %08X not allowed"), Flags & ~AllowedFlags);
    if (!InOuter)
        InOuter = GetTransientPackage();

    UObject*& Made = *static_cast<UObject**>(Result);
    const UObject* Old = InName == NAME_None ? nullptr : FindByName(InClass, InOuter, InName);
    Made = nullptr;
    if (Old &&
        (!MayReplace(Old) || appRefuseServerScript(Stack, EScriptArea::Engine, TEXT("Replacing an object"))))
        return Stack.Logf(TEXT("new: %s can't be replaced"), Old->GetFullName());
    if (IsInternalClass(InClass) && appRefuseServerScript(Stack, EScriptArea::Engine, InClass->GetName()))
        return;
    if (FNativeMadeClass::Includes(InClass))
        return Stack.Logf(TEXT("new: Objects of class %s come from the engine, and actors from Spawn"),
                          InClass->GetName());
    Made = StaticConstructObject(InClass, InOuter, InName, Flags & AllowedFlags, nullptr, &Stack);
}

// Loads an object by its name. Refuses two things to script from servers. A name with a colon refers to a
// setting that contains the object's name, so the result would reveal the setting. Private objects, such as
// the actors of the entry level, belong to the program itself.
KV_FUNCTION(UObject*, UObject, DynamicLoadObject,
            (FFrame & Stack, const FString& ObjectName, UClass* ObjectClass, UBOOL MayFail))
{
    FMallocTag Tag(TEXT("DynamicLoadObject"));
    if (ObjectName.InStr(TEXT(":")) >= 0 &&
        appRefuseServerScript(Stack, EScriptArea::Settings, TEXT("DynamicLoadObject")))
        return nullptr;
    UObject* Found = StaticLoadObject(ObjectClass, nullptr, *ObjectName, nullptr,
                                      LOAD_NoWarnDevice | (MayFail ? LOAD_NoLogLine : LOAD_None));
    const UBOOL IsPrivate = Found && !(Found->GetFlags() & RF_Public);
    return IsPrivate && appRefuseServerScript(Stack, EScriptArea::Engine, TEXT("DynamicLoadObject")) ? nullptr
                                                                                                     : Found;
}

// ---- Comparisons, class tests and enum names ---------------------------------------------------------------

KV_FORMULA(UBOOL, UObject, EqualEqual_ObjectObject, (const UObject* A, const UObject* B), A == B)
KV_FORMULA(UBOOL, UObject, NotEqual_ObjectObject, (const UObject* A, const UObject* B), A != B)
KV_FORMULA(UBOOL, UObject, ClassIsChildOf, (const UClass* Test, const UClass* Parent),
           Test && Test->IsChildOf(Parent))

KV_FUNCTION(UBOOL, UObject, IsA, (FName ClassName))
{
    const UClass* It = Class;
    while (It && It->GetFName() != ClassName)
        It = It->GetSuperClass();
    return It != nullptr;
}

static FName GetEnumName(const UEnum* Enum, INT Index)
{
    return Enum && Enum->Names.IsValidIndex(Index) ? Enum->Names(Index) : FName(NAME_None);
}
KV_FORMULA(FName, UObject, GetEnum, (const UObject* E, INT i), GetEnumName(Cast<UEnum>(E), i))

// ---- Properties by name ------------------------------------------------------------------------------------

static UProperty* FindPublicProperty(const UObject* Object, const FString& Name)
{
    UProperty* Property = FindField(Object->GetClass(), *Name);
    return Property && (Property->GetFlags() & RF_Public) ? Property : nullptr;
}

KV_FUNCTION(FString, UObject, GetPropertyText, (const FString& PropName))
{
    FString Text;
    if (const UProperty* Property = FindPublicProperty(this, PropName))
    {
        // ExportText compares the value with that of a second object, and normally writes nothing if both are
        // equal. Passing this object twice switches the comparison off, so the value is always written.
        BYTE* Data = reinterpret_cast<BYTE*>(this);
        Property->ExportText(0, Text, Data, Data, PORT_Localized);
    }
    return Text;
}

// Returns whether script may change the property with SetPropertyText. No script can change const properties.
// Script from a server also can't change the default values of classes, and members with the flag
// PROP_Guarded. An example is the line that the player types into the console: the console runs it as a
// command, with the player's permissions.
static UBOOL MaySetText(FFrame& Stack, const UObject* Object, const UProperty* Property)
{
    const UBOOL IsProtected = Object->GetIndex() == INDEX_NONE || (Property->PropertyFlags & PROP_Guarded);
    return !(Property->PropertyFlags & PROP_Const) &&
           !(IsProtected && appRefuseServerScript(Stack, EScriptArea::Settings, TEXT("SetPropertyText")));
}

KV_FUNCTION(void, UObject, SetPropertyText,
            (FFrame & Stack, const FString& PropName, const FString& PropValue))
{
    const UProperty* Property = FindPublicProperty(this, PropName);
    if (!Property || !MaySetText(Stack, this, Property))
        return;
    BYTE* Value = reinterpret_cast<BYTE*>(this) + Property->Offset;
    const FString Fault = appReadTypedValue(Property, PropValue, Value);
    if (!Fault)
        return;
    // A text that only begins with a value sets it, too: "2.500000", the text of a float, sets an int to 2.
    FValueCopy New(Property, Value);
    if (Property->ImportText(*PropValue, New.Get(), PORT_Localized))
        Property->CopySingleValue(Value, New.Get());
    else
        GLog->Log(NAME_ScriptWarning, *Fault);
}

// ---- Settings ----------------------------------------------------------------------------------------------

KV_FUNCTION(void, UObject, SaveConfig, (FFrame & Stack))
{
    if (!appRefuseServerScript(Stack, EScriptArea::Settings, TEXT("SaveConfig")))
        SaveConfig();
}

KV_FUNCTION(void, UObject, StaticSaveConfig, (FFrame & Stack))
{
    if (!appRefuseServerScript(Stack, EScriptArea::Settings, TEXT("StaticSaveConfig")))
        Class->GetDefaultObject()->SaveConfig();
}

KV_FUNCTION(void, UObject, ResetConfig, (FFrame & Stack))
{
    if (!appRefuseServerScript(Stack, EScriptArea::Settings, TEXT("ResetConfig")))
        ResetConfig(Class);
}

KV_FORMULA(FString, UObject, GetLanguage, (), UObject::GetLanguage())
