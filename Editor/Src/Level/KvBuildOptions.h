#pragma once
// How the level is built goes back with the change that said so.

#include "KvEditorEngine.h"

void KeepBuildOptions(UEditorEngine& Editor, INT State); // before they change, and after
void RestoreBuildOptions(UEditorEngine& Editor);         // those of the level's state
