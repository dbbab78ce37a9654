// Geometry and light, as they follow from brushes and lights.

#include <map>
#include "KvBuildOptions.h"

static std::map<INT, FBuildOptions> KeptOptions; // no two states have the same number, in any level

void KeepBuildOptions(UEditorEngine& Editor, INT State)
{
    KeptOptions.emplace(State, Editor.BuildOptions);
}
void RestoreBuildOptions(UEditorEngine& Editor)
{
    if (const auto Kept = KeptOptions.find(Editor.UndoTracker->GetState()); Kept != KeptOptions.end())
        Editor.BuildOptions = Kept->second;
}

// The build makes new surfaces: those of the same polygons are selected again.
static void BuildGeometry(ULevel* Level, const FBuildOptions& Options)
{
    const FSelection Selection = GetSelection(Level);
    BuildLevel(Level, Options);
    SetSelection(Level, Selection);
}

static UBOOL HasLights(const ULevel* Level)
{
    return std::any_of(Level->Actors.begin(), Level->Actors.end(),
                       [](const AActor* Actor) { return Actor && IsStaticLight(Actor); });
}

void UEditorEngine::UpdateGeometry()
{
    guard(UEditorEngine::UpdateGeometry);
    if (!std::exchange(bBrushesChanged, 0))
        return;
    BuildGeometry(EditLevel, BuildOptions);
    BuiltState = UndoTracker->GetComingState();
    bLightsChanged = 1;
    unguard;
}

// Light that takes no time is always true. Otherwise surfaces are bright until somebody asks for it, and so they are in a level
// without lights: its first room would be black.
void UEditorEngine::FinishChange(UBOOL bKeep)
{
    guard(UEditorEngine::FinishChange);
    constexpr FLOAT Unnoticed = 0.25f;
    if (bKeep && EditLevel)
        UpdateGeometry();
    bBrushesChanged = 0;
    if (bKeep)
        KeepBuildOptions(*this, UndoTracker->GetComingState());
    else
        RestoreBuildOptions(*this);
    const UBOOL bLights = std::exchange(bLightsChanged, 0), bMovers = std::exchange(bMoversChanged, 0);
    if (!(bLights || bMovers) || !bKeep || !EditLevel)
        return;
    if (HasLights(EditLevel) && LightingSeconds < Unnoticed)
        ApplyLight();
    else if (bLights)
        RemoveLight(EditLevel);
    unguard;
}

void UEditorEngine::ApplyLight(const std::function<UBOOL(const AActor*)>& IsWanted)
{
    guard(UEditorEngine::ApplyLight);
    UpdateGeometry();
    const FTime Start = appSeconds();
    BuildLights(EditLevel, IsWanted);
    LightingSeconds = (appSeconds() - Start).GetFloat();
    bLightsChanged = bMoversChanged = 0;
    unguard;
}
