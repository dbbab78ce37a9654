#include "KvWindowsClient.h"

// The engine's click flags equal the window library's mouse flags, so no conversion is needed.
static_assert(INT(MOUSE_Left) == CLICK_Left && INT(MOUSE_Right) == CLICK_Right &&
              INT(MOUSE_Middle) == CLICK_Middle);
static_assert(INT(MOUSE_Shift) == CLICK_Shift && INT(MOUSE_Ctrl) == CLICK_Ctrl);
static_assert(INT(IK_LeftMouse) == CLICK_Left && INT(IK_RightMouse) == CLICK_Right &&
              INT(IK_MiddleMouse) == CLICK_Middle);

// ---- Window events -----------------------------------------------------------------------------------------

// Returns the part of the window that shows the frame. In full screen, the frame is scaled to the screen
// without distortion, and centred.
FWindowRect WViewportWindow::GetFrameRect()
{
    const FWindowRect Rect = GetClientRect();
    if (!IsFullscreen())
        return Rect;
    const FLOAT Scale = Min(FLOAT(Rect.XL) / Viewport->SizeX, FLOAT(Rect.YL) / Viewport->SizeY);
    const INT XL = appRound(Viewport->SizeX * Scale), YL = appRound(Viewport->SizeY * Scale);
    return {Rect.X + (Rect.XL - XL) / 2, Rect.Y + (Rect.YL - YL) / 2, XL, YL};
}

void WViewportWindow::OnPaint()
{
    FPainter Painter(*this);
    const FWindowRect Window = GetClientRect(), Frame = GetFrameRect();
    if (!Viewport->ScreenPointer || Frame.XL < Window.XL || Frame.YL < Window.YL)
        Painter.Fill(Window, 0);
    if (Viewport->ScreenPointer)
        Painter.DrawPixels(Frame, Viewport->ScreenPointer, Viewport->SizeX, Viewport->SizeY);
}

void WViewportWindow::OnSize(DWORD Flags, INT NewX, INT NewY)
{
    Viewport->FitToWindow();
}

// Deletes the viewport, as it has no window any more. Also called when the parent window is destroyed.
void WViewportWindow::OnDestroy()
{
    if (Viewport->GetWindowHandle() == hWnd)
        delete Viewport;
}

void WViewportWindow::OnClose()
{
    delete Viewport; // deleting the viewport also deletes this window
}

void WViewportWindow::OnSetFocus()
{
    Viewport->UpdateMouseCapture();
}

void WViewportWindow::OnKillFocus()
{
    for (const DWORD Button : {MOUSE_Left, MOUSE_Right, MOUSE_Middle})
        if (ButtonsDown & Button)
            ReleaseButton(Button);
}

// ---- Keys --------------------------------------------------------------------------------------------------

// Passes keys that the viewport doesn't use to the parent window.
void WViewportWindow::HandleKeyDown(INT Key, EInputAction Action)
{
    IgnoresChar = Key == IK_Backquote;
    if (!Viewport->InputEvent(Key, Action))
        CallDefaultProc();
}

void WViewportWindow::OnKeyUp(INT Key)
{
    if (!Viewport->InputEvent(Key, IST_Release))
        CallDefaultProc();
}

void WViewportWindow::OnChar(TCHAR Character)
{
    if (!std::exchange(IgnoresChar, 0) && Character < 256)
        Viewport->GetEngine()->Key(Viewport, EInputKey(Character));
}

// ---- Mouse -------------------------------------------------------------------------------------------------

void WViewportWindow::OnButtonDown(DWORD Button, DWORD Flags, INT X, INT Y)
{
    SetFocus();
    if (!std::exchange(ButtonsDown, ButtonsDown | Button))
    {
        Travel = 0;
        if (GIsEditor)
            OnMouseMove(Flags, X, Y); // reports the mouse position first, as a drag may start there
        Viewport->SetDrag(1);
    }
    Viewport->InputEvent(Button, IST_Press);
}

void WViewportWindow::ReleaseButton(DWORD Button)
{
    ButtonsDown &= ~Button;
    if (!ButtonsDown)
        Viewport->SetDrag(0);
    Viewport->InputEvent(Button, IST_Release);
}

void WViewportWindow::OnButtonUp(DWORD Button, DWORD Flags, INT X, INT Y)
{
    constexpr INT ClickTravel = 4; // mouse movement in pixels that makes a click a drag
    if (!(ButtonsDown & Button))
        return;
    ReleaseButton(Button);
    if (Travel < ClickTravel)
        Viewport->GetEngine()->Click(Viewport, Flags | Button, FLOAT(X), FLOAT(Y));
}

void WViewportWindow::OnMouseMove(DWORD Flags, INT X, INT Y)
{
    const FWindowRect Rect = GetClientRect();
    Viewport->GetEngine()->MousePosition(Viewport, Flags, FLOAT(X) * Viewport->SizeX / Max(Rect.XL, 1),
                                         FLOAT(Y) * Viewport->SizeY / Max(Rect.YL, 1));
}

// Reports mouse movement to the engine. Negates Y, because upward movement is positive there.
void WViewportWindow::OnRelativeMouseMove(INT X, INT Y)
{
    Travel += std::abs(X) + std::abs(Y);
    if (X)
        Viewport->InputEvent(IK_MouseX, IST_Axis, FLOAT(X));
    if (Y)
        Viewport->InputEvent(IK_MouseY, IST_Axis, FLOAT(-Y));
    Viewport->GetEngine()->MouseDelta(Viewport, ButtonsDown, FLOAT(X), FLOAT(-Y));
}

void WViewportWindow::OnMouseWheel(INT Steps)
{
    const EInputKey Key = Steps > 0 ? IK_WheelUp : IK_WheelDown;
    for (INT i = 0; i < std::abs(Steps); i++)
    {
        Viewport->InputEvent(Key, IST_Press);
        Viewport->InputEvent(Key, IST_Release);
    }
}
