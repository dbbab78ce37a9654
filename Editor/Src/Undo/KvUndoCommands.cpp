#include "KvEditorCommand.h"
#include "../Level/KvLevelLight.h"
#include "../View/KvViewMouse.h"

// Updates the light if default values of lights or movers have changed since the step. Undo restores the old light maps,
// but no default values of classes.
static void UpdateLight(UEditorEngine& Editor)
{
    if (!Editor.LevelLight->IsOutdated())
        return;
    FUndoStep Amendment(Editor.UndoTracker, nullptr);
    Editor.NoteLightChange();
    Amendment.Keep();
    Editor.NoteUnrecordedChange(); // undo leads to the same state as before, but with other light
}

// Cancels a drag that is under way, or else undoes or redoes a change.
template<UBOOL (FUndoTracker::*Run)()>
static void Restore(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    if (Editor.Mouse->CancelDrag() || !(Editor.UndoTracker->*Run)())
        return;
    UpdateLight(Editor);
    Editor.Mouse->Corners.Check();
}

static constexpr DWORD LevelCommand = COMMAND_NeedsLevel | COMMAND_Redraws;
static constexpr FEditorCommand Commands[] = {
    {TEXT("TRANSACTION UNDO"), Restore<&FUndoTracker::Undo>, LevelCommand, nullptr},
    {TEXT("TRANSACTION REDO"), Restore<&FUndoTracker::Redo>, LevelCommand, nullptr},
};
static const FEditorTables Tables(Commands);
