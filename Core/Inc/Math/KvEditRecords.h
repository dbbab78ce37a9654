#pragma once
// Small records that the editor passes between its functions.

#include "Math/KvCoords.h"

class ABrush;
class FPoly;

// A location and a rotation.
class CORE_API FPosition
{
public:
    FVector Location;
    FRotator Rotation;

    FPosition() {}
    FPosition(const FVector& Location, const FRotator& Rotation) : Location(Location), Rotation(Rotation) {}
};
static_assert(sizeof(FPosition) == 24);

// The brush vertex that the user clicked.
class CORE_API FVertexHit
{
public:
    ABrush* Brush = nullptr;
    INT PolyIndex = 0, VertexIndex = 0;

    FVertexHit() = default;
    FVertexHit(ABrush* Brush, INT PolyIndex, INT VertexIndex)
        : Brush(Brush)
        , PolyIndex(PolyIndex)
        , VertexIndex(VertexIndex)
    {
    }
    bool operator==(const FVertexHit&) const = default;
};
static_assert(sizeof(FVertexHit) == 12);

// The brush polygon that the user is dragging.
class CORE_API FFaceDragHit
{
public:
    ABrush* Brush;
    FPoly* Poly;

    FFaceDragHit(ABrush* Brush, FPoly* Poly) : Brush(Brush), Poly(Poly) {}
};
static_assert(sizeof(FFaceDragHit) == 8);
