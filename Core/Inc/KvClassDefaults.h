#pragma once
// Default values of classes, for whoever changes or keeps them.

#include "KvBuffer.h"
#include "KvProperty.h"

// In the editor, the defaults of a class follow this machine's settings, as its objects do. While this lives, they are those
// that belong into its package: for writing them.
class CORE_API FPackageValues
{
public:
    explicit FPackageValues(UClass* InClass); // may be null
    ~FPackageValues();
    FPackageValues(const FPackageValues&) = delete;
    FPackageValues& operator=(const FPackageValues&) = delete;

private:
    UClass* const Class;
};

// Objects, and classes below, keep only what differs from a class's defaults. So whoever changes these makes one of these
// before: Finish lets all follow that had the old values, as they would once they are loaded again.
class CORE_API FDefaultsChange
{
public:
    explicit FDefaultsChange(UClass* InClass);
    ~FDefaultsChange();
    void Finish();
    FDefaultsChange(const FDefaultsChange&) = delete;
    FDefaultsChange& operator=(const FDefaultsChange&) = delete;

private:
    UClass* const Class;
    TArray<BYTE> Old, OldInPackage;
};

// The last part of it, for a class that was made anew with the same members. Those below it that were, too, have their
// values already.
CORE_API void FollowDefaults(UClass* Class, const TArray<BYTE>& Old, const TArray<BYTE>& OldInPackage,
                             const TMap<UClass*, INT>& MadeAnew);

// Values by the names of their properties, as in a package. Objects and names keep their numbers, so they last as long as
// nothing is collected.
class CORE_API FDefaultsWriter : public FByteArrayWriter
{
public:
    explicit FDefaultsWriter(TArray<BYTE>& Bytes) : FByteArrayWriter(Bytes) { ArIsTrans = 0; }
    using FArchive::operator<<;
    FArchive& operator<<(UObject*& Object) override { return WriteIndex(MapObject(Object)); }
    FArchive& operator<<(FName& Name) override { return WriteIndex(MapName(&Name)); }
    INT MapObject(UObject* Object) override { return Object ? Object->GetIndex() + 1 : 0; }
    INT MapName(FName* Name) override { return Name->GetIndex(); }

private:
    FArchive& WriteIndex(INT Index) { return *this << AR_INDEX(Index); }
};

class CORE_API FDefaultsReader : public FBufferReader
{
public:
    explicit FDefaultsReader(const TArray<BYTE>& Bytes) : FBufferReader(Bytes) { ArIsTrans = 0; }
    using FArchive::operator<<;
    FArchive& operator<<(UObject*& Object) override
    {
        const INT Index = ReadIndex();
        Object = Index ? UObject::GetIndexedObject(Index - 1) : nullptr;
        return *this;
    }
    FArchive& operator<<(FName& Name) override
    {
        Name = FName::FromEntry(FName::GetEntry(ReadIndex()));
        return *this;
    }

private:
    INT ReadIndex()
    {
        INT Index = 0;
        *this << AR_INDEX(Index);
        return Index;
    }
};
