#pragma once
// Finds and clears the references to an object of a package.

#include "KvEditorEngine.h"

// Returns the objects that refer to this one. Ignores references of the editor, its views and the undo
// history.
TArray<UObject*> FindUsers(UEditorEngine& Editor, const UObject* Object);

// Clears the references of windows, views and the undo history to an object that will be deleted.
void ClearReferences(UEditorEngine& Editor, UObject* Object);
