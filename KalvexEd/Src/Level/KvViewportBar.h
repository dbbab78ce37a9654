#pragma once
// The tool bar of a view: buttons for the render modes, and a context menu with all options.

#include "Bars/KvPictureButton.h"

// A render mode, with its button, caption and Alt shortcut
struct FViewMode
{
    INT Command; // command that the button and the menu row of this render mode send
    INT Mode;    // the render mode that the button selects (EViewMode); 0: it toggles realtime rendering
    const TCHAR *Caption, *ToolTip;
    INT Key = 0; // the digit that chooses the mode together with Alt; 0: none
};
std::span<const FViewMode> GetViewModes(); // the render modes in the order of their buttons
const TCHAR* GetViewCaption(INT Mode);

class WVFToolBar : public WWindow
{
    KV_WINDOW_CLASS(WVFToolBar, "Window")
public:
    explicit WVFToolBar(class WViewportFrame* InFrame);
    void OpenWindow();
    void AdjustButtons(UBOOL InIsFixed); // a fixed view has no title bar, so this bar shows the caption
    void UpdateButtons();

    void OnPaint() override;
    void OnCommand(INT Command) override;
    void OnRightButtonUp(DWORD Flags, INT X, INT Y) override;

private:
    WViewportFrame* const Frame;
    std::vector<std::unique_ptr<WPictureButton>> Buttons;
    UBOOL IsFixed = 0;
};
