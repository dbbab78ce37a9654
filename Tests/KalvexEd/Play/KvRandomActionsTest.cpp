// Clicks, drags, types and chooses commands at random in all windows of the level editor, and answers its
// questions at random. To run it longer, or with other random numbers:
//
//     MAP=Wyldmoor NUM_ACTIONS=1000 SEED=7 ctest -R RandomActions
//
// The test prints each action before it happens.

#include <algorithm>
#include <fstream>
#include <iostream>
#include <random>
#include <QFileDialog>
#include <QMenu>
#include <QPointer>
#include <QPushButton>

#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "KvGameCopy.h"
#include "Level/KvLevelFrame.h"
#include "Main/KvCommandIds.h"

namespace
{

// Acts like a user who does random things. Act performs one action on a popup or window, while a
// timer from WatchForDialogs independently answers modal dialogs, because Act can't return while
// one is open. Both draw from the same generator, so an extra or missing call of Pick changes
// everything that follows for a given seed.
class FRandomUser
{
public:
    FRandomUser(INT Seed, std::string InFolder) : Random(Seed), Folder(std::move(InFolder))
    {
        // The timer's function keeps a pointer to this object, so the object must stay at its
        // address as long as the timers run.
        WatchForDialogs();
    }

    void Act()
    {
        // An open popup takes the input first, so it must be dealt with before any window can be
        // used.
        if (QWidget* Popup = QApplication::activePopupWidget())
            return ActInPopup(*Popup);
        std::vector<QWidget*> Windows;
        // Skips windows that can't receive events, because they are hidden, have no native window
        // or are at most one pixel wide. At least one must remain, since Pick can't choose from
        // nothing; CloseWindow therefore spares the main window.
        for (QWidget* Window : QApplication::topLevelWidgets())
            if (Window->isVisible() && Window->windowHandle() && Window->width() > 1)
                Windows.push_back(Window);
        // The toolkit lists windows by their addresses, which differ in each run.
        std::ranges::sort(Windows, {}, &QWidget::winId);
        QWidget& Window = *Windows[Pick(INT(Windows.size()))];
        // Out of 30 cases, 0 closes the window, 1 to 7 choose a menu row, and the other 22 use the
        // mouse or keys.
        const INT Kind = Pick(30);
        Kind == 0 ? CloseWindow(Window) : Kind < 8 ? ChooseRow(Window) : ActIn(Window);
    }

private:
    // Returns a number from 0 to Count - 1. Count must be at least 1.
    INT Pick(INT Count) { return std::uniform_int_distribution<INT>(0, Count - 1)(Random); }
    template<class T, size_t Count>
    const T& PickOf(const T (&Row)[Count])
    {
        // Entries that occur twice in a row of values are twice as likely, which the tables below
        // use as weights.
        return Row[Pick(Count)];
    }

    // std::endl flushes the output, so the last action is visible even if it crashes the editor.
    static void PrintAction(const std::string& Action) { std::cout << "  " << Action << std::endl; }
    static std::string GetName(const QWidget& Widget)
    {
        // Prefers the tool tip, then the window title, and adds the control's number if it has
        // one. The class name at the end identifies widgets that have none of these.
        QString Name = Widget.toolTip();
        if (Name.isEmpty())
            Name = Widget.windowTitle();
        if (const QVariant Id = Widget.property("Id"); Id.isValid())
            Name += " " + Id.toString();
        return Name.toStdString() + " (" + Widget.metaObject()->className() + ")";
    }

    // ---- Clicks, drags and keys ---------------------------------------------------------------------------

    void ActIn(QWidget& Window)
    {
        std::vector<QWidget*> Parts;
        // findChildren also returns the contents of windows owned by this one, so the window of
        // each part is compared. The button "Play Map!" is left out because it would start the
        // game.
        for (QWidget* Part : Window.findChildren<QWidget*>())
            if (Part->isVisible() && Part->isEnabled() && !Part->size().isEmpty() &&
                Part->window() == &Window && Part->toolTip() != QStringLiteral("Play Map!"))
                Parts.push_back(Part);
        QWidget& Part = Parts.empty() ? Window : *Parts[Pick(INT(Parts.size()))];
        // Half of the actions are clicks, a fifth drags, a fifth single keys and a tenth typed
        // texts. Keys and texts go to the window with the focus, not to the chosen part.
        const INT Kind = Pick(10);
        Kind < 5 ? Click(Part) : Kind < 7 ? Drag(Part) : Kind < 9 ? PressKey() : Type();
    }

    QPoint PickPoint(const QWidget& Widget)
    {
        // The events are sent to the window, so the point is converted from the widget's
        // coordinates to the window's.
        return Widget.mapTo(Widget.window(), QPoint(Pick(Widget.width()), Pick(Widget.height())));
    }
    // Pick(3) is 0 in one of three cases, so the left button is twice as likely as the right one.
    Qt::MouseButton PickButton() { return Pick(3) ? Qt::LeftButton : Qt::RightButton; }
    Qt::KeyboardModifiers PickModifiers()
    {
        // Half of the entries are NoModifier, so half of the clicks and drags are plain; Ctrl and
        // Shift share the rest.
        static constexpr Qt::KeyboardModifier Modifiers[] = {Qt::NoModifier, Qt::NoModifier,
                                                             Qt::ControlModifier, Qt::ShiftModifier};
        return PickOf(Modifiers);
    }

    // Clicks a random point of Widget with the left or right mouse button. Pressing the mouse button can
    // already close the window. In this case, the release of the mouse button isn't sent.
    void Click(const QWidget& Widget)
    {
        PrintAction("click " + GetName(Widget));
        // A QPointer becomes null when the window is destroyed, which the check after the press
        // relies on.
        const QPointer<QWindow> Target = Widget.window()->windowHandle();
        const Qt::MouseButton Button = PickButton();
        const Qt::KeyboardModifiers Modifiers = PickModifiers();
        // All random values are drawn and the point is converted before the press, since Widget
        // may no longer exist afterwards.
        const QPoint Point = PickPoint(Widget);
        QTest::mousePress(Target, Button, Modifiers, Point);
        if (Target)
            QTest::mouseRelease(Target, Button, Modifiers, Point);
    }
    void Drag(const QWidget& Widget)
    {
        PrintAction("drag " + GetName(Widget));
        const QPointer<QWindow> Target = Widget.window()->windowHandle();
        const Qt::MouseButton Button = PickButton();
        const Qt::KeyboardModifiers Modifiers = PickModifiers();
        // The three points are fixed before the press, for the same reason as in Click: the widget
        // may vanish during the drag.
        const QPoint Points[] = {PickPoint(Widget), PickPoint(Widget), PickPoint(Widget)};
        QTest::mousePress(Target, Button, Modifiers, Points[0]);
        for (const QPoint& Point : Points)
        {
            // Handling messages between the moves lets the editor react to each step. This can
            // also close the window, so Target is checked before every further event.
            PumpMessages();
            if (Target)
                QTest::mouseMove(Target, Point);
        }
        if (!Pick(4))
            PressKey(); // presses a key while the mouse button is held
        // The button is released where the last move ended.
        if (Target)
            QTest::mouseRelease(Target, Button, Modifiers, Points[2]);
    }

    void PressKey()
    {
        // Del, Ctrl+V and Ctrl+Z stand here twice and so come twice as often as the others.
        static constexpr const char* Keys[] = {
            "Return", "Esc",    "Tab",     "Space",   "Left",    "Right",   "Up",      "Down",
            "Home",   "End",    "PgDown",  "Del",     "Del",     "Ctrl+A",  "Ctrl+S",  "Ctrl+D",
            "Ctrl+C", "Ctrl+V", "Ctrl+V",  "Ctrl+X",  "Ctrl+W",  "Ctrl+Z",  "Ctrl+Z",  "Ctrl+Y",
            "Ctrl+F", "Ctrl+M", "Shift+A", "Shift+S", "Shift+Z", "Shift+F", "Shift+J", "Shift+R",
            "F4",     "F5",     "F6",      "F7",      "F9",      "Alt+1",   "Alt+5",   "Alt+8"};
        const char* Name = PickOf(Keys);
        PrintAction(std::string("key ") + Name);
        // Without a focused window the key is dropped, though the action still counts.
        if (QWindow* Active = QApplication::focusWindow())
        {
            const QKeyCombination Key = QKeySequence(QString::fromLatin1(Name))[0];
            QTest::sendKeyEvent(QTest::Click, Active, Key.key(), QString(), Key.keyboardModifiers());
        }
    }
    void Type()
    {
        // Mixes ordinary values with ones that are hard to parse: a huge number, nan, a lone
        // quotation mark, a format sequence and an empty text, for which only Return is sent.
        static constexpr const char* Texts[] = {
            "0",  "1",   "-16", "64", "1e30",           "nan", "",
            "ab", "A,B", "\"",  "%s", "None.None.None", "300", "Class x extends Light;"};
        const char* Text = PickOf(Texts);
        PrintAction(std::string("type ") + Text);
        // The focus is looked up again for each letter, because a letter can close the window or
        // move the focus.
        for (const char* Letter = Text; *Letter; Letter++)
            if (QWindow* Active = QApplication::focusWindow())
                QTest::sendKeyEvent(QTest::Click, Active, Qt::Key_unknown, QChar(*Letter), Qt::NoModifier);
        // Return completes the entry. It needs its own look at the focus, as the letters may have
        // changed it.
        if (QWindow* Active = QApplication::focusWindow())
            QTest::sendKeyEvent(QTest::Click, Active, Qt::Key_Return, QStringLiteral("\r"), Qt::NoModifier);
    }

    // ---- Menus --------------------------------------------------------------------------------------------

    static void AddRows(const QList<QAction*>& Rows, std::vector<QAction*>& Result)
    {
        // Collects the rows of all submenus in one flat list, so that each command is equally
        // likely however deep it lies. Rows without a command number, such as separators, are
        // skipped, as are disabled ones. Playing the map and exiting are left out because they
        // would start the game or end the editor.
        for (QAction* Row : Rows)
            if (Row->menu())
                AddRows(Row->menu()->actions(), Result);
            else if (Row->isEnabled() && Row->data().toInt() && Row->data() != CMD_PlayMap &&
                     Row->data() != CMD_Exit)
                Result.push_back(Row);
    }
    void ChooseOf(const QList<QAction*>& Rows)
    {
        std::vector<QAction*> All;
        AddRows(Rows, All);
        if (All.empty())
            return;
        QAction* Row = All[Pick(INT(All.size()))];
        // Printed before the row is triggered, because the command may open a dialog and return
        // only after that is closed.
        PrintAction("choose " + Row->text().toStdString());
        Row->trigger();
    }
    void ChooseRow(const QWidget& Window)
    {
        // In a window without a menu bar, nothing happens, but the action still counts.
        if (const QMenuBar* Menu = Window.findChild<QMenuBar*>())
            ChooseOf(Menu->actions());
    }
    void ActInPopup(QWidget& Popup)
    {
        // For a menu, three of four cases choose a row. The remaining case, and any other kind of
        // popup, gets a click half of the time and is otherwise just closed.
        if (qobject_cast<QMenu*>(&Popup) && Pick(4))
            ChooseOf(Popup.actions());
        else if (Pick(2))
            Click(Popup);
        // Asks for the popup again, because the action may have closed the first one or opened
        // another.
        if (QWidget* Open = QApplication::activePopupWidget())
            Open->close();
    }

    // Closes any window but the main one.
    static void CloseWindow(QWidget& Window)
    {
        // The main window is the one that has a menu bar and also contains the command line. Other
        // windows with a menu bar may be closed.
        if (!Window.findChild<QMenuBar*>() || !Window.isAncestorOf(FUser(*GEditorFrame).Find(ID_CommandLine)))
        {
            PrintAction("close " + GetName(Window));
            Window.close();
        }
    }

    // ---- Dialogs ------------------------------------------------------------------------------------------

    // Starts a timer that answers the open dialog, if there is one. When the timer fires, it first calls this
    // function again, which starts the next timer. This is necessary because an answer can open a second
    // dialog. The first answer can't end until the second dialog is closed, so the next timer must answer
    // that one.
    void WatchForDialogs()
    {
        // Timers is the context object, so the callback isn't called after its destruction.
        QTimer::singleShot(1, &Timers,
                           [this]
                           {
                               WatchForDialogs();
                               const QPointer<QWidget> Dialog = QApplication::activeModalWidget();
                               // Waits while a slow task shows its window, and leaves alone a
                               // dialog whose answer is still in progress further up the call
                               // stack.
                               if (!Dialog || GIsSlowTask || Dialog == Answered)
                                   return;
                               // Remembers the outer dialog while an inner one is answered. If
                               // answering A opens B, a nested call sets Answered to B and
                               // afterwards back to A, so A isn't answered a second time while its
                               // first answer is still running.
                               const QPointer<QWidget> Before = std::exchange(Answered, Dialog);
                               Answer(*Dialog);
                               Answered = Before;
                           });
    }
    void Answer(QWidget& Dialog)
    {
        // The count is kept in the dialog itself, so it starts at 0 for each new dialog and
        // vanishes with it. It is raised before the action, because the action may destroy the
        // dialog.
        const INT Turn = Dialog.property("Turn").toInt();
        Dialog.setProperty("Turn", Turn + 1);
        if (!Turn)
            PrintAction("answer " + FUser(Dialog).GetTexts());
        if (qobject_cast<QFileDialog*>(&Dialog))
            return AnswerFile(Dialog);
        const QList<QPushButton*> Buttons = Dialog.findChildren<QPushButton*>();
        // A dialog that is still open after 60 answers counts as a failure, since no user could
        // get rid of it either.
        EXPECT_LT(Turn, 60) << "This dialog stays: " << GetName(Dialog);
        // The first 13 turns, 0 to 12, do anything at random. After that the dialog should go: odd
        // turns close it and even turns click one of its buttons, as some dialogs may accept only
        // one of the two. Without buttons, each turn closes it.
        if (Turn > 12)
        {
            PrintAction("leave " + GetName(Dialog));
            Buttons.empty() || Turn % 2 ? void(Dialog.close()) : Click(*Buttons[Pick(INT(Buttons.size()))]);
        }
        else
            ActIn(Dialog);
    }
    void AnswerFile(QWidget& Dialog)
    {
        static constexpr const char* Names[] = {"a", "b", "c.kvnr", "none"};
        // Qt's own file dialog gives its name field this object name. If the field exists, two of
        // three cases enter a name; otherwise the dialog is cancelled.
        if (QLineEdit* Field = Dialog.findChild<QLineEdit*>(QStringLiteral("fileNameEdit")); Field && Pick(3))
        {
            // The full path keeps the files in the given folder, whichever one the dialog shows.
            const std::string Name = Folder + "/" + PickOf(Names);
            PrintAction("file " + Name);
            Field->setText(QString::fromStdString(Name));
            // Calls the slot by its name, because Dialog is known here only as a QWidget, which
            // has no accept.
            QMetaObject::invokeMethod(&Dialog, "accept");
        }
        else
            Dialog.close();
    }

    std::mt19937 Random;
    std::string Folder;
    QObject Timers; // owns the timers, and stops them when it is destroyed
    // The dialog whose answer is running now, or null. The timer's function uses it to avoid
    // answering that dialog again.
    QPointer<QWidget> Answered;
};

} // namespace

// Checks two rules while FRandomUser acts: the views show the current level without being told to
// redraw, and undoing everything restores the level exactly.
class FRandomActionsTest : public FEditorWindowsTest
{
protected:
    static INT GetNumber(const char* Name, INT Default)
    {
        const char* Text = std::getenv(Name);
        // A text that isn't a number gives 0, not the default.
        return Text ? std::atoi(Text) : Default;
    }

    // Returns pictures of the visible views, except those that are redrawn continuously.
    static std::vector<QImage> GetPictures()
    {
        std::vector<QImage> Pictures;
        // Matches each widget to a view by the window handle in its property Handle, as the frames
        // don't give the widget directly.
        for (QWidget* Widget : QApplication::allWidgets())
            for (const auto& Frame : GLevelFrame->Frames)
                if (Widget->isVisible() && !Frame->Viewport->IsRealtime() &&
                    Widget->property("Handle") == DWORD(Frame->Viewport->GetWindowHandle()))
                    Pictures.push_back(Widget->grab().toImage());
        return Pictures;
    }
    static void ExpectNoOldPicture()
    {
        if (!GLevelFrame || GEditor->IsRealtime()) // the level moves on, but only some views follow
            return;
        if (GEditor->EditMode == EDIT_CutScene) // the camera may be moving along a path
            return;
        // Gives redraws that are already due a chance to happen before the first pictures are
        // taken.
        Tick();
        const std::vector<QImage> Pictures = GetPictures();
        // Forces a redraw of all views. If a picture changes by this, an earlier action has
        // altered the level without redrawing that view.
        GEditor->RedrawViews();
        Tick();
        const std::vector<QImage> New = GetPictures();
        // The loop below uses one index for both lists, so it must not run if their lengths
        // differ.
        ASSERT_EQ(Pictures.size(), New.size());
        for (size_t i = 0; i < New.size(); i++)
            EXPECT_TRUE(Pictures[i] == New[i]) << "View " << i << " was old";
    }

    std::string GetLevel() const
    {
        const std::filesystem::path File = Scratch / "Level.t3d";
        const FString Name = appFromHostPath(File.string());
        // Exports the level as text, so that two states can be compared as strings. The same file
        // is used for each call, and it is read back at once.
        GEditor->Exec(*FString::Printf(TEXT("MAP EXPORT FILE=\"%s\""), *Name), *GLog);
        std::ifstream Text(File);
        return {std::istreambuf_iterator<char>(Text), {}};
    }
};

TEST_F(FRandomActionsTest, NothingBreaksAndAllCanBeUndone)
{
    Run(
        [&]
        {
            UseGameCopy(Scratch);
            // Created inside Run, so that its timers exist only while the editor is running.
            FRandomUser User(GetNumber("SEED", 1), Scratch.string());
            if (const char* Map = std::getenv("MAP"))
                GEditor->Exec(*FString::Printf(TEXT("MAP LOAD FILE=..\\Maps\\%s.kvnr"), *appFromUtf8(Map)),
                              *GLog);
            // Taken before the subtraction below, so that the final undoing must remove that
            // change too.
            std::string Beginning = GetLevel();
            GEditor->Exec(TEXT("BRUSH SUBTRACT"), *GLog);
            const INT Count = GetNumber("NUM_ACTIONS", 150);
            // Stops early at the first failure, or when an action has made the editor ask to exit.
            for (INT i = 0; i < Count && !HasFailure() && !GIsRequestingExit; i++)
            {
                // Prints the number without a line end, so the action that PrintAction writes next
                // follows on the same line.
                std::cout << i << std::flush;
                User.Act();
                Tick();
                // Both directions must be empty. If only undo is empty, everything has merely been
                // undone, and the old Beginning still applies.
                if (!GEditor->UndoTracker->CanUndo() && !GEditor->UndoTracker->CanRedo())
                    // The undo history is empty, perhaps because the last action has opened another level.
                    // From now on, undoing all changes must restore the level as it is at this moment.
                    Beginning = GetLevel();
                // Runs after every tenth action, at i = 9, 19 and so on, because taking all
                // pictures twice is slow.
                if (i % 10 == 9)
                    ExpectNoOldPicture();
            }
            // Undoes whatever the history still holds, including the subtraction if no other level
            // has replaced it. The exported texts must then be identical.
            while (GEditor->UndoTracker->CanUndo())
                GEditor->Exec(TEXT("TRANSACTION UNDO"), *GLog);
            EXPECT_EQ(GetLevel(), Beginning);
        });
}
