#pragma once
// What stands in windows and dialogs. Controls report only what the user does, never what the program sets.

#include "KvDelegate.h"
#include "KvPaint.h"

// Further bits of a control's style
enum EControlStyle : DWORD
{
    CONTROL_Hidden = 0x100,
    CONTROL_Disabled = 0x200,
    CONTROL_Default = 0x400,     // button: Enter presses it, wherever the focus is
    CONTROL_Radio = 0x800,       // check box: one of those beside it
    CONTROL_ThreeState = 0x1000, // check box: may be undecided
    CONTROL_MultiLine = 0x2000,  // edit
    CONTROL_ReadOnly = 0x4000,   // edit
    CONTROL_Centred = 0x8000,    // label
    CONTROL_OneLine = 0x100000,  // label
    CONTROL_Picture = 0x40000,   // button, check box: a picture on a flat button, set with SetBitmap
    CONTROL_NoFocus = 0x80000,   // a click leaves the focus where it is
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

class WINDOW_API WGroupBox : public WControl
{
    KV_WINDOW_CLASS(WGroupBox, "Window")
public:
    using WControl::WControl;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};

// Without a delegate, a click goes to the owner as command WC_Click.
class WINDOW_API WButton : public WControl
{
    KV_WINDOW_CLASS(WButton, "Window")
public:
    WButton(WWindow* InOwner, INT InId, FDelegate InClickDelegate = {});

    void SetBitmap(const CBitmap& Bitmap);

    FDelegate ClickDelegate;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
    static void ReportClicks(void* Native);

private:
    void Report();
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

enum ECheckState : INT
{
    CHECK_Off,
    CHECK_On,
    CHECK_Undecided
};

// Without a delegate, a click goes to the owner as the command of the box's own number, and always a right one as
// WC_RightClick.
class WINDOW_API WCheckBox : public WControl
{
    KV_WINDOW_CLASS(WCheckBox, "Window")
public:
    WCheckBox(WWindow* InOwner, INT InId, FDelegate InClickDelegate = {});

    void SetCheck(INT State);
    INT IsChecked();
    void SetBitmap(const CBitmap& Bitmap);

    FDelegate ClickDelegate;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;

private:
    void Report();
};

class WINDOW_API WEdit : public WControl
{
    KV_WINDOW_CLASS(WEdit, "Window")
public:
    using WControl::WControl;

    void SetSelection(INT Start, INT End); // an End of -1 is that of the text

    FDelegate ChangeDelegate;

protected:
    void* CreateNative(void* Parent, DWORD Style) override;
};

class WINDOW_API WListBox : public WControl
{
    KV_WINDOW_CLASS(WListBox, "Window")
public:
    using WControl::WControl;

    INT AddString(const TCHAR* Text); // returns its place
    void Empty();
    INT GetCount();
    FString GetString(INT Index);
    INT FindString(const TCHAR* Start); // the first that begins so, or INDEX_NONE
    INT GetCurrent();                   // or INDEX_NONE
    void SetCurrent(INT Index);

    FDelegate SelectionChangeDelegate;
    FDelegate DoubleClickDelegate;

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
