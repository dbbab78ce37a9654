#pragma once
#include "KvFigure.h"

// Hero and prowlers: stands, walks, strikes and dies.
USkeletalMesh* MakeWalker(UPackage* Package, UTexture* Skin);
