#pragma once
// The editor's start and its end.

#include <functional>
#include "KvEngineWin.h"

// Names the file that keeps the engine's settings in the user's folder. Those of the windows have a file of their own:
// GetEditorIni.
constexpr const TCHAR* EditorSettingsPackage = TEXT("VT");

// What has to be known before the core starts
void PrepareEditor();

// Opens the windows, starts the engine, works, and ends all of it. Returns the exit code.
INT RunEditor(const std::function<void()>& Work);
