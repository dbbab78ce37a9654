#pragma once
// Stores the build options for each undo state, so that undo restores them together with the level.

#include "KvEditorEngine.h"

// stores the current options for an undo state; call before and after changing them
void KeepBuildOptions(UEditorEngine& Editor, INT State);
void RestoreBuildOptions(UEditorEngine& Editor); // restores the options stored for the current undo state
