/*
 * Hosts one viewport in a child window: it lays out the tool bar and the viewport, keeps the
 * window in place when the level frame changes, and turns clicks, menu items and keys into changes
 * of the view. The render mode and the options live in the viewport's actor, as RendMap and
 * ShowFlags, and the caption, buttons and check marks are derived from them. OpenWindow must run
 * before SetViewport, which needs the window handle. Viewport is null before SetViewport and again
 * from OnDestroy on, so code that can run at those times has to test it.
 */
#include "KvViewportFrame.h"
#include <algorithm>
#include "Bars/KvBottomBar.h"
#include "Frame/KvFrameCommands.h"
#include "KvLevelFrame.h"
#include "Script/KvCodeFrame.h"
#include "Main/KvCommandIds.h"

WViewportFrame::WViewportFrame(WLevelFrame* InLevel)
    : WWindow(NAME_None, InLevel)
    , Level(InLevel)
    , ToolBar(this)
{
}

// ---- Opening and closing -----------------------------------------------------------------------------------

void WViewportFrame::OpenWindow(UBOOL InIsFixed)
{
    guard(WViewportFrame::OpenWindow);
    PerformCreateWindowEx(TEXT("Viewport Frame"), WS_Child | WS_Caption | WS_Visible | WS_NoFocus, 0, 0, 320,
                          200, OwnerWindow->hWnd);
    ToolBar.OpenWindow();
    // Needs the buttons that ToolBar.OpenWindow has just created, because it also positions them.
    SetFixed(InIsFixed);
    // Records the provisional position. Otherwise the first ComputePositionData would take it for
    // a move by the user and overwrite the stored pixels with it.
    FittedRect = GetWindowRect();
    unguard;
}

void WViewportFrame::SetViewport(UViewport* InViewport)
{
    guard(WViewportFrame::SetViewport);
    Viewport = InViewport;
    const FWindowRect Rect = GetClientRect();
    // A frame without a client area still gives the viewport a size of at least 1 x 1. The
    // viewport first covers the whole client area; the OnSize call below moves it under the tool
    // bar.
    Viewport->OpenWindow(hWnd, 0, Max(Rect.XL, 1), Max(Rect.YL, 1), 0, 0);
    OnSize(0, Rect.XL, Rect.YL);
    UpdateCaption();
    unguard;
}

void WViewportFrame::OnDestroy()
{
    // Must be read before Viewport is cleared, because IsCurrent returns false for a frame without
    // a viewport. The exchange clears the member before the deletion starts, so handlers that run
    // meanwhile find null and not a dying object.
    const UBOOL WasCurrent = IsCurrent();
    delete std::exchange(Viewport, nullptr);
    if (WasCurrent)
        Level->SelectAnotherView();           // GCurrentViewport must not keep the deleted viewport's address
    GEditor->RedrawViews(GEditor->EditLevel); // removes the closed view's camera from the orthogonal views
}

UBOOL WViewportFrame::IsCurrent() const
{
    // Without the null test, a frame that has no viewport would count as current while
    // GCurrentViewport is 0.
    return Viewport && GCurrentViewport == DWORD(size_t(Viewport));
}

// ---- Position and size -------------------------------------------------------------------------------------

void WViewportFrame::SetFixed(UBOOL InIsFixed)
{
    IsFixed = InIsFixed;
    SetCaptioned(!IsFixed);
    ToolBar.AdjustButtons(IsFixed);
}

// Updates the stored position of a floating view from its window. A fixed view keeps its stored fractions:
// computing them from whole pixels would add rounding errors each time.
void WViewportFrame::ComputePositionData(const FWindowRect& Area)
{
    // An empty area would lead to a division by zero in SetFractions. The rectangle of a maximised
    // or minimised window says nothing about the position to return to.
    if (IsFixed || !hWnd || !Area.XL || !Area.YL || IsMaximized() || IsMinimized())
        return;
    const FWindowRect Rect = GetWindowRect();
    Placement.SetFractions(Rect, Area);
    // The pixels change only if the user has moved or resized the window, not if FitInto has
    // pushed it back into a small frame. Example: a view with Left = 600 and width 320 is placed
    // at 180 when the frame shrinks to a width of 500. Left stays 600, so the view returns there
    // once the frame is 1000 wide.
    if (Rect.X != FittedRect.X || Rect.Y != FittedRect.Y || Rect.XL != FittedRect.XL ||
        Rect.YL != FittedRect.YL)
        Placement.SetPixels(Rect);
}

static void Move(WWindow& Window, const FWindowRect& Rect)
{
    Window.MoveWindow(Rect.X, Rect.Y, Rect.XL, Rect.YL);
}

void WViewportFrame::FitInto(const FWindowRect& Area)
{
    if (!hWnd || !Area.XL || !Area.YL)
        return;
    if (IsMinimized())
    {
        // Uses a temporary placement to bring the minimised window's title bar back into the area.
        // The stored placement keeps the position of the restored window.
        FViewportPlacement Title;
        Title.SetPixels(GetWindowRect());
        return Move(*this, Title.GetFloatingRect(Area));
    }
    // A maximised window is restored for the duration of the move, so that ComputePositionData
    // doesn't skip it and the new rectangle applies to its normal state.
    const UBOOL WasMaximized = IsMaximized();
    if (WasMaximized)
        SetMaximized(0);
    // Must come before the move, which would otherwise overwrite the position that the user has
    // given to the window.
    ComputePositionData(Area);
    const FWindowRect Rect = IsFixed ? Placement.GetFixedRect(Area) : Placement.GetFloatingRect(Area);
    Move(*this, Rect);
    // Reads the rectangle back instead of storing Rect, because the window system may have
    // adjusted it. The next comparison would then report a move that the user didn't make.
    FittedRect = GetWindowRect();
    // Lets a fixed view stay where it is when it becomes a floating view later.
    if (IsFixed)
        Placement.SetPixels(Rect);
    if (WasMaximized)
        SetMaximized(1);
}

void WViewportFrame::OnSize(DWORD, INT NewX, INT NewY)
{
    constexpr INT Border = 3, BarHeight = 24;
    // A client area of 320 x 200 gives a bar of 314 x 24 at (3, 3) and a viewport of 314 x 173 at
    // (3, 24). The viewport covers the lowest 3 pixels of the bar, just below its dividing line.
    ToolBar.MoveWindow(Border, Border, NewX - 2 * Border, BarHeight);
    if (WWindow* Window = Viewport ? Find(Viewport->GetWindowHandle()) : nullptr)
    {
        Window->MoveWindow(Border, BarHeight, NewX - 2 * Border, NewY - BarHeight - Border);
        Viewport->RequestRepaint(1);
    }
    InvalidateWindow();
    if (GBottomBar && IsCurrent())
        GBottomBar->UpdateButtons(); // updates the button that maximises the current view
}

// ---- Caption, border and view mode -------------------------------------------------------------------------

void WViewportFrame::UpdateCaption()
{
    if (!Viewport)
        return;
    // A fixed view has no title bar, but its tool bar paints this same text, so the bar has to be
    // repainted too.
    SetText(GetViewCaption(Viewport->Actor->RendMap));
    ToolBar.UpdateButtons();
    ToolBar.InvalidateWindow();
    InvalidateWindow();
}

void WViewportFrame::OnPaint()
{
    const FWindowRect Rect = GetClientRect();
    FPainter Painter(*this);
    // Fills everything with the border colour, then all but the outer 2 pixels with grey. What
    // remains is a ring that is white for the current view.
    Painter.Fill(Rect, IsCurrent() ? MakeColor(255, 255, 255) : 0);
    Painter.Fill({2, 2, Rect.XL - 4, Rect.YL - 4}, MakeColor(0xC0, 0xC0, 0xC0));
}

void WViewportFrame::ChooseMode(INT Mode)
{
    // Callers must have checked that there is a viewport.
    Viewport->Actor->RendMap = Mode;
    // Redraws all views of the level, because the orthogonal views show the cameras of the perspective views.
    // The new mode may have turned this view from one kind into the other.
    GEditor->RedrawViews(GEditor->EditLevel);
    UpdateCaption();
}

void WViewportFrame::ButtonClicked(INT Command)
{
    guard(WViewportFrame::ButtonClicked);
    // Rows with mode 0 are skipped, so the realtime command falls through to the toggle below. So
    // would a command that isn't in the table.
    for (const FViewMode& Row : GetViewModes())
        if (Viewport && Row.Command == Command && Row.Mode)
            return ChooseMode(Row.Mode);
    if (Viewport)
        Viewport->Actor->ShowFlags ^= SHOW_Realtime; // the next tick redraws the view
    UpdateCaption();
    unguard;
}

// ---- Context menu ------------------------------------------------------------------------------------------

static constexpr FMenuRow MenuRows[] = {
    {MENU_Popup, TEXT("ViewportPopup")},
    {CMD_ViewTop, TEXT("Top")},
    {CMD_ViewFront, TEXT("Front")},
    {CMD_ViewSide, TEXT("Side")},
    {MENU_Separator},
    {CMD_ViewWireframe, TEXT("Perspective")},
    {CMD_ViewTextureUse, TEXT("Texture Usage")},
    {CMD_ViewBspCuts, TEXT("BSP Cuts")},
    {CMD_ViewTextured, TEXT("Textured")},
    {CMD_ViewLit, TEXT("Dynamic Lighting")},
    {CMD_ViewZones, TEXT("Zones/Portals")},
    {MENU_Separator},
    {255, TEXT("&Full Actor View")},
    {CMD_ViewActorIcons, TEXT("&Icon View")},
    {CMD_ViewActorRadii, TEXT("&Radii View")},
    {CMD_ViewHideActors, TEXT("&Hide Actors")},
    {MENU_Separator},
    {212, TEXT("Show Active &Brush")},
    {CMD_ViewMovers, TEXT("Show &Moving Brushes")},
    {253, TEXT("Show Bac&kdrop")},
    {CMD_ViewCoordinates, TEXT("Show &Coordinates")},
    {CMD_ViewPaths, TEXT("Show Paths")},
    {MENU_Separator},
    {CMD_ViewColor16, TEXT("16-Bit Color")},
    {CMD_ViewColor32, TEXT("32-Bit Color")},
    {MENU_Separator},
    {CMD_ViewSoftware, TEXT("&Software")},
    {CMD_ViewGraphicsCard, TEXT("&Direct3D")},
    {MENU_End},
};
// 156 is the number with which ShowMenu requests this menu.
static constexpr FMenuTemplate Menus[] = {{156, MenuRows}};
static const FProgramTables Tables({.Menus = Menus});

struct FMenuValue
{
    INT Command;
    DWORD Value;
};
// These options are independent of each other: each command flips its own flag.
static constexpr FMenuValue ShowFlagRows[] = {{CMD_ViewCoordinates, SHOW_Coords},
                                              {212, SHOW_Brush},
                                              {253, SHOW_Backdrop},
                                              {CMD_ViewMovers, SHOW_Movers},
                                              {CMD_ViewPaths, SHOW_Paths}};
// In the view's menu, the first of these rows whose flags are all set gets the check mark.
static constexpr FMenuValue ActorViews[] = {{CMD_ViewActorIcons, SHOW_Actors | SHOW_ActorIcons},
                                            {CMD_ViewActorRadii, SHOW_Actors | SHOW_ActorRadii},
                                            {255, SHOW_Actors},
                                            {CMD_ViewHideActors, 0}};
// The flags that the actor views share. OnCommand clears them all before it sets those of the
// chosen row, since only one of these views applies at a time.
static constexpr DWORD ActorViewFlags = SHOW_Actors | SHOW_ActorIcons | SHOW_ActorRadii;
// The values are bytes per pixel: 2 for 16 bits, 4 for 32 bits.
static constexpr FMenuValue ColorDepths[] = {{CMD_ViewColor16, 2}, {CMD_ViewColor32, 4}};

struct FMenuDevice
{
    INT Command;
    const TCHAR* ClassName;
};
static constexpr FMenuDevice Devices[] = {{CMD_ViewSoftware, TEXT("SoftDrv.SoftwareRenderDevice")},
                                          {CMD_ViewGraphicsCard, TEXT("D3DDrv.D3DRenderDevice")}};

FString WViewportFrame::GetDevice() const
{
    // The result is empty without a viewport or render device, and so equals no class name in
    // Devices.
    return Viewport && Viewport->RenDev ? FString(Viewport->RenDev->GetClass()->GetPathName()) : FString();
}

void WViewportFrame::ShowMenu()
{
    guard(WViewportFrame::ShowMenu);
    if (!Viewport)
        return;
    const DWORD Flags = Viewport->Actor->ShowFlags;
    // The order of the rows matters. SHOW_Actors alone is also contained in the icon and radii
    // views, so its row comes after them. The last row has no flags and matches whatever is set,
    // so the search always finds a row.
    const FMenuValue* ActorView = std::ranges::find_if(ActorViews, [=](const FMenuValue& Row)
                                                       { return (Flags & Row.Value) == Row.Value; });
    auto Menu = std::make_unique<FMenu>(156);
    for (const FViewMode& Row : GetViewModes())
        Menu->Check(Row.Command, Row.Mode == Viewport->Actor->RendMap);
    for (const FMenuValue& Row : ShowFlagRows)
        Menu->Check(Row.Command, (Flags & Row.Value) != 0);
    for (const FMenuValue& Row : ActorViews)
        Menu->Check(Row.Command, &Row == ActorView);
    for (const FMenuValue& Row : ColorDepths)
        Menu->Check(Row.Command, Viewport->RenDev && DWORD(Viewport->ColorBytes) == Row.Value);
    for (const FMenuDevice& Row : Devices)
        Menu->Check(Row.Command, GetDevice() == Row.ClassName);
    // Hands over the menu, so all check marks must be set before. OnCommand handles the chosen
    // item.
    FMenu::OpenContextMenu(std::move(Menu), *this);
    unguard;
}

void WViewportFrame::TryDevice(const TCHAR* ClassName)
{
    // Requires a viewport. Does nothing if the device is already in use; otherwise the new device
    // gets the viewport's present size.
    if (GetDevice() != ClassName)
        Viewport->TryRenderDevice(ClassName, Viewport->SizeX, Viewport->SizeY, INDEX_NONE, 0);
}

void WViewportFrame::ChangeColorDepth(INT ColorBytes)
{
    if (Viewport->RenDev)
        Viewport->RenDev->ChangeResolution(Viewport->SizeX, Viewport->SizeY, ColorBytes, 0);
}

void WViewportFrame::OnCommand(INT Command)
{
    guard(WViewportFrame::OnCommand);
    if (!Viewport)
        return;
    for (const FViewMode& Row : GetViewModes())
        if (Row.Command == Command && Row.Mode)
            ChooseMode(Row.Mode);
    // A reference, so the loops below change the actor's flags directly.
    INT& Flags = Viewport->Actor->ShowFlags;
    for (const FMenuValue& Row : ShowFlagRows)
        if (Row.Command == Command)
            Flags ^= Row.Value;
    for (const FMenuValue& Row : ActorViews)
        if (Row.Command == Command)
            Flags = (Flags & ~ActorViewFlags) | Row.Value;
    for (const FMenuValue& Row : ColorDepths)
        if (Row.Command == Command)
            ChangeColorDepth(Row.Value);
    Viewport->RequestRepaint(1);
    for (const FMenuDevice& Row : Devices)
        if (Row.Command == Command)
        {
            // TryDevice returns no result, so the device that the viewport has afterwards tells
            // whether the change worked.
            TryDevice(Row.ClassName);
            if (GetDevice() != Row.ClassName) // the viewport has fallen back to the software renderer
                ShowError(TEXT("Could not set render device ... reverting to software."));
        }
    if (Command == CMD_ViewZones) // not a leftover: this menu item is meant to show the message
        appMsgf(TEXT("XXX 1"));
    unguard;
}

// ---- Keys --------------------------------------------------------------------------------------------------

// Keys that run a command when the user releases them in a view of the level. The view also handles the key
// press, although it does nothing then. Otherwise the main window would receive the key press and run its own
// shortcut for this key. The command would then run twice.
struct FFrameKey
{
    INT Key, Command;
};
static constexpr FFrameKey FrameKeys[] = {
    {WK_Delete, CMD_Delete},
    {WK_F1 + 3, CMD_ActorProperties},       // the key F4
    {WK_F1 + 4, CMD_ShowSurfaceProperties}, // the key F5
    {WK_F1 + 5, CMD_ShowLevelProperties},   // the key F6
    {WK_F1 + 6, 0},                         // the key F7: 0 stands for compiling the changed scripts
    {WK_F1 + 7, CMD_ShowBuildOptions},      // the key F8
};

static const FFrameKey* FindFrameKey(INT Key)
{
    for (const FFrameKey& Row : FrameKeys)
        if (Row.Key == Key)
            return &Row;
    return nullptr;
}

void WViewportFrame::OnKeyDown(INT Key)
{
    const DWORD Flags = GetKeyFlags();
    if (Key == 'P' && !Flags)
        return ButtonClicked(CMD_ViewRealtime);
    // The flags must equal Alt exactly: Alt+7 selects the top view, but Alt+Shift+7 doesn't.
    for (const FViewMode& Row : GetViewModes())
        if (Row.Key && Row.Key == Key && Flags == MOUSE_Alt)
            return ButtonClicked(Row.Command);
    // Keys with a modifier and keys outside the table get the default handling and aren't
    // remembered for OnKeyUp.
    if (Flags || !FindFrameKey(Key))
        return CallDefaultProc();
    // A held key sends repeated key presses, but is listed once.
    if (std::ranges::find(KeysDown, Key) == KeysDown.end())
        KeysDown.push_back(Key);
}

void WViewportFrame::OnKeyUp(INT Key)
{
    guard(WViewportFrame::OnKeyUp);
    // Acts only on keys whose press arrived in this view. A key pressed elsewhere and released
    // here isn't in the list and gets the default handling.
    if (!std::erase(KeysDown, Key))
        return CallDefaultProc();
    // The lookup can't return null here, because OnKeyDown adds only keys from FrameKeys. Command
    // 0 leads to the branch for F7, which does nothing while there is no code frame.
    if (const INT Command = FindFrameKey(Key)->Command)
        RunFrameCommand(Command);
    else if (GCodeFrame)
        GCodeFrame->Compile(0);
    unguard;
}
