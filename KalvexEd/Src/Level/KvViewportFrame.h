#pragma once
// The frame around a view of the level: its border, bar, menu and keys.

#include "KvViewportBar.h"
#include "KvViewportPlace.h"

class WViewportFrame : public WWindow
{
    KV_WINDOW_CLASS(WViewportFrame, "Window")
public:
    explicit WViewportFrame(class WLevelFrame* InLevel);
    void OpenWindow(UBOOL bFixed);
    void SetViewport(UViewport* InViewport); // and opens its window
    void UpdateCaption();                    // and buttons, as its mode is
    UBOOL IsCurrent() const;
    APlayerPawn* GetCamera() const { return Viewport ? Viewport->Actor : nullptr; }

    // Its place. Fixed ones have no border, and stand side by side.
    void SetFixed(UBOOL bInFixed);
    void FitInto(const FWindowRect& Area); // the level frame's
    void ComputePositionData(const FWindowRect& Area);
    FViewportPlace Place;

    // What can be chosen for it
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
    void ChangeDepth(INT ColorBytes);

    WLevelFrame* const Level;
    WVFToolBar ToolBar;
    UBOOL bIsFixed = 0;
    std::vector<INT> KeysDown; // that were pressed here, and act when they are let go
    FWindowRect Given = {};    // where FitInto has put it: only the user moves it elsewhere
};
