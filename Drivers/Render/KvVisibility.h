#pragma once
// The part of a level that can be seen from a point.

#include "Game/KvRender.h"
#include "World/KvModel.h"

// A rectangle of a frame
struct FViewRect
{
    FLOAT Left = 0.f, Top = 0.f, Right = 0.f, Bottom = 0.f;

    UBOOL IsEmpty() const { return Left >= Right || Top >= Bottom; }
    FViewRect operator&(const FViewRect& Other) const // what both hold
    {
        return {Max(Left, Other.Left), Max(Top, Other.Top), Min(Right, Other.Right),
                Min(Bottom, Other.Bottom)};
    }
    FViewRect operator|(const FViewRect& Other) const // around both
    {
        if (IsEmpty())
            return Other;
        return {Min(Left, Other.Left), Min(Top, Other.Top), Max(Right, Other.Right),
                Max(Bottom, Other.Bottom)};
    }
};

// The polygon of a node in view, as points in view space
struct FSeenPolygon
{
    static constexpr INT MaxPoints = FPoly::MAX_VERTICES;

    INT iNode;
    INT Side;            // of its plane on which the eye is: 1 is the front
    AWarpZoneInfo* Warp; // the zone elsewhere that this portal leads to; it isn't drawn itself
    INT NumPoints;
    FVector Points[MaxPoints];
};

// Walks a level's tree once, nearest first. The eye's zone is lit with the whole frame as its rectangle; each portal that is
// seen in a lit zone lights the zone behind it, with what both rectangles share. So what lies behind walls is never
// reached, however large the level.
class KV_EXPORT FVisibility
{
public:
    static constexpr INT MaxOuter = 2; // views through others

    FVisibility(const FSceneNode& InFrame, ULevel& InLevel);

    // For views through mirrors and the like: only a part of the frame is seen, and it begins in another zone.
    void Enter(INT iZone, const FViewRect& Rect);
    void SeeAll(); // whatever stands between

    // Calls Draw(const FSeenPolygon&) for each polygon in view that faces the eye or is two-sided, and for portals into warp
    // zones, unless views are nested too deeply already.
    template<class T>
    void Walk(const T& Draw)
    {
        if (Model.Nodes.Num())
            WalkNode(
                0,
                [](const void* Context, const FSeenPolygon& Seen)
                { (*static_cast<const T*>(Context))(Seen); },
                &Draw);
    }

    // After the walk
    UBOOL IsZoneSeen(INT iZone) const { return SeenZones >> iZone & 1; }
    QWORD GetSeenZones() const { return SeenZones; }
    UBOOL IsInView(const FBox& Box) const;
    FViewRect GetRect(const FSeenPolygon& Seen) const;

private:
    using FDraw = void (*)(const void* Context, const FSeenPolygon& Seen);
    void WalkNode(INT iNode, FDraw Draw, const void* Context);
    void VisitPolygon(INT iNode, FDraw Draw, const void* Context);

    const FSceneNode& Frame;
    UModel& Model;
    FMovingBrushTrackerBase* Tracker;
    FPlane Sides[5]; // of what is in view, facing inwards
    QWORD SeenZones;
    FViewRect ZoneRects[MAX_ZONES];
};
