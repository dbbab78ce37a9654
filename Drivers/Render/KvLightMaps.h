#pragma once
// Computes the current light of a level.

#include "View/KvRender.h"
#include "World/KvLightPath.h"
#include "World/KvModel.h"
#include <unordered_map>
#include <vector>

// The cache ids of plain colours and of light maps start at these values. Ids of textures are much smaller.
constexpr QWORD CACHE_Plain = QWORD(1) << 60;
constexpr QWORD CACHE_LightMaps = QWORD(2) << 60;

// A light with its current colour. A component of 1 leaves a texture unchanged.
struct FLightSource
{
    AActor* Actor;
    FVector Color;
    FLOAT Radius;
    FVector Start; // the point from which its rays start
};

// The points on a surface, in world space, at which the texels of its light map are computed. They form a
// grid with one point for each texel.
struct FLightGrid : FLitSurface
{
    FLightGrid(const FCoords& ToGrid, DWORD InPolyFlags);
    // Returns the point one unit in front of the surface
    FVector GetPoint(FLOAT U, FLOAT V) const { return Origin + UAxis * U + VAxis * V + Normal; }

    FVector Origin, UAxis, VAxis;
};

// Computes the light on surfaces and actors. A surface's light map is cached until one of its lights changes.
class FLightMaps
{
public:
    // Finds the lights of the level. Call this for each view.
    void BeginView(ULevel& InLevel);
    void EndFrame();

    // Returns the light map of a surface, including the zone's ambient light; null for an unlit surface.
    FTextureInfo* GetLightMap(INT iSurf, const FBspNode& Node, INT Side);

    // Finds the lights that reach an actor, whose middle is given. A light that reaches only a part of the actor is
    // weaker.
    void FindLights(const FVector& Middle, std::vector<FLightSource>& Lights);
    FVector GetAmbient(INT iZone) const;

private:
    struct FLightMap
    {
        std::vector<DWORD> Texels;
        FMipmapBase Mip;
        FTextureInfo Info;
        // The value of FLightMapIndex::Version when this light map was computed. A different value there
        // means that the light stored in the level has changed since.
        INT Version = 0;
        std::vector<FLOAT> Inputs; // light colours and positions from which the light map was computed
        DWORD LastFrame = 0;
    };
    FVector GetColor(AActor* Light);
    FLOAT GetSeenPart(const FLightSource& Light, const FLightMapIndex& Index, const FLightGrid& Grid, FLOAT U,
                      FLOAT V) const;
    void FindDynamicLights(INT iSurf, const FLightMapIndex& Index, const FCoords& ToGrid,
                           const FLightGrid& Grid);
    void Fill(FLightMap& Map, const FLightMapIndex& Index, const FLightGrid& Grid);

    ULevel* Level = nullptr;
    UModel* Model = nullptr;
    FLOAT Seconds = 0.f;
    std::vector<FLightSource> StaticLights, DynamicLights; // DynamicLights can move
    std::unordered_map<AActor*, FVector> Colors;           // current colour of each light in this frame

    // Working memory for the surface that is being lit
    std::vector<FLightSource> ReachingLights; // moving lights that reach the surface
    std::vector<FLOAT> Inputs;
    std::vector<FVector> Sums;

    std::unordered_map<QWORD, FLightMap> Maps;
    QWORD NextCacheID = CACHE_LightMaps;
    DWORD Frame = 1;
};
