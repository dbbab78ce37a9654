// Long operations: windows must be repainted meanwhile, but get no input.

#include <gmock/gmock.h>
#include "KvUser.h"
#include "KvWindowFixture.h"

using testing::ElementsAre;

namespace
{
constexpr INT StartWork = 40038, Later = 40046;

class WWorker : public WWindow
{
    KV_WINDOW_CLASS(WWorker, "WindowTest")
public:
    void OnCreate() override { Name.OpenWindow(); }
    void OnPaint() override { Painted++; }
    void OnTimer() override { Ticks++; }
    void OnSize(DWORD, INT X, INT) override
    {
        Name.MoveWindow(0, 0, 80, 24);
        Events.push_back("size " + std::to_string(X));
    }
    void OnCommand(INT Command) override
    {
        Events.push_back(std::to_string(Command));
        if (Command != StartWork)
            return;
        PostCommand(hWnd, Later);
        PumpPainting();
        const INT PaintedBefore = Painted, TicksBefore = Ticks;
        SendInput();
        InvalidateWindow();
        appSleep(0.02f);
        PumpPainting();
        EXPECT_GT(Painted, PaintedBefore);
        EXPECT_EQ(Ticks, TicksBefore);
        Events.push_back(GDesktop->MessageBox(TEXT("Go on?"), TEXT("Build"), MESSAGEBOX_YesNo) ? "yes"
                                                                                               : "no");
        PumpPainting();
        Events.push_back("done");
    }

    WEdit Name{this, 2};
    std::function<void()> SendInput;
    std::vector<std::string> Events;
    INT Painted = 0, Ticks = 0;
};

class WKeyboard : public WWindow
{
    KV_WINDOW_CLASS(WKeyboard, "WindowTest")
public:
    void OnKeyDown(INT Key) override { Keys += '+'; }
    void OnKeyUp(INT Key) override { Keys += '-'; }

    std::string Keys;
};
} // namespace

TEST_F(FWindowTest, NothingHappensWithinLongWork)
{
    Run(
        []
        {
            WWorker Window;
            Window.PerformCreateWindowEx(TEXT("Worker"), WS_Visible, 0, 0, 200, 200);
            Window.SetTimer(1);
            PumpMessages();
            QWindow* Desktop = QApplication::activeWindow()->windowHandle();
            Window.SendInput = [&]
            {
                QTest::mouseClick(Desktop, Qt::LeftButton, {}, {10, 10});
                QTest::keyClick(Desktop, Qt::Key_B);
                Desktop->resize(230, 200);
            };
            Window.Events.clear();
            FUser::InNextDialog([](const FUser& Question) { Question.PressText("Yes"); });
            WWindow::PostCommand(Window.hWnd, StartWork);
            PumpMessages();
            EXPECT_THAT(std::exchange(Window.Events, {}), ElementsAre("40038", "yes", "done"));

            PumpMessages();
            EXPECT_THAT(Window.Events, ElementsAre("40046", "size 230"));
            EXPECT_FALSE(Window.Name.HasFocus());
            EXPECT_EQ(Window.Name.GetText(), TEXT(""));
            const INT Ticks = Window.Ticks;
            appSleep(0.02f);
            PumpMessages();
            EXPECT_GT(Window.Ticks, Ticks);
        });
}

// The progress window belongs to the main window. When it closes, the focus must return to the window in
// which the user was typing.
TEST_F(FWindowTest, WhoTypesGoesOnAfterLongWork)
{
    Run(
        []
        {
            WWindow Main, Script(NAME_None, &Main), Progress(NAME_None, &Main);
            WEdit Text(&Script);
            Main.PerformCreateWindowEx(TEXT("Main"), WS_Visible | WS_Menu, 0, 0, 200, 200);
            Script.PerformCreateWindowEx(TEXT("Script"), WS_Visible | WS_Menu, 0, 0, 200, 200, Main.hWnd);
            Text.OpenWindow();
            Text.SetFocus();
            Progress.PerformCreateWindowEx(TEXT("Progress"), 0, 0, 0, 200, 100, Main.hWnd);
            PumpMessages();
            for (const UBOOL IsAsked : {0, 1})
            {
                if (IsAsked) // the work begins before the desktop has activated a window again
                {
                    FUser::InNextDialog([](const FUser& Question) { Question.PressText("Yes"); });
                    GDesktop->MessageBox(TEXT("Replace it?"), TEXT("Save"), MESSAGEBOX_YesNo);
                }
                Progress.Show(1);
                PumpPainting();
                Progress.Show(0);
                FUser::TypeText("on");
            }
            EXPECT_EQ(Text.GetText(), TEXT("onon"));
        });
}

// Some work begins by itself, such as saving the automatic copy. The user may just have opened a list.
TEST_F(FWindowTest, AQuestionAfterLongWorkClosesAnOpenList)
{
    Run(
        []
        {
            WWindow Window;
            WComboBox Sizes(&Window);
            Window.PerformCreateWindowEx(TEXT("Sizes"), WS_Visible, 0, 0, 200, 200);
            Sizes.OpenWindow();
            Sizes.AddString(TEXT("small"));
            PumpMessages();
            Sizes.SetFocus();
            FUser::Key("Down");
            ASSERT_TRUE(QApplication::activePopupWidget());
            PumpPainting();
            FUser::InNextDialog([](const FUser& Question) { Question.PressText("Yes"); });
            EXPECT_TRUE(GDesktop->MessageBox(TEXT("Go on?"), TEXT("Build"), MESSAGEBOX_YesNo));
            EXPECT_FALSE(QApplication::activePopupWidget());
        });
}

// Each key that a window has seen go down must come up again. Otherwise the view in the level editor moves on by
// itself.
TEST_F(FWindowTest, KeysComeUpAfterLongWork)
{
    Run(
        []
        {
            WKeyboard Window;
            Window.PerformCreateWindowEx(TEXT("Keyboard"), WS_Visible, 0, 0, 200, 200);
            PumpMessages();
            QWindow* Desktop = QApplication::activeWindow()->windowHandle();
            const auto Send = [&](bool Press, bool IsRepeated = false)
            { QTest::simulateEvent(Desktop, Press, Qt::Key_S, {}, QStringLiteral("s"), IsRepeated); };

            // The key is held for so long that it repeats.
            Send(true);
            PumpPainting();
            Send(false, true);
            Send(true, true);
            Send(false);
            PumpMessages();
            EXPECT_EQ(std::exchange(Window.Keys, {}), "+-");

            // The key goes down in the first work, and comes up after it.
            PumpPainting();
            Send(true);
            PumpMessages();
            Send(false);
            EXPECT_EQ(std::exchange(Window.Keys, {}), "");
            Send(true);
            PumpPainting();
            Send(false);
            PumpMessages();
            EXPECT_EQ(Window.Keys, "+-");
        });
}
