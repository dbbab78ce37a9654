#pragma once
// A button that shows one of two pictures, as its owner says. A click sends WC_Click to it, with the button's number.

#include "Frame/KvEditorFrame.h"

// A part of a strip of pictures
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
    void OpenWindow(); // after SetUp
    void SetOn(UBOOL bInOn);
    UBOOL IsOn() const { return bOn; }

    void OnPaint() override;
    void OnLeftButtonDown(DWORD Flags, INT X, INT Y) override;

private:
    FPictureCell Off = {}, On = {};
    FString ToolTip;
    UBOOL bOn = 0;
    UBOOL bHasBeenSetup = 0;
};
