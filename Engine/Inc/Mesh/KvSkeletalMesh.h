#pragma once
// Meshes that bones move.

#include "Mesh/KvAnimation.h"
#include "Mesh/KvMesh.h"

struct CFSkelHeader;

// A bone as it rests, relative to its parent.
struct FSkelBone
{
    FName Name;
    DWORD Flags;
    FPlace Place;
    FLOAT Length;
    FLOAT XSize, YSize, ZSize;
    INT ParentIndex;    // an earlier bone; the root is its own parent
    INT NumDescendants; // those that follow directly
    INT Spare;

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FSkelBone& Bone);
};
static_assert(sizeof(FSkelBone) == 64);

struct FSkelInfluenceRange
{
    _WORD FirstInfluence, NumInfluences;
    _WORD Spares[2];

    friend FArchive& operator<<(FArchive& Ar, FSkelInfluenceRange& Range)
    {
        return Ar << Range.FirstInfluence << Range.NumInfluences << Range.Spares[0] << Range.Spares[1];
    }
};

struct FSkelInfluence
{
    static constexpr INT FullWeight = 65535;
    _WORD iVertex;
    _WORD Weight;

    friend FArchive& operator<<(FArchive& Ar, FSkelInfluence& Influence)
    {
        return Ar << Influence.iVertex << Influence.Weight;
    }
};

struct FSkelSourceWeight
{
    _WORD A, B;
    INT C;
    FLOAT D;

    friend FArchive& operator<<(FArchive& Ar, FSkelSourceWeight& Weight)
    {
        return Ar << Weight.A << Weight.B << Weight.C << Weight.D;
    }
};

class ENGINE_API KV_RECORD USkeletalMesh : public ULodMesh
{
    KV_OBJECT_CLASS(USkeletalMesh, ULodMesh, 0)
public:
    TArray<FSkelSourceWeight> SourceWeights; // tools' own
    TArray<FVector> SourcePoints;
    TArray<FSkelBone> Bones;

    // The skin: what each bone moves, sorted by vertex. InfluencePoints are the vertices' places on the bone.
    TArray<FSkelInfluenceRange> BoneInfluenceRanges;
    TArray<FSkelInfluence> Influences;
    TArray<FVector> InfluencePoints;

    FBox MeanBox;   // of BoundingBoxes, which a skeletal mesh has for each sequence, in the frame of its root
    INT AttachBone; // the hand
    FCoords AttachOffset;
    INT SkelToolValue;
    UAnimation* DefaultAnim;

    // Of the last GetFrame
    TArray<FVector> BonePositions;
    TArray<INT> BoneParents;
    TArray<BYTE> VertInfluenceCounts;
    INT bKeepBonePositions, bCountInfluences;
    FCoords AttachCoords; // leads from what the hand holds to where GetFrame's points are

    USkeletalMesh();
    void Serialize(FArchive& Ar) override;

    using ULodMesh::GetFrame;
    void GetFrame(FVector* OutVerts, INT Size, FCoords Coords, AActor* Owner, INT& LODRequest) override;
    FBox GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const override;
    FCoords GetRenderBoundingBox(const AActor* Owner, INT Exact) override;
    void SetScale(FVector NewScale) override;
    FVector GetRootMovement(AActor* Owner) override;
    void AdjustRootMovement(AActor* Owner, const FVector& Delta) override;
    FVector AnimCycleMovement(AActor* Owner) override;
    FCoords GetBoneCoords(AActor* Owner, INT Bone) const override;
    INT MemFootprint() override;
    virtual void FlipFaces();

    INT BoneIndex(FName Name) const;
    FName BoneName(INT Index) const;
    UBOOL IsInSubtree(INT Bone, INT Root) const
    {
        return Bones.IsValidIndex(Root) && Bone >= Root && Bone <= Root + Bones(Root).NumDescendants;
    }

    // Where the mesh stands in the world: its axes there, of which Y is turned round.
    FCoords GetMeshCoords(const AActor* Owner) const;
    FVector MeshAdjust(const AActor* Owner) const; // what puts its soles on the floor

private:
    void CheckLoaded() const;
    FBox GetSequenceBox(AActor* Actor) const;

    // Poses (KvPose.cpp)
    void ApplyAnim(AActor* Owner, CFSkelHeader* Header, UBOOL RootOnly) const;
    void ComputePose(AActor* Owner, CFSkelHeader& Entry, CFSkelHeader& Target, UBOOL bPart,
                     UBOOL RootOnly) const;
    void LinkBones(const AActor* Owner, CFSkelHeader& Entry, const UAnimation& Set, const MotionChunk& Chunk,
                   UBOOL bPart) const;
    void TakeRootMotion(const AActor* Owner, CFSkelHeader& Entry, const UAnimation& Set,
                        const MotionChunk& Chunk, FPlace& Place) const;
};
static_assert(sizeof(USkeletalMesh) == 684);
