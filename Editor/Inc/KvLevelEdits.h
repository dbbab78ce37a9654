#pragma once
// What dialogs do to the whole level.

#include "KvEditorEngine.h"

// Those whose name, event and tag begin with these texts, in any letter case. Empty texts fit all.
EDITOR_API TArray<AActor*> FindActors(ULevel* Level, const FString& Name, const FString& Event,
                                      const FString& Tag);

// The selected lights get brighter, or darker, by an amount or by a percentage of what they have.
EDITOR_API void ScaleLights(UEditorEngine& Editor, INT Amount, UBOOL bPercent);

// Everywhere: on surfaces, and on the polygons of all brushes, from which surfaces are made anew. Null is no texture.
EDITOR_API void ReplaceTexture(UEditorEngine& Editor, UTexture* Old, UTexture* New);
