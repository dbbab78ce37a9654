#pragma once
// What stands in windows and dialogs. Controls report only what the user does, never what the program sets.

#include "KvDelegate.h"
#include "KvPaint.h"

// Further bits of a control's style
enum EControlStyle : DWORD
{
    CONTROL_Hidden = 0x100,
    CONTROL_Disabled = 0x200,
    CONTROL_Default = 0x400,    // button: Enter presses it, wherever the focus is
    CONTROL_Radio = 0x800,      // check box: one of those beside it
    CONTROL_MultiLine = 0x2000, // edit
    CONTROL_ReadOnly = 0x4000,  // edit
    CONTROL_Centred = 0x8000,   // label
    CONTROL_OneLine = 0x10000,  // label
    CONTROL_Picture = 0x20000,  // button, check box: a picture on a flat button, set with SetBitmap
    CONTROL_NoFocus = 0x40000,  // a click leaves the keys where they are
    CONTROL_Vertical = 0x80000, // scroll bar, track bar
    CONTROL_Button = 0x100000,  // check box: looks like a button that stays pressed
};

// A control lies in the window that owns it. In a dialog it takes the item of its number, and needn't be opened.
class WINDOW_API WControl : public WWindow
{
public:
    explicit WControl(WWindow* InOwner, INT InId = 0); // without a number it gets one of its own
    ~WControl() override;

    void OpenWindow(const TCHAR* Text = TEXT(""), DWORD Style = 0);

    const INT ControlId;
};

class WINDOW_API WLabel : public WControl
{
    KV_WINDOW_CLASS(WLabel, "Window")
public:
    using WControl::WControl;

    void SetBitmap(const CBitmap& Bitmap); // in place of the text

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};

// A label in one line, such as the one before a field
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
    CHECK_Undecided // check boxes only
};

// Without a delegate, a click goes to the owner as command WC_Click.
class WINDOW_API WButton : public WControl
{
    KV_WINDOW_CLASS(WButton, "Window")
public:
    WButton(WWindow* InOwner, INT InId, FDelegate InClickDelegate = {});

    void SetBitmap(const CBitmap& Bitmap);
    void SetCheck(INT State); // a plain button stays down after every other click from now on
    INT IsChecked();

    FDelegate ClickDelegate;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
    static void ReportClicks(void* Native);
    virtual void Report(); // to the owner
};

// A button whose picture fills it, with the caption on top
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

// Without a delegate, a click goes to the owner as the command of the box's own number, and always a right one as
// WC_RightClick. A click leads from off to on, and else to off: nobody can make a box undecided but the program.
class WINDOW_API WCheckBox : public WButton
{
    KV_WINDOW_CLASS(WCheckBox, "Window")
public:
    using WButton::WButton;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
    void Report() override;
};

class WINDOW_API WEdit : public WControl
{
    KV_WINDOW_CLASS(WEdit, "Window")
public:
    using WControl::WControl;

    void SetSelection(INT Start, INT End); // an End of -1 is that of the text
    void ScrollCaret();                    // to where it can be seen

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

    FDelegate ChangeDelegate; // while it is dragged, too

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};

// Leads through something larger than what is shown. Places have all 32 bits.
class WINDOW_API WScrollBar : public WControl
{
    KV_WINDOW_CLASS(WScrollBar, "Window")
public:
    using WControl::WControl;

    void SetRange(INT Min, INT Max);   // the first and the last place; without a way between them it is grey
    void SetSteps(INT Line, INT Page); // what the arrows go, and what a click beside the thumb does
    void SetPos(INT Pos);              // the nearest one in its range
    INT GetPos();

    FDelegate ChangeDelegate; // while it is dragged, too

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
