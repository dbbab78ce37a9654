// Handles the toolkit's events: PumpMessages and PumpPainting.

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QPointer>
#include <QWindow>
#include <set>
#include "KvNative.h"

// ---- Event filter for long operations ----------------------------------------------------------------------

// An event filter for the whole program. PumpPainting closes it during a long operation, such as building the
// level. The program's windows are then repainted, but the user can't start anything else. While the filter
// is closed, it lets paint events pass, discards key presses and mouse clicks, and postpones window events,
// such as changes of the size, until the operation has ended.
class FEventGate : public QObject
{
public:
    using QObject::QObject;

    UBOOL IsClosed = 0;
    // pointer position of the last event, which can lag behind the real one
    QPoint MousePosition = QCursor::pos();

    void DeliverPostponedEvents()
    {
        for (const auto& [Target, Event] : std::exchange(PostponedEvents, {}))
            if (Target)
                QCoreApplication::postEvent(Target, Event->clone());
    }

protected:
    bool eventFilter(QObject* Target, QEvent* Event) override
    {
        if (Event->type() >= QEvent::MouseButtonPress && Event->type() <= QEvent::MouseMove)
            MousePosition = static_cast<QMouseEvent*>(Event)->globalPosition().toPoint();
        if ((IsClosed && IsRepeated(*Event)) || IsReleaseOfDropped(*Event))
            return true;
        if (!IsClosed)
            return Event->type() == QEvent::KeyPress &&
                   HandleUndoKey(Target, static_cast<QKeyEvent&>(*Event));
        switch (Event->type())
        {
        // If a key or mouse button was pressed before the long operation began, a window has handled the press and also
        // needs the release. Its handler must not run in the middle of the operation.
        case QEvent::MouseButtonRelease:
        case QEvent::KeyRelease: return Postpone(Target, *Event);
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::KeyPress:
        case QEvent::MouseMove:
        case QEvent::Wheel:
        case QEvent::ShortcutOverride:
        case QEvent::Shortcut:
        case QEvent::ContextMenu:
        case QEvent::InputMethod: return true;
        // The toolkit closes an open list or menu before it shows a dialog, and tries this until it succeeds.
        case QEvent::Close: return !IsPopup(Target);
        // Discards timer events during a long operation, such as building the level. Their handlers could
        // change data with which the operation is working. Only timer events of native windows pass, because
        // the toolkit needs them for painting on some desktops.
        case QEvent::Timer: return !Target->isWindowType();
        case QEvent::Resize:
        case QEvent::FocusIn:
        case QEvent::FocusOut:
        case FPostedCommand::EventType:
            return dynamic_cast<FNativeWindow*>(Target) && Postpone(Target, *Event);
        default: return false;
        }
    }

private:
    static bool IsPopup(const QObject* Target)
    {
        const QWidget* Popup = QApplication::activePopupWidget();
        return Popup && (Target == Popup || Target == Popup->windowHandle());
    }
    static std::pair<INT, INT> GetButton(const QEvent& Event)
    {
        if (Event.type() == QEvent::KeyPress || Event.type() == QEvent::KeyRelease)
            return {0, static_cast<const QKeyEvent&>(Event).key()};
        return {1, static_cast<const QMouseEvent&>(Event).button()};
    }
    // Returns whether an event comes from a key that is held. The toolkit then reports a release and a press again
    // and again.
    static bool IsRepeated(const QEvent& Event)
    {
        return (Event.type() == QEvent::KeyPress || Event.type() == QEvent::KeyRelease) &&
               static_cast<const QKeyEvent&>(Event).isAutoRepeat();
    }
    // Returns whether an event releases a key or mouse button whose press was discarded during a long operation. If the
    // key is pressed again afterwards, or repeats because it is still held, its release counts.
    bool IsReleaseOfDropped(const QEvent& Event)
    {
        switch (Event.type())
        {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::KeyPress:
            IsClosed ? void(Dropped.insert(GetButton(Event))) : void(Dropped.erase(GetButton(Event)));
            return false;
        case QEvent::MouseButtonRelease:
        case QEvent::KeyRelease: return Dropped.erase(GetButton(Event)) > 0;
        default: return false;
        }
    }
    // Handles Ctrl+Z (undo) and Ctrl+Y (redo) in a focused text field. Both keys apply to the text that was
    // typed there. The toolkit itself handles Ctrl+Z, but doesn't know Ctrl+Y on this platform, so this
    // function calls the field's redo.
    //
    // If nothing was typed into a single-line field yet, both keys are passed on to the program, which undoes
    // or redoes its last command. A property window needs this: it opens a text field whenever the user
    // selects a row.
    static bool HandleUndoKey(QObject* Target, QKeyEvent& Key)
    {
        const bool IsRedo = Key.key() == Qt::Key_Y;
        if ((!IsRedo && Key.key() != Qt::Key_Z) || Key.modifiers() != Qt::ControlModifier)
            return false;
        const QComboBox* Box = qobject_cast<QComboBox*>(Target);
        QLineEdit* Line = Box ? Box->lineEdit() : qobject_cast<QLineEdit*>(Target);
        if (Line && !Line->isUndoAvailable() && !Line->isRedoAvailable())
            return Key.ignore(), true; // passes the key to the parent windows
        QPlainTextEdit* Text = qobject_cast<QPlainTextEdit*>(Target);
        if (!IsRedo || (!Line && !Text))
            return false;
        Line ? Line->redo() : Text->redo();
        return true;
    }
    bool Postpone(QObject* Target, const QEvent& Event)
    {
        PostponedEvents.emplace_back(Target, Event.clone());
        return true;
    }

    std::vector<std::pair<QPointer<QObject>, std::unique_ptr<QEvent>>> PostponedEvents;
    // The keys and mouse buttons whose press was discarded. They are remembered so that their release is
    // discarded, too.
    std::set<std::pair<INT, INT>> Dropped;
};

static FEventGate& GetGate()
{
    static FEventGate* Gate = nullptr;
    if (!Gate)
    {
        Gate = new FEventGate(qApp);
        qApp->installEventFilter(Gate);
    }
    return *Gate;
}

QPoint FNative::GetMousePosition()
{
    return GetGate().MousePosition;
}

// ---- Message pump ------------------------------------------------------------------------------------------

// Widgets of windows that were destroyed while an event handler was running. The handler may have been called
// by a function of such a widget, which continues afterwards. So the widget can't be deleted at once. Pump
// deletes it as soon as no handler is running. The toolkit's function deleteLater would be too early: it also
// deletes widgets while a handler waits in a nested event loop.
static std::vector<QPointer<QWidget>> Discarded;

static void Free(QWidget* Widget)
{
    while (WWindow* Inner = Widget ? FNative::FindChildWindow(Widget) : nullptr)
        Inner->MaybeDestroy(); // destroys windows that were added while their parent was being destroyed
    delete Widget;
}

static INT PumpDepth = 0;
// The value that PumpDepth had during the last long operation, such as building the level. Pump uses it to
// find out whether this operation has ended.
//
// PumpDepth counts the calls of Pump that are running inside of each other. For example, it is 2 if the user
// starts the operation in a dialog: the first call belongs to the main window, and the second one to the
// dialog. Neither call can return before the operation has ended. So if Pump is called later while PumpDepth
// is less than 2, the operation has ended.
static INT LongOperationDepth = 0;

static void Pump(QEventLoop::ProcessEventsFlags Flags, UBOOL PaintOnly = 0)
{
    guard(MessagePump);
    FEventGate& Gate = GetGate();
    if (Gate.IsClosed && !PaintOnly)
        // Until now, a long operation has only painted windows. Before normal input is handled again, this
        // call discards the keys and clicks that have arrived since the last painting. The user pressed them
        // while the program was busy.
        QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers);
    Gate.IsClosed = PaintOnly;
    if (!PaintOnly && (!PumpDepth || PumpDepth < LongOperationDepth))
        // Delivers the events that were postponed during a long operation, but only if the operation has
        // ended. While the operation is running, it can show a message box, which also calls this function.
        // The events stay postponed then.
        Gate.DeliverPostponedEvents();

    const TScopedValue<INT> Depth(PumpDepth, PumpDepth + 1);
    QCoreApplication::processEvents(Flags);
    if (PumpDepth == 1 && !FNative::IsHandlerRunning())
    {
        // No handler is running, so destroyed widgets can be freed.
        for (const QPointer<QWidget>& Widget : std::exchange(Discarded, {}))
            Free(Widget);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        FNative::DeleteDestroyedWindows();
    }
    FNative::ThrowCaughtError();
    unguard;
}

void PumpMessages()
{
    Pump(QEventLoop::AllEvents);
}

void PumpMessagesUntil(const std::function<UBOOL()>& IsDone)
{
    const UBOOL WasExiting = GIsRequestingExit; // lets a message box work while the program is exiting
    while (!IsDone() && GIsRequestingExit == WasExiting)
        Pump(QEventLoop::WaitForMoreEvents);
}

void PumpPainting()
{
    LongOperationDepth = PumpDepth;
    Pump(QEventLoop::ExcludeSocketNotifiers, 1);
}

void FNative::Discard(QWidget* Widget)
{
    Hide(Widget);
    if (FNativeWindow* Window = dynamic_cast<FNativeWindow*>(Widget))
        Window->Detach();
    if (PumpDepth || IsHandlerRunning())
        Discarded.emplace_back(Widget);
    else
        Free(Widget);
}
