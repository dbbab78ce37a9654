#pragma once
// Lights a level again after a change, without computing what the change can't have reached.

#include <limits>
#include <map>
#include <set>
#include <vector>
#include "KvLevelBuilder.h"

// A copy of a level's light maps. It outlives a new build of the geometry, which drops those of the model.
class LEVELTOOLS_API FKeptLight
{
public:
    explicit FKeptLight(const ULevel* Level);

    struct FMap
    {
        UBOOL bSpecialLit;
        UBOOL bBright; // the surface took light, but had no light map
        FLightMapIndex Index;
        std::vector<std::pair<const AActor*, INT>> Lights; // with the place of their shares
    };
    // The light map of a brush's polygon; null if the polygon had no surface
    const FMap* Find(const AActor* Brush, INT iPoly) const;
    // The share of a light for each point of the map; null if none arrived
    const BYTE* GetShares(const FMap& Map, const AActor* Light) const;

private:
    std::map<std::pair<const AActor*, INT>, FMap> Maps;
    TArray<BYTE> Shares;
};

struct FLightChange
{
    std::set<const AActor*> Actors;    // lights and movers that came or changed
    std::vector<FBox> Places;          // where something that throws shadows came, went or changed
    std::vector<FBox> PlacesForMovers; // the same while movers are lit, which can stand elsewhere then
};

constexpr SQWORD UnlimitedRays = std::numeric_limits<SQWORD>::max();

// Lights a level with all of its static lights. Light that the change can't have reached is copied from Kept.
//
// A ray leads from a light to a point of a surface. If the change needs more than MaxRays, the surfaces that it reached stay bright
// instead, and so do surfaces that were bright before, if only they exceed the limit. Movers are always lit.
//
// bNewSurfaces: the geometry was built within the same undo step, which has recorded all surfaces already.
LEVELTOOLS_API void UpdateLights(ULevel* Level, const FKeptLight& Kept, const FLightChange& Change,
                                 SQWORD MaxRays, UBOOL bNewSurfaces);

// Whether a surface that takes light has no light map yet
LEVELTOOLS_API UBOOL HasBrightSurfaces(const ULevel* Level);
