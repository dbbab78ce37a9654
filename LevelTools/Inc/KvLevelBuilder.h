#pragma once
// Builds the BSP trees, light maps and navigation network of levels from their brushes and actors.

#include <functional>
#include "Engine.h"

#define LEVELTOOLS_API KV_EXPORT

// The builder's input for one brush. The polygons can enclose any shape, not only convex ones. A brush that
// isn't closed, such as a single polygon, encloses no space.
struct FBuildBrush
{
    TArray<FPoly> Polys; // the brush's polygons, in the coordinates of the model to build
    BYTE Operation = BRUSH_Add;
    DWORD PolyFlags = 0; // polygon flags that are added to those of each polygon
    ABrush* Actor = nullptr;
};

// A semisolid brush is transparent if each of its faces has one of these flags. Light passes through such a brush, and
// its inside belongs to the zone around it.
constexpr DWORD TransparentFlags = PF_Invisible | PF_Translucent | PF_Modulated | PF_Masked;

struct FBuildOptions
{
    INT Balance = 15;               // 0 to 100: preference for a balanced BSP tree over few polygon cuts
    INT PortalBias = 70;            // 0 to 100: preference for dividing space at portals first
    UBOOL SeparatesZones = 1;       // portals separate zones; otherwise all open space is one zone
    UBOOL IgnoresHiddenBrushes = 0; // for BuildLevel: ignores brushes that are hidden in the editor

    bool operator==(const FBuildOptions&) const = default;
};

// Builds a model's BSP tree. At each point, the last brush that contains it decides whether space is solid
// there. Outside of all brushes, the model's RootOutside decides. The model's editable polygons aren't
// changed.
LEVELTOOLS_API void BuildModel(UModel* Model, const TArray<FBuildBrush>& Brushes,
                               const FBuildOptions& Options = {});

// Builds a level from its static brush actors. Neither this function nor those for light maps can be called while the
// level has a moving-brush tracker, as in a running game: the tracker adds surfaces to the model, and removes them later.
LEVELTOOLS_API void BuildLevel(ULevel* Level, const FBuildOptions& Options = {});

// Builds the model of a moving brush from its own polygons.
LEVELTOOLS_API void BuildMover(ABrush* Mover);

// Computes the light maps of all surfaces, including those of movers. If IsWanted is given, uses only the
// static lights for which it returns true.
LEVELTOOLS_API void BuildLights(ULevel* Level,
                                const std::function<UBOOL(const AActor* Light)>& IsWanted = nullptr);
LEVELTOOLS_API void RemoveLight(ULevel* Level); // deletes the light maps, so that all surfaces are fully lit
LEVELTOOLS_API UBOOL IsStaticLight(const AActor* Actor);

// ---- Shapes and navigation network -------------------------------------------------------------------------

// Returns the prism that a convex outline forms when moved along Depth. If Depth is zero, returns a sheet:
// the outline alone.
LEVELTOOLS_API TArray<FPoly> MakePrism(const TArray<FVector>& Outline, const FVector& Depth);
LEVELTOOLS_API TArray<FPoly> MakeBox(const FVector& Min, const FVector& Max);

// Builds the navigation network: deletes all edges between navigation points, and adds an edge for each way
// that pawns can take, including doors, lifts and teleporters. Gives each item its own navigation point.
LEVELTOOLS_API void LinkPoints(ULevel* Level);

// Places automatic navigation points where a scout pawn finds that one is needed. Replaces those placed
// before, then calls LinkPoints.
LEVELTOOLS_API void PlacePoints(ULevel* Level);
