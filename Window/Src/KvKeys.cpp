// Converts key codes of the toolkit to the engine's.

#include <QGuiApplication>
#include <QKeyEvent>
#include <linux/input-event-codes.h>
#include "KvKeys.h"
#include "KvNative.h"

struct FKeyPair
{
    INT From;
    EWindowKey Key;
};

static constexpr FKeyPair NamedKeys[] = {{Qt::Key_Backspace, WK_Backspace},
                                         {Qt::Key_Tab, WK_Tab},
                                         {Qt::Key_Backtab, WK_Tab},
                                         {Qt::Key_Return, WK_Enter},
                                         {Qt::Key_Enter, WK_Enter},
                                         {Qt::Key_Shift, WK_Shift},
                                         {Qt::Key_Control, WK_Ctrl},
                                         {Qt::Key_Alt, WK_Alt},
                                         {Qt::Key_AltGr, WK_Alt},
                                         {Qt::Key_Pause, WK_Pause},
                                         {Qt::Key_CapsLock, WK_CapsLock},
                                         {Qt::Key_Escape, WK_Escape},
                                         {Qt::Key_Space, WK_Space},
                                         {Qt::Key_PageUp, WK_PageUp},
                                         {Qt::Key_PageDown, WK_PageDown},
                                         {Qt::Key_End, WK_End},
                                         {Qt::Key_Home, WK_Home},
                                         {Qt::Key_Left, WK_Left},
                                         {Qt::Key_Up, WK_Up},
                                         {Qt::Key_Right, WK_Right},
                                         {Qt::Key_Down, WK_Down},
                                         {Qt::Key_Print, WK_PrintScreen},
                                         {Qt::Key_Insert, WK_Insert},
                                         {Qt::Key_Delete, WK_Delete},
                                         {Qt::Key_NumLock, WK_NumLock},
                                         {Qt::Key_ScrollLock, WK_ScrollLock}};

// Punctuation keys are identified by their scan code, because Shift changes their code in the toolkit.
static constexpr FKeyPair PunctuationKeys[] = {{KEY_SEMICOLON, WK_Semicolon},
                                               {KEY_EQUAL, WK_Equals},
                                               {KEY_COMMA, WK_Comma},
                                               {KEY_MINUS, WK_Minus},
                                               {KEY_DOT, WK_Period},
                                               {KEY_SLASH, WK_Slash},
                                               {KEY_GRAVE, WK_Backquote},
                                               {KEY_LEFTBRACE, WK_LeftBracket},
                                               {KEY_BACKSLASH, WK_Backslash},
                                               {KEY_APOSTROPHE, WK_Quote},
                                               {KEY_RIGHTBRACE, WK_RightBracket}};
static constexpr FKeyPair KeypadKeys[] = {{KEY_KPASTERISK, WK_PadStar},
                                          {KEY_KPPLUS, WK_PadPlus},
                                          {KEY_KPMINUS, WK_PadMinus},
                                          {KEY_KPDOT, WK_PadPoint},
                                          {KEY_KPSLASH, WK_PadSlash}};

template<size_t Count>
static INT FindKey(const FKeyPair (&Pairs)[Count], INT From)
{
    for (const FKeyPair& Pair : Pairs)
        if (Pair.From == From)
            return Pair.Key;
    return 0;
}

// For keyboards without Latin letters: finds the letter by the scan code.
static INT FindLetter(INT ScanCode)
{
    struct FRow
    {
        INT First;
        const ANSICHAR* Letters;
    };
    for (const FRow& Row : {FRow{KEY_Q, "QWERTYUIOP"}, {KEY_A, "ASDFGHJKL"}, {KEY_Z, "ZXCVBNM"}})
        if (ScanCode >= Row.First && ScanCode < Row.First + INT(std::strlen(Row.Letters)))
            return Row.Letters[ScanCode - Row.First];
    return 0;
}

INT GetKeyCode(const QKeyEvent& Event)
{
    constexpr INT ScanCodeOffset = 8; // difference between scan codes of the window system and of the kernel
    const INT Key = Event.key(), ScanCode = INT(Event.nativeScanCode()) - ScanCodeOffset;
    if (Key >= Qt::Key_A && Key <= Qt::Key_Z)
        return Key;
    if (Key >= Qt::Key_F1 && Key <= Qt::Key_F24)
        return WK_F1 + Key - Qt::Key_F1;
    // While Num Lock is off, the keys of the number pad send the codes of cursor keys, such as Left and Home.
    // NamedKeys contains these codes, so here the number pad counts as cursor keys.
    if (const INT Named = FindKey(NamedKeys, Key))
        return Named;
    if (Event.modifiers() & Qt::KeypadModifier)
    {
        if (Key >= Qt::Key_0 && Key <= Qt::Key_9)
            return WK_Pad0 + Key - Qt::Key_0;
        if (const INT Pad = FindKey(KeypadKeys, ScanCode))
            return Pad;
    }
    if (ScanCode >= KEY_1 && ScanCode <= KEY_0)
        return '0' + (ScanCode - KEY_1 + 1) % 10;
    if (const INT Sign = FindKey(PunctuationKeys, ScanCode))
        return Sign;
    if (const INT Letter = FindLetter(ScanCode))
        return Letter;
    // The code above recognises digit keys by their scan code. Simulated key events have no scan code, so
    // their digit keys are recognised by the toolkit's key code.
    return Key >= Qt::Key_0 && Key <= Qt::Key_9 ? Key : 0;
}

DWORD GetKeyFlags()
{
    const Qt::KeyboardModifiers Held = QGuiApplication::keyboardModifiers();
    return (Held & Qt::ShiftModifier ? DWORD(MOUSE_Shift) : 0) |
           (Held & Qt::ControlModifier ? DWORD(MOUSE_Ctrl) : 0) |
           (Held & Qt::AltModifier ? DWORD(MOUSE_Alt) : 0);
}
