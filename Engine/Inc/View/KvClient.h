#pragma once
// The client: the program's viewports and the display settings.

#include "KvEngineTypes.h"

KV_ENUM(EDetail, DETAIL_High, DETAIL_Medium, DETAIL_Low, DETAIL_UltraLow)

// Owns the viewports. The engine's settings name the derived class that opens their windows, and the module
// that contains it.
class ENGINE_API KV_RECORD UClient : public UObject
{
    KV_ABSTRACT_CLASS(UClient, UObject, CLASS_Abstract | CLASS_Config)
public:
    UEngine* Engine;
    TArray<UViewport*> Viewports; // all viewports, in order of creation; each one adds and removes itself
    INT Spare;

    // Settings for the mouse, and for the size and the quality of the picture
    UBOOL CaptureMouse; // whether the window captures the mouse while the game isn't paused
    UBOOL CurvedSurfaces;
    UBOOL ScreenFlashes;
    UBOOL NoLighting;
    UBOOL Decals;
    UBOOL NoDynamicLights;
    UBOOL NoFractalAnim;
    INT WindowedViewportX, WindowedViewportY, WindowedColorBits;
    INT FullscreenViewportX, FullscreenViewportY, FullscreenColorBits;
    FLOAT Brightness; // brightness of the picture, from 0 to 1; 0.5 leaves the colours unchanged
    // A setting for renderers, from -3 to 3: above 0, they use coarser mip levels of textures, and below 0
    // finer ones. The renderer of this project ignores it.
    FLOAT MipFactor;
    INT SpareDetail;
    EDetail TextureDetail, SkinDetail;
    BYTE MoreSpareDetail[24];
    // A setting for renderers: they may leave out details while the frame rate is lower than this. The
    // renderer of this project ignores it.
    FLOAT MinDesiredFrameRate;
    INT ParticleDensity;

    void StaticConstructor();

    // Overrides of UObject
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void PostEditChange() override;

    // Functions that the derived class overrides. Each override must first call the base version, which
    // exists even if it is pure virtual.
    virtual void Init(UEngine* InEngine) = 0;
    virtual void Flush(UBOOL AllowPrecache); // drops the cached textures of all render devices
    virtual void vtblPad0() {}
    virtual void vtblPad1() {}
    virtual void Tick() = 0; // draws all viewports, then sleeps until the next frame is due
    virtual UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) = 0;
    virtual UViewport* CreateViewport(FName Name) = 0;
    // Sets the viewport that receives keyboard and mouse input; null for none.
    virtual void SetCurrentViewport(UViewport* Viewport) = 0;

protected:
    UClient();
};
static_assert(sizeof(UClient) == 160);
