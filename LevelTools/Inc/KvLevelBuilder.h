#pragma once
// Turns brushes into the geometry that a level runs on.

#include <functional>
#include "Engine.h"

#define LEVELTOOLS_API KV_EXPORT

// A brush as the builder takes it. Its polygons may enclose any shape; one that doesn't close, like a sheet, holds no
// space.
struct FBuildBrush
{
    TArray<FPoly> Polys; // in the model's space
    BYTE Operation = BRUSH_Add;
    DWORD PolyFlags = 0; // added to those of each polygon
    ABrush* Actor = nullptr;
};

struct FBuildOptions
{
    INT Balance = 15;       // 0 avoids cuts, 100 keeps the tree even
    INT PortalBias = 70;    // 100 lets portals divide space first
    UBOOL bZones = 1;       // portals part zones; else all open space is one
    UBOOL bVisibleOnly = 0; // of a level: brushes that the editor hides are left out

    bool operator==(const FBuildOptions&) const = default;
};

// Builds a model's tree anew. The last brush that holds a point decides whether it is solid; RootOutside tells what space
// is before. The model's editable polygons stay as they are.
LEVELTOOLS_API void BuildModel(UModel* Model, const TArray<FBuildBrush>& Brushes,
                               const FBuildOptions& Options = {});

// Builds a level from its static brush actors. A moving-brush tracker makes way, and is made anew.
LEVELTOOLS_API void BuildLevel(ULevel* Level, const FBuildOptions& Options = {});

// Builds the model of a moving brush from its own polygons.
LEVELTOOLS_API void BuildMover(ABrush* Mover);

// Lights all surfaces of a level, those of its movers included, with its static lights, or with some of them.
LEVELTOOLS_API void BuildLights(ULevel* Level,
                                const std::function<UBOOL(const AActor* Light)>& IsWanted = nullptr);
LEVELTOOLS_API void RemoveLight(ULevel* Level); // all surfaces are bright, as after a build
LEVELTOOLS_API UBOOL IsStaticLight(const AActor* Actor);

// ---- Shapes ------------------------------------------------------------------------------------------------

// What a convex outline sweeps over on its way along Depth. Without any depth: the outline alone, as a sheet.
LEVELTOOLS_API TArray<FPoly> MakePrism(const TArray<FVector>& Outline, const FVector& Depth);
LEVELTOOLS_API TArray<FPoly> MakeBox(const FVector& Min, const FVector& Max);

// Joins the level's navigation points by edges that pawns can walk, through doors, over lifts and teleporters, and gives
// each item a point of its own. Edges that were there before go.
LEVELTOOLS_API void LinkPoints(ULevel* Level);

// Lets a scout look for places that need a point, instead of those that it found the last time, and joins all.
LEVELTOOLS_API void PlacePoints(ULevel* Level);
