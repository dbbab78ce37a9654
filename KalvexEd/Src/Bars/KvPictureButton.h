#pragma once
// A button with one picture for "on" and one for "off"; its owner sets the state. A click sends WC_Click with
// the button's number to the owner.

#include "Frame/KvEditorFrame.h"

// The place of one picture within a bitmap that contains several pictures
struct FPictureCell
{
    CBitmap Strip;
    FWindowRect Part;
};

class WPictureButton : public WControl
{
    KV_WINDOW_CLASS(WPictureButton, "Window")
public:
    using WControl::WControl;
    void SetUp(const TCHAR* InToolTip, const FPictureCell& InOff, const FPictureCell& InOn);
    void OpenWindow(); // creates the button on the screen; call SetUp first
    void SetOn(UBOOL IsNowOn);
    UBOOL IsOn() const { return bOn; }

    void OnPaint() override;
    void OnLeftButtonDown(DWORD Flags, INT X, INT Y) override;

private:
    FPictureCell Off = {}, On = {};
    FString ToolTip;
    UBOOL bOn = 0;
    UBOOL bHasBeenSetup = 0;
};
