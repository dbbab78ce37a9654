#pragma once
// Meshes with skeletal animation.

#include "Mesh/KvAnimation.h"
#include "Mesh/KvMesh.h"

struct CFSkelHeader;

// A bone in its rest pose, relative to its parent.
struct FSkelBone
{
    FName Name;
    DWORD Flags;
    FPlace Place;
    FLOAT Length;
    FLOAT XSize, YSize, ZSize;
    INT ParentIndex;    // index of the parent bone, which comes earlier; the root is its own parent
    INT NumDescendants; // number of descendants; they directly follow the bone in the array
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
    TArray<FSkelSourceWeight> SourceWeights; // vertex weights, which only external tools use
    TArray<FVector> SourcePoints;
    TArray<FSkelBone> Bones;

    // The skin: for each bone, the vertices that it moves and their weights, sorted by vertex.
    // InfluencePoints has the position of each of these vertices relative to the bone.
    TArray<FSkelInfluenceRange> BoneInfluenceRanges;
    TArray<FSkelInfluence> Influences;
    TArray<FVector> InfluencePoints;

    FBox MeanBox;   // mean of the bounding boxes of all sequences, relative to the root bone
    INT AttachBone; // the bone that carries the weapon
    FCoords AttachOffset;
    INT SkelToolValue;
    UAnimation* DefaultAnim;

    // The bones' positions and other results of the last call of GetFrame
    TArray<FVector> BonePositions;
    TArray<INT> BoneParents;
    TArray<BYTE> VertInfluenceCounts;
    INT bKeepBonePositions, bCountInfluences;
    // transforms the carried weapon's vertices to the coordinate system of GetFrame's results
    FCoords AttachCoords;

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

    // Returns the mesh's coordinate system in the world. Its Y axis is inverted.
    FCoords GetMeshCoords(const AActor* Owner) const;
    FVector MeshAdjust(const AActor* Owner) const; // the offset that puts the mesh's feet on the floor

private:
    void CheckLoaded() const;
    FBox GetSequenceBox(AActor* Actor) const;

    // Functions that compute the poses of an animated actor (KvPose.cpp)
    void ApplyAnim(AActor* Owner, CFSkelHeader* ParentPose, UBOOL RootOnly) const;
    void ComputePose(AActor* Owner, CFSkelHeader& OwnPose, CFSkelHeader& DrawnPose, UBOOL bPart,
                     UBOOL RootOnly) const;
    void LinkBones(const AActor* Owner, CFSkelHeader& OwnPose, const UAnimation& Set,
                   const MotionChunk& Chunk, UBOOL bPart) const;
    void ExtractRootMotion(const AActor* Owner, CFSkelHeader& OwnPose, const UAnimation& Set,
                           const MotionChunk& Chunk, FPlace& Place) const;
};
static_assert(sizeof(USkeletalMesh) == 684);
