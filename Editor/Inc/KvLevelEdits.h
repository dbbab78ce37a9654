#pragma once
// Changes to the whole level that the editor's dialogs offer.

#include "KvEditorEngine.h"

// Finds the actors whose name, event and tag begin with these texts, ignoring case. An empty text matches
// everything.
EDITOR_API TArray<AActor*> FindActors(ULevel* Level, const FString& Name, const FString& Event,
                                      const FString& Tag);

// Changes the brightness of the selected lights by an amount, or by a percentage of their brightness.
// Negative values darken them. Returns 0 if no light is selected.
EDITOR_API UBOOL ScaleLights(UEditorEngine& Editor, INT Amount, UBOOL IsPercent);

// Replaces a texture on all surfaces, and on the polygons of all brushes, from which builds make the
// surfaces. Null means no texture.
EDITOR_API void ReplaceTexture(UEditorEngine& Editor, UTexture* Old, UTexture* New);
