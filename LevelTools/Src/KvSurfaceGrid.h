#pragma once
// Finds the places at which the light on a surface is measured.

#include <cfloat>
#include <vector>
#include "Engine.h"
#include "World/KvLightPath.h"

// The points of a surface's light map. They form a grid on the surface's plane, which covers the whole rectangle around the
// surface.
class FSurfaceGrid
{
public:
    // World transforms the coordinates of the surface's normal and polygons to the world's.
    FSurfaceGrid(const FCoords& InWorld, const FVector& InNormal, DWORD InPolyFlags,
                 std::vector<std::vector<FVector>> InPolygons);

    struct FPoint
    {
        // The place where the light is measured, in world coordinates. It is one unit in front of the surface, so that the
        // surface doesn't shadow it.
        FVector Location;
        // The square of the distance by which the point was moved from its regular grid position, so that it lies inside
        // the surface. FLT_MAX means that the point has no place, and no light is measured.
        FLOAT Distance = FLT_MAX;
        // The surroundings of a point that would be in solid space. They decide where it is now.
        FBox Surroundings{0};
    };
    std::vector<FPoint> FindPoints(const ULevel& Level) const;

    FLitSurface Surface; // in world coordinates
    FVector Origin;
    FLOAT StepU = 0, StepV = 0; // distances between neighbouring points
    INT NumU = 0, NumV = 0;
    FBox Bounds{0}; // the surface's bounding box in world coordinates

private:
    void AddPoints(std::vector<FPoint>& Points, const std::vector<FVector>& Corners) const;
    void MoveToOpenSpace(const ULevel& Level, FPoint& Point) const;
    UBOOL IsOpen(const ULevel& Level, const FVector& Point) const;
    UBOOL IsInside(const FVector& Point) const;
    FLOAT GetMargin(const std::vector<FVector>& Corners) const;
    FVector MoveInside(FVector Point, const std::vector<FVector>& Corners, FLOAT Margin) const;

    FCoords World;
    FVector Normal, U, V;
    std::vector<std::vector<FVector>> Polygons;
};
