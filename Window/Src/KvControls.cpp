/*
 * Implements the basic controls: labels, group boxes, buttons, check boxes and edit fields. A
 * control enters its owner's list when it is constructed, and gets its native widget later, in
 * OpenWindow, where CreateNative chooses the Qt class from the style flags. Later calls find out
 * from the widget's class what it supports. A click runs the button's ClickDelegate, which by
 * default sends a command to the owner window.
 */
#include <QCheckBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>
#include "KvControls.h"
#include "KvConnect.h"
#include "KvNative.h"
#include "KvNativePictureButton.h"

// Functions of WControl, the base class of all controls

static INT GetFreeId(const WWindow& Owner)
{
    // The first number for controls that the program hasn't numbered itself. The program's own numbers are
    // smaller, so the two kinds can't clash.
    constexpr INT FirstId = 0x10000;
    // Controls with numbers of their own count too: if the owner already has two controls of any
    // kind, the result is 0x10002.
    return FirstId + Owner.Controls.Num();
}

// The owner must not be null, because its list is accessed here. The number 0 requests a generated
// one, so no control can have 0 as its number.
WControl::WControl(WWindow* InOwner, INT InId)
    : WWindow(NAME_None, InOwner)
    , ControlId(InId ? InId : GetFreeId(*InOwner))
{
    OwnerWindow->Controls.AddItem(this);
}

WControl::~WControl()
{
    // Keeps GetControl from finding a deleted control. OwnerWindow must be null or still point to
    // an existing window here.
    if (OwnerWindow)
        OwnerWindow->Controls.RemoveItem(this);
}

void WControl::OpenWindow(const TCHAR* Text, DWORD Style)
{
    checkthat(OwnerWindow);
    // The control starts without a size, so it stays invisible until it is moved to its place. The
    // owner's native window has to exist already, because its handle becomes the parent.
    PerformCreateWindowEx(Text, Style | WS_Child, 0, 0, 0, 0, OwnerWindow->hWnd);
    FNative::Get(*this)->setProperty("Id", ControlId);
    EnableWindow(!(Style & CONTROL_Disabled));
    Show(!(Style & CONTROL_Hidden));
}

WControl* WWindow::GetControl(INT Id)
{
    // If several controls share a number, the one that was created first is returned.
    for (WControl* Control : Controls)
        if (Control->ControlId == Id)
            return Control;
    return nullptr;
}

// Functions of labels and group boxes

void* WLabel::CreateNative(void* Parent, DWORD Style)
{
    QLabel* Label = new QLabel(AsParent(Parent));
    // Shows characters such as "<b>" as they are, where Qt would otherwise detect and apply rich
    // text.
    Label->setTextFormat(Qt::PlainText);
    Label->setWordWrap(!(Style & CONTROL_OneLine));
    Label->setAlignment(Style & CONTROL_Centred ? Qt::AlignCenter : Qt::AlignVCenter);
    return Label;
}

void* WCustomLabel::CreateNative(void* Parent, DWORD Style)
{
    return WLabel::CreateNative(Parent, Style | CONTROL_OneLine);
}

void* WGroupBox::CreateNative(void* Parent, DWORD Style)
{
    return new QGroupBox(AsParent(Parent));
}

// Functions of push buttons, check boxes and radio buttons

WButton::WButton(WWindow* InOwner, INT InId, FDelegate InClickDelegate)
    : WControl(InOwner, InId)
    , ClickDelegate(InClickDelegate ? InClickDelegate : FDelegate(this, &WButton::NotifyOwner))
{
}

void WButton::NotifyOwner()
{
    // The owner gets WC_Click as the command and the control's number as its value. This runs only
    // for buttons that were constructed without a delegate.
    if (OwnerWindow)
        SendCommand(OwnerWindow->hWnd, WC_Click, ControlId);
}

// A focused button is the dialog's default button, so that Enter presses it. When it loses the focus, this
// class restores the button's original state, which the toolkit would forget.
class FNativeButton : public QPushButton
{
public:
    FNativeButton(QWidget* Parent, bool InDefault) : QPushButton(Parent), IsDefault(InDefault)
    {
        setAutoDefault(true);
        setDefault(IsDefault);
    }

protected:
    void focusOutEvent(QFocusEvent* Event) override
    {
        // The toolkit's own handling has to come first, because it can change the default state
        // that the next line restores.
        QPushButton::focusOutEvent(Event);
        setDefault(IsDefault);
    }

private:
    const bool IsDefault;
};

void* WButton::CreateNative(void* Parent, DWORD Style)
{
    if (Style & CONTROL_Picture)
    {
        QAbstractButton* Picture = new FNativePictureButton(AsParent(Parent), Style);
        ConnectClicks(Picture);
        return Picture;
    }
    QPushButton* Button = new FNativeButton(AsParent(Parent), Style & CONTROL_Default);
    ConnectClicks(Button);
    return Button;
}

void WButton::ConnectClicks(void* Native)
{
    // All kinds of buttons get their clicks connected here. Qt emits "clicked" when a button is
    // clicked, but not when setChecked changes it, so SetCheck doesn't run the delegate.
    Connect(static_cast<QAbstractButton*>(Native), &QAbstractButton::clicked, &WButton::ClickDelegate);
}

void WCheckBox::NotifyOwner()
{
    // Unlike a push button, a check box sends its number as the command itself, with the value 0.
    if (OwnerWindow)
        SendCommand(OwnerWindow->hWnd, ControlId);
}

// A check box or radio button that also reports right clicks.
template<class TButton>
class TCheckButton : public TButton
{
public:
    using TButton::TButton;

protected:
    void mousePressEvent(QMouseEvent* Event) override
    {
        if (Event->button() != Qt::RightButton)
            return TButton::mousePressEvent(Event);
        // The right click isn't passed to the toolkit, so it neither presses nor toggles the
        // button. The cast to WCheckBox below is valid because only WCheckBox::CreateNative
        // creates this class.
        FNative::Dispatch(this, Event->type(),
                          [](WWindow& Window)
                          {
                              if (Window.OwnerWindow)
                                  WWindow::SendCommand(Window.OwnerWindow->hWnd, WC_RightClick,
                                                       static_cast<WCheckBox&>(Window).ControlId);
                          });
    }
    // Skips the undecided state of a check box, which the toolkit would enter from "off".
    void nextCheckState() override
    {
        // Once SetCheck has set the undecided state, QCheckBox includes it in its own cycle of
        // clicks. Here, off leads to on, and both on and undecided lead to off. Other buttons keep
        // the toolkit's behaviour, which lets radio buttons stay on when they are clicked again.
        if constexpr (std::is_same_v<TButton, QCheckBox>)
            this->setCheckState(this->checkState() == Qt::Unchecked ? Qt::Checked : Qt::Unchecked);
        else
            TButton::nextCheckState();
    }
};

void* WCheckBox::CreateNative(void* Parent, DWORD Style)
{
    QAbstractButton* Button;
    // The order of these tests matters if flags are combined: a picture comes before a radio
    // button, and a radio button before a push button that stays down.
    if (Style & CONTROL_Picture)
    {
        Button = new TCheckButton<FNativePictureButton>(AsParent(Parent), Style);
        Button->setCheckable(true);
        // Qt lets only one of the auto-exclusive buttons with the same parent be on, so separate
        // groups need separate parents.
        Button->setAutoExclusive(Style & CONTROL_Radio);
    }
    else if (Style & CONTROL_Radio)
        Button = new TCheckButton<QRadioButton>(AsParent(Parent));
    else if (Style & CONTROL_Button)
    {
        Button = new TCheckButton<QPushButton>(AsParent(Parent));
        Button->setCheckable(true);
    }
    else
        Button = new TCheckButton<QCheckBox>(AsParent(Parent));
    ConnectClicks(Button);
    return Button;
}

void WButton::SetBitmap(const CBitmap& Bitmap)
{
    // The cast gives null for buttons created without CONTROL_Picture, and if there is no native
    // button. The call then has no effect.
    if (auto* Button = dynamic_cast<FNativePictureButton*>(FNative::Get(*this)))
        Button->SetPicture(Bitmap ? *FNative::Get(Bitmap) : QImage());
}

void WButton::SetCheck(INT State)
{
    const TSignalBlockedWidget<QAbstractButton> Button(*this);
    if (!Button)
        return;
    if (QCheckBox* Box = qobject_cast<QCheckBox*>(FNative::Get(*this)))
        Box->setCheckState(State == CHECK_Undecided ? Qt::PartiallyChecked
                           : State == CHECK_On      ? Qt::Checked
                                                    : Qt::Unchecked);
    else
    {
        // Qt ignores setChecked on a button that isn't checkable. From now on, clicks toggle this
        // button too. It has no third state, so CHECK_Undecided turns it off.
        Button->setCheckable(true);
        Button->setChecked(State == CHECK_On);
    }
}

INT WButton::IsChecked()
{
    const TSignalBlockedWidget<QAbstractButton> Button(*this);
    if (!Button)
        return CHECK_Off;
    const QCheckBox* Box = qobject_cast<QCheckBox*>(FNative::Get(*this));
    // This test has to come first, because isChecked also returns true for a partially checked
    // box.
    if (Box && Box->checkState() == Qt::PartiallyChecked)
        return CHECK_Undecided;
    return Button->isChecked() ? CHECK_On : CHECK_Off;
}

// Functions of edit fields

void* WEdit::CreateNative(void* Parent, DWORD Style)
{
    // The two kinds of fields are unrelated Qt classes, so the methods below must ask which one
    // they have.
    if (Style & CONTROL_MultiLine)
    {
        QPlainTextEdit* Edit = new QPlainTextEdit(AsParent(Parent));
        Edit->setReadOnly(Style & CONTROL_ReadOnly);
        Connect(Edit, &QPlainTextEdit::textChanged, &WEdit::ChangeDelegate);
        return Edit;
    }
    QLineEdit* Edit = new QLineEdit(AsParent(Parent));
    Edit->setReadOnly(Style & CONTROL_ReadOnly);
    // QLineEdit emits textEdited only for the user's changes. The signal textChanged, used above
    // for several lines, also covers changes by the program.
    Connect(Edit, &QLineEdit::textEdited, &WEdit::ChangeDelegate);
    return Edit;
}

void WEdit::SetSelection(INT Start, INT End)
{
    const INT Length = GetText().Len();
    // A negative End stands for the end of the text, and a larger one is limited to it. For
    // "Hello", SetSelection(1, -1) sets End to 5 and selects the 4 characters "ello". Start is
    // used unchanged, so it must lie within the text.
    End = End < 0 ? Length : Min(End, Length);
    if (QLineEdit* Line = qobject_cast<QLineEdit*>(FNative::Get(*this)))
        Line->setSelection(Start, End - Start);
    else if (QPlainTextEdit* Edit = qobject_cast<QPlainTextEdit*>(FNative::Get(*this)))
    {
        // This is a copy of the field's cursor. The first setPosition moves both ends of the
        // selection to Start, the second moves only the caret to End, and the field shows nothing
        // of it until setTextCursor.
        QTextCursor Cursor = Edit->textCursor();
        Cursor.setPosition(Start);
        Cursor.setPosition(End, QTextCursor::KeepAnchor);
        Edit->setTextCursor(Cursor);
    }
}

void WEdit::ScrollCaret()
{
    // Does nothing for a single-line field, as QLineEdit keeps its caret in view by itself.
    if (QPlainTextEdit* Edit = qobject_cast<QPlainTextEdit*>(FNative::Get(*this)))
        Edit->ensureCursorVisible();
}
