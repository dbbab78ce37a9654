#pragma once
// Viewports.

#include "Game/KvHitProxy.h"
#include "Game/KvPlayer.h"

// What the engine gets with the mouse: the buttons and keys that are held, and that the first one was pressed just now,
// or the last one let go
enum EClickFlags : DWORD
{
    CLICK_Left = 0x01,
    CLICK_Right = 0x02,
    CLICK_Middle = 0x04,
    CLICK_FirstHit = 0x08,
    CLICK_LastRelease = 0x10,
    CLICK_Shift = 0x20,
    CLICK_Ctrl = 0x40,
};

// A player's view on this machine: a window with a render device, a canvas, a console and key bindings. Between Lock and
// Unlock a frame is drawn.
class ENGINE_API KV_RECORD UViewport : public UPlayer
{
    KV_ABSTRACT_CLASS(UViewport, UPlayer, CLASS_Abstract | CLASS_Transient)
public:
    using WithinClass = UClient;

    UCanvas* Canvas;
    UInput* Input;
    URenderDevice* RenDev; // null while none could start
    UObject* ShownObject;  // what an editor's view shows
    INT Spare;

    // Frames
    FTime LastUpdateTime; // when the last one was shown
    INT SizeX, SizeY;
    INT ColorBytes;
    INT FrameCount;
    INT Caps; // of the device; the low three bits go into ByteID
    INT SpareWindow;
    UBOOL bDragging; // a mouse button is held
    DWORD LockFlags;
    DWORD ExtraPolyFlags; // of everything that is drawn

    // Where the player wants to go
    INT PendingTravelType; // an ETravelType
    FString PendingTravelURL;
    UBOOL bPendingTravelItems;

    // The frame that is being drawn
    FTime CurrentTime;
    BYTE* ScreenPointer; // its pixels: they stay until the next one
    INT Stride;
    UBOOL HitTesting;
    INT HitX, HitY, HitXL, HitYL;
    TArray<INT> HitSizes; // of the proxies that are open

    // Of the editor's camera while levels change
    FLOAT SavedZoom, SavedFov;
    INT SavedShowFlags, SavedRendMap, SavedMisc1, SavedMisc2;

    TArray<FColor> Thumbnail;
    INT ThumbnailX, ThumbnailY;

    // What every object, output device and command executor does
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void Serialize(const TCHAR* Text, EName Event) override; // goes to the console
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;

    // Input. A time of -1 leaves the devices alone.
    void ReadInput(FLOAT DeltaSeconds) override;
    virtual UBOOL SetDrag(UBOOL NewDrag); // returns the old state

    // The window; a size or place of -1 leaves the choice to the settings
    virtual UBOOL IsFullscreen() = 0;
    virtual UBOOL Lock(FPlane FlashScale, FPlane FlashFog, FPlane ScreenClear, DWORD RenderLockFlags,
                       BYTE* HitData = nullptr, INT* HitSize = nullptr);
    virtual DWORD GetWindowHandle() = 0;
    virtual void Unlock(UBOOL Blit);
    virtual void RequestRepaint(UBOOL Blit) = 0; // draws the view anew
    virtual void vtblPad0() {}
    virtual void OpenWindow(DWORD ParentWindow, UBOOL Temporary, INT NewX, INT NewY, INT OpenX,
                            INT OpenY) = 0;
    virtual void CloseWindow() = 0;
    virtual void UpdateInput(UBOOL Reset) = 0;
    virtual void vtblPad1() {}
    virtual void* GetServer() { return nullptr; }
    virtual void SetMouseCapture(UBOOL Capture, UBOOL Clip, UBOOL FocusOnly) = 0;
    virtual void vtblPad2() {}

    // If the device can't start, the software device takes its place. Sizes and depth of -1 stay as they are.
    virtual void TryRenderDevice(const TCHAR* ClassName, INT NewX, INT NewY, INT NewColorBytes,
                                 UBOOL Fullscreen)
    {
    }

    // Text in fonts of the desktop, and movies, where the window can show them
    virtual void DrawString(DWORD PolyFlags, UFont* Font, INT& X, INT& Y, const TCHAR* Text,
                            const FPlane& Color)
    {
    }
    virtual UFont* CreateNativeFont(const TCHAR* Name, INT Height) { return nullptr; }
    virtual UBOOL LoadSmackerMovie(const TCHAR* FileName) { return 0; }
    virtual UBOOL BlitNextSmackerFrame() { return 1; }
    virtual UBOOL ShutdownSmacker() { return 1; }

    UClient* GetOuterUClient() const;
    BYTE* _Screen(INT X, INT Y) { return ScreenPointer + (X + Y * Stride) * ColorBytes; }

    // How the actor looks at the world
    UBOOL IsOrtho() const;
    UBOOL IsRealtime() const;
    UBOOL IsWire() const;
    BYTE ByteID() const;

    void ExecMacro(const TCHAR* FileName, FOutputDevice& Ar);

    // Pictures of the last frame, in files and as Thumbnail. 0: the file can't be written, the size doesn't fit.
    UBOOL ScreenShot(const TCHAR* FileName);
    UBOOL MakeThumbnail(INT NewX, INT NewY, INT Factor);
    UBOOL SaveThumbnail(const TCHAR* FileName, UBOOL bPowerOfTwo);

    // Hit proxies: what is drawn between the two belongs to it.
    void PushHit(const HHitProxy& Hit, INT Size);
    void PopHit(UBOOL bForce);
    void ExecuteHits(const FHitCause& Cause, BYTE* HitData, INT HitSize);

protected:
    UViewport();
};
static_assert(sizeof(UViewport) == 260);
