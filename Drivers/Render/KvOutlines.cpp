// Draws the outlines of boxes and cylinders.

#include "KvWorldRenderer.h"

void UWorldRenderer::DrawBox(FSceneNode* Frame, FPlane Color, DWORD LineFlags, const FBox& Box,
                             const FCoords& Coords)
{
    guard(UWorldRenderer::DrawBox);
    // Coords leads from world space into the box's own space. Transposing inverts it only while
    // its axes are perpendicular and of unit length.
    const FCoords ToWorld = Coords.Transpose();
    // Bits 0, 1 and 2 of i choose the extreme for X, Y and Z: corner 5 (binary 101) takes X and Z
    // from extreme 1, Y from extreme 0.
    const auto Corner = [&](INT i)
    {
        return FVector(Box.GetExtrema(i & 1).X, Box.GetExtrema(i >> 1 & 1).Y, Box.GetExtrema(i >> 2).Z)
            .TransformPointBy(ToWorld);
    };
    // An edge joins two corners that differ in one bit. Starting only where that bit is clear
    // draws each of the 12 edges once.
    for (INT i = 0; i < 8; i++)
        for (const INT Axis : {1, 2, 4})
            if (!(i & Axis))
                Draw3DLine(Frame, Color, LineFlags, Corner(i), Corner(i | Axis));
    unguard;
}

void UWorldRenderer::DrawCylinder(FSceneNode* Frame, FPlane Color, DWORD LineFlags, const FCoords& Coords,
                                  FLOAT Radius, FLOAT HalfHeight, FLOAT SecondRadius)
{
    guard(UWorldRenderer::DrawCylinder);
    static constexpr INT NumSides = 16;
    const FCoords ToWorld = Coords.Transpose();
    // A negative SecondRadius means a round cylinder; 0 counts as given and flattens it along X.
    const FLOAT RadiusX = SecondRadius >= 0.f ? SecondRadius : Radius;
    const auto Point = [&](INT i, FLOAT Z)
    {
        // A full turn is 65536, so a side spans 4096. NumSides must divide 65536 evenly, or point
        // 16 wouldn't meet point 0 and the rings would stay open.
        const INT Angle = 65536 / NumSides * i;
        return FVector(GMath.CosTab(Angle) * RadiusX, GMath.SinTab(Angle) * Radius, Z)
            .TransformPointBy(ToWorld);
    };
    for (INT i = 0; i < NumSides; i++)
    {
        const FVector Top = Point(i, HalfHeight), Bottom = Point(i, -HalfHeight);
        Draw3DLine(Frame, Color, LineFlags, Top, Point(i + 1, HalfHeight));
        Draw3DLine(Frame, Color, LineFlags, Bottom, Point(i + 1, -HalfHeight));
        Draw3DLine(Frame, Color, LineFlags, Top, Bottom);
    }
    unguard;
}
