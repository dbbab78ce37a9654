#pragma once
// The space that brushes make, and the walls between its solid and its open parts.

#include <optional>
#include "../../Inc/KvLevelBuilder.h"
#include "KvSpace.h"

enum EWallKind
{
    WALL_Solid,
    WALL_Semisolid, // stops like a solid one, but leaves all others whole
    WALL_NotSolid,  // hangs in the open
};

// A polygon of a brush, from which walls are cut
struct FBrushFace
{
    INT iBrush;
    INT iPoly;
    INT Plane; // faces out of the brush
    EWallKind Kind;
    DWORD PolyFlags;
    FFace Shape;
};

struct FWall
{
    FFace Shape;
    INT Plane; // faces the open side
    INT iFace;
    EWallKind Kind;
    UBOOL IsPortal;
    BYTE Zone[2] = {0, 0}; // behind it and in front
};

class FBrushSpace
{
public:
    FBrushSpace(const TArray<FBuildBrush>& InBrushes, UBOOL bInRootOutside);

    UBOOL IsOpen(const FExactVector& Place) const;
    UBOOL IsRootOpen() const { return bRootOutside; }
    std::vector<FWall> MakeWalls() const;

    FPlaneTable Planes;
    std::vector<FBrushFace> Faces;

private:
    friend class FWallCutter;
    // A convex part of a brush
    struct FBody
    {
        INT iBrush;
        UBOOL IsSemisolid;
        FExactBox Bounds;
        std::vector<INT> Planes; // facing outwards
    };

    void AddBrush(INT iBrush);
    void AddBodies(INT iBrush, size_t iFirstFace, UBOOL IsSemisolid);
    UBOOL IsBrushOpen(INT iBrush) const // INDEX_NONE: space before any brush
    {
        return iBrush == INDEX_NONE ? bRootOutside : Brushes(iBrush).Operation == BRUSH_Subtract;
    }

    const TArray<FBuildBrush>& Brushes;
    UBOOL bRootOutside;
    std::vector<FBody> Bodies;        // of the last brush first, once all are in,
    std::optional<FBoxTree> BodyTree; // and then found by their places
};
