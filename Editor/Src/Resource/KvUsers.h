#pragma once
// Who refers to an object.

#include "KvEditorEngine.h"

// What the editor and its views show doesn't count, nor does what could be undone.
TArray<UObject*> FindUsers(UEditorEngine& Editor, const UObject* Object);

UBOOL IsInUndo(UEditorEngine& Editor, const UObject* Object);
