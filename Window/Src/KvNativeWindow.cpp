// Passes the toolkit's events to the window's handlers.

#include <QApplication>
#include <QCloseEvent>
#include <QCursor>
#include <QKeyEvent>
#include <QMouseEvent>
#include "KvKeys.h"
#include "KvNative.h"

// Uses the types "dialog" and "tool" for owned windows, because only these stay in front of their owner.
Qt::WindowFlags FNative::GetFlags(const QWidget* Parent, DWORD Style)
{
    if (Style & WS_Child)
        return Qt::Widget;
    if (Style & WS_Popup)
        return Qt::Window | Qt::FramelessWindowHint;
    if (Style & WS_Tool)
        return Qt::Tool;
    if (!Parent)
        return Qt::Window;
    constexpr Qt::WindowFlags Buttons = Qt::WindowTitleHint | Qt::WindowSystemMenuHint |
                                        Qt::WindowMinMaxButtonsHint | Qt::WindowCloseButtonHint;
    return Style & WS_Menu ? Qt::Dialog | Buttons : Qt::Dialog;
}

FNativeWindow::FNativeWindow(QWidget* Parent, DWORD Style) : QWidget(Parent, FNative::GetFlags(Parent, Style))
{
    setFocusPolicy(Style & WS_NoFocus ? Qt::NoFocus : Qt::StrongFocus);
    setAttribute(Qt::WA_ShowWithoutActivating, Style & WS_NoFocus);
    setMouseTracking(true);
    setAttribute(Qt::WA_OpaquePaintEvent, Style & WS_Opaque);
}

// Functions that handle closing, resizing, painting and focusing a window

void FNativeWindow::closeEvent(QCloseEvent* Event)
{
    Event->ignore(); // the handler decides whether the window is destroyed
    FNative::Dispatch(this, Event->type(), [](WWindow& Window) { Window.OnClose(); });
}

void FNativeWindow::resizeEvent(QResizeEvent* Event)
{
    FNative::Dispatch(this, Event->type(), [this](WWindow& Window) { Window.OnSize(0, width(), height()); });
}

void FNativeWindow::paintEvent(QPaintEvent* Event)
{
    FNative::Dispatch(this, Event->type(), [](WWindow& Window) { Window.OnPaint(); });
}

void FNativeWindow::focusInEvent(QFocusEvent* Event)
{
    FNative::Dispatch(this, Event->type(), [](WWindow& Window) { Window.OnSetFocus(); });
}

void FNativeWindow::focusOutEvent(QFocusEvent* Event)
{
    // Reports all pressed keys as released, because another window will receive the real releases.
    for (const auto& [ScanCode, Key] : std::exchange(KeysDown, {}))
        FNative::Dispatch(this, Event->type(), [Key = Key](WWindow& Window) { Window.OnKeyUp(Key); });
    SetMouseCapture(0);
    FNative::Dispatch(this, Event->type(), [](WWindow& Window) { Window.OnKillFocus(); });
}

// Functions that handle keyboard events

// Returns whether a key can be a command of the main window: a function key, or a key with Ctrl. Others, such
// as Delete, apply only to the window in which they are pressed.
bool FNative::IsCommandKey(const QKeyEvent& Event)
{
    const INT Key = GetKeyCode(Event);
    if (Key == WK_Shift || Key == WK_Ctrl || Key == WK_Alt)
        return false;
    return Event.modifiers() & Qt::ControlModifier ||
           (Event.key() >= Qt::Key_F1 && Event.key() <= Qt::Key_F35);
}

// Sends a key event to the owner of a top-level window, such as the program's main window. Called for keys
// that the window itself doesn't use. Only presses of command keys are sent, such as F5 or Ctrl+S, and none while a
// modal dialog is open. All releases are sent, because the user can release Ctrl before the other key.
void FNative::PassKeyToOwner(QWidget* Window, QKeyEvent* Event)
{
    QWidget* Owner = Window->parentWidget();
    if (Owner && (Event->type() == QEvent::KeyRelease || IsCommandKey(*Event)) &&
        !QApplication::activeModalWidget())
        QCoreApplication::sendEvent(Owner, Event);
}

bool FNativeWindow::focusNextPrevChild(bool Next)
{
    // Tab moves the focus between the window's controls. In a window without controls it is a normal key.
    return focusWidget() != this && QWidget::focusNextPrevChild(Next);
}

struct FAccent
{
    INT Key;        // the dead key, as the toolkit names it
    char16_t Added; // the accent as a part of a letter
    char16_t Alone; // what the dead key and a space type together
};
static constexpr FAccent Accents[] = {
    {Qt::Key_Dead_Grave, 0x300, u'`'},      {Qt::Key_Dead_Acute, 0x301, u'\''},
    {Qt::Key_Dead_Circumflex, 0x302, u'^'}, {Qt::Key_Dead_Tilde, 0x303, u'~'},
    {Qt::Key_Dead_Diaeresis, 0x308, u'"'},  {Qt::Key_Dead_Abovering, 0x30A, 0xB0},
    {Qt::Key_Dead_Cedilla, 0x327, 0xB8}};

// Returns the characters that a key types. A dead key types none, but adds its accent to the next letter. The toolkit
// does this only for windows that accept input methods. An input method could take the keys of a player who walks.
QString FNativeWindow::GetTyped(const QKeyEvent& Event)
{
    for (const FAccent& Each : Accents)
        if (Each.Key == Event.key())
        {
            // The key of the console is a dead key on some keyboards. It mustn't change the first letter of a command.
            Accent = GetKeyCode(Event) == WK_Backquote ? nullptr : &Each;
            return QString();
        }
    const QString Text = Event.text();
    const FAccent* Added =
        Text.isEmpty() ? nullptr : std::exchange(Accent, nullptr); // Shift keeps the accent
    if (!Added)
        return Text;
    if (Text == u" ")
        return QString(QChar(Added->Alone));
    const QString Letter = (Text + QChar(Added->Added)).normalized(QString::NormalizationForm_C);
    return Letter.size() == 1 ? Letter : Text;
}

void FNativeWindow::keyPressEvent(QKeyEvent* Event)
{
    UBOOL Handled = 1;
    // A key that is held stays the same key, although the toolkit's code can change: see keyReleaseEvent.
    const auto Held = Event->isAutoRepeat() ? KeysDown.find(Event->nativeScanCode()) : KeysDown.end();
    const UBOOL IsRepeat = Held != KeysDown.end();
    if (const INT Key = IsRepeat ? Held->second : GetKeyCode(*Event))
    {
        // KeysDown lists the pressed keys whose release this window will receive. A key that another window
        // has passed on isn't added, because that other window receives its release, and passes it on, too.
        if (Event->spontaneous())
            KeysDown[Event->nativeScanCode()] = Key;
        Handled = FNative::Dispatch(this, Event->type(),
                                    [=](WWindow& Window)
                                    { IsRepeat ? Window.OnKeyRepeat(Key) : Window.OnKeyDown(Key); });
    }
    for (const QChar Character : GetTyped(*Event))
        if (Character.isPrint()) // Delete and other keys send control characters
            FNative::Dispatch(this, Event->type(),
                              [&](WWindow& Window) { Window.OnChar(Character.unicode()); });
    Event->setAccepted(Handled);
    if (!Handled && isWindow())
        FNative::PassKeyToOwner(this, Event);
}

void FNativeWindow::keyReleaseEvent(QKeyEvent* Event)
{
    if (Event->isAutoRepeat())
        return;
    // Reports the release with the same key code as the press, which KeysDown has stored. The toolkit's code
    // can change while the key is held. For example, the user presses 4 on the number pad, then Shift, and
    // releases the 4. The toolkit now reports a release of the cursor key Left.
    const auto Held = KeysDown.find(Event->nativeScanCode());
    const INT Key = Held != KeysDown.end() ? Held->second : GetKeyCode(*Event);
    if (Held != KeysDown.end())
        KeysDown.erase(Held);
    Event->setAccepted(FNative::Dispatch(this, Event->type(), [&](WWindow& Window) { Window.OnKeyUp(Key); }));
    if (!Event->isAccepted() && isWindow())
        FNative::PassKeyToOwner(this, Event);
}

// Functions that handle mouse events

static_assert(INT(MOUSE_Left) == Qt::LeftButton && INT(MOUSE_Right) == Qt::RightButton &&
              INT(MOUSE_Middle) == Qt::MiddleButton);
constexpr DWORD AllButtons = MOUSE_Left | MOUSE_Right | MOUSE_Middle;

static DWORD GetMouseFlags(const QMouseEvent& Event)
{
    return (Event.buttons().toInt() & AllButtons) |
           (Event.modifiers() & Qt::ShiftModifier ? DWORD(MOUSE_Shift) : 0) |
           (Event.modifiers() & Qt::ControlModifier ? DWORD(MOUSE_Ctrl) : 0);
}

void FNativeWindow::HandleButton(QMouseEvent* Event, void (WWindow::*Handler)(DWORD, DWORD, INT, INT))
{
    const QPoint Point = Event->position().toPoint();
    if (const DWORD Button = Event->button() & AllButtons)
        FNative::Dispatch(this, Event->type(),
                          [&](WWindow& Window)
                          { (Window.*Handler)(Button, GetMouseFlags(*Event), Point.x(), Point.y()); });
}

void FNativeWindow::mousePressEvent(QMouseEvent* Event)
{
    HandleButton(Event, &WWindow::OnButtonDown);
}

void FNativeWindow::mouseReleaseEvent(QMouseEvent* Event)
{
    HandleButton(Event, &WWindow::OnButtonUp);
}

void FNativeWindow::wheelEvent(QWheelEvent* Event)
{
    // A touchpad reports fractions of a mouse wheel's step. Adds them up, and reports only whole steps to the
    // window.
    WheelRemainder += Event->angleDelta().y();
    const INT Steps = WheelRemainder / QWheelEvent::DefaultDeltasPerStep;
    WheelRemainder %= QWheelEvent::DefaultDeltasPerStep;
    Event->setAccepted(
        FNative::Dispatch(this, Event->type(), [&](WWindow& Window) { Window.OnMouseWheel(Steps); }));
}

void FNativeWindow::mouseMoveEvent(QMouseEvent* Event)
{
    if (HasCapture)
        return HandleCapturedMove();
    const QPoint Point = Event->position().toPoint();
    FNative::Dispatch(this, Event->type(),
                      [&](WWindow& Window)
                      { Window.OnMouseMove(GetMouseFlags(*Event), Point.x(), Point.y()); });
}

// Reports the relative movement of the captured mouse. The user can move the mouse without limit, because
// this function moves the pointer back to the window's centre before it reaches the border. This jump isn't
// reported as a movement.
//
// Reads the pointer's current position, because that of an event can be from before the jump. Uses screen
// coordinates, because the window itself can move.
void FNativeWindow::HandleCapturedMove()
{
    const QPoint Point = QCursor::pos(), Middle = mapToGlobal(rect().center());
    const QPoint Movement = Point - MousePosition;
    MousePosition = Point;
    if (std::abs(Point.x() - Middle.x()) > width() / 4 || std::abs(Point.y() - Middle.y()) > height() / 4)
    {
        QCursor::setPos(Middle);
        MousePosition = Middle;
    }
    if (!Movement.isNull())
        FNative::Dispatch(this, QEvent::MouseMove,
                          [&](WWindow& Window) { Window.OnRelativeMouseMove(Movement.x(), Movement.y()); });
}

void FNativeWindow::SetMouseCapture(UBOOL Capture)
{
    // Doesn't capture the mouse outside of the window, where the user may be dragging its border. A
    // full-screen window is an exception: it has no border, and the mouse may be outside only because the
    // window is still growing.
    const QPoint Point = QCursor::pos();
    if (Capture == HasCapture || (Capture && !isFullScreen() && !rect().contains(mapFromGlobal(Point))))
        return;
    HasCapture = Capture;
    if (!Capture)
    {
        releaseMouse();
        if (!isFullScreen())
            QCursor::setPos(PositionBeforeCapture);
        return;
    }
    MousePosition = PositionBeforeCapture = Point;
    grabMouse(Qt::BlankCursor);
}
