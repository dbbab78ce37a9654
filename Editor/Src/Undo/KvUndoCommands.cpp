#include "KvEditorCommand.h"
#include "../Level/KvLevelLight.h"
#include "../View/KvViewMouse.h"

// Cancels a drag that is under way, or else undoes or redoes a change.
template<UBOOL (FUndoTracker::*Run)()>
static void Restore(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    if (Editor.Mouse->CancelDrag() || !(Editor.UndoTracker->*Run)())
        return;
    if (Editor.LevelLight->IsOutdated())
        RelightForDefaults(Editor);
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("TRANSACTION UNDO"), Restore<&FUndoTracker::Undo>, LevelCommand, nullptr},
    {TEXT("TRANSACTION REDO"), Restore<&FUndoTracker::Redo>, LevelCommand, nullptr},
};
static const FEditorTables Tables(Commands);
