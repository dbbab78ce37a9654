#pragma once
// Poses of actors, kept between pictures.

#include "Actor/KvActor.h"
#include "Game/KvEngine.h"
#include "Mesh/KvMesh.h"

// The kinds of poses, which tell their numbers in GCache apart. All numbers of an actor share the bits above these.
enum EPoseKind : BYTE
{
    POSE_Vertices = 29,
    POSE_Bones = 52
};

// An actor's pose in one mesh, locked in GCache while this lives. An actor may be drawn in several meshes: armour wears its
// owner's pose. T begins with the mesh and the number of its elements.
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

    // Whether there is one that fits. If not, a new one takes its place.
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

// Whose animation an actor shows
inline AActor* GetAnimator(AActor* Actor)
{
    return Actor->bAnimByOwner && Actor->Owner ? Actor->Owner : Actor;
}
inline const AActor* GetAnimator(const AActor* Actor)
{
    return GetAnimator(const_cast<AActor*>(Actor));
}

// A place within a stream of structs that each begin with a point
inline FVector& GetPointAt(FVector* First, INT Size, INT Index)
{
    return *reinterpret_cast<FVector*>(reinterpret_cast<BYTE*>(First) + Index * Size);
}

// A point that is given along the axes of C
inline FVector PlaceIn(const FCoords& C, const FVector& P)
{
    return C.Origin + C.XAxis * P.X + C.YAxis * P.Y + C.ZAxis * P.Z;
}

inline void RequireSound(UBOOL Condition, const UObject* Object, const TCHAR* What)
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
