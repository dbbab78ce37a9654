// Native functions, called by script, that play animations: on the whole mesh, or in animation channels for
// single bones.

#include "Actor/KvActor.h"
#include "Level/KvLevel.h"
#include "Mesh/KvSkeletalMesh.h"
#include "Script/KvNativeFunction.h"

static USkeletalMesh* GetSkeleton(const AActor* Actor)
{
    return Cast<USkeletalMesh>(Actor->Mesh);
}

const FMeshAnimSeq* AActor::GetAnim(FName Sequence)
{
    const USkeletalMesh* Skeleton = GetSkeleton(this);
    if (!Skeleton)
        return Mesh->GetAnimSeq(Sequence);
    const UAnimation* Set = LinkedSkelAnim ? LinkedSkelAnim : Skeleton->DefaultAnim;
    return Set ? Set->GetAnimSeq(Sequence) : nullptr;
}

// ---- Animation channels ------------------------------------------------------------------------------------

// Calls Stop for the animation channels that move the bone Root or a bone below it, or for all channels if
// Skeleton is null. Leaves out channels with bChannelKept. Stop can remove its channel from the list
// AnimChannels, and can run script that removes others. So the loop runs from the end of the list to its
// beginning: in this direction, a removal can't make it skip a channel.
template<class T>
static void StopChannels(AActor* Actor, const USkeletalMesh* Skeleton, INT Root, const T& Stop)
{
    for (INT i = Actor->AnimChannels.Num() - 1; i >= 0; i = Min(i, Actor->AnimChannels.Num()) - 1)
    {
        AActor* Channel = Actor->AnimChannels(i);
        if (!Channel || Channel->bDeleteMe)
            Actor->AnimChannels.Remove(i);
        else if (!Channel->bChannelKept && (!Skeleton || Skeleton->IsInSubtree(Channel->ChannelBone, Root)))
            Stop(Channel);
    }
}

static void DestroyChannel(AActor* Channel)
{
    AActor* Owner = Channel->Owner;
    Channel->XLevel->DestroyActor(Channel);
    if (Owner)
        Owner->AnimChannels.RemoveItem(Channel);
}

static void StopChannel(AActor* Channel)
{
    if (Channel->bChannelTemporary)
        DestroyChannel(Channel);
    else
        Channel->AnimSequence = NAME_None;
}

AActor* AActor::FindAnimChannel(FName BoneName)
{
    const USkeletalMesh* Skeleton = GetSkeleton(this);
    const INT Bone = Skeleton ? Skeleton->BoneIndex(BoneName) : INDEX_NONE;
    if (Bone != INDEX_NONE)
        for (AActor* Channel : AnimChannels)
            if (Channel && !Channel->bDeleteMe && Channel->ChannelBone == Bone)
                return Channel;
    return nullptr;
}

AActor* AActor::CreateAnimChannel(UClass* ChannelClass, EAnimType Type, FName BoneName, UBOOL bTemporary,
                                  UBOOL bKept)
{
    guard(AActor::CreateAnimChannel);
    const USkeletalMesh* Skeleton = GetSkeleton(this);
    const INT Bone = Skeleton && BoneName != NAME_None ? Skeleton->BoneIndex(BoneName) : INDEX_NONE;
    // Bones with an index above 255 can't have an animation channel, because a channel stores the index in a
    // byte.
    if (Bone < 0 || Bone > 255)
        return nullptr;
    for (AActor* Channel : AnimChannels)
        if (Channel && !Channel->bDeleteMe && Channel->ChannelBone == Bone &&
            UBOOL(Channel->bChannelTemporary) == !!bTemporary && UBOOL(Channel->bChannelKept) == !!bKept)
            return Channel;

    AActor* Channel =
        XLevel->SpawnActor(ChannelClass, NAME_None, this, nullptr, Location, Rotation, nullptr, 1, 0);
    if (!Channel)
        return nullptr;
    Channel->Mesh = Mesh;
    Channel->LinkedSkelAnim = LinkedSkelAnim;
    Channel->ChannelBone = BYTE(Bone);
    Channel->bChannelTemporary = !!bTemporary;
    Channel->bChannelKept = !!bKept;
    if (Type == ANIM_First)
    {
        AnimChannels.Insert(0);
        AnimChannels(0) = Channel;
        return Channel;
    }
    StopChannels(this, Skeleton, Bone, DestroyChannel);
    AnimChannels.AddItem(Channel);
    return Channel;
    unguard;
}

// ---- Playing animations ------------------------------------------------------------------------------------

// Applies the last root motion of the old sequence, because the next sequence has its own starting point.
static UBOOL FinishRootMotion(AActor* Actor)
{
    if (Actor->bRootMotion && Actor->Role == ROLE_Authority)
        if (const FVector Movement = Actor->Mesh->GetRootMovement(Actor); !Movement.IsZero())
            Actor->moveSmooth(Movement);
    return !Actor->bDeleteMe;
}

// Stores the animation in SimAnim, which clients receive: position, speed, tween speed and end position. A
// negative end position stands for a looping animation.
static void SetSimAnim(AActor* Actor, const FPlane& New, UBOOL MustChange)
{
    const FPlane Old = std::exchange(Actor->SimAnim, New);
    if (MustChange && Old == New)
        Actor->SimAnim.W += 1;
}

INT AActor::PlayAnim(FName Sequence, UBOOL bLoop, FLOAT Rate, FLOAT TweenTime, FLOAT MinRate, EAnimType Type,
                     FName BoneName)
{
    guard(AActor::PlayAnim);
    if (!Mesh)
    {
        GLog->Logf(TEXT("PlayAnim: No mesh in Object '%s' for Sequence '%s'"), GetName(), *Sequence);
        return 0;
    }
    if (!FinishRootMotion(this))
        return 0;
    static const FName MoveName(TEXT("Move"));
    bRootMotion = BoneName == MoveName;
    if (bRootMotion)
        BoneName = NAME_None;

    const USkeletalMesh* Skeleton = GetSkeleton(this);
    if (Skeleton && BoneName != NAME_None)
    {
        if (Sequence == NAME_None)
        {
            const INT Bone = Skeleton->BoneIndex(BoneName);
            if (Bone >= 0)
                StopChannels(this, Skeleton, Bone, StopChannel);
            return Bone >= 0;
        }
        StaticLoadObject(UClass::StaticClass(), nullptr, TEXT("Engine.AnimChannel"), nullptr,
                         LOAD_NoWarnDevice);
        if (AActor* Channel = CreateAnimChannel(AAnimChannel::StaticClass(), Type, BoneName, 1, 0))
            return Channel->PlayAnim(Sequence, bLoop, Rate, TweenTime, MinRate, ANIM_Whole, NAME_None);
    }
    if (Type == ANIM_Whole)
        StopChannels(this, nullptr, 0, StopChannel);

    const FMeshAnimSeq* Seq = GetAnim(Sequence);
    if (!Seq && Sequence != NAME_None)
    {
        GLog->Logf(TEXT("PlayAnim: Sequence '%s' not found in Mesh '%s'"), *Sequence, Mesh->GetName());
        return 0;
    }
    AnimEndPosition = 0;
    if (Seq)
    {
        const FLOAT CyclesPerRate = Seq->Rate / Seq->NumFrames;
        const UBOOL GoesOn = Sequence == AnimSequence && bLoop && bAnimLooping && IsAnimating();
        AnimEndPosition = 1 - 1.f / Seq->NumFrames;
        AnimSpeed = Rate * CyclesPerRate;
        AnimMinRate = MinRate * CyclesPerRate;
        bAnimDone = 0;
        if (GoesOn)
        {
            SetSimAnim(this,
                       FPlane(SimAnim.X, Min(AnimSpeed * 5000, 32767.f), SimAnim.Z, AnimEndPosition * -10000),
                       1);
            if (bRootMotion) // ignores how the bone has moved in a loop that didn't move the actor until now
                Mesh->GetRootMovement(this);
            return 1;
        }
        bAnimNotify = Seq->Notifies.Num() != 0;
    }
    bAnimLooping = Seq && bLoop;

    AnimSequence = Sequence;
    bAnimDone = 0;
    AnimPosition = 0;
    InstantTween = 0;
    if (AnimEndPosition == 0)
    {
        AnimMinRate = 0;
        AnimSpeed = 0;
        bAnimNotify = 0;
    }
    if (TweenTime > 0)
        TweenSpeed = 1 / TweenTime;
    else
        TweenSpeed = TweenTime == 0 ? 0.f : 2.f;
    if (TweenTime == 0)
        InstantTween = 1;
    SetSimAnim(this,
               FPlane(AnimPosition * 10000, Min(AnimSpeed * 5000, 32767.f), TweenSpeed * 1000,
                      AnimEndPosition * (bAnimLooping ? -10000 : 10000)),
               !bLoop);
    // The root bone of the mesh has jumped to its start position in the new sequence. GetRootMovement returns
    // the bone's movement since the last call, which is this jump. The result is ignored, because the jump
    // must not move the actor.
    if (bRootMotion)
        Mesh->GetRootMovement(this);
    return 1;
    unguard;
}

KV_FUNCTION(void, AActor, PlayAnim,
            (FName Sequence, std::optional<FLOAT> Rate, std::optional<FLOAT> TweenTime, BYTE Type,
             FName BoneName))
{
    PlayAnim(Sequence, 0, Rate.value_or(1.f), TweenTime.value_or(-1.f), 0.f, EAnimType(Type), BoneName);
}

KV_FUNCTION(void, AActor, LoopAnim,
            (FName Sequence, std::optional<FLOAT> Rate, std::optional<FLOAT> TweenTime, FLOAT MinRate,
             BYTE Type, FName BoneName))
{
    PlayAnim(Sequence, 1, Rate.value_or(1.f), TweenTime.value_or(-1.f), MinRate, EAnimType(Type), BoneName);
}

KV_FUNCTION(void, AActor, TweenAnim, (FName Sequence, FLOAT Time))
{
    PlayAnim(Sequence, 0, 0.f, Time, 0.f, ANIM_Whole, NAME_None);
}

KV_FUNCTION(void, AActor, LinkSkelAnim, (UAnimation * Anim))
{
    LinkedSkelAnim = Anim;
}

KV_FUNCTION(AActor*, AActor, CreateAnimChannel,
            (UClass * ChannelClass, BYTE Type, FName BoneName, UBOOL bTemporary, UBOOL bKept))
{
    return CreateAnimChannel(ChannelClass, EAnimType(Type), BoneName, bTemporary, bKept);
}

// ---- Animation and bone queries ----------------------------------------------------------------------------

KV_FUNCTION(UBOOL, AActor, IsAnimating, (FName BoneName))
{
    const AActor* Target = BoneName == NAME_None ? this : FindAnimChannel(BoneName);
    return Target && Target->IsAnimating();
}

KV_FUNCTION(FName, AActor, GetAnimGroup, (FFrame & Stack, FName Sequence))
{
    const FMeshAnimSeq* Seq = Mesh ? GetAnim(Sequence) : nullptr;
    if (!Mesh)
        Stack.Log(TEXT("GetAnimGroup: No mesh"));
    else if (!Seq)
        Stack.Logf(TEXT("GetAnimGroup: Sequence '%s' not found in Mesh '%s'"), *Sequence, Mesh->GetName());
    return Seq ? Seq->Group : FName(NAME_None);
}

KV_FUNCTION(UBOOL, AActor, HasAnim, (FFrame & Stack, FName Sequence))
{
    if (!Mesh)
        Stack.Log(TEXT("HasAnim: No mesh"));
    return Mesh && GetAnim(Sequence);
}

KV_FUNCTION(INT, AActor, BoneNumber, (FName BoneName))
{
    const USkeletalMesh* Skeleton = GetSkeleton(this);
    return Skeleton ? Skeleton->BoneIndex(BoneName) : 0;
}

KV_FUNCTION(FName, AActor, BoneName, (INT BoneNumber))
{
    const USkeletalMesh* Skeleton = GetSkeleton(this);
    return Skeleton ? Skeleton->BoneName(BoneNumber) : FName(NAME_None);
}

KV_FUNCTION(FVector, AActor, BonePos, (FName BoneName))
{
    const USkeletalMesh* Skeleton = GetSkeleton(this);
    return Skeleton ? Skeleton->GetBoneCoords(this, Skeleton->BoneIndex(BoneName)).Origin : Location;
}

KV_FUNCTION(FRotator, AActor, BoneRot, (FName BoneName))
{
    const USkeletalMesh* Skeleton = GetSkeleton(this);
    return Skeleton ? Skeleton->GetBoneCoords(this, Skeleton->BoneIndex(BoneName)).OrthoRotation() : Rotation;
}
