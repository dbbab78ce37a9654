#pragma once
#include "KvFigure.h"

// Hero and prowlers: stands, walks, strikes and dies.
struct FWalkerLook
{
    const TCHAR* Name;
    UTexture *Face, *Chest, *Belt, *Legs, *Boots, *Hands;
    UTexture* Eyes = nullptr; // glow; then it has horns, too
    FLOAT Shoulders = 0;
};
USkeletalMesh* MakeWalker(UPackage* Package, const FWalkerLook& Look);
