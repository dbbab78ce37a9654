#pragma once
// Faces of any corners become polygons.

#include <vector>
#include "Engine.h"

// One face on its way into flat and convex polygons that look alike: a ring of corners in their order
class FFaceCutter
{
public:
    FFaceCutter(const FPoly& InLook, TArray<FPoly>& InResult) : Look(InLook), Result(InResult) {}

    void AddCorner(const FVector& Place, UBOOL bMoved = 0); // moved ones are cut off first
    void Cut();                                             // without any area nothing comes of it

private:
    struct FCorner
    {
        FVector Place;
        UBOOL bMoved;
    };
    const FVector& At(size_t i) const { return Ring[i % Ring.size()].Place; }
    FLOAT GetArea(const FVector& A, const FVector& B, const FVector& C) const;
    UBOOL IsStraight(size_t i) const;
    UBOOL IsWhole() const;
    size_t FindEar() const;
    void Add(const std::vector<FVector>& Corners);

    const FPoly& Look;
    TArray<FPoly>& Result;
    std::vector<FCorner> Ring;
    FVector Normal{0, 0, 0};
};

// Lets a polygon's plane follow its corners. The texture stays where it was. 0: it has no area any more.
UBOOL FitPlane(FPoly& Poly);
