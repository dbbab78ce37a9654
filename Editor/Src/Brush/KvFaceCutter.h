#pragma once
// Cuts a face into polygons that a brush can store. The face may be bent or concave, and have any number of
// corners. The polygons are flat and convex, and have at most FPoly::MAX_VERTICES corners.

#include <vector>
#include "Engine.h"

// Splits one face, given as a ring of corners, into flat and convex polygons with the same texture and flags
class FFaceCutter
{
public:
    FFaceCutter(const FPoly& InTemplate, TArray<FPoly>& InResult) : Template(InTemplate), Result(InResult) {}

    // Adds a corner to the face. HasMoved means that the user has moved this corner, so the face may not be
    // flat any more. Cut first cuts off triangles at such corners, because the rest of the face may then
    // still be flat and need no more cuts.
    void AddCorner(const FVector& Point, UBOOL HasMoved = 0);
    void Cut(); // cuts the face into polygons; makes none if it has no area

private:
    struct FCorner
    {
        FVector Location;
        UBOOL HasMoved;
    };
    const FVector& At(size_t i) const { return Ring[i % Ring.size()].Location; }
    FLOAT GetArea(const FVector& A, const FVector& B, const FVector& C) const;
    UBOOL IsStraight(size_t i) const;
    UBOOL IsFlatAndConvex() const;
    size_t FindEar() const;
    void Add(const std::vector<FVector>& Corners);

    const FPoly& Template;
    TArray<FPoly>& Result;
    std::vector<FCorner> Ring;
    FVector Normal{0, 0, 0};
};

// Recalculates a polygon's plane from its corners and keeps its texture in place. Returns 0 if the polygon
// has no area.
UBOOL FitPlane(FPoly& Poly);
