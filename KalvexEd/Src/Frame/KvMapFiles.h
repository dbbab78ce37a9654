#pragma once
// Opens and saves maps, and asks before unsaved changes are lost.

#include "Main/KvEditorGlobals.h"

// Asks whether to save the open map if it has changes. Returns 0 if saving failed or was cancelled.
UBOOL AskSaveChanges();

// Asks whether to save the open map and the changed packages, before the editor closes. Returns 0 if saving
// failed or was cancelled.
UBOOL ConfirmExit();

// Returns a warning for the question whether to save this package. It is empty unless the user has changed default
// values of the game's classes, which other maps use, too.
FString WarnOfOtherMaps(const UPackage* Package);

// After a package was saved: if it belongs to the game, tells the user once that new versions replace it.
void WarnIfPackageOfGame(const UPackage* Package);

void FileOpen();
UBOOL OpenMap(const FString& File); // asks to save changes first; if loading fails, the old map stays open
UBOOL SaveMap();
UBOOL SaveMapAs();

// At the start: lists the autosave files that a crash or a power cut has left, in a message and among the
// recent maps. Each file is listed at one start only.
void ReportAbandonedCopies();

// Sets the map file that "Save" writes, and shows its name in the titles. If it is empty, "Save" asks for a
// name.
void SetMapFilename(const FString& File);

// Updates all windows after another map was opened.
void RefreshEditor();
