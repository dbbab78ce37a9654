#pragma once
// The render device that needs no graphics card.

#include "KvSoftPicture.h"
#include "KvTextureCache.h"
#include "View/KvRender.h"

class KV_EXPORT KV_RECORD USoftwareRenderDevice : public URenderDevice
{
    KV_OBJECT_CLASS(USoftwareRenderDevice, URenderDevice, CLASS_Config)
public:
    USoftwareRenderDevice();

    // Functions that start, change and stop the device
    UBOOL Init(UViewport* InViewport, INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen) override;
    UBOOL ChangeResolution(INT NewX, INT NewY, INT NewColorBytes, UBOOL Fullscreen) override;
    void Exit() override;
    void Flush(UBOOL AllowPrecache) override;

    // Functions that begin and end a frame, and set its view
    void Lock(FPlane InFlashScale, FPlane InFlashFog, FPlane ScreenClear, DWORD RenderLockFlags,
              BYTE* InHitData, INT* InHitSize) override;
    void Unlock(UBOOL Blit) override;
    void SetSceneNode(FSceneNode* Frame) override;
    void ReadPixels(FColor* Pixels) override;
    void EndFlash() override;
    void PrecacheTexture(FTextureInfo& Info, DWORD PolyFlags) override;

    // Functions that draw polygons, tiles and lines
    void DrawLitPolygon(FSceneNode* Frame, FTextureInfo& Info, FTextureInfo* LightMap,
                        const FLitPoint* Points, INT NumPoints, DWORD PolyFlags) override;
    void DrawGouraudPolygonList(FSceneNode* Frame, FTextureInfo& Info, FTransTexture** Pts, INT NumPts,
                                INT FirstPt, INT PolyPoints, DWORD PolyFlags, FSpanBuffer* Span) override;
    void DrawTile(FSceneNode* Frame, FTextureInfo& Info, FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL, FLOAT U,
                  FLOAT V, FLOAT UL, FLOAT VL, FSpanBuffer* Span, FLOAT Z, FPlane Color, FPlane Fog,
                  DWORD PolyFlags) override;
    void Draw2DLine(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FVector P1, FVector P2) override;
    void Draw2DPoint(FSceneNode* Frame, FPlane Color, DWORD LineFlags, FLOAT X1, FLOAT Y1, FLOAT X2, FLOAT Y2,
                     FLOAT Z) override;
    void ClearDepth(FSceneNode* Frame) override;

    // Functions that begin and end a hit proxy, which marks what is drawn as clickable
    void PushHit(const BYTE* Data, INT Size) override;
    void PopHit(INT Size, UBOOL bForce) override;

protected:
    // Renders a frame that will be shown. Derived classes can override this to use a graphics card. Hit tests
    // don't call this function: they need only a few pixels, so the processor always renders them.
    virtual void Paint(FSoftPicture& Frame, DWORD* FramePixels) { Frame.Finish(FramePixels); }

private:
    // A hit proxy (a clickable part of the picture) in the current frame. Its HitId is its index + 1.
    struct FProxy
    {
        INT Parent;       // index of the enclosing hit proxy, or -1
        INT Offset, Size; // position and size of the hit proxy's data in ProxyBytes
    };
    FPictureState GetState(FTextureInfo& Info, DWORD PolyFlags) const;
    void WriteHit();

    // Textures and worker threads, shared by the devices of all viewports.
    struct FShared
    {
        FShared();
        FTextureCache Textures;
        FWorkers Workers;
    };
    static std::weak_ptr<FShared> AnyShared;
    std::shared_ptr<FShared> Shared;
    std::unique_ptr<FSoftPicture> Picture;
    std::unique_ptr<FTexels> White;
    std::vector<DWORD> Pixels; // pixels of the last picture
    std::vector<FPicturePoint> Corners;

    UBOOL IsLocked;
    FPlane FlashScale, FlashFog;

    BYTE* HitData;
    INT* HitSize;
    std::vector<FProxy> Proxies;
    std::vector<BYTE> ProxyBytes;
    INT OpenProxy; // index of the innermost hit proxy (a clickable part of the picture) being drawn, or -1
    INT ForcedProxy;
};
