// Vertex meshes: serialisation, transformation and animation.

#include "Mesh/KvMesh.h"
#include <algorithm>
#include "KvMeshPose.h"
#include "Texture/KvTexture.h"

// The order of the fields is the file format, for reading as well as writing.
FArchive& operator<<(FArchive& Ar, FMeshTriangle& Triangle)
{
    for (_WORD& iVertex : Triangle.iVertex)
        Ar << iVertex;
    for (FMeshTexCoord& TexCoord : Triangle.TexCoords)
        Ar << TexCoord;
    return Ar << Triangle.PolyFlags << Triangle.TextureIndex;
}

// ---- Construction, serialisation and memory use ------------------------------------------------------------

UMesh::UMesh()
    : FrameVerts(0)
    , AnimFrames(0)
    , FlagsMask(~DWORD(0))
    , FlagsSet(0)
    , Scale(1.f)
    , Origin(0.f)
    , OriginRotation(0, 0, 0)
    , ToolValue0(0)
    , ToolValue1(0)
{
}

UMesh::UMesh(INT NumPolys, INT NumVerts, INT NumFrames) : UMesh()
{
    guard(UMesh::UMesh);
    FrameVerts = NumVerts;
    AnimFrames = NumFrames;
    Tris.AddZeroed(NumPolys);
    // The vertices are stored frame by frame: vertex i of frame f has the index f * NumVerts + i.
    Verts.AddZeroed(NumVerts * NumFrames);
    VertConnects.AddZeroed(NumVerts);
    BoundingBoxes.AddZeroed(NumFrames);
    BoundingSpheres.AddZeroed(NumFrames);
    unguardf((TEXT("(%s)"), GetFullName()));
}

void UMesh::Serialize(FArchive& Ar)
{
    guard(UMesh::Serialize);
    constexpr INT VerOfDroppedValue = 65;
    Super::Serialize(Ar);
    Ar << Verts << Tris;
    Ar << AnimSeqs << VertConnects << BoundingBox << BoundingSphere << VertLinks << Textures << BoundingBoxes
       << BoundingSpheres;
    Ar << FrameVerts << AnimFrames << FlagsMask << FlagsSet << Scale << Origin << OriginRotation << ToolValue0
       << ToolValue1;
    // Files of exactly this version contain one more value here. It must be read, or everything
    // after it would be read from the wrong place. Later versions have the array TextureValues
    // instead, and earlier ones have neither.
    DWORD Dropped = 0;
    if (Ar.Ver() == VerOfDroppedValue)
        Ar << Dropped;
    if (Ar.Ver() > VerOfDroppedValue)
        Ar << TextureValues;

    if (!Ar.IsLoading())
        return;
    // Triangles store vertex indices in 16 bits, which limits the number of vertices.
    RequireValid(FrameVerts >= 0 && FrameVerts <= 0xFFFF && AnimFrames >= 0, this, TEXT("its frames"));
    // The subtraction can't overflow, as a sum of two large values from the file could. With 10
    // frames, a sequence of 4 can start at frame 6 at the latest.
    for (const FMeshAnimSeq& Seq : AnimSeqs)
        RequireValid(Seq.NumFrames >= 1 && Seq.StartFrame >= 0 &&
                         Seq.StartFrame <= AnimFrames - Seq.NumFrames,
                     this, TEXT("a sequence"));
    // Triangles that are loaded later are checked by GetFrame.
    if (Tris.Num())
        CheckTriangles();
    unguardf((TEXT("(%s)"), GetFullName()));
}

void UMesh::CheckTriangles()
{
    for (const FMeshTriangle& Triangle : Tris)
        for (const _WORD iVertex : Triangle.iVertex)
            if (iVertex >= FrameVerts || Triangle.TextureIndex < 0)
            {
                Tris.Empty(); // makes a damaged mesh invisible, but safe to use
                RequireValid(0, this, TEXT("a triangle"));
            }
}

void UMesh::LoadVerts()
{
    Verts.Load();
    // WriteFrame reads frame 0 if there is no sequence, so one frame must exist even if AnimFrames
    // is 0.
    RequireValid(Verts.Num() >= SQWORD(FrameVerts) * Max(AnimFrames, 1), this, TEXT("its vertices"));
}

INT UMesh::GetBytes() const
{
    // Counts in units of 4 bytes: a triangle has 5 of them, for example, and a packed vertex 1.
    return 4 * (5 * Tris.Num() + 4 * BoundingSpheres.Num() + 8 * AnimSeqs.Num() + 2 * VertConnects.Num() +
                7 * BoundingBoxes.Num() + TextureValues.Num() + Textures.Num() + VertLinks.Num() +
                Verts.Num()) +
           INT(sizeof(UMesh));
}

INT UMesh::MemFootprint()
{
    return GetBytes();
}

// ---- Sequences, triangles, textures and scale --------------------------------------------------------------

FMeshAnimSeq* UMesh::GetAnimSeq(FName Name)
{
    return FindSequence(AnimSeqs, Name);
}
const FMeshAnimSeq* UMesh::GetAnimSeq(FName Name) const
{
    return FindSequence(AnimSeqs, Name);
}

INT UMesh::GetNumTris() const
{
    return Tris.Num();
}

void UMesh::GetTriVerts(INT Index, INT Out[3]) const
{
    std::copy_n(Tris(Index).iVertex, 3, Out);
}

FMeshTriangle UMesh::GetTriangle(INT Index) const
{
    return Tris(Index);
}

// Returns the texture in one of the mesh's texture slots. The actor's Skin replaces the first texture, and
// the entries of MultiSkins replace the textures in their slots.
UTexture* UMesh::GetTexture(INT Index, AActor* Owner)
{
    UTexture* Own = Textures.IsValidIndex(Index) ? Textures(Index) : nullptr;
    if (UTexture* Skin = Owner ? Owner->GetSkin(Index) : nullptr)
        return Skin;
    // Skin is thus also used for a slot other than 0 if the mesh has no texture for it.
    if (Index != 0 && Own)
        return Own;
    return Owner && Owner->Skin ? Owner->Skin : Own;
}

void UMesh::SetScale(FVector NewScale)
{
    Scale = NewScale;
}

// ---- Bounding boxes and coordinates ------------------------------------------------------------------------

static FBox GetScaledBox(const UMesh& Mesh, const FBox& Box, const AActor* Owner)
{
    const FVector Scale = Mesh.Scale * Owner->DrawScale;
    FBox Result(0);
    // Builds the box from two points, because a negative scale swaps minimum and maximum. With a
    // scale of -1, the range 2 to 5 becomes -5 to -2.
    return Result += FBox((Box.Min - Mesh.Origin) * Scale, (Box.Min - Mesh.Origin) * Scale) +
                     (Box.Max - Mesh.Origin) * Scale;
}

// Leaves out the scale, which GetScaledBox has already applied.
static FCoords GetPivot(const UMesh& Mesh, const AActor* Owner)
{
    FCoords Pivot = GMath.UnitCoords / Mesh.OriginRotation / Owner->Rotation;
    Pivot.Origin = Owner->Location + Owner->PrePivot;
    return Pivot;
}

// Without bExact, the box isn't rotated and is relative to the actor, not to the world.
// GetCollisionExtent relies on this.
FBox UMesh::GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const
{
    guard(UMesh::GetCollisionBoundingBox);
    const FBox Box = GetScaledBox(*this, BoundingBox, Owner);
    return bExact ? FBox(Box, GetPivot(*this, Owner)) : Box;
    unguard;
}

FVector UMesh::GetCollisionExtent(const AActor* Owner) const
{
    const FBox Box = GetCollisionBoundingBox(Owner, 0);
    // Takes the larger distance from the pivot on each axis, so that an extent with equal sides
    // covers the box. A range of -10 to 30 gives 30.
    return FVector(Max(-Box.Min.X, Box.Max.X), Max(-Box.Min.Y, Box.Max.Y), Max(-Box.Min.Z, Box.Max.Z));
}

// Returns the animation position in frames. Script can set any position; beyond the end, the sequence
// repeats.
static FLOAT GetFramePosition(const AActor* Animator, const FMeshAnimSeq& Seq)
{
    // The limit keeps the frame number small enough for an INT. Values outside the range, and NaN,
    // which fails both comparisons, give frame 0. A position of 1.25 in a sequence of 8 frames
    // gives 10, which the callers' modulo turns into frame 2.
    constexpr FLOAT MaxCycles = 1000;
    const FLOAT Position = Animator->AnimPosition;
    return Position > 0 && Position < MaxCycles ? Position * FLOAT(Seq.NumFrames) : 0.f;
}

FCoords UMesh::GetRenderBoundingBox(const AActor* Owner, INT Exact)
{
    guard(UMesh::GetRenderBoundingBox);
    // The animation comes from Animator, which can differ from Owner, but place, rotation and
    // scale come from Owner.
    const AActor* Animator = GetAnimator(Owner);
    const FMeshAnimSeq* Seq = GetAnimSeq(Animator->AnimSequence);
    FBox Box = BoundingBox;
    // A tween, with its negative position, mixes poses that may belong to different sequences, so
    // it keeps the box of the whole mesh.
    if (Seq && Animator->AnimPosition >= 0 && BoundingBoxes.Num() >= AnimFrames)
    {
        // Subtracting 0.5 before rounding gives the whole part. Adding NumFrames keeps the number
        // from becoming negative, which would make the modulo negative too. At 7.6 of 8 frames,
        // iFrame is 15, and the boxes of frames 7 and 0 are joined, as the drawn pose lies between
        // these frames.
        const INT iFrame = appRound(GetFramePosition(Animator, *Seq) + FLOAT(Seq->NumFrames) - 0.5f);
        Box = BoundingBoxes(Seq->StartFrame + iFrame % Seq->NumFrames) +
              BoundingBoxes(Seq->StartFrame + (iFrame + 1) % Seq->NumFrames);
    }
    return GetScaledBox(*this, Box, Owner) << GetPivot(*this, Owner);
    unguardf((TEXT("(%s)"), GetFullName()));
}

// Gives the same result for every bone, as a vertex mesh has only its pivot. The order matters:
// the origin is moved and scaled first, then rotated with the mesh and the actor, and last moved
// to the actor's place.
FCoords UMesh::GetBoneCoords(AActor* Owner, INT Bone) const
{
    FCoords Coords(-Origin);
    Coords /= FScale(Scale * Owner->DrawScale, 0.f, SHEER_None);
    Coords /= OriginRotation;
    Coords /= Owner->Rotation;
    Coords.Origin += Owner->PrePivot + Owner->Location;
    return Coords;
}

// ---- Vertex animation --------------------------------------------------------------------------------------

// An actor's last drawn pose. A tween, which is the blend to a new animation, starts from this pose.
struct FVertexPose
{
    const UMesh* Mesh;
    INT Count;
    // The AnimPosition of the last tween step. It isn't reset after a tween, so WriteFrame must
    // check the Alpha that follows from it.
    FLOAT LastPosition = 0.f;
    FName LastSequence = NAME_None;
    INT NumDrawn = 0; // number of vertices in this pose; at a lower level of detail, the last are missing
    // The part of the whole tween that has passed. Steps with an Alpha of 1/4 and then 1/3 give
    // 0.25 and 0.5.
    FLOAT Progress = 1.f;

    // The vertices lie directly behind this struct, in the same cache item. WriteFrame requests
    // the space for them from FindOrMake.
    FVector* GetPoints() { return reinterpret_cast<FVector*>(this + 1); }
};

void ForgetPoses(const AActor* Actor)
{
    // The upper 24 bits of a cache ID contain the actor's index, and the mask ignores the others.
    // For index 5, this removes the IDs 0x500 to 0x5FF, whatever kind of pose they hold.
    constexpr DWORD ActorBits = 0xFFFFFF00;
    GCache.Flush(DWORD(Actor->GetIndex()) << 8, ActorBits);
}

// Returns the transformation from the mesh to the caller's coordinate system. Avoids divisions, as scales can
// be 0.
static FCoords GetTransform(const UMesh& Mesh, const FCoords& Coords, const AActor* Owner)
{
    const FCoords C = Coords * (Owner->Location + Owner->PrePivot) * Owner->Rotation * Mesh.OriginRotation;
    const FVector Scale = Mesh.Scale * Owner->DrawScale;
    // The axes are those of C with rows and columns exchanged, which inverts a rotation. So
    // TransformPointFrom can convert from the mesh to the caller's system, and the scale is a
    // plain factor.
    FCoords Transform(FVector(0.f).TransformPointBy(C), FVector(C.XAxis.X, C.YAxis.X, C.ZAxis.X) * Scale.X,
                      FVector(C.XAxis.Y, C.YAxis.Y, C.ZAxis.Y) * Scale.Y,
                      FVector(C.XAxis.Z, C.YAxis.Z, C.ZAxis.Z) * Scale.Z);
    // Subtracts the mesh's origin once here, instead of from every vertex.
    Transform.Origin -= Mesh.Origin.TransformVectorFrom(Transform);
    return Transform;
}

// Updates the actor's cached pose, then writes it to Out, transformed. Count is the wanted number
// of vertices, and returns the number written. During a tween, it can be lower, unless bMayGrow
// allows missing vertices to be added near the end.
void UMesh::WriteFrame(FVector* Out, INT Size, const FCoords& Coords, AActor* Owner, INT& Count,
                       UBOOL bMayGrow)
{
    LoadVerts();
    const AActor* Animator = GetAnimator(Owner);
    TPoseItem<FVertexPose, POSE_Vertices> Pose(Owner, this);
    const UBOOL WasCached = Pose.FindOrMake(this, FrameVerts, sizeof(FVector));
    FVector* Points = Pose->GetPoints();
    const FMeshAnimSeq* Seq = GetAnimSeq(Animator->AnimSequence);
    const FMeshPackedVert* Start = Verts.GetData() + (Seq ? Seq->StartFrame * FrameVerts : 0);

    if (Animator->AnimPosition < 0 && WasCached)
    {
        // During a tween, AnimPosition rises from a negative value to 0, while the vertices move from the old
        // pose to the new one. Alpha is the fraction of the remaining tween that has passed since the last
        // frame. For example, if AnimPosition has risen from -0.4 to -0.3, Alpha is 0.25. Each vertex then
        // moves by a quarter of its remaining distance.
        FLOAT Alpha = 1 - Animator->AnimPosition / Pose->LastPosition;
        // LastPosition belongs to another tween if the sequence is new or Alpha is out of range,
        // so this frame shows the old pose unchanged and only stores the position for the next
        // step. The negated condition also catches NaN.
        if (Pose->LastSequence != Animator->AnimSequence)
            Pose->Progress = 0;
        if (Pose->LastSequence != Animator->AnimSequence || !(Alpha >= 0 && Alpha <= 1))
        {
            Pose->LastSequence = Animator->AnimSequence;
            Alpha = 0;
        }
        Pose->Progress += (1 - Pose->Progress) * Alpha;
        const INT Wanted = Count;
        // The old pose has no start positions for further vertices, so the level of detail can't
        // rise yet.
        Count = Min(Count, Pose->NumDrawn);
        // Near the end of the tween, the missing vertices can appear at their final positions
        // without a visible jump. From here on, the others stand still until the tween is over.
        if (bMayGrow && Pose->Progress > 0.97f)
        {
            Alpha = 0;
            for (; Count < Wanted; Count++)
                Points[Count] = Start[Count].Vector();
        }
        if (Alpha > 0)
            for (INT i = 0; i < Count; i++)
                Points[i] += (Start[i].Vector() - Points[i]) * Alpha;
        Pose->LastPosition = Animator->AnimPosition;
    }
    else
    {
        // Also used for a tween without an old pose: the negative position then gives the first
        // frame of the sequence.
        const FMeshPackedVert* Next = Start;
        FLOAT Alpha = 0;
        if (Seq)
        {
            const FLOAT Position = GetFramePosition(Animator, *Seq);
            // At position 2.25, iFrame is 2 and Alpha is 0.25. After the last frame comes the
            // first one again, for loops. A sequence that doesn't loop ends before this, because
            // PlayAnim sets its end to 1 - 1 / NumFrames, which is exactly the last frame.
            const INT iFrame = appRound(Position - 0.5f);
            Alpha = Position - iFrame;
            Next = Start + (iFrame + 1) % Seq->NumFrames * FrameVerts;
            Start += iFrame % Seq->NumFrames * FrameVerts;
        }
        for (INT i = 0; i < Count; i++)
        {
            Points[i] = Start[i].Vector();
            if (Alpha > 0)
                Points[i] += (Next[i].Vector() - Points[i]) * Alpha;
        }
    }
    Pose->NumDrawn = Count;

    // The cached pose stays in the mesh's own coordinates, so that a tween isn't disturbed when
    // the actor or the view moves.
    const FCoords Transform = GetTransform(*this, Coords, Owner);
    for (INT i = 0; i < Count; i++)
        GetPointAt(Out, Size, i) = Points[i].TransformPointFrom(Transform);
}

void UMesh::GetFrame(FVector* OutVerts, INT Size, FCoords Coords, AActor* Owner)
{
    guard(UMesh::GetFrame);
    // Must be read before Load, to learn whether the triangles are still in the file. Serialize
    // couldn't check those, so they are checked here, once.
    const UBOOL HasNewTriangles = Tris.SavedPos > 0;
    Tris.Load();
    if (HasNewTriangles)
        CheckTriangles();
    VertConnects.Load();
    VertLinks.Load();
    INT Count = FrameVerts;
    WriteFrame(OutVerts, Size, Coords, Owner, Count, 0);
    unguardf((TEXT("(%s)"), GetFullName()));
}

KV_IMPLEMENT_CLASS(UMesh)
