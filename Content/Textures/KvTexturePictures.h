#pragma once
// The game's pictures.

#include "../Pattern/KvPattern.h"

constexpr INT WATER_FRAMES = 8;

struct FPictureRecipe
{
    const TCHAR* Name;
    INT Size;
    FShade (*GetShade)(FLOAT U, FLOAT V, INT Frame);
    INT NumFrames = 1;
};
extern const FPictureRecipe Pictures[]; // ended by one without a name
