#pragma once
// Reflection: classes, structs, functions, states, enumerations and constants are objects themselves.

#include "KvObject.h"

class UConst;
class UEnum;
class UObjectProperty;
class UStructProperty;
class UTextBuffer;

enum EClassFlagBits : DWORD
{
    CLASS_Abstract = 0x001,          // no object of the class can be made
    CLASS_Compiled = 0x002,          // set on every native class
    CLASS_Config = 0x004,            // has properties in the settings files
    CLASS_Transient = 0x008,         // its objects are never saved
    CLASS_Parsed = 0x010,            // set on every native class
    CLASS_Localized = 0x020,         // has properties in the localisation files
    CLASS_SafeReplace = 0x040,       // a missing import of the class is tolerated
    CLASS_RuntimeStatic = 0x080,     // its objects stay attached when only dynamic ones are detached
    CLASS_PerObjectConfig = 0x400,   // each object has its own settings
    CLASS_NativeReplication = 0x800, // numbered for the network, but compared by native code
    CLASS_Inherit = CLASS_Config | CLASS_Transient | CLASS_Localized | CLASS_SafeReplace |
                    CLASS_RuntimeStatic | CLASS_PerObjectConfig,
};

enum EFunctionFlagBits : DWORD
{
    FUNC_Iterator = 0x0004,  // a native one that stands behind foreach
    FUNC_Latent = 0x0008,    // a native one that only the code of a state may call, which waits for it
    FUNC_Singular = 0x0020,  // not re-entered on an object that runs a singular function
    FUNC_Net = 0x0040,       // replicated: has a replication condition
    FUNC_Reliable = 0x0080,  // sent again until it arrives
    FUNC_Simulated = 0x0100, // also runs on clients
    FUNC_Exec = 0x0200,      // may be run as a console command
    FUNC_Native = 0x0400,    // its body is native code
    FUNC_Static = 0x2000,    // runs on class defaults
};

enum EStateFlagBits : DWORD
{
    STATE_Auto = 0x2,      // entered when the object's script starts
    STATE_Simulated = 0x4, // its code also runs on clients
};

// A class that another one was compiled against.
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

// A label of a state's code. A table of them stands in the state's script, ended by the name None.
struct CORE_API FLabelEntry
{
    FName Name;
    INT CodeOffset;

    FLabelEntry() = default;
    FLabelEntry(FName InName, INT InCodeOffset) : Name(InName), CodeOffset(InCodeOffset) {}
    friend CORE_API FArchive& operator<<(FArchive& Ar, FLabelEntry& Label);
};
static_assert(sizeof(FLabelEntry) == 8);

// One replicated element of a property.
struct FRepElement
{
    UProperty* Property;
    INT Index;
};

// No struct, class or function may be larger.
constexpr INT MAX_STRUCT_SIZE = 16 * 1024 * 1024;

// No dynamic array may take more: what a script can make, a package can hold.
constexpr INT MAX_ARRAY_SIZE = 256 * 1024 * 1024;

// Anything that a struct, class, function or enumeration contains, and those themselves. Fields with one owner form a
// list: the owner's Children, linked by Next.
class CORE_API KV_RECORD UField : public UObject
{
    KV_ABSTRACT_CLASS(UField, UObject, CLASS_Abstract)
public:
    UField* SuperField; // the field that this one derives from or overrides
    UField* Next;
    UField* HashNext; // next in the same chain of the owning state's VfHash

    UField() {}
    explicit UField(UField* InSuperField);
    UField(ENativeConstructor, UClass* InClass, const TCHAR* InName, const TCHAR* InPackageName,
           DWORD InFlags, UField* InSuperField);
    UField(EStaticConstructor, const TCHAR* InName, const TCHAR* InPackageName, DWORD InFlags);

    // Objects
    void PostLoad() override;
    void Serialize(FArchive& Ar) override;
    void Register() override;

    // Fields
    virtual void AddCppProperty(UProperty* Property); // takes in a property that native code declares
    virtual UBOOL MergeBools();                       // whether neighbouring booleans share a word
    virtual void Bind();                              // finds the native code behind the field
    virtual UClass* GetOwnerClass();
    virtual INT GetPropertiesSize();
};

// A record of properties, and the script that belongs to it.
class CORE_API KV_RECORD UStruct : public UField
{
    KV_OBJECT_CLASS(UStruct, UField, 0)
public:
    UTextBuffer* ScriptText;
    UField* Children;   // own fields; a function's parameters come first
    INT PropertiesSize; // of one instance; of a function, parameters and locals
    INT MinAlignment;
    FName FriendlyName;
    TArray<BYTE> Script; // 8 zero bytes stand behind its end
    INT TextPos;
    INT Line;

    // Chains through the properties of this struct and its supers, made by linking
    UObjectProperty* RefLink;
    UStructProperty* StructLink;
    UProperty* ArrayLink; // arrays that hold references
    UProperty* PropertyLink;
    UProperty* ConfigLink;
    UProperty* ConstructorLink;

    explicit UStruct(UStruct* InSuperStruct);
    UStruct(ENativeConstructor, INT InSize, UClass* InClass, const TCHAR* InName, const TCHAR* InPackageName,
            DWORD InFlags, UField* InSuperField);
    UStruct(EStaticConstructor, INT InSize, const TCHAR* InName, const TCHAR* InPackageName, DWORD InFlags);

    // Objects
    void PostLoad() override;
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void Register() override;

    // Fields
    void AddCppProperty(UProperty* Property) override;
    INT GetPropertiesSize() override { return PropertiesSize; }

    // Script
    void SizeScript(INT Size);         // all zero; 8 more zero bytes stand behind its end
    INT FindStatement(INT CodeOffset); // the first that begins there or behind; INDEX_NONE without one
    void VerifyScript();               // what a package brought must be safe to run

    // Structs
    virtual UStruct* GetInheritanceSuper() { return GetSuperStruct(); } // null for a function
    virtual void Link(FArchive& Ar, UBOOL Props);                       // Props computes the offsets anew
    virtual void SerializeBin(FArchive& Ar, BYTE* Data);
    virtual void SerializeTaggedProperties(FArchive& Ar, BYTE* Data, UClass* DefaultsClass);
    virtual void CleanupDestroyed(BYTE* Data);
    virtual BYTE SerializeExpr(INT& iCode, FArchive& Ar); // one expression of Script; returns its token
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
    void StartNative(INT InSize); // what the two constructors of native structs share
};

// A function in script, or a native one that script can call.
class CORE_API KV_RECORD UFunction : public UStruct
{
    KV_OBJECT_CLASS(UFunction, UStruct, 0)
public:
    using WithinClass = UState;

    DWORD FunctionFlags;
    _WORD iNative;   // number in the native table, 0 for none
    _WORD RepOffset; // replication condition in the owning class's script
    BYTE OperPrecedence;
    BYTE NumParms; // return value included
    _WORD ParmsSize;
    _WORD ReturnValueOffset; // 0xFFFF without a return value
    FNativeFunc Func;

    // Made by LinkParameters
    TArray<UProperty*> Parms;
    UProperty* ReturnProperty = nullptr;
    UBOOL HasEventParms = 0; // checked: takes what native code gives to the event of its name

    explicit UFunction(UFunction* InSuperFunction);

    void PostLoad() override;
    void Serialize(FArchive& Ar) override;
    UBOOL MergeBools() override;
    void Bind() override;
    UStruct* GetInheritanceSuper() override { return nullptr; }
    void Link(FArchive& Ar, UBOOL Props) override;

    // Lists the parameters, and finds the size of their block and the return value in it.
    void LinkParameters();

    UFunction* GetSuperFunction() const { return static_cast<UFunction*>(SuperField); }
    UState* GetOuterUState() const;
    UProperty* GetReturnProperty();

protected:
    UFunction() {}
};

constexpr _WORD NO_LABELS = 0xFFFF;

// Code that an object runs over time, and functions that hold while it does.
class CORE_API KV_RECORD UState : public UStruct
{
    KV_OBJECT_CLASS(UState, UStruct, 0)
public:
    QWORD ProbeMask;  // probe events that the state handles: bit n stands for hardcoded name 197 + n
    QWORD IgnoreMask; // a clear bit: the state ignores the event
    DWORD StateFlags;
    _WORD LabelTableOffset; // in the script, or NO_LABELS
    UField* VfHash[256];    // functions and states by name, own ones before inherited ones

    explicit UState(UState* InSuperState);
    UState(ENativeConstructor, INT InSize, UClass* InClass, const TCHAR* InName, const TCHAR* InPackageName,
           DWORD InFlags, UField* InSuperField);
    UState(EStaticConstructor, INT InSize, const TCHAR* InName, const TCHAR* InPackageName, DWORD InFlags);

    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    UBOOL MergeBools() override { return 1; }
    void Link(FArchive& Ar, UBOOL Props) override;

    UState* GetSuperState() const { return static_cast<UState*>(SuperField); }

protected:
    UState() {}
};

class CORE_API KV_RECORD UEnum : public UField
{
    KV_OBJECT_CLASS(UEnum, UField, 0)
public:
    using WithinClass = UStruct;

    TArray<FName> Names; // in value order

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

    FString Value; // as source text

    UConst(UConst* InSuperConst, const TCHAR* InValue);
    void Serialize(FArchive& Ar) override;

    UConst* GetSuperConst() const { return static_cast<UConst*>(SuperField); }
    UStruct* GetOuterUStruct() const { return static_cast<UStruct*>(GetOuter()); }

protected:
    UConst() {}
};

// The class of objects. Native classes are built in static memory and replaced in place by their script
// declaration when a package brings one.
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
    DWORD ScriptTextCrc;                    // 0 until it is asked for
    TArray<FRepElement> ReplicatedElements; // of this class and its supers
    TArray<UField*> ReplicatedFields;       // of this class alone
    TArray<FDependency> Dependencies;
    TArray<FName> PackageImports;
    TArray<BYTE> Defaults; // one instance: what every new object starts from
    INT NativeSize;        // of the C++ class; 0 for a class that exists in script alone
    void (*ClassConstructor)(void*);
    void (UObject::*ClassStaticConstructor)();
    FString ExtraText;
    DWORD LoadedLayout;         // checksum of the members, once the class came from a package
    TArray<BYTE> KeptDefaults;  // the values of Defaults while a super class is loaded again
    TArray<BYTE> PackageConfig; // in the editor: what the package holds where Defaults follow the settings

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

    void LinkReplication();          // part of Link: makes the two lists of what is replicated
    void LoadDefaults(FArchive& Ar); // on top of the super class's
    void InitDefaults();             // as the package of the super class has them
    void TakeSettings();             // on top of those that its own package has
    void DropDefaults();
    void KeepSubclassDefaults();      // before the class gives way to one that is loaded again
    void FinishReload();              // once that one has its members
    void SwapContents(UClass* Other); // all but name, place and flags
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
    INT GetDepth() const // how many classes are above it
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
    using UObject::IsA; // a class is asked with IsChildOf
};

// Walks the fields of one kind, a struct's own before those of its supers:
//     for (TFieldCursor<UProperty> It(Struct); It; ++It) ...
template<class T>
class TFieldCursor
{
public:
    explicit TFieldCursor(UStruct* InStruct)
        : Struct(InStruct)
        , Field(InStruct ? InStruct->Children : nullptr)
    {
        Settle();
    }
    void operator++()
    {
        Field = Field->Next;
        Settle();
    }
    explicit operator bool() const { return Field != nullptr; }
    T* operator*() const { return static_cast<T*>(Field); }
    T* operator->() const { return static_cast<T*>(Field); }
    UStruct* GetStruct() const { return Struct; } // where the current field was found

private:
    void Settle()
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

// The first property of that name, without regard to letter case; null without one.
CORE_API UProperty* FindField(UStruct* Owner, const TCHAR* FieldName);

// ---- What needs the definition of a class ------------------------------------------------------------------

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
