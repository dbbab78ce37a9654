#pragma once
// The light of the edited level: after each change it is computed again only where the change can have reached it.

#include <memory>
#include "KvEditorEngine.h"
#include "KvLightUpdate.h"

// An actor that light follows from, as it was when the level was lit
struct FLightCause
{
    DWORD Actor; // its address, only to be compared: the actor may be gone
    DWORD Sum;   // of the values and polygons that count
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
    // The light that the level comes with counts as right.
    explicit FLevelLight(ULevel* InLevel);

    // All within a change: undoing it also brings back what this class knows.
    void KeepOld(UBOOL bBuilds = 0); // before the geometry is built anew, or flags of surfaces change
    void DropOld();                  // when the change ends
    void
    Update(const FBuildOptions& Options); // after a change; leaves surfaces bright if that would take long
    void AddMissing(const FBuildOptions& Options); // the same without a limit
    void Build(const FBuildOptions& Options,
               const std::function<UBOOL(const AActor*)>& IsWanted); // all of it
    void Remove(const FBuildOptions& Options);

private:
    void Update(const FBuildOptions& Options, SQWORD MaxRays);
    TArray<FLightCause> FindCauses(const FBuildOptions& Options,
                                   const std::function<UBOOL(const AActor*)>& IsWanted = nullptr) const;
    void SetCauses(const TArray<FLightCause>& New);

    ULevel* Level;
    TTransArray<FLightCause> Causes; // of the light that is there
    std::unique_ptr<const FKeptLight> Old;
    UBOOL bNewSurfaces = 0; // built within the open change
};

extern FLevelLight* GLevelLight; // of GEditor's level; null without one
