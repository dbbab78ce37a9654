#pragma once
// Starts and ends the editor.

#include <functional>
#include "KvEngineWin.h"

// Base name of the engine's settings file in the user's folder. The editor's windows have their own file:
// GetEditorIni.
constexpr const TCHAR* EditorSettingsPackage = TEXT("VT");

// Sets the core's global switches for the editor, and the log's file name. Call this before the core starts.
void PrepareEditor();

// Runs the editor from its start to its end. Opens the windows, starts the engine, and calls the function
// Work, which contains the main loop. When Work returns, closes everything. Returns the exit code of the
// program.
INT RunEditor(const std::function<void()>& Work);
