#pragma once
// Procedural pictures made of noise and colour ramps. All randomness is a hash of position and seed, so each
// build makes the same texels.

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

// Returns 0 at Distance 0, rising to 1 at Distance Width. Used to soften edges.
inline FLOAT LinearStep(FLOAT Distance, FLOAT Width)
{
    return std::clamp(Distance / Width, 0.f, 1.f);
}

// Interpolates between evenly spaced colours (0xRRGGBB). Position is 0 at the first and 1 at the last.
FShade Ramp(FLOAT Position, std::initializer_list<DWORD> Colors);

// Returns a pseudo-random number from 0 to 1.
FLOAT Hash(INT X, INT Y, INT Seed);
FLOAT Noise(FLOAT U, FLOAT V, INT Period, INT Seed, INT Octaves = 5); // the noise repeats after 1 in U and V

// Returns the distance from a point to the nearest joint in a wall of blocks (bricks or flagstones), and the
// Number of the block that contains the point. Odd rows of the wall are shifted.
FLOAT GetJointDistance(FLOAT U, FLOAT V, INT Rows, INT Columns, FLOAT Shift, FLOAT Aspect, INT& Number);
