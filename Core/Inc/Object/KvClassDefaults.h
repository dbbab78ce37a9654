#pragma once
// Helpers for code that changes, saves or compares the default values of classes.

#include <functional>
#include "Base/KvBuffer.h"
#include "Object/KvProperty.h"

// Finds a value in the settings file: that of a class, or else of its nearest super class that has one.
CORE_API UBOOL FindClassSetting(const UClass* Class, const TCHAR* Key, FString& Value);

// In the editor, the user's settings override the config properties of class defaults. While an
// FPackageValues exists, the class has the values from its package again, so that they can be saved or
// compared.
class CORE_API FPackageValues
{
public:
    explicit FPackageValues(UClass* InClass); // has no effect if InClass is null
    ~FPackageValues();
    FPackageValues(const FPackageValues&) = delete;
    FPackageValues& operator=(const FPackageValues&) = delete;

private:
    UClass* const Class;
};

// Returns whether the user has changed default values of this class or a super class, and hasn't saved that class.
CORE_API UBOOL HasUnsavedDefaults(const UClass* Class);

// Updates objects and subclasses after a change of a class's default values. Create an FDefaultsChange before
// you change the values, and call Finish afterwards: all objects and subclasses that had the old values get
// the new ones.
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
    TArray<BYTE> Old, OldPackageConfig;
};

// Passes the changed default values of a class on to its subclasses and objects: a variable that still has
// the old default value gets the new one. Old and OldPackageConfig are copies of the class's Defaults and
// PackageConfig from before the change. Skips the subclasses in Recompiled: they were recompiled together
// with the class, and already have their new values.
CORE_API void PropagateDefaults(UClass* Class, const TArray<BYTE>& Old, const TArray<BYTE>& OldPackageConfig,
                                const TMap<UClass*, INT>& Recompiled);

// Objects also have old values, which undo can restore. While changed default values are passed on, this function
// is called for each changed class. For each recorded state of an object of exactly this class, it gives the
// object that state, calls Update and records the result. Empty if there is no undo history.
extern CORE_API std::function<void(const UClass* Class, const std::function<void(UObject* Object)>& Update)>
    GUpdateRecordedObjects;

// Writes values with the names of their properties, as in a package. Objects and names are stored as table
// indices, so the data is valid only until the next garbage collection.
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
        // The index can be any number if a struct's members have changed since.
        const INT Index = ReadIndex();
        Name =
            FName::FromEntry(Index >= 0 && Index < FName::GetMaxNames() ? FName::GetEntry(Index) : nullptr);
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
