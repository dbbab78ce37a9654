#pragma once
// Parses vectors and rotators: "X=1 Y=2 Z=3" or "1,2,3". All functions return 0 if a component is missing.

#include "KvEngineTypes.h"

// With the parameter Match, the functions look for that text, and parse the value in parentheses after it:
// Location=(X=1 Y=2 Z=3).
ENGINE_API UBOOL GetFVECTOR(const TCHAR* Stream, FVector& Value);
ENGINE_API UBOOL GetFVECTOR(const TCHAR* Stream, const TCHAR* Match, FVector& Value);
ENGINE_API UBOOL GetFROTATOR(const TCHAR* Stream, FRotator& Rotation, INT ScaleFactor);
ENGINE_API UBOOL GetFROTATOR(const TCHAR* Stream, const TCHAR* Match, FRotator& Rotation, INT ScaleFactor);

// Looks for Match, and copies the text in parentheses after it to Value. MaxLen is the size of Value,
// including the terminator.
ENGINE_API UBOOL GetSUBSTRING(const TCHAR* Stream, const TCHAR* Match, TCHAR* Value, INT MaxLen);
