#pragma once
// The renderer: walks the level and has the viewport's device draw what is seen.

#include "KvVisibility.h"
#include <memory>
#include <vector>

// Numbers under which devices keep what isn't a texture: those of textures are far smaller.
constexpr QWORD CACHE_Plain = QWORD(1) << 60;

// A texture that is white all over, for what has none
struct FPlainTexture
{
    FPlainTexture();

    FTextureInfo Info;
    FMipmapBase Mip;
    DWORD Texel = 0xFFFFFFFF;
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
    // Plain colours (KvPlainView.cpp)
    void DrawPlainWorld(FSceneNode* Frame, ULevel* Level);
    void DrawWireWorld(FSceneNode* Frame, ULevel* Level);

    FPlainTexture Plain;
    std::vector<std::unique_ptr<FSceneNode>> Frames; // master frames, the innermost last
};
