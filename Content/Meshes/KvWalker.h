#pragma once
#include "KvFigure.h"

// The textures and proportions of a two-legged character (hero and prowlers). Its mesh can stand, walk,
// strike and die.
struct FWalkerLook
{
    const TCHAR* Name;
    UTexture *Face, *Chest, *Belt, *Legs, *Boots, *Hands;
    UTexture* Eyes = nullptr; // glowing eyes; a character that has them also has horns
    FLOAT Shoulders = 0;
};
USkeletalMesh* MakeWalker(UPackage* Package, const FWalkerLook& Look);
