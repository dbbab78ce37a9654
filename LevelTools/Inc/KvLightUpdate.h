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
        DWORD LightFlags; // the surface's flags that decide which light it gets, such as PF_TwoSided
        UBOOL WasBright;  // the surface should be lit, but had no light map and was drawn fully bright
        FLightMapIndex Index;
        // The lights that reach the surface. The number beside each light is an index in the array Shares.
        // From this index on, Shares contains how much of this light reaches each point of the surface's
        // light map.
        std::vector<std::pair<const AActor*, INT>> Lights;
    };
    // Returns the saved light map of a brush's polygon. Returns null if the level had no surface to be lit on
    // this polygon when the copy was made.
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
    std::vector<FBox> ShadowBoxes;  // boxes around added, removed or changed objects that cast shadows
    // Boxes around changed objects that can cast a shadow on a mover. ShadowBoxes contains the same for
    // shadows that fall on the level. The two lists differ only in the boxes of movers, because movers cast
    // shadows, too. The light builder places each mover at one keyframe to light the level, and at another
    // keyframe to light the movers. So the same mover casts its shadow from two different places.
    std::vector<FBox> ShadowBoxesForMovers;
};

constexpr SQWORD UnlimitedRays = std::numeric_limits<SQWORD>::max();

// Updates a level's light maps after a change, using the static lights for which IsWanted returns true. Saved
// contains the light maps from before the change. Light that the change can't affect is copied from there.
//
// MaxRays limits the time that this takes. A ray is one line check from a light to a point of a surface. If
// MaxRays isn't enough for all surfaces, old surfaces that had no light map are left out. If it still isn't
// enough, the other surfaces are left out, too. A surface that is left out gets no light map and is drawn
// fully bright. Movers, and surfaces that need no rays, are always lit.
//
// Set HasNewSurfaces if the geometry was built in the same undo step. The surfaces are then not recorded for
// undo again.
LEVELTOOLS_API void UpdateLights(ULevel* Level, const std::function<UBOOL(const AActor* Light)>& IsWanted,
                                 const FSavedLightMaps& Saved, const FLightChange& Change, SQWORD MaxRays,
                                 UBOOL HasNewSurfaces);

// Returns whether any surface that should be lit has no light map.
LEVELTOOLS_API UBOOL HasBrightSurfaces(const ULevel* Level);
