// Viewports in windows: they show frames, and pass the player's input on.

#include <fcntl.h>
#include <gmock/gmock.h>
#include <linux/joystick.h>
#include <unistd.h>
#include <cstdarg>

#include "Engine.h"
#include "Host/KvProgram.h"
#include "Input/KvInput.h"
#include "KvScratchFolder.h"
#include "KvSmallDisk.h"
#include "KvUser.h"

// An engine that draws a red line across each frame, and records the player's input.
class UTestEngine : public UEngine
{
    KV_OBJECT_CLASS(UTestEngine, UEngine, CLASS_Transient)
public:
    void Tick(FLOAT DeltaSeconds) override { Client->Tick(); }
    void Draw(UViewport* Viewport, UBOOL Blit, BYTE* HitData, INT* HitSize) override
    {
        const FPlane Zero(0, 0, 0, 0), Half(0.5f, 0.5f, 0.5f, 0.5f);
        Viewport->Lock(Half, Zero, Zero, LOCKR_ClearScreen, HitData, HitSize);
        const FLOAT Y = Viewport->SizeY / 2;
        FSceneNode Frame;
        Frame.Viewport = Viewport;
        Viewport->RenDev->Draw2DLine(&Frame, FPlane(1, 0, 0, 1), 0, FVector(0, Y, 1),
                                     FVector(Viewport->SizeX, Y, 1));
        // Each viewport except the first gets stripes in a colour of its own. If a view leaves pixels behind
        // in another one, the tests can then detect them.
        const INT Index = Client->Viewports.IndexOf(Viewport);
        for (INT i = 0; Index && i < Viewport->SizeY; i += 3)
            Viewport->RenDev->Draw2DLine(&Frame, FPlane(Index == 1, Index == 2, Index == 3, 1), 0,
                                         FVector(0, i, 1), FVector(Viewport->SizeX, i, 1));
        Viewport->Unlock(Blit);
    }
    UBOOL InputEvent(UViewport* Viewport, EInputKey Key, EInputAction Action, FLOAT Delta) override
    {
        constexpr const char* Actions[] = {"", "press", "hold", "release", "axis"};
        Events.push_back(std::string(Actions[Action]) + " " + std::to_string(Key));
        return !RunsCommands || UEngine::InputEvent(Viewport, Key, Action, Delta);
    }
    UBOOL Key(UViewport* Viewport, EInputKey Key) override
    {
        Events.push_back(std::string("type ") + char(Key));
        return 1;
    }
    void MouseDelta(UViewport*, DWORD ClickFlags, FLOAT, FLOAT) override
    {
        if (ClickFlags & CLICK_FirstHit)
            Client->Viewports(0)->SetMouseCapture(1, 1, 1);
    }
    void MousePosition(UViewport*, DWORD, FLOAT X, FLOAT Y) override { Mouse = {INT(X), INT(Y)}; }
    void Click(UViewport*, DWORD ClickFlags, FLOAT, FLOAT) override { Events.push_back("click"); }
    void SetClientTravel(UPlayer*, const TCHAR*, UBOOL, ETravelType) override {}

    std::vector<std::string> Events;
    std::pair<INT, INT> Mouse;
    UBOOL RunsCommands = 0; // runs the commands that are bound to the keys
};
KV_IMPLEMENT_CLASS(UTestEngine)

using testing::ElementsAre;

static INT JoystickFile = -1; // if set, the program reads this file as the joystick

// Replaces the system's function in this program, because test machines have no joystick.
extern "C" KV_EXPORT int open64(const char* Name, int Flags, ...)
{
    if (JoystickFile >= 0 && !std::strcmp(Name, "/dev/input/js0"))
        return std::exchange(JoystickFile, -1);
    va_list Rest;
    va_start(Rest, Flags);
    const mode_t Mode = Flags & O_CREAT ? va_arg(Rest, mode_t) : 0;
    va_end(Rest);
    return openat(AT_FDCWD, Name, Flags, Mode);
}

namespace
{
class FWindowsClientTest : public testing::Test, protected FScratchFolder
{
protected:
    FWindowsClientTest()
    {
        setenv("HOME", Scratch.c_str(), 1);
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
    }
    template<class T>
    void Run(T Action)
    {
        const auto Main = [&]
        {
            Start();
            Action();
            GIsRunning = 0;
            return 0;
        };
        GIsClient = 1;
        EXPECT_EQ(RunProgram({.CommandLine = TEXT("test"), .Main = Main}), 0);
    }
    void Start()
    {
        GConfig->SetString(TEXT("WinDrv.WindowsClient"), TEXT("StartupFullscreen"),
                           StartsFullscreen ? TEXT("True") : TEXT("False"));
        Engine = new (UObject::GetTransientPackage()) UTestEngine;
        Engine->AddToRoot();
        UClass* Class = UObject::StaticLoadClass(
            UClient::StaticClass(), nullptr, TEXT("ini:Engine.Engine.ViewportManager"), nullptr, LOAD_Fatal);
        Class->GetDefaultObject()->LoadConfig(); // the class may have read its settings before this change
        Engine->Client = ConstructObject<UClient>(Class);
        Engine->Client->Init(Engine);
        Viewport = Engine->Client->CreateViewport(NAME_None);
        Viewport->Actor = new (UObject::GetTransientPackage()) APlayerPawn;
        Viewport->Actor->ShowFlags = SHOW_RealtimeAlways;
        Viewport->OpenWindow(0, 0, 200, 100, INDEX_NONE, INDEX_NONE);
        GIsRunning = 1;
        Engine->Tick(0);
        PumpMessages();
        Widget = QApplication::activeWindow();
        Engine->Events.clear();
    }

    UBOOL StartsFullscreen = 0; // whether the viewport opens in full screen
    UTestEngine* Engine;
    UViewport* Viewport;
    QWidget* Widget;
};
} // namespace

TEST_F(FWindowsClientTest, TheWindowShowsEachFrameInItsOwnSize)
{
    Run(
        [this]
        {
            for (const QSize Size : {QSize(200, 100), QSize(320, 240)})
            {
                Widget->resize(Size);
                Engine->Tick(0);
                EXPECT_EQ(QSize(Viewport->SizeX, Viewport->SizeY), Size);
                const QImage Shown = Widget->grab().toImage();
                EXPECT_EQ(Shown.size(), Size);
                EXPECT_EQ(Shown.pixelColor(Size.width() / 2, Size.height() / 2), QColor(Qt::red));
                EXPECT_EQ(Shown.pixelColor(Size.width() / 2, 10), QColor(Qt::black));
            }
            Viewport->Actor = nullptr; // the viewport must not try to destroy the actor, as there is no level

            // After the window shrinks, the last frame is larger than the window until the next one is drawn.
            Widget->resize(10, 10);
            std::vector<FColor> Pixels(101, FColor(1, 2, 3, 4));
            Viewport->RenDev->ReadPixels(Pixels.data());
            EXPECT_EQ(Pixels.back().G, 2);
            Widget->close();
            PumpMessages();
            EXPECT_EQ(Engine->Client->Viewports.Num(), 0);
            EXPECT_TRUE(QApplication::allWidgets().isEmpty());
        });
}

TEST_F(FWindowsClientTest, AScreenshotWithoutAFreeNameIsReported)
{
    Run(
        [this]
        {
            const auto Take = [this]
            {
                FStringOutputDevice Output;
                Viewport->Exec(TEXT("SHOT"), Output);
                return appToUtf8(*Output);
            };
            const FString Folder = appUserDir();
            for (INT i = 0; i < 255; i++)
                delete GFileManager->CreateFileWriter(*(Folder + FString::Printf(TEXT("Shot%04i.bmp"), i)));
            EXPECT_EQ(Take(), "");
            EXPECT_GT(GFileManager->FileSize(*(Folder + TEXT("Shot0255.bmp"))), 0);
            EXPECT_THAT(Take(), testing::HasSubstr("256 screenshots"));
        });
}

TEST_F(FWindowsClientTest, AFullDiskKeepsTheOldPicture)
{
    const FSmallDisk Disk(Scratch / "Disk");
    if (!Disk.Mounted)
        GTEST_SKIP() << "no right to mount a small disk";
    WriteFile("Disk/Shot.bmp", "old");
    Disk.Fill();
    Run([this]
        { EXPECT_FALSE(Viewport->ScreenShot(*appFromHostPath((Scratch / "Disk/Shot.bmp").c_str()))); });
    EXPECT_EQ(ReadFile("Disk/Shot.bmp").substr(0, 9), "old");
}

// If no graphics card is found, the software device draws, but the settings keep the chosen device.
TEST_F(FWindowsClientTest, TheSoftwareDeviceTakesThePlaceOfAMissingOne)
{
    // Lets the program search for graphics drivers in a folder that contains none. So it finds no graphics
    // card.
    setenv("__EGL_VENDOR_LIBRARY_DIRS", Scratch.c_str(), 1);
    Run(
        [this]
        {
            for (const TCHAR* Device : {TEXT("D3DDrv.D3DRenderDevice"), TEXT("Missing.RenderDevice")})
            {
                GConfig->SetString(TEXT("Engine.Engine"), TEXT("GameRenderDevice"), Device);
                Viewport->TryRenderDevice(TEXT("ini:Engine.Engine.GameRenderDevice"), 200, 100, INDEX_NONE,
                                          0);
                ASSERT_TRUE(Viewport->RenDev);
                EXPECT_EQ(appToUtf8(Viewport->RenDev->GetClass()->GetName()), "SoftwareRenderDevice");
                Engine->Tick(0);
                EXPECT_TRUE(Viewport->ScreenPointer);
                EXPECT_EQ(appToUtf8(GConfig->GetStr(TEXT("Engine.Engine"), TEXT("GameRenderDevice"))),
                          appToUtf8(Device));
            }
        });
}

TEST_F(FWindowsClientTest, KeysAndMouseReachTheEngine)
{
    Run(
        [this]
        {
            FUser::Key("W");
            Engine->Tick(0);
            EXPECT_THAT(Engine->Events, ElementsAre("press 87", "type w", "release 87"));

            Engine->Events.clear();
            FUser(*Widget).ClickAt({150, 25}, Qt::RightButton);
            EXPECT_EQ(Engine->Mouse, std::pair(150, 25));
            Engine->Tick(0);
            EXPECT_THAT(Engine->Events, ElementsAre("press 2", "click", "release 2"));

            // The console's key types other characters on other keyboards, and Delete sends a control character:
            // neither belongs to a command.
            Engine->Events.clear();
            const auto Press = [this](INT Key, INT ScanCode, char16_t Character)
            {
                QKeyEvent Event(QEvent::KeyPress, Key, {}, ScanCode, 0, 0,
                                Character ? QString(QChar(Character)) : QString());
                QCoreApplication::sendEvent(Widget, &Event);
            };
            Press(Qt::Key_twosuperior, 49, 0xB2);
            Press(Qt::Key_Delete, 119, 0x7F);
            Press(Qt::Key_unknown, 0, 0xB2);
            EXPECT_THAT(Engine->Events, ElementsAre("press 192", "press 46", "type \xb2"));

            // Dead keys: é, É, " and t. The last one is the console's key on a German keyboard.
            Engine->Events.clear();
            Press(Qt::Key_Dead_Acute, 21, 0);
            Press(Qt::Key_E, 26, 'e');
            Press(Qt::Key_Dead_Acute, 21, 0);
            Press(Qt::Key_Shift, 50, 0);
            Press(Qt::Key_E, 26, 'E');
            Press(Qt::Key_Dead_Diaeresis, 48, 0);
            Press(Qt::Key_Space, 65, ' ');
            Press(Qt::Key_Dead_Acute, 21, 0);
            Press(Qt::Key_T, 28, 't');
            Press(Qt::Key_Dead_Circumflex, 49, 0);
            Press(Qt::Key_E, 26, 'e');
            std::erase_if(Engine->Events,
                          [](const std::string& Event) { return !Event.starts_with("type"); });
            EXPECT_THAT(Engine->Events, ElementsAre("type \xe9", "type \xc9", "type \"", "type t", "type e"));
            Engine->Tick(0);

            // A window that loses the focus releases all keys and the mouse.
            Engine->Events.clear();
            QTest::keyPress(Widget, Qt::Key_Shift);
            QTest::mousePress(Widget, Qt::LeftButton);
            EXPECT_EQ(QWidget::mouseGrabber(), Widget);
            Engine->Tick(0);
            WWindow Other;
            Other.PerformCreateWindowEx(TEXT("Other"), WS_Visible, 0, 0, 50, 50);
            PumpMessages();
            EXPECT_THAT(Engine->Events, ElementsAre("press 16", "press 1", "release 16", "release 1"));
            EXPECT_EQ(QWidget::mouseGrabber(), nullptr);
        });
}

// The level reads the keys once in each frame. So a key that is tapped between two frames must be down in the
// next one, and a key that is pressed again stays down.
TEST_F(FWindowsClientTest, AShortClickLastsForAFrame)
{
    Run(
        [this]
        {
            FUser(*Widget).ClickAt({150, 25});
            EXPECT_THAT(Engine->Events, ElementsAre("press 1", "click"));
            Engine->Tick(0);
            EXPECT_THAT(Engine->Events, ElementsAre("press 1", "click", "release 1"));

            Engine->Events.clear();
            FUser::Key("W");
            QTest::keyPress(Widget, Qt::Key_W);
            Engine->Tick(0);
            EXPECT_THAT(Engine->Events,
                        ElementsAre("press 87", "type w", "release 87", "press 87", "type w"));
            QTest::keyRelease(Widget, Qt::Key_W);
            EXPECT_EQ(Engine->Events.back(), "release 87");
        });
}

// Keyboards repeat a key that is held.
TEST_F(FWindowsClientTest, AHeldKeyIsPressedOnce)
{
    Run(
        [this]
        {
            for (INT i = 0; i < 2; i++)
            {
                for (const bool IsRepeated : {false, true, true})
                    QTest::simulateEvent(Widget->windowHandle(), true, Qt::Key_Escape, {}, {}, IsRepeated);
                Engine->Tick(0);
                QTest::keyRelease(Widget, Qt::Key_Escape);
                EXPECT_THAT(std::exchange(Engine->Events, {}),
                            ElementsAre("press 27", "hold 27", "hold 27", "release 27"));
            }
        });
}

// Num Lock is off: the player walks with the number pad, and presses Shift to walk slowly. The desktop then names the
// key that is held differently.
TEST_F(FWindowsClientTest, AHeldKeyStaysTheSameKey)
{
    Run(
        [this]
        {
            const auto Send = [this](bool Press, Qt::Key Key, bool IsRepeated)
            { QTest::simulateEvent(Widget->windowHandle(), Press, Key, Qt::KeypadModifier, {}, IsRepeated); };
            Send(true, Qt::Key_Up, false);
            Engine->Tick(0);
            Send(true, Qt::Key_8, true);
            Engine->Tick(0);
            Send(false, Qt::Key_8, false);
            EXPECT_THAT(Engine->Events, ElementsAre("press 38", "hold 38", "release 38"));
        });
}

// The windows of the command 'editactor' pass keys such as F6 on to the game. They must work there each time.
TEST_F(FWindowsClientTest, KeysFromOtherWindowsAreReleased)
{
    Run(
        [this]
        {
            WWindow Tool;
            Tool.PerformCreateWindowEx(TEXT("Tool"), WS_Tool | WS_Visible, 0, 0, 50, 50,
                                       Viewport->GetWindowHandle());
            PumpMessages();
            for (INT i = 0; i < 2; i++)
            {
                FUser::Key("F6");
                Engine->Tick(0);
            }
            EXPECT_THAT(Engine->Events, ElementsAre("press 117", "release 117", "press 117", "release 117"));
        });
}

// A change of level resets the input system. Whoever holds a key or button for walking walks on, also slowly. But a key
// that is still held because it has loaded the saved game mustn't load it again.
TEST_F(FWindowsClientTest, APlayerWalksOnInTheNextLevel)
{
    Run(
        [this]
        {
            GCache.Init(1 << 20, 64);
            UInput* Input = Viewport->Input;
            Input->Init(Viewport);
            Engine->RunsCommands = 1;
            Input->Aliases[0].Alias = FName(TEXT("Run"));
            Input->Aliases[0].Command = TEXT("Axis aForward Speed=1");
            Input->Bindings['R'] = TEXT("Run");
            Input->Bindings[IK_RightMouse] = TEXT("Axis aStrafe Speed=1");
            Input->Bindings[IK_Joy1] = TEXT("Axis aUp Speed=1");
            Input->Bindings[IK_Shift] = TEXT("Button bWalk");
            Input->Bindings['L'] = TEXT("Shot"); // a command whose calls can be counted
            const auto CountCalls = []
            { return GFileManager->FindFiles(*(FString(appUserDir()) + TEXT("Shot*.bmp")), 1, 0).Num(); };

            GConfig->SetString(TEXT("WinDrv.WindowsClient"), TEXT("UseJoystick"), TEXT("True"));
            Engine->Client->LoadConfig();
            INT Pipe[2];
            ASSERT_EQ(pipe2(Pipe, O_NONBLOCK), 0);
            JoystickFile = Pipe[0];
            const auto SetPadButton = [&](__s16 Value)
            {
                const js_event Event = {0, Value, JS_EVENT_BUTTON, 0};
                EXPECT_EQ(write(Pipe[1], &Event, sizeof(Event)), ssize_t(sizeof(Event)));
            };
            const auto GetMovement = [this]
            {
                Viewport->ReadInput(-1);
                Viewport->ReadInput(0.1f);
                const APlayerPawn* Player = Viewport->Actor;
                return std::tuple(Player->aForward, Player->aStrafe, Player->aUp, INT(Player->bWalk));
            };
            QWindow* Desktop = Widget->windowHandle();
            QTest::keyPress(Desktop, Qt::Key_R);
            QTest::keyPress(Desktop, Qt::Key_Shift);
            QTest::mousePress(Widget, Qt::RightButton);
            SetPadButton(1);
            QTest::keyPress(Desktop, Qt::Key_L);
            EXPECT_EQ(GetMovement(), std::tuple(20, 20, 20, 1));
            Engine->Tick(0);
            Input->ResetInput(); // a level was loaded
            QTest::simulateEvent(Desktop, true, Qt::Key_L, {}, {}, true);
            EXPECT_EQ(GetMovement(), std::tuple(20, 20, 20, 1));
            EXPECT_EQ(CountCalls(), 1);

            QTest::keyRelease(Desktop, Qt::Key_L);
            QTest::keyRelease(Desktop, Qt::Key_R);
            QTest::keyRelease(Desktop, Qt::Key_Shift);
            QTest::mouseRelease(Widget, Qt::RightButton);
            SetPadButton(0);
            EXPECT_EQ(GetMovement(), std::tuple(0, 0, 0, 0));
            QTest::keyPress(Desktop, Qt::Key_L);
            EXPECT_EQ(CountCalls(), 2);
            close(Pipe[1]);
        });
}

// Players write the bindings of sticks like those of keys, with a speed, which can be negative.
TEST_F(FWindowsClientTest, AStickMovesThePlayerAsFarAsItIsPushed)
{
    Run(
        [this]
        {
            GConfig->SetString(TEXT("WinDrv.WindowsClient"), TEXT("UseJoystick"), TEXT("True"));
            Engine->Client->LoadConfig();
            INT Pipe[2];
            ASSERT_EQ(pipe2(Pipe, O_NONBLOCK), 0);
            const js_event HalfLeft = {0, -16384, JS_EVENT_AXIS, 0};
            ASSERT_EQ(write(Pipe[1], &HalfLeft, sizeof(HalfLeft)), ssize_t(sizeof(HalfLeft)));
            JoystickFile = Pipe[0];

            GCache.Init(1 << 20, 64);
            Viewport->Input->Init(Viewport);
            const auto Strafe = [this](const TCHAR* Binding)
            {
                Viewport->Input->Bindings[IK_JoyAxis1] = Binding;
                Viewport->ReadInput(-1);
                Viewport->ReadInput(0.1f);
                return Viewport->Actor->aStrafe;
            };
            const FLOAT Plain = Strafe(TEXT("Axis aStrafe"));
            EXPECT_LT(Plain, -5);
            EXPECT_GT(Plain, -15);
            EXPECT_NEAR(Strafe(TEXT("Axis aStrafe Speed=1")), Plain, 0.01f);
            EXPECT_NEAR(Strafe(TEXT("Axis aStrafe Speed=-2")), -2 * Plain, 0.01f);
            close(Pipe[1]);
        });
}

// The lower part of the picture shows the player's health. It must not lie below the screen.
TEST_F(FWindowsClientTest, TheWindowFitsOnTheScreen)
{
    Run(
        [this]
        {
            const QSize Screen = Widget->screen()->availableSize();
            UViewport* Large = Engine->Client->CreateViewport(NAME_None);
            Large->OpenWindow(0, 0, 4000, 3000, INDEX_NONE, INDEX_NONE);
            EXPECT_EQ(Large->SizeX, Screen.width());
            EXPECT_LT(Large->SizeY, Screen.height()) << "no room for the title bar";
            EXPECT_GT(Large->SizeY, Screen.height() / 2);
        });
}

// A viewport in full screen captures the mouse without a click. Once it has changed to a window, it captures
// the mouse only when it is clicked.
TEST_F(FWindowsClientTest, TheFullScreenHoldsTheMouseFromTheStart)
{
    StartsFullscreen = 1;
    Run(
        [this]
        {
            ASSERT_TRUE(Viewport->IsFullscreen());
            for (const UBOOL Fullscreen : {1, 0, 1})
            {
                EXPECT_EQ(Viewport->IsFullscreen(), Fullscreen);
                EXPECT_EQ(QWidget::mouseGrabber(), Fullscreen ? Widget : nullptr);
                Engine->Events.clear();
                QTest::mouseMove(Widget, Widget->rect().center() + QPoint(20, 0));
                QTest::mouseMove(Widget, Widget->rect().center() + QPoint(30, 0));
                EXPECT_EQ(Engine->Events.empty(), !Fullscreen);

                // Movements from before a change of level don't turn the player in the new one.
                Engine->Events.clear();
                QCursor::setPos(Widget->mapToGlobal(QPoint(50, 40)));
                Viewport->UpdateInput(1);
                PumpMessages();
                EXPECT_THAT(Engine->Events, ElementsAre());
                Engine->Client->Exec(TEXT("TOGGLEFULLSCREEN"), *GLog);
                PumpMessages();
            }
        });
}

// A player has deleted the lines with the sizes from his settings.
TEST_F(FWindowsClientTest, MissingSizesGiveAPictureAllTheSame)
{
    Run(
        [this]
        {
            UClient* Client = Engine->Client;
            for (INT* Size : {&Client->WindowedViewportX, &Client->WindowedViewportY,
                              &Client->FullscreenViewportX, &Client->FullscreenViewportY})
                *Size = 0;
            Client->Init(Engine);
            UViewport* Other = Client->CreateViewport(NAME_None);
            EXPECT_GT(Other->SizeX, 600);
            EXPECT_GT(Other->SizeY, 400);
            delete Other;
            Client->Exec(TEXT("TOGGLEFULLSCREEN"), *GLog);
            EXPECT_GT(Viewport->SizeX, 600);
            EXPECT_GT(Viewport->SizeY, 400);
        });
}

// A frame that is wider than the screen gets black bars above and below. It isn't distorted.
TEST_F(FWindowsClientTest, TheFullScreenKeepsTheProportionsOfTheFrame)
{
    Run(
        [this]
        {
            const QSize Screen = Widget->screen()->size();
            Engine->Client->FullscreenViewportX = Screen.width() / 2;
            Engine->Client->FullscreenViewportY = Screen.height() / 4;
            Engine->Client->Exec(TEXT("TOGGLEFULLSCREEN"), *GLog);
            PumpMessages();
            Engine->Tick(0);
            std::fill_n(Viewport->ScreenPointer, Viewport->SizeX * Viewport->SizeY * 4, BYTE(255));
            const QImage Shown = Widget->grab().toImage();
            ASSERT_EQ(Shown.size(), Screen);
            for (const auto& [Y, Color] :
                 {std::pair(0.2, Qt::black), {0.3, Qt::white}, {0.7, Qt::white}, {0.8, Qt::black}})
                EXPECT_EQ(Shown.pixelColor(10, INT(Screen.height() * Y)), QColor(Color)) << Y;
        });
}

// ---- Overlapping views in a window -------------------------------------------------------------------------

namespace
{
// Overlapping views in a window, as in the level editor
class FViewsTest : public FWindowsClientTest
{
protected:
    void OpenViews()
    {
        GIsEditor = 1;
        OuterWindow.PerformCreateWindowEx(TEXT("Around"), WS_Visible, 0, 0, 400, 300);
        for (INT i = 0; i < 3; i++)
        {
            Frames[i].PerformCreateWindowEx(TEXT("View"), WS_Child | WS_Caption | WS_Visible, 20 + 60 * i,
                                            10 + 50 * i, 200, 150, OuterWindow.hWnd);
            UViewport* View = Engine->Client->CreateViewport(NAME_None);
            View->Actor = Viewport->Actor;
            const FWindowRect Inner = Frames[i].GetClientRect();
            View->OpenWindow(Frames[i].hWnd, 0, Inner.XL, Inner.YL, 0, 0);
        }
        TickTwice();
        Widget = QApplication::activeWindow();
    }
    void TickTwice()
    {
        for (INT i = 0; i < 2; i++)
        {
            Engine->Tick(0);
            PumpMessages();
        }
    }
    void DragTitle(INT Frame, FWindowPoint Offset)
    {
        Frames[Frame].BringWindowToTop();
        const FWindowRect Rect = Frames[Frame].GetWindowRect();
        const FWindowPoint Title = {Rect.X + 60, Rect.Y + 10};
        FUser(OuterWindow)
            .Drag({Title,
                   {Title.X + Offset.X / 2, Title.Y + Offset.Y / 2},
                   {Title.X + Offset.X, Title.Y + Offset.Y}});
        const FWindowRect Now = Frames[Frame].GetWindowRect();
        EXPECT_EQ(std::pair(Now.X - Rect.X, Now.Y - Rect.Y), std::pair(Offset.X, Offset.Y));
    }
    // Counts the pixels on the screen that differ from a freshly painted window.
    INT CountStalePixels()
    {
        PumpMessages();
        const QImage Shown =
            Widget->screen()->grabWindow(Widget->winId()).toImage().convertToFormat(QImage::Format_RGB32);
        const QImage Fresh = Widget->grab().toImage().convertToFormat(QImage::Format_RGB32);
        EXPECT_EQ(Shown.size(), Fresh.size());
        INT NumStale = 0;
        for (INT Y = 0; Y < Shown.height(); Y++)
            for (INT X = 0; X < Shown.width(); X++)
                NumStale += Shown.pixel(X, Y) != Fresh.pixel(X, Y);
        return NumStale;
    }

    WWindow OuterWindow, Frames[3];
};
} // namespace

TEST_F(FViewsTest, OverlappingViewsLeaveNoTracesInEachOther)
{
    Run(
        [this]
        {
            OpenViews();
            EXPECT_EQ(CountStalePixels(), 0);
            DragTitle(0, {70, 90});
            DragTitle(1, {-50, 40});
            DragTitle(2, {-80, -60});
            EXPECT_EQ(CountStalePixels(), 0);
            Frames[1].SetMaximized(1);
            EXPECT_EQ(CountStalePixels(), 0);
            Frames[1].SetMaximized(0);
            EXPECT_EQ(CountStalePixels(), 0);
            Widget->resize(340, 260);
            EXPECT_EQ(CountStalePixels(), 0);
            for (UViewport* View : Engine->Client->Viewports)
                // A viewport that is closed removes its actor from the level. This test has no level, so it
                // first takes the actors away from the viewports.
                View->Actor = nullptr;
            OuterWindow.MaybeDestroy();
            // only the first viewport is left: the others were closed with their windows
            EXPECT_EQ(Engine->Client->Viewports.Num(), 1);
        });
}
