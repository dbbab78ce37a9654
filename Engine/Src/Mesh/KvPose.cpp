// Computes the poses of skeletal meshes, from animation sequences, tweens, animation channels and root
// motion.

#include <algorithm>
#include "KvSkelHeader.h"

// ---- Tweens ------------------------------------------------------------------------------------------------

// Returns the weight of the previous pose in the new one during a tween. The weights depend on the tween's
// progress, so the result is the same for any frame rate.
static FLOAT GetRemains(const AActor* Actor, UBOOL bBegins, FLOAT LastTween)
{
    const FLOAT Left = bBegins ? 1.f : 1.f - LastTween;
    return Actor->TweenSpeed != 0 && Left > 0 ? Clamp((1 - Actor->InstantTween) / Left, 0.f, 1.f) : 0.f;
}

static UBOOL HasBegunAnew(const AActor* Actor, FName LastSequence, FLOAT LastPosition)
{
    return Actor->AnimSequence != LastSequence ||
           (Actor->AnimPosition < LastPosition && !Actor->bAnimLooping);
}

static FPlace Blend(const FPlace& Place, const FPlace& Old, FLOAT Remains)
{
    return FPlace(SlerpQuat(Place.Orientation, Old.Orientation, Remains),
                  Place.Position * (1 - Remains) + Old.Position * Remains);
}

// ---- The root ----------------------------------------------------------------------------------------------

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
        const FPlace Above = Chunk.Tracks(Link).GetPlace(Time, Chunk.Duration);
        Place.Position = (FCoords(Place.Position) / FCoords(Above)).Origin;
        Place.Orientation = Multiply(Place.Orientation, Above.Orientation);
    }
    return Place;
}

static FVector GetCycle(const FSkelTrack& Track)
{
    return Track.GetPosition(Track.KeyTimeRef.Num() - 1) - Track.GetPosition(0);
}

// Transfers the root's movement from the mesh to the actor. Movement that a wall has blocked is made up for
// later, but never faster than the animation itself moves.
void USkeletalMesh::TakeRootMotion(const AActor* Owner, CFSkelHeader& Entry, const UAnimation& Set,
                                   const MotionChunk& Chunk, FPlace& Place) const
{
    const INT Link = Entry.GetLinks()[0];
    const FVector Now = Place.Position;
    if (HasBegunAnew(Owner, Entry.RootSequence, Entry.RootPosition))
    {
        // The actor moves by the distance that the root bone has covered since the last call, from RootPlace
        // to Now. A new animation sequence has just begun, so RootPlace becomes the bone's position at the
        // start of the sequence. There is one exception: if the pose wasn't in the cache, the sequence may
        // have been playing for a while, and the actor may have made this movement already. RootPlace then
        // becomes the current position, so that the actor doesn't move twice.
        Entry.RootPlace = Entry.RootSequence == NAME_None ? Now : GetRootPlace(Set, Chunk, Link, 0).Position;
        Entry.RootRest = FVector(0.f);
        Entry.RootPosition = 0.f;
    }
    if (Owner->bRootMotion)
    {
        Entry.RootWay += Now - Entry.RootPlace;
        FLOAT Part = Owner->AnimPosition - Entry.RootPosition;
        if (Part < 0)
            Part += 1; // the animation sequence has started again from its beginning
        const FVector Cycle = GetCycle(Chunk.Tracks(Link));
        for (INT i = 0; i < 3; i++)
        {
            const FLOAT Limit = std::abs(Cycle.Component(i)) * Part;
            const FLOAT Step = Clamp(Entry.RootRest.Component(i), -Limit, Limit);
            Entry.RootWay.Component(i) += Step;
            Entry.RootRest.Component(i) -= Step;
        }
        Place.Position = Bones(0).Place.Position;
    }
    Entry.RootPlace = Now;
}

FVector USkeletalMesh::GetRootMovement(AActor* Owner)
{
    ApplyAnim(Owner, nullptr, 1);
    const FSkelPose Pose(Owner, this);
    if (!Pose)
        return FVector(0.f);
    const FVector Way = std::exchange(Pose->RootWay, FVector(0.f));
    const FCoords& Coords = Pose->MeshCoords;
    return Coords.XAxis * Way.X + Coords.YAxis * Way.Y + Coords.ZAxis * Way.Z;
}

void USkeletalMesh::AdjustRootMovement(AActor* Owner, const FVector& Delta)
{
    const FSkelPose Pose(Owner, this);
    if (!Pose || Delta.IsZero())
        return;
    const auto Along = [&](const FVector& Axis)
    { return Axis.IsZero() ? 0.f : (Delta | Axis) / Axis.SizeSquared(); };
    Pose->RootRest +=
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

// ---- Poses -------------------------------------------------------------------------------------------------

void USkeletalMesh::LinkBones(const AActor* Owner, CFSkelHeader& Entry, const UAnimation& Set,
                              const MotionChunk& Chunk, UBOOL bPart) const
{
    guard(SkLinkup);
    INT* Links = Entry.GetLinks();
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
    Entry.LinkedAnim = &Set;
    unguard;
}

// Computes the pose of an actor or of an animation channel, which moves only some of an actor's bones. Writes
// the pose to Entry and Target. Entry is the cached pose of the actor or channel itself, from which its next
// tween starts. Target is the pose that is drawn. For an actor, both are the same. For a channel, Target is
// the pose of the actor that owns the channel. If bPart is set, bones that the animation doesn't move stay
// unchanged.
void USkeletalMesh::ComputePose(AActor* Owner, CFSkelHeader& Entry, CFSkelHeader& Target, UBOOL bPart,
                                UBOOL RootOnly) const
{
    const UAnimation* Set = Owner->LinkedSkelAnim;
    const MotionChunk* Chunk = Set ? Set->GetMovement(Owner->AnimSequence) : nullptr;
    FPlace* Places = Entry.GetPlaces();
    const INT NumBones = RootOnly ? Min(Bones.Num(), 1) : Bones.Num();
    if (!Chunk)
    {
        for (INT i = 0; i < NumBones; i++)
            Target.GetPlaces()[i] = Places[i] = Bones(i).Place;
        if (!RootOnly)
            Entry.LinkedAnim = nullptr;
        return;
    }
    if (!Chunk->Tracks.Num())
        return;
    if (Set != Entry.LinkedAnim)
        LinkBones(Owner, Entry, *Set, *Chunk, bPart);

    const FLOAT Time = Chunk->Duration * Min(Owner->AnimPosition, 1.f);
    const auto GetRest = [&](FName Sequence, FLOAT Position, FLOAT Tween)
    {
        const UBOOL bBegins = HasBegunAnew(Owner, Sequence, Position) || Owner->InstantTween < Tween;
        return Entry.bValid ? GetRemains(Owner, bBegins, Tween) : 0.f;
    };
    // The root is computed more often than the other bones, so its tween has its own state.
    const FLOAT RootRemains = GetRest(Entry.RootSequence, Entry.RootPosition, Entry.RootTween);
    const FLOAT Remains = GetRest(Entry.LastSequence, Entry.LastPosition, Entry.LastTween);
    for (INT i = 0; i < NumBones; i++)
    {
        const INT Link = Entry.GetLinks()[i];
        const UBOOL bLinked = Chunk->Tracks.IsValidIndex(Link);
        if (!bLinked && bPart)
            continue;
        FPlace Place = !bLinked ? Bones(i).Place
                       : i      ? Chunk->Tracks(Link).GetPlace(Time, Chunk->Duration)
                                : GetRootPlace(*Set, *Chunk, Link, Time);
        if (!i && bLinked)
            TakeRootMotion(Owner, Entry, *Set, *Chunk, Place);
        if (const FLOAT Old = i ? Remains : RootRemains)
            Place = Blend(Place, Places[i], Old);
        Target.GetPlaces()[i] = Places[i] = Place;
    }
    Entry.RootSequence = Owner->AnimSequence;
    Entry.RootPosition = Owner->AnimPosition;
    Entry.RootTween = Owner->InstantTween;
}

// Computes the pose of an actor and stores it in the cache. Then does the same for the actor's animation
// channels, each of which moves some of the bones separately. In the call for a channel, Owner is the
// channel, and Header is the pose of the actor that the channel belongs to. The channel's bones are written
// into that pose, too. In the call for an actor, Header is null. If RootOnly is set, computes only the root
// bone.
void USkeletalMesh::ApplyAnim(AActor* Owner, CFSkelHeader* Header, UBOOL RootOnly) const
{
    guard(USkeletalMesh::ApplyAnim);
    FSkelPose Pose(Owner, this);
    if (!Pose.FindOrMake(this, Bones.Num(), CFSkelHeader::BoneSize))
        for (INT i = 0; i < Bones.Num(); i++)
        {
            Pose->GetLinks()[i] = INDEX_NONE;
            // A new pose starts with the mesh's rest pose. For an animation channel, which moves some bones
            // of an actor, it starts with that actor's pose: the channel's first tween begins there.
            Pose->GetPlaces()[i] = Header ? Header->GetPlaces()[i] : Bones(i).Place;
            Pose->bValid = Header != nullptr;
        }
    CFSkelHeader& Entry = *Pose;
    Entry.MeshCoords = GetMeshCoords(Owner);
    if (!Owner->LinkedSkelAnim)
        Owner->LinkedSkelAnim = DefaultAnim;

    const UBOOL bPart = Owner->ChannelBone && Owner->Physics != PHYS_Trailer;
    if ((bPart || Header) &&
        (!Owner->LinkedSkelAnim || !Owner->LinkedSkelAnim->GetAnimSeq(Owner->AnimSequence)))
    {
        // The channel is inactive: copy the owner's pose, from which its next tween starts.
        if (Header)
            std::copy_n(Header->GetPlaces(), Bones.Num(), Entry.GetPlaces());
        return;
    }
    const UBOOL bHasChannels = Owner->AnimChannels.Num() != 0;
    const UBOOL bKnown = Entry.bValid && Entry.LastSequence == Owner->AnimSequence &&
                         Entry.LastPosition == Owner->AnimPosition &&
                         Entry.LastTween == Owner->InstantTween && Entry.LinkedAnim == Owner->LinkedSkelAnim;
    if (!bKnown || bPart || Header || (!RootOnly && (bHasChannels || Entry.bHadChannels)))
        ComputePose(Owner, Entry, Header ? *Header : Entry, bPart, RootOnly);
    if (RootOnly)
        return;

    Entry.bValid = 1;
    Entry.bHadChannels = bHasChannels;
    Entry.LastSequence = Owner->AnimSequence;
    Entry.LastPosition = Owner->AnimPosition;
    Entry.LastTween = Owner->InstantTween;
    for (AActor* Channel : Owner->AnimChannels)
        if (Channel && !Channel->bDeleteMe && Channel != Owner)
            ApplyAnim(Channel, &Entry, 0);
    unguard;
}
