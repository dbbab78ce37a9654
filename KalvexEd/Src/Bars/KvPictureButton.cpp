/*
 * Draws a button with an "on" and an "off" picture. SetUp must come before OpenWindow, which
 * checks for it. A click only sends WC_Click with the control's ID; the owner chooses the new
 * state and calls SetOn, which repaints.
 */
#include "KvPictureButton.h"

void WPictureButton::SetUp(const TCHAR* InToolTip, const FPictureCell& InOff, const FPictureCell& InOn)
{
    ToolTip = InToolTip;
    Off = InOff;
    On = InOn;
    bHasBeenSetup = 1;
}

void WPictureButton::OpenWindow()
{
    guard(WPictureButton::OpenWindow);
    checktext(bHasBeenSetup, "bHasBeenSetup");
    WControl::OpenWindow(TEXT(""), WS_NoFocus);
    SetToolTip(*ToolTip);
    unguard;
}

void WPictureButton::SetOn(UBOOL IsNowOn)
{
    bOn = IsNowOn;
    InvalidateWindow();
}

void WPictureButton::OnPaint()
{
    const FPictureCell& Cell = bOn ? On : Off;
    const FWindowRect Rect = GetClientRect();
    FPainter Painter(*this);
    Painter.Fill(Rect, COLOR_Bar);
    // Centres the picture: one 22 pixels wide starts at X 5 in a width of 32.
    Painter.DrawBitmapPart((Rect.XL - Cell.Part.XL) / 2, (Rect.YL - Cell.Part.YL) / 2, Cell.Strip, Cell.Part);
}

void WPictureButton::OnLeftButtonDown(DWORD, INT, INT)
{
    SendCommand(OwnerWindow->hWnd, WC_Click, ControlId);
}
