#pragma once
// Shows the engine's viewports in windows of the desktop, and passes the input of keyboard, mouse and
// joystick to the engine. The class UWindowsClient owns all viewports of the program.

#include <chrono>
#include "Engine.h"
#include "KvJoystick.h"
#include "Window.h"

class UWindowsViewport;

// Draws all viewports in each tick, then waits until the next frame is due.
class KV_EXPORT KV_RECORD UWindowsClient : public UClient
{
    KV_OBJECT_CLASS(UWindowsClient, UClient, CLASS_Transient | CLASS_Config)
public:
    // Settings for the game's window, the joystick and the frame rate, stored in the configuration file
    UBOOL StartupFullscreen;
    UBOOL UseJoystick;
    INT FrameRate; // maximum number of frames per second; 0: no limit

    FJoystick Joystick;

    void StaticConstructor();

    void Init(UEngine* InEngine) override;
    void Tick() override;
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;
    UViewport* CreateViewport(FName Name) override;
    void SetCurrentViewport(UViewport* Viewport) override;

private:
    void WaitForFrame();

    std::chrono::steady_clock::time_point NextFrame;
};

// The window of a viewport. Passes the user's input to the engine.
class WViewportWindow : public WWindow
{
    KV_WINDOW_CLASS(WViewportWindow, "WinDrv")
public:
    explicit WViewportWindow(UWindowsViewport* InViewport) : Viewport(InViewport) {}

    // Functions that handle events of the window
    void OnPaint() override;
    void OnSize(DWORD Flags, INT NewX, INT NewY) override;
    void OnDestroy() override;
    void OnClose() override;
    void OnSetFocus() override;
    void OnKillFocus() override;

    // Functions that handle events of the keyboard. The repetition of a held key isn't another press: the key runs its
    // command only once.
    void OnKeyDown(INT Key) override { HandleKeyDown(Key, IST_Press); }
    void OnKeyRepeat(INT Key) override { HandleKeyDown(Key, IST_Hold); }
    void OnKeyUp(INT Key) override;
    void OnChar(TCHAR Character) override;

    // Functions that handle events of the mouse
    void OnMouseMove(DWORD Flags, INT X, INT Y) override;
    void OnRelativeMouseMove(INT X, INT Y) override;
    void OnMouseWheel(INT Steps) override;
    void OnButtonDown(DWORD Button, DWORD Flags, INT X, INT Y) override;
    void OnButtonUp(DWORD Button, DWORD Flags, INT X, INT Y) override;

private:
    FWindowRect GetFrameRect();
    void HandleKeyDown(INT Key, EInputAction Action);
    void ReleaseButton(DWORD Button);

    UWindowsViewport* const Viewport;
    DWORD ButtonsDown = 0; // pressed mouse buttons, as bits
    // The key that opens and closes the console was pressed. Its character depends on the keyboard, and isn't
    // part of the typed command.
    UBOOL IgnoresChar = 0;
    // Distance in pixels that the mouse has moved while at least one button was held. If it is short,
    // releasing a button counts as a click.
    INT Travel = 0;
};

class KV_EXPORT KV_RECORD UWindowsViewport : public UViewport
{
    KV_OBJECT_CLASS(UWindowsViewport, UViewport, CLASS_Transient)
public:
    UWindowsViewport();

    // Functions for the picture in the window. Unlock ends the drawing of a picture, and shows it if Blit is
    // set. RequestRepaint has the picture drawn again: at once in the game, and in the next tick in the
    // editor.
    void Unlock(UBOOL Blit) override;
    void RequestRepaint(UBOOL Blit) override;

    // Functions that open, close and resize the window
    void OpenWindow(DWORD ParentWindow, UBOOL Temporary, INT NewX, INT NewY, INT OpenX, INT OpenY) override;
    void CloseWindow() override;
    DWORD GetWindowHandle() override { return Window ? Window->hWnd : 0; }
    UBOOL IsFullscreen() override { return Window && Window->IsFullscreen(); }
    void TryRenderDevice(const TCHAR* ClassName, INT NewX, INT NewY, INT NewColorBytes,
                         UBOOL Fullscreen) override;
    void ToggleFullscreen();
    void DrawIfStale();
    void FitToWindow(); // resizes the picture to the window, or in full screen to the size in the settings

    // Functions that read the keyboard, the mouse and the joystick
    void ReadInput(FLOAT DeltaSeconds) override;
    void UpdateInput(UBOOL Reset) override;
    void SetMouseCapture(UBOOL Capture, UBOOL Clip, UBOOL FocusOnly) override;
    void UpdateMouseCapture(); // captures the mouse if the game wants it
    // Passes an event to the engine. A key that was also pressed in this frame is released only when EndFrame is
    // called, or before it is pressed again: the level reads the keys once in each frame, so it would miss a short
    // click.
    UBOOL InputEvent(INT Key, EInputAction Action, FLOAT Delta = 0.f);
    void EndFrame();

    UWindowsClient* GetClient() const { return static_cast<UWindowsClient*>(GetOuterUClient()); }
    UEngine* GetEngine() const { return GetClient()->Engine; }

private:
    void ReleaseTapped(INT Key);
    UBOOL StartRenderDevice(const TCHAR* ClassName, UBOOL Fullscreen);
    void ChangeResolution(INT NewX, INT NewY);

    WViewportWindow* Window;
    UBOOL WantsCapture;   // the engine wants the mouse captured while the window has the focus
    FLOAT FrameSeconds;   // duration of the frame whose input is read
    UBOOL IsStale;        // in the editor: the viewport's picture must be redrawn
    TArray<INT> HeldKeys; // keys that are down, and buttons of the mouse and the joystick
    TArray<INT> NewKeys;  // in the game: keys that were pressed in this frame, even if they are up again
};
