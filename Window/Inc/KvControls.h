#pragma once
// Controls. They report only the user's actions, never changes made by the program.

#include "KvDelegate.h"
#include "KvPaint.h"

// Options for the look and behaviour of a control, in addition to those in EWindowStyle. Each comment first
// names the kinds of control that have the option.
enum EControlStyle : DWORD
{
    CONTROL_Hidden = 0x100,
    CONTROL_Disabled = 0x200,
    CONTROL_Default = 0x400,     // for a button: Enter presses it, whatever control has the focus
    CONTROL_Radio = 0x800,       // for a check box: makes it look and act like a radio button
    CONTROL_MultiLine = 0x2000,  // for an edit field: allows several lines
    CONTROL_ReadOnly = 0x4000,   // for an edit field: prevents the user from changing the text
    CONTROL_Centred = 0x8000,    // for a label: centres the text
    CONTROL_OneLine = 0x10000,   // for a label: keeps the text on a single line
    CONTROL_Picture = 0x20000,   // for a button or check box: makes it flat, with a picture set by SetBitmap
    CONTROL_NoTabStop = 0x40000, // with CONTROL_Picture: the Tab key doesn't move the focus to the control
    CONTROL_Vertical = 0x80000,  // for a scroll bar or track bar: makes it vertical instead of horizontal
    CONTROL_Button = 0x100000,   // for a check box: makes it look like a push button that stays pressed
};

// A control inside of its owner's window, such as a button. The control appears when OpenWindow is called.
//
// A dialog (WDialog) calls OpenWindow itself for its controls. They are described in a table, each with a
// number. To access one of them from the program, create a WControl object with the same number before the
// dialog opens. The dialog then uses this object.
class WINDOW_API WControl : public WWindow
{
public:
    explicit WControl(WWindow* InOwner, INT InId = 0); // InId is the control's number; 0 chooses a free one
    ~WControl() override;

    void OpenWindow(const TCHAR* Text = TEXT(""), DWORD Style = 0);

    const INT ControlId;
};

class WINDOW_API WLabel : public WControl
{
    KV_WINDOW_CLASS(WLabel, "Window")
public:
    using WControl::WControl;

    void SetBitmap(const CBitmap& Bitmap); // shows a picture in place of the label's text

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};

// A single-line label, such as the caption of a field
class WINDOW_API WCustomLabel : public WLabel
{
    KV_WINDOW_CLASS(WCustomLabel, "Window")
public:
    using WLabel::WLabel;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};

class WINDOW_API WGroupBox : public WControl
{
    KV_WINDOW_CLASS(WGroupBox, "Window")
public:
    using WControl::WControl;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};

enum ECheckState : INT
{
    CHECK_Off,
    CHECK_On,
    CHECK_Undecided // neither on nor off; only for check boxes
};

// A push button. Without a delegate, a click sends the command WC_Click to the owner.
class WINDOW_API WButton : public WControl
{
    KV_WINDOW_CLASS(WButton, "Window")
public:
    WButton(WWindow* InOwner, INT InId, FDelegate InClickDelegate = {});

    void SetBitmap(const CBitmap& Bitmap);
    void SetCheck(INT State); // sets the state of a toggle button; turns a plain button into one
    INT IsChecked();

    FDelegate ClickDelegate;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
    static void ConnectClicks(void* Native);
    virtual void NotifyOwner();
};

// A button filled by a picture, with the caption above it
class WINDOW_API WBitmapButton : public WButton
{
    KV_WINDOW_CLASS(WBitmapButton, "Window")
public:
    WBitmapButton(WWindow* InOwner, INT InId, FDelegate InClickDelegate = {}, DWORD InTextColor = 0xFFFFFF);

    void SetBitmap(const CBitmap& InBitmap);

    CBitmap Bitmap;
    const DWORD TextColor;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};

// A check box or radio button. Without a delegate, a click sends the control's own number to the owner as a
// command. A right click always sends WC_RightClick. Clicks toggle between on and off; only the program can
// set the undecided state.
class WINDOW_API WCheckBox : public WButton
{
    KV_WINDOW_CLASS(WCheckBox, "Window")
public:
    using WButton::WButton;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
    void NotifyOwner() override;
};

class WINDOW_API WEdit : public WControl
{
    KV_WINDOW_CLASS(WEdit, "Window")
public:
    using WControl::WControl;

    void SetSelection(INT Start, INT End); // selects characters; an End of -1 stands for the end of the text
    void ScrollCaret();                    // scrolls the caret into view

    FDelegate ChangeDelegate;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};

// A control with a thumb that the user moves along a range
class WINDOW_API WSlider : public WControl
{
    KV_WINDOW_CLASS(WSlider, "Window")
public:
    using WControl::WControl;

    void SetRange(INT Min, INT Max);
    void SetPos(INT Pos); // sets the position, clamped to the range
    INT GetPos();

    FDelegate ChangeDelegate; // called when the user moves the thumb, also during a drag
};

class WINDOW_API WTrackBar : public WSlider
{
    KV_WINDOW_CLASS(WTrackBar, "Window")
public:
    using WSlider::WSlider;

    void SetTicFreq(INT Steps);

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};

// A scroll bar with 32-bit positions.
class WINDOW_API WScrollBar : public WSlider
{
    KV_WINDOW_CLASS(WScrollBar, "Window")
public:
    using WSlider::WSlider;

    void SetRange(INT Min, INT Max);   // first and last position; if equal, the scroll bar is disabled
    void SetSteps(INT Line, INT Page); // steps for a click on an arrow, and for a click beside the thumb

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};

class WINDOW_API WVScrollBar : public WScrollBar
{
    KV_WINDOW_CLASS(WVScrollBar, "Window")
public:
    using WScrollBar::WScrollBar;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};

class WINDOW_API WProgressBar : public WControl
{
    KV_WINDOW_CLASS(WProgressBar, "Window")
public:
    using WControl::WControl;

    void SetRange(INT Min, INT Max);
    void SetPos(INT Pos);

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};
