#pragma once
// BSP nodes have a copy of some flags of their surface, so that collision checks and decals needn't look up
// the surface. Code that makes nodes or changes surfaces keeps these copies up to date.

#include "World/KvModel.h"

// Mask of the flags that BSP nodes copy from their surface.
constexpr BYTE NF_FromSurf = NF_Masked | NF_Unseen;

// Returns the flags of a BSP node whose surface has these polygon flags.
constexpr BYTE GetNodeFlags(DWORD PolyFlags)
{
    return BYTE((PolyFlags & PF_Masked ? NF_Masked : 0) |
                (PolyFlags & (PF_Invisible | PF_Portal) ? NF_Unseen : 0));
}
