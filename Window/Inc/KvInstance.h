#pragma once
// Lets further starts of a program hand their command line to the running instance.

#include "KvWindow.h"

enum EHandOver
{
    HANDOVER_Nobody, // there is no running instance
    HANDOVER_Taken,
    HANDOVER_NoAnswer,
};

// Can be called before the core starts, and needs no window.
WINDOW_API EHandOver HandOverTo(const TCHAR* Program, const TCHAR* Text);

// Makes this process the instance that receives command lines, or stops that. Returns 0 if another process is
// it already.
WINDOW_API UBOOL StartListening(const TCHAR* Program, std::function<void(const TCHAR* Text)> OnText);
WINDOW_API void StopListening();
