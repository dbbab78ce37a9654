#pragma once
// The light of the edited level. After a change, only the light that the change can have reached is computed
// again.

#include <memory>
#include "KvEditorEngine.h"
#include "KvLightUpdate.h"

// An actor that affects the light, as it was when the level was lit
struct FLightCause
{
    DWORD Actor; // its address, only for comparisons: the actor may have been deleted
    DWORD Sum;   // checksum of the values and polygons that affect the light
    // What lies around its shape, if that throws shadows; else invalid. Movers can stand elsewhere while movers are lit.
    FBox Shadow, ShadowOnMovers;

    friend FArchive& operator<<(FArchive& Ar, FLightCause& Cause)
    {
        return Ar << Cause.Actor << Cause.Sum << Cause.Shadow << Cause.ShadowOnMovers;
    }
};

class FLevelLight
{
public:
    // Assumes that the level's light is up to date.
    explicit FLevelLight(ULevel* InLevel);

    // Call these functions within a change, so that undoing it also restores Causes.
    void KeepOld(UBOOL bBuilds = 0); // call before building geometry or changing flags of surfaces
    void DropOld();                  // call when the change ends
    void
    Update(const FBuildOptions& Options); // call after a change; surfaces that take too long stay fully lit
    void AddMissing(const FBuildOptions& Options); // like Update, but without a time limit
    void Build(const FBuildOptions& Options,
               const std::function<UBOOL(const AActor*)>& IsWanted); // lights the whole level
    void Remove(const FBuildOptions& Options);

private:
    void Update(const FBuildOptions& Options, SQWORD MaxRays);
    TArray<FLightCause> FindCauses(const FBuildOptions& Options,
                                   const std::function<UBOOL(const AActor*)>& IsWanted = nullptr) const;
    void SetCauses(const TArray<FLightCause>& New);

    ULevel* Level;
    TTransArray<FLightCause> Causes; // the actors that the present light was computed from
    std::unique_ptr<const FKeptLight> Old;
    UBOOL bNewSurfaces = 0; // the open change has built the geometry
};

extern FLevelLight* GLevelLight; // of GEditor's level; null without a level
