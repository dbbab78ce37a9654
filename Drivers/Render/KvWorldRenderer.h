#pragma once
// The renderer: finds the visible part of a level, and draws it with the viewport's render device.

#include "KvLightMaps.h"
#include "KvVisibility.h"
#include <memory>
#include <vector>

// A texture of a single colour, for surfaces without a texture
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

    // Functions that are called before and after drawing a view
    void PreRenderFrame(FSceneNode* Frame) override;
    void PostRenderFrame(FSceneNode* Frame) override;
    FSceneNode* CreateMasterFrame(UViewport* Viewport, FVector Location, FRotator Rotation,
                                  FScreenBounds* Bounds) override;
    void FinishMasterFrame() override;

    // Functions that draw the level, actors and shapes
    void DrawWorld(FSceneNode* Frame) override;
    void DrawActor(FSceneNode* Frame, AActor* Actor) override;
    void DrawBox(FSceneNode* Frame, FPlane Color, DWORD LineFlags, const FBox& Box,
                 const FCoords& Coords) override;
    void DrawCylinder(FSceneNode* Frame, FPlane Color, DWORD LineFlags, const FCoords& Coords, FLOAT Radius,
                      FLOAT HalfHeight, FLOAT SecondRadius) override;
    void PrecacheViewport(UViewport* Viewport) override;

private:
    void DrawPlainWorld(FSceneNode* Frame, ULevel* Level); // draws without textures (KvPlainView.cpp)

    // Functions that draw a single object instead of the level (KvShownObject.cpp)
    UBOOL DrawShownObject(FSceneNode* Frame);
    void DrawShownTexture(FSceneNode* Frame, UTexture* Texture);
    void DrawShownMesh(FSceneNode* Frame, UMesh* Mesh);

    // Gives FViewDrawer, which draws a single view of a level, access to the textures and lights below.
    friend class FViewDrawer;
    FTextureInfo& LockTexture(UTexture* Texture, const FSceneNode& Frame); // a null Texture gives a grey one

    FPlainTexture White{0, 0xFFFFFF}, Grey{1, 0x808080};
    FPlainTexture Glow{2, 0x204060};                      // texture drawn over selected surfaces
    std::unordered_map<UTexture*, FTextureInfo> Textures; // the textures locked in this frame
    FLightMaps Lights;
    ASkyZoneInfo* Sky = nullptr; // sky zone of the current level
    // The views that are being drawn, the innermost last. For example, script can draw a small view from
    // another camera while the player's view is being drawn.
    std::vector<std::unique_ptr<FSceneNode>> Frames;
};
