#pragma once

#include "KvRichEdit.h"

constexpr DWORD COLOR_Script = MakeColor(232, 234, 240), COLOR_ScriptBackground = MakeColor(0, 0, 64);

// Colours one line of script. State is 1 if the line starts within a comment; returns the state for the next
// line.
INT ColorScript(const TCHAR* Line, INT State, const FPaintText& Paint);
