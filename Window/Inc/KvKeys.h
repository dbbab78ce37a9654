#pragma once
// Key codes, as used by key bindings. Letters and digits have their character codes.

#include "Base/KvTypes.h"

enum EWindowKey : INT
{
    WK_Backspace = 8,
    WK_Tab = 9,
    WK_Enter = 13,
    WK_Shift = 16,
    WK_Ctrl = 17,
    WK_Alt = 18,
    WK_Pause = 19,
    WK_CapsLock = 20,
    WK_Escape = 27,
    WK_Space = 32,
    WK_PageUp = 33,
    WK_PageDown = 34,
    WK_End = 35,
    WK_Home = 36,
    WK_Left = 37,
    WK_Up = 38,
    WK_Right = 39,
    WK_Down = 40,
    WK_PrintScreen = 44,
    WK_Insert = 45,
    WK_Delete = 46,
    WK_Pad0 = 96, // the digit 0 on the number pad; the codes of the other digits follow
    WK_PadStar = 106,
    WK_PadPlus = 107,
    WK_PadMinus = 109,
    WK_PadPoint = 110,
    WK_PadSlash = 111,
    WK_F1 = 112, // the codes of the other function keys follow, up to F24
    WK_NumLock = 144,
    WK_ScrollLock = 145,
    WK_Semicolon = 186,
    WK_Equals = 187,
    WK_Comma = 188,
    WK_Minus = 189,
    WK_Period = 190,
    WK_Slash = 191,
    WK_Backquote = 192,
    WK_LeftBracket = 219,
    WK_Backslash = 220,
    WK_RightBracket = 221,
    WK_Quote = 222,
};

// Returns which of MOUSE_Shift, MOUSE_Ctrl and MOUSE_Alt are pressed. In the handler of an event, returns
// which were pressed at the time of the event.
KV_EXPORT DWORD GetKeyFlags();
