#pragma once

#include "KvRichEdit.h"

constexpr DWORD COLOR_Script = MakeColor(232, 234, 240), COLOR_ScriptBackground = MakeColor(0, 0, 64);

// Colours a line of script. The state tells whether a comment is open.
INT ColorScript(const TCHAR* Line, INT State, const FPaintText& Paint);
