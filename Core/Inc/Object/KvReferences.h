#pragma once
// Archives that follow the references between objects.

#include "Object/KvObject.h"

// Reads an object reference from memory. References in bytecode are unaligned.
inline UObject* LoadReference(UObject*& Reference)
{
    UObject* Object;
    std::memcpy(&Object, &Reference, sizeof(Object));
    return Object;
}

// Visits objects depth first: serialises each object as soon as it meets a reference to it. Beyond a maximum
// depth, objects are queued and visited later, as a long chain would exhaust the stack.
class CORE_API FArchiveWalk : public FArchive
{
protected:
    void Enter(UObject* Object);
    virtual void Visit(UObject* Object) { Object->Serialize(*this); }

    UObject* Context = nullptr; // the object that is being serialised; null at the roots
    INT Depth = 0;              // length of the chain of references that leads to the object

private:
    struct FWalkEntry
    {
        UObject* Object;
        INT Depth;
    };
    void Follow(FWalkEntry Entry);

    TArray<FWalkEntry> PendingEntries;
    INT Nesting = 0;
};

// The mark phase of the garbage collector. The constructor sets RF_Unreached on all objects and names.
// Visiting an object or a name clears its flag.
class CORE_API FArchiveTagUsed : public FArchiveWalk
{
public:
    explicit FArchiveTagUsed(UObject* InTarget = nullptr);
    FArchive& operator<<(UObject*& Reference) override;
    FArchive& operator<<(FName& Name) override;

    UObject* Target; // before: the object to search for; afterwards: the first object found that refers to it

protected:
    void Visit(UObject* Object) override;
};
extern CORE_API INT GObjRefsSeen; // number of object references that the last mark phase has visited

// FArchiveTraceRoute stores one such entry for each object that it finds. The entry describes the shortest
// known path to the object from a root, which is an object that the garbage collector always keeps. Following
// Referencer from entry to entry leads back to the root.
struct FRootPathEntry
{
    INT Depth;
    UObject* Referencer; // the object that refers to this one; null for a root
};

// Finds the chain of references through which a root keeps an object alive.
class CORE_API FArchiveTraceRoute : public FArchiveWalk
{
public:
    // Returns the path from a root to the object; empty if the object is unreachable.
    static TArray<UObject*> FindShortestRootPath(UObject* Object);
    FArchive& operator<<(UObject*& Reference) override;
    using FArchive::operator<<;

private:
    explicit FArchiveTraceRoute(TMap<UObject*, FRootPathEntry>& InRoutes) : Routes(InRoutes) {}

    TMap<UObject*, FRootPathEntry>& Routes;
};
