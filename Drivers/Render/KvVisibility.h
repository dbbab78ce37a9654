#pragma once
// Determines which part of a level is visible from a point.

#include "View/KvRender.h"
#include "World/KvModel.h"
#include <functional>
#include <vector>

// A rectangle of the picture, such as the part in which a zone is visible
struct FViewRect
{
    FLOAT Left = 0.f, Top = 0.f, Right = 0.f, Bottom = 0.f;

    UBOOL IsEmpty() const { return Left >= Right || Top >= Bottom; }
    FViewRect operator&(const FViewRect& Other) const // returns the intersection of both rectangles
    {
        return {Max(Left, Other.Left), Max(Top, Other.Top), Min(Right, Other.Right),
                Min(Bottom, Other.Bottom)};
    }
    FViewRect operator|(const FViewRect& Other) const // returns the smallest rectangle that contains both
    {
        if (IsEmpty())
            return Other;
        return {Min(Left, Other.Left), Min(Top, Other.Top), Max(Right, Other.Right),
                Max(Bottom, Other.Bottom)};
    }
};

// The polygon of a visible BSP node, in view space
struct FSeenPolygon
{
    static constexpr INT MaxPoints = FPoly::MAX_VERTICES;

    INT iNode;
    INT Side;            // the side of the polygon's plane where the viewer is; 1 is the front
    AWarpZoneInfo* Warp; // the warp zone behind a portal; null for other polygons
    // Polygons in the same plane can hide each other: a picture hides its wall, and a sign hides the picture. A
    // higher layer is drawn slightly nearer to the viewer, at the same place on the screen. Walls have layer 0.
    // Odd layers are for the decals on the layer below.
    INT Layer;
    INT NumPoints;
    FVector Points[MaxPoints];

    // Returns the factor by which the points of a layer are moved towards the viewer
    static FLOAT GetNearness(INT Layer) { return 1.f / (1.f + FLOAT(Layer) / 4096); }
};

// Traverses a level's BSP tree once, from near to far. Each visible zone has a rectangle of the frame. The
// viewer's zone starts with the whole frame. The zone behind a visible portal gets the part of the current
// zone's rectangle that the portal covers. Areas behind walls are never visited, so the cost doesn't depend
// on the level's size.
class KV_EXPORT FVisibility
{
public:
    static constexpr INT MaxOuter = 2; // maximum nesting of views through mirrors and warp zones

    FVisibility(const FSceneNode& InFrame, ULevel& InLevel);

    // For views through mirrors and warp zones: starts the traversal in iZone, which is visible only within
    // Rect.
    void StartInZone(INT iZone, const FViewRect& Rect);
    void ShowAllZones(); // marks all zones of the level as visible, including those behind walls

    // Calls Draw for each visible polygon that faces the viewer or is two-sided. Also calls it for portals to warp
    // zones, unless the maximum nesting of views is reached.
    using FDraw = std::function<void(const FSeenPolygon&)>;
    void Walk(const FDraw& Draw) { WalkNode(Model.Nodes.Num() ? 0 : INDEX_NONE, Draw); }

    // Functions that tell what is visible. Call them only after the BSP tree was traversed. iZone can be too high,
    // because damaged maps have actors in zones that don't exist.
    UBOOL IsZoneSeen(INT iZone) const { return SeenZones >> (iZone % MAX_ZONES) & 1; }
    UBOOL IsInView(const FBox& Box) const;
    UBOOL TouchesSeenZone(const FBox& Box, INT iNode = 0) const; // tests the part of the BSP tree at iNode
    FViewRect GetRect(const FSeenPolygon& Seen) const;

private:
    INT GetSide(const FBspNode& Node) const;
    void WalkNode(INT iNode, const FDraw& Draw);
    void VisitPolygon(INT iNode, UBOOL IsFirst, const FDraw& Draw);
    UBOOL DoOverlap(const FBspNode& A, const FBspNode& B) const;
    INT GetLayerOnWall(INT iNode, const FViewRect& Rect);

    const FSceneNode& Frame;
    UModel& Model;
    FMovingBrushTrackerBase* Tracker;
    FPlane Sides[5]; // planes of the view frustum, facing inwards
    QWORD SeenZones;
    FViewRect ZoneRects[MAX_ZONES];

    // The polygons on the wall whose plane is being visited
    struct FOnWall
    {
        FViewRect Rect;
        INT iNode, Layer;
    };
    std::vector<FOnWall> OnWall;
};
