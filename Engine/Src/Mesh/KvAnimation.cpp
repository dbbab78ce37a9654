// Skeletal animations.

#include "Mesh/KvAnimation.h"
#include "KvMeshPose.h"

// ---- Packed animation keys ---------------------------------------------------------------------------------

// Converts an angle from std::asin to 16 bits. Such an angle is at most a quarter turn, which becomes 32767.
constexpr FLOAT AngleScale = 20860.12f;

// Each component must lie between -1 and 1 after the multiplication by Scale, to fit in 16 bits.
// Vector multiplies too, so it needs the reciprocal: with 0.01 here, 50 is stored as about 16383,
// and Vector(100) gives about 50 again.
void FAnimVec::Init(const FVector& V, FLOAT Scale)
{
    const auto Pack = [Scale](FLOAT F) { return SWORD(IntVal(F * Scale * 32767.f)); };
    X = Pack(V.X);
    Y = Pack(V.Y);
    Z = Pack(V.Z);
}

FVector FAnimVec::Vector(FLOAT Scale) const
{
    return FVector(X, Y, Z) * (Scale * (1 / 32767.f));
}

// Packs X, Y and Z of a quaternion. W isn't stored: the signs are chosen so that W is positive, and W then
// follows from the others. Rounding can make X, Y or Z slightly larger than 1, so they are clamped.
FAnimVec::FAnimVec(FQuat Q)
{
    // Negating all four parts of a quaternion leaves its rotation unchanged, so the sign of W can
    // be moved to the others.
    const auto Pack = [Sign = Q.W < 0 ? -1.f : 1.f](FLOAT F)
    { return SWORD(IntVal(std::asin(Clamp(F * Sign, -1.f, 1.f)) * AngleScale)); };
    X = Pack(Q.X);
    Y = Pack(Q.Y);
    Z = Pack(Q.Z);
}

FQuat FAnimVec::Quat() const
{
    // The factor is the reciprocal of AngleScale; the two must change together. For example, 0.5
    // is packed as about 10922, which is 0.5236 radians here, with a sine of 0.5.
    const auto Unpack = [](SWORD Angle) { return std::sin(FLOAT(Angle) * 4.79383634e-05f); };
    return FQuat(Unpack(X), Unpack(Y), Unpack(Z));
}

// ---- Bone tracks -------------------------------------------------------------------------------------------

FPlace FSkelTrack::GetPlace(FLOAT Time, FLOAT Duration) const
{
    // Key 0 lies at time 0, and each later entry of KeyTimeRef is the distance from the key
    // before. With a TimeQuantum of 1, entries 0, 2, 3 and a Time of 3, the keys lie at 0, 2 and
    // 5, so Last is 2, Next is 5 and Alpha is 1/3.
    const INT NumKeys = KeyTimeRef.Num();
    INT iNext = 1;
    FLOAT Last = 0, Next = 0;
    for (; iNext < NumKeys; iNext++)
    {
        Next += KeyTimeRef(iNext) * TimeQuantum;
        if (Next > Time)
            break;
        Last = Next;
    }
    const INT iLast = iNext - 1;
    if (NumKeys == 1 || Last == Time)
        return FPlace(RotKeyRef(iLast).Quat(), GetPosition(iLast));
    // After the last key, the pose blends back to key 0, which it reaches at Duration, so that a
    // loop closes without a jump.
    if (iNext == NumKeys)
    {
        iNext = 0;
        Next = Duration;
    }
    const FLOAT Alpha = Next > Last ? (Time - Last) / (Next - Last) : 0.f;
    return FPlace(SlerpQuat(RotKeyRef(iLast).Quat(), RotKeyRef(iNext).Quat(), Alpha),
                  GetPosition(iLast) * (1 - Alpha) + GetPosition(iNext) * Alpha);
}

// ---- Animation sets ----------------------------------------------------------------------------------------

UAnimation::UAnimation(const UAnimation& Src) : UObject(Src)
{
    *this = Src;
}

UAnimation& UAnimation::operator=(const UAnimation& Src)
{
    UObject::operator=(Src);
    AnimBones = Src.AnimBones;
    RotKeys = Src.RotKeys;
    PosKeys = Src.PosKeys;
    KeyTimes = Src.KeyTimes;
    Moves = Src.Moves;
    AnimSeqs = Src.AnimSeqs;
    ScratchA = Src.ScratchA;
    ScratchValue = Src.ScratchValue;
    ScratchB = Src.ScratchB;
    ScratchC = Src.ScratchC;
    ScratchScale = Src.ScratchScale;
    // The tracks hold pointers into the key arrays, so they must be set again once this object has
    // its own copies of the keys.
    LinkTracks();
    return *this;
}

void UAnimation::Serialize(FArchive& Ar)
{
    guard(UAnimation::Serialize);
    Super::Serialize(Ar);
    Ar << AnimBones << Moves << AnimSeqs << RotKeys << PosKeys << KeyTimes;
    if (!Ar.IsLoading())
        return;
    LinkTracks();
    CheckLoaded();
    unguardf((TEXT("(%s)"), GetFullName()));
}

// The keys of all tracks lie one after the other in three shared arrays, and a track brings only
// its counts. If the first two tracks have 3 and 5 rotation keys, they get RotKeys 0 to 2 and 3 to
// 7. The order of the loops thus decides which keys belong to a track.
void UAnimation::LinkTracks()
{
    INT NumRot = 0, NumPos = 0, NumTimes = 0;
    const auto Link = [this](auto& View, auto& Keys, INT& First)
    {
        // A track needs at least one key, because GetPlace reads one in any case.
        RequireValid(View.Num() > 0 && View.Num() <= Keys.Num() - First, this, TEXT("a track's keys"));
        View = {Keys.GetData() + First, View.Num()};
        First += View.Num();
    };
    for (MotionChunk& Chunk : Moves)
        for (FSkelTrack& Track : Chunk.Tracks)
        {
            Link(Track.RotKeyRef, RotKeys, NumRot);
            Link(Track.PosKeyRef, PosKeys, NumPos);
            Link(Track.KeyTimeRef, KeyTimes, NumTimes);
            // Rotations and times share an index. A single position serves for a bone that only
            // turns.
            RequireValid(Track.RotKeyRef.Num() == Track.KeyTimeRef.Num() &&
                             (Track.PosKeyRef.Num() == 1 || Track.PosKeyRef.Num() == Track.KeyTimeRef.Num()),
                         this, TEXT("a track's times"));
        }
}

void UAnimation::CheckLoaded() const
{
    // GetMovement uses the index of a sequence for Moves too.
    RequireValid(Moves.Num() >= AnimSeqs.Num(), this, TEXT("its sequences"));
    for (const FMeshAnimSeq& Seq : AnimSeqs)
        RequireValid(Seq.NumFrames >= 1, this, TEXT("a sequence"));
    for (const MotionChunk& Chunk : Moves)
        RequireValid(Chunk.Tracks.Num() <= AnimBones.Num(), this, TEXT("its tracks"));
    // A parent comes before its children, so a loop in index order meets it first. Bone 0 is the
    // root and its own parent.
    for (INT i = 0; i < AnimBones.Num(); i++)
        RequireValid(AnimBones(i).ParentIndex >= 0 &&
                         (i ? AnimBones(i).ParentIndex < i : !AnimBones(i).ParentIndex),
                     this, TEXT("a bone's parent"));
}

FMeshAnimSeq* UAnimation::GetAnimSeq(FName Name)
{
    return FindSequence(AnimSeqs, Name);
}
const FMeshAnimSeq* UAnimation::GetAnimSeq(FName Name) const
{
    return FindSequence(AnimSeqs, Name);
}

MotionChunk* UAnimation::GetMovement(FName Name)
{
    const FMeshAnimSeq* Seq = GetAnimSeq(Name);
    return Seq ? &Moves(INT(Seq - AnimSeqs.GetData())) : nullptr;
}
const MotionChunk* UAnimation::GetMovement(FName Name) const
{
    return const_cast<UAnimation*>(this)->GetMovement(Name);
}

INT UAnimation::MemFootprint()
{
    INT NumTracks = 0;
    for (const MotionChunk& Chunk : Moves)
        NumTracks += Chunk.Tracks.Num();
    // The sizes per element are fixed numbers, which don't follow changes to the types.
    return KeyTimes.Num() + 6 * (RotKeys.Num() + PosKeys.Num()) + 48 * Moves.Num() + 12 * AnimBones.Num() +
           36 * NumTracks + 32 * AnimSeqs.Num() + INT(sizeof(UAnimation));
}

KV_IMPLEMENT_CLASS(UAnimation)
