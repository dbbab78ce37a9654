// Builds skeletal figures: bones, skin and animations.

#include "KvShapeMesh.h"

// ---- Adding bones, shapes and animations -------------------------------------------------------------------

INT FFigure::Bone(const TCHAR* Name, INT Parent, const FVector& Point)
{
    Bones.push_back({Name, Parent == INDEX_NONE ? 0 : Parent, Point});
    return INT(Bones.size()) - 1;
}

void FFigure::Hand(INT Bone, const FCoords& Offset)
{
    HandBone = Bone;
    HandOffset = Offset;
}

void FFigure::Box(INT Bone, const FVector& Min, const FVector& Max)
{
    FMeshShape Shape;
    Shape.Box(Min, Max);
    Add(Bone, Shape);
}

// Returns whether a point of a bone's shape lies where the bone is joined to its parent bone. Box is the
// shape's bounding box, in coordinates relative to the joint. One side of the box contains the joint: for a
// forearm, this is the end at the elbow. All points on this side count.
static UBOOL IsAtJoint(const FVector& Point, const FBox& Box)
{
    constexpr FLOAT Slack = 2.f;
    for (INT Axis = 0; Axis < 3; Axis++)
        for (const FVector& Corner : {Box.Min, Box.Max})
        {
            UBOOL IsTouching = std::abs(Corner.Component(Axis)) <= Slack;
            for (const INT Other : {(Axis + 1) % 3, (Axis + 2) % 3})
                IsTouching &= Box.Min.Component(Other) <= -Slack && Box.Max.Component(Other) >= Slack;
            if (IsTouching && Point.Component(Axis) == Corner.Component(Axis))
                return 1;
        }
    return 0;
}

// Adds a shape to a bone. Uses the figure's current texture and ignores the shape's own.
void FFigure::Add(INT Bone, const FMeshShape& Shape)
{
    const FBox Box(Shape.Points.data(), INT(Shape.Points.size()));
    const INT FirstPoint = INT(Skin.Points.size());
    for (const FVector& Point : Shape.Points)
    {
        Skin.Points.push_back(Point);
        SkinPoints.push_back({Bone, Bone > 0 && IsAtJoint(Point, Box)});
    }
    if (Skin.Materials.empty())
        Skin.SetMaterial(nullptr);
    const INT Material = INT(Skin.Materials.size()) - 1;
    for (FMeshShape::FFace Face : Shape.Faces)
    {
        for (FMeshShape::FCorner& Corner : Face.Corners)
            Corner.iPoint += FirstPoint;
        Face.Material = Material;
        Skin.Faces.push_back(Face);
    }
}

void FFigure::Sequence(const TCHAR* Name, INT NumFrames, FLOAT Rate,
                       const std::function<void(FLOAT Time, FPose& Pose)>& Move)
{
    FSequence& Sequence = Sequences.emplace_back(FSequence{Name, Rate, {}, {}});
    for (INT i = 0; i < NumFrames; i++)
        Move(FLOAT(i) / NumFrames, Sequence.Frames.emplace_back(Bones.size()));
}

void FFigure::Notify(FLOAT Time, const TCHAR* Function)
{
    Sequences.back().Notifies.emplace_back(Time, Function);
}

// ---- Bone and skin positions -------------------------------------------------------------------------------

std::vector<FCoords> FFigure::GetBoneCoords(FPose& Pose) const
{
    std::vector<FCoords> Frames;
    for (INT i = 0; i < INT(Bones.size()); i++)
    {
        FCoords Frame = FCoords(1.f) / Pose.Turn(i);
        Frame.Origin = Bones[i].Location + Pose.Move(i);
        Frames.push_back(i ? Frame / Frames[Bones[i].Parent] : Frame);
    }
    return Frames;
}

// Converts the position of a skin point, a vertex of the figure's surface. The position is relative to the
// point's bone, and the result is relative to the parent of this bone. At rest, no bone is rotated against
// its parent. So it is enough to add the position of the bone.
FVector FFigure::ToParentCoords(const FSkinPoint& Point, const FVector& Location) const
{
    return Bones[Point.Bone].Location + Location;
}

std::vector<FVector> FFigure::TransformSkin(const std::vector<FCoords>& Frames) const
{
    std::vector<FVector> Result;
    for (size_t i = 0; i < SkinPoints.size(); i++)
    {
        const FSkinPoint& Point = SkinPoints[i];
        FVector Location = Skin.Points[i].TransformPointFrom(Frames[Point.Bone]);
        if (Point.TouchesJoint)
            Location =
                (Location +
                 ToParentCoords(Point, Skin.Points[i]).TransformPointFrom(Frames[Bones[Point.Bone].Parent])) *
                0.5f;
        Result.push_back(Location);
    }
    return Result;
}

// ---- Conversion to a skeletal mesh -------------------------------------------------------------------------

// Skeletal meshes are drawn with a reversed Y axis, so all positions are stored mirrored.
static FVector Mirror(const FVector& V)
{
    return FVector(V.X, -V.Y, V.Z);
}

static FQuat GetMirroredQuat(const FRotator& Turn)
{
    const FCoords Axes = FCoords(1.f) / Turn;
    const FVector Rows[] = {Mirror(Axes.XAxis), -Mirror(Axes.YAxis), Mirror(Axes.ZAxis)};
    const auto At = [&](INT Row, INT Column) { return Rows[Row].Component(Column); };
    const FLOAT Sum = At(0, 0) + At(1, 1) + At(2, 2);
    if (Sum > 0)
    {
        const FLOAT Size = 2 * std::sqrt(1 + Sum);
        return FQuat((At(2, 1) - At(1, 2)) / Size, (At(0, 2) - At(2, 0)) / Size, (At(1, 0) - At(0, 1)) / Size,
                     Size / 4);
    }
    INT i = 0;
    for (const INT Other : {1, 2})
        if (At(Other, Other) > At(i, i))
            i = Other;
    const INT j = (i + 1) % 3, k = (i + 2) % 3;
    const FLOAT Size = 2 * std::sqrt(1 + At(i, i) - At(j, j) - At(k, k));
    FLOAT Parts[3];
    Parts[i] = Size / 4;
    Parts[j] = (At(j, i) + At(i, j)) / Size;
    Parts[k] = (At(k, i) + At(i, k)) / Size;
    return FQuat(Parts[0], Parts[1], Parts[2], (At(k, j) - At(j, k)) / Size);
}

static FLOAT GetLowest(const std::vector<FVector>& Points)
{
    return FBox(Points.data(), INT(Points.size())).Min.Z;
}

UAnimation* FFigure::MakeAnimation(UPackage* Package, const TCHAR* Name, std::vector<FBox>& Boxes) const
{
    UAnimation* Set = new (Package, Name, RF_Public) UAnimation;
    FPose Rest(Bones.size());
    const FLOAT Floor = GetLowest(TransformSkin(GetBoneCoords(Rest)));
    for (const FBone& Bone : Bones)
        Set->AnimBones.AddItem({FName(Bone.Name), 0, Bone.Parent});
    for (const FSequence& Sequence : Sequences)
    {
        const INT NumFrames = INT(Sequence.Frames.size());
        FMeshAnimSeq& Seq = Set->AnimSeqs(Set->AnimSeqs.AddZeroed());
        Seq.Name = FName(Sequence.Name);
        Seq.NumFrames = NumFrames;
        Seq.Rate = Sequence.Rate;
        for (const auto& [Time, Function] : Sequence.Notifies)
            Seq.Notifies.AddItem({Time, FName(Function)});

        std::vector<FPose> Frames = Sequence.Frames;
        FBox Box(0);
        for (FPose& Pose : Frames)
        {
            if (KeepsToFloor)
                Pose.Move(0).Z += Floor - GetLowest(TransformSkin(GetBoneCoords(Pose)));
            const std::vector<FCoords> BoneCoords = GetBoneCoords(Pose);
            for (const FVector& Point : TransformSkin(BoneCoords))
                Box += Mirror(Point.TransformPointBy(BoneCoords[0]));
        }
        constexpr FLOAT Slack = 2.f; // enlarges the bounding box for movement between two frames
        Boxes.push_back(Box.ExpandBy(Slack));

        // The animation has one key for each frame.
        MotionChunk& Chunk = Set->Moves(Set->Moves.AddZeroed());
        Chunk.Duration = FLOAT(NumFrames);
        for (INT i = 0; i < INT(Bones.size()); i++)
        {
            FSkelTrack& Track = Chunk.Tracks(Chunk.Tracks.AddZeroed());
            Track.TimeQuantum = 1;
            Track.PosScale = 0;
            UBOOL IsMoving = 0;
            for (FPose& Pose : Frames)
            {
                Track.PosScale = Max(Track.PosScale, (Bones[i].Location + Pose.Move(i)).MaxVal());
                IsMoving |= !(Pose.Move(i) == Frames[0].Move(i));
            }
            if (Track.PosScale == 0)
                Track.PosScale = 1;
            for (FPose& Pose : Frames)
            {
                Set->RotKeys.AddItem(FAnimVec(GetMirroredQuat(Pose.Turn(i))));
                Set->KeyTimes.AddItem(1);
                if (IsMoving || &Pose == &Frames[0])
                    Set->PosKeys.AddItem(
                        FAnimVec(Mirror(Bones[i].Location + Pose.Move(i)), 1 / Track.PosScale));
            }
            Track.RotKeyRef = {nullptr, NumFrames};
            Track.PosKeyRef = {nullptr, IsMoving ? NumFrames : 1};
            Track.KeyTimeRef = {nullptr, NumFrames};
        }
    }
    Set->LinkTracks();
    return Set;
}

USkeletalMesh* FFigure::Make(UPackage* Package, const TCHAR* Name) const
{
    guard(FFigure::Make);
    USkeletalMesh* Mesh = new (Package, Name, RF_Public) USkeletalMesh;
    FPose Rest(Bones.size());
    FMeshShape Body = Skin;
    Body.Points = TransformSkin(GetBoneCoords(Rest));
    const FDetailOrder Order = OrderByDetail(Body.Points, Body.Faces);
    Mesh->FrameVerts = INT(Body.Points.size());
    SetFaces(Mesh, Body, Order, 1);

    std::vector<FBox> Boxes;
    Mesh->DefaultAnim = MakeAnimation(Package, *FString::Printf(TEXT("%sAnim"), Name), Boxes);
    for (const FBox& Box : Boxes)
        Mesh->BoundingBoxes.AddItem(Box);
    for (FVector& Point : Body.Points)
        Point = Mirror(Point);
    Mesh->BoundingBox = FBox(Body.Points.data(), Mesh->FrameVerts);
    Mesh->BoundingSphere = FSphere(Body.Points.data(), Mesh->FrameVerts);
    Mesh->SetScale(FVector(1.f));

    for (INT iBone = 0; iBone < INT(Bones.size()); iBone++)
    {
        FSkelBone& Bone = Mesh->Bones(Mesh->Bones.AddZeroed());
        Bone.Name = FName(Bones[iBone].Name);
        Bone.Place = FPlace(FQuat(0, 0, 0, 1), Mirror(Bones[iBone].Location));
        Bone.ParentIndex = Bones[iBone].Parent;
        // Counts the descendants of each bone. Bones are stored depth-first, so all descendants must directly
        // follow their bone.
        for (INT i = iBone; i > 0; i = Bones[i].Parent)
            Mesh->Bones(Bones[i].Parent).NumDescendants++;
        checktext(Bones[iBone].Parent + Mesh->Bones(Bones[iBone].Parent).NumDescendants == iBone,
                  "A bone doesn't follow its parent's branch");

        FSkelInfluenceRange Range{_WORD(Mesh->Influences.Num()), 0, {}};
        const auto Influence = [&](INT iVertex, INT Weight, const FVector& Point)
        {
            Mesh->Influences.AddItem({_WORD(iVertex), _WORD(Weight)});
            Mesh->InfluencePoints.AddItem(Mirror(Point));
            Range.NumInfluences++;
        };
        constexpr INT Half = FSkelInfluence::FullWeight / 2;
        for (INT i = 0; i < Mesh->FrameVerts; i++)
        {
            const FSkinPoint& Point = SkinPoints[Order.Points[i]];
            const FVector& Location = Skin.Points[Order.Points[i]];
            if (Point.Bone == iBone)
                Influence(i, Point.TouchesJoint ? Half : FSkelInfluence::FullWeight, Location);
            else if (Point.TouchesJoint && Bones[Point.Bone].Parent == iBone)
                Influence(i, FSkelInfluence::FullWeight - Half, ToParentCoords(Point, Location));
        }
        Mesh->BoneInfluenceRanges.AddItem(Range);
    }

    // Stores the attachment's Z axis reversed, because the mesh reverses this axis again when the attachment
    // is read.
    Mesh->AttachBone = HandBone;
    Mesh->AttachOffset = FCoords(Mirror(HandOffset.Origin), Mirror(HandOffset.XAxis),
                                 Mirror(HandOffset.YAxis), -Mirror(HandOffset.ZAxis));
    return Mesh;
    unguard;
}
