#pragma once
// Poses of actors that are cached between frames.

#include "Actor/KvActor.h"
#include "Game/KvEngine.h"
#include "Mesh/KvMesh.h"

// The kind of a pose is part of its cache id. The higher bits identify the actor.
enum EPoseKind : BYTE
{
    POSE_Vertices = 29,
    POSE_Bones = 52
};

// Gives access to a pose in the cache: the positions of all vertices or bones of a mesh, as one actor shows
// them. The pose stays locked in the cache while this object exists. An actor has a separate pose for each
// mesh that follows its animation. For example, armour has its own mesh, but moves with the actor that wears
// it. The cached data begins with the struct T, which needs the members Mesh and Count. An array follows it,
// with Count elements: one for each vertex or bone.
template<class T, EPoseKind Kind>
class TPoseItem
{
public:
    TPoseItem(const AActor* Actor, const UMesh* Mesh) : Id(GetId(Actor, Mesh))
    {
        Pose = reinterpret_cast<T*>(GCache.Get(Id, Item, 8));
    }
    TPoseItem(const TPoseItem&) = delete;
    TPoseItem& operator=(const TPoseItem&) = delete;
    ~TPoseItem() { Unlock(); }

    // Returns whether the cache has a pose for this mesh with Count vertices or bones. If not, creates one,
    // which the caller must fill. ElementSize is the number of bytes for each vertex or bone.
    UBOOL FindOrMake(const UMesh* Mesh, INT Count, INT ElementSize)
    {
        if (Pose && Pose->Mesh == Mesh && Pose->Count == Count)
            return 1;
        if (Pose)
        {
            Unlock();
            GCache.Flush(Id);
        }
        Pose = new (GCache.Create(Id, Item, INT(sizeof(T)) + Count * ElementSize, 8)) T;
        Pose->Mesh = Mesh;
        Pose->Count = Count;
        return 0;
    }

    explicit operator bool() const { return Pose; }
    T& operator*() const { return *Pose; }
    T* operator->() const { return Pose; }

private:
    static QWORD GetId(const AActor* Actor, const UMesh* Mesh)
    {
        return QWORD(DWORD(Mesh->GetIndex())) << 32 | DWORD(Actor->GetIndex() * 256 + Kind);
    }
    void Unlock()
    {
        if (Pose)
            Item->Unlock();
        Pose = nullptr;
    }

    const QWORD Id;
    FMemCache::FCacheItem* Item = nullptr;
    T* Pose;
};

// Returns the actor whose animation this actor shows
inline AActor* GetAnimator(AActor* Actor)
{
    return Actor->bAnimByOwner && Actor->Owner ? Actor->Owner : Actor;
}
inline const AActor* GetAnimator(const AActor* Actor)
{
    return GetAnimator(const_cast<AActor*>(Actor));
}

// Accesses a point in an array of larger structs that begin with a point
inline FVector& GetPointAt(FVector* First, INT Size, INT Index)
{
    return *reinterpret_cast<FVector*>(reinterpret_cast<BYTE*>(First) + Index * Size);
}

inline void RequireValid(UBOOL Condition, const UObject* Object, const TCHAR* What)
{
    if (!Condition)
        appThrowf(TEXT("%s is damaged: %s"), Object->GetFullName(), What);
}

template<class T>
auto* FindSequence(T& AnimSeqs, FName Name)
{
    for (auto& Seq : AnimSeqs)
        if (Seq.Name == Name)
            return &Seq;
    return static_cast<decltype(&AnimSeqs(0))>(nullptr);
}
