#pragma once
// The pose of an actor's skeleton, as GCache keeps it.

#include "KvMeshPose.h"
#include "Mesh/KvSkeletalMesh.h"

struct CFSkelHeader
{
    static constexpr INT BoneSize = sizeof(INT) + sizeof(FPlace);

    const UMesh* Mesh;
    INT Count; // of the bones, whose links and places lie behind this

    // What the pose was computed from
    const UAnimation* LinkedAnim = nullptr;
    FName LastSequence = NAME_None;
    FLOAT LastPosition = -1.f;
    FLOAT LastTween = -1.f;
    UBOOL bValid = 0;
    UBOOL bHadChannels = 0; // which changed places of bones

    FCoords MeshCoords; // of the actor, as of the last call
    FBox SequenceBox{0};

    // The root: how it was last seen, and in mesh space what the actor has yet to walk and what kept it from walking
    FName RootSequence = NAME_None;
    FLOAT RootPosition = 0.f;
    FLOAT RootTween = 0.f;
    FVector RootPlace{0.f};
    FVector RootWay{0.f};
    FVector RootRest{0.f};

    // The track that drives each bone, or INDEX_NONE
    INT* GetLinks() { return reinterpret_cast<INT*>(this + 1); }
    FPlace* GetPlaces() { return reinterpret_cast<FPlace*>(GetLinks() + Count); }
};

using FSkelPose = TPoseItem<CFSkelHeader, POSE_Bones>;
