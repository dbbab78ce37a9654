// Sends commands to windows, and keeps errors of event handlers until they can be thrown outside of the
// toolkit.

#include <QCoreApplication>
#include <exception>
#include "KvNative.h"

// Functions that keep an error thrown by an event handler, and throw it again later

static std::exception_ptr KeptError;

void FNative::ThrowKeptError()
{
    if (KeptError)
        std::rethrow_exception(std::exchange(KeptError, nullptr));
}

// The window messages that are being handled. They are nested, because a handler can send other messages.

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

UBOOL FNative::IsHandling()
{
    return FWindowMessage::Current != nullptr;
}

void FNative::KeepErrors(const std::function<void()>& Handler)
{
    // Runs no handlers after an error: objects can be in an invalid state.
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

// Functions that send and post commands to windows

void WWindow::SendCommand(FWindowHandle Handle, INT Command, INT Value)
{
    if (WWindow* Window = Find(Handle))
        FNative::Route(*Window, Value, [Command](WWindow& Window) { Window.OnCommand(Command); });
}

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
