// Rebuilds geometry and light after changes of brushes and lights.

#include <map>
#include "KvBuildOptions.h"
#include "KvLevelActors.h"
#include "KvLevelLight.h"

// The settings that belonged to each undo state, so that undo can restore them. An undo state is the state of
// the level between two undo steps. The key is its number, which is never used again, even for another level.
struct FKeptSettings
{
    FBuildOptions BuildOptions;
    FName ShapeClass;
};
static std::map<INT, FKeptSettings> KeptSettings;

void KeepSettings(UEditorEngine& Editor, INT State)
{
    KeptSettings.emplace(State, FKeptSettings{Editor.BuildOptions, Editor.ShapeClass});
}
void RestoreSettings(UEditorEngine& Editor)
{
    const auto Kept = KeptSettings.find(Editor.UndoTracker->GetState());
    if (Kept == KeptSettings.end())
        return; // nothing has changed the settings since
    Editor.BuildOptions = Kept->second.BuildOptions;
    Editor.ShapeClass = Kept->second.ShapeClass;
}
void SetShapeClass(UEditorEngine& Editor, FName Class)
{
    KeepSettings(Editor, Editor.UndoTracker->GetState());
    Editor.ShapeClass = Class;
}

void BuildHiddenBrushes(UEditorEngine& Editor)
{
    guard(BuildHiddenBrushes);
    if (!Editor.BuildOptions.bVisibleOnly)
        return;
    const FSlowTask Task(TEXT("Rebuild Geometry"));
    const INT State = Editor.UndoTracker->GetState();
    {
        FUndoStep Step(Editor.UndoTracker, TEXT("Rebuild Geometry"));
        KeepSettings(Editor, State);
        Editor.BuildOptions.bVisibleOnly = 0;
        Editor.NoteBrushChange();
        Editor.UpdateGeometry();
        Step.Keep();
    }
    Editor.UndoTracker->JoinStepAfter(State);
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
        KeepSettings(*this, UndoTracker->GetStateAfterStep());
    else
        RestoreSettings(*this);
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
    guard(UEditorEngine::ApplyLight);
    UpdateGeometry();
    LevelLight->Build(IsWanted);
    bLightsChanged = 0;
    unguard;
}
