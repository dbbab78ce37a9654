// Skeletal meshes: serialisation, transformation and skinning.

#include "Mesh/KvSkeletalMesh.h"
#include "KvSkelHeader.h"
#include "Level/KvLevel.h"

// ---- Construction, serialisation and memory use ------------------------------------------------------------

// Reads or writes a bone. The file stores the bone's X extent twice and no Y extent.
FArchive& operator<<(FArchive& Ar, FSkelBone& Bone)
{
    FQuat& Q = Bone.Place.Orientation;
    Ar << Bone.Name << Bone.Flags << Q.X << Q.Y << Q.Z << Q.W << Bone.Place.Position << Bone.Length;
    return Ar << Bone.XSize << Bone.XSize << Bone.ZSize << Bone.NumDescendants << Bone.ParentIndex;
}

USkeletalMesh::USkeletalMesh()
    : MeanBox(0)
    , AttachBone(INDEX_NONE)
    , AttachOffset(GMath.UnitCoords)
    , SkelToolValue(0)
    , DefaultAnim(nullptr)
    , bKeepBonePositions(0)
    , bCountInfluences(0)
    , AttachCoords(GMath.UnitCoords)
{
}

void USkeletalMesh::Serialize(FArchive& Ar)
{
    guard(USkeletalMesh::Serialize);
    Super::Serialize(Ar);
    Ar << SourceWeights << SourcePoints << Bones << BoneInfluenceRanges << Influences << InfluencePoints;
    Ar << SkelToolValue << DefaultAnim << AttachBone;
    Ar << AttachOffset.Origin << AttachOffset.XAxis << AttachOffset.YAxis << AttachOffset.ZAxis;
    if (!Ar.IsLoading())
        return;
    CheckLoaded();
    MeanBox = FBox(0);
    for (const FBox& Box : BoundingBoxes)
    {
        MeanBox.Min += Box.Min / FLOAT(BoundingBoxes.Num());
        MeanBox.Max += Box.Max / FLOAT(BoundingBoxes.Num());
    }
    unguardf((TEXT("(%s)"), GetFullName()));
}

void USkeletalMesh::CheckLoaded() const
{
    for (INT i = 0; i < Bones.Num(); i++)
    {
        const FSkelBone& Bone = Bones(i);
        RequireValid(Bone.ParentIndex >= 0 && (i ? Bone.ParentIndex < i : !Bone.ParentIndex), this,
                     TEXT("a bone's parent"));
        RequireValid(Bone.NumDescendants >= 0 && Bone.NumDescendants < Bones.Num() - i, this,
                     TEXT("a bone's descendants"));
    }
    RequireValid(BoneInfluenceRanges.Num() == Bones.Num() || (BoneInfluenceRanges.Num() == 1 && Bones.Num()),
                 this, TEXT("its bones' influences"));
    for (const FSkelInfluenceRange& Range : BoneInfluenceRanges)
        RequireValid(Range.FirstInfluence + Range.NumInfluences <=
                         Min(Influences.Num(), InfluencePoints.Num()),
                     this, TEXT("a bone's influences"));
    RequireValid(AttachBone < Bones.Num(), this, TEXT("the hand"));
}

INT USkeletalMesh::MemFootprint()
{
    return ULodMesh::MemFootprint() + INT(sizeof(USkeletalMesh) - sizeof(ULodMesh)) +
           12 * SourceWeights.Num() + 12 * SourcePoints.Num() + 64 * Bones.Num() +
           8 * BoneInfluenceRanges.Num() + 4 * Influences.Num() + 12 * InfluencePoints.Num();
}

// ---- Bones, scale and faces --------------------------------------------------------------------------------

INT USkeletalMesh::BoneIndex(FName Name) const
{
    for (INT i = 0; i < Bones.Num(); i++)
        if (Bones(i).Name == Name)
            return i;
    return INDEX_NONE;
}

FName USkeletalMesh::BoneName(INT Index) const
{
    return Bones.IsValidIndex(Index) ? Bones(Index).Name : FName(NAME_None);
}

void USkeletalMesh::SetScale(FVector NewScale)
{
    Scale = NewScale;
    SetLodRadius(5 / 128.f);
}

void USkeletalMesh::FlipFaces()
{
    guard(USkeletalMesh::FlipFaces);
    for (FMeshFace& Face : Faces)
        std::swap(Face.iWedge[0], Face.iWedge[1]);
    GLog->Logf(TEXT("Flipping all faces for model %s"), GetName());
    unguardf((TEXT("(%s)"), GetFullName()));
}

// ---- Bounding boxes and coordinates ------------------------------------------------------------------------

// Returns how far to move the mesh, so that its lowest point touches the floor. This is necessary because
// walking pawns keep a small distance from the floor.
FVector USkeletalMesh::MeshAdjust(const AActor* Owner) const
{
    constexpr FLOAT FloorGap = 2.5f;
    if (!Owner->bAlignMeshToFloor || !Owner->bCollideWorld || Owner->Physics == PHYS_None ||
        Owner->CollisionShape == COLLIDE_Mesh)
        return FVector(0.f);
    return FVector(0.f, 0.f,
                   (Origin.Z - BoundingBox.Min.Z) * Owner->DrawScale * Scale.Z -
                       (Owner->CollisionHeight + FloorGap));
}

FCoords USkeletalMesh::GetMeshCoords(const AActor* Owner) const
{
    const FLOAT Width = FLOAT(Owner->Wideness) / 128.f;
    const FVector Size = Scale * Owner->DrawScale * FVector(Width, -Width, 1.f);
    FCoords Coords(-Origin * Size, FVector(Size.X, 0.f, 0.f), FVector(0.f, Size.Y, 0.f),
                   FVector(0.f, 0.f, Size.Z));
    Coords /= OriginRotation;
    Coords.Origin += MeshAdjust(Owner) + Owner->PrePivot + FVector(0.f, 0.f, Owner->MeshStepOffset);
    Coords /= Owner->Rotation;
    Coords.Origin += Owner->Location;
    return Coords;
}

FBox USkeletalMesh::GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const
{
    guard(USkeletalMesh::GetCollisionBoundingBox);
    if (bExact)
        return FBox(BoundingBox, GetMeshCoords(Owner));
    return UMesh::GetCollisionBoundingBox(Owner, 0);
    unguard;
}

// Returns one box that encloses the actor's current animation sequence and those of its animation channels.
// While the actor blends from one sequence to the next, the box encloses both.
FBox USkeletalMesh::GetSequenceBox(AActor* Actor) const
{
    FBox Box(0);
    if (Actor->LinkedSkelAnim && Actor->AnimSequence != NAME_None)
        if (const FMeshAnimSeq* Seq = Actor->LinkedSkelAnim->GetAnimSeq(Actor->AnimSequence))
        {
            const INT iSeq = INT(Seq - Actor->LinkedSkelAnim->AnimSeqs.GetData());
            if (!BoundingBoxes.IsValidIndex(iSeq))
                return FBox(0); // the animation belongs to another mesh
            Box = BoundingBoxes(iSeq);
        }
    if (const FSkelPose Pose(Actor, this); Pose)
    {
        if (Actor->InstantTween != 1.f)
            Box += Pose->SequenceBox;
        Pose->SequenceBox = Box;
    }
    for (AActor* Channel : Actor->AnimChannels)
        if (Channel && !Channel->bDeleteMe && Channel != Actor)
            Box += GetSequenceBox(Channel);
    return Box;
}

FCoords USkeletalMesh::GetRenderBoundingBox(const AActor* Owner, INT Exact)
{
    guard(USkeletalMesh::GetRenderBoundingBox);
    AActor* Animator = GetAnimator(const_cast<AActor*>(Owner));
    if (DefaultAnim && Animator->LinkedSkelAnim && Animator->LinkedSkelAnim != DefaultAnim)
    {
        // BoundingBoxes has no boxes for animations that are borrowed from another mesh.
        TArray<FVector> Points;
        Points.AddZeroed(FrameVerts);
        INT Count = FrameVerts;
        GetFrame(Points.GetData(), sizeof(FVector), GMath.UnitCoords, const_cast<AActor*>(Owner), Count);
        return FBox(Points.GetData(), Count).GetCoords();
    }
    ApplyAnim(Animator, nullptr, 1);
    const FBox Box = GetSequenceBox(Animator);
    const FSkelPose Pose(Animator, this);
    checktext(Pose, "FrameHdr");
    if (Box.IsValid && Bones.Num())
        return Box << (FCoords(Pose->GetPlaces()[0]) / Pose->MeshCoords);
    return BoundingBox << Pose->MeshCoords;
    unguardf((TEXT("(%s)"), GetFullName()));
}

// ---- Bone coordinates, skinning and attached items ---------------------------------------------------------

// Destroys an actor's temporary animation channels whose sequence has ended. This runs script, which can
// destroy any actor. The poses of a destroyed actor must be removed from the cache, but a locked pose can't
// be removed. Later, a new actor with the same object index would get this wrong pose. So the caller must not
// keep a pose locked.
//
// A notify after the last frame of a sequence can ask for a bone. The event AnimEnd follows later, so the channel
// must stay until then. Its AnimSpeed isn't 0 yet.
static void EndChannels(AActor* Owner)
{
    for (INT i = 0; i < Owner->AnimChannels.Num();)
    {
        AActor* Channel = Owner->AnimChannels(i);
        const UBOOL IsAlive = Channel && !Channel->bDeleteMe;
        if (IsAlive && (!Channel->bChannelTemporary || Channel->bAnimLooping || Channel->AnimSpeed != 0 ||
                        Channel->AnimPosition < Channel->AnimEndPosition))
        {
            i++;
            continue;
        }
        if (IsAlive)
            Owner->XLevel->DestroyActor(Channel);
        if (Owner->AnimChannels.IsValidIndex(i) && Owner->AnimChannels(i) == Channel)
            Owner->AnimChannels.Remove(i);
    }
}

FCoords USkeletalMesh::GetBoneCoords(AActor* Owner, INT Bone) const
{
    guard(USkeletalMesh::GetBoneCoords);
    EndChannels(Owner);
    ApplyAnim(Owner, nullptr, Bone == 0);
    const FSkelPose Pose(Owner, this);
    if (!Pose || !Bones.IsValidIndex(Bone))
        return GetMeshCoords(Owner);
    FCoords Coords(Pose->GetPlaces()[Bone]);
    while (Bone)
    {
        Bone = Bones(Bone).ParentIndex;
        Coords /= FCoords(Pose->GetPlaces()[Bone]);
    }
    return Coords / Pose->MeshCoords;
    unguard;
}

// Returns the coordinate system of an item that the mesh carries. The mesh is mirrored along the Y axis, but
// the item isn't, so the Y axis is inverted again.
static FCoords GetItemCoords(const FCoords& Offset, const FCoords& Bone)
{
    FCoords Coords = Offset / Bone;
    Coords.XAxis = Coords.XAxis.SafeNormal();
    const FVector Side = (Coords.XAxis ^ Coords.ZAxis).SafeNormal();
    Coords.ZAxis = Coords.XAxis ^ Side;
    Coords.YAxis = -Side;
    return GMath.UnitCoords * Coords;
}

void USkeletalMesh::GetFrame(FVector* OutVerts, INT Size, FCoords Coords, AActor* Owner, INT& LODRequest)
{
    guard(USkeletalMesh::GetFrame);
    AActor* Animator = GetAnimator(Owner);
    EndChannels(Animator);
    const INT Count = LODRequest = Clamp(LODRequest, 0, FrameVerts);
    if (!Bones.Num() || Animator->bDeleteMe)
    {
        LODRequest = 0;
        return;
    }

    TArray<FCoords> Frames(Bones.Num());
    {
        ApplyAnim(Animator, nullptr, 0);
        const FSkelPose Pose(Animator, this);
        checktext(Pose, "FrameHdr");
        const FPlace* Places = Pose->GetPlaces();
        Frames(0) = FCoords(Places[0]) / (Pose->MeshCoords / Coords.Inverse());
        for (INT i = 1; i < Bones.Num(); i++)
        {
            checktext(Bones(i).ParentIndex != i, "Parent != s");
            Frames(i) = FCoords(Places[i]) / Frames(Bones(i).ParentIndex);
        }
    }
    if (bKeepBonePositions)
    {
        BonePositions.Empty(Bones.Num());
        BoneParents.Empty(Bones.Num());
        for (INT i = 0; i < Bones.Num(); i++)
        {
            BonePositions.AddItem(Frames(i).Origin);
            BoneParents.AddItem(Bones(i).ParentIndex);
        }
    }
    if (bCountInfluences && !VertInfluenceCounts.Num())
    {
        VertInfluenceCounts.AddZeroed(FrameVerts);
        for (const FSkelInfluenceRange& Range : BoneInfluenceRanges)
            for (INT i = 0; i < Range.NumInfluences; i++)
                if (const FSkelInfluence& Influence = Influences(Range.FirstInfluence + i);
                    Influence.iVertex < FrameVerts && Influence.Weight &&
                    VertInfluenceCounts(Influence.iVertex) < 255)
                    VertInfluenceCounts(Influence.iVertex)++;
    }

    if (BoneInfluenceRanges.Num() == 1)
        for (INT i = 0; i < Min<INT>(Count, BoneInfluenceRanges(0).NumInfluences); i++)
            GetPointAt(OutVerts, Size, i) = InfluencePoints(i).TransformPointFrom(Frames(0));
    else
    {
        TArray<FVector> Points;
        Points.AddZeroed(Count);
        for (INT iBone = 0; iBone < BoneInfluenceRanges.Num(); iBone++)
        {
            const FSkelInfluenceRange& Range = BoneInfluenceRanges(iBone);
            for (INT i = Range.FirstInfluence; i < Range.FirstInfluence + Range.NumInfluences; i++)
            {
                const FSkelInfluence& Influence = Influences(i);
                if (Influence.iVertex >= Count)
                    break;
                Points(Influence.iVertex) += InfluencePoints(i).TransformPointFrom(Frames(iBone)) *
                                             (FLOAT(Influence.Weight) / FSkelInfluence::FullWeight);
            }
        }
        for (INT i = 0; i < Count; i++)
            GetPointAt(OutVerts, Size, i) = Points(i);
    }
    if (AttachBone >= 0)
        AttachCoords = GetItemCoords(AttachOffset, Frames(AttachBone));
    unguardf((TEXT("(%s)"), GetFullName()));
}

KV_IMPLEMENT_CLASS(USkeletalMesh)
