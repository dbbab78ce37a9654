#pragma once
// Computes the light map of one surface: how much of each light reaches its points.

#include "KvLightUpdate.h"
#include "KvShadowChanges.h"
#include "KvSurfaceGrid.h"

// Finds the lights that reach a given box, such as the bounding box of a surface.
class FLightTree
{
public:
    explicit FLightTree(const TArray<AActor*>& InLights);
    std::vector<AActor*> FindReaching(const FBox& Box) const;

private:
    const TArray<AActor*>& Lights;
    FBoxTree Tree;
};

// The level's light maps from before a change, and the lights and objects that have changed since. Light that
// the change can't affect is copied from these light maps.
struct FOldLight
{
    const FSavedLightMaps& Saved;
    const FShadowChanges Changed;
};

class FSurfaceLighter
{
public:
    FSurfaceLighter(const ULevel& InLevel, FSurfaceGrid InGrid) : Level(InLevel), Grid(std::move(InGrid)) {}

    // Sets the light map that the surface had before the change. It is reused only if its grid of points is
    // the same as that of the new light map.
    void SetOldLight(const FOldLight& InOld, const FSavedLightMaps::FMap& Map);
    // Returns how many rays Light will trace between lights and the surface.
    SQWORD CountRays(const FLightTree& Lights);
    // Returns whether Light will trace any rays. Takes less time than CountRays, but also returns 1 for a new light
    // map whose points are all slightly beyond the reach of a light.
    UBOOL NeedsRays(const FLightTree& Lights);
    // Computes the light map, and adds its data to the level's model.
    FLightMapIndex Light(const FLightTree& Lights);

private:
    struct FOldShares;
    const std::vector<FSurfaceGrid::FPoint>& GetPoints();
    const BYTE* Trace(AActor* Light, const FOldShares& OldShares);

    const ULevel& Level;
    FSurfaceGrid Grid;
    std::vector<FSurfaceGrid::FPoint> Points; // empty until GetPoints is called
    std::vector<BYTE> Shares; // how much of a light reaches each point: the result of the last Trace

    // Parts of the surface's old light map may still be valid after a change of the level. Old contains all
    // light maps from before the change, and OldMap is the one of this surface. Both are null if nothing can
    // be reused.
    const FOldLight* Old = nullptr;
    const FSavedLightMaps::FMap* OldMap = nullptr;
};
