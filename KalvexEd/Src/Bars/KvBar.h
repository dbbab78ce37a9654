#pragma once
// The base class of the editor's bars, which contain buttons and other controls: draws a grey background with
// a raised edge. Clicks on a bar don't take the keyboard focus.

#include "Frame/KvEditorFrame.h"

class WBar : public WWindow
{
    KV_WINDOW_CLASS(WBar, "Window")
public:
    WBar(FName InPersistentName, WWindow* InOwnerWindow) : WWindow(InPersistentName, InOwnerWindow) {}

    void OpenWindow()
    {
        PerformCreateWindowEx(TEXT(""), WS_Child | WS_Visible | WS_NoFocus, 0, 0, 320, 200,
                              OwnerWindow->hWnd);
    }
    void OnPaint() override
    {
        FPainter Painter(*this);
        Painter.Fill(GetClientRect(), COLOR_Bar);
        Painter.DrawEdge(GetClientRect(), 1);
    }
};
