#pragma once
// The movements of skeletons, kept apart from the meshes that they move.

#include "KvRefArray.h"
#include "Mesh/KvAnimSeq.h"

// A place or a rotation in 6 bytes.
class ENGINE_API FAnimVec
{
public:
    SWORD X, Y, Z;

    // A place: Scale brings it into the range from -1 to 1, and its reciprocal back.
    FAnimVec() {}
    FAnimVec(FVector V, FLOAT Scale) { Init(V, Scale); }
    void Init(const FVector& V, FLOAT Scale);
    FVector Vector(FLOAT Scale) const;

    // A rotation: a unit quaternion
    explicit FAnimVec(FQuat Q);
    FQuat Quat() const;

    static INT IntVal(FLOAT F) { return appRound(F); }

    friend FArchive& operator<<(FArchive& Ar, FAnimVec& V) { return Ar << V.X << V.Y << V.Z; }
};
static_assert(sizeof(FAnimVec) == 6);

struct FSkelAnimBone
{
    FName Name;
    INT Flags;
    INT ParentIndex; // the root is its own parent

    friend FArchive& operator<<(FArchive& Ar, FSkelAnimBone& Bone)
    {
        return Ar << Bone.Name << Bone.Flags << Bone.ParentIndex;
    }
};

// How one bone moves in one sequence: views of the set's keys.
struct ENGINE_API FSkelTrack
{
    INT Flags;
    TRefArray<FAnimVec> RotKeyRef;
    TRefArray<FAnimVec> PosKeyRef; // one for all, or as many as there are rotations
    TRefArray<BYTE> KeyTimeRef;    // steps between keys; the first counts for nothing
    FLOAT PosScale;
    FLOAT TimeQuantum; // of a step

    FPlace GetPlace(FLOAT Time, FLOAT Duration) const; // behind the last key it returns to the first
    FVector GetPosition(INT iKey) const
    {
        return PosKeyRef(PosKeyRef.Num() == 1 ? 0 : iKey).Vector(PosScale);
    }

    friend FArchive& operator<<(FArchive& Ar, FSkelTrack& Track)
    {
        return Ar << Track.Flags << Track.RotKeyRef << Track.PosKeyRef << Track.KeyTimeRef << Track.PosScale
                  << Track.TimeQuantum;
    }
};

struct MotionChunk
{
    DWORD MotionData[3];
    FLOAT Duration;
    DWORD MotionData2[2];
    TArray<INT> MotionInts;
    TArray<FSkelTrack> Tracks; // one for each bone of the set

    friend FArchive& operator<<(FArchive& Ar, MotionChunk& Chunk)
    {
        return Ar << Chunk.MotionData[0] << Chunk.MotionData[1] << Chunk.MotionData[2] << Chunk.Duration
                  << Chunk.MotionData2[0] << Chunk.MotionData2[1] << Chunk.MotionInts << Chunk.Tracks;
    }
};

class ENGINE_API KV_RECORD UAnimation : public UObject
{
    KV_OBJECT_CLASS(UAnimation, UObject, 0)
public:
    TArray<FSkelAnimBone> AnimBones;
    TArray<FAnimVec> RotKeys, PosKeys; // of all tracks, one behind the other
    TArray<BYTE> KeyTimes;
    TArray<MotionChunk> Moves; // one for each sequence
    TArray<FMeshAnimSeq> AnimSeqs;

    // Tools' own
    struct FScratch44
    {
        DWORD Data[11];
    };
    struct FScratch32
    {
        DWORD Data[8];
    };
    TArray<FScratch44> ScratchA;
    INT ScratchValue;
    TArray<FScratch32> ScratchB;
    TArray<FScratch44> ScratchC;
    FLOAT ScratchScale;

    UAnimation() : ScratchValue(0), ScratchScale(1.f) {}
    UAnimation(const UAnimation& Src);
    UAnimation& operator=(const UAnimation& Src);
    void Serialize(FArchive& Ar) override;

    virtual FMeshAnimSeq* GetAnimSeq(FName Name);
    virtual const FMeshAnimSeq* GetAnimSeq(FName Name) const;
    virtual MotionChunk* GetMovement(FName Name);
    virtual const MotionChunk* GetMovement(FName Name) const;
    virtual INT MemFootprint();

    // Points the tracks at their keys, whose counts they know. A set whose tracks and keys don't fit is refused.
    void LinkTracks();

private:
    void CheckLoaded() const;
};
static_assert(sizeof(UAnimation) == 156);
