#include "KvWindowsClient.h"
#include <thread>

TCHAR GPackage[64] = TEXT("WinDrv");

KV_IMPLEMENT_CLASS(UWindowsClient)

void UWindowsClient::StaticConstructor()
{
    guard(UWindowsClient::StaticConstructor);
    const TCHAR* Display = TEXT("Display");
    KV_SETTING(UBoolProperty, StartupFullscreen, Display);
    KV_SETTING(UBoolProperty, UseJoystick, Display);
    KV_SETTING(UIntProperty, FrameRate, Display);
    unguard;
}

void UWindowsClient::Init(UEngine* InEngine)
{
    guard(UWindowsClient::Init);
    UClient::Init(InEngine);
    InitWindowing();
    PostEditChange(); // corrects invalid settings that were read from the configuration file
    // Without these lines in the settings, the picture would have a single pixel.
    for (INT* Width : {&WindowedViewportX, &FullscreenViewportX})
        *Width = *Width > 0 ? *Width : 1024;
    for (INT* Height : {&WindowedViewportY, &FullscreenViewportY})
        *Height = *Height > 0 ? *Height : 768;
    unguard;
}

UViewport* UWindowsClient::CreateViewport(FName Name)
{
    guard(UWindowsClient::CreateViewport);
    return new (this, Name) UWindowsViewport;
    unguard;
}

void UWindowsClient::SetCurrentViewport(UViewport* Viewport)
{
    guard(UWindowsClient::SetCurrentViewport);
    if (WWindow* Window = Viewport ? WWindow::Find(Viewport->GetWindowHandle()) : nullptr)
        Window->SetFocus();
    unguard;
}

void UWindowsClient::Tick()
{
    guard(UWindowsClient::Tick);
    for (UViewport* Each : Viewports)
    {
        auto* Viewport = static_cast<UWindowsViewport*>(Each);
        Viewport->EndFrame();
        if (Viewport->IsRealtime())
            Viewport->RequestRepaint(1);
        Viewport->DrawIfStale();
    }
    WaitForFrame();
    unguard;
}

// Waits until the next frame is due. Frames have a fixed schedule, so a slow frame doesn't delay the
// following ones. After a long delay, the schedule restarts.
void UWindowsClient::WaitForFrame()
{
    using namespace std::chrono;
    if (FrameRate <= 0 || !Engine->HasFrameCap())
        return;
    const auto FrameTime = duration_cast<steady_clock::duration>(duration<DOUBLE>(1.0 / FrameRate));
    const auto Now = steady_clock::now();
    NextFrame = std::max(NextFrame + FrameTime, Now - FrameTime);
    std::this_thread::sleep_until(NextFrame);
}

UBOOL UWindowsClient::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UWindowsClient::Exec);
    if (UClient::Exec(Cmd, Ar))
        return 1;
    if (!ParseCommand(&Cmd, TEXT("TOGGLEFULLSCREEN")))
        return 0;
    if (Viewports.Num())
        static_cast<UWindowsViewport*>(Viewports(0))->ToggleFullscreen();
    return 1;
    unguard;
}
