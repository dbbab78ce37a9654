#pragma once
// The window around a view of the level, with its border, tool bar, menu and shortcuts.

#include "KvViewportBar.h"
#include "KvViewportPlacement.h"

class WViewportFrame : public WWindow
{
    KV_WINDOW_CLASS(WViewportFrame, "Window")
public:
    explicit WViewportFrame(class WLevelFrame* InLevel);
    void OpenWindow(UBOOL InIsFixed);
    void SetViewport(UViewport* InViewport); // opens the viewport's window inside this frame window
    void UpdateCaption();                    // shows the render mode in the caption and the buttons
    UBOOL IsCurrent() const;
    APlayerPawn* GetCamera() const { return Viewport ? Viewport->Actor : nullptr; }

    // Functions for the position of this view. Fixed views have no title bar and lie side by side.
    void SetFixed(UBOOL InIsFixed);
    void FitInto(const FWindowRect& Area); // places the view; Area is the client area of the level frame
    void ComputePositionData(const FWindowRect& Area);
    FViewportPlacement Placement;

    // Functions for the view's render modes and options
    void ButtonClicked(INT Command);
    void ShowMenu();
    FString GetDevice() const;
    void TryDevice(const TCHAR* ClassName);

    void OnSize(DWORD Flags, INT NewX, INT NewY) override;
    void OnCommand(INT Command) override;
    void OnKeyDown(INT Key) override;
    void OnKeyUp(INT Key) override;
    void OnPaint() override;
    void OnDestroy() override;

    UViewport* Viewport = nullptr;

private:
    void ChooseMode(INT Mode);
    void ChangeColorDepth(INT ColorBytes);

    WLevelFrame* const Level;
    WVFToolBar ToolBar;
    UBOOL IsFixed = 0;
    std::vector<INT> KeysDown; // keys that were pressed in this view and act on release
    // The position and size that FitInto last gave to this window. If they are different now, the user has
    // moved or resized the window.
    FWindowRect FittedRect = {};
};
