#pragma once
// The texels that a graphics card has a copy of.

#include "KvGlContext.h"
#include "KvTexels.h"

class FGlTextures
{
public:
    explicit FGlTextures(std::shared_ptr<FGlContext> InContext) : Context(std::move(InContext)) {}

    void BeginPicture();
    DWORD GetTexture(const FTexels& Texels);

    // Light maps are small and many. They share pages, so that many surfaces can be drawn in one call.
    struct FLightPlace
    {
        DWORD Page; // its texture
        FLOAT U, V; // where the centre of the first texel is: a page reaches from 0 to 1
        FLOAT Step; // from one texel to the next
    };
    FLightPlace GetLightPlace(const FTexels& Texels);

private:
    // One for each FTexels
    struct FCopy
    {
        std::weak_ptr<FGlContext> Context; // whose numbers these are
        DWORD Texture = 0;
        DWORD LightRound = 0; // when LightPlace was given
        FLightPlace LightPlace;

        ~FCopy();
    };
    FCopy& GetCopy(const FTexels& Texels) const;
    void AddPage(INT Size);

    std::shared_ptr<FGlContext> Context;
    std::vector<DWORD> Pages;
    DWORD LightRound = 1;
    INT PageSize = 0, NextX = 0, NextY = 0, RowHeight = 0; // of the last page
    std::vector<DWORD> Framed;
};
