#pragma once
// Stores the build options for each undo state, so that undo restores them together with the level.

#include "KvEditorEngine.h"

void KeepBuildOptions(UEditorEngine& Editor, INT State); // call before and after changing them
void RestoreBuildOptions(UEditorEngine& Editor);         // sets those of the current undo state
