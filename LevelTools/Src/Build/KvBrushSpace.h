#pragma once
// Knows which space is solid, and which is open.

#include <optional>
#include "../../Inc/KvLevelBuilder.h"
#include "KvConvexParts.h"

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
    UBOOL IsOnSheet; // whether the brush is flat, such as a picture
};

// A convex part of a brush
struct FBody : FConvexPart
{
    INT iBrush;
    UBOOL IsSemisolid, IsTransparent = 0;
};

class FBrushSpace
{
public:
    FBrushSpace(const TArray<FBuildBrush>& InBrushes, UBOOL InIsOutsideOpen);

    UBOOL IsOpen(const FExactVector& Point) const;
    // Returns whether a point is visible from the open space around it: it is in open space itself, or inside
    // a semisolid brush with transparent faces, such as an invisible collision hull.
    UBOOL IsVisible(const FExactVector& Point) const;
    UBOOL IsRootOpen() const { return IsOutsideOpen; }
    UBOOL IsBrushOpen(INT iBrush) const // iBrush is INDEX_NONE for space outside of all brushes
    {
        return iBrush == INDEX_NONE ? IsOutsideOpen : Brushes(iBrush).Operation == BRUSH_Subtract;
    }
    // Returns the last brush that contains the point, or INDEX_NONE. Ignored can be a member of FBody, such as IsSemisolid:
    // bodies for which it is true don't count.
    INT FindBrush(const FExactVector& Point, UBOOL FBody::*Ignored = nullptr) const;
    // Returns the bodies that touch a box. Those of the last brush come first.
    std::vector<const FBody*> FindBodies(const FExactBox& Box) const;

    FPlaneTable Planes;
    std::vector<FBrushFace> Faces;

private:
    void AddPlanes();
    void AddBrush(INT iBrush);
    void FindTransparentBodies();

    const TArray<FBuildBrush>& Brushes;
    UBOOL IsOutsideOpen;
    std::vector<FBody> Bodies;        // those of the last brush first
    std::optional<FBoxTree> BodyTree; // finds bodies by position
};

// Moves portals that lie slightly in front of a wall onto the plane of this wall. Otherwise, space could pass through
// the slit between a portal and its doorway, and the portal would separate nothing. This concerns only sheets:
// if one side of a closed brush moved, such as of the water in a pool, there would be a slit beside it.
void MovePortalsToWalls(std::vector<FBrushFace>& Faces, const FPlaneTable& Planes);
