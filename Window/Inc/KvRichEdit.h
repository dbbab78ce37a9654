#pragma once
// A text control for editing source code, with syntax colours.

#include "KvControls.h"

// A function that sets the colour of a part of a line.
using FPaintText = std::function<void(INT Start, INT Length, DWORD Color, UBOOL Bold)>;

// A function that colours one line of source code. State is the function's result for the previous line, or 0
// for the first line. It can tell, for example, that the line begins inside of a comment.
using FColorLine = std::function<INT(const TCHAR* Line, INT State, const FPaintText& Paint)>;

struct FTextRange
{
    INT Start, End;
};

// A text control for source code. Positions are counted in characters. A line end counts as one character,
// because texts are converted to "\n". Lines are counted from 0.
class WINDOW_API WRichEdit : public WControl
{
    KV_WINDOW_CLASS(WRichEdit, "Window")
public:
    using WControl::WControl;

    // Functions for the whole text. Setting a new text clears the undo history.
    void StreamTextIn(const TCHAR* Text);
    FString StreamTextOut(); // returns all characters unchanged, including no-break spaces
    void SetReadOnly(UBOOL ReadOnly);
    void LimitTyping(INT Characters); // limits typing only; a longer text can still be set
    void LimitUndo(INT Steps);        // keeps only the latest undo steps

    void SetColors(DWORD Text, DWORD Background, FColorLine ColorLine);

    // Functions for the selected text, and for searching the text
    FTextRange GetSelection();
    void SetSelection(INT Start, INT End); // selects a text and scrolls to it
    INT GetTopLine();
    void ScrollToLine(INT Line); // scrolls the line to the top, if enough lines follow

    // Finds the first occurrence of Text between the positions From and To. If the parameter To is -1,
    // searches up to the end of the control's text. Returns 0 if there is no occurrence, or if Text is empty.
    UBOOL FindText(const TCHAR* Text, INT From, INT To, UBOOL MatchCase, FTextRange& Found);

    FDelegate ChangeDelegate;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};
