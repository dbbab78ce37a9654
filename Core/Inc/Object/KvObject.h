#pragma once
// Objects: what every engine object shares, the table that holds them all, and the declaration of classes.

#include "Base/KvGuid.h"
#include "Base/KvHost.h"
#include "Base/KvMap.h"

class UField;
class UFunction;
class ULinkerLoad;
class UPackageMap;
class UProperty;
class UState;
class UStruct;
struct FFrame;
struct FPreferencesInfo;
struct FRegistryObjectInfo;
struct FStateFrame;

// Flags of an object. Names use some of these flags, too.
enum EObjectFlagBits : DWORD
{
    RF_Undoable = 0x00000001,   // the function Modify records the object for undo
    RF_Unreached = 0x00000002,  // the garbage collector has not reached the object
    RF_Public = 0x00000004,     // the object is visible outside its package
    RF_ImportMark = 0x00000008, // imported by the package being saved, or written by a text export
    // SavePackage sets this flag on the objects that it writes to the package's file. FArchiveTraceRoute uses
    // the same flag for another purpose: while it searches for references, the flag marks the objects that it
    // hasn't visited yet.
    RF_ExportMark = 0x00000010,
    // The object is running a script function with the modifier "singular". Until this function ends, the
    // object ignores calls of all functions with this modifier.
    RF_InSingular = 0x00000020,
    RF_CollectTag = 0x00000040, // the object existed when the garbage collection began
    // For a class: the user has changed default values, and the package file still contains the old ones. For a
    // property: its default value was changed in such a class. Objects of the class then store the property's value even
    // if it equals the default (see HasUnsavedDefaults).
    RF_UnsavedDefault = 0x00000080,
    RF_NeedLoad = 0x00000200,      // the object's data hasn't been loaded yet
    RF_DropRefs = 0x00000400,      // the garbage collector sets references to the object to null
    RF_StateSwitched = 0x00001000, // detects that script in BeginState or EndState has changed the state
    RF_EndingState = 0x00002000,   // the object's EndState event is running
    RF_Transient = 0x00004000,     // the object is never saved
    RF_InPreload = 0x00008000,     // the object's data is being loaded
    RF_LoadClient = 0x00010000,    // clients load the object
    RF_LoadServer = 0x00020000,    // servers load the object
    RF_LoadEditor = 0x00040000,    // the editor loads the object
    RF_KeepUnref = 0x00080000,     // CollectGarbage keeps the object if KeepFlags contain this flag
    RF_SkipClient = 0x00100000,    // clients don't load the object
    RF_SkipServer = 0x00200000,    // servers don't load the object
    RF_SkipEditor = 0x00400000,    // the editor doesn't load the object
    RF_DestroyCalled = 0x00800000, // Destroy was called for the object
    RF_PostLoadDue = 0x01000000,   // PostLoad must still be called for the object
    RF_HasStateFrame = 0x02000000, // the object has a state frame, which is saved with the object
    RF_Native = 0x04000000,        // the object is in static memory; for a name: it is never freed
    // The console command OBJ MARK sets this flag on all objects. Later, OBJ MARKCHECK lists the objects
    // without the flag, which are those that were created in the meantime.
    RF_CheckMark = 0x08000000,
    RF_ErrorShutdownDone = 0x10000000, // ShutdownAfterError was called for the object
    RF_PostLoadRouted = 0x20000000,    // set by UObject::PostLoad, which every override must call
    RF_SerializeRouted = 0x40000000,
    RF_DestroyRouted = 0x80000000,

    RF_ContextFlags = RF_LoadClient | RF_LoadServer | RF_LoadEditor,
    RF_LoadMask = 0x067F0025, // the flags that a package file stores
    RF_KeepOnReplace = RF_Native | RF_CheckMark,
};

// Options for loading objects and packages.
enum ELoadFlags : DWORD
{
    LOAD_None = 0x0000,
    LOAD_Fatal = 0x0001,         // a failure to load is a fatal error
    LOAD_NoWarnDevice = 0x0002,  // a failure to load is not shown to the user
    LOAD_ThrowText = 0x0008,     // a failure to load throws its error message
    LOAD_CheckOnly = 0x0010,     // only checks whether the object exists: returns FOUND_OBJECT or null
    LOAD_AllowCodeOnly = 0x0020, // accepts a package that has native code but no file
    LOAD_InMemoryOnly = 0x0040,  // finds only objects that are already loaded
    LOAD_SkipVerify = 0x0080,    // opens a package without resolving its imports
    LOAD_Tolerant = 0x1000,      // a missing import marks the package as broken, but loading continues
    LOAD_NoLogLine = 0x2000,     // a failure to load is not logged
    // For some packages, GObjPackageRemap names a second package that can also contain their objects. With
    // this flag, a missing object isn't looked for in the second package.
    LOAD_NoRemap = 0x4000,
    LOAD_AnyVersion = 0x8000, // opens a package of an older version without asking the user
};

// With the flag LOAD_CheckOnly, StaticLoadObject only checks whether a package file contains the object, and
// doesn't load it. If the file contains the object, the function returns this value instead of a pointer to
// the object.
#define FOUND_OBJECT reinterpret_cast<UObject*>(-1)

// The outcome of a state change.
enum EGotoState : INT
{
    GOTOSTATE_NotFound = 0,
    GOTOSTATE_Success = 1,
    GOTOSTATE_Preempted = 2, // an event of this state change started another state change
};

// Tags that choose one of an object's constructors
enum EInternal
{
    E_Internal
};
enum EInPlaceConstructor
{
    E_InPlaceConstructor
};
enum EStaticConstructor
{
    E_StaticConstructor
};
enum ENativeConstructor
{
    E_NativeConstructor
};

// Passed to functions in place of an outer, which is the object that contains another one. Functions that
// find objects then search in all outers. Functions that construct an object put it into the transient
// package.
#define ANY_OUTER reinterpret_cast<UObject*>(-1)

// The type of functions that run a script token or a native function. TNativeFunc (KvScript.h) makes one from
// an exec member function.
using FNativeFunc = void (*)(UObject* Context, FFrame& Stack, void* Result);

// ---- Declaring a class -------------------------------------------------------------------------------------
// The body of every object class begins with KV_OBJECT_CLASS or KV_ABSTRACT_CLASS. One source file contains
// KV_IMPLEMENT_CLASS:
//
//     class ENGINE_API KV_RECORD UCounter : public UObject
//     {
//         KV_OBJECT_CLASS(UCounter, UObject, CLASS_Transient)
//     public:
//         INT Count;
//     };
//
//     KV_IMPLEMENT_CLASS(UCounter)
//
// Members and functions that script can use are declared in a member table (KvMembers.h). Strings and arrays
// in such a table have the types FStringNoInit and TArrayNoInit, whose constructors keep the values that were
// copied from the class defaults.
//
// To make an object, use new(Outer, Name, Flags) UCounter, or StaticConstructObject if the class is known
// only at run time. A default constructor must not initialise properties, because the memory already contains
// their default values.

#define KV_OBJECT_CLASS(TClass, TSuper, ClassFlags)                                                          \
    KV_ABSTRACT_CLASS(TClass, TSuper, ClassFlags)                                                            \
public:                                                                                                      \
    static void InternalConstructor(void* Memory)                                                            \
    {                                                                                                        \
        if (Memory)                                                                                          \
            new (static_cast<EInternal*>(Memory)) TClass;                                                    \
    }                                                                                                        \
                                                                                                             \
private:

// Begins the body of an abstract class. For other classes, KV_OBJECT_CLASS also defines the function
// InternalConstructor, which constructs an object of the class. An abstract class can't have objects, so it
// only inherits this function from its super class.
#define KV_ABSTRACT_CLASS(TClass, TSuper, ClassFlags)                                                        \
    KV_RECORD_BODY                                                                                           \
public:                                                                                                      \
    using Super = TSuper;                                                                                    \
    static constexpr DWORD StaticClassFlags = ClassFlags;                                                    \
    static UClass PrivateStaticClass;                                                                        \
    static UClass* StaticClass()                                                                             \
    {                                                                                                        \
        return &PrivateStaticClass;                                                                          \
    }                                                                                                        \
    ~TClass() override;                                                                                      \
    KV_OBJECT_OPERATORS                                                                                      \
                                                                                                             \
private:

#define KV_OBJECT_OPERATORS                                                                                  \
    static void* operator new(size_t, UObject* Outer, FName Name = NAME_None, DWORD Flags = 0)               \
    {                                                                                                        \
        return StaticAllocateObject(StaticClass(), Outer, Name, Flags);                                      \
    }                                                                                                        \
    static void* operator new(size_t, EInternal* Memory)                                                     \
    {                                                                                                        \
        return Memory;                                                                                       \
    }                                                                                                        \
    static void operator delete(void* Memory, size_t)                                                        \
    {                                                                                                        \
        appFree(Memory);                                                                                     \
    }                                                                                                        \
    static void operator delete(void* Memory, UObject*, FName, DWORD)                                        \
    {                                                                                                        \
        DiscardUnconstructed(Memory);                                                                        \
    }                                                                                                        \
    static void operator delete(void*, EInternal*) {}

// The package name of a module's native classes. Each module defines its own.
extern __attribute__((visibility("hidden"))) TCHAR GPackage[64];

#define KV_IMPLEMENT_CLASS(TClass)                                                                           \
    UClass TClass::PrivateStaticClass(                                                                       \
        E_NativeConstructor, sizeof(TClass), TClass::StaticClassFlags, TClass::Super::StaticClass(),         \
        TClass::WithinClass::StaticClass(), FGuid(), TEXT(#TClass) + 1, GPackage,                            \
        TClass::StaticConfigName(), RF_Public | RF_Transient | RF_KeepUnref | RF_Native,                     \
        TClass::InternalConstructor, static_cast<void (UObject::*)()>(&TClass::StaticConstructor));          \
    KV_EXPORT UClass* autoclass##TClass = &TClass::PrivateStaticClass;                                       \
    TClass::~TClass()                                                                                        \
    {                                                                                                        \
        ConditionalDestroy();                                                                                \
    }

// A reference to class T or one of its subclasses
template<class T>
using TClassOf = UClass*;

// ---- UObject -----------------------------------------------------------------------------------------------

// The base class of UObject. It declares functions that count references to an object and ask it for other
// interfaces. Here they do nothing, because engine objects don't need them: the garbage collector frees the
// objects, and Cast checks their classes.
class CORE_API FUnknown
{
public:
    virtual DWORD QueryInterface(const FGuid& RefIID, void** InterfacePtr)
    {
        *InterfacePtr = nullptr;
        return 0;
    }
    virtual DWORD AddRef() { return 0; }
    virtual DWORD Release() { return 0; }
};

// The base class of all engine objects. All objects are listed in one table, and are freed by the garbage
// collector. An object is found by its class, its name and its outer, which is the object that contains it.
// StaticAllocateObject initialises the header and the properties before the constructor runs, so constructors
// must not touch them.
class CORE_API KV_RECORD UObject : public FUnknown
{
    KV_RECORD_BODY
public:
    using Super = UObject;
    using WithinClass = UObject; // the class that the outer of an object must have
    // This is the value of CLASS_Abstract. The name can't be used here, because KvClass.h defines it, and
    // that file includes this one.
    static constexpr DWORD StaticClassFlags = 0x1;
    static UClass PrivateStaticClass;
    static UClass* StaticClass() { return &PrivateStaticClass; }
    static const TCHAR* StaticConfigName() { return TEXT("System"); }
    static void InternalConstructor(void* Memory);
    void StaticConstructor(); // sets the default values of the class; called once
    KV_OBJECT_OPERATORS

    UObject();
    UObject(const UObject& Src);
    UObject& operator=(const UObject& Src);
    UObject(EInPlaceConstructor, UClass* InClass, UObject* InOuter, FName InName, DWORD InFlags);
    UObject(EStaticConstructor, const TCHAR* InName, const TCHAR* InPackageName, DWORD InFlags);
    UObject(ENativeConstructor, UClass* InClass, const TCHAR* InName, const TCHAR* InPackageName,
            DWORD InFlags);

    // Virtual functions. Don't change their order: code modules call them by their position in the virtual
    // table. A module that was built before the change would call the wrong functions.
    virtual ~UObject() noexcept(false);
    virtual void ProcessEvent(UFunction* Function, void* Parms, void* Result = nullptr);
    virtual void ProcessState(FLOAT DeltaSeconds); // runs state code, in classes that support it
    virtual UBOOL ProcessRemoteFunction(UFunction* Function, void* Parms, FFrame* Stack);
    virtual void Modify();
    virtual void PostLoad();
    virtual void Destroy();
    virtual void Serialize(FArchive& Ar);
    virtual UBOOL IsPendingKill();
    // Changes the object's state, but doesn't start the code of the new state. To start it, call
    // GotoLabel(NAME_Begin) afterwards.
    virtual EGotoState GotoState(FName StateName);
    virtual UBOOL GotoLabel(FName Label);
    virtual void InitExecution(); // creates the state frame, without which the object has no states
    virtual void ShutdownAfterError();
    virtual void PostEditChange();
    virtual void CallFunction(FFrame& Stack, void* Result, UFunction* Function);
    virtual UBOOL ScriptConsoleExec(const TCHAR* Cmd, FOutputDevice& Ar, UObject* Executor);
    virtual void Register();
    virtual void LanguageChange();
    virtual void ImportPostProcess(const TCHAR* Filename, const TCHAR* Parms);

    // Access to the object's header fields
    INT GetIndex() const { return Index; }
    const TCHAR* GetName() const { return *Name; }
    FName GetFName() const { return Name; }
    UObject* GetOuter() const { return Outer; }
    UClass* GetClass() const { return Class; }
    void SetClass(UClass* NewClass) { Class = NewClass; }
    DWORD GetFlags() const { return ObjectFlags; }
    void SetFlags(DWORD Flags) { ObjectFlags |= Flags; }
    void ClearFlags(DWORD Flags) { ObjectFlags &= ~Flags; }
    ULinkerLoad* GetLinker() const { return _Linker; }
    INT GetLinkerIndex() const { return _LinkerIndex; }
    FStateFrame* GetStateFrame() const { return StateFrame; }

    // Functions for the object's name. The buffer Str must have room for 1024 characters. If Str is null, the
    // text is returned in a temporary buffer, which later calls reuse.
    void Rename(const TCHAR* NewName = nullptr);
    const TCHAR* GetPathName(UObject* StopOuter = nullptr, TCHAR* Str = nullptr) const;
    const TCHAR* GetFullName(TCHAR* Str = nullptr) const;
    static FName MakeUniqueObjectName(UObject* Outer, UClass* Class);

    // Functions that test an object's class, outer and state. The outer is the object that contains this one,
    // for example its package.
    UBOOL IsA(const UClass* SomeClass) const;
    UBOOL IsIn(const UObject* SomeOuter) const;
    UObject* GetOutermost() const // the package, or the object itself if nothing contains it
    {
        const UObject* Top = this;
        while (Top->Outer)
            Top = Top->Outer;
        return const_cast<UObject*>(Top);
    }
    UBOOL IsValid() const;
    UBOOL IsProbing(FName ProbeName) const;

    // Functions that find objects by name or index. InOuter is the object that contains the wanted one. If it
    // is ANY_OUTER, the wanted object can be anywhere.
    static UObject* StaticFindObject(UClass* Class, UObject* InOuter, const TCHAR* Name,
                                     UBOOL ExactClass = 0);
    static UObject* StaticFindObjectChecked(UClass* Class, UObject* InOuter, const TCHAR* Name,
                                            UBOOL ExactClass = 0);
    static UObject* GetIndexedObject(INT Index)
    {
        return GObjObjects.IsValidIndex(Index) ? GObjObjects(Index) : nullptr;
    }

    // Find script fields by name: first in the object's current state, unless Global is set, then in its
    // class
    UField* FindObjectField(FName FieldName, UBOOL Global = 0);
    UFunction* FindFunction(FName FunctionName, UBOOL Global = 0);
    UFunction* FindFunctionChecked(FName FunctionName, UBOOL Global = 0);
    UState* FindState(FName StateName);

    // Functions that create objects. StaticAllocateObject returns memory for an object that isn't constructed
    // yet. On failure, it returns null and writes the reason to Error. If the outer already has an object of
    // the same name and class, the new object replaces that object at the same address.
    static UObject* StaticAllocateObject(UClass* Class, UObject* InOuter, FName Name = NAME_None,
                                         DWORD Flags = 0, UObject* Template = nullptr,
                                         FOutputDevice* Error = GError, UObject* Ptr = nullptr);
    static UObject* StaticConstructObject(UClass* Class, UObject* InOuter = ANY_OUTER, FName Name = NAME_None,
                                          DWORD Flags = 0, UObject* Template = nullptr,
                                          FOutputDevice* Error = GError);
    static void InitProperties(BYTE* Data, INT DataCount, UClass* DefaultsClass, BYTE* Defaults,
                               INT DefaultsCount);
    static void ExitProperties(BYTE* Data, UClass* Class);
    void InitClassDefaultObject(UClass* InClass);

    // Each of these functions calls the virtual function in its name, unless that call was already made:
    // ConditionalDestroy calls Destroy if the object isn't destroyed yet.
    UBOOL ConditionalDestroy();
    void ConditionalRegister();
    void ConditionalPostLoad();
    void ConditionalShutdownAfterError();

    // Garbage collection, and the root objects that it always keeps
    void AddToRoot();
    void RemoveFromRoot();
    static void CollectGarbage(DWORD KeepFlags);
    static void SerializeRootSet(FArchive& Ar, DWORD KeepFlags, DWORD RequiredFlags);
    static UBOOL IsReferenced(UObject*& Object, DWORD KeepFlags, UBOOL IgnoreReference);
    static UBOOL AttemptDelete(UObject*& Object, DWORD KeepFlags, UBOOL IgnoreReference);

    // Start, end and frame tick of the object system
    static void StaticInit();
    static void StaticExit();
    static void StaticTick();
    static void StaticShutdownAfterError();
    static UBOOL StaticExec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog);
    static UBOOL GetInitialized() { return GObjInitialized; }
    static UPackage* GetTransientPackage() { return GObjTransientPkg; }

    // Registration of native classes, and loading of code modules
    static void ProcessRegistrants();
    static void BindPackage(UPackage* Package);

    // Functions that load packages and objects. By default, a failure is reported to the user and the result
    // is null; the flags can change that. All these functions call BeginLoad and EndLoad themselves, except
    // GetPackageLinker, which must be called between the two.
    static ULinkerLoad* GetPackageLinker(UObject* InOuter, const TCHAR* Filename, DWORD LoadFlags,
                                         UPackageMap* Sandbox = nullptr, FGuid* CompatibleGuid = nullptr);
    static UPackage* CreatePackage(UObject* InOuter, const TCHAR* PkgName);
    static UBOOL ResolveName(UObject*& InPackage, const TCHAR*& InName, UBOOL MakeMissing,
                             UBOOL ThrowOnMissing);
    static UObject* StaticLoadObject(UClass* Class, UObject* InOuter, const TCHAR* Name,
                                     const TCHAR* Filename = nullptr, DWORD LoadFlags = LOAD_None,
                                     UPackageMap* Sandbox = nullptr);
    static UClass* StaticLoadClass(UClass* BaseClass, UObject* InOuter, const TCHAR* Name,
                                   const TCHAR* Filename = nullptr, DWORD LoadFlags = LOAD_None,
                                   UPackageMap* Sandbox = nullptr);
    static UObject* LoadPackage(UObject* InOuter, const TCHAR* Filename, DWORD LoadFlags = LOAD_None);
    static void VerifyLinker(ULinkerLoad* Linker);
    static void BeginLoad();
    static void EndLoad();
    static void ResetLoaders(UObject* InPkg, UBOOL DynamicOnly, UBOOL ForceLazyLoad);
    static ULinkerLoad* GetLoader(INT i);
    template<class... T>
    static void SafeLoadError(DWORD LoadFlags, const TCHAR* Error, const TCHAR* Format, const T&... Args)
    {
        SafeLoadErrorText(LoadFlags, Error, Format, FFormatPack<T...>(Args...));
    }

    // Saves a package to a file. A package that is built from sources gets a GUID computed from its content,
    // so that equal builds have equal GUIDs.
    static UBOOL SavePackage(UObject* InOuter, UObject* Base, DWORD TopLevelFlags, const TCHAR* Filename,
                             FOutputDevice* Error = GError, ULinkerLoad* Conform = nullptr,
                             UBOOL HasContentGuid = 0);

    // Load and save the class's config properties, in the section of the class in an ini file.
    // StaticConfigName returns which file: System or User.
    void LoadConfig(UBOOL Propagate = 0, UClass* Class = nullptr, const TCHAR* Filename = nullptr);
    void LoadLocalized(UBOOL Propagate = 0, UClass* Class = nullptr);
    void SaveConfig(DWORD Flags = 0x4000 /* PROP_Config */, const TCHAR* Filename = nullptr);
    static void ResetConfig(UClass* Class);
    static const TCHAR* GetLanguage() { return GLanguage; }
    static void SetLanguage(const TCHAR* LanguageExt);
    static void GetRegistryObjects(TArray<FRegistryObjectInfo>& Results, UClass* Class, UClass* MetaClass,
                                   UBOOL ForceRefresh);
    static void GetPreferences(TArray<FPreferencesInfo>& Results, const TCHAR* ParentCaption,
                               UBOOL ForceRefresh);

    // Write and read properties as text
    static void ExportProperties(FOutputDevice& Out, UClass* ObjectClass, BYTE* Object, INT Indent,
                                 UClass* DiffClass, BYTE* Diff);
    void ParseParms(const TCHAR* Parms);
    // Sets a typed value in the class defaults, and with Immediate in all objects. Returns a fault in the text.
    static FString GlobalSetProperty(const TCHAR* Value, UClass* Class, UProperty* Property, INT Offset,
                                     UBOOL Immediate);

    // Functions that call script or are called by it
    void eventBeginState();
    void eventEndState();
    void ProcessInternal(FFrame& Stack, void* Result); // runs a script function's body
    void execUndefined(FFrame& Stack, void* Result);   // called if a native function's number is unknown
#define KV_NATIVE(Number, Function, Declaration)                                                             \
    static constexpr ANSICHAR Declared_##Function[] = Declaration;                                           \
    void exec##Function(FFrame& Stack, void* Result);
#include "Script/KvObjectNatives.h"
#undef KV_NATIVE
    // KV_FUNCTION specialises this template with a native function's body.
    template<auto Exec, class TResult, class... T>
    TResult NativeBody(T... Parms);

    // The table of all objects, and a hash table that finds them by name.
    // - GObjObjects contains all objects. Free entries are null, and GObjAvailable contains their indices.
    // - GObjHash contains the first object of each hash chain. A chain is a linked list of the objects
    //   whose name and outer give the same hash value. New objects are added at its beginning.
    // - GObjRoot contains the objects that the garbage collector always keeps.
    static TArray<UObject*> GObjObjects;
    static TArray<INT> GObjAvailable;
    static UObject** GObjHash;
    static INT GObjHashSize; // number of hash chains: 4096 at first; grows with the number of objects
    static TArray<UObject*> GObjRoot;
    static INT GetObjectHash(FName ObjectName, INT OuterIndex)
    {
        return (ObjectName.GetIndex() ^ OuterIndex) & (GObjHashSize - 1);
    }
    void HashObject();
    void UnhashObject(INT OuterIndex);
    void AddObject(INT InIndex);

    // Data for loading packages, for registering native classes, and of the driver registry
    static TArray<UObject*> GObjLoaded;
    static TArray<UObject*> GObjLoaders;
    static INT GObjBeginLoadCount;
    static INT GImportCount;
    static TArray<UObject*> GObjRegistrants;
    static UObject* GAutoRegister;
    static INT GObjRegisterCount; // ProcessRegistrants: 0 never ran, -1 is running, 1 has run
    static UBOOL GObjNoRegister;
    static TArray<FRegistryObjectInfo> GObjDrivers;
    static TArray<FPreferencesInfo> GObjPreferences;
    static TCHAR GObjCachedLanguage[64];
    static TCHAR GLanguage[64];

    // State of the object system
    static UBOOL GObjInitialized;
    static UBOOL GObjNoPurge;
    static UBOOL GObjCollectAtTick; // a script requested a garbage collection
    static UBOOL GObjPurgeNatives;
    static UBOOL GObjLogConflicts;
    static UPackage* GObjTransientPkg;
    static TMultiMap<FName, FName>* GObjPackageRemap;

protected:
    static void DiscardUnconstructed(void* Memory); // frees an object whose constructor threw

private:
    friend struct FObjectHeader;
    friend class ULinkerLoad;

    // Finds an object by its plain name, directly in this outer.
    static UObject* FindByName(UClass* Class, UObject* Outer, FName ObjectName, UBOOL ExactClass = 0);
    INT GetOuterIndex() const
    {
        return Outer ? Outer->Index : 0;
    }
    void SetLinker(ULinkerLoad* Linker, INT LinkerIndex);
    static void GrowHash();
    static void PurgeGarbage();
    static void CacheDrivers(UBOOL ForceRefresh);
    static void SafeLoadErrorText(DWORD LoadFlags, const TCHAR* Error, const TCHAR* Format,
                                  const FFormatArgs& Args);

    // The object's header. Some members have another meaning at the beginning and at the end of an object's
    // life:
    // - While a native object waits for its registration, Outer and Name are pointers to texts, and
    //   _LinkerIndex is a pointer to the next waiting object.
    // - After Destroy, _LinkerIndex is the index of the object's outer in the object table. The destructor
    //   needs it to find the object in the hash. It can't ask the outer, which may already be deleted.
    INT Index;               // the object's slot in the object table, or -1
    UObject* HashNext;       // next object in the same chain of the object table's hash
    FStateFrame* StateFrame; // the object's state frame, deleted with the object
    ULinkerLoad* _Linker;    // the linker that loads the object, or null
    INT _LinkerIndex;        // the object's index in the linker's export table
    UObject* Outer;
    DWORD ObjectFlags;
    FName Name;
    UClass* Class;
};
static_assert(sizeof(UObject) == 40);

// Compares two objects by the names of their classes, then by the numbers at the end of their own names.
CORE_API INT CompareObjectNames(const UObject** A, const UObject** B);

// Lets objects be keys of maps.
template<class T>
requires std::is_base_of_v<UObject, T> DWORD GetTypeHash(const T* Object)
{
    return Object ? DWORD(Object->GetIndex()) : 0;
}

// Iterates over all objects of a class and its subclasses, in the order of the object table:
//     for (FObjectCursor It(UClass::StaticClass()); It; ++It) ...
class CORE_API FObjectCursor
{
public:
    explicit FObjectCursor(UClass* InClass = UObject::StaticClass()) : Class(InClass)
    {
        checkthat(Class);
        ++*this;
    }
    void operator++()
    {
        while (++Index < UObject::GObjObjects.Num())
            if (UObject* Object = UObject::GObjObjects(Index); Object && Object->IsA(Class))
                break;
    }
    explicit operator bool() const { return Index < UObject::GObjObjects.Num(); }
    UObject* operator*() const { return UObject::GObjObjects(Index); }
    UObject* operator->() const { return UObject::GObjObjects(Index); }

private:
    UClass* Class;
    INT Index = INDEX_NONE;
};

// Returns the object as a T*, or null if it isn't a T.
template<class T>
T* Cast(UObject* Object)
{
    return Object && Object->IsA(T::StaticClass()) ? static_cast<T*>(Object) : nullptr;
}
template<class T>
const T* Cast(const UObject* Object)
{
    return Cast<T>(const_cast<UObject*>(Object));
}

// Returns the object as a T*. Unlike with Cast, null and objects of other classes are fatal errors.
template<class T>
T* CastChecked(UObject* Object)
{
    T* Result = Cast<T>(Object);
    if (!Result) [[unlikely]]
        appFailCast(Object, T::StaticClass());
    return Result;
}

// Typed versions of UObject's functions that find, load and construct objects
template<class T>
T* FindObject(UObject* Outer, const TCHAR* Name, UBOOL ExactClass = 0)
{
    return static_cast<T*>(UObject::StaticFindObject(T::StaticClass(), Outer, Name, ExactClass));
}
template<class T>
T* LoadObject(UObject* Outer, const TCHAR* Name, const TCHAR* Filename = nullptr, DWORD LoadFlags = LOAD_None,
              UPackageMap* Sandbox = nullptr)
{
    return static_cast<T*>(
        UObject::StaticLoadObject(T::StaticClass(), Outer, Name, Filename, LoadFlags, Sandbox));
}
template<class T>
T* ConstructObject(UClass* Class, UObject* Outer = ANY_OUTER, FName Name = NAME_None, DWORD Flags = 0);
