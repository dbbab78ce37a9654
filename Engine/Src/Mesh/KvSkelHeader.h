#pragma once
// The cached pose of an actor's skeleton.

#include "KvMeshPose.h"
#include "Mesh/KvSkeletalMesh.h"

// The state of an actor's animation, from which its pose is computed
struct FAnimState
{
    const UAnimation* Set = nullptr;
    FName Sequence = NAME_None;
    FLOAT Position = -1.f;
    FLOAT Tween = -1.f;

    bool operator==(const FAnimState&) const = default;
};

struct CFSkelHeader
{
    static constexpr INT BoneSize = sizeof(INT) + sizeof(FPlace);

    const UMesh* Mesh;
    INT Count; // number of bones; their links and positions follow this struct in memory

    const UAnimation* LinkedAnim = nullptr; // the animation set to whose tracks GetLinks refers
    // The states for which the root bone and the other bones were computed. The root is often computed alone.
    FAnimState RootState, BonesState;
    UBOOL IsValid = 0;
    UBOOL HadChannels = 0; // whether animation channels changed some of the bones

    FCoords MeshCoords; // the actor's coordinate system at the last call of ApplyAnim
    FBox SequenceBox{0};

    // Root motion: the last location of the root bone, the movement that the actor must still make
    // (PendingRootMovement), and the part that was blocked (BlockedRootMovement), all in mesh space.
    FVector LastRootLocation{0.f};
    FVector PendingRootMovement{0.f};
    FVector BlockedRootMovement{0.f};

    // For each bone, the index of its animation track, or INDEX_NONE
    INT* GetLinks() { return reinterpret_cast<INT*>(this + 1); }
    FPlace* GetPlaces() { return reinterpret_cast<FPlace*>(GetLinks() + Count); }
};

using FSkelPose = TPoseItem<CFSkelHeader, POSE_Bones>;
