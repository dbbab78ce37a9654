#pragma once
// Who refers to an object.

#include "KvEditorEngine.h"

// What the editor and its views show doesn't count, nor does what could be undone.
TArray<UObject*> FindUsers(UEditorEngine& Editor, const UObject* Object);

// Makes windows, views and undo drop their references to an object that is about to go.
void LetGo(UEditorEngine& Editor, UObject* Object);

UBOOL IsInUndo(UEditorEngine& Editor, const UObject* Object);
