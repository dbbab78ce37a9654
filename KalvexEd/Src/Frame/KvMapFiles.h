#pragma once
// Opens and saves maps, and asks before unsaved changes are lost.

#include "Main/KvEditorGlobals.h"

// Asks whether to save the open map if it has changes. Returns 0 if saving failed or was cancelled.
UBOOL AskSaveChanges();

// The same for the map and all changed packages, before the editor closes
UBOOL AskToLeave();

void FileOpen();
UBOOL OpenMap(const FString& File); // asks to save changes first; if loading fails, the old map stays open
UBOOL SaveMap();
UBOOL SaveMapAs();

// At the start: names the automatic copies that a crash or a power cut has left, each of them once, and lists them among the recent
// maps.
void TellOfLeftCopies();

// Sets the file that "Save" writes, and shows it in the titles. If it is empty, "Save" asks for a name.
void SetMapFilename(const FString& File);

// Updates all windows after another map was opened.
void RefreshEditor();
