#pragma once
// Copies of textures on the graphics card.

#include "KvGlContext.h"
#include "KvTexels.h"

class FGlTextures
{
public:
    explicit FGlTextures(std::shared_ptr<FGlContext> InContext) : Context(std::move(InContext)) {}

    void BeginPicture();
    DWORD GetTexture(const FTexels& Texels);

    // The position of a light map. Light maps are small, so many share a texture ("page"), which lets many
    // surfaces be drawn in one call.
    struct FLightMapPosition
    {
        DWORD Page; // the OpenGL texture that contains the light map
        FLOAT U, V; // position of the light map's first texel in the texture Page, from 0 to 1
        // Distance between neighbouring texels: 1 / width of Page.
        FLOAT TexelSize;
    };
    FLightMapPosition GetLightMapPosition(const FTexels& Texels);

private:
    // The graphics card's copy of a texture (FTexels)
    struct FCopy
    {
        std::weak_ptr<FGlContext> Context; // the OpenGL context that owns the texture
        DWORD Texture = 0;
        // LightMapPosition, the position of the light map on the graphics card, is valid only while this
        // number equals FGlTextures::LightPagesVersion. That number changes whenever the textures that
        // contain the light maps are discarded.
        DWORD LightPagesVersion = 0;
        FLightMapPosition LightMapPosition;

        ~FCopy();
    };
    FCopy& GetCopy(const FTexels& Texels) const;
    void AddPage(INT Size);

    std::shared_ptr<FGlContext> Context;
    std::vector<DWORD> Pages;
    DWORD LightPagesVersion = 1;
    // Many light maps share one large texture, called a page. They fill the page in rows, from left to right.
    // The next light map goes to the position NextX, NextY of the last page. RowHeight is the height of the
    // tallest light map in the current row. All values are in texels.
    INT PageSize = 0, NextX = 0, NextY = 0, RowHeight = 0;
    std::vector<DWORD> BorderedTexels;
};
