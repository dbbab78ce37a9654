/*
 * Finds a shape's orientation from its signed volume, and builds its BSP tree by adding it as the
 * only brush.
 */
#include "KvShapeTree.h"

UBOOL IsInsideOut(const TArray<FPoly>& Polys)
{
    DOUBLE Volume = 0;
    // Sums six times the signed volumes of the tetrahedra between one shared corner and each fan
    // triangle; an empty list leaves 0.
    for (const FPoly& Poly : Polys)
        for (INT i = 2; i < Poly.NumVertices; i++)
            Volume += (Poly.Vertex[0] - Polys(0).Vertex[0]) |
                      ((Poly.Vertex[i - 1] - Poly.Vertex[0]) ^ (Poly.Vertex[i] - Poly.Vertex[0]));
    return Volume < 0;
}

FShapeTree::FShapeTree(const TArray<FPoly>& Polys)
    : Model(new (UObject::GetTransientPackage()) UModel(nullptr, 1))
{
    Model->ClearFlags(RF_Undoable);
    TArray<FBuildBrush> Brushes;
    Brushes.AddItem({Polys, BRUSH_Add, 0, nullptr});
    FBuildOptions Options;
    Options.SeparatesZones = 0;
    BuildModel(Model, Brushes, Options);
}
