#pragma once
// Vectors and rotators from text: "X=1 Y=2 Z=3" or "1,2,3". All return 0 when something is missing.

#include "KvEngineTypes.h"

// With a Match, the text stands behind it in parentheses: Location=(X=1 Y=2 Z=3).
ENGINE_API UBOOL GetFVECTOR(const TCHAR* Stream, FVector& Value);
ENGINE_API UBOOL GetFVECTOR(const TCHAR* Stream, const TCHAR* Match, FVector& Value);
ENGINE_API UBOOL GetFROTATOR(const TCHAR* Stream, FRotator& Rotation, INT ScaleFactor);
ENGINE_API UBOOL GetFROTATOR(const TCHAR* Stream, const TCHAR* Match, FRotator& Rotation, INT ScaleFactor);

// What stands in parentheses behind Match, cut to what fits into Value, which holds MaxLen characters.
ENGINE_API UBOOL GetSUBSTRING(const TCHAR* Stream, const TCHAR* Match, TCHAR* Value, INT MaxLen);
