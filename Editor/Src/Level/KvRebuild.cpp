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
    if (!std::exchange(HaveBrushesChanged, 0))
        return;
    LevelLight->KeepOldLight(1);
    BuildGeometry(EditLevel, EditState.BuildOptions);
    UpdateZones(EditLevel);
    BuiltState = UndoTracker->GetStateAfterStep();
    HaveLightsChanged = 1;
    unguard;
}

void UEditorEngine::RunWithAllBrushes(const std::function<void()>& Work)
{
    guard(UEditorEngine::RunWithAllBrushes);
    const UBOOL IgnoredHiddenBrushes = std::exchange(EditState.BuildOptions.IgnoresHiddenBrushes, 0);
    HaveBrushesChanged |= IgnoredHiddenBrushes;
    UpdateGeometry();
    Work();
    EditState.BuildOptions.IgnoresHiddenBrushes = IgnoredHiddenBrushes;
    HaveBrushesChanged |= IgnoredHiddenBrushes; // builds without hidden brushes again when the undo step ends
    unguard;
}

// Rebuilds the level's geometry and light if the current undo step has changed brushes, lights or movers.
// Called just before the undo step ends. If IsKept is 0, the undo step will be rolled back, so nothing is
// rebuilt.
void UEditorEngine::FinishChange(UBOOL IsKept)
{
    guard(UEditorEngine::FinishChange);
    const INT OldNumZones = EditLevel ? EditLevel->Model->NumZones : 0;
    if (IsKept && EditLevel)
        UpdateGeometry();
    HaveBrushesChanged = 0;
    const UBOOL NeedsLight = std::exchange(HaveLightsChanged, 0);
    if (!EditLevel)
        return;
    if (IsKept && NeedsLight)
        LevelLight->Update();
    LevelLight->DropOldLight();
    if (EditLevel->Model->NumZones == MAX_ZONES && OldNumZones < MAX_ZONES)
        AreZonesFull = 1;
    unguard;
}

void UEditorEngine::ApplyLight(const std::function<UBOOL(const AActor*)>& IsWanted)
{
    LevelLight->RequestBuild(IsWanted);
    NoteLightChange();
}
