#pragma once
// Stores the build options, and which brush builder made the builder brush, for each undo state. So undo restores
// them together with the level.

#include "KvEditorEngine.h"

// Stores the current settings for the undo state with this number. An undo state is the state of the level
// between two undo steps. Call this with the current state before you change the build options, so that undo can
// restore the old ones. The new settings are stored automatically when the undo step ends.
void KeepSettings(UEditorEngine& Editor, INT State);
void RestoreSettings(UEditorEngine& Editor); // restores the settings stored for the current undo state

// Call this within the undo step that replaces the shape of the builder brush. Class is the brush builder that has made
// the new shape, or None.
void SetShapeClass(UEditorEngine& Editor, FName Class);

// Builds the brushes that "Only Rebuild Visible Actors" has left out. Saved maps need them, for example.
void BuildHiddenBrushes(UEditorEngine& Editor);
