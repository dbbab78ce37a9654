#pragma once
// Skeletal animations, which are stored apart from the meshes that use them.

#include "Base/KvRefArray.h"
#include "Mesh/KvAnimSeq.h"

// A position or a rotation, packed into 6 bytes.
class ENGINE_API FAnimVec
{
public:
    SWORD X, Y, Z;

    // Functions that pack a position, and unpack it again. Init multiplies V by Scale and stores each
    // component as a 16-bit integer. After this multiplication, the components must be in the range from -1
    // to 1. Vector unpacks the position: pass it 1 / Scale, with the Scale that was passed to Init.
    FAnimVec() {}
    FAnimVec(FVector V, FLOAT Scale) { Init(V, Scale); }
    void Init(const FVector& V, FLOAT Scale);
    FVector Vector(FLOAT Scale) const;

    // Functions for rotations, which are stored as unit quaternions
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
    INT ParentIndex; // index of the parent bone; the root bone is its own parent

    friend FArchive& operator<<(FArchive& Ar, FSkelAnimBone& Bone)
    {
        return Ar << Bone.Name << Bone.Flags << Bone.ParentIndex;
    }
};

// The movement of one bone in one animation sequence. The keys themselves are in the arrays of UAnimation.
struct ENGINE_API FSkelTrack
{
    INT Flags;
    TRefArray<FAnimVec> RotKeyRef;
    TRefArray<FAnimVec> PosKeyRef; // the bone's position keys: a single one, or as many as rotation keys
    TRefArray<BYTE> KeyTimeRef;    // time since the previous key, divided by TimeQuantum; the first is unused
    FLOAT PosScale;
    // KeyTimeRef contains times as whole numbers. Multiplying them by TimeQuantum gives times in the same
    // unit as MotionChunk::Duration.
    FLOAT TimeQuantum;

    // Returns the bone's position and rotation, interpolated between two keys. After the last key,
    // interpolates back to the first one.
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
    TArray<FSkelTrack> Tracks; // one track for each bone of the animation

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
    TArray<FAnimVec> RotKeys, PosKeys; // keys of all tracks; each track's keys are consecutive
    TArray<BYTE> KeyTimes;
    TArray<MotionChunk> Moves; // movement data of each animation sequence
    TArray<FMeshAnimSeq> AnimSeqs;

    // Data that only external tools use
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

    // Connects each track with its part of the key arrays after loading. Reports the animation as damaged if
    // the numbers of keys don't match.
    void LinkTracks();

private:
    void CheckLoaded() const;
};
static_assert(sizeof(UAnimation) == 156);
