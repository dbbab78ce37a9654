#pragma once
// Controls. They report only the user's actions, never changes made by the program.

#include "KvDelegate.h"
#include "KvPaint.h"

// Additional style bits. The comments name the controls to which a bit applies.
enum EControlStyle : DWORD
{
    CONTROL_Hidden = 0x100,
    CONTROL_Disabled = 0x200,
    CONTROL_Default = 0x400,     // button: Enter presses it, whatever control has the focus
    CONTROL_Radio = 0x800,       // check box: looks and acts like a radio button
    CONTROL_MultiLine = 0x2000,  // edit field: has several lines
    CONTROL_ReadOnly = 0x4000,   // edit field: the user can't change the text
    CONTROL_Centred = 0x8000,    // label: the text is centred
    CONTROL_OneLine = 0x10000,   // label: the text stays on a single line
    CONTROL_Picture = 0x20000,   // button, check box: flat, with a picture set by SetBitmap
    CONTROL_NoTabStop = 0x40000, // any control: doesn't take the keyboard focus when clicked
    CONTROL_Vertical = 0x80000,  // scroll bar, track bar: vertical instead of horizontal
    CONTROL_Button = 0x100000,   // check box: looks like a push button that stays pressed
};

// A control inside of its owner's window, such as a button. The control appears when OpenWindow is called. A
// dialog does this itself for each item in its table. If the program has made a control object with the
// item's number, the dialog uses this object for the item.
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
    virtual void NotifyOwner(); // notifies the owner of a click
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

class WINDOW_API WTrackBar : public WControl
{
    KV_WINDOW_CLASS(WTrackBar, "Window")
public:
    using WControl::WControl;

    void SetRange(INT Min, INT Max);
    void SetTicFreq(INT Steps);
    void SetPos(INT Pos);
    INT GetPos();

    FDelegate ChangeDelegate; // called when the user moves the thumb, also during a drag

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};

// A scroll bar with 32-bit positions.
class WINDOW_API WScrollBar : public WControl
{
    KV_WINDOW_CLASS(WScrollBar, "Window")
public:
    using WControl::WControl;

    void SetRange(INT Min, INT Max);   // first and last position; if equal, the scroll bar is disabled
    void SetSteps(INT Line, INT Page); // steps for a click on an arrow, and for a click beside the thumb
    void SetPos(INT Pos);              // sets the position, clamped to the range
    INT GetPos();

    FDelegate ChangeDelegate; // called when the user moves the thumb, also during a drag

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
