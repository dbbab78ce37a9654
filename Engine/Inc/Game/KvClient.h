#pragma once
// The client: the program's viewports and the settings of the picture.

#include "KvEngineTypes.h"

KV_ENUM(EDetail, DETAIL_High, DETAIL_Medium, DETAIL_Low, DETAIL_UltraLow)

// Owns the viewports. The class that opens windows is a module of its own, named by the settings.
class ENGINE_API KV_RECORD UClient : public UObject
{
    KV_ABSTRACT_CLASS(UClient, UObject, CLASS_Abstract | CLASS_Config)
public:
    UEngine* Engine;
    TArray<UViewport*> Viewports; // in the order in which they were made; each adds and removes itself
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
    FLOAT MinDesiredFrameRate; // renderers leave details out before it gets slower
    INT ParticleDensity;

    void StaticConstructor();

    // What every object does
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void PostEditChange() override;

    // For the module. It calls the pure ones' bodies first.
    virtual void Init(UEngine* InEngine) = 0;
    virtual void Flush(UBOOL AllowPrecache); // every device's textures
    virtual void vtblPad0() {}
    virtual void vtblPad1() {}
    virtual void Tick() = 0; // draws all viewports, then waits for the next frame's time
    virtual UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) = 0;
    virtual UViewport* CreateViewport(FName Name) = 0;
    virtual void SetCurrentViewport(UViewport* Viewport) = 0; // which gets the input; null: none

protected:
    UClient();
};
static_assert(sizeof(UClient) == 160);
