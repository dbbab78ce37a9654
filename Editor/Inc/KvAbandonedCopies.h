#pragma once

#include "KvEditorEngine.h"

// Returns the map files of automatic copies that earlier editors left behind: after a crash, a power cut, or
// a shutdown of the system. The newest comes first. Call it at the start, before this editor makes its own
// copy.
EDITOR_API TArray<FString> FindAbandonedCopies(const UEditorEngine& Editor);
