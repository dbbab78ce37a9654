#pragma once
// The light of the edited level. After a change, only the light that the change can have reached is computed
// again.

#include <memory>
#include "KvEditorEngine.h"
#include "KvLightUpdate.h"

// An actor that affects the light, as it was when the level was lit
struct FLightCause
{
    DWORD Actor; // the actor's address, only for comparisons: the actor may have been deleted
    DWORD Sum;   // checksum of the actor's values and polygons that affect the light
    // Boxes around the actor's shape if it casts shadows on the level and on movers, else invalid. They
    // differ because a mover can be at another key while movers are lit.
    FBox Shadow, ShadowOnMovers;

    friend FArchive& operator<<(FArchive& Ar, FLightCause& Cause)
    {
        return Ar << Cause.Actor << Cause.Sum << Cause.Shadow << Cause.ShadowOnMovers;
    }
};

class FLevelLight
{
public:
    // The light of the edited level. Its light maps must be up to date: later changes are compared with this
    // state.
    explicit FLevelLight(const UEditorEngine& InEditor);

    // Call these functions within a change, so that undoing it also restores Causes. KeepOld keeps the old
    // light: call it before building geometry or changing surface flags.
    void KeepOld(UBOOL bBuilds = 0);
    void DropOld(); // deletes the kept light; call when the change ends

    // Call after a change. Surfaces that need too many rays stay fully lit until an update with
    // UnlimitedRays. A level without lights loses its light maps and so is fully lit: otherwise the first
    // room of a new level would be black.
    static constexpr SQWORD Unnoticed = 300000; // rays that take about a quarter of a second
    void Update(SQWORD MaxRays = Unnoticed);
    void Build(const std::function<UBOOL(const AActor*)>& IsWanted); // lights the whole level

    // Whether surfaces that should be lit have no light map yet. An update with UnlimitedRays lights them.
    UBOOL IsIncomplete() const { return HasBrightSurfaces(Level) && HasLights(); }

    // Whether lights or movers differ from what the light was computed from. Undo can lead to that, because
    // it doesn't restore default values of classes, which actors follow.
    UBOOL IsOutdated() const;

private:
    UBOOL HasLights() const;
    TArray<FLightCause> FindCauses(const std::function<UBOOL(const AActor*)>& IsWanted = nullptr) const;
    void SetCauses(const TArray<FLightCause>& New);

    const UEditorEngine& Editor;
    ULevel* const Level;
    TTransArray<FLightCause> Causes; // the actors that the present light was computed from
    std::unique_ptr<const FKeptLight> Old;
    UBOOL bNewSurfaces = 0; // the geometry was built during the open change
};

// Relights the level if its lights have followed a change of their class's default values. Create this object
// before the change, and call Finish afterwards.
class FDefaultsLight
{
public:
    explicit FDefaultsLight(UEditorEngine& InEditor);
    void Finish();

private:
    UEditorEngine& Editor;
    const DWORD Sum;
    const INT State; // undo state: a compile that reloads the level changes it
};
