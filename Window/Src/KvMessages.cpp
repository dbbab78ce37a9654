// Sends commands to windows, and keeps errors of event handlers until they can be thrown outside of the
// toolkit.

#include <QCoreApplication>
#include <exception>
#include "KvNative.h"

// Functions that keep an error thrown by an event handler, and throw it again later

static std::exception_ptr CaughtError;

void FNative::ThrowCaughtError()
{
    if (CaughtError)
        std::rethrow_exception(std::exchange(CaughtError, nullptr));
}

// The window messages that are being handled. They are nested, because a handler can send other messages.

struct FWindowMessage
{
    explicit FWindowMessage(INT InValue) : Value(InValue), Outer(std::exchange(Current, this)) {}
    ~FWindowMessage() { Current = Outer; }

    INT Value;
    UBOOL IsHandled = 1;
    FWindowMessage* Outer;

    static inline FWindowMessage* Current = nullptr;
};

void WWindow::CallDefaultProc()
{
    if (FWindowMessage::Current)
        FWindowMessage::Current->IsHandled = 0;
}

INT WWindow::GetCommandValue()
{
    return FWindowMessage::Current ? FWindowMessage::Current->Value : 0;
}

UBOOL FNative::CallHandler(WWindow& Window, INT Value, const FHandler& Handler)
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
    return Message.IsHandled;
}

UBOOL FNative::IsHandlerRunning()
{
    return FWindowMessage::Current != nullptr;
}

void FNative::CatchErrors(const std::function<void()>& Handler)
{
    // Runs no handlers after an error: objects can be in an invalid state.
    if (CaughtError || GIsCriticalError)
        return;
    try
    {
        Handler();
    }
    catch (...)
    {
        CaughtError = std::current_exception();
    }
}

UBOOL FNative::Dispatch(const QWidget* Widget, INT Event, const FHandler& Handler)
{
    WWindow* Window = Find(Widget);
    if (!Window)
        return 0;
    const FWindowHandle Handle = Window->hWnd;
    UBOOL Handled = 0;
    CatchErrors(
        [&]
        {
            guard(DispatchMessage);
            Handled = CallHandler(*Window, 0, Handler);
            unguardf((TEXT("%08X %i"), Handle, Event));
        });
    return Handled;
}

// Functions that send and post commands to windows

void WWindow::SendCommand(FWindowHandle Handle, INT Command, INT Value)
{
    if (WWindow* Window = Find(Handle))
        FNative::CallHandler(*Window, Value, [Command](WWindow& Window) { Window.OnCommand(Command); });
}

void WWindow::PostCommand(FWindowHandle Handle, INT Command, INT Value)
{
    if (QWidget* Widget = FNative::Get(Handle))
        QCoreApplication::postEvent(Widget, new FPostedCommand(Command, Value));
}

bool FNativeWindow::event(QEvent* Event)
{
    if (Event->type() != FPostedCommand::EventType)
        return QWidget::event(Event);
    const FPostedCommand& Posted = *static_cast<FPostedCommand*>(Event);
    FNative::Dispatch(this, Posted.Command,
                      [&](WWindow& Window)
                      { WWindow::SendCommand(Window.hWnd, Posted.Command, Posted.Value); });
    return true;
}
