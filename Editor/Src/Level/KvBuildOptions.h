#pragma once
// Stores the build options for each undo state, so that undo restores them together with the level.

#include "KvEditorEngine.h"

// Stores the current build options for the undo state with this number. An undo state is the state of the
// level between two undo steps. Call this with the current state before you change the options, so that undo
// can restore the old ones. The new options are stored automatically when the undo step ends.
void KeepBuildOptions(UEditorEngine& Editor, INT State);
void RestoreBuildOptions(UEditorEngine& Editor); // restores the options stored for the current undo state

// Builds the brushes that "Only Rebuild Visible Actors" has left out. Saved maps need them, for example.
void BuildHiddenBrushes(UEditorEngine& Editor);
