#pragma once
// Numbers for objects, names and replicated fields that both ends of a network connection agree on.

#include <memory>
#include "Package/KvLinker.h"

// One package of a package map, the list of packages that both ends of a network connection use.
struct CORE_API FPackageInfo
{
    FString FileName; // the package's file; empty if clients may not download it
    ULinkerLoad* Linker;
    UObject* Package;
    FGuid Guid;
    INT FileSize;
    INT ObjectBase; // network index of the package's first object; -1 until Compute runs
    INT ObjectCount;
    INT NameBase;
    INT NameCount;
    INT LocalGeneration;
    INT RemoteGeneration; // generation of the package at the other end; 0: same as LocalGeneration
    DWORD PackageFlags;

    explicit FPackageInfo(ULinkerLoad* InLinker = nullptr);
    friend CORE_API FArchive& operator<<(FArchive& Ar, FPackageInfo& Info);
};

// A replicated field of a class.
struct CORE_API FFieldNetCache
{
    UField* Field;
    INT NetIndex;       // the field's index among those of the class and its super classes
    INT ConditionIndex; // index of a property's replication condition; -1 for a function

    FFieldNetCache() = default;
    FFieldNetCache(UField* InField, INT InNetIndex, INT InConditionIndex)
        : Field(InField)
        , NetIndex(InNetIndex)
        , ConditionIndex(InConditionIndex)
    {
    }
    friend CORE_API FArchive& operator<<(FArchive& Ar, FFieldNetCache& Cache);
};

// The numbering of a class's replicated fields, linked to that of its super class.
class CORE_API FClassNetCache
{
public:
    // replicated properties, inherited ones included, that must be compared to find changes
    TArray<FFieldNetCache*> ReplicatedProperties;
    INT IndexBase = 0; // NetIndex of the class's first own field
    FClassNetCache* SuperCache = nullptr;
    INT RepConditionCount = 0;
    UClass* Class = nullptr;
    TArray<FFieldNetCache> FieldCaches; // the class's own replicated fields, in the order of NetIndex
    TMap<UObject*, FFieldNetCache*> FieldLookup;

    FClassNetCache() = default;
    explicit FClassNetCache(UClass* InClass) : Class(InClass) {}

    INT GetMaxIndex() const { return IndexBase + FieldCaches.Num(); }
    INT GetRepConditionCount() const { return RepConditionCount; }
    FFieldNetCache* GetFromField(UObject* Field);
    FFieldNetCache* GetFromIndex(INT Index);
    friend CORE_API FArchive& operator<<(FArchive& Ar, FClassNetCache& Cache);

    KV_OPERATOR_NEW
};

// Assigns indices to the objects and names of a list of packages, package by package. Both ends of a
// connection use the same list in the same order. A subclass decides how references to objects are sent.
class CORE_API KV_RECORD UPackageMap : public UObject
{
    KV_OBJECT_CLASS(UPackageMap, UObject, CLASS_Transient)
public:
    void Destroy() override;
    void Serialize(FArchive& Ar) override;

    virtual UBOOL CanSerializeObject(UObject* Object);
    virtual UBOOL SerializeObject(FArchive& Ar, UClass* Class, UObject*& Object);
    virtual UBOOL SerializeName(FArchive& Ar, FName& Name);
    virtual INT ObjectToIndex(UObject* Object);
    virtual UObject* IndexToObject(INT Index, UBOOL Load);
    virtual INT AddLinker(ULinkerLoad* Linker);
    virtual void Compute();
    virtual INT GetMaxObjectIndex() { return MaxObjectIndex; }
    virtual FClassNetCache* GetClassNetCache(UClass* Class);
    virtual UBOOL SupportsPackage(UObject* InOuter);

    // Removes all pointers to a linker from this package map. Call this before the linker is destroyed. The
    // linker's package stays in List, because List must be the same at both ends of the network connection.
    void ForgetLinker(ULinkerLoad* Linker);
    void Copy(UPackageMap* Other);
    void CopyLinkers(UPackageMap* Other);

    TArray<FPackageInfo> List; // packages in the order in which their indices are assigned

protected:
    UPackageMap() {}

    TMap<ULinkerLoad*, INT> LinkerLookup; // index of each linker's package in List
    // Maps each class to the numbering of its replicated fields. Copies of this package map share the
    // numberings.
    TMap<UClass*, std::shared_ptr<FClassNetCache>> ClassCaches;
    TArray<INT> NetNameIndex; // network index of each name table entry
    INT MaxObjectIndex;
    INT MaxNameIndex;
};
