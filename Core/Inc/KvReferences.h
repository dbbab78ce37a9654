#pragma once
// Archives that follow the references between objects.

#include "KvObject.h"

// The object behind a reference that an archive gets. References in bytecode have no alignment.
inline UObject* LoadReference(UObject*& Reference)
{
    UObject* Object;
    std::memcpy(&Object, &Reference, sizeof(Object));
    return Object;
}

// Serialises an object as soon as a reference leads to it, from within the object that refers to it. A long
// chain of objects would exhaust the stack, so what lies too deep waits until the walk is back at its start.
class CORE_API FArchiveWalk : public FArchive
{
protected:
    void Enter(UObject* Object);
    virtual void Visit(UObject* Object) { Object->Serialize(*this); }

    UObject* Context = nullptr; // the object that is being serialised; null at the roots
    INT Depth = 0;              // how many objects lead to what is met now; 0 at the roots

private:
    struct FStop
    {
        UObject* Object;
        INT Depth;
    };
    void Follow(FStop Stop);

    TArray<FStop> Waiting;
    INT Nesting = 0;
};

// Marks what can be reached: takes RF_Unreached from every object and name that it meets. Making one sets the
// flag on all of them.
class CORE_API FArchiveTagUsed : public FArchiveWalk
{
public:
    explicit FArchiveTagUsed(UObject* InTarget = nullptr);
    FArchive& operator<<(UObject*& Reference) override;
    FArchive& operator<<(FName& Name) override;

    UObject* Target; // becomes the first object that is found to refer to it

protected:
    void Visit(UObject* Object) override;
};
extern CORE_API INT GObjRefsSeen; // references that the last of these archives met

// How the root path search came to an object.
struct FRootPathEntry
{
    INT Depth;
    UObject* Referencer; // null for a root
};

// Finds out by which references a root keeps an object alive.
class CORE_API FArchiveTraceRoute : public FArchiveWalk
{
public:
    // From a root to the object; empty when nothing keeps it.
    static TArray<UObject*> FindShortestRootPath(UObject* Object);
    FArchive& operator<<(UObject*& Reference) override;
    using FArchive::operator<<;

private:
    explicit FArchiveTraceRoute(TMap<UObject*, FRootPathEntry>& InRoutes) : Routes(InRoutes) {}

    TMap<UObject*, FRootPathEntry>& Routes;
};
