// Registration of native classes.
//
// The static initialisers of a code module build its class objects, possibly before the object system has
// started. These class objects wait in a list for the next registration pass. Until then, their name and
// outer fields hold pointers to texts.

#include "KvSlotText.h"

// Brings native class objects into the object system in two stages. The constructors store plain
// values and text pointers, and normally chain the object into GAutoRegister, with _LinkerIndex as
// the link. ProcessRegistrants later empties this chain and registers its objects. Each Register
// override relies on the one of its base, so the name and package exist before UClass::Register
// builds the defaults and links the properties. The texts must stay valid until then.
UObject::UObject(ENativeConstructor, UClass* InClass, const TCHAR* InName, const TCHAR* InPackageName,
                 DWORD InFlags)
    : Index(INDEX_NONE)
    , HashNext(nullptr)
    , StateFrame(nullptr)
    , _Linker(nullptr)
    , ObjectFlags(InFlags | RF_Native)
    , Class(InClass)
{
    checkthat(!GObjNoRegister);
    StoreTextPointer(Name, InName);
    StoreTextPointer(Outer, InPackageName);
    // StaticClass() is UObject's own class here. So a UClass object, whose class is UClass, waits
    // in the list even if the object system is running.
    if (GObjInitialized && InClass == StaticClass())
    {
        Register();
        return;
    }
    // Puts the object in front of the list. The cast keeps the whole address only if pointers have
    // 32 bits.
    _LinkerIndex = INT(reinterpret_cast<uintptr_t>(GAutoRegister));
    GAutoRegister = this;
}

// Takes no class and doesn't set Class. Likewise, the matching UField and UClass constructors
// don't set SuperField and ClassWithin. Once the object system is running, the object is neither
// queued nor registered here.
UObject::UObject(EStaticConstructor, const TCHAR* InName, const TCHAR* InPackageName, DWORD InFlags)
    : Index(INDEX_NONE)
    , HashNext(nullptr)
    , StateFrame(nullptr)
    , _Linker(nullptr)
    , _LinkerIndex(INDEX_NONE)
    , ObjectFlags(InFlags | RF_Native)
{
    StoreTextPointer(Name, InName);
    StoreTextPointer(Outer, InPackageName);
    if (!GObjInitialized)
    {
        _LinkerIndex = INT(reinterpret_cast<uintptr_t>(GAutoRegister));
        GAutoRegister = this;
    }
}

void UObject::ProcessRegistrants()
{
    guard(UObject::ProcessRegistrants);
    // -1 marks a running pass. Registration calls the static constructors of classes, and a nested
    // call from there must not empty GObjRegistrants during the loop below.
    if (GObjRegisterCount == -1)
        return;
    GObjRegisterCount = -1;
    FMallocTag Tag(TEXT("ProcessRegistrants"));

    // Moves the chain to an array first, because Register overwrites the links. If A, B and C were
    // constructed in this order, the array holds C, B, A.
    while (GAutoRegister)
    {
        GObjRegistrants.AddItem(GAutoRegister);
        GAutoRegister = reinterpret_cast<UObject*>(uintptr_t(GAutoRegister->_LinkerIndex));
    }
    // A super class may come after its subclass in the array. UField::Register then registers it
    // early, so it can be done already when its turn comes.
    for (INT i = 0; i < GObjRegistrants.Num(); i++)
        GObjRegistrants(i)->ConditionalRegister();
    GObjRegistrants.Empty();
    checkthat(!GAutoRegister);
    GObjRegisterCount = 1;
    unguard;
}

void UObject::Register()
{
    guard(UObject::Register);
    checkthat(GObjInitialized);
    // Fetches the text before Name is overwritten. Register must run only once per object, because
    // afterwards Name and Outer no longer hold text pointers.
    const TCHAR* InName = LoadTextPointer(Name);
    Outer = CreatePackage(nullptr, LoadTextPointer(Outer));
    Name = FName(InName);
    Name.Respell(InName);
    _LinkerIndex = INDEX_NONE;
    if (!Outer)
        GError->Logf(TEXT("Autoregistered object %s is unpackaged"), GetFullName());
    if (Name == NAME_None)
        GError->Logf(TEXT("Autoregistered object %s has invalid name"), GetFullName());
    // Must come before AddObject, or the search could find this object itself.
    if (FindByName(nullptr, Outer, Name))
        GError->Logf(TEXT("Autoregistered object %s already exists"), GetFullName());
    AddObject(INDEX_NONE);
    unguard;
}

UField::UField(ENativeConstructor, UClass* InClass, const TCHAR* InName, const TCHAR* InPackageName,
               DWORD InFlags, UField* InSuperField)
    : UObject(E_NativeConstructor, InClass, InName, InPackageName, InFlags)
    , SuperField(InSuperField)
    , Next(nullptr)
    , HashNext(nullptr)
{
}

UField::UField(EStaticConstructor, const TCHAR* InName, const TCHAR* InPackageName, DWORD InFlags)
    : UObject(E_StaticConstructor, InName, InPackageName, InFlags)
    , Next(nullptr)
    , HashNext(nullptr)
{
}

// Returns only when the super field is registered too. So UClass::Register finds a finished super
// class after this call.
void UField::Register()
{
    guard(UField::Register);
    UObject::Register();
    if (SuperField)
        SuperField->ConditionalRegister();
    unguard;
}

void UStruct::InitNative(INT InSize)
{
    ScriptText = nullptr;
    Children = nullptr;
    PropertiesSize = InSize;
    MinAlignment = 4;
    // The object's name is still a text pointer here, so UStruct::Register sets the real value.
    FriendlyName = NAME_None;
    TextPos = Line = 0;
    RefLink = nullptr;
    StructLink = nullptr;
    ArrayLink = PropertyLink = ConfigLink = ConstructorLink = nullptr;
}

UStruct::UStruct(ENativeConstructor, INT InSize, UClass* InClass, const TCHAR* InName,
                 const TCHAR* InPackageName, DWORD InFlags, UField* InSuperField)
    : UField(E_NativeConstructor, InClass, InName, InPackageName, InFlags, InSuperField)
{
    InitNative(InSize);
}

UStruct::UStruct(EStaticConstructor, INT InSize, const TCHAR* InName, const TCHAR* InPackageName,
                 DWORD InFlags)
    : UField(E_StaticConstructor, InName, InPackageName, InFlags)
{
    InitNative(InSize);
}

void UStruct::Register()
{
    guard(UStruct::Register);
    UField::Register();
    FriendlyName = GetFName();
    unguard;
}

UState::UState(ENativeConstructor, INT InSize, UClass* InClass, const TCHAR* InName,
               const TCHAR* InPackageName, DWORD InFlags, UField* InSuperField)
    : UStruct(E_NativeConstructor, InSize, InClass, InName, InPackageName, InFlags, InSuperField)
    , ProbeMask(0)
    , IgnoreMask(~QWORD(0))
    , StateFlags(0)
    , LabelTableOffset(NO_LABELS)
    , VfHash{}
{
}

UState::UState(EStaticConstructor, INT InSize, const TCHAR* InName, const TCHAR* InPackageName, DWORD InFlags)
    : UStruct(E_StaticConstructor, InSize, InName, InPackageName, InFlags)
    , ProbeMask(0)
    , IgnoreMask(~QWORD(0))
    , StateFlags(0)
    , LabelTableOffset(NO_LABELS)
    , VfHash{}
{
}

// A class may pass itself as its super class to say that it has none. If SuperField pointed back
// to the class, walks up the super classes would never end. NativeSize keeps the C++ size, because
// loading a package recomputes PropertiesSize and then compares the two.
UClass::UClass(ENativeConstructor, DWORD InSize, DWORD InClassFlags, UClass* InSuperClass,
               UClass* InWithinClass, FGuid InGuid, const TCHAR* InNameStr, const TCHAR* InPackageName,
               const TCHAR* InConfigName, DWORD InFlags, void (*InClassConstructor)(void*),
               void (UObject::*InClassStaticConstructor)())
    : UState(E_NativeConstructor, InSize, StaticClass(), InNameStr, InPackageName, InFlags,
             InSuperClass != this ? InSuperClass : nullptr)
    , ClassFlags(InClassFlags | CLASS_Parsed | CLASS_Compiled)
    , UniqueNameCounter(0)
    , ClassGuid(InGuid)
    , ClassWithin(InWithinClass)
    , ScriptTextCrc(0)
    , NativeSize(InSize)
    , ClassConstructor(InClassConstructor)
    , ClassStaticConstructor(InClassStaticConstructor)
    , LoadedLayout(0)
{
    StoreTextPointer(ClassConfigName, InConfigName);
}

UClass::UClass(EStaticConstructor, DWORD InSize, DWORD InClassFlags, FGuid InGuid, const TCHAR* InNameStr,
               const TCHAR* InPackageName, const TCHAR* InConfigName, DWORD InFlags,
               void (*InClassConstructor)(void*), void (UObject::*InClassStaticConstructor)())
    : UState(E_StaticConstructor, InSize, InNameStr, InPackageName, InFlags)
    , ClassFlags(InClassFlags | CLASS_Parsed | CLASS_Compiled)
    , UniqueNameCounter(0)
    , ClassGuid(InGuid)
    , ScriptTextCrc(0)
    , NativeSize(InSize)
    , ClassConstructor(InClassConstructor)
    , ClassStaticConstructor(InClassStaticConstructor)
    , LoadedLayout(0)
{
    StoreTextPointer(ClassConfigName, InConfigName);
}

void UClass::Register()
{
    guard(UClass::Register);
    const TCHAR* InConfigName = LoadTextPointer(ClassConfigName);
    // Replaces the text pointer, so that nothing called by UStruct::Register takes it for an
    // FName.
    ClassConfigName = NAME_None;
    UStruct::Register();
    ClassConfigName = FName(InConfigName);

    Defaults.Empty(GetPropertiesSize());
    Defaults.Add(GetPropertiesSize());
    GetDefaultObject()->InitClassDefaultObject(this);
    UClass* SuperClass = GetSuperClass();
    // A class without a static constructor of its own has the same pointer as its super class.
    // Calling it would repeat the super class's set-up for this class.
    if (!SuperClass || ClassStaticConstructor != SuperClass->ClassStaticConstructor)
        (GetDefaultObject()->*ClassStaticConstructor)();
    // The super class has already merged the flags of its own super class, so one step covers all
    // ancestors.
    if (SuperClass)
        ClassFlags |= SuperClass->ClassFlags & CLASS_Inherit;

    FArchive Ar;
    // Runs after the static constructor, so that properties added there are linked too. Passing 0
    // keeps their C++ offsets.
    Link(Ar, 0);
    ApplySettings();
    // ClassNameText also works if the failure came before the class had its FName.
    unguardf((TEXT("(%s)"), ClassNameText(this)));
}
