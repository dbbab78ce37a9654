#pragma once
// The renderer: walks the level and has the viewport's device draw what is seen.

#include "KvLightMaps.h"
#include "KvVisibility.h"
#include <memory>
#include <vector>

// A texture in one colour, for what has none
struct FPlainTexture
{
    explicit FPlainTexture(INT Number, DWORD Color);

    FTextureInfo Info;
    FMipmapBase Mip;
    DWORD Texel;
};

class KV_EXPORT KV_RECORD UWorldRenderer : public URenderBase
{
    KV_OBJECT_CLASS(UWorldRenderer, URenderBase, CLASS_Transient)
public:
    UWorldRenderer();

    // Views
    void PreRenderFrame(FSceneNode* Frame) override;
    void PostRenderFrame(FSceneNode* Frame) override;
    FSceneNode* CreateMasterFrame(UViewport* Viewport, FVector Location, FRotator Rotation,
                                  FScreenBounds* Bounds) override;
    void FinishMasterFrame() override;

    // Drawing
    void DrawWorld(FSceneNode* Frame) override;
    void DrawActor(FSceneNode* Frame, AActor* Actor) override;
    void DrawBox(FSceneNode* Frame, FPlane Color, DWORD LineFlags, const FBox& Box,
                 const FCoords& Coords) override;
    void DrawCylinder(FSceneNode* Frame, FPlane Color, DWORD LineFlags, const FCoords& Coords, FLOAT Radius,
                      FLOAT HalfHeight, FLOAT SecondRadius) override;
    void PrecacheViewport(UViewport* Viewport) override;

private:
    void DrawPlainWorld(FSceneNode* Frame, ULevel* Level); // KvPlainView.cpp

    // Views that show no level (KvShownObject.cpp)
    UBOOL DrawShownObject(FSceneNode* Frame);
    void DrawShownTexture(FSceneNode* Frame, UTexture* Texture);
    void DrawShownMesh(FSceneNode* Frame, UMesh* Mesh);

    // For FViewDrawer
    friend class FViewDrawer;
    FTextureInfo& LockTexture(UTexture* Texture, const FSceneNode& Frame); // plain grey without one

    FPlainTexture White{0, 0xFFFFFF}, Grey{1, 0x808080};
    FPlainTexture Glow{2, 0x204060};                      // on what is selected
    std::unordered_map<UTexture*, FTextureInfo> Textures; // those that this frame has locked
    FLightMaps Lights;
    ASkyZoneInfo* Sky = nullptr;                     // of the level that is drawn
    std::vector<std::unique_ptr<FSceneNode>> Frames; // master frames, the innermost last
};
