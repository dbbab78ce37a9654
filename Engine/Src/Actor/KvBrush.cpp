// The transformations between brushes and the world.

#include "Actor/KvBrush.h"
#include "World/KvModel.h"

void ABrush::PostLoad()
{
    guard(ABrush::PostLoad);
    Super::PostLoad();
    unguard;
}

// Returns the scale and rotation of a brush's transformation to world coordinates, without the translation
static FCoords GetWorldAxes(const ABrush* Brush)
{
    return GMath.UnitCoords * Brush->OuterScale * Brush->Rotation * Brush->BrushScale;
}
static FCoords GetLocalAxes(const ABrush* Brush)
{
    return GMath.UnitCoords / Brush->BrushScale / Brush->Rotation / Brush->OuterScale;
}

// Returns the transformation from brush to world coordinates. It maps the brush's point PrePivot to Location.
FCoords ABrush::ToWorld() const
{
    FCoords Result = GetWorldAxes(this);
    Result.Origin = PrePivot - Location.TransformVectorBy(GetLocalAxes(this));
    return Result;
}
FCoords ABrush::ToLocal() const
{
    FCoords Result = GetLocalAxes(this);
    Result.Origin = Location - PrePivot.TransformVectorBy(GetWorldAxes(this));
    return Result;
}

FLOAT ABrush::BuildCoords(FModelCoords* Coords, FModelCoords* Uncoords)
{
    const FCoords World = GetWorldAxes(this);
    const FCoords Local = GetLocalAxes(this);
    if (Coords)
        *Coords = FModelCoords(World, Local.Transpose());
    if (Uncoords)
        *Uncoords = FModelCoords(Local, World.Transpose());
    const FVector& Scale = BrushScale.Scale;
    const FLOAT Product = Scale.X * Scale.Y * Scale.Z;
    return (Product > 0 ? 1 : Product < 0 ? -1 : 0) * OuterScale.Orientation();
}

void ABrush::InitPosRotScale()
{
    guard(ABrush::InitPosRotScale);
    checkthat(Brush);
    BrushScale = OuterScale = GMath.UnitScale;
    Location = PrePivot = FVector(0, 0, 0);
    Rotation = FRotator(0, 0, 0);
    unguard;
}

void ABrush::CopyPosRotScaleFrom(ABrush* Other)
{
    guard(ABrush::CopyPosRotScaleFrom);
    checkthat(Brush);
    checkthat(Other);
    checkthat(Other->Brush);
    Location = Other->Location;
    Rotation = Other->Rotation;
    PrePivot = Other->PrePivot;
    BrushScale = Other->BrushScale;
    OuterScale = Other->OuterScale;
    Brush->BuildBound();
    unguard;
}
