// Computes the poses of skeletal meshes, from animation sequences, tweens, animation channels and root
// motion.

#include <algorithm>
#include "KvSkelHeader.h"

// ---- Tweens between poses ----------------------------------------------------------------------------------

// Returns the weight of the previous pose in the new one during a tween. A tween blends from an old pose to a
// new animation over several frames. The weight is the part of the tween that is still left, divided by the
// part that was left when the previous pose was computed. For example, if the tween goes on from 50 to 75
// percent, the weight is 25 / 50. So the result is the same for any frame rate.
static FLOAT GetOldPoseWeight(const AActor* Actor, UBOOL IsRestart, FLOAT LastTween)
{
    const FLOAT Left = IsRestart ? 1.f : 1.f - LastTween;
    return Actor->TweenSpeed != 0 && Left > 0 ? Clamp((1 - Actor->InstantTween) / Left, 0.f, 1.f) : 0.f;
}

static UBOOL HasRestarted(const AActor* Actor, const FAnimState& Last)
{
    return Actor->AnimSequence != Last.Sequence ||
           (Actor->AnimPosition < Last.Position && !Actor->bAnimLooping);
}

static FPlace Blend(const FPlace& Place, const FPlace& Old, FLOAT OldWeight)
{
    return FPlace(SlerpQuat(Place.Orientation, Old.Orientation, OldWeight),
                  Place.Position * (1 - OldWeight) + Old.Position * OldWeight);
}

// ---- Root bone and root motion -----------------------------------------------------------------------------

static FQuat Multiply(const FQuat& A, const FQuat& B)
{
    return FQuat(A.W * B.X + A.X * B.W + A.Y * B.Z - A.Z * B.Y, A.W * B.Y - A.X * B.Z + A.Y * B.W + A.Z * B.X,
                 A.W * B.Z + A.X * B.Y - A.Y * B.X + A.Z * B.W,
                 A.W * B.W - A.X * B.X - A.Y * B.Y - A.Z * B.Z);
}

// Returns the transformation of the mesh's root bone. This can be any bone of the animation, so the
// transformations of its parents are applied, too.
static FPlace GetRootPlace(const UAnimation& Set, const MotionChunk& Chunk, INT Link, FLOAT Time)
{
    FPlace Place = Chunk.Tracks(Link).GetPlace(Time, Chunk.Duration);
    while (Link)
    {
        Link = Set.AnimBones(Link).ParentIndex;
        const FPlace Parent = Chunk.Tracks(Link).GetPlace(Time, Chunk.Duration);
        Place.Position = (FCoords(Place.Position) / FCoords(Parent)).Origin;
        Place.Orientation = Multiply(Place.Orientation, Parent.Orientation);
    }
    return Place;
}

static FVector GetCycle(const FSkelTrack& Track)
{
    return Track.GetPosition(Track.KeyTimeRef.Num() - 1) - Track.GetPosition(0);
}

// Transfers the root's movement from the mesh to the actor. Movement that a wall has blocked is made up for
// later, but never faster than the animation itself moves.
void USkeletalMesh::ExtractRootMotion(const AActor* Owner, CFSkelHeader& OwnPose, const UAnimation& Set,
                                      const MotionChunk& Chunk, FPlace& Place) const
{
    const INT Link = OwnPose.GetLinks()[0];
    const FVector Now = Place.Position;
    FAnimState& Last = OwnPose.RootState;
    if (HasRestarted(Owner, Last))
    {
        // A new animation sequence has begun. The code below moves the actor by the distance from
        // LastRootLocation to Now, the current position of the root bone. So LastRootLocation is set to the
        // bone's position at the start of the sequence. There is one exception: poses are kept in a cache,
        // which can drop them at any time. If this pose has just been created anew, Last.Sequence is None. The
        // sequence may have been playing for a while then, and the actor may have made this movement already.
        // So LastRootLocation is set to the current position, and the actor doesn't move now.
        OwnPose.LastRootLocation =
            Last.Sequence == NAME_None ? Now : GetRootPlace(Set, Chunk, Link, 0).Position;
        OwnPose.BlockedRootMovement = FVector(0.f);
        Last.Position = 0.f;
    }
    if (Owner->bRootMotion)
    {
        OwnPose.PendingRootMovement += Now - OwnPose.LastRootLocation;
        FLOAT Part = Owner->AnimPosition - Last.Position;
        if (Part < 0)
            Part += 1; // the animation sequence has started again from its beginning
        const FVector Cycle = GetCycle(Chunk.Tracks(Link));
        for (INT i = 0; i < 3; i++)
        {
            const FLOAT Limit = std::abs(Cycle.Component(i)) * Part;
            const FLOAT Step = Clamp(OwnPose.BlockedRootMovement.Component(i), -Limit, Limit);
            OwnPose.PendingRootMovement.Component(i) += Step;
            OwnPose.BlockedRootMovement.Component(i) -= Step;
        }
        Place.Position = Bones(0).Place.Position;
    }
    OwnPose.LastRootLocation = Now;
}

FVector USkeletalMesh::GetRootMovement(AActor* Owner)
{
    ApplyAnim(Owner, nullptr, 1);
    const FSkelPose Pose(Owner, this);
    if (!Pose)
        return FVector(0.f);
    return std::exchange(Pose->PendingRootMovement, FVector(0.f)).TransformVectorFrom(Pose->MeshCoords);
}

void USkeletalMesh::AdjustRootMovement(AActor* Owner, const FVector& Delta)
{
    const FSkelPose Pose(Owner, this);
    if (!Pose || Delta.IsZero())
        return;
    const auto Along = [&](const FVector& Axis)
    { return Axis.IsZero() ? 0.f : (Delta | Axis) / Axis.SizeSquared(); };
    Pose->BlockedRootMovement +=
        FVector(Along(Pose->MeshCoords.XAxis), Along(Pose->MeshCoords.YAxis), Along(Pose->MeshCoords.ZAxis));
}

FVector USkeletalMesh::AnimCycleMovement(AActor* Owner)
{
    ApplyAnim(Owner, nullptr, 1);
    const FSkelPose Pose(Owner, this);
    const MotionChunk* Chunk =
        Owner->LinkedSkelAnim ? Owner->LinkedSkelAnim->GetMovement(Owner->AnimSequence) : nullptr;
    if (!Pose || !Chunk || !Bones.Num() || Pose->LinkedAnim != Owner->LinkedSkelAnim ||
        !Chunk->Tracks.IsValidIndex(Pose->GetLinks()[0]))
        return FVector(0.f);
    return GetCycle(Chunk->Tracks(Pose->GetLinks()[0]));
}

// ---- Computing poses ---------------------------------------------------------------------------------------

void USkeletalMesh::LinkBones(const AActor* Owner, CFSkelHeader& OwnPose, const UAnimation& Set,
                              const MotionChunk& Chunk, UBOOL bPart) const
{
    guard(SkLinkup);
    INT* Links = OwnPose.GetLinks();
    for (INT i = 0; i < Bones.Num(); i++)
    {
        Links[i] = INDEX_NONE;
        if (bPart && !IsInSubtree(i, Owner->ChannelBone))
            continue;
        for (INT j = 0; j < Chunk.Tracks.Num() && Links[i] == INDEX_NONE; j++)
            if (Set.AnimBones(j).Name == Bones(i).Name)
                Links[i] = j;
        if (Links[i] == INDEX_NONE)
            GLog->Logf(TEXT("Warning: missing bone/animation link for %s  index %i"), *Bones(i).Name,
                       Bones(i).Name.GetIndex());
    }
    OwnPose.LinkedAnim = &Set;
    unguard;
}

// Computes the pose of an actor or of an animation channel. A channel is a separate actor that animates some
// bones of its owner. The pose is written to two places:
// - OwnPose is the cached pose of the actor or channel. Its next tween, the blend to a new animation,
//   starts from there.
// - DrawnPose is the pose in which the mesh is drawn. For an actor, this is the same object as OwnPose.
//   For a channel, it is the pose of the channel's owner.
// If bPart is set, bones that the animation doesn't move stay unchanged. If RootOnly is set, computes only
// the root bone.
void USkeletalMesh::ComputePose(AActor* Owner, CFSkelHeader& OwnPose, CFSkelHeader& DrawnPose, UBOOL bPart,
                                UBOOL RootOnly) const
{
    const UAnimation* Set = Owner->LinkedSkelAnim;
    const MotionChunk* Chunk = Set ? Set->GetMovement(Owner->AnimSequence) : nullptr;
    FPlace* Places = OwnPose.GetPlaces();
    const INT NumBones = RootOnly ? Min(Bones.Num(), 1) : Bones.Num();
    if (!Chunk)
    {
        for (INT i = 0; i < NumBones; i++)
            DrawnPose.GetPlaces()[i] = Places[i] = Bones(i).Place;
        return;
    }
    if (!Chunk->Tracks.Num())
        return;
    if (Set != OwnPose.LinkedAnim)
        LinkBones(Owner, OwnPose, *Set, *Chunk, bPart);

    const FLOAT Time = Chunk->Duration * Min(Owner->AnimPosition, 1.f);
    const auto GetOldWeight = [&](const FAnimState& Last)
    {
        const UBOOL IsRestart = HasRestarted(Owner, Last) || Owner->InstantTween < Last.Tween;
        return OwnPose.IsValid ? GetOldPoseWeight(Owner, IsRestart, Last.Tween) : 0.f;
    };
    // During a tween, each bone is blended from its previous position to the new animation. The weight of the
    // previous position depends on how far the tween has advanced since this position was computed. The root
    // bone is often computed without the other bones, so this time can be shorter for the root. Therefore it
    // needs a weight of its own.
    const FLOAT RootOldWeight = GetOldWeight(OwnPose.RootState);
    const FLOAT OldWeight = GetOldWeight(OwnPose.BonesState);
    for (INT i = 0; i < NumBones; i++)
    {
        const INT Link = OwnPose.GetLinks()[i];
        const UBOOL HasTrack = Chunk->Tracks.IsValidIndex(Link);
        if (!HasTrack && bPart)
            continue;
        FPlace Place = !HasTrack ? Bones(i).Place
                       : i       ? Chunk->Tracks(Link).GetPlace(Time, Chunk->Duration)
                                 : GetRootPlace(*Set, *Chunk, Link, Time);
        if (!i && HasTrack)
            ExtractRootMotion(Owner, OwnPose, *Set, *Chunk, Place);
        if (const FLOAT Old = i ? OldWeight : RootOldWeight)
            Place = Blend(Place, Places[i], Old);
        DrawnPose.GetPlaces()[i] = Places[i] = Place;
    }
}

// Computes the pose of an actor and stores it in the cache. Then calls itself for each of the actor's
// animation channels. A channel is a separate actor that animates some bones of its owner. The parameters
// depend on the call:
// - For the actor itself, Owner is the actor, and ParentPose is null.
// - For a channel, Owner is the channel, and ParentPose is the pose of the actor that owns the channel.
//   The bones that the channel animates are changed in ParentPose, too.
// If RootOnly is set, computes only the actor's root bone, and no channels.
void USkeletalMesh::ApplyAnim(AActor* Owner, CFSkelHeader* ParentPose, UBOOL RootOnly) const
{
    guard(USkeletalMesh::ApplyAnim);
    FSkelPose Pose(Owner, this);
    if (!Pose.FindOrMake(this, Bones.Num(), CFSkelHeader::BoneSize))
        for (INT i = 0; i < Bones.Num(); i++)
        {
            Pose->GetLinks()[i] = INDEX_NONE;
            // A new pose starts with the mesh's rest pose. For an animation channel, which moves some bones
            // of an actor, it starts with that actor's pose: the channel's first tween begins there.
            Pose->GetPlaces()[i] = ParentPose ? ParentPose->GetPlaces()[i] : Bones(i).Place;
            Pose->IsValid = ParentPose != nullptr;
        }
    CFSkelHeader& OwnPose = *Pose;
    OwnPose.MeshCoords = GetMeshCoords(Owner);
    if (!Owner->LinkedSkelAnim)
        Owner->LinkedSkelAnim = DefaultAnim;

    const UBOOL IsPart = Owner->ChannelBone && Owner->Physics != PHYS_Trailer;
    if ((IsPart || ParentPose) &&
        (!Owner->LinkedSkelAnim || !Owner->LinkedSkelAnim->GetAnimSeq(Owner->AnimSequence)))
    {
        // This animation channel has no animation at the moment. Its pose becomes a copy of the pose of the
        // actor that owns the channel. When the channel gets an animation again, the blend to this animation
        // starts from there.
        if (ParentPose)
            std::copy_n(ParentPose->GetPlaces(), Bones.Num(), OwnPose.GetPlaces());
        return;
    }
    const UBOOL HasChannels = Owner->AnimChannels.Num() != 0;
    const FAnimState Now{Owner->LinkedSkelAnim, Owner->AnimSequence, Owner->AnimPosition,
                         Owner->InstantTween};
    const UBOOL IsUpToDate = OwnPose.RootState == Now && (RootOnly || OwnPose.BonesState == Now);
    if (!IsUpToDate || IsPart || ParentPose || (!RootOnly && (HasChannels || OwnPose.HadChannels)))
        ComputePose(Owner, OwnPose, ParentPose ? *ParentPose : OwnPose, IsPart, RootOnly);
    OwnPose.RootState = Now;
    if (RootOnly)
        return;

    OwnPose.IsValid = 1;
    OwnPose.HadChannels = HasChannels;
    OwnPose.BonesState = Now;
    for (AActor* Channel : Owner->AnimChannels)
        if (Channel && !Channel->bDeleteMe && Channel != Owner)
            ApplyAnim(Channel, &OwnPose, 0);
    unguard;
}
