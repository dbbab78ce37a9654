#pragma once
// The cached pose of an actor's skeleton.

#include "KvMeshPose.h"
#include "Mesh/KvSkeletalMesh.h"

struct CFSkelHeader
{
    static constexpr INT BoneSize = sizeof(INT) + sizeof(FPlace);

    const UMesh* Mesh;
    INT Count; // number of bones; their links and positions follow this struct in memory

    // The inputs from which the pose was computed
    const UAnimation* LinkedAnim = nullptr;
    FName LastSequence = NAME_None;
    FLOAT LastPosition = -1.f;
    FLOAT LastTween = -1.f;
    UBOOL bValid = 0;
    UBOOL bHadChannels = 0; // whether animation channels changed some of the bones

    FCoords MeshCoords; // the actor's coordinate system at the last call of ApplyAnim
    FBox SequenceBox{0};

    // Root motion: the last state of the root bone, the movement that the actor must still make
    // (PendingRootMovement), and the part that was blocked (BlockedRootMovement), both in mesh space.
    // RootPosition is a position in the animation sequence, but LastRootLocation is the bone's location.
    FName RootSequence = NAME_None;
    FLOAT RootPosition = 0.f;
    FLOAT RootTween = 0.f;
    FVector LastRootLocation{0.f};
    FVector PendingRootMovement{0.f};
    FVector BlockedRootMovement{0.f};

    // For each bone, the index of its animation track, or INDEX_NONE
    INT* GetLinks() { return reinterpret_cast<INT*>(this + 1); }
    FPlace* GetPlaces() { return reinterpret_cast<FPlace*>(GetLinks() + Count); }
};

using FSkelPose = TPoseItem<CFSkelHeader, POSE_Bones>;
