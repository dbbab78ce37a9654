// Handles the toolkit's events: PumpMessages and PumpPainting.

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QPointer>
#include <set>
#include "KvNative.h"

// ---- While work goes on ------------------------------------------------------------------------------------

// An event filter for the whole program. While it is closed, paint events pass, window events are postponed,
// and user input is discarded.
class FEventGate : public QObject
{
public:
    using QObject::QObject;

    UBOOL bClosed = 0;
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
        if (!bClosed)
            return Event->type() == QEvent::KeyPress &&
                   HandleUndoKey(Target, static_cast<QKeyEvent&>(*Event));
        switch (Event->type())
        {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::KeyPress: Dropped.insert(GetButton(*Event)); return true;
        case QEvent::MouseButtonRelease:
        // If a key or mouse button was pressed before the long operation began, a window has handled the
        // press and also needs the release. So the release is postponed until the operation ends. If the
        // press was discarded, the release is discarded, too.
        case QEvent::KeyRelease: return Dropped.erase(GetButton(*Event)) || Postpone(Target, *Event);
        case QEvent::MouseMove:
        case QEvent::Wheel:
        case QEvent::ShortcutOverride:
        case QEvent::Shortcut:
        case QEvent::ContextMenu:
        case QEvent::InputMethod:
        case QEvent::Close: return true;
        // Discards timer events, because their handlers could run code of the program during the long
        // operation. Only timer events of native windows pass, because the toolkit needs them for painting on
        // some desktops.
        case QEvent::Timer: return !Target->isWindowType();
        case QEvent::Resize:
        case QEvent::Move:
        case QEvent::FocusIn:
        case QEvent::FocusOut:
        case FPostedCommand::EventType:
            return dynamic_cast<FNativeWindow*>(Target) && Postpone(Target, *Event);
        default: return false;
        }
    }

private:
    static std::pair<INT, INT> GetButton(const QEvent& Event)
    {
        if (Event.type() == QEvent::KeyPress || Event.type() == QEvent::KeyRelease)
            return {0, static_cast<const QKeyEvent&>(Event).key()};
        return {1, static_cast<const QMouseEvent&>(Event).button()};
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
    std::set<std::pair<INT, INT>> Dropped; // keys and buttons whose press was discarded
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

// ---- The pump ----------------------------------------------------------------------------------------------

// Widgets of windows that were destroyed while a handler was running. deleteLater would free them in a nested
// event loop, while their own functions can still be running.
static std::vector<QPointer<QWidget>> Discarded;

static void Free(QWidget* Widget)
{
    while (WWindow* Inner = Widget ? FNative::FindChildWindow(Widget) : nullptr)
        Inner->MaybeDestroy(); // destroys windows that were added while their parent was being destroyed
    delete Widget;
}

static INT PumpDepth = 0;
// PumpDepth is the number of nested calls of Pump. LongOperationDepth is this number at the last call of PumpPainting,
// which long operations call. If Pump is called at a smaller depth, the long operation has ended.
static INT LongOperationDepth = 0;

static void Pump(QEventLoop::ProcessEventsFlags Flags, UBOOL PaintOnly = 0)
{
    guard(MessagePump);
    FEventGate& Gate = GetGate();
    if (Gate.bClosed && !PaintOnly)
        QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers); // discards the remaining input
    Gate.bClosed = PaintOnly;
    if (!PaintOnly && (!PumpDepth || PumpDepth < LongOperationDepth))
        // Delivers the events that were postponed during a long operation. This must wait until the operation
        // has ended. Before that, the operation may show a message box, which also calls this function.
        Gate.DeliverPostponedEvents();

    struct FDepth
    {
        FDepth() { PumpDepth++; }
        ~FDepth() { PumpDepth--; }
    } Depth;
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
