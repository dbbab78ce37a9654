#pragma once
// The running copy of a program, which further starts hand their command line to.

#include "KvWindow.h"

enum EHandOver
{
    HANDOVER_Nobody, // no copy is running
    HANDOVER_Taken,
    HANDOVER_NoAnswer,
};

// Needs neither the core nor a window.
WINDOW_API EHandOver HandOverTo(const TCHAR* Program, const TCHAR* Text);

// Makes this process the one that others hand over to, and gives the place up again. Returns whether it was free.
WINDOW_API UBOOL StartListening(const TCHAR* Program, std::function<void(const TCHAR* Text)> OnText);
WINDOW_API void StopListening();
