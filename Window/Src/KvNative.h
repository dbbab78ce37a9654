#pragma once
// Between the window classes and the toolkit.

#include <map>
#include <QColor>
#include <QEvent>
#include <QMainWindow>
#include <QMdiSubWindow>
#include <QString>
#include <QWidget>
#include "KvPaint.h"

// Starts the toolkit, where it isn't running yet.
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

// A command that waits for the pump
class FPostedCommand : public QEvent
{
public:
    FPostedCommand(INT InCommand, INT InValue) : QEvent(Number), Command(InCommand), Value(InValue) {}
    FPostedCommand* clone() const override { return new FPostedCommand(Command, Value); }

    static constexpr Type Number = User;
    const INT Command, Value;
};

INT GetKeyNumber(const QKeyEvent& Event); // 0 for keys that have none
QFont GetNativeFont(EWindowFont Font);

inline QColor ToNativeColor(DWORD Color)
{
    return QColor(Color & 0xFF, Color >> 8 & 0xFF, Color >> 16 & 0xFF);
}

struct FNative
{
    static QWidget* Get(const WWindow& Window) { return static_cast<QWidget*>(Window.Native); }
    static QWidget* GetFrame(const WWindow& Window); // with the menu or the border around it
    static Qt::WindowFlags GetFlags(const QWidget* Parent, DWORD Style);
    static void PutIntoFrame(QWidget* Widget, QWidget* Parent, DWORD Style);
    static QWidget* Get(FWindowHandle Handle); // null for a window that is gone
    static const QImage* Get(const CBitmap& Bitmap) { return static_cast<const QImage*>(Bitmap.Image.get()); }
    static CBitmap MakeBitmap(QImage&& Image);
    static WWindow* Find(const QWidget* Widget);
    static WWindow* FindInside(const QWidget* Widget);

    static bool IsCommandKey(const QKeyEvent& Event); // one that windows hand on to the main window
    static void HandOnKey(QWidget* Window, QKeyEvent* Event);

    // Errors must not pass through the toolkit: the pump throws them on, and until then no other handler runs.
    static UBOOL IsHandling();
    static void KeepErrors(const std::function<void()>& Handler);

    // Calls a handler of the object behind a native window, if there still is one, and keeps its error. Returns
    // whether the event was taken.
    using FHandler = std::function<void(WWindow& Window)>;
    static UBOOL Dispatch(const QWidget* Widget, INT Event, const FHandler& Handler);

    // The same for the program's own calls, which get the error at once.
    static UBOOL Route(WWindow& Window, INT Value, const FHandler& Handler);
    static void ThrowKeptError();

    static void HandleMove(QWidget* Widget);
    static QPoint GetMousePlace(); // on the screen

    static void Forget(TArray<WWindow*>& Windows, WWindow* Window);
    static void ForgetFocus(QWidget* Widget);
    static void Hide(QWidget* Widget);
    static void Discard(QWidget* Widget);
    static void DeleteGoneWindows();
};

// What lies around a window with a menu, or around one with a border in another window
template<class TBase>
class TNativeFrame : public TBase
{
public:
    using TBase::TBase;
    static inline const char* const Mark = "KvFrame";

protected:
    bool event(QEvent* Event) override;
    void closeEvent(QCloseEvent* Event) override;
    void moveEvent(QMoveEvent* Event) override;
    void keyPressEvent(QKeyEvent* Event) override;
    void mousePressEvent(QMouseEvent* Event) override;
    QWidget* GetInner();
};
using FNativeFrame = TNativeFrame<QMainWindow>;
using FNativeChildFrame = TNativeFrame<QMdiSubWindow>;

// A window without content of its own
class FNativeWindow : public QWidget
{
public:
    FNativeWindow(QWidget* Parent, DWORD Style);

    void SetMouseCapture(UBOOL Capture);
    virtual void Detach() {} // the window's object may go now, before this one

protected:
    bool event(QEvent* Event) override;
    void closeEvent(QCloseEvent* Event) override;
    void resizeEvent(QResizeEvent* Event) override;
    void moveEvent(QMoveEvent* Event) override;
    void paintEvent(QPaintEvent* Event) override;
    void focusInEvent(QFocusEvent* Event) override;
    void focusOutEvent(QFocusEvent* Event) override;
    bool focusNextPrevChild(bool Next) override;
    void keyPressEvent(QKeyEvent* Event) override;
    void keyReleaseEvent(QKeyEvent* Event) override;
    void mouseMoveEvent(QMouseEvent* Event) override;
    void mousePressEvent(QMouseEvent* Event) override;
    void mouseReleaseEvent(QMouseEvent* Event) override;
    void mouseDoubleClickEvent(QMouseEvent* Event) override;
    void wheelEvent(QWheelEvent* Event) override;

private:
    void HandleButton(QMouseEvent* Event, UBOOL Down);
    void HandleTravel(QPoint Place);

    std::map<DWORD, INT> KeysDown; // by their place on the keyboard
    UBOOL bCaptured = 0;
    UBOOL bCentring = 0; // the mouse was put back into the middle, which the next events may not know yet
    QPoint MousePlace, CapturePlace;
};
