#pragma once
// Declares the members of native classes and structs to script.

#include "KvClass.h"

class CORE_API FMemberTable
{
public:
    // Member points into the memory. The native type's text tells that of script: AActor* is Actor, TClassOf<AActor>
    // class<Actor>, TArrayNoInit<FString> array<string>.
    void Add(const TCHAR* NativeType, const TCHAR* Name, INT Count, const TCHAR* Modifiers,
             const void* Member);
    void AddFlag(const TCHAR* Name, const TCHAR* Modifiers); // the one that is set

protected:
    FMemberTable(UStruct* InOwner, BYTE* InMemory, INT InSize)
        : Owner(InOwner)
        , Memory(InMemory)
        , Size(InSize)
    {
    }

private:
    UStruct* Owner;
    BYTE* Memory;
    INT Size;
};

// Lends its rows an empty T, which shows where the members lie.
template<class T>
class TMemberTable : public FMemberTable
{
public:
    explicit TMemberTable(UStruct* Owner = T::StaticClass()) : FMemberTable(Owner, Memory, sizeof(T)) {}
    T* operator->() { return reinterpret_cast<T*>(Memory); }

private:
    alignas(T) BYTE Memory[sizeof(T)] = {};
};

// Makes a native class part of its package, once all its members are declared: it is laid out as it will be when the
// package is loaded. It's a fatal error if a member moves.
CORE_API void ExportNativeClass(UClass* Class);
