#pragma once
// Builds meshes, with or without bones, from boxes and solids of revolution.

#include <functional>
#include <vector>

#include "Engine.h"

#define LEVELTOOLS_API KV_EXPORT

// A triangle mesh. The X axis points forwards, Y right and Z up. Faces point outwards.
class LEVELTOOLS_API FMeshShape
{
public:
    struct FCorner
    {
        INT iPoint;
        FLOAT U, V; // texture coordinates from 0 to 1
    };
    struct FFace
    {
        FCorner Corners[3];
        INT Material;
    };
    struct FMaterial
    {
        UTexture* Texture;
        DWORD PolyFlags;
        bool operator==(const FMaterial&) const = default;
    };

    // Sets the texture and polygon flags of the shapes added next.
    void SetMaterial(UTexture* Texture, DWORD PolyFlags = 0);

    void Box(const FVector& Min, const FVector& Max);

    // Adds a solid of revolution about the Z axis. In Outline, X is the radius and Z the height, from the
    // lowest point to the highest. Rings of radius 0 become single points.
    void Revolve(const std::vector<FVector>& Outline, INT Sides, const FVector& Middle = FVector(0, 0, 0));

    std::vector<FVector> Points;
    std::vector<FFace> Faces;
    std::vector<FMaterial> Materials;

private:
    void Quad(const INT (&iPoints)[4], FLOAT U0 = 0, FLOAT V0 = 0, FLOAT U1 = 1, FLOAT V1 = 1);
};

// An animation of a vertex mesh. The function Move is called for each frame and each point of the mesh, and
// returns the point's position in this frame. Time tells how much of the animation has passed, from 0 for the
// first frame to almost 1 for the last.
struct FShapeSequence
{
    const TCHAR* Name;
    INT NumFrames;
    FLOAT Rate;
    std::function<FVector(FLOAT Time, const FVector& Point)> Move;
};

LEVELTOOLS_API UMesh* MakeMesh(const FMeshShape& Shape, UPackage* Package, const TCHAR* Name);
LEVELTOOLS_API ULodMesh* MakeLodMesh(const FMeshShape& Shape, UPackage* Package, const TCHAR* Name,
                                     const std::vector<FShapeSequence>& Sequences = {});

// The rotations and offsets of a figure's bones in one frame.
class FPose
{
public:
    explicit FPose(size_t NumBones) : Turns(NumBones, FRotator(0, 0, 0)), Moves(NumBones, FVector(0, 0, 0)) {}

    FRotator& Turn(INT Bone) { return Turns[Bone]; } // rotation about the bone's joint
    FVector& Move(INT Bone) { return Moves[Bone]; }  // how far the bone is moved from its place in the figure

private:
    std::vector<FRotator> Turns;
    std::vector<FVector> Moves;
};

// A skeletal figure made of boxes on bones. Add a parent before its children. Positions are relative to the
// parent's joint.
//
//     FFigure Arm;
//     const INT Upper = Arm.Bone(TEXT("Upper"), INDEX_NONE, FVector(0, 0, 0));
//     const INT Lower = Arm.Bone(TEXT("Lower"), Upper, FVector(20, 0, 0));
//     Arm.Box(Lower, FVector(0, -3, -3), FVector(16, 3, 3));
//     Arm.Sequence(TEXT("Bend"), 8, 15.f, [&](FLOAT Time, FPose& Pose) { Pose.Turn(Lower).Yaw = INT(16384 * Time); });
//     USkeletalMesh* Mesh = Arm.Make(Package, TEXT("Arm")); // with its animation set
class LEVELTOOLS_API FFigure
{
public:
    INT Bone(const TCHAR* Name, INT Parent, const FVector& Point);

    // Box and Add add a shape to a bone. The shape's side at the bone's joint moves with the bone and with
    // its parent, so that the joint bends without a gap.
    void Box(INT Bone, const FVector& Min, const FVector& Max);
    void Add(INT Bone, const FMeshShape& Shape);
    void SetMaterial(UTexture* Texture, DWORD PolyFlags = 0) { Skin.SetMaterial(Texture, PolyFlags); }

    // Sets the bone that holds weapons, and the weapon's coordinate system relative to it. The weapon's X
    // axis is its barrel.
    void Hand(INT Bone, const FCoords& Offset);

    // Adds an animation with NumFrames frames. The function Move is called for each frame, and sets the
    // positions of the bones in Pose. Its parameter Time tells how much of the animation has passed, from 0
    // for the first frame to almost 1 for the last. Rate is the number of frames per second.
    void Sequence(const TCHAR* Name, INT NumFrames, FLOAT Rate,
                  const std::function<void(FLOAT Time, FPose& Pose)>& Move);
    // Makes the animation that was added last call a script function. Time tells when this happens, from 0
    // for the start of the animation to 1 for its end.
    void Notify(FLOAT Time, const TCHAR* Function);

    // Moves the root bone up or down in each frame, so that the figure's lowest point keeps its height, as if
    // it stood on a floor.
    UBOOL KeepsToFloor = 0;

    USkeletalMesh* Make(UPackage* Package, const TCHAR* Name) const;

private:
    struct FBone
    {
        const TCHAR* Name;
        INT Parent;
        FVector Location;
    };
    struct FSequence
    {
        const TCHAR* Name;
        FLOAT Rate;
        std::vector<FPose> Frames;
        std::vector<std::pair<FLOAT, const TCHAR*>> Notifies;
    };
    // The bone of a skin point. If TouchesJoint, the point moves with this bone and with its parent.
    struct FSkinPoint
    {
        INT Bone;
        UBOOL TouchesJoint;
    };

    std::vector<FCoords> GetBoneCoords(FPose& Pose) const;
    std::vector<FVector> TransformSkin(const std::vector<FCoords>& Frames) const;
    FVector ToParentCoords(const FSkinPoint& Point, const FVector& Location) const;
    UAnimation* MakeAnimation(UPackage* Package, const TCHAR* Name, std::vector<FBox>& Boxes) const;

    std::vector<FBone> Bones;
    std::vector<FSequence> Sequences;
    FMeshShape Skin; // the figure's surface; its points are relative to their bone
    std::vector<FSkinPoint> SkinPoints;
    INT HandBone = INDEX_NONE;
    FCoords HandOffset = FCoords(1.f);
};
