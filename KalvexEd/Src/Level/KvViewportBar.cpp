/*
 * Builds, places and paints the button bar of a view from one table of render modes, which the
 * frame also reads for its captions, menu checks and shortcuts. OpenWindow creates a button for
 * each row of the table; after that AdjustButtons can place the buttons and UpdateButtons can
 * match them to the camera. The bar changes no mode itself: it passes clicks to the frame, which
 * then calls UpdateButtons.
 */
#include "KvViewportBar.h"
#include "KvViewportFrame.h"
#include "Main/KvCommandIds.h"
#include "Pictures/KvPictures.h"

// The order of the rows is also the order of the pictures in the button strip, and UpdateButtons
// pairs Buttons[i] with Modes[i]. A row that is moved or added needs its picture at the same
// position.
static constexpr FViewMode Modes[] = {
    {CMD_ViewRealtime, 0, TEXT(""), TEXT("Realtime Preview (P)")},
    {CMD_ViewTop, VIEW_Top, TEXT("Top"), TEXT("Top (Alt+7)"), '7'},
    {CMD_ViewFront, VIEW_Front, TEXT("Front"), TEXT("Front (Alt+8)"), '8'},
    {CMD_ViewSide, VIEW_Side, TEXT("Side"), TEXT("Side (Alt+9)"), '9'},
    {CMD_ViewWireframe, VIEW_Wire, TEXT("Wireframe"), TEXT("Perspective (Alt+1)"), '1'},
    {CMD_ViewTextureUse, VIEW_TextureUse, TEXT("Texture Use"), TEXT("Texture Usage (Alt+3)"), '3'},
    {CMD_ViewBspCuts, VIEW_BspCuts, TEXT("BSP Cuts"), TEXT("BSP Cuts (Alt+4)"), '4'},
    {CMD_ViewTextured, VIEW_Textured, TEXT("Textured"), TEXT("Textured (Alt+6)"), '6'},
    {CMD_ViewLit, VIEW_Lit, TEXT("Dynamic Light"), TEXT("Dynamic Light (Alt+5)"), '5'},
    {CMD_ViewZones, VIEW_Zones, TEXT("Zone/Portal"), TEXT("Zone/Portal (Alt+2)"), '2'},
};

std::span<const FViewMode> GetViewModes()
{
    return Modes;
}

const TCHAR* GetViewCaption(INT Mode)
{
    // The realtime row has mode 0 and an empty caption, so the test for a nonzero mode keeps it
    // from matching.
    for (const FViewMode& Row : Modes)
        if (Row.Mode && Row.Mode == Mode)
            return Row.Caption;
    return Mode == VIEW_Texture        ? TEXT("Texture View")
           : Mode == VIEW_TextureSheet ? TEXT("Texture Browser")
           : Mode == VIEW_Mesh         ? TEXT("Mesh Viewer")
                                       : TEXT("Unknown");
}

// ---- Viewport toolbar --------------------------------------------------------------------------------------

WVFToolBar::WVFToolBar(WViewportFrame* InFrame) : WWindow(TEXT("VFToolbar"), InFrame), Frame(InFrame) {}

constexpr INT ButtonXL = 22, ButtonYL = 20;

void WVFToolBar::OpenWindow()
{
    guard(WVFToolBar::OpenWindow);
    PerformCreateWindowEx(TEXT(""), WS_Child | WS_Visible | WS_NoFocus, 0, 0, 320, 200, OwnerWindow->hWnd);
    const CBitmap Strip = LoadPicture(PICTURE_ViewportButtons);
    INT X = 0;
    for (const FViewMode& Row : Modes)
    {
        WPictureButton& Button = *Buttons.emplace_back(std::make_unique<WPictureButton>(this, Row.Command));
        // Both pictures come from the same column of the strip, the second one 20 pixels lower.
        // The third button, for example, uses X = 44 with Y = 0 and Y = 20.
        Button.SetUp(Row.ToolTip, {Strip, {X, 0, ButtonXL, ButtonYL}},
                     {Strip, {X, ButtonYL, ButtonXL, ButtonYL}});
        Button.OpenWindow();
        X += ButtonXL;
    }
    unguard;
}

void WVFToolBar::AdjustButtons(UBOOL InIsFixed)
{
    constexpr INT CaptionXL = 100, Gap = 11;
    IsFixed = InIsFixed;
    INT X = IsFixed ? CaptionXL : 0;
    for (const auto& Button : Buttons)
    {
        Button->MoveWindow(X, 0, ButtonXL, ButtonYL);
        // The gap follows the realtime button and the last orthogonal view. In a floating view the
        // buttons start at 0, 33, 55, 77, 110 and so on; in a fixed view they start 100 pixels
        // further right, behind the caption.
        const UBOOL EndsGroup = Button->ControlId == CMD_ViewRealtime || Button->ControlId == CMD_ViewSide;
        X += ButtonXL + (EndsGroup ? Gap : 0);
    }
    InvalidateWindow();
}

void WVFToolBar::UpdateButtons()
{
    const APlayerPawn* Camera = Frame->GetCamera();
    // Without a viewport there is no camera, and the buttons keep their state. The realtime button
    // follows a show flag, the others compare their mode with RendMap.
    for (size_t i = 0; Camera && i < Buttons.size(); i++)
        Buttons[i]->SetOn(Modes[i].Mode ? Camera->RendMap == Modes[i].Mode
                                        : (Camera->ShowFlags & SHOW_Realtime) != 0);
}

void WVFToolBar::OnPaint()
{
    const FWindowRect Rect = GetClientRect();
    // The frame makes the bar 24 pixels high, so the line is at 20, directly below the buttons.
    const INT LineY = Rect.YL - 4;
    FPainter Painter(*this);
    Painter.Fill(Rect, COLOR_Bar);
    if (IsFixed)
        Painter.DrawText({2, 1, 98, ButtonYL - 2}, *Frame->GetText(), MakeColor(255, 255, 255));
    Painter.DrawLine(0, LineY, Rect.XL, LineY, MakeColor(0x50, 0x50, 0x50));
}

void WVFToolBar::OnCommand(INT Command)
{
    if (Command == WC_Click)
        Frame->ButtonClicked(GetCommandValue());
}

void WVFToolBar::OnRightButtonUp(DWORD, INT, INT)
{
    Frame->ShowMenu();
}
