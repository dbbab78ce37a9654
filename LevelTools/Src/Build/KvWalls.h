#pragma once
// Computes which space is solid, and the walls between solid and open space.

#include <optional>
#include "../../Inc/KvLevelBuilder.h"
#include "KvSpace.h"

enum EWallKind
{
    WALL_Solid,
    WALL_Semisolid, // blocks like a solid wall, but doesn't cut other walls
    WALL_NotSolid,  // separates nothing, such as the surface of water, or a picture on a solid wall
};

// A complete polygon of a brush. Those parts of it that separate solid from open space become walls (FWall).
struct FBrushFace
{
    INT iBrush;
    INT iPoly;
    INT Plane; // number of the polygon's plane in FBrushSpace::Planes; its normal points out of the brush
    EWallKind Kind;
    DWORD PolyFlags;
    FFace Shape;
};

struct FWall
{
    FFace Shape;
    INT Plane; // index in FBrushSpace::Planes; the plane's normal points into the open space
    INT iFace;
    EWallKind Kind;
    UBOOL IsPortal;
    BYTE Zone[2] = {0, 0}; // the zones [0] behind the wall, [1] in front of it
};

class FBrushSpace
{
public:
    FBrushSpace(const TArray<FBuildBrush>& InBrushes, UBOOL bInRootOutside);

    UBOOL IsOpen(const FExactVector& Point) const;
    // Returns whether a point is visible from the open space around it: it is in open space itself, or inside
    // a semisolid brush with transparent faces, such as an invisible collision hull.
    UBOOL IsVisible(const FExactVector& Point) const;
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
        UBOOL IsSemisolid, IsTransparent = 0;
        FExactBox Bounds;
        // The planes that bound this convex part, as indexes in the plane table. Their normals point out of
        // the part.
        std::vector<INT> Planes;
    };

    void AddPlanes();
    void AddBrush(INT iBrush);
    void MovePortalsToWalls();
    void MoveToWall(const std::vector<FBrushFace*>& Portals);
    void AddBodies(INT iBrush, size_t iFirstFace, UBOOL IsSemisolid);
    void FindTransparentBodies();
    const FBody* FindBody(const FExactVector& Point, UBOOL bIgnoreTransparent) const;
    UBOOL IsBrushOpen(INT iBrush) const // iBrush is INDEX_NONE for space outside of all brushes
    {
        return iBrush == INDEX_NONE ? bRootOutside : Brushes(iBrush).Operation == BRUSH_Subtract;
    }

    const TArray<FBuildBrush>& Brushes;
    UBOOL bRootOutside;
    std::vector<FBody> Bodies;        // convex parts of all brushes, those of the last brush first
    std::optional<FBoxTree> BodyTree; // finds convex parts of brushes (Bodies) by position
};
