// Creates the polygons of simple brushes.

#include "KvLevelBuilder.h"

// Reversal comes first because it can put another corner at index 0, and Base must be a corner of
// the finished polygon. MakePrism reads the resulting normal.
static FPoly MakePoly(const TArray<FVector>& Corners, UBOOL IsReversed)
{
    checktext(Corners.Num() <= FPoly::MAX_VERTICES, "Corners.Num()<=MAX_VERTICES");
    FPoly Poly(Corners);
    if (IsReversed)
        Poly.Reverse();
    Poly.Base = Poly.Vertex[0];
    Poly.Finalize(0);
    return Poly;
}

// Gives two ends and one side per edge, so four corners make six polygons. A zero Depth gives just
// the outline, unreversed.
TArray<FPoly> MakePrism(const TArray<FVector>& Outline, const FVector& Depth)
{
    guard(MakePrism);
    TArray<FPoly> Polys;
    const FPoly Start = MakePoly(Outline, 0);
    if (Depth.IsZero())
    {
        Polys.AddItem(Start);
        return Polys;
    }

    // Decides which polygons to reverse: all must point outwards, whether the outline runs clockwise or not.
    const UBOOL IsInverse = (Start.Normal | Depth) > 0.f;
    TArray<FVector> End = Outline;
    for (FVector& Corner : End)
        Corner += Depth;
    Polys.AddItem(MakePoly(Outline, IsInverse));
    // The far end lists its corners in the same order as the near one, so it needs the opposite
    // choice to face away from it.
    Polys.AddItem(MakePoly(End, !IsInverse));
    for (INT i = 0; i < Outline.Num(); i++)
    {
        // Wraps round, so that the last side joins the first corner.
        const INT Next = (i + 1) % Outline.Num();
        TArray<FVector> Side;
        for (const FVector& Corner : {Outline(i), End(i), End(Next), Outline(Next)})
            Side.AddItem(Corner);
        Polys.AddItem(MakePoly(Side, IsInverse));
    }
    return Polys;
    unguard;
}

TArray<FPoly> MakeBox(const FVector& Min, const FVector& Max)
{
    TArray<FVector> Floor;
    for (const FVector& Corner : {FVector(Min.X, Min.Y, Min.Z), FVector(Max.X, Min.Y, Min.Z),
                                  FVector(Max.X, Max.Y, Min.Z), FVector(Min.X, Max.Y, Min.Z)})
        Floor.AddItem(Corner);
    return MakePrism(Floor, FVector(0.f, 0.f, Max.Z - Min.Z));
}
