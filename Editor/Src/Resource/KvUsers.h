#pragma once
// Finds out which objects refer to another one.

#include "KvEditorEngine.h"

// Returns the objects that refer to this one. References of the editor, its views and the undo history don't
// count.
TArray<UObject*> FindUsers(UEditorEngine& Editor, const UObject* Object);

// Makes windows, views and the undo history drop their references to an object that will be deleted.
void LetGo(UEditorEngine& Editor, UObject* Object);

UBOOL IsInUndo(UEditorEngine& Editor, const UObject* Object);
