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
    struct FLightPlace
    {
        DWORD Page; // the page's texture
        FLOAT U, V; // coordinates of the first texel's centre, from 0 to 1
        FLOAT Step; // distance between texels
    };
    FLightPlace GetLightPlace(const FTexels& Texels);

private:
    // The card's copy of an FTexels
    struct FCopy
    {
        std::weak_ptr<FGlContext> Context; // the context that owns the texture
        DWORD Texture = 0;
        DWORD LightRound = 0; // value of FGlTextures::LightRound for which LightPlace is valid
        FLightPlace LightPlace;

        ~FCopy();
    };
    FCopy& GetCopy(const FTexels& Texels) const;
    void AddPage(INT Size);

    std::shared_ptr<FGlContext> Context;
    std::vector<DWORD> Pages;
    DWORD LightRound = 1;
    INT PageSize = 0, NextX = 0, NextY = 0, RowHeight = 0; // next free position in the last page
    std::vector<DWORD> Framed;
};
