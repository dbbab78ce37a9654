// Windows, commands and dialogs, on an offscreen display.

#include <future>
#include <QToolTip>
#include <gmock/gmock.h>

#include "KvUser.h"
#include "KvWindowFixture.h"

namespace
{
// A window that records its events
class WTestWindow : public WWindow
{
    KV_WINDOW_CLASS(WTestWindow, "Window")
public:
    explicit WTestWindow(std::vector<std::string>& InEvents) : Events(InEvents) {}

    void OnCreate() override { Events.push_back("create"); }
    // The handle must still be valid while this handler runs. If it were cleared earlier, the list
    // would get "too late" instead of "destroy".
    void OnDestroy() override { Events.push_back(hWnd ? "destroy" : "too late"); }
    // Command 1 sends command 2 from within its own handler, and both are noted only at the end of
    // their handlers. With the value 10, the list gets "2:11" first and then "1:10". The value is
    // read again after the nested call, so this also checks that the outer command gets its own
    // value back.
    void OnCommand(INT Command) override
    {
        const INT Value = GetCommandValue();
        if (Command == 1)
            SendCommand(hWnd, 2, Value + 1);
        if (Command == 3)
            throw TEXT("Wrong");
        // This exception does not reach the caller of SendCommand. It leads to CallDefaultProc,
        // which notes "default".
        if (Command == 4)
            throw TEXT("NoRoute");
        // After the deletion no member may be used, so the event is noted only in the other
        // branch.
        if (Command == 5)
            delete this;
        else
            Events.push_back(std::to_string(Command) + ":" + std::to_string(GetCommandValue()));
    }
    void CallDefaultProc() override { Events.push_back("default"); }

    std::vector<std::string>& Events;
};
} // namespace

using testing::ElementsAre;

TEST_F(FWindowTest, SentCommandsRunAtOnceAndPostedOnesWait)
{
    Run(
        []
        {
            std::vector<std::string> Events;
            // The object is on the heap because command 5 deletes it.
            WTestWindow* Window = new WTestWindow(Events);
            Window->PerformCreateWindowEx(TEXT("Noted"), 0, 0, 0, 50, 50);
            // The handle is copied because it is still needed when the object is gone.
            const FWindowHandle Handle = Window->hWnd;
            // This is posted before the other commands are sent, but must not run until messages
            // are pumped.
            WWindow::PostCommand(Handle, 6, 60);
            WWindow::SendCommand(Handle, 1, 10); // the handler of command 1 sends command 2
            WWindow::SendCommand(Handle, 4);
            EXPECT_THAT(Events, ElementsAre("create", "2:11", "1:10", "default"));

            Events.clear();
            PumpMessages();
            EXPECT_THAT(Events, ElementsAre("6:60"));

            WWindow::PostCommand(Handle, 5); // the handler of command 5 deletes the window object
            // This command is already waiting when command 5 deletes the window. It must be
            // dropped, so no "7:0" appears in the list.
            WWindow::PostCommand(Handle, 7);
            PumpMessages();
            EXPECT_THAT(Events, ElementsAre("6:60", "destroy"));
            EXPECT_EQ(WWindow::Find(Handle), nullptr);
            // Sending to a handle whose window is gone must simply return. There is no result to
            // check.
            WWindow::SendCommand(Handle, 8);
        });
}

TEST_F(FWindowTest, AWindowGoesWithItsParentAndItsObjectStays)
{
    Run(
        []
        {
            std::vector<std::string> Events;
            // The inner object is declared outside the block, so it outlives the parent object and
            // can show that only its window was destroyed.
            WTestWindow Inner(Events);
            {
                WWindow Outer;
                Outer.PerformCreateWindowEx(TEXT(""), WS_Visible, 0, 0, 50, 50);
                Inner.PerformCreateWindowEx(TEXT(""), WS_Child | WS_Visible, 0, 0, 20, 20, Outer.hWnd);
                // simulates a click on the window's close button
                QApplication::topLevelWidgets().front()->close();
                PumpMessages();
                EXPECT_EQ(Outer.hWnd, 0u);
            }
            EXPECT_EQ(Inner.hWnd, 0u);
            // Exactly one "destroy" may appear, although both the closing of the parent and the
            // later end of the object could cause one.
            EXPECT_THAT(Events, ElementsAre("create", "destroy"));
            EXPECT_EQ(WWindow::_Windows.Num(), 0);
            EXPECT_TRUE(QApplication::allWidgets().isEmpty());
        });
}

TEST_F(FWindowTest, AWindowKnowsItsPlaceAndComesOutOfTheDesktopsBar)
{
    Run(
        []
        {
            // Positions must come out the same with and without a menu.
            for (const DWORD Style : {DWORD(WS_Visible), WS_Visible | WS_Menu})
            {
                WWindow Window;
                Window.PerformCreateWindowEx(TEXT("Moved"), Style, 0, 0, 200, 100);
                Window.MoveWindow(30, 40, 200, 100);
                PumpMessages();
                EXPECT_EQ(Window.GetWindowRect().X, 30);
                EXPECT_EQ(Window.GetWindowRect().Y, 40);
                FUser(Window).ClickAt({50, 20});
                EXPECT_EQ(Window.GetMousePosition().X, 50);
                EXPECT_EQ(Window.GetMousePosition().Y, 20);

                Window.SetMinimized(1);
                EXPECT_TRUE(Window.IsMinimized());
                EXPECT_FALSE(Window.IsVisible());
                // This must also undo the minimising, and the window must keep its width of 200.
                Window.BringWindowToTop();
                EXPECT_TRUE(Window.IsVisible());
                EXPECT_EQ(Window.GetWindowRect().XL, 200);
            }
        });
}

namespace
{
// Position adds up wheel steps in one test and horizontal mouse movement in another.
class WScrolled : public WWindow
{
    KV_WINDOW_CLASS(WScrolled, "WindowTest")
public:
    void OnMouseWheel(INT Steps) override { Position += Steps; }
    // While an event is handled, the user moves on.
    void OnRelativeMouseMove(INT X, INT Y) override
    {
        // The movement is added before the cursor is moved on. Each of the first nine events
        // causes one more movement of 70 pixels, so together with the one that the test makes
        // there are ten.
        Position += X;
        if (Movements-- > 0)
            QCursor::setPos(QCursor::pos() + QPoint(70, 0));
    }
    INT Position = 0, Movements = 9;
};

// Passes only the last of several mouse movements on, as the toolkit does on real desktops.
class FOnlyNewestMove : public QObject
{
protected:
    // Returning true drops the event. A movement is dropped if the cursor has left the reported
    // position in the meantime.
    bool eventFilter(QObject*, QEvent* Event) override
    {
        return Event->type() == QEvent::MouseMove &&
               static_cast<QMouseEvent*>(Event)->globalPosition().toPoint() != QCursor::pos();
    }
};
} // namespace

// The mouse moves so fast that it is far from the window's centre again when the next event arrives.
TEST_F(FWindowTest, TheCapturedMouseTurnsWithoutLimit)
{
    Run(
        []
        {
            WScrolled Window;
            Window.PerformCreateWindowEx(TEXT("Turned"), WS_Visible, 0, 0, 200, 100);
            PumpMessages();
            FOnlyNewestMove Filter;
            // The toolkit removes the filter by itself when the filter object is destroyed at the
            // end of the test.
            qApp->installEventFilter(&Filter);
            QCursor::setPos(QApplication::activeWindow()->geometry().center());
            // Handles the move to the centre before the capture begins, so that it is not counted.
            PumpMessages();
            Window.SetMouseCapture(1);
            QCursor::setPos(QCursor::pos() + QPoint(70, 0));
            // Each handled movement triggers the next one, so a single round would not be enough.
            for (INT i = 0; i < 10; i++)
                PumpMessages();
            // Ten movements of 70 pixels make 700, far more than the window's width of 200. Moving
            // the cursor back to the centre must not be counted as movement.
            EXPECT_EQ(Window.Position, 700);
        });
}

TEST_F(FWindowTest, SmallMovementsOnATouchpadAddUpToWheelSteps)
{
    Run(
        []
        {
            WScrolled Window;
            Window.PerformCreateWindowEx(TEXT("Scrolled"), WS_Visible, 0, 0, 200, 100);
            const auto Scroll = [](INT Count, INT Delta)
            {
                // A full wheel step is a delta of 120. Eight events of 30 make 240 and so two
                // steps, and one event of -360 takes three steps back, from 2 to -1.
                QWheelEvent Wheel({5, 5}, {5, 5}, {}, {0, Delta}, {}, {}, Qt::NoScrollPhase, false);
                for (INT i = 0; i < Count; i++)
                    QCoreApplication::sendEvent(QApplication::topLevelWidgets().front(), &Wheel);
            };
            Scroll(8, 30);
            EXPECT_EQ(Window.Position, 2);
            Scroll(1, -360);
            EXPECT_EQ(Window.Position, -1);
        });
}

TEST_F(FWindowTest, ToolTipsComeUpWhileAnotherWindowHasTheKeys)
{
    Run(
        []
        {
            WWindow Main, Browser;
            Main.PerformCreateWindowEx(TEXT("Main"), WS_Visible | WS_Menu, 0, 0, 200, 100);
            Main.SetToolTip(TEXT("Play"));
            PumpMessages();
            // The main window is the active one at this point, so this is its widget.
            QWidget* Behind = QApplication::activeWindow();
            ASSERT_TRUE(Behind);
            Browser.PerformCreateWindowEx(TEXT("Browser"), WS_Visible, 300, 0, 100, 100);
            Browser.BringWindowToTop();
            PumpMessages();
            // If the browser window had not become active, the rest of the test would prove
            // nothing.
            ASSERT_FALSE(Behind->isActiveWindow());
            QTest::mouseMove(Behind->windowHandle(), {50, 50});
            // Returns as soon as the tip appears. The 60000 milliseconds are only the upper limit
            // for slow machines.
            EXPECT_TRUE(QTest::qWaitFor([] { return QToolTip::text() == QStringLiteral("Play"); }, 60000));
        });
}

namespace
{
constexpr FDialogItem NameItems[] = {
    {ITEM_Label, 0, 7, 7, 100, 10, TEXT("Name:")},
    {ITEM_Edit, 30, 7, 20, 100, 14},
    {ITEM_Button, ID_Ok, 7, 40, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_Cancel, 60, 40, 50, 14, TEXT("Cancel")},
};
constexpr FDialogTemplate Dialogs[] = {{12, TEXT("NameDialog"), TEXT("Your name"), 120, 60, NameItems}};
constexpr FWindowTables Tables = {Dialogs};

class WNameDialog : public WDialog
{
    KV_WINDOW_CLASS(WNameDialog, "WindowTest")
public:
    // The member stands for the control with the number 30 in template 12, so the two numbers must
    // match the tables above.
    WNameDialog() : WDialog(NAME_None, 12), Name(this, 30) {}
    // This runs at each DoModal, so every round starts again with "Ann". The whole text is
    // selected, so typing "Bo" replaces it and a single Delete empties the field.
    void OnInitDialog() override
    {
        Name.SetText(TEXT("Ann"));
        Name.SetFocus();
        Name.SetSelection(0, -1);
    }
    void OnOk() override
    {
        Entered = Name.GetText();
        // The exception leaves the handler before EndDialogTrue, so an empty name never counts as
        // a confirmed dialog.
        if (!Entered)
            throw TEXT("No name");
        EndDialogTrue();
    }

    WEdit Name;
    FString Entered;
};
} // namespace

TEST_F(FWindowTest, ADialogAnswersToTheKeyboard)
{
    Run(
        []
        {
            // DoModal is called without tables below, so the dialog's template has to be found
            // through this global.
            FirstProgramTables = &Tables;
            WNameDialog Dialog;
            // The action is set up first because DoModal returns only when the dialog has ended.
            // The line break at the end of the text presses the default button.
            FUser::InNextDialog([](const FUser&) { FUser::TypeText("Bo\n"); });
            EXPECT_EQ(Dialog.DoModal(), 1);
            EXPECT_EQ(Dialog.Entered, TEXT("Bo"));

            FUser::InNextDialog([](const FUser&) { FUser::Key("Esc"); });
            EXPECT_EQ(Dialog.DoModal(), 0);

            // If a handler throws an exception, DoModal passes it on to its caller.
            FUser::InNextDialog(
                [](const FUser&)
                {
                    FUser::Key("Delete");
                    FUser::Key("Return");
                });
            try
            {
                Dialog.DoModal();
                // Reached only if DoModal returns normally, which would mean that the exception
                // got lost.
                ADD_FAILURE() << "no error";
            }
            catch (const TCHAR* Text)
            {
                EXPECT_STREQ(appToAnsi(Text), "No name");
            }
        });
}

namespace
{
// Notes each command and reports it as handled. Two separate objects are used below, to tell which
// commands go to the engine and which to the program.
struct FTestExec : FExec
{
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar) override
    {
        Commands.push_back(appToUtf8(Cmd));
        return 1;
    }
    std::vector<std::string> Commands;
};
} // namespace

TEST_F(FWindowTest, TheLogWindowShowsAllLinesAndRunsWhatIsTyped)
{
    Run(
        []
        {
            GLog->Log(TEXT("Before it opened"));
            // Declared before the log window, which gets a pointer to it, so that it is destroyed
            // after the window.
            FTestExec Engine;
            WLog Log(GProgramLog.Filename, NAME_None);
            // Opened hidden, so that the next lines arrive while nothing is shown.
            Log.OpenWindow(0);
            Log.SetExec(&Engine);
            GLog->Log(NAME_Title, TEXT("Playing"));
            GLog->Log(TEXT("While it was hidden"));
            Log.Show(1);
            GLog->Log(NAME_Warning, TEXT("While it is shown"));
            PumpMessages();
            // A text logged as NAME_Title becomes the window's title.
            EXPECT_EQ(Log.GetText(), TEXT("Playing"));
            const QString Lines = QApplication::activeWindow()->findChild<QPlainTextEdit*>()->toPlainText();
            // The first two lines must be complete lines of their own, and the last one must have
            // no line break after it.
            EXPECT_THAT(Lines.toStdString(),
                        testing::AllOf(testing::HasSubstr("\nLog: Before it opened\n"),
                                       testing::HasSubstr("\nLog: While it was hidden\n"),
                                       testing::EndsWith("\nWarning: While it is shown")));

            Log.SetFocus();
            FUser::TypeText("stat fps\n");
            FTestExec Program;
            GExec = &Program;
            // The text becomes an OPEN command for the engine, without the switch at its end. The
            // program separately gets TakeFocus.
            Log.OnCopyData(TEXT("Harbour.kvnr?Name=Ann -LOAD=3"));
            // The object is local, so the global pointer must be reset before the object ends.
            GExec = nullptr;
            EXPECT_THAT(Engine.Commands, ElementsAre("stat fps", "OPEN Harbour.kvnr?Name=Ann"));
            EXPECT_THAT(Program.Commands, ElementsAre("TakeFocus")) << "the game may be minimised";
        });
}

TEST_F(FWindowTest, ASecondStartHandsOverToTheFirst)
{
    Run(
        []
        {
            EXPECT_EQ(BecomeRunningInstance(TEXT("Game"), TEXT("first")), INSTANCE_First);
            std::vector<std::string> Texts;
            const auto Note = [&](const TCHAR* Text) { Texts.push_back(appToUtf8(Text)); };
            StartListening(TEXT("Game"), Note);
            for (const TCHAR* Text : {TEXT("Harbour LOG=\"a b\""), TEXT("")})
            {
                // The second start runs on its own thread, because this thread has to pump
                // messages to accept it. Waiting for the result here without pumping would leave
                // the call unanswered.
                auto Second =
                    std::async(std::launch::async, [=] { return BecomeRunningInstance(TEXT("Game"), Text); });
                while (Second.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
                    PumpMessages();
                EXPECT_EQ(Second.get(), INSTANCE_Accepted);
            }
            PumpMessages();
            // The empty text must arrive as well, since a start without arguments is also passed
            // on.
            EXPECT_THAT(Texts, ElementsAre("Harbour LOG=\"a b\"", ""));

            // The user has quit the program, and starts it again while the first process is still ending.
            auto Second = std::async(std::launch::async,
                                     [] { return BecomeRunningInstance(TEXT("Game"), TEXT("again")); });
            // Gives the other thread time to find the first instance still listening. This thread
            // does not pump meanwhile, so the request is not accepted.
            appSleep(0.2f);
            StopListening();
            // Once the listening has ended, the waiting start must take over as the first instance
            // instead of failing.
            EXPECT_EQ(Second.get(), INSTANCE_First);
            StopListening();
        });
}
