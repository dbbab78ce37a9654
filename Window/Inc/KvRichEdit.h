#pragma once
// An editor for source texts, which are coloured line by line.

#include "KvControls.h"

// Colours a part of a line.
using FPaintText = std::function<void(INT Start, INT Length, DWORD Color, UBOOL Bold)>;

// Looks at a line. State is what the line before left, 0 at the start; the result is for the next line.
using FColorLine = std::function<INT(const TCHAR* Line, INT State, const FPaintText& Paint)>;

struct FTextRange
{
    INT Start, End;
};

// Places count the text's characters, each line end as one: texts in memory have "\n" alone, whatever came in. Lines are
// counted from 0.
class WINDOW_API WRichEdit : public WControl
{
    KV_WINDOW_CLASS(WRichEdit, "Window")
public:
    using WControl::WControl;

    // The text. What can be undone ends with the old one.
    void StreamTextIn(const TCHAR* Text);
    FString StreamTextOut(); // every character as it came, no-break spaces too
    void SetReadOnly(UBOOL ReadOnly);
    void LimitTyping(INT Characters); // a longer text is shown all the same, but doesn't grow
    void LimitUndo(INT Steps);        // to the latest of them

    void SetColors(DWORD Text, DWORD Background, FColorLine ColorLine);

    // Places
    FTextRange GetSelection();
    void SetSelection(INT Start, INT End); // scrolls there
    INT GetTopLine();
    void ScrollToLine(INT Line); // makes it the first that can be seen, where enough lines follow

    // The first place between From and To that has this text; an empty text has none. To may be -1, the text's end.
    UBOOL FindText(const TCHAR* Text, INT From, INT To, UBOOL MatchCase, FTextRange& Found);

    FDelegate ChangeDelegate;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};
