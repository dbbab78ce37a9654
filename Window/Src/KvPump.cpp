// The message pump, and the one for work that takes long.

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPlainTextEdit>
#include <QPointer>
#include <set>
#include "KvNative.h"

// ---- While work goes on ------------------------------------------------------------------------------------

// Sees every event before anybody else. While it is closed, painting gets through; what happens to windows waits, and what
// the user does is dropped.
class FEventGate : public QObject
{
public:
    using QObject::QObject;

    UBOOL bClosed = 0;
    QPoint MousePlace = QCursor::pos(); // of the last event: the pointer may be further on

    void Release()
    {
        for (const auto& [Target, Event] : std::exchange(Waiting, {}))
            if (Target)
                QCoreApplication::postEvent(Target, Event->clone());
    }

protected:
    bool eventFilter(QObject* Target, QEvent* Event) override
    {
        if (Event->type() >= QEvent::MouseButtonPress && Event->type() <= QEvent::MouseMove)
            MousePlace = static_cast<QMouseEvent*>(Event)->globalPosition().toPoint();
        if (!bClosed)
            return Event->type() == QEvent::KeyPress &&
                   HandleUndoKey(Target, static_cast<QKeyEvent&>(*Event));
        switch (Event->type())
        {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::KeyPress: Dropped.insert(GetButton(*Event)); return true;
        case QEvent::MouseButtonRelease:
        case QEvent::KeyRelease: // of a key that was pressed before
            return Dropped.erase(GetButton(*Event)) || Wait(Target, *Event);
        case QEvent::MouseMove:
        case QEvent::Wheel:
        case QEvent::ShortcutOverride:
        case QEvent::Shortcut:
        case QEvent::ContextMenu:
        case QEvent::InputMethod:
        case QEvent::Close: return true;
        case QEvent::Timer: return !Target->isWindowType(); // some desktops paint by them
        case QEvent::Resize:
        case QEvent::Move:
        case QEvent::FocusIn:
        case QEvent::FocusOut:
        case FPostedCommand::Number: return dynamic_cast<FNativeWindow*>(Target) && Wait(Target, *Event);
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
    // Ctrl+Z and Ctrl+Y belong to a text that has the focus. This desktop's key for redoing is another one, so Ctrl+Y would
    // go on to the program's commands. Both do that only from a field where nothing was typed yet: rows of property lists
    // have one as soon as they are selected.
    static bool HandleUndoKey(QObject* Target, QKeyEvent& Key)
    {
        const bool IsRedo = Key.key() == Qt::Key_Y;
        if ((!IsRedo && Key.key() != Qt::Key_Z) || Key.modifiers() != Qt::ControlModifier)
            return false;
        const QComboBox* Box = qobject_cast<QComboBox*>(Target);
        QLineEdit* Line = Box ? Box->lineEdit() : qobject_cast<QLineEdit*>(Target);
        if (Line && !Line->isUndoAvailable() && !Line->isRedoAvailable())
            return Key.ignore(), true; // the windows around it get it
        QPlainTextEdit* Text = qobject_cast<QPlainTextEdit*>(Target);
        if (!IsRedo || (!Line && !Text))
            return false;
        Line ? Line->redo() : Text->redo();
        return true;
    }
    bool Wait(QObject* Target, const QEvent& Event)
    {
        Waiting.emplace_back(Target, Event.clone());
        return true;
    }

    std::vector<std::pair<QPointer<QObject>, std::unique_ptr<QEvent>>> Waiting;
    std::set<std::pair<INT, INT>> Dropped; // keys and buttons that are held, unknown to all windows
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

QPoint FNative::GetMousePlace()
{
    return GetGate().MousePlace;
}

// ---- The pump ----------------------------------------------------------------------------------------------

// Widgets that went inside a handler, which may be one of their own. The toolkit would free them in the next nested loop,
// while functions of theirs still run further out.
static std::vector<QPointer<QWidget>> Discarded;

static void Free(QWidget* Widget)
{
    while (WWindow* Inner = Widget ? FNative::FindInside(Widget) : nullptr)
        Inner->MaybeDestroy(); // it was moved in there when its end had begun
    delete Widget;
}

static INT PumpDepth = 0;
static INT WorkDepth = 0; // at which the last long work was done

static void Pump(QEventLoop::ProcessEventsFlags Flags, UBOOL PaintOnly = 0)
{
    guard(MessagePump);
    FEventGate& Gate = GetGate();
    if (Gate.bClosed && !PaintOnly)
        QCoreApplication::processEvents(QEventLoop::ExcludeSocketNotifiers); // drops the last clicks
    Gate.bClosed = PaintOnly;
    if (!PaintOnly && (!PumpDepth || PumpDepth < WorkDepth))
        Gate.Release(); // a question within the work comes before that

    struct FDepth
    {
        FDepth() { PumpDepth++; }
        ~FDepth() { PumpDepth--; }
    } Depth;
    QCoreApplication::processEvents(Flags);
    if (PumpDepth == 1 && !FNative::IsHandling())
    {
        // No handler is running, so what was deleted inside of one can go.
        for (const QPointer<QWidget>& Widget : std::exchange(Discarded, {}))
            Free(Widget);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        FNative::DeleteGoneWindows();
    }
    FNative::ThrowKeptError();
    unguard;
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

void PumpPainting()
{
    WorkDepth = PumpDepth;
    Pump(QEventLoop::ExcludeSocketNotifiers, 1);
}

void FNative::Discard(QWidget* Widget)
{
    Hide(Widget);
    if (FNativeWindow* Window = dynamic_cast<FNativeWindow*>(Widget))
        Window->Detach();
    if (PumpDepth || IsHandling())
        Discarded.emplace_back(Widget);
    else
        Free(Widget);
}
