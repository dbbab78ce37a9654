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

// A vector along the outline's normal, with twice the outline's area as its length
static FVector GetArea(const TArray<FVector>& Corners)
{
    FVector Sum(0.f);
    for (INT i = 2; i < Corners.Num(); i++)
        Sum += (Corners(i - 1) - Corners(0)) ^ (Corners(i) - Corners(0));
    return Sum;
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

// Convex hull of points on a plane
static TArray<FVector> GetHull(const TArray<FVector>& Points, const FVector& Normal)
{
    const FVector U = ((std::abs(Normal.Z) < 0.7f ? FVector(0, 0, 1) : FVector(1, 0, 0)) ^ Normal)
                          .SafeNormal(),
                  V = Normal ^ U;
    TArray<FVector> Sorted = Points;
    std::sort(Sorted.begin(), Sorted.end(),
              [&](const FVector& A, const FVector& B)
              { return std::pair(A | U, A | V) < std::pair(B | U, B | V); });
    TArray<FVector> Hull;
    for (INT Half = 0; Half < 2; Half++)
    {
        const INT Start = Hull.Num(); // the lower and the upper half of the hull are built separately
        for (const FVector& Point : Sorted)
        {
            while (Hull.Num() > Start + 1 &&
                   (((Hull.Last() - Hull(Hull.Num() - 2)) ^ (Point - Hull.Last())) | Normal) <= 0)
                Hull.Pop();
            Hull.AddItem(Point);
        }
        Hull.Pop();
        std::reverse(Sorted.begin(), Sorted.end());
    }
    return Hull;
}

// Whether a point lies in a convex outline or on its edge
static UBOOL IsIn(const TArray<FVector>& Corners, const FVector& Normal, const FVector& Point)
{
    for (INT i = 0; i < Corners.Num(); i++)
        if ((((GetNext(Corners, i) - Corners(i)) ^ Normal).SafeNormal() | (Point - Corners(i))) > Tolerance)
            return 0;
    return 1;
}

// Whether each corner of a polygon stays a corner of the hull or touches the other polygon. Otherwise, there is a gap between
// the polygons, such as a small dent. Comparing areas doesn't find it, because large polygons need a larger tolerance.
static UBOOL FitsInto(const TArray<FVector>& Hull, TArray<FVector> Corners, const TArray<FVector>& Other,
                      const FVector& Normal)
{
    DropStraightCorners(Corners, Normal);
    return std::all_of(Corners.begin(), Corners.end(),
                       [&](const FVector& Corner)
                       { return Hull.IndexOf(Corner) != INDEX_NONE || IsIn(Other, Normal, Corner); });
}

// Joins another polygon to Poly if their union is convex: then their convex hull has the same area as both
// together.
static UBOOL Join(FPoly& Poly, const FPoly& Other)
{
    if ((Poly.Normal | Other.Normal) < 0.99f || !LiesOn(Other, Poly) || !LiesOn(Poly, Other) ||
        !LookAlike(Poly, Other))
        return 0;
    TArray<FVector> Points = GetCorners(Poly);
    Points += GetCorners(Other);
    TArray<FVector> Hull = GetHull(Points, Poly.Normal);
    FLOAT Length = 0;
    for (INT i = 0; i < Hull.Num(); i++)
        Length += (GetNext(Hull, i) - Hull(i)).Size();
    const FLOAT Between = GetArea(Hull).Size() - Poly.Area() - Other.Area();
    if (std::abs(Between) > Tolerance * Length)
        return 0;
    DropStraightCorners(Hull, Poly.Normal);
    if (Hull.Num() < 3 || Hull.Num() > FPoly::MAX_VERTICES ||
        !FitsInto(Hull, GetCorners(Poly), GetCorners(Other), Poly.Normal) ||
        !FitsInto(Hull, GetCorners(Other), GetCorners(Poly), Poly.Normal))
        return 0;
    Poly.NumVertices = Hull.Num();
    std::copy(Hull.begin(), Hull.end(), Poly.Vertex);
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
    for (UBOOL bMore = 1; bMore;)
    {
        bMore = 0;
        for (INT i = 0; i < Polys.Num(); i++)
            for (INT j = Polys.Num() - 1; j > i; j--)
                if (Touch(Boxes(i), Boxes(j)) && Join(Polys(i), Polys(j)))
                {
                    Polys.Remove(j);
                    Boxes.Remove(j);
                    Boxes(i) = GetBox(Polys(i));
                    bMore = 1;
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
