#pragma once
// The pictures of the game's textures.

#include "../Pattern/KvPattern.h"

constexpr INT WATER_FRAMES = 8;

struct FPictureRecipe
{
    const TCHAR* Name;
    INT Size; // width and height in texels, a power of 2
    FShade (*GetShade)(FLOAT U, FLOAT V, INT Frame);
    INT NumFrames = 1;
};
extern const FPictureRecipe Pictures[]; // all textures of the game; a row without a name ends the table
