#pragma once
// Starts and ends the editor.

#include <functional>
#include "KvEngineWin.h"

// Base name of the engine's settings file in the user's folder. The editor's windows have their own file:
// GetEditorIni.
constexpr const TCHAR* EditorSettingsPackage = TEXT("VT");

// Sets the core's global switches for the editor, and the log's file name. Call this before the core starts.
void PrepareEditor();

// Opens the windows, starts the engine, calls Work, and shuts down. Returns the exit code.
INT RunEditor(const std::function<void()>& Work);
