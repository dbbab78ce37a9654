#pragma once
// Makes pixels of pictures with OpenGL. Nothing of the engine is known here.

#include "KvGlTextures.h"
#include "KvPicture.h"

// One serves all viewports: each picture is drawn and read back before the next one begins.
class FGlPainter
{
public:
    // The same for everybody, as long as anybody has it. Null: there is no card, and Error tells why.
    static std::shared_ptr<FGlPainter> Get(bool bAllowSoftware, std::string& Error);

    explicit FGlPainter(std::shared_ptr<FGlContext> InContext);

    // Fills Pixels as FSoftPicture::Finish does. False: the card or its driver has failed.
    bool Paint(const FPicture& Picture, DWORD* Pixels);

    const FGlContext& GetContext() const { return *Context; }

private:
    // Polygons that are drawn in one call, as they share all that OpenGL has to know
    struct FStep
    {
        const FPicture::FDraw* Draw; // the first one
        DWORD Texture, LightPage;
        INT FirstPoint, NumPoints, PointsPerPolygon;
        INT FirstIndex = 0; // in Indices

        bool SharesAllWith(const FStep& Other) const;
        bool CanMove() const;
    };

    // Points (KvGlPoints.cpp). Those of polygons are in view space; the others' X and Y are pixels, and Z is their depth.
    void Collect(const FPicture& Picture);
    void AddPolygons(const FPicture& Picture, const FPicture::FDraw& Draw);
    void AddTile(const FPicture& Picture, const FPicture::FDraw& Draw);
    void AddLine(const FPicture& Picture, const FPicture::FDraw& Draw);
    void AddTint(const FPicture& Picture, const FPicture::FDraw& Draw);
    FStep& AddStep(const FPicture::FDraw& Draw);

    // Drawing
    void PrepareTarget(INT SizeX, INT SizeY);
    void SortSteps();
    void UploadPoints();
    void DrawSteps(const FPicture& Picture) const;
    void SetState(const FPicture& Picture, const FStep& Step) const;
    void CopySoFar(const FPictureView& View) const;

    std::shared_ptr<FGlContext> Context;
    FGlTextures Textures;
    FTexels White;

    DWORD Program, Layout, PointBuffer, IndexBuffer;
    DWORD Smooth, Coarse, Clamped; // samplers
    DWORD Framebuffer, Color, Depth;
    DWORD SoFar; // a texture for what was drawn before a tint
    INT TargetX = 0, TargetY = 0;
    struct
    {
        INT Projection, DepthScale, Cut, Mode, Add;
    } Uniforms;

    std::vector<FPicturePoint> Points;
    std::vector<FStep> Steps;
    std::vector<DWORD> Indices;
};
