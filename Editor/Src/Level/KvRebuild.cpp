// Rebuilds geometry and light after changes of brushes and lights.

#include "KvLevelActors.h"
#include "KvLevelLight.h"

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
    BuildGeometry(EditLevel, EditState.BuildOptions);
    UpdateZones(EditLevel);
    BuiltState = UndoTracker->GetStateAfterStep();
    bLightsChanged = 1;
    unguard;
}

void UEditorEngine::RunWithAllBrushes(const std::function<void()>& Work)
{
    guard(UEditorEngine::RunWithAllBrushes);
    const UBOOL bVisibleOnly = std::exchange(EditState.BuildOptions.IgnoresHiddenBrushes, 0);
    bBrushesChanged |= bVisibleOnly;
    UpdateGeometry();
    Work();
    EditState.BuildOptions.IgnoresHiddenBrushes = bVisibleOnly;
    bBrushesChanged |= bVisibleOnly; // builds without hidden brushes again when the undo step ends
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
    const UBOOL bLights = std::exchange(bLightsChanged, 0);
    if (!EditLevel)
        return;
    if (bKeep && bLights)
        LevelLight->Update();
    LevelLight->DropOldLight();
    if (EditLevel->Model->NumZones == MAX_ZONES && OldNumZones < MAX_ZONES)
        bZonesFull = 1;
    unguard;
}

void UEditorEngine::ApplyLight(const std::function<UBOOL(const AActor*)>& IsWanted)
{
    LevelLight->RequestBuild(IsWanted);
    NoteLightChange();
}
