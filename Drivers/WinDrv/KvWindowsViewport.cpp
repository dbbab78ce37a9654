#include "KvWindowsClient.h"

KV_IMPLEMENT_CLASS(UWindowsViewport)

UWindowsViewport::UWindowsViewport()
{
    SizeX = GetClient()->WindowedViewportX;
    SizeY = GetClient()->WindowedViewportY;
    ColorBytes = 4; // frames always have 32 bits per pixel
}

// ---- Repainting --------------------------------------------------------------------------------------------

void UWindowsViewport::Unlock(UBOOL Blit)
{
    guard(UWindowsViewport::Unlock);
    UViewport::Unlock(Blit);
    if (Blit && Window)
        Window->UpdateWindow();
    unguard;
}

void UWindowsViewport::RequestRepaint(UBOOL Blit)
{
    guard(UWindowsViewport::RequestRepaint);
    if (!RenDev || !Actor)
        return;
    if (GIsEditor && Window)
    {
        IsStale = 1; // the next tick redraws the picture once, however many requests there are
        return;
    }
    // The frame of a minimised game leaves out the world, which takes most of the time. The sounds need the frame.
    const UBOOL HidesWorld = Console && !Console->bHideWorld && Window && Window->IsMinimized();
    if (HidesWorld)
        Console->bHideWorld = 1;
    GetEngine()->Draw(this, Blit);
    if (HidesWorld)
        Console->bHideWorld = 0;
    unguard;
}

// Redraws the picture if this was requested. A hidden view is redrawn only when it becomes visible.
void UWindowsViewport::DrawIfStale()
{
    if (!IsStale || !Window || !Window->IsVisible())
        return;
    IsStale = 0;
    GetEngine()->Draw(this, 0);
    Window->InvalidateWindow();
}

// ---- Window management -------------------------------------------------------------------------------------

// Opens the game's window, or one of the editor's views inside of the window ParentWindow.
void UWindowsViewport::OpenWindow(DWORD ParentWindow, UBOOL, INT NewX, INT NewY, INT OpenX, INT OpenY)
{
    guard(UWindowsViewport::OpenWindow);
    checkthat(!Window);
    NewX = NewX == INDEX_NONE ? SizeX : NewX;
    NewY = NewY == INDEX_NONE ? SizeY : NewY;
    if (!ParentWindow)
    {
        constexpr INT Bars = 80; // height of the title bar and of the desktop's panel
        const FWindowRect Screen = GetScreenRect();
        NewX = Min(NewX, Screen.XL);
        NewY = Min(NewY, Screen.YL - Bars);
    }
    Window = new WViewportWindow(this);
    Window->PerformCreateWindowEx(
        LocalizeGeneral("MainMenu", TEXT("Startup")), WS_Opaque | (ParentWindow ? DWORD(WS_Child) : 0),
        OpenX == INDEX_NONE ? WINDOW_DefaultPosition : OpenX,
        OpenY == INDEX_NONE ? WINDOW_DefaultPosition : OpenY, NewX, NewY, ParentWindow);

    const UBOOL Fullscreen = GetClient()->StartupFullscreen && !ParentWindow;
    if (!RenDev)
        TryRenderDevice(TEXT("ini:Engine.Engine.GameRenderDevice"), NewX, NewY, INDEX_NONE, Fullscreen);
    if (!RenDev && !GIsEditor)
        GError->Log(NAME_FriendlyError, LocalizeError("NoRenderDevice", TEXT("WinDrv")));
    if (Fullscreen)
        ToggleFullscreen();
    Window->Show(1);
    if (ParentWindow)
        return; // a child window doesn't take the focus from another window
    Window->BringWindowToTop();
    Window->SetFocus();
    unguard;
}

void UWindowsViewport::CloseWindow()
{
    guard(UWindowsViewport::CloseWindow);
    delete std::exchange(Window, nullptr);
    unguard;
}

void UWindowsViewport::ToggleFullscreen()
{
    guard(UWindowsViewport::ToggleFullscreen);
    if (!Window)
        return;
    Window->SetFullscreen(!IsFullscreen());
    FitToWindow();
    UpdateMouseCapture();
    unguard;
}

void UWindowsViewport::FitToWindow()
{
    if (IsFullscreen())
        ChangeResolution(GetClient()->FullscreenViewportX, GetClient()->FullscreenViewportY);
    else if (Window)
        ChangeResolution(Window->GetClientRect().XL, Window->GetClientRect().YL);
}

// ---- Render device and resolution --------------------------------------------------------------------------

// Starts a render device. If this fails, uses the software device, which always works, but keeps the user's
// setting for the next start.
void UWindowsViewport::TryRenderDevice(const TCHAR* ClassName, INT NewX, INT NewY, INT NewColorBytes,
                                       UBOOL Fullscreen)
{
    guard(UWindowsViewport::TryRenderDevice);
    ScreenPointer = nullptr;
    if (RenDev)
        RenDev->Exit();
    delete std::exchange(RenDev, nullptr);
    SizeX = Max(NewX == INDEX_NONE ? SizeX : NewX, 1);
    SizeY = Max(NewY == INDEX_NONE ? SizeY : NewY, 1);

    const TCHAR* SoftwareDevice = TEXT("SoftDrv.SoftwareRenderDevice");
    if (StartRenderDevice(ClassName, Fullscreen))
        return;
    GLog->Logf(NAME_Warning, TEXT("%s can't start: the viewport takes %s"), ClassName, SoftwareDevice);
    StartRenderDevice(SoftwareDevice, Fullscreen);
    unguard;
}

UBOOL UWindowsViewport::StartRenderDevice(const TCHAR* ClassName, UBOOL Fullscreen)
{
    UClass* Class = StaticLoadClass(URenderDevice::StaticClass(), nullptr, ClassName);
    if (!Class)
        return 0;
    RenDev = ConstructObject<URenderDevice>(Class);
    if (RenDev->Init(this, SizeX, SizeY, ColorBytes, Fullscreen))
        return 1;
    delete std::exchange(RenDev, nullptr);
    return 0;
}

void UWindowsViewport::ChangeResolution(INT NewX, INT NewY)
{
    guard(UWindowsViewport::ChangeResolution);
    NewX = Max(NewX, 1);
    NewY = Max(NewY, 1);
    if (!RenDev || (NewX == SizeX && NewY == SizeY) ||
        !RenDev->ChangeResolution(NewX, NewY, ColorBytes, IsFullscreen()))
        return;
    SizeX = NewX;
    SizeY = NewY;
    ScreenPointer = nullptr; // discards the old frame, which has the wrong size
    if (Console)
        Console->eventVideoChange();
    RequestRepaint(1);
    unguard;
}

// ---- Input -------------------------------------------------------------------------------------------------

UBOOL UWindowsViewport::InputEvent(INT Key, EInputAction Action, FLOAT Delta)
{
    if (Action == IST_Press)
    {
        ReleaseTapped(Key); // the engine ignores the press of a key that is already down
        HeldKeys.AddUnique(Key);
        if (!GIsEditor)
            NewKeys.AddItem(Key);
    }
    else if (Action == IST_Release)
    {
        HeldKeys.RemoveItem(Key);
        if (NewKeys.IndexOf(Key) != INDEX_NONE)
            return 1;
    }
    return GetEngine()->InputEvent(this, EInputKey(Key), Action, Delta);
}

// Passes on the release of a key that was pressed and released in this frame.
void UWindowsViewport::ReleaseTapped(INT Key)
{
    if (NewKeys.RemoveItem(Key) && HeldKeys.IndexOf(Key) == INDEX_NONE)
        GetEngine()->InputEvent(this, EInputKey(Key), IST_Release, 0.f);
}

void UWindowsViewport::EndFrame()
{
    while (NewKeys.Num())
        ReleaseTapped(NewKeys(0));
}

void UWindowsViewport::SetMouseCapture(UBOOL Capture, UBOOL Clip, UBOOL FocusOnly)
{
    guard(UWindowsViewport::SetMouseCapture);
    WantsCapture = Capture;
    UpdateMouseCapture();
    unguard;
}

// Captures or releases the mouse. It is captured only while the window has the focus: in full screen always,
// otherwise if the engine requests it.
void UWindowsViewport::UpdateMouseCapture()
{
    if (Window)
        Window->SetMouseCapture((WantsCapture || IsFullscreen()) && Window->HasFocus());
}

void UWindowsViewport::ReadInput(FLOAT DeltaSeconds)
{
    guard(UWindowsViewport::ReadInput);
    FrameSeconds = DeltaSeconds;
    UViewport::ReadInput(DeltaSeconds);
    unguard;
}

// Reads only the joystick, because the keyboard and the mouse report their input as events. A joystick axis
// acts like a key that is held for a part of the frame, so the speed in its binding counts, too.
//
// If Reset is set, a level was loaded, and the input system has forgotten which keys are down. Marks them as down
// again, which doesn't run their commands: the player walks on, but F9 doesn't load the saved game again. Also
// discards the movement of the mouse since the last frame.
void UWindowsViewport::UpdateInput(UBOOL Reset)
{
    guard(UWindowsViewport::UpdateInput);
    if (Reset && Window)
    {
        Window->SetMouseCapture(0);
        UpdateMouseCapture();
        for (const INT Key : HeldKeys)
            Input->KeepDown(EInputKey(Key));
    }
    if (!GetClient()->UseJoystick)
        return;
    FJoystick& Joystick = GetClient()->Joystick;
    Joystick.Poll([this](INT Button, UBOOL Down)
                  { InputEvent(IK_Joy1 + Button, Down ? IST_Press : IST_Release); });
    for (INT Axis = 0; Axis < FJoystick::NumAxes && !Reset; Axis++)
        if (const FLOAT Value = Joystick.GetAxis(Axis); Value != 0.f)
            Input->DirectAxis(EInputKey(IK_JoyAxis1 + Axis), 1.f, Value * FrameSeconds);
    unguard;
}
