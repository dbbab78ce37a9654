#pragma once
// Reflection: classes, structs, functions, states, enumerations and constants are objects themselves.

#include <algorithm>
#include "Object/KvObject.h"

class UConst;
class UEnum;
class UObjectProperty;
class UStructProperty;
class UTextBuffer;

enum EClassFlagBits : DWORD
{
    CLASS_Abstract = 0x001,    // no object of the class can be made
    CLASS_Compiled = 0x002,    // set on every native class
    CLASS_Config = 0x004,      // the class has properties in the settings files
    CLASS_Transient = 0x008,   // the class's objects are never saved
    CLASS_Parsed = 0x010,      // set on every native class
    CLASS_Localized = 0x020,   // the class has properties in the localisation files
    CLASS_SafeReplace = 0x040, // packages can be loaded even if an object of this class is missing
    // When the game leaves a level for the entry level, the level's package file forgets which objects were
    // loaded from it, and would load them again. It still remembers the objects of classes with this flag.
    CLASS_StaysLinked = 0x080,
    CLASS_PerObjectConfig = 0x400,   // each object of the class has its own section in the settings files
    CLASS_NativeReplication = 0x800, // native code finds out which replicated properties have changed
    CLASS_Inherit = CLASS_Config | CLASS_Transient | CLASS_Localized | CLASS_SafeReplace | CLASS_StaysLinked |
                    CLASS_PerObjectConfig,
};

enum EFunctionFlagBits : DWORD
{
    FUNC_Iterator = 0x0004,  // a native function that controls a foreach loop
    FUNC_Latent = 0x0008,    // a native function that makes state code wait; only state code may call it
    FUNC_Singular = 0x0020,  // the function doesn't run on an object that already runs a singular function
    FUNC_Net = 0x0040,       // the function is replicated: it has a replication condition
    FUNC_Reliable = 0x0080,  // calls over the network are sent again until they arrive
    FUNC_Simulated = 0x0100, // the function runs on clients, not only on the server
    FUNC_Exec = 0x0200,      // the function may be run as a console command
    FUNC_Native = 0x0400,    // the function's body is native code
    FUNC_Static = 0x2000,    // the function needs no object: it runs on the class defaults
};

enum EStateFlagBits : DWORD
{
    STATE_Auto = 0x2,      // objects enter this state when their script starts
    STATE_Simulated = 0x4, // the state's code runs on clients, not only on the server
};

// A dependency of a class: another class that it was compiled against, and the checksum of that class's
// source at that time.
struct CORE_API FDependency
{
    UClass* Class;
    UBOOL Deep;
    DWORD ClassCrc;

    FDependency() = default;
    FDependency(UClass* InClass, UBOOL InDeep);
    UBOOL IsUpToDate() const;
    friend CORE_API FArchive& operator<<(FArchive& Ar, FDependency& Dependency);
};

// A label in a state's code. The state's script contains a table of its labels, which ends with the name
// None.
struct CORE_API FLabelEntry
{
    FName Name;
    INT CodeOffset;

    FLabelEntry() = default;
    FLabelEntry(FName InName, INT InCodeOffset) : Name(InName), CodeOffset(InCodeOffset) {}
    friend CORE_API FArchive& operator<<(FArchive& Ar, FLabelEntry& Label);
};
static_assert(sizeof(FLabelEntry) == 8);

// A replicated property, or one element of a replicated static array.
struct FRepElement
{
    UProperty* Property;
    INT Index;
};

// Maximum size of a struct, a class or a function's block of variables
constexpr INT MAX_STRUCT_SIZE = 16 * 1024 * 1024;

// Maximum size of a dynamic array in bytes. Because of this limit, a package can store every array that
// script can make.
constexpr INT MAX_ARRAY_SIZE = 256 * 1024 * 1024;

// The base class of properties, constants, enumerations, structs, functions, states and classes. The fields
// of one owner form a linked list: it starts at the owner's Children and goes on through Next.
class CORE_API KV_RECORD UField : public UObject
{
    KV_ABSTRACT_CLASS(UField, UObject, CLASS_Abstract)
public:
    UField* SuperField; // the field that this one derives from or overrides
    UField* Next;
    UField* HashNext; // next field in the same chain of the hash table VfHash of the owning state

    UField() {}
    explicit UField(UField* InSuperField);
    UField(ENativeConstructor, UClass* InClass, const TCHAR* InName, const TCHAR* InPackageName,
           DWORD InFlags, UField* InSuperField);
    UField(EStaticConstructor, const TCHAR* InName, const TCHAR* InPackageName, DWORD InFlags);

    // Functions that override those of UObject
    void PostLoad() override;
    void Serialize(FArchive& Ar) override;
    void Register() override;

    // Virtual functions that subclasses of UField can override
    virtual void AddCppProperty(UProperty* Property); // adds a property that native code declares
    virtual UBOOL MergeBools();                       // whether neighbouring booleans share a 32-bit word
    virtual void Bind();                              // finds the native code that implements the field
    virtual UClass* GetOwnerClass();
    virtual INT GetPropertiesSize();
};

// A script struct, and the base class of functions, states and classes: a list of properties with their
// layout in memory, and the script that belongs to it.
class CORE_API KV_RECORD UStruct : public UField
{
    KV_OBJECT_CLASS(UStruct, UField, 0)
public:
    UTextBuffer* ScriptText;
    // The first field that this struct declares itself; UField::Next leads to the others. Functions are
    // structs, too: their fields are the parameters, followed by the local variables.
    UField* Children;
    INT PropertiesSize; // size of one instance; for a function, of its parameters and locals
    INT MinAlignment;
    FName FriendlyName;
    // The script's byte code. Behind the end of the array, the memory contains 8 zero bytes. They stop code
    // that runs too far, because the script machine reports them as an error.
    TArray<BYTE> Script;
    INT TextPos;
    INT Line;

    // Linked lists of the properties of this struct and its super structs. Link builds them.
    UObjectProperty* RefLink;
    UStructProperty* StructLink;
    UProperty* ArrayLink; // dynamic arrays that contain object references
    UProperty* PropertyLink;
    UProperty* ConfigLink;
    UProperty* ConstructorLink;

    explicit UStruct(UStruct* InSuperStruct);
    UStruct(ENativeConstructor, INT InSize, UClass* InClass, const TCHAR* InName, const TCHAR* InPackageName,
            DWORD InFlags, UField* InSuperField);
    UStruct(EStaticConstructor, INT InSize, const TCHAR* InName, const TCHAR* InPackageName, DWORD InFlags);

    // Functions that override those of UObject
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void Register() override;

    // Functions that override those of UField
    void AddCppProperty(UProperty* Property) override;
    INT GetPropertiesSize() override { return PropertiesSize; }

    // Allocate, search and check the bytecode in the member Script
    void AllocateScript(INT Size);     // allocates Size zeros for bytecode, and 8 more that stop runaway code
    INT FindStatement(INT CodeOffset); // offset of the first statement at or after CodeOffset, or INDEX_NONE
    void VerifyScript();               // checks that script from a package is safe to run

    // Functions for the struct's memory layout and serialisation. GetInheritanceSuper returns the struct
    // whose properties this one inherits. It returns null for a function, because functions inherit no
    // variables.
    virtual UStruct* GetInheritanceSuper() { return GetSuperStruct(); }
    virtual void Link(FArchive& Ar, UBOOL Props); // computes the properties' offsets only if Props is 1
    virtual void SerializeBin(FArchive& Ar, BYTE* Data);
    virtual void SerializeTaggedProperties(FArchive& Ar, BYTE* Data, UClass* DefaultsClass);
    virtual void CleanupDestroyed(BYTE* Data);
    // serialises one expression of Script and returns its token
    virtual BYTE SerializeExpr(INT& iCode, FArchive& Ar);
    virtual const TCHAR* GetNameCPP();

    void LinkReplicationOwners(); // part of Link: finds properties whose replication conditions are the same
    void SerializeTaggedPersistentProperties(FArchive& Ar, BYTE* Data, UClass* DefaultsClass);
    UBOOL StructCompare(const void* A, const void* B);
    UBOOL IsChildOf(const UStruct* Other) const;
    UStruct* GetSuperStruct() const { return static_cast<UStruct*>(SuperField); }
    void SetPropertiesSize(INT NewSize) { PropertiesSize = NewSize; }

protected:
    UStruct() {}

private:
    void InitNative(INT InSize); // common part of the two constructors for native structs
};

// A function in script, or a native one that script can call.
class CORE_API KV_RECORD UFunction : public UStruct
{
    KV_OBJECT_CLASS(UFunction, UStruct, 0)
public:
    using WithinClass = UState;

    DWORD FunctionFlags;
    _WORD iNative;   // number in the table of native functions; 0: none
    _WORD RepOffset; // offset of the replication condition in the owning class's script
    BYTE OperPrecedence;
    BYTE NumParms; // number of parameters, including the return value
    _WORD ParmsSize;
    _WORD ReturnValueOffset; // the return value's offset in the parameter block; 0xFFFF: none
    FNativeFunc Func;

    // The parameters and the return value; LinkParameters sets these members
    TArray<UProperty*> Parms;
    UProperty* ReturnProperty = nullptr;
    // Whether the parameters are known to match those that native code passes to the event
    UBOOL HasCheckedParms = 0;

    explicit UFunction(UFunction* InSuperFunction);

    void Serialize(FArchive& Ar) override;
    UBOOL MergeBools() override;
    void Bind() override;
    UStruct* GetInheritanceSuper() override { return nullptr; }

    // Fills Parms and ReturnProperty, and computes NumParms, ParmsSize and ReturnValueOffset.
    void LinkParameters();

    UFunction* GetSuperFunction() const { return static_cast<UFunction*>(SuperField); }
    UState* GetOuterUState() const;
    UProperty* GetReturnProperty();

protected:
    UFunction() {}
};

constexpr _WORD NO_LABELS = 0xFFFF;

// A state of an object: code that runs over time, and functions that replace those of the class while the
// object is in the state.
class CORE_API KV_RECORD UState : public UStruct
{
    KV_OBJECT_CLASS(UState, UStruct, 0)
public:
    // The probe events for which this state has code. Probe events are those that a state can ignore, such as
    // Touch. Bit n stands for the event with the hardcoded name 197 + n.
    QWORD ProbeMask;
    QWORD IgnoreMask; // bits as in ProbeMask; the state ignores events whose bit is 0
    DWORD StateFlags;
    _WORD LabelTableOffset; // offset of the label table in Script, or NO_LABELS
    UField* VfHash[256];    // hash table of functions and states by name, own ones before inherited ones

    explicit UState(UState* InSuperState);
    UState(ENativeConstructor, INT InSize, UClass* InClass, const TCHAR* InName, const TCHAR* InPackageName,
           DWORD InFlags, UField* InSuperField);
    UState(EStaticConstructor, INT InSize, const TCHAR* InName, const TCHAR* InPackageName, DWORD InFlags);

    void Serialize(FArchive& Ar) override;
    UBOOL MergeBools() override { return 1; }
    void Link(FArchive& Ar, UBOOL Props) override;

    UState* GetSuperState() const { return static_cast<UState*>(SuperField); }
    UField* FindInHash(FName FieldName) const // finds a function or state
    {
        UField* Field = VfHash[FieldName.GetIndex() & 0xFF];
        while (Field && Field->GetFName() != FieldName)
            Field = Field->HashNext;
        return Field;
    }

protected:
    UState() {}
};

class CORE_API KV_RECORD UEnum : public UField
{
    KV_OBJECT_CLASS(UEnum, UField, 0)
public:
    using WithinClass = UStruct;

    TArray<FName> Names; // the names of the values: Names(n) is the name of value n

    explicit UEnum(UEnum* InSuperEnum);
    void Serialize(FArchive& Ar) override;

    UEnum* GetSuperEnum() const { return static_cast<UEnum*>(SuperField); }
    UStruct* GetOuterUStruct() const { return static_cast<UStruct*>(GetOuter()); }

protected:
    UEnum() {}
};

class CORE_API KV_RECORD UConst : public UField
{
    KV_OBJECT_CLASS(UConst, UField, 0)
public:
    using WithinClass = UStruct;

    FString Value; // the constant's value as source text

    UConst(UConst* InSuperConst, const TCHAR* InValue);
    void Serialize(FArchive& Ar) override;

    UConst* GetSuperConst() const { return static_cast<UConst*>(SuperField); }
    UStruct* GetOuterUStruct() const { return static_cast<UStruct*>(GetOuter()); }

protected:
    UConst() {}
};

// Describes a class of objects. Native classes are built in static memory. If a package contains the script
// declaration of a native class, loading it replaces the class's contents, but the class keeps its address.
class CORE_API KV_RECORD UClass : public UState
{
    KV_OBJECT_CLASS(UClass, UState, 0)
public:
    using WithinClass = UPackage;

    DWORD ClassFlags;
    INT UniqueNameCounter;
    FGuid ClassGuid;
    UClass* ClassWithin;
    FName ClassConfigName;
    DWORD ScriptTextCrc; // checksum of the class's source text; 0 until first requested
    // The replicated properties of this class and its super classes. A static array has one entry for each of
    // its elements, because the elements are replicated separately.
    TArray<FRepElement> ReplicatedElements;
    TArray<UField*> ReplicatedFields; // this class's own replicated properties and functions
    TArray<FDependency> Dependencies;
    TArray<FName> PackageImports;
    // the default values, laid out like an instance; every new object starts with a copy
    TArray<BYTE> Defaults;
    INT NativeSize; // size of the C++ class; 0 for a class without native code
    void (*ClassConstructor)(void*);
    void (UObject::*ClassStaticConstructor)();
    FString ExtraText;
    DWORD LoadedLayout; // checksum of the class's members as loaded from a package
    // The default values while the super class is being loaded again. The new super class can have other
    // members, which moves the properties of this class to other offsets. So each value is stored with the
    // name of its property.
    TArray<BYTE> SavedDefaults;
    TArray<BYTE> PackageConfig; // in the editor: config values from the package, without the user's settings

    explicit UClass(UClass* InSuperClass);
    UClass(ENativeConstructor, DWORD InSize, DWORD InClassFlags, UClass* InSuperClass, UClass* InWithinClass,
           FGuid InGuid, const TCHAR* InNameStr, const TCHAR* InPackageName, const TCHAR* InConfigName,
           DWORD InFlags, void (*InClassConstructor)(void*), void (UObject::*InClassStaticConstructor)());
    UClass(EStaticConstructor, DWORD InSize, DWORD InClassFlags, FGuid InGuid, const TCHAR* InNameStr,
           const TCHAR* InPackageName, const TCHAR* InConfigName, DWORD InFlags,
           void (*InClassConstructor)(void*), void (UObject::*InClassStaticConstructor)());

    void PostLoad() override;
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void Register() override;
    void Bind() override;
    void Link(FArchive& Ar, UBOOL Props) override;
    const TCHAR* GetNameCPP() override;

    void LinkReplication();          // part of Link: fills ReplicatedElements and ReplicatedFields
    void LoadDefaults(FArchive& Ar); // reads the default values that differ from those of the super class
    // Copies the default values of the super class. In the editor, config properties get the values from the
    // super class's package instead of the user's settings, so that these settings aren't saved in packages.
    void InitDefaults();
    void ApplySettings(); // overrides the package's default values with the user's settings
    void DropDefaults();
    // Saves the default values of the subclasses, together with the names of their properties. Call this
    // before the class is loaded again. The new version can have other members, which moves the properties of
    // the subclasses to other offsets.
    void SaveSubclassDefaults();
    // Call this after the class was loaded again, possibly with other members. Adapts the memory layout of
    // the subclasses, and restores the default values that SaveSubclassDefaults has saved.
    void FinishReload();
    void SwapContents(UClass* Other); // exchanges the contents of two classes, except their names and flags
    void AddDependency(UClass* InClass, UBOOL InDeep);
    DWORD GetClassCRC();
    UObject* GetDefaultObject()
    {
        checktext(Defaults.Num() == GetPropertiesSize(), "Defaults.Num()==GetPropertiesSize()");
        return reinterpret_cast<UObject*>(Defaults.GetData());
    }
    class AActor* GetDefaultActor()
    {
        checkthat(Defaults.Num());
        return reinterpret_cast<AActor*>(Defaults.GetData());
    }
    UClass* GetSuperClass() const { return static_cast<UClass*>(SuperField); }
    INT GetDepth() const // number of super classes
    {
        INT Depth = 0;
        for (const UClass* Super = GetSuperClass(); Super; Super = Super->GetSuperClass())
            Depth++;
        return Depth;
    }
    UPackage* GetOuterUPackage() const;

protected:
    UClass();

private:
    using UObject::IsA; // private, so that nobody calls IsA instead of IsChildOf
};

// Iterates over the fields of a struct that are objects of class T, such as all its properties. The fields
// that the struct declares itself come first, then those of its super structs.
//     for (TFieldCursor<UProperty> It(Struct); It; ++It) ...
template<class T>
class TFieldCursor
{
public:
    explicit TFieldCursor(UStruct* InStruct)
        : Struct(InStruct)
        , Field(InStruct ? InStruct->Children : nullptr)
    {
        SkipToMatch();
    }
    void operator++()
    {
        Field = Field->Next;
        SkipToMatch();
    }
    explicit operator bool() const { return Field != nullptr; }
    T* operator*() const { return static_cast<T*>(Field); }
    T* operator->() const { return static_cast<T*>(Field); }
    UStruct* GetStruct() const { return Struct; } // the struct that declares the current field

private:
    void SkipToMatch()
    {
        while (Struct)
        {
            for (; Field; Field = Field->Next)
                if (Field->UObject::IsA(T::StaticClass()))
                    return;
            Struct = Struct->GetInheritanceSuper();
            Field = Struct ? Struct->Children : nullptr;
        }
    }

    UStruct* Struct;
    UField* Field;
};

// Returns the classes for which Test returns true, super classes first.
template<class T>
TArray<UClass*> appFindClasses(T Test)
{
    TArray<UClass*> Classes;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (UClass* Class = static_cast<UClass*>(*It); Test(Class))
            Classes.AddItem(Class);
    std::ranges::stable_sort(Classes, {}, &UClass::GetDepth);
    return Classes;
}

// Returns the first property with that name, ignoring case, or null.
CORE_API UProperty* FindField(UStruct* Owner, const TCHAR* FieldName);

// ---- Inline functions --------------------------------------------------------------------------------------

inline UBOOL UStruct::IsChildOf(const UStruct* Other) const
{
    if (Other)
        for (const UStruct* Struct = this; Struct; Struct = Struct->GetSuperStruct())
            if (Struct == Other)
                return 1;
    return 0;
}

inline UBOOL UObject::IsA(const UClass* SomeClass) const
{
    return !SomeClass || Class->IsChildOf(SomeClass);
}

inline UState* UFunction::GetOuterUState() const
{
    return static_cast<UState*>(GetOuter());
}

template<class T>
T* ConstructObject(UClass* Class, UObject* Outer, FName Name, DWORD Flags)
{
    checkthat(Class->IsChildOf(T::StaticClass()));
    return static_cast<T*>(UObject::StaticConstructObject(Class, Outer, Name, Flags));
}
