// Allocation, replacement, construction and destruction of objects.

#include <optional>
#include "KvClassReload.h"
#include "KvSlotText.h"

// ---- Constructors ------------------------------------------------------------------------------------------

// StaticAllocateObject has already filled the members of class UObject, so this constructor only sets the
// pointer to the virtual table.
UObject::UObject() {}

UObject::UObject(const UObject& Src) : FUnknown()
{
    checkthat(&Src);
    if (Src.Class != Class)
        GError->Logf(TEXT("Attempt to copy-construct %s from %s"), GetFullName(), Src.GetFullName());
}

UObject& UObject::operator=(const UObject& Src)
{
    checkthat(&Src);
    if (Src.Class != Class)
        GError->Logf(TEXT("Attempt to assign %s from %s"), GetFullName(), Src.GetFullName());
    return *this;
}

UObject::UObject(EInPlaceConstructor, UClass* InClass, UObject* InOuter, FName InName, DWORD InFlags)
{
    StaticAllocateObject(InClass, InOuter, InName, InFlags, nullptr, GError, this);
}

void UObject::InternalConstructor(void* Memory)
{
    if (Memory)
        new (static_cast<EInternal*>(Memory)) UObject;
}

void UObject::StaticConstructor() {}

// ---- Initialising and destroying properties ----------------------------------------------------------------

void UObject::InitProperties(BYTE* Data, INT DataCount, UClass* DefaultsClass, BYTE* Defaults,
                             INT DefaultsCount)
{
    guard(UObject::InitProperties);
    checktext(DataCount >= INT(sizeof(UObject)), "DataCount>=sizeof(UObject)");

    if (!Defaults && DefaultsClass && DefaultsClass->Defaults.Num())
    {
        Defaults = DefaultsClass->Defaults.GetData();
        DefaultsCount = DefaultsClass->Defaults.Num();
    }
    DefaultsCount = Defaults ? Clamp(DefaultsCount, INT(sizeof(UObject)), DataCount) : INT(sizeof(UObject));
    if (Defaults)
        appMemcpy(Data + sizeof(UObject), Defaults + sizeof(UObject), DefaultsCount - INT(sizeof(UObject)));
    appMemzero(Data + DefaultsCount, DataCount - DefaultsCount);

    if (!DefaultsClass || !Defaults)
        return;
    for (UProperty* P = DefaultsClass->ConstructorLink; P; P = P->ConstructorLinkNext)
    {
        if (P->Offset >= DefaultsCount)
            continue;
        appMemzero(Data + P->Offset, P->GetSize());
        P->CopyCompleteValue(Data + P->Offset, Defaults + P->Offset);
    }
    unguard;
}

void UObject::ExitProperties(BYTE* Data, UClass* Class)
{
    guard(UObject::ExitProperties);
    for (UProperty* P = Class->ConstructorLink; P; P = P->ConstructorLinkNext)
        P->DestroyValue(Data + P->Offset);
    unguard;
}

// Turns this memory into the default object of a class, which contains the default values of the class's
// members. At first, these are the default values of the super class. The default object isn't in the object
// table, so code that goes through all objects doesn't find it.
void UObject::InitClassDefaultObject(UClass* InClass)
{
    guard(UObject::InitClassDefaultObject);
    appMemzero(this, sizeof(UObject));
    InternalConstructor(this);
    Class = InClass;
    Index = INDEX_NONE;
    InitProperties(reinterpret_cast<BYTE*>(this), InClass->GetPropertiesSize(), InClass->GetSuperClass(),
                   nullptr, 0);
    unguard;
}

// ---- Allocation --------------------------------------------------------------------------------------------

static UBOOL MayAllocate(UClass* InClass, UObject* InOuter, FName InName, FOutputDevice* Error)
{
    if (!InClass)
    {
        Error->Logf(TEXT("Empty class for object %s"), *InName);
        return 0;
    }
    if (InClass->GetIndex() == INDEX_NONE && UObject::GObjRegisterCount == 0)
    {
        Error->Logf(TEXT("Unregistered class for %s"), *InName);
        return 0;
    }
    if (InClass->ClassFlags & CLASS_Abstract)
    {
        Error->Logf(LocalizeError("Abstract", TEXT("Core")), *InName, ClassNameText(InClass));
        return 0;
    }
    if (!InOuter && InClass != UPackage::StaticClass())
    {
        Error->Logf(LocalizeError("NotPackaged", TEXT("Core")), ClassNameText(InClass), *InName);
        return 0;
    }
    if (InOuter && !InOuter->IsA(InClass->ClassWithin))
    {
        Error->Logf(LocalizeError("NotWithin", TEXT("Core")), ClassNameText(InClass), *InName,
                    ClassNameText(InOuter->GetClass()), ClassNameText(InClass->ClassWithin));
        return 0;
    }
    return 1;
}

// Returns how many bytes a new object of the class can copy from Template, an existing object that provides
// the initial values. If Template belongs to another class, only the members of the closest common super
// class can be copied. These members come first in both objects.
static INT GetSharedSize(const UClass* InClass, const UObject* Template)
{
    const UClass* Shared = Template->GetClass();
    while (Shared && !InClass->IsChildOf(Shared))
        Shared = Shared->GetSuperClass();
    return Shared ? Shared->PropertiesSize : 0;
}

// Keeps some members of a class while it is replaced. A class is replaced if it is loaded or compiled again:
// the new class is then created in the memory of the old one. It must take over the members that native code
// has set. It also takes over LoadedLayout, which tells what memory layout the existing objects of the class
// have.
class FPreservedClassMembers
{
public:
    explicit FPreservedClassMembers(const UClass* Class)
        : Within(Class->ClassWithin)
        , Flags(Class->ClassFlags & CLASS_Abstract)
        , NativeSize(Class->NativeSize)
        , Constructor(Class->ClassConstructor)
        , StaticConstructor(Class->ClassStaticConstructor)
        , LoadedLayout(Class->LoadedLayout)
    {
    }
    void Restore(UClass* Class) const
    {
        Class->ClassWithin = Within;
        Class->ClassFlags |= Flags;
        Class->NativeSize = NativeSize;
        Class->ClassConstructor = Constructor;
        Class->ClassStaticConstructor = StaticConstructor;
        Class->LoadedLayout = LoadedLayout;
    }

private:
    UClass* Within;
    DWORD Flags;
    INT NativeSize;
    void (*Constructor)(void*);
    void (UObject::*StaticConstructor)();
    DWORD LoadedLayout;
};

UObject* UObject::StaticAllocateObject(UClass* InClass, UObject* InOuter, FName InName, DWORD InFlags,
                                       UObject* InTemplate, FOutputDevice* Error, UObject* Ptr)
{
    guard(UObject::StaticAllocateObject);
    checkthat(Error);
    checkthat(!InClass || InClass->ClassWithin);
    checkthat(!InClass || InClass->ClassConstructor);
    if (!MayAllocate(InClass, InOuter, InName, Error))
        return nullptr;

    if (InName == NAME_None)
        InName = MakeUniqueObjectName(InOuter, InClass);
    else if (GObjLogConflicts)
    {
        for (UObject* It = GObjHash[GetObjectHash(InName, InOuter ? InOuter->Index : 0)]; It;
             It = It->HashNext)
            if (It->Name == InName && It->Outer == InOuter && It->Class != InClass)
                GLog->Logf(TEXT("CONFLICT: %s - %s"), It->GetFullName(), ClassNameText(InClass));
    }
    FMallocTag Tag(ClassNameText(InClass));

    // If an object of this name exists, destroys it and reuses its memory and index.
    INT OldIndex = INDEX_NONE;
    std::optional<FPreservedClassMembers> OldClass;
    UObject* Obj = FindByName(InClass, InOuter, InName);
    if (Obj)
    {
        checktext(!Ptr || Ptr == Obj, "!Ptr || Ptr==Obj");
        GNull->Logf(NAME_DevReplace, TEXT("Replacing %s"), Obj->GetName());
        if (Obj->Class != InClass)
            GError->Logf(LocalizeError("NoReplace", TEXT("Core")), Obj->GetFullName(),
                         ClassNameText(InClass));
        InFlags |= Obj->ObjectFlags & RF_KeepOnReplace;
        OldIndex = Obj->Index;
        if (InClass == UClass::StaticClass())
        {
            UClass* Class = static_cast<UClass*>(Obj);
            OldClass.emplace(Class);
            StopStateCode(Class);
            Class->SaveSubclassDefaults();
        }
        Obj->~UObject();
        checktext(GObjAvailable.Num() && GObjAvailable.Last() == OldIndex,
                  "GObjAvailable.Num() && GObjAvailable.Last()==Index");
        GObjAvailable.Pop();
    }
    else
        Obj = Ptr ? Ptr
                  : static_cast<UObject*>(appMalloc(InClass->GetPropertiesSize(), ClassNameText(InClass)));

    if (InClass->ClassFlags & CLASS_Transient)
        InFlags |= RF_Transient;
    // sets a valid virtual table, in case of an error before the real constructor runs
    InternalConstructor(Obj);
    Obj->Index = INDEX_NONE;
    Obj->HashNext = nullptr;
    Obj->StateFrame = nullptr;
    Obj->_Linker = nullptr;
    Obj->_LinkerIndex = INDEX_NONE;
    Obj->Outer = InOuter;
    Obj->ObjectFlags = InFlags;
    Obj->Name = InName;
    Obj->Class = InClass;

    InitProperties(reinterpret_cast<BYTE*>(Obj), InClass->GetPropertiesSize(), InClass,
                   reinterpret_cast<BYTE*>(InTemplate), InTemplate ? GetSharedSize(InClass, InTemplate) : 0);
    Obj->AddObject(OldIndex);
    checkthat(Obj->IsValid());

    if (InClass->ClassFlags & CLASS_PerObjectConfig)
    {
        Obj->LoadConfig();
        Obj->LoadLocalized();
    }
    if (OldClass)
        OldClass->Restore(static_cast<UClass*>(Obj));
    return Obj;
    unguardf((TEXT("(%s %s)"), InClass ? ClassNameText(InClass) : TEXT("NULL"), *InName));
}

UObject* UObject::StaticConstructObject(UClass* InClass, UObject* InOuter, FName InName, DWORD InFlags,
                                        UObject* InTemplate, FOutputDevice* Error)
{
    guard(UObject::StaticConstructObject);
    checkthat(Error);
    if (InOuter == ANY_OUTER)
        InOuter = GObjTransientPkg;
    UObject* Result = StaticAllocateObject(InClass, InOuter, InName, InFlags, InTemplate, Error);
    if (!Result)
        return nullptr;
    FMallocTag Tag(ClassNameText(InClass));
    try
    {
        InClass->ClassConstructor(Result);
    }
    catch (...)
    {
        DiscardUnconstructed(Result);
        throw;
    }
    return Result;
    unguard;
}

// Called when a constructor, or the computation of its arguments, has thrown an error. Frees the object,
// except after a critical error, because the object table still refers to it then.
void UObject::DiscardUnconstructed(void* Memory)
{
    UObject* Object = static_cast<UObject*>(Memory);
    if (GetIndexedObject(Object->Index) == Object)
        Object->~UObject();
    if (!GIsCriticalError && !(Object->ObjectFlags & RF_Native))
        appFree(Object);
}

// ---- Destruction -------------------------------------------------------------------------------------------

UBOOL UObject::ConditionalDestroy()
{
    if (Index == INDEX_NONE || (ObjectFlags & RF_DestroyCalled))
        return 0;
    ObjectFlags |= RF_DestroyCalled;
    ObjectFlags &= ~RF_DestroyRouted;
    Destroy();
    if (!(ObjectFlags & RF_DestroyRouted))
        GError->Logf(TEXT("%s failed to route Destroy"), GetFullName());
    return 1;
}

void UObject::Destroy()
{
    guard(UObject::Destroy);
    ObjectFlags |= RF_DestroyRouted;
    ExitProperties(reinterpret_cast<BYTE*>(this), Class);
    if (GObjInitialized && !GIsCriticalError && !GNull->IsDiscarding())
        GNull->Logf(NAME_DevKill, TEXT("Destroying %s"), GetFullName());
    SetLinker(nullptr, INDEX_NONE);
    // the destructor needs the outer's index to remove the object from the hash
    _LinkerIndex = GetOuterIndex();
    unguard;
}

UObject::~UObject() noexcept(false)
{
    guard(UObject::~UObject);
    if (Index != INDEX_NONE && GObjInitialized && !GIsCriticalError)
    {
        checkthat(IsValid());
        ConditionalDestroy();
        UnhashObject(_LinkerIndex);
        GObjObjects(Index) = nullptr;
        GObjAvailable.AddItem(Index);
    }
    delete StateFrame;
    StateFrame = nullptr;
    unguard;
}

void UObject::SetLinker(ULinkerLoad* Linker, INT LinkerIndex)
{
    if (_Linker)
    {
        checktext(_Linker->ExportMap(_LinkerIndex)._Object != nullptr,
                  "_Linker->ExportMap(_LinkerIndex)._Object!=NULL");
        checktext(_Linker->ExportMap(_LinkerIndex)._Object == this,
                  "_Linker->ExportMap(_LinkerIndex)._Object==this");
        _Linker->ExportMap(_LinkerIndex)._Object = nullptr;
    }
    _Linker = Linker;
    _LinkerIndex = LinkerIndex;
}

// ---- Registration, loading and changes ---------------------------------------------------------------------

void UObject::ConditionalRegister()
{
    if (Index == INDEX_NONE)
        Register();
}

void UObject::ConditionalPostLoad()
{
    if (!(ObjectFlags & RF_PostLoadDue))
        return;
    ObjectFlags &= ~(RF_PostLoadDue | RF_PostLoadRouted);
    PostLoad();
    if (!(ObjectFlags & RF_PostLoadRouted))
        GError->Logf(TEXT("%s failed to route PostLoad"), GetFullName());
}

void UObject::PostLoad()
{
    ObjectFlags |= RF_PostLoadRouted;
}

void UObject::PostEditChange()
{
    Modify();
}

void UObject::Modify()
{
    if (GUndo && (ObjectFlags & RF_Undoable))
        GUndo->RecordObject(this);
}

void UObject::LanguageChange()
{
    LoadLocalized();
}

void UObject::ImportPostProcess(const TCHAR* Filename, const TCHAR* Parms) {}

void UObject::InitExecution()
{
    guard(UObject::InitExecution);
    checktext(GetClass() != nullptr, "GetClass()!=NULL");
    delete StateFrame;
    StateFrame = new FStateFrame(this);
    ObjectFlags |= RF_HasStateFrame;
    unguard;
}

UBOOL UObject::IsPendingKill()
{
    return 0;
}

void UObject::ProcessState(FLOAT DeltaSeconds) {}

UBOOL UObject::ProcessRemoteFunction(UFunction* Function, void* Parms, FFrame* Stack)
{
    return 0;
}
