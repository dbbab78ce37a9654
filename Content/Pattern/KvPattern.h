#pragma once
// Pictures made of noise and colour ramps. Everything comes from a hash of place and number, so each build gives the same
// texels.

#include <algorithm>
#include <initializer_list>
#include "Core.h"

struct FShade
{
    FLOAT R, G, B;

    static constexpr FShade Hex(DWORD Value)
    {
        return {(Value >> 16 & 255) / 255.f, (Value >> 8 & 255) / 255.f, (Value & 255) / 255.f};
    }
    FShade operator*(FLOAT F) const { return {R * F, G * F, B * F}; }
    FShade operator+(const FShade& Other) const { return {R + Other.R, G + Other.G, B + Other.B}; }
};

inline FShade Mix(const FShade& A, const FShade& B, FLOAT Share)
{
    return A * (1 - Share) + B * Share;
}

// From 0 at the edge of something to 1 where it is as wide as Width
inline FLOAT Step(FLOAT Distance, FLOAT Width)
{
    return std::clamp(Distance / Width, 0.f, 1.f);
}

// A colour between several
FShade Ramp(FLOAT Place, std::initializer_list<DWORD> Colors);

// 0 to 1
FLOAT Hash(INT X, INT Y, INT Seed);
FLOAT Noise(FLOAT U, FLOAT V, INT Period, INT Seed, INT Octaves = 5); // U and V from 0 to 1 tile

// Blocks in rows: how far a place is from the next joint, and the number of its block. Odd rows are shifted.
FLOAT FindBlock(FLOAT U, FLOAT V, INT Rows, INT Columns, FLOAT Shift, FLOAT Aspect, INT& Number);
