#pragma once

#include "KvEditorEngine.h"

// Map files of automatic copies whose editor ended without deleting them: after a crash, a power cut, or the end of the system.
// To be called at the start, before this editor makes a copy of its own.
EDITOR_API TArray<FString> FindLeftCopies(const UEditorEngine& Editor);
