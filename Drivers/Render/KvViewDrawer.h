#pragma once
// Draws one view of a level: the world, its actors, and other views through mirrors, warp zones and the sky.

#include "KvWorldRenderer.h"

class FViewDrawer
{
public:
    FViewDrawer(UWorldRenderer& InRenderer, FSceneNode& InFrame, ULevel& InLevel);
    void Draw();

private:
    // Surfaces (KvSurfaces.cpp)
    void SeePolygon(const FSeenPolygon& Seen);
    void DrawSurface(const FSeenPolygon& Seen, DWORD MoreFlags = 0);
    void DrawDecals(const FSeenPolygon& Seen);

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
    std::vector<FLate> Late;
};
