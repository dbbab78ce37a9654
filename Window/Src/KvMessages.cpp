// The message pump, commands, and what keeps errors out of the toolkit.

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QProxyStyle>
#include <QScreen>
#include <QThread>
#include <clocale>
#include <exception>
#include "KvNative.h"

// Errors

static std::exception_ptr KeptError;

void FNative::ThrowKeptError()
{
    if (KeptError)
        std::rethrow_exception(std::exchange(KeptError, nullptr));
}

// Messages. They nest, as a handler may send further ones.

struct FWindowMessage
{
    explicit FWindowMessage(INT InValue) : Value(InValue), Outer(std::exchange(Current, this)) {}
    ~FWindowMessage() { Current = Outer; }

    INT Value;
    UBOOL bTaken = 1;
    FWindowMessage* Outer;

    static inline FWindowMessage* Current = nullptr;
};

void WWindow::CallDefaultProc()
{
    if (FWindowMessage::Current)
        FWindowMessage::Current->bTaken = 0;
}

INT WWindow::GetCommandValue()
{
    return FWindowMessage::Current ? FWindowMessage::Current->Value : 0;
}

UBOOL FNative::Route(WWindow& Window, INT Value, const FHandler& Handler)
{
    FWindowMessage Message(Value);
    try
    {
        Handler(Window);
    }
    catch (const TCHAR* Text)
    {
        if (appStrcmp(Text, TEXT("NoRoute")) != 0)
            throw;
        Window.CallDefaultProc();
    }
    return Message.bTaken;
}

void FNative::KeepErrors(const std::function<void()>& Handler)
{
    // After a fatal error nobody can rely on the program's objects any more.
    if (KeptError || GIsCriticalError)
        return;
    try
    {
        Handler();
    }
    catch (...)
    {
        KeptError = std::current_exception();
    }
}

UBOOL FNative::Dispatch(const QWidget* Widget, INT Event, const FHandler& Handler)
{
    WWindow* Window = Find(Widget);
    if (!Window)
        return 0;
    const FWindowHandle Handle = Window->hWnd;
    UBOOL Taken = 0;
    KeepErrors(
        [&]
        {
            guard(DispatchMessage);
            Taken = Route(*Window, 0, Handler);
            unguardf((TEXT("%08X %i"), Handle, Event));
        });
    return Taken;
}

// Commands

void WWindow::SendCommand(FWindowHandle Handle, INT Command, INT Value)
{
    if (WWindow* Window = Find(Handle))
        FNative::Route(*Window, Value, [Command](WWindow& Window) { Window.OnCommand(Command); });
}

class FPostedCommand : public QEvent
{
public:
    FPostedCommand(INT InCommand, INT InValue) : QEvent(Number), Command(InCommand), Value(InValue) {}

    static constexpr Type Number = User;
    const INT Command, Value;
};

void WWindow::PostCommand(FWindowHandle Handle, INT Command, INT Value)
{
    if (QWidget* Widget = FNative::Get(Handle))
        QCoreApplication::postEvent(Widget, new FPostedCommand(Command, Value));
}

bool FNativeWindow::event(QEvent* Event)
{
    if (Event->type() != FPostedCommand::Number)
        return QWidget::event(Event);
    const FPostedCommand& Posted = *static_cast<FPostedCommand*>(Event);
    FNative::Dispatch(this, Posted.Command,
                      [&](WWindow& Window)
                      { WWindow::SendCommand(Window.hWnd, Posted.Command, Posted.Value); });
    return true;
}

// The pump

static INT PumpDepth = 0;

static void Pump(QEventLoop::ProcessEventsFlags Flags)
{
    guard(MessagePump);
    struct FDepth
    {
        FDepth() { PumpDepth++; }
        ~FDepth() { PumpDepth--; }
    } Depth;
    QCoreApplication::processEvents(Flags);
    if (PumpDepth == 1)
    {
        // No handler is running, so what was deleted inside of one can go.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        FNative::DeleteGoneWindows();
    }
    FNative::ThrowKeptError();
    unguard;
}

void FNative::Discard(QWidget* Widget)
{
    Widget->hide();
    if (FNativeWindow* Window = dynamic_cast<FNativeWindow*>(Widget))
        Window->Detach();
    if (PumpDepth || FWindowMessage::Current)
        Widget->deleteLater(); // it may be the one whose handler is running
    else
        delete Widget;
}

void PumpMessages()
{
    Pump(QEventLoop::AllEvents);
}

void PumpMessagesUntil(const std::function<UBOOL()>& IsDone)
{
    const UBOOL WasEnding = GIsRequestingExit; // a last message to the user still waits for him
    while (!IsDone() && GIsRequestingExit == WasEnding)
        Pump(QEventLoop::WaitForMoreEvents);
}

// Start

// Messages of the toolkit go to the log, which its own threads can't write to.
static void LogToolkitMessage(QtMsgType, const QMessageLogContext&, const QString& Text)
{
    if (!qApp || QThread::currentThread() == qApp->thread())
        GLog->Log(FromNativeText(Text));
}

void StartToolkit()
{
    if (QCoreApplication::instance())
        return;
    // Without a display the first of them fails. The program's own switches are none of the toolkit's.
    static std::string Args[] = {appToUtf8(appPackage()), "-platform", "xcb;offscreen"};
    static char* ArgList[] = {Args[0].data(), Args[1].data(), Args[2].data(), nullptr};
    static int ArgCount = qEnvironmentVariableIsSet("QT_QPA_PLATFORM") ? 1 : 3;
    qInstallMessageHandler(LogToolkitMessage);
    // Else a child window that is moved takes its picture along, with pieces of whatever lay over it.
    qputenv("QT_NO_FAST_MOVE", "1");
    new QApplication(ArgCount, ArgList); // stays: static objects may use it until the process has ended
    setlocale(LC_NUMERIC, "C");          // which it changed
    QApplication::setQuitOnLastWindowClosed(false);
}

// The Alt key alone doesn't lead into the menu: it is held with others in views.
class FQuietAltStyle : public QProxyStyle
{
public:
    using QProxyStyle::QProxyStyle;
    int styleHint(StyleHint Hint, const QStyleOption* Option, const QWidget* Widget, QStyleHintReturn* Data) const override
    {
        return Hint == SH_MenuBar_AltKeyNavigation ? 0 : QProxyStyle::styleHint(Hint, Option, Widget, Data);
    }
};

void SetWindowColors(DWORD Window, DWORD Field, DWORD Text)
{
    StartToolkit();
    const QColor Back = ToNativeColor(Window), Base = ToNativeColor(Field), Ink = ToNativeColor(Text);
    QPalette Palette(Back, Back);
    for (const QPalette::ColorRole Role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
    {
        Palette.setColor(Role, Ink);
        QColor Faint = Ink;
        Faint.setAlpha(110);
        Palette.setColor(QPalette::Disabled, Role, Faint);
    }
    Palette.setColor(QPalette::Base, Base);
    Palette.setColor(QPalette::AlternateBase, Base.lightness() > 128 ? Base.darker(105) : Base.lighter(112));
    Palette.setColor(QPalette::Highlight, QColor(48, 110, 190));
    Palette.setColor(QPalette::HighlightedText, Qt::white);
    Palette.setColor(QPalette::ToolTipBase, QColor(255, 250, 220));
    Palette.setColor(QPalette::ToolTipText, Qt::black);
    QApplication::setStyle(new FQuietAltStyle(QStringLiteral("Fusion")));
    QApplication::setPalette(Palette);
}

UBOOL HasScreen()
{
    StartToolkit();
    return QGuiApplication::platformName() != "offscreen" || qEnvironmentVariableIsSet("QT_QPA_PLATFORM");
}

FWindowRect GetScreenRect()
{
    StartToolkit();
    const QRect Rect = QGuiApplication::primaryScreen()->geometry();
    return {Rect.x(), Rect.y(), Rect.width(), Rect.height()};
}

UBOOL IsInForeground()
{
    return QGuiApplication::applicationState() == Qt::ApplicationActive;
}
