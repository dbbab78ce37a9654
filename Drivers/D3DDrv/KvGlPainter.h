#pragma once
// Renders pictures with OpenGL. Independent of the engine.

#include "KvGlTextures.h"
#include "KvPicture.h"

// One painter serves all viewports: each picture is drawn and read back before the next one starts.
class FGlPainter
{
public:
    // Returns the shared painter, which exists as long as somebody refers to it. Returns null and a reason if
    // there is no graphics card.
    static std::shared_ptr<FGlPainter> Get(bool AllowsSoftware, std::string& Error);

    explicit FGlPainter(std::shared_ptr<FGlContext> InContext);

    // Draws the recorded picture, and copies its pixels to Pixels. Returns false if the graphics card or its
    // driver has failed.
    bool Paint(const FPicture& Picture, DWORD* Pixels);

    const FGlContext& GetContext() const { return *Context; }

private:
    // The polygons of one recorded draw call. Successive batches with the same OpenGL state are drawn in a
    // single OpenGL call.
    struct FDrawBatch
    {
        const FPicture::FDraw* Draw; // the recorded draw call from which these polygons come
        DWORD Texture, LightPage;
        INT FirstPoint, NumPoints, PointsPerPolygon;
        INT FirstIndex = 0; // position in Indices where the vertex indices of these polygons begin

        bool HasSameState(const FDrawBatch& Other) const;
        bool CanBeReordered() const;
    };

    // Functions that create the vertices for the recorded draw calls (KvGlPoints.cpp). Vertices of polygons
    // are in view space. Tiles, lines and tints are drawn directly on the screen: their vertices have pixel
    // coordinates in X and Y, and the depth in Z. A tile is a rectangle with a texture. A tint changes the
    // colours of a whole view.
    void Collect(const FPicture& Picture);
    void AddPolygons(const FPicture& Picture, const FPicture::FDraw& Draw);
    void AddTile(const FPicture& Picture, const FPicture::FDraw& Draw);
    void AddLine(const FPicture& Picture, const FPicture::FDraw& Draw);
    void AddTint(const FPicture& Picture, const FPicture::FDraw& Draw);
    FDrawBatch& AddBatch(const FPicture::FDraw& Draw);

    // Functions that execute the recorded draw calls of a picture with OpenGL
    void PrepareTarget(INT SizeX, INT SizeY);
    void SortBatches();
    void UploadPoints();
    void DrawBatches(const FPicture& Picture) const;
    void SetState(const FPicture& Picture, const FDrawBatch& Batch) const;
    void CopyPicture(const FPictureView& View) const;

    std::shared_ptr<FGlContext> Context;
    FGlTextures Textures;
    FTexels White;

    DWORD Program, Layout, PointBuffer, IndexBuffer;
    DWORD Smooth, Coarse, Clamped; // OpenGL sampler objects, which choose the texture filter
    DWORD Framebuffer, Color, Depth;
    // A texture with a copy of what was drawn so far. It is needed to change the colours of the whole view
    // (AddTint), because a shader can't read the picture to which it is drawing.
    DWORD PictureCopy;
    INT TargetX = 0, TargetY = 0;
    struct
    {
        INT Projection, DepthScale, CutPlane, Mode, Add;
    } Uniforms;

    std::vector<FPicturePoint> Points;
    std::vector<FDrawBatch> Batches;
    std::vector<DWORD> Indices;
};
