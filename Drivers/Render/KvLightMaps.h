#pragma once
// The light of a level, as it is at the moment.

#include "Game/KvRender.h"
#include "World/KvModel.h"
#include <unordered_map>
#include <vector>

// Numbers under which devices keep what isn't a texture: those of textures are far smaller.
constexpr QWORD CACHE_Plain = QWORD(1) << 60;
constexpr QWORD CACHE_LightMaps = QWORD(2) << 60;

// A light with the colour that it has now. Light of 1 leaves a texture as it is.
struct FLitBy
{
    AActor* Actor;
    FVector Color;
    FLOAT Radius;
};

// A surface's grid of lit points in the world
struct FLightGrid
{
    explicit FLightGrid(const FCoords& ToGrid);
    // A little before the surface, which would be in the way
    FVector GetPlace(FLOAT U, FLOAT V) const { return Origin + UAxis * U + VAxis * V + Normal; }

    FVector Origin, UAxis, VAxis, Normal;
};

// Adds up what reaches surfaces and actors. A surface's light map is kept until one of its lights changes.
class FLightMaps
{
public:
    // For each view. Lights that don't stand still are found here.
    void SeeLevel(ULevel& InLevel);
    void EndFrame();

    // Null: full bright. The zone's ambient light comes on top.
    FTextureInfo* GetLightMap(INT iSurf, const FBspNode& Node, INT Side);

    // The lights that reach an actor's middle, and what they make of a point of it
    void FindLights(const FVector& Place, std::vector<FLitBy>& Lights);
    FVector GetAmbient(INT iZone) const;

private:
    struct FLightMap
    {
        std::vector<DWORD> Texels;
        FMipmapBase Mip;
        FTextureInfo Info;
        INT Version = 0;           // of the shares of light (KvLightVersion.h),
        std::vector<FLOAT> Inputs; // and the rest that the texels follow from
        DWORD LastFrame = 0;
    };
    FVector GetColor(AActor* Light);
    void FindDynamicLights(INT iSurf, const FLightMapIndex& Index, const FCoords& ToGrid,
                           const FLightGrid& Grid);
    void Fill(FLightMap& Map, const FLightMapIndex& Index, const FLightGrid& Grid);

    ULevel* Level = nullptr;
    UModel* Model = nullptr;
    FLOAT Seconds = 0.f;
    std::vector<FLitBy> DynamicLights;
    std::unordered_map<AActor*, FVector> Colors; // of this frame

    // The surface that is being lit
    std::vector<FLitBy> Reaching; // dynamic lights
    std::vector<FLOAT> Inputs;
    std::vector<FVector> Sums;

    std::unordered_map<QWORD, FLightMap> Maps;
    QWORD NextCacheID = CACHE_LightMaps;
    DWORD Frame = 1;
};
