#pragma once
// Draws one view of a level: the world, its actors, and other views through mirrors, warp zones and the sky.

#include "KvWorldRenderer.h"

class FViewDrawer
{
public:
    FViewDrawer(UWorldRenderer& InRenderer, FSceneNode& InFrame, ULevel& InLevel);
    void Enter(INT iZone, const FViewRect& Rect) { Visibility.Enter(iZone, Rect); }
    void Draw();

private:
    // Surfaces (KvSurfaces.cpp)
    void SeePolygon(const FSeenPolygon& Seen);
    void DrawSurface(const FSeenPolygon& Seen, DWORD MoreFlags = 0);
    void DrawDecals(const FSeenPolygon& Seen);

    // Views through holes (KvOtherViews.cpp): all polygons that show the same one
    struct FHole
    {
        enum EKind
        {
            HOLE_Sky,
            HOLE_Mirror,
            HOLE_WarpZone
        } Kind;
        FPlane Plane; // of a mirror, facing the eye
        AWarpZoneInfo* Warp;
        INT iZone; // before a mirror
        FViewRect Rect;
        std::vector<FSeenPolygon> Polygons;
    };
    UBOOL AddToHole(const FSeenPolygon& Seen);
    void DrawHole(const FHole& Hole);
    void PlaceView(const FHole& Hole, FSceneNode& Inner, INT& iZone) const;

    // What is drawn last, as it lets through what is behind
    struct FLate
    {
        FLOAT Distance;
        FSeenPolygon Polygon;
    };
    void DrawLate();

    UWorldRenderer& Renderer;
    FSceneNode& Frame;
    ULevel& Level;
    UModel& Model;
    URenderDevice& Device;
    FVisibility Visibility;
    std::vector<FHole> Holes;
    std::vector<FLate> Late;
};
