#pragma once
// The map's file: opening, saving, and the questions before work is lost.

#include "Main/KvEditorGlobals.h"

// Whether the user lets the open map go: saved, unchanged, or given up.
UBOOL AskSaveChanges();

// The same for the whole editor, with all packages
UBOOL AskToLeave();

void FileOpen();
UBOOL OpenMap(const FString& File); // asks first; if it can't be loaded, the old map stays
UBOOL SaveMap();
UBOOL SaveMapAs();

// At the start: names the automatic copies that a crash or a power cut has left, each of them once, and lists them among the recent
// maps.
void TellOfLeftCopies();

// The file that the next "Save" writes; empty: it has to ask. Titles show it.
void SetMapFilename(const FString& File);

// After another map has come
void RefreshEditor();
