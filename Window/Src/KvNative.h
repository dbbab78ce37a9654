#pragma once
// The interface between this library's window classes and the GUI toolkit.

#include <map>
#include <QColor>
#include <QDialog>
#include <QEvent>
#include <QMainWindow>
#include <QMdiSubWindow>
#include <QPointer>
#include <QString>
#include <QWidget>
#include "KvPaint.h"

// Starts the GUI toolkit if it isn't running.
void StartToolkit();
void StartWindowManager();

inline QString ToNativeText(const TCHAR* Text)
{
    return QString::fromUtf16(Text);
}
inline FString FromNativeText(const QString& Text)
{
    return FString(INT(Text.size()), reinterpret_cast<const TCHAR*>(Text.utf16()));
}

// A command that PumpMessages will handle
class FPostedCommand : public QEvent
{
public:
    FPostedCommand(INT InCommand, INT InValue) : QEvent(EventType), Command(InCommand), Value(InValue) {}
    FPostedCommand* clone() const override { return new FPostedCommand(Command, Value); }

    static constexpr Type EventType = User;
    const INT Command, Value;
};

INT GetKeyCode(const QKeyEvent& Event); // returns the engine's code of a key, or 0 if it has none
QFont GetNativeFont(EWindowFont Font);

inline QColor ToNativeColor(DWORD Color)
{
    return QColor(Color & 0xFF, Color >> 8 & 0xFF, Color >> 16 & 0xFF);
}

struct FNative
{
    static QWidget* Get(const WWindow& Window) { return static_cast<QWidget*>(Window.Native); }
    static QWidget* GetFrame(const WWindow& Window); // the window's outer widget, with the menu or border
    static Qt::WindowFlags GetFlags(const QWidget* Parent, DWORD Style);
    static void PutIntoFrame(QWidget* Widget, QWidget* Parent, DWORD Style);
    static QWidget* Get(FWindowHandle Handle); // returns a window's widget, or null if it was destroyed
    static const QImage* Get(const CBitmap& Bitmap) { return static_cast<const QImage*>(Bitmap.Image.get()); }
    static CBitmap MakeBitmap(QImage&& Image);
    static WWindow* Find(const QWidget* Widget);
    static WWindow* FindChildWindow(const QWidget* Widget);

    static bool IsCommandKey(const QKeyEvent& Event); // whether a key is passed on to the main window
    static void PassKeyToOwner(QWidget* Window, QKeyEvent* Event);

    // Exceptions must not pass through the toolkit. They are stored, no further handler runs, and
    // PumpMessages throws them again.
    static UBOOL IsHandlerRunning();
    static void CatchErrors(const std::function<void()>& Handler);

    // Calls Handler with the window object that belongs to Widget. Does nothing if this object doesn't exist
    // any more. If Handler throws an exception, stores it, because exceptions must not pass through the
    // toolkit. PumpMessages throws it again later. Returns whether the event was handled.
    using FHandler = std::function<void(WWindow& Window)>;
    static UBOOL Dispatch(const QWidget* Widget, INT Event, const FHandler& Handler);

    // Calls a handler of a window's object, and lets its exceptions pass to the caller. Use this when the
    // program itself calls the handler, as SendCommand does. When the toolkit calls it, use Dispatch, because
    // exceptions must not pass through the toolkit.
    static UBOOL CallHandler(WWindow& Window, INT Value, const FHandler& Handler);
    static void ThrowCaughtError();

    static QPoint GetMousePosition(); // returns the mouse's position on the screen

    static void RemoveFromList(TArray<WWindow*>& Windows, WWindow* Window);
    static void ForgetFocus(QWidget* Widget);
    // Returns the window in which the user works: the active one or, right after one was closed, the next one. Returns
    // null if he works in another program.
    static QWidget* GetActiveWindow();
    // The window that the desktop is about to activate, because the active one was closed
    static inline QPointer<QWidget> NextActiveWindow;
    static void Hide(QWidget* Widget);
    // Shows a message box or file dialog until the user closes it. The desktop then activates its owner.
    static void RunMessage(QDialog& Dialog);
    static void Discard(QWidget* Widget);
    static void DeleteDestroyedWindows();
};

// A frame is a widget around the widget of a window. It adds a menu bar to a top-level window, or a border
// with a title bar to a child window. TBase is the toolkit's class for the one or the other.
template<class TBase>
class TNativeFrame : public TBase
{
public:
    using TBase::TBase;
    static inline const char* const FrameProperty = "KvFrame";

protected:
    bool event(QEvent* Event) override;
    void closeEvent(QCloseEvent* Event) override;
    void keyPressEvent(QKeyEvent* Event) override;
    void mousePressEvent(QMouseEvent* Event) override;
    QWidget* GetInner();
};
using FNativeFrame = TNativeFrame<QMainWindow>;
using FNativeChildFrame = TNativeFrame<QMdiSubWindow>;

// The toolkit's widget for a window that isn't a control, such as a dialog or a view of the level. Passes all
// events to the handlers of the window's WWindow object.
class FNativeWindow : public QWidget
{
public:
    FNativeWindow(QWidget* Parent, DWORD Style);

    void SetMouseCapture(UBOOL Capture);
    // Called when the window is destroyed. The program can then delete the window's WWindow object, while
    // this widget may exist a little longer. Derived classes drop their pointers to that object here.
    virtual void Detach() {}

protected:
    bool event(QEvent* Event) override;
    void closeEvent(QCloseEvent* Event) override;
    void resizeEvent(QResizeEvent* Event) override;
    void paintEvent(QPaintEvent* Event) override;
    void focusInEvent(QFocusEvent* Event) override;
    void focusOutEvent(QFocusEvent* Event) override;
    bool focusNextPrevChild(bool Next) override;
    void keyPressEvent(QKeyEvent* Event) override;
    void keyReleaseEvent(QKeyEvent* Event) override;
    void mouseMoveEvent(QMouseEvent* Event) override;
    void mousePressEvent(QMouseEvent* Event) override;
    void mouseReleaseEvent(QMouseEvent* Event) override;
    void wheelEvent(QWheelEvent* Event) override;

private:
    void HandleButton(QMouseEvent* Event, void (WWindow::*Handler)(DWORD, DWORD, INT, INT));
    void HandleCapturedMove();
    QString GetTyped(const QKeyEvent& Event);

    std::map<DWORD, INT> KeysDown;          // pressed keys by scan code
    const struct FAccent* Accent = nullptr; // the accent of a dead key, for the next letter
    UBOOL HasCapture = 0;
    QPoint MousePosition, PositionBeforeCapture;
    // The mouse wheel's movement since its last full notch. It is added to the next movement, because
    // touchpads report fractions of a notch.
    INT WheelRemainder = 0;
};
