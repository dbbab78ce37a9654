// Rebuilds geometry and light after changes of brushes and lights.

#include <map>
#include "KvBuildOptions.h"
#include "KvLevelActors.h"
#include "KvLevelLight.h"

// The build options that belonged to each undo state, so that undo can restore them. An undo state is the
// state of the level between two undo steps. The key is its number, which is never used again, even for
// another level.
static std::map<INT, FBuildOptions> KeptOptions;

void KeepBuildOptions(UEditorEngine& Editor, INT State)
{
    KeptOptions.emplace(State, Editor.BuildOptions);
}
void RestoreBuildOptions(UEditorEngine& Editor)
{
    if (const auto Kept = KeptOptions.find(Editor.UndoTracker->GetState()); Kept != KeptOptions.end())
        Editor.BuildOptions = Kept->second;
}

void BuildHiddenBrushes(UEditorEngine& Editor)
{
    guard(BuildHiddenBrushes);
    if (!Editor.BuildOptions.bVisibleOnly)
        return;
    const FSlowTask Task(TEXT("Rebuild Geometry"));
    FUndoStep Step(Editor.UndoTracker, TEXT("Rebuild Geometry"));
    KeepBuildOptions(Editor, Editor.UndoTracker->GetState());
    Editor.BuildOptions.bVisibleOnly = 0;
    Editor.NoteBrushChange();
    Editor.UpdateGeometry();
    Step.Keep();
    unguard;
}

// Builds the geometry and restores the selection: the new surfaces are matched to the old ones by their
// polygons.
static void BuildGeometry(ULevel* Level, const FBuildOptions& Options)
{
    const FSelection Selection = GetSelection(Level);
    BuildLevel(Level, Options);
    SetSelection(Level, Selection);
}

void UEditorEngine::UpdateGeometry()
{
    guard(UEditorEngine::UpdateGeometry);
    if (!std::exchange(bBrushesChanged, 0))
        return;
    LevelLight->KeepOldLight(1);
    BuildGeometry(EditLevel, BuildOptions);
    UpdateZones(EditLevel);
    BuiltState = UndoTracker->GetStateAfterStep();
    bLightsChanged = 1;
    unguard;
}

// Rebuilds the level's geometry and light if the current undo step has changed brushes, lights or movers.
// Called just before the undo step ends. If bKeep is 0, the undo step will be rolled back, so nothing is
// rebuilt.
void UEditorEngine::FinishChange(UBOOL bKeep)
{
    guard(UEditorEngine::FinishChange);
    const INT OldNumZones = EditLevel ? EditLevel->Model->NumZones : 0;
    if (bKeep && EditLevel)
        UpdateGeometry();
    bBrushesChanged = 0;
    if (bKeep)
        KeepBuildOptions(*this, UndoTracker->GetStateAfterStep());
    else
        RestoreBuildOptions(*this);
    const UBOOL bLights = std::exchange(bLightsChanged, 0);
    if (!EditLevel)
        return;
    if (bKeep && bLights)
        LevelLight->Update();
    LevelLight->DropOldLight();
    if (EditLevel->Model->NumZones == MAX_ZONES && OldNumZones < MAX_ZONES)
        GWarn->Logf(
            NAME_UserPrompt,
            TEXT("The level now has %i zones, which is the limit: more of them would share the settings "
                 "of the last one, such as water. Remove portals, or connect rooms to each other."),
            MAX_ZONES - 1);
    unguard;
}

void UEditorEngine::ApplyLight(const std::function<UBOOL(const AActor*)>& IsWanted)
{
    guard(UEditorEngine::ApplyLight);
    UpdateGeometry();
    LevelLight->Build(IsWanted);
    bLightsChanged = 0;
    unguard;
}
