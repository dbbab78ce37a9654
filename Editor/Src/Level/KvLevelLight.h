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
    // movers. LevelShadowBox is the brush's box during the first step, and MoverShadowBox its box during the second
    // one. The boxes differ only for a mover, because it can be at another key position in each step. A box
    // is invalid if the actor casts no shadows in that step.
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

    // Call KeepOldLight, Update and Build within an undo step. Undo then also restores Causes, the list of the
    // actors from which the light maps were computed. KeepOldLight stores a copy of the current light maps, from
    // which Update takes the light that hasn't changed. Call it before you change the flags of surfaces or
    // build geometry. Set bBuilds if you build geometry.
    void KeepOldLight(UBOOL bBuilds = 0);
    void DropOldLight(); // deletes the light maps that KeepOldLight has stored; call when the change ends

    // Updates the light maps that a change can have affected; call it after each change. Surfaces that need
    // too many rays stay fully lit until an update with UnlimitedRays. A level without lights loses its light
    // maps and so is fully lit: otherwise the first room of a new level would be black.
    static constexpr SQWORD MaxQuickRays =
        300000; // number of light rays traced in about a quarter of a second
    void Update(SQWORD MaxRays = MaxQuickRays);
    void Build(const std::function<UBOOL(const AActor*)>& IsWanted); // computes all light maps of the level

    // Returns whether surfaces that should be lit have no light map yet. This happens when lighting them
    // after a change would have taken too long. Update(UnlimitedRays) lights them, however long it takes.
    UBOOL IsIncomplete() const { return HasBrightSurfaces(Level) && HasLights(); }

    // Whether the values of lights or movers differ from those with which the light was computed. Undo can
    // cause this: it doesn't restore default values of classes, and a change of these also changes the actors
    // that use them.
    UBOOL IsOutdated() const;

private:
    UBOOL HasLights() const;
    TArray<FLightCause> FindCauses(const std::function<UBOOL(const AActor*)>& IsWanted = nullptr) const;
    void SetCauses(const TArray<FLightCause>& New);

    const UEditorEngine& Editor;
    ULevel* const Level;
    TTransArray<FLightCause> Causes; // the actors from which the current light maps were computed
    std::unique_ptr<const FSavedLightMaps> OldLight;
    UBOOL bNewSurfaces = 0; // the level's geometry was rebuilt during the open undo step
};

// Relights the level if a change of default values has also changed lights of the level. A light has the
// default values of its class unless it was given values of its own. Create this object before changing
// default values, and call Finish afterwards.
class FDefaultsRelight
{
public:
    explicit FDefaultsRelight(UEditorEngine& InEditor);
    void Finish();

private:
    UEditorEngine& Editor;
    const DWORD Sum;
    // Number of the level's undo state before the default values change. This change itself adds no undo
    // step. So if the number is different afterwards, the level was reloaded, which clears the undo history.
    const INT State;
};
