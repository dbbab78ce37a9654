// Construction, destruction and relations of fields, structs, functions, states and classes.

#include <algorithm>
#include "../Script/KvDecodedScript.h"
#include "../Script/KvFunctionCache.h"

// ---- Constructors of fields and classes --------------------------------------------------------------------

UField::UField(UField* InSuperField) : SuperField(InSuperField) {}

UStruct::UStruct(UStruct* InSuperStruct) : UField(InSuperStruct)
{
    PropertiesSize = InSuperStruct ? InSuperStruct->GetPropertiesSize() : 0;
    MinAlignment = InSuperStruct ? InSuperStruct->MinAlignment : 4;
    FriendlyName = GetFName();
}

UFunction::UFunction(UFunction* InSuperFunction) : UStruct(InSuperFunction) {}
UState::UState(UState* InSuperState)
    : UStruct(InSuperState)
    , IgnoreMask(~QWORD(0))
    , LabelTableOffset(NO_LABELS)
{
}
UEnum::UEnum(UEnum* InSuperEnum) : UField(InSuperEnum) {}
UConst::UConst(UConst* InSuperConst, const TCHAR* InValue) : UField(InSuperConst), Value(InValue) {}

// Initialises only ScriptTextCrc and ClassWithin. If this class replaces a native one, the other members
// already contain the values that must survive.
UClass::UClass() : ScriptTextCrc(0)
{
    if (!ClassWithin)
        ClassWithin = UObject::StaticClass();
}

// Creates a class while the program runs. If the package already has a class of the same name, the new class
// replaces it at the same address. The replaced class can be the one that was passed as the super class:
// InSuperClass then equals this. A class can't inherit from itself, so the new class gets no super class.
UClass::UClass(UClass* InSuperClass) : UState(InSuperClass != this ? InSuperClass : nullptr), ScriptTextCrc(0)
{
    guard(UClass::UClass);
    ClassWithin = InSuperClass ? InSuperClass->ClassWithin : UObject::StaticClass();
    if (!GetSuperClass())
        return;
    FArchive Ar;
    Link(Ar, 0);
    Defaults.Add(GetPropertiesSize());
    GetDefaultObject()->InitClassDefaultObject(this);
    Bind();
    unguardf((TEXT("(%s)"), GetFullName()));
}

// ---- Fields ------------------------------------------------------------------------------------------------

void UField::PostLoad()
{
    UObject::PostLoad();
    Bind();
}

void UField::AddCppProperty(UProperty* Property)
{
    GError->Log(TEXT("UField::AddCppProperty"));
}

UBOOL UField::MergeBools()
{
    return 1;
}

UClass* UField::GetOwnerClass()
{
    for (UObject* Object = this; Object; Object = Object->GetOuter())
        if (Object->GetClass() == UClass::StaticClass())
            return static_cast<UClass*>(Object);
    return nullptr;
}

INT UField::GetPropertiesSize()
{
    return 0;
}

UProperty* FindField(UStruct* Owner, const TCHAR* FieldName)
{
    guard(FindField);
    for (TFieldCursor<UProperty> It(Owner); It; ++It)
        if (appStricmp(It->GetName(), FieldName) == 0)
            return *It;
    return nullptr;
    unguard;
}

// ---- Structs, functions and states -------------------------------------------------------------------------

void UStruct::Destroy()
{
    FFunctionCache::Clear();
    FDecodedScript::ForgetAll();
    Script.Empty();
    UField::Destroy();
}

void UStruct::AddCppProperty(UProperty* Property)
{
    Property->Next = Children;
    Children = Property;
}

const TCHAR* UStruct::GetNameCPP()
{
    TCHAR* Result = appStaticString1024();
    appSprintf(Result, 1024, TEXT("F%s"), GetName());
    return Result;
}

UBOOL UFunction::MergeBools()
{
    return 0;
}

UProperty* UFunction::GetReturnProperty()
{
    for (TFieldCursor<UProperty> It(this); It && (It->PropertyFlags & PROP_Parm); ++It)
        if (It->PropertyFlags & PROP_ReturnParm)
            return *It;
    return nullptr;
}

// ---- Classes -----------------------------------------------------------------------------------------------

// Called after a class from a package has replaced the native class of the same name. Relinks the subclasses
// that weren't loaded from a package, because they still have the fields of the replaced class.
static void LinkNativeSubclasses(const UClass* Replaced)
{
    const auto IsNativeSubclass = [&](const UClass* Class)
    { return Class != Replaced && !Class->GetLinker() && Class->IsChildOf(Replaced); };
    FArchive Ar;
    for (UClass* Class : appFindClasses(IsNativeSubclass))
        Class->Link(Ar, 0);
}

void UClass::PostLoad()
{
    guard(UClass::PostLoad);
    checkthat(ClassWithin);
    UState::PostLoad();
    if (GetSuperClass())
        GetSuperClass()->ConditionalPostLoad();
    if (GetFlags() & RF_Native)
        LinkNativeSubclasses(this);
    unguardf((TEXT("(%s)"), GetFullName()));
}

void UClass::Destroy()
{
    guard(UClass::Destroy);
    ReplicatedElements.Empty();
    ReplicatedFields.Empty();
    Dependencies.Empty();
    PackageImports.Empty();
    DropDefaults();
    ExtraText.Empty();
    UState::Destroy();
    unguard;
}

// Swaps the contents of two classes: pointers to one of them then lead to the former contents of the other.
void UClass::SwapContents(UClass* Other)
{
    constexpr size_t Header = sizeof(UObject);
    BYTE *Mine = reinterpret_cast<BYTE*>(this), *Theirs = reinterpret_cast<BYTE*>(Other);
    std::swap_ranges(Mine + Header, Mine + sizeof(UClass), Theirs + Header);
    FFunctionCache::Clear();
    FDecodedScript::ForgetAll();
}

const TCHAR* UClass::GetNameCPP()
{
    UStruct* Struct = this;
    while (Struct && appStricmp(Struct->GetName(), TEXT("Actor")) != 0)
        Struct = Struct->GetSuperStruct();
    TCHAR* Result = appStaticString1024();
    appSprintf(Result, 1024, TEXT("%s%s"), Struct ? TEXT("A") : TEXT("U"), GetName());
    return Result;
}

UPackage* UClass::GetOuterUPackage() const
{
    return static_cast<UPackage*>(GetOuter());
}

void UClass::AddDependency(UClass* InClass, UBOOL InDeep)
{
    guard(UClass::AddDependency);
    for (FDependency& Dependency : Dependencies)
        if (Dependency.Class == InClass)
        {
            Dependency = FDependency(InClass, InDeep);
            return;
        }
    Dependencies.AddItem(FDependency(InClass, InDeep));
    unguard;
}

DWORD UClass::GetClassCRC()
{
    if (ScriptTextCrc == 0 && ScriptText)
        ScriptTextCrc = appStrCrc(*ScriptText->Text);
    return ScriptTextCrc ^ (GetSuperClass() ? GetSuperClass()->GetClassCRC() : 0);
}

FDependency::FDependency(UClass* InClass, UBOOL InDeep)
    : Class(InClass)
    , Deep(InDeep)
    , ClassCrc(InClass ? InClass->GetClassCRC() : 0)
{
}

UBOOL FDependency::IsUpToDate() const
{
    checktext(Class != nullptr, "Class!=NULL");
    return Class->GetClassCRC() == ClassCrc;
}
