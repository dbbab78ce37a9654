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
    // Bounding boxes of a brush that casts shadows. The light builder first lights the level, and then the
    // movers. LevelShadowBox is the brush's box during the first step, and MoverShadowBox its box during the
    // second one. The boxes differ only for a mover, because it can be at another key position in each step.
    // A box is invalid if the actor casts no shadows in that step.
    FBox LevelShadowBox, MoverShadowBox;

    friend FArchive& operator<<(FArchive& Ar, FLightCause& Cause)
    {
        return Ar << Cause.Actor << Cause.Sum << Cause.LevelShadowBox << Cause.MoverShadowBox;
    }
};

class FLevelLight
{
public:
    // Remembers the lights and brushes of the edited level. Later changes are compared with them, to find the
    // light maps that must be updated. So the level's light maps must be up to date when this object is
    // created.
    explicit FLevelLight(const UEditorEngine& InEditor);

    // Stores a copy of the current light maps. The next call of Update computes only the light that has
    // changed, and takes the rest from the copy.
    // - Call KeepOldLight before you change the flags of surfaces or build the level's geometry,
    //   because the copy must contain the old state.
    // - Set BuildsGeometry if you build the geometry. Update then finds out which brushes it contains now.
    // - Call KeepOldLight and Update only within an undo step. Undo can then restore the old light maps.
    void KeepOldLight(UBOOL BuildsGeometry = 0);
    // Deletes the copy of the light maps that KeepOldLight has made. Called whenever the level has been
    // changed and its light updated, just before the undo step of this change ends.
    void DropOldLight();

    // The function Update computes the light maps again that a change can have affected. Call it after each
    // change. MaxRays limits the number of light rays, and so the time that the update takes. Surfaces for
    // which this isn't enough stay fully lit until an update with UnlimitedRays. If the level has neither
    // lights nor ambient light, Update removes its light maps, so that it is fully lit: otherwise the first
    // room of a new level would be black. The ambient light of single zones, such as the sky, doesn't count.
    //
    // The constant MaxQuickRays is the limit for updates during editing. Tracing 300000 rays takes about a
    // quarter of a second.
    static constexpr SQWORD MaxQuickRays = 300000;
    void Update(SQWORD MaxRays = MaxQuickRays);
    // Makes the next Update compute all light maps of the level, with those static lights for which IsWanted
    // returns true.
    void RequestBuild(const std::function<UBOOL(const AActor*)>& IsWanted) { WantedLights = IsWanted; }

    // Returns whether surfaces that should be lit have no light map yet. This happens when lighting them
    // after a change would have taken too long. Update(UnlimitedRays) lights them, however long it takes.
    UBOOL IsIncomplete() const { return HasBrightSurfaces(Level) && HasLight(); }

    // Returns whether lights or movers have other values now than when the light maps were computed. This can
    // happen after an undo. Example: the user changes the default radius of a class of lamps, and the level
    // is lit again. Undo then restores the old light maps, but not the old default radius. So the lamps keep
    // the new radius, and the old light maps are wrong.
    UBOOL IsOutdated() const;

private:
    UBOOL HasLight() const;
    TArray<FLightCause> FindCauses(const std::function<UBOOL(const AActor*)>& IsWanted) const;
    void SetCauses(const TArray<FLightCause>& New);

    const UEditorEngine& Editor;
    ULevel* const Level;
    TTransArray<FLightCause> Causes; // the actors from which the current light maps were computed
    std::unique_ptr<const FSavedLightMaps> OldLight;
    std::function<UBOOL(const AActor*)> WantedLights; // from RequestBuild; null if none was requested
    // whether the current undo step has built the level's geometry, which replaces all surfaces
    UBOOL HasNewSurfaces = 0;
};

// Updates the light after default values of lights or movers have changed. Undo doesn't restore default values, so this is
// no undo step, but an amendment. If RelightsAll is set, computes all light again.
void RelightForDefaults(UEditorEngine& Editor, UBOOL RelightsAll = 0);

// Relights the level if a change of default values has also changed lights of the level. A light has the
// default values of its class unless it was given values of its own. Create this object before changing
// default values, and call Finish afterwards, outside of undo steps.
class FDefaultsRelight
{
public:
    explicit FDefaultsRelight(UEditorEngine& InEditor);
    void Finish();

private:
    UEditorEngine& Editor;
    const DWORD Sum;
    // The number of the level's undo state when this object was created. Finish compares it with the current
    // number, to find out whether the level was reloaded in the meantime. Reloading the level changes the
    // number. Changing default values doesn't, and no other edits are made before Finish is called. If the
    // level was reloaded, all of its light must be computed again.
    const INT State;
};
