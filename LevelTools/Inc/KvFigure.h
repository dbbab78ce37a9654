#pragma once
// Makes meshes from code: boxes and turned outlines, with bones or without.

#include <functional>
#include <vector>

#include "Engine.h"

#define LEVELTOOLS_API KV_EXPORT

// A body of triangles. X is ahead, Y right and Z up, and faces look outward.
class LEVELTOOLS_API FMeshShape
{
public:
    struct FCorner
    {
        INT iPoint;
        FLOAT U, V; // 0 to 1 on the texture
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

    // What is added from here on has this texture.
    void SetMaterial(UTexture* Texture, DWORD PolyFlags = 0);

    void Box(const FVector& Min, const FVector& Max);

    // An outline that turns about the Z axis: X is its distance from there, Z its height, from the lowest point to the
    // highest. Rings of a distance of 0 shrink to points.
    void Turn(const std::vector<FVector>& Outline, INT Sides, const FVector& Middle = FVector(0, 0, 0));

    std::vector<FVector> Points;
    std::vector<FFace> Faces;
    std::vector<FMaterial> Materials;

private:
    void Quad(const INT (&iPoints)[4], FLOAT U0 = 0, FLOAT V0 = 0, FLOAT U1 = 1, FLOAT V1 = 1);
};

// A sequence of a vertex mesh: Move is called for every point of each frame, with a time from 0 to 1.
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

// How a figure's bones stand at one moment.
class FPose
{
public:
    explicit FPose(size_t NumBones) : Turns(NumBones, FRotator(0, 0, 0)), Moves(NumBones, FVector(0, 0, 0)) {}

    FRotator& Turn(INT Bone) { return Turns[Bone]; } // about its joint
    FVector& Move(INT Bone) { return Moves[Bone]; }  // away from its place

private:
    std::vector<FRotator> Turns;
    std::vector<FVector> Moves;
};

// Boxes on bones, parents first; places are relative to the parent.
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
    INT Bone(const TCHAR* Name, INT Parent, const FVector& Place);

    // Where a body touches the joint of its bone, it bends with the bone's parent.
    void Box(INT Bone, const FVector& Min, const FVector& Max);
    void Add(INT Bone, const FMeshShape& Shape);
    void SetMaterial(UTexture* Texture, DWORD PolyFlags = 0) { Skin.SetMaterial(Texture, PolyFlags); }

    // The hand that holds weapons, and where in its frame: a weapon's X axis points along X.
    void Hand(INT Bone, const FCoords& Offset);

    // Time runs from 0 to 1.
    void Sequence(const TCHAR* Name, INT NumFrames, FLOAT Rate,
                  const std::function<void(FLOAT Time, FPose& Pose)>& Move);
    void Notify(FLOAT Time, const TCHAR* Function); // of the last sequence

    // Raises or lowers the root in each frame, so that the lowest point stays where it is at rest.
    UBOOL bKeepsToFloor = 0;

    USkeletalMesh* Make(UPackage* Package, const TCHAR* Name) const;

private:
    struct FBone
    {
        const TCHAR* Name;
        INT Parent;
        FVector Place;
    };
    struct FSequence
    {
        const TCHAR* Name;
        FLOAT Rate;
        std::vector<FPose> Frames;
        std::vector<std::pair<FLOAT, const TCHAR*>> Notifies;
    };
    // A point of the skin: its place on its bone, and on the bone's parent if it bends with that
    struct FSkinPoint
    {
        INT Bone;
        UBOOL bAtJoint;
    };

    std::vector<FCoords> PlaceBones(FPose& Pose) const;
    std::vector<FVector> PlaceSkin(const std::vector<FCoords>& Frames) const;
    FVector GetOnParent(const FSkinPoint& Point, const FVector& Place) const;
    UAnimation* MakeAnimation(UPackage* Package, const TCHAR* Name, std::vector<FBox>& Boxes) const;

    std::vector<FBone> Bones;
    std::vector<FSequence> Sequences;
    FMeshShape Skin; // each point in the frame of its bone
    std::vector<FSkinPoint> SkinPoints;
    INT HandBone = INDEX_NONE;
    FCoords HandOffset = FCoords(1.f);
};
