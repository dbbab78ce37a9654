#pragma once
// Viewports: the windows in which players see the level.

#include "Game/KvPlayer.h"
#include "View/KvHitProxy.h"

// State of the mouse and keyboard at a mouse event: the buttons and modifier keys that are down, whether the
// first button was just pressed, and whether the last button was just released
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

// A local player's view: a window with a render device, a canvas, a console and key bindings. A frame is
// drawn between Lock and Unlock.
class ENGINE_API KV_RECORD UViewport : public UPlayer
{
    KV_ABSTRACT_CLASS(UViewport, UPlayer, CLASS_Abstract | CLASS_Transient)
public:
    using WithinClass = UClient;

    UCanvas* Canvas;
    UInput* Input;
    URenderDevice* RenDev; // the render device; null if none could start
    UObject* ShownObject;  // the object that an editor view shows instead of a level, such as a texture
    INT Spare;

    // Size and colour depth of the viewport's frames, and data about drawing them
    FTime LastUpdateTime; // when the last frame was shown
    INT SizeX, SizeY;
    INT ColorBytes;
    INT FrameCount;
    INT Caps; // capabilities of the render device, one bit for each
    INT SpareWindow;
    UBOOL bDragging; // whether a mouse button is held
    DWORD LockFlags;
    DWORD ExtraPolyFlags; // flags (EPolyFlags) that are added to all polygons drawn in this viewport

    // Travel to another level, requested by the player
    INT PendingTravelType; // kind of the requested travel: an ETravelType
    FString PendingTravelURL;
    UBOOL bPendingTravelItems;

    // Data of the frame that is being drawn, or was drawn last
    FTime CurrentTime;
    BYTE* ScreenPointer; // the frame's pixels, valid until the next frame
    INT Stride;
    UBOOL HitTesting;
    INT HitX, HitY, HitXL, HitYL;
    TArray<INT> HitSizes; // sizes of the hit proxies that PushHit has added and PopHit hasn't removed

    // Settings of the editor's camera, saved here while another level is loaded
    FLOAT SavedZoom, SavedFov;
    INT SavedShowFlags, SavedRendMap, SavedMisc1, SavedMisc2;

    TArray<FColor> Thumbnail;
    INT ThumbnailX, ThumbnailY;

    // Overrides of UObject, FOutputDevice and FExec
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void Serialize(const TCHAR* Text, EName Event) override; // writes a message to the player's console
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;

    // Functions for the player's input. If DeltaSeconds is -1, ReadInput only resets the input axes.
    void ReadInput(FLOAT DeltaSeconds) override;
    virtual UBOOL SetDrag(UBOOL NewDrag); // sets whether a mouse button is held; returns the old value

    // Functions for the viewport's window and its frames. For OpenWindow, a size or position of -1 means the
    // value in the settings.
    virtual UBOOL IsFullscreen() = 0;
    virtual UBOOL Lock(FPlane FlashScale, FPlane FlashFog, FPlane ScreenClear, DWORD RenderLockFlags,
                       BYTE* HitData = nullptr, INT* HitSize = nullptr);
    virtual DWORD GetWindowHandle() = 0;
    virtual void Unlock(UBOOL Blit);
    virtual void RequestRepaint(UBOOL Blit) = 0; // redraws the view
    virtual void vtblPad0() {}
    virtual void OpenWindow(DWORD ParentWindow, UBOOL Temporary, INT NewX, INT NewY, INT OpenX,
                            INT OpenY) = 0;
    virtual void CloseWindow() = 0;
    virtual void UpdateInput(UBOOL Reset) = 0;
    virtual void vtblPad1() {}
    virtual void* GetServer() { return nullptr; }
    virtual void SetMouseCapture(UBOOL Capture, UBOOL Clip, UBOOL FocusOnly) = 0;
    virtual void vtblPad2() {}

    // Starts a render device, or the software device if that fails. A size or colour depth of -1 keeps the
    // current value.
    virtual void TryRenderDevice(const TCHAR* ClassName, INT NewX, INT NewY, INT NewColorBytes,
                                 UBOOL Fullscreen)
    {
    }

    // Functions that draw text in fonts of the operating system and play movies. Only some derived classes
    // implement them.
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

    // Functions that return properties of the current view mode
    UBOOL IsOrtho() const;
    UBOOL IsRealtime() const;
    UBOOL IsWire() const;
    BYTE ByteID() const;

    void ExecMacro(const TCHAR* FileName, FOutputDevice& Ar);

    // ScreenShot saves the last frame as a picture file. MakeThumbnail makes a smaller copy of the frame,
    // which SaveThumbnail saves. They return 0 if the file can't be written, or if the frame is too small for
    // the thumbnail.
    UBOOL ScreenShot(const TCHAR* FileName);
    UBOOL MakeThumbnail(INT NewX, INT NewY, INT Factor);
    UBOOL SaveThumbnail(const TCHAR* FileName, UBOOL bPowerOfTwo);

    // Hit testing: everything drawn between PushHit and PopHit belongs to the hit proxy.
    void PushHit(const HHitProxy& Hit, INT Size);
    void PopHit(UBOOL bForce);
    void ExecuteHits(const FHitCause& Cause, BYTE* HitData, INT HitSize);

protected:
    UViewport();
};
static_assert(sizeof(UViewport) == 260);

// During a hit test, everything drawn while this object exists belongs to the hit proxy.
class FHitScope
{
public:
    template<class T>
    FHitScope(UViewport* InViewport, const T& Hit) : Viewport(InViewport->HitTesting ? InViewport : nullptr)
    {
        if (Viewport)
            Viewport->PushHit(Hit, sizeof(Hit));
    }
    ~FHitScope()
    {
        if (Viewport)
            Viewport->PopHit(0);
    }
    FHitScope(const FHitScope&) = delete;
    FHitScope& operator=(const FHitScope&) = delete;

private:
    UViewport* Viewport;
};
