#pragma once
// Updates a level's light maps after a change. Light that the change can't affect is copied, not computed.

#include <limits>
#include <map>
#include <set>
#include <vector>
#include "KvLevelBuilder.h"

// A copy of a level's light maps. It stays valid when the geometry is built again, which deletes the model's
// light maps.
class LEVELTOOLS_API FKeptLight
{
public:
    explicit FKeptLight(const ULevel* Level);

    struct FMap
    {
        UBOOL bSpecialLit;
        UBOOL bBright; // the surface should be lit, but had no light map and was drawn fully bright
        FLightMapIndex Index;
        // lights that reach the surface, each with its offset in Shares
        std::vector<std::pair<const AActor*, INT>> Lights;
    };
    // Returns the light map of a brush's polygon, or null if the polygon had no lit surface.
    const FMap* Find(const AActor* Brush, INT iPoly) const;
    // Returns how much of the light reaches each point of the light map (0 to 255), or null if none does.
    const BYTE* GetShares(const FMap& Map, const AActor* Light) const;

private:
    std::map<std::pair<const AActor*, INT>, FMap> Maps;
    TArray<BYTE> Shares;
};

struct FLightChange
{
    std::set<const AActor*> Actors; // lights and movers that were added or changed
    std::vector<FBox> Places; // boxes around objects that cast shadows and were added, removed or changed
    // Boxes around the same objects as in Places, but for the shadows that fall on movers. The light builder
    // places movers at one keyframe to light the level, and at another one to light the movers, so their
    // boxes can differ.
    std::vector<FBox> PlacesForMovers;
};

constexpr SQWORD UnlimitedRays = std::numeric_limits<SQWORD>::max();

// Updates a level's light maps, using all of its static lights. Light that the change can't affect is copied
// from Kept.
//
// MaxRays limits the time: a ray is one line check from a light to a point of a surface. Surfaces that get no
// light map because of this limit are drawn fully bright. The surfaces that had a light map before are lit if
// MaxRays is enough for all of them. The others are lit only if the rays that remain are enough for all of
// these. Movers are always lit.
//
// bNewSurfaces: the geometry was built in the same undo step, so all surfaces are already recorded for undo.
LEVELTOOLS_API void UpdateLights(ULevel* Level, const FKeptLight& Kept, const FLightChange& Change,
                                 SQWORD MaxRays, UBOOL bNewSurfaces);

// Returns whether any surface that should be lit has no light map.
LEVELTOOLS_API UBOOL HasBrightSurfaces(const ULevel* Level);
