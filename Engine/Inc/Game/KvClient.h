#pragma once
// The client: the program's viewports and the display settings.

#include "KvEngineTypes.h"

KV_ENUM(EDetail, DETAIL_High, DETAIL_Medium, DETAIL_Low, DETAIL_UltraLow)

// Owns the viewports. A module derives from it the class that opens windows; the settings name it.
class ENGINE_API KV_RECORD UClient : public UObject
{
    KV_ABSTRACT_CLASS(UClient, UObject, CLASS_Abstract | CLASS_Config)
public:
    UEngine* Engine;
    TArray<UViewport*> Viewports; // in order of creation; each viewport adds and removes itself
    INT Spare;

    // Settings
    UBOOL CaptureMouse; // while the game isn't paused
    UBOOL CurvedSurfaces;
    UBOOL ScreenFlashes;
    UBOOL NoLighting;
    UBOOL Decals;
    UBOOL NoDynamicLights;
    UBOOL NoFractalAnim;
    INT WindowedViewportX, WindowedViewportY, WindowedColorBits;
    INT FullscreenViewportX, FullscreenViewportY, FullscreenColorBits;
    FLOAT Brightness; // 0 to 1; 0.5 changes nothing
    FLOAT MipFactor;  // -3 to 3: how much coarser textures are
    INT SpareDetail;
    EDetail TextureDetail, SkinDetail;
    BYTE MoreSpareDetail[24];
    FLOAT MinDesiredFrameRate; // below this rate, renderers reduce details
    INT ParticleDensity;

    void StaticConstructor();

    // Overrides of UObject
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void PostEditChange() override;

    // For the module, whose overrides must call the base versions first, also those of pure functions.
    virtual void Init(UEngine* InEngine) = 0;
    virtual void Flush(UBOOL AllowPrecache); // drops the cached textures of all render devices
    virtual void vtblPad0() {}
    virtual void vtblPad1() {}
    virtual void Tick() = 0; // draws all viewports, then sleeps until the next frame is due
    virtual UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) = 0;
    virtual UViewport* CreateViewport(FName Name) = 0;
    // the viewport that gets the input; null for none
    virtual void SetCurrentViewport(UViewport* Viewport) = 0;

protected:
    UClient();
};
static_assert(sizeof(UClient) == 160);
