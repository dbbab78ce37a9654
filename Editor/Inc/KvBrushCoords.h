#pragma once
#include "Engine.h"

// Converts between a brush's own space, in which its polygons are stored, and the world
class FBrushCoords
{
public:
    explicit FBrushCoords(ABrush* InBrush) : Brush(InBrush)
    {
        Brush->BuildCoords(&BrushToWorld, &WorldToBrush);
    }

    FVector ToWorld(const FVector& Point) const
    {
        return (Point - Brush->PrePivot).TransformVectorBy(BrushToWorld.PointXform) + Brush->Location;
    }
    FVector ToBrush(const FVector& Point) const
    {
        return (Point - Brush->Location).TransformVectorBy(WorldToBrush.PointXform) + Brush->PrePivot;
    }
    FPlane ToBrush(const FPlane& Plane) const
    {
        return FPlane(ToBrush(FVector(Plane) * Plane.W),
                      FVector(Plane).TransformVectorBy(WorldToBrush.VectorXform).SafeNormal());
    }
    FVector AxisToBrush(const FVector& Axis) const
    {
        return Axis.TransformVectorBy(WorldToBrush.VectorXform);
    } // AxisToBrush converts texture axes, which transform differently from points

private:
    ABrush* const Brush;
    FModelCoords BrushToWorld, WorldToBrush;
};

// Removes rounding errors from coordinates: a value very close to a multiple of 1/64 becomes that multiple.
inline FVector FixRounding(const FVector& Point)
{
    constexpr FLOAT Step = 1.f / 64, Dust = 0.0005f;
    FVector Result = Point;
    for (INT i = 0; i < 3; i++)
        if (const FLOAT Near = std::round(Point.Component(i) / Step) * Step;
            std::abs(Near - Point.Component(i)) < Dust)
            Result.Component(i) = Near + 0.f; // adding 0 turns a coordinate of -0 into 0
    return Result;
}
