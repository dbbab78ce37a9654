#pragma once
// Skeletal animations, which are stored apart from the meshes that use them.

#include "KvRefArray.h"
#include "Mesh/KvAnimSeq.h"

// A position or a rotation, packed into 6 bytes.
class ENGINE_API FAnimVec
{
public:
    SWORD X, Y, Z;

    // A position. Scale maps it to the range from -1 to 1, and its reciprocal maps it back.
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

// How one bone moves in one sequence: references to the animation's key arrays.
struct ENGINE_API FSkelTrack
{
    INT Flags;
    TRefArray<FAnimVec> RotKeyRef;
    TRefArray<FAnimVec> PosKeyRef; // a single key, or one for each rotation key
    TRefArray<BYTE> KeyTimeRef;    // time steps between keys; the first one is unused
    FLOAT PosScale;
    FLOAT TimeQuantum; // length of a time step

    // interpolates; after the last key, back to the first one
    FPlace GetPlace(FLOAT Time, FLOAT Duration) const;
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
    TArray<FAnimVec> RotKeys, PosKeys; // the keys of all tracks, one track after the other
    TArray<BYTE> KeyTimes;
    TArray<MotionChunk> Moves; // one for each sequence
    TArray<FMeshAnimSeq> AnimSeqs;

    // Used by external tools only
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

    // Sets the tracks' references to their keys after loading. Refuses the animation if the key counts don't
    // match.
    void LinkTracks();

private:
    void CheckLoaded() const;
};
static_assert(sizeof(UAnimation) == 156);
