#include "KvFaces.h"

#include <algorithm>

// Points closer together than this count as equal. Points closer than this to a line or plane count as lying
// on it.
constexpr FLOAT Tolerance = 0.01f;

// ---- Polygon outlines --------------------------------------------------------------------------------------

static TArray<FVector> GetCorners(const FPoly& Poly)
{
    TArray<FVector> Corners;
    for (INT i = 0; i < Poly.NumVertices; i++)
        Corners.AddItem(Poly.Vertex[i]);
    return Corners;
}

static const FVector& GetNext(const TArray<FVector>& Corners, INT i)
{
    return Corners((i + 1) % Corners.Num());
}

// Signed distance of a corner from the line between its neighbours
static FLOAT GetDistanceFromChord(const TArray<FVector>& Corners, INT i, const FVector& Normal)
{
    const FVector &A = Corners((i + Corners.Num() - 1) % Corners.Num()), &B = GetNext(Corners, i);
    const FVector Out = ((B - A) ^ Normal).SafeNormal();
    return Out.IsZero() ? 0 : (Corners(i) - A) | Out;
}

// Removes repeated corners, and corners in the middle of a straight side
static void DropStraightCorners(TArray<FVector>& Corners, const FVector& Normal)
{
    for (INT i = 0, NumSeen = 0; Corners.Num() > 2 && NumSeen < Corners.Num();)
    {
        i %= Corners.Num();
        if (std::abs(GetDistanceFromChord(Corners, i, Normal)) >= Tolerance)
        {
            i++;
            NumSeen++;
            continue;
        }
        Corners.Remove(i);
        // checks all corners again: without this corner, its neighbours may lie on a straight side
        NumSeen = 0;
    }
}

// ---- Merging faces -----------------------------------------------------------------------------------------

// Whether two polygons have the same flags and texture, and the texture continues from one to the other
static UBOOL LookAlike(const FPoly& A, const FPoly& B)
{
    constexpr DWORD Marks = PF_Cut | PF_Selected | PF_EditorMark1 | PF_EditorMark2;
    if (A.Texture != B.Texture || ((A.PolyFlags ^ B.PolyFlags) & ~Marks))
        return 0;
    if (!A.Texture)
        return 1;
    const auto Meet = [&](const FVector& U, const FVector& OtherU, INT Pan, INT OtherPan, INT Size)
    {
        const FLOAT Away = ((B.Base - A.Base) | U) + FLOAT(Pan - OtherPan);
        return (U - OtherU).SizeSquared() <= 1e-6f * (U | U) &&
               // If the texture continues from one polygon to the other, their texture coordinates at the
               // same point differ by a multiple of the texture's size. Rounding can cause an error of up to
               // 1 texel.
               std::abs(std::remainder(Away, FLOAT(Size))) <= 1;
    };
    return Meet(A.TextureU, B.TextureU, A.PanU, B.PanU, Max(A.Texture->USize, 1)) &&
           Meet(A.TextureV, B.TextureV, A.PanV, B.PanV, Max(A.Texture->VSize, 1));
}

static UBOOL LiesOn(const FPoly& Poly, const FPoly& Plane)
{
    for (INT i = 0; i < Poly.NumVertices; i++)
        if (std::abs((Poly.Vertex[i] - Plane.Vertex[0]) | Plane.Normal) > Tolerance)
            return 0;
    return 1;
}

// Returns the outline around two polygons that share a whole side, or an empty one if they don't.
static TArray<FVector> GetUnion(const TArray<FVector>& A, const TArray<FVector>& B)
{
    const auto Meet = [](const FVector& P, const FVector& Q) { return (P - Q).Size() < Tolerance; };
    TArray<FVector> Union;
    for (INT i = 0; i < A.Num(); i++)
        for (INT j = 0; j < B.Num(); j++)
            if (!Union.Num() && Meet(A(i), GetNext(B, j)) && Meet(GetNext(A, i), B(j)))
            {
                for (INT k = 1; k <= A.Num(); k++)
                    Union.AddItem(A((i + k) % A.Num()));
                for (INT k = 2; k < B.Num(); k++)
                    Union.AddItem(B((j + k) % B.Num()));
            }
    return Union;
}

// Joins another polygon to Poly if they share a whole side, and their union is convex.
static UBOOL Join(FPoly& Poly, const FPoly& Other)
{
    if ((Poly.Normal | Other.Normal) < 0.99f || !LiesOn(Other, Poly) || !LiesOn(Poly, Other) ||
        !LookAlike(Poly, Other))
        return 0;
    TArray<FVector> Corners = GetCorners(Poly), OtherCorners = GetCorners(Other);
    DropStraightCorners(Corners, Poly.Normal);
    DropStraightCorners(OtherCorners, Poly.Normal);
    TArray<FVector> Union = GetUnion(Corners, OtherCorners);
    DropStraightCorners(Union, Poly.Normal);
    if (Union.Num() < 3 || Union.Num() > FPoly::MAX_VERTICES)
        return 0;
    for (INT i = 0; i < Union.Num(); i++)
        if (GetDistanceFromChord(Union, i, Poly.Normal) < 0)
            return 0;
    Poly.NumVertices = Union.Num();
    std::copy(Union.begin(), Union.end(), Poly.Vertex);
    Poly.CalcNormal(1);
    return 1;
}

static UBOOL Touch(const FBox& A, const FBox& B)
{
    return A.Min.X <= B.Max.X && B.Min.X <= A.Max.X && A.Min.Y <= B.Max.Y && B.Min.Y <= A.Max.Y &&
           A.Min.Z <= B.Max.Z && B.Min.Z <= A.Max.Z;
}

void MergeFaces(TArray<FPoly>& Polys)
{
    guard(MergeFaces);
    TArray<FBox> Boxes; // only neighbours can be joined, and comparing boxes is fast
    const auto GetBox = [](const FPoly& Poly)
    { return FBox(Poly.Vertex, Poly.NumVertices).ExpandBy(Tolerance); };
    for (const FPoly& Poly : Polys)
        Boxes.AddItem(GetBox(Poly));
    for (UBOOL HasMerged = 1; HasMerged;)
    {
        HasMerged = 0;
        // Joins neighbours in the array first: a BSP tree has split these last. In another order, a convex face could
        // remain in pieces of which no two make a convex polygon.
        for (INT i = 1; i < Polys.Num(); i++)
            for (INT j = i - 1; j >= 0; j--)
                if (Touch(Boxes(i), Boxes(j)) && Join(Polys(i), Polys(j)))
                {
                    Polys.Remove(j);
                    Boxes.Remove(j);
                    i--;
                    Boxes(i) = GetBox(Polys(i));
                    HasMerged = 1;
                }
    }
    unguard;
}

// ---- Splitting faces ---------------------------------------------------------------------------------------

static void AddPoly(TArray<FPoly>& Polys, const FPoly& Template, const TArray<FVector>& Corners)
{
    FPoly Poly = Template;
    Poly.NumVertices = Corners.Num();
    std::copy(Corners.begin(), Corners.end(), Poly.Vertex);
    if (!Poly.CalcNormal(1))
        Polys.AddItem(Poly);
}

void SeparateFaces(TArray<FPoly>& Polys)
{
    guard(SeparateFaces);
    TArray<FPoly> Parts;
    for (const FPoly& Poly : Polys)
    {
        TArray<FVector> Corners = GetCorners(Poly);
        if (Corners.Num() > 4)
            DropStraightCorners(Corners, Poly.Normal);
        while (Corners.Num() > 4)
        {
            TArray<FVector> Quad;
            for (INT i = 0; i < 4; i++)
                Quad.AddItem(Corners(i));
            AddPoly(Parts, Poly, Quad);
            Corners.Remove(1, 2);
        }
        AddPoly(Parts, Poly, Corners);
    }
    Polys = Parts;
    unguard;
}
