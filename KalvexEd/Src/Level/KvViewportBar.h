#pragma once
// The bar of a view: buttons for what it shows, and a menu of all that can be chosen for it.

#include "Bars/KvPictureButton.h"

// What a view can show: a button, a caption, and a key with Alt
struct FViewMode
{
    INT Command; // of the button and the menu's row
    INT Mode;    // 0: none, the button lets it run by itself
    const TCHAR *Caption, *ToolTip;
    INT Key;
};
std::span<const FViewMode> GetViewModes(); // those with buttons, in their order
const TCHAR* GetViewCaption(INT Mode);

class WVFToolBar : public WWindow
{
    KV_WINDOW_CLASS(WVFToolBar, "Window")
public:
    explicit WVFToolBar(class WViewportFrame* InFrame);
    void OpenWindow();
    void AdjustButtons(UBOOL bInFixed); // a view without a border has its caption here
    void UpdateButtons();

    void OnPaint() override;
    void OnCommand(INT Command) override;
    void OnRightButtonUp(DWORD Flags, INT X, INT Y) override;

private:
    WViewportFrame* const Frame;
    std::vector<std::unique_ptr<WPictureButton>> Buttons;
    UBOOL bFixed = 0;
};
