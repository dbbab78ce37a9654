#pragma once
// Updates a level's light maps after a change. Light that the change can't affect is copied, not computed.

#include <limits>
#include <map>
#include <set>
#include <vector>
#include "KvLevelBuilder.h"

// A copy of a level's light maps. It stays valid when the geometry is built again, which deletes the model's
// light maps.
class LEVELTOOLS_API FSavedLightMaps
{
public:
    explicit FSavedLightMaps(const ULevel* Level);

    struct FMap
    {
        UBOOL bSpecialLit;
        UBOOL bBright; // the surface should be lit, but had no light map and was drawn fully bright
        FLightMapIndex Index;
        // The lights that reach the surface. The number beside each light is the index in Shares of its first
        // value for this surface. These values tell how much of the light reaches each point of the light
        // map.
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
    std::vector<FBox>
        ShadowBoxes; // boxes around objects that cast shadows and were added, removed or changed
    // Boxes around the same objects as in ShadowBoxes. ShadowBoxes is for shadows that fall on the level, and these
    // boxes are for shadows that fall on movers. Only a mover's own box can differ between the two lists: the
    // light builder moves each mover to one keyframe to light the level, and to another one to light the
    // movers.
    std::vector<FBox> ShadowBoxesForMovers;
};

constexpr SQWORD UnlimitedRays = std::numeric_limits<SQWORD>::max();

// Updates a level's light maps after a change, using all of its static lights. Saved contains the light maps
// from before the change. Light that the change can't affect is copied from there.
//
// MaxRays limits the time. A ray is one line check from a light to a point of a surface. The surfaces are lit
// in two groups. The first group consists of surfaces that had a light map before, and of new ones. It is lit
// if MaxRays is enough for all of its rays. The second group consists of surfaces that had no light map
// before. It is lit if MaxRays is enough for both groups. The surfaces of a group that isn't lit get no light
// map, and are drawn fully bright. Movers, and surfaces that need no rays, are always lit.
//
// Set bNewSurfaces if the geometry was built in the same undo step. All surfaces are already recorded for
// undo then.
LEVELTOOLS_API void UpdateLights(ULevel* Level, const FSavedLightMaps& Saved, const FLightChange& Change,
                                 SQWORD MaxRays, UBOOL bNewSurfaces);

// Returns whether any surface that should be lit has no light map.
LEVELTOOLS_API UBOOL HasBrightSurfaces(const ULevel* Level);
