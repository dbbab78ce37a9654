#include "KvEditorCommand.h"
#include "../Level/KvBuildOptions.h"
#include "../View/KvViewMouse.h"

// Cancels a drag that is under way, or else undoes the last change.
static void Undo(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    if (!Editor.Mouse->CancelDrag() && Editor.UndoTracker->Undo())
        RestoreSettings(Editor);
}
static void Redo(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    if (!Editor.Mouse->CancelDrag() && Editor.UndoTracker->Redo())
        RestoreSettings(Editor);
}

static constexpr DWORD LevelCommand = COMMAND_NeedsLevel | COMMAND_Redraws;
static constexpr FEditorCommand Commands[] = {
    {TEXT("TRANSACTION UNDO"), Undo, LevelCommand, nullptr},
    {TEXT("TRANSACTION REDO"), Redo, LevelCommand, nullptr},
};
static const FEditorTables Tables(Commands);
