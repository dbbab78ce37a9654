#pragma once
// Properties: each describes one typed member of a class, a struct or a function, and copies, compares and
// stores its values. KvTypedValue.h reads what people type, for all types.

#include "Object/KvClass.h"

enum EPropertyFlagBits : DWORD
{
    PROP_Edit = 0x00000001,  // property windows show the property; text exports of levels contain it
    PROP_Const = 0x00000002, // SetPropertyText can't change the value; with PROP_Native, script can't either
    PROP_Input = 0x00000004, // the input system sets the value
    PROP_ExportObject = 0x00000008,     // text exports include the object to which the property refers
    PROP_OptionalParm = 0x00000010,     // calls may omit the parameter
    PROP_Replicated = 0x00000020,       // the property has a replication condition
    PROP_Parm = 0x00000080,             // a function's parameter
    PROP_OutParm = 0x00000100,          // a parameter that is copied back to the caller
    PROP_ReturnParm = 0x00000400,       // a function's return value
    PROP_Native = 0x00001000,           // the property belongs to native code and is never stored
    PROP_Transient = 0x00002000,        // the value isn't stored in packages
    PROP_Config = 0x00004000,           // the value is stored in the settings files
    PROP_Localized = 0x00008000,        // the value is read from the localisation files
    PROP_Travel = 0x00010000,           // the value is kept when a player travels to another level
    PROP_GlobalConfig = 0x00040000,     // the value is stored in the settings section of the declaring class
    PROP_NeedsDestruction = 0x00400000, // the value owns memory that must be freed; set by Link

    PROP_ClearedInOldPackages = 0x00080040, // cleared when a package before version 62 is loaded
};

enum EPortFlagBits : INT
{
    PORT_Localized = 0x1, // booleans are written in the user's language
    PORT_Delimited = 0x2, // the value is part of a larger text, so strings are quoted
    // Importing the exported text gives exactly the same value. For example, a float gets as many digits as
    // this needs. Use this flag together with PORT_Delimited: otherwise, importing a string doesn't decode
    // its special characters.
    PORT_Exact = 0x4,
    // The text may be older than the class: structs can have lost members that it contains. Such members are ignored.
    PORT_Stored = 0x8,
};

// Selects the property constructor for members of C++ classes. The macro CPP_PROPERTY passes this tag to the
// constructor, followed by the member's offset. Make such a property in the static constructor of the class
// that has the member:
//     new (GetClass(), TEXT("Count"), RF_Public) UIntProperty(CPP_PROPERTY(Count), TEXT("Options"), PROP_Config);
enum ECppProperty
{
    E_CppProperty
};
#define CPP_PROPERTY(Member)                                                                                 \
    E_CppProperty, INT(reinterpret_cast<BYTE*>(&(Member)) - reinterpret_cast<BYTE*>(this))

// Declares a property for a member that is stored in the settings files under its own name:
//     KV_SETTING(UIntProperty, Count, TEXT("Options"));
#define KV_SETTING(TProperty, Member, Category, ...)                                                         \
    new (GetClass(), TEXT(#Member), RF_Public)                                                               \
        TProperty(CPP_PROPERTY(Member), Category, PROP_Config __VA_OPT__(, ) __VA_ARGS__)

// The kind of a script value. Values of the same kind are copied in the same way and can be assigned to each
// other. This lets the script machine check and copy small values without a virtual call.
enum EValueKind : BYTE
{
    VALUE_None,
    VALUE_Byte,
    VALUE_Number, // an int or a float; also the boolean result of an expression, which is stored like an int
    VALUE_Name,
    VALUE_Object, // a reference to an object or a class
    VALUE_String,
    VALUE_Plain,  // a struct that contains only numbers
    VALUE_Struct, // a struct with at least one member that isn't a number
    VALUE_Array,  // a dynamic array
    VALUE_Bit,    // a boolean property: one bit of a 32-bit word
    VALUE_Other,
    // The type of a native function's result isn't known yet. The C++ code registers the function only by its
    // number. The type becomes known when a class is loaded that declares the function to script.
    VALUE_Unknown,

    VALUE_StaticArray = 0x80, // flag for a static array; the other bits are the kind of its elements
};

// Describes a typed member of a struct, class or function. Parameters named Value point to a single element,
// even if the property is a static array.
class CORE_API KV_RECORD UProperty : public UField
{
    KV_ABSTRACT_CLASS(UProperty, UField, CLASS_Abstract)
public:
    using WithinClass = UField;

    INT ArrayDim; // number of elements; more than 1 for a static array
    INT ElementSize;
    DWORD PropertyFlags;
    FName Category;
    _WORD RepOffset; // offset of the replication condition in the owning class's script
    _WORD RepIndex;  // the property's index in UClass::ReplicatedElements; for an array, that of element 0
    INT Offset;      // offset of the value in an instance of the owner

    // The next property in each of the four lists that UStruct::Link builds for the struct, class or function
    // to which this property belongs. The lists contain the arrays of object references, all properties, the
    // config properties, and the properties whose values must be destroyed.
    UProperty* ArrayLinkNext;
    UProperty* PropertyLinkNext;
    UProperty* ConfigLinkNext;
    UProperty* ConstructorLinkNext;
    // Properties are sent over the network only while their replication condition holds. Often several
    // properties have the same condition. RepOwner then is the same property for all of them, so that their
    // condition is evaluated only once.
    UProperty* RepOwner;
    BYTE ValueKind; // the kind of the property's values, an EValueKind

    UProperty();
    UProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags);

    void Serialize(FArchive& Ar) override;

    // Computes the size and the offset of the property's value. In the memory of an object, the value is
    // placed behind the values of the owner's earlier properties. Prev is the property before this one,
    // because neighbouring booleans can share a 32-bit word.
    virtual void Link(FArchive& Ar, UProperty* Prev);

    // Compares two values. A null B stands for the type's empty value, such as 0.
    virtual UBOOL Identical(const void* A, const void* B) const = 0;

    // Write the C++ declaration of the member that this property describes
    virtual void ExportCpp(FOutputDevice& Out, UBOOL IsLocal, UBOOL IsParm) const;
    virtual void ExportCppItem(FOutputDevice& Out) const = 0;

    // Write or read a value in binary form, for packages and for the network
    virtual void SerializeItem(FArchive& Ar, void* Value) const = 0;
    virtual UBOOL NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const;

    // Convert a value to text and back. ExportTextItem appends to ValueStr. ImportText returns a pointer
    // behind the text that it has read, or null on failure. For texts that people type, use KvTypedValue.h.
    virtual void ExportTextItem(FString& ValueStr, BYTE* PropertyValue, BYTE* DefaultValue,
                                INT PortFlags) const = 0;
    virtual const TCHAR* ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const = 0;
    virtual UBOOL ExportText(INT ArrayIndex, FString& ValueStr, BYTE* Data, BYTE* Delta, INT PortFlags) const;

    // Copy and destroy the property's values
    virtual void CopySingleValue(void* Dest, const void* Src) const;
    virtual void CopyCompleteValue(void* Dest, const void* Src) const;
    virtual void DestroyValue(void* Dest) const; // destroys all ArrayDim elements and leaves them empty
    virtual UBOOL Port() const;                  // whether the property takes part in text export and import
    virtual BYTE GetID() const;                  // the number of the property's type in package files

    UField* GetOuterUField() const { return static_cast<UField*>(GetOuter()); }
    INT GetSize() const { return ArrayDim * ElementSize; }
    UBOOL Matches(const void* A, const void* B, INT ArrayIndex) const
    {
        INT Position = Offset + ArrayIndex * ElementSize;
        return Identical(static_cast<const BYTE*>(A) + Position,
                         B ? static_cast<const BYTE*>(B) + Position : nullptr);
    }
    UBOOL ShouldSerializeValue(FArchive& Ar) const
    {
        return !(PropertyFlags & PROP_Native) && !((PropertyFlags & PROP_Transient) && Ar.IsPersistent());
    }

protected:
    // Places the property behind the last one in its owner's memory layout.
    void SetLayout(EValueKind Kind, SQWORD InElementSize, INT Alignment);
};

// Declares the functions that every property type overrides.
#define KV_VALUE_FUNCTIONS                                                                                   \
    void Link(FArchive& Ar, UProperty* Prev) override;                                                       \
    UBOOL Identical(const void* A, const void* B) const override;                                            \
    void ExportCppItem(FOutputDevice& Out) const override;                                                   \
    void SerializeItem(FArchive& Ar, void* Value) const override;                                            \
    void ExportTextItem(FString& ValueStr, BYTE* PropertyValue, BYTE* DefaultValue, INT PortFlags)           \
        const override;                                                                                      \
    const TCHAR* ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const override;                  \
    void CopySingleValue(void* Dest, const void* Src) const override;

class CORE_API KV_RECORD UByteProperty : public UProperty
{
    KV_OBJECT_CLASS(UByteProperty, UProperty, 0)
public:
    UEnum* Enum; // the enumeration that names the values; null for a plain number

    UByteProperty() {}
    UByteProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags,
                  UEnum* InEnum = nullptr);

    void Serialize(FArchive& Ar) override;
    KV_VALUE_FUNCTIONS
    UBOOL NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const override;
    void CopyCompleteValue(void* Dest, const void* Src) const override;
};

class CORE_API KV_RECORD UIntProperty : public UProperty
{
    KV_OBJECT_CLASS(UIntProperty, UProperty, 0)
public:
    UIntProperty() {}
    UIntProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags);

    KV_VALUE_FUNCTIONS
    UBOOL NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const override;
    void CopyCompleteValue(void* Dest, const void* Src) const override;
};

// A boolean: one bit of a 32-bit word. Neighbouring booleans share a word, and the first of them is bit 0.
// Static arrays and parameters don't share words.
class CORE_API KV_RECORD UBoolProperty : public UProperty
{
    KV_OBJECT_CLASS(UBoolProperty, UProperty, 0)
public:
    DWORD BitMask;

    UBoolProperty() {}
    // Describes a UBOOL member, not a bit field: the boolean is bit 0 of the member.
    UBoolProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags);

    void Serialize(FArchive& Ar) override;
    KV_VALUE_FUNCTIONS
    UBOOL NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const override;
};

class CORE_API KV_RECORD UFloatProperty : public UProperty
{
    KV_OBJECT_CLASS(UFloatProperty, UProperty, 0)
public:
    UFloatProperty() {}
    UFloatProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags);

    KV_VALUE_FUNCTIONS
    UBOOL NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const override;
    void CopyCompleteValue(void* Dest, const void* Src) const override;
};

class CORE_API KV_RECORD UObjectProperty : public UProperty
{
    KV_OBJECT_CLASS(UObjectProperty, UProperty, 0)
public:
    UClass* PropertyClass;
    UObjectProperty* NextReference; // next object property in the owner's list RefLink

    UObjectProperty() {}
    UObjectProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags, UClass* InClass);

    void Serialize(FArchive& Ar) override;
    KV_VALUE_FUNCTIONS
    UBOOL NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const override;
    void CopyCompleteValue(void* Dest, const void* Src) const override;

    UBOOL MayReferTo(UObject* Object) const; // whether the property's type allows this object
};

// A reference to a class.
class CORE_API KV_RECORD UClassProperty : public UObjectProperty
{
    KV_OBJECT_CLASS(UClassProperty, UObjectProperty, 0)
public:
    UClass* MetaClass; // only this class and its subclasses are allowed

    UClassProperty() {}
    UClassProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags, UClass* InMetaClass);

    void Serialize(FArchive& Ar) override;
    const TCHAR* ImportText(const TCHAR* Buffer, BYTE* Data, INT PortFlags) const override;
    BYTE GetID() const override;
};

class CORE_API KV_RECORD UNameProperty : public UProperty
{
    KV_OBJECT_CLASS(UNameProperty, UProperty, 0)
public:
    UNameProperty() {}
    UNameProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags);

    KV_VALUE_FUNCTIONS
    void CopyCompleteValue(void* Dest, const void* Src) const override;
};

class CORE_API KV_RECORD UStrProperty : public UProperty
{
    KV_OBJECT_CLASS(UStrProperty, UProperty, 0)
public:
    UStrProperty() {}
    UStrProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags);

    KV_VALUE_FUNCTIONS
    void DestroyValue(void* Dest) const override;
};

class CORE_API KV_RECORD UFixedArrayProperty : public UProperty
{
    KV_OBJECT_CLASS(UFixedArrayProperty, UProperty, 0)
public:
    UProperty* Inner;
    INT Count;

    UFixedArrayProperty() {}
    UFixedArrayProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags);

    void Serialize(FArchive& Ar) override;
    KV_VALUE_FUNCTIONS
    UBOOL NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const override;
    void DestroyValue(void* Dest) const override;

    using UField::AddCppProperty;
    void AddCppProperty(UProperty* Property, INT InCount);
};

class CORE_API KV_RECORD UArrayProperty : public UProperty
{
    KV_OBJECT_CLASS(UArrayProperty, UProperty, 0)
public:
    UProperty* Inner;

    UArrayProperty() {}
    UArrayProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags);

    void Serialize(FArchive& Ar) override;
    KV_VALUE_FUNCTIONS
    UBOOL NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const override;
    void DestroyValue(void* Dest) const override;

    void AddCppProperty(UProperty* Property) override;

    void Empty(FArray& Array, INT Slack = 0) const; // destroys the elements of one dynamic array
};

// A member that maps keys to values. Script can declare such a member, but its contents are never compared,
// copied or stored.
class CORE_API KV_RECORD UMapProperty : public UProperty
{
    KV_OBJECT_CLASS(UMapProperty, UProperty, 0)
public:
    UProperty* Key;
    UProperty* Value;

    UMapProperty() {}
    UMapProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags);

    void Serialize(FArchive& Ar) override;
    KV_VALUE_FUNCTIONS
    UBOOL NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const override;
    void DestroyValue(void* Dest) const override;
};

class CORE_API KV_RECORD UStructProperty : public UProperty
{
    KV_OBJECT_CLASS(UStructProperty, UProperty, 0)
public:
    UStruct* Struct;
    UStructProperty* NextStruct; // next struct property in the owner's list StructLink

    UStructProperty() {}
    UStructProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags, UStruct* InStruct);

    void Serialize(FArchive& Ar) override;
    KV_VALUE_FUNCTIONS
    UBOOL NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const override;
    void DestroyValue(void* Dest) const override;
};

#undef KV_VALUE_FUNCTIONS

// Returns whether two values of a property are the same. Unlike UProperty::Identical, distinguishes upper and
// lower case in strings, also in those inside of structs and arrays. Use this function to decide whether a
// value must be stored. A null B stands for the type's empty value.
CORE_API UBOOL IsSameValue(const UProperty* Property, const void* A, const void* B);

// A copy of a single value, outside of any object
class FValueCopy
{
public:
    FValueCopy(const UProperty* InProperty, const void* Value) : Property(InProperty)
    {
        Memory.AddZeroed(Property->GetSize());
        Property->CopySingleValue(Get(), Value);
    }
    FValueCopy(const FValueCopy&) = delete;
    FValueCopy& operator=(const FValueCopy&) = delete;
    ~FValueCopy() { Property->DestroyValue(Get()); }

    BYTE* Get() { return Memory.GetData(); }

private:
    const UProperty* Property;
    TArray<BYTE> Memory;
};

// Finds the object to which the text of a value refers. While script is running, finds no objects in the transient
// package. These are the program's own objects, such as its network driver: script from a server must not get access to
// them by their names.
CORE_API UObject* appFindReferenced(UClass* Class, const TCHAR* Name);

// The header in front of each stored property value of an object. A tag with the name None ends the list.
struct CORE_API FPropertyTag
{
    BYTE Type;
    BYTE Info; // property type, size code and, for a boolean, the value
    FName Name;
    FName StructName;
    INT Size; // size in bytes of the property value that follows
    INT ArrayIndex;

    friend CORE_API FArchive& operator<<(FArchive& Ar, FPropertyTag& Tag);
    void SerializeTaggedProperty(FArchive& Ar, UProperty* Property, BYTE* Value);
};
