/*
 * Rebuilds a brush's polygons after some of their corners have moved. The constructor merges
 * corners in the same place into one numbered list, so that moving one corner changes each face
 * that uses it. Move takes a new place for each corner, and copies faces that haven't changed. It
 * passes the others to a cutter, which splits off triangles until the rest is flat and convex, and
 * FitPlane then gives each part its normal and texture axes. The mesh itself keeps its old
 * corners, so each call of Move starts from the same shape.
 */
#include "KvBrushMesh.h"
#include <algorithm>
#include <cfloat>
#include "../Surface/KvSurfaceLook.h"

static constexpr FLOAT SamePlace = 0.05f;

// ---- Corners -----------------------------------------------------------------------------------------------

FBrushMesh::FBrushMesh(const TArray<FPoly>& InPolys) : Polys(InPolys)
{
    for (const FPoly& Poly : Polys)
    {
        FFace& Face = Faces.emplace_back(FFace{Poly, {}});
        for (INT i = 0; i < Poly.NumVertices; i++)
        {
            INT iCorner = Find(Poly.Vertex[i]);
            if (iCorner == INDEX_NONE)
            {
                iCorner = INT(Corners.size());
                Corners.push_back(Poly.Vertex[i]);
            }
            Face.Corners.push_back(iCorner);
        }
    }
    // This needs a second loop, because a corner on an edge may come from a face that is later in
    // the list.
    for (FFace& Face : Faces)
        AddCornersOnEdges(Face);
}

INT FBrushMesh::Find(const FVector& Place) const
{
    for (size_t i = 0; i < Corners.size(); i++)
        if ((Corners[i] - Place).SizeSquared() < SamePlace * SamePlace)
            return INT(i);
    return INDEX_NONE;
}

// Corners of other faces may lie on an edge: where a triangle has lost its area, or a face was cut. When they move, the edge
// has to follow.
void FBrushMesh::AddCornersOnEdges(FFace& Face) const
{
    std::vector<INT> Result;
    for (size_t i = 0; i < Face.Corners.size(); i++)
    {
        const INT iFrom = Face.Corners[i];
        const FVector From = Corners[iFrom],
                      Way = Corners[Face.Corners[(i + 1) % Face.Corners.size()]] - From;
        const FLOAT Length = Way.Size();
        std::vector<std::pair<FLOAT, INT>> OnEdge;
        for (size_t iCorner = 0; iCorner < Corners.size(); iCorner++)
        {
            const FVector Off = Corners[iCorner] - From;
            // Distance of the corner's foot from the start of the edge: for an edge of length 128
            // and a corner a quarter of the way along, 32. Max prevents a division by zero for an
            // edge without length, which then fails the range test below.
            const FLOAT Along = (Off | Way) / Max(Length, SamePlace);
            if (Along > SamePlace && Along < Length - SamePlace &&
                (Off - Way * (Along / Length)).SizeSquared() < SamePlace * SamePlace)
                OnEdge.push_back({Along, INT(iCorner)});
        }
        // The ring must list the corners in the order in which the edge passes them. The end of
        // the edge isn't added here, as the next round begins with it.
        std::sort(OnEdge.begin(), OnEdge.end());
        Result.push_back(iFrom);
        for (const auto& [Along, iCorner] : OnEdge)
            Result.push_back(iCorner);
    }
    Face.Corners = Result;
}

// ---- Faces -------------------------------------------------------------------------------------------------

UBOOL FitPlane(FPoly& Poly)
{
    // A polygon without a usable normal is refused, and the cutter then drops it.
    if (Poly.CalcNormal(1))
        return 0;
    // Depth is perpendicular to both texture axes. A product below 0.1 means that it is more than
    // about 84 degrees away from the face's normal. The new axes lie in the face and keep the old
    // lengths, and thus the texture's scale.
    const FVector &Normal = Poly.Normal, Depth = (Poly.TextureU ^ Poly.TextureV).SafeNormal();
    if (!Depth.IsZero() && std::abs(Depth | Normal) < 0.1f) // the texture would be drawn out endlessly
    {
        const FLOAT USize = Poly.TextureU.Size(), VSize = Poly.TextureV.Size();
        FVector U, V;
        Normal.FindBestAxisVectors(U, V);
        Poly.TextureU = U * USize;
        Poly.TextureV = V * VSize;
    }
    Poly.Base = FindBase(Poly.Base, Poly.TextureU, Poly.TextureV, Poly.Vertex[0], Normal);
    return 1;
}

// One face on its way into flat and convex ones: a ring of corners in the order of the polygon
class FFaceCutter
{
public:
    // Keeps references to both arguments, so they must outlive the cutter. Call AddCorner for the
    // corners in order, then Cut once.
    FFaceCutter(const FPoly& InLook, TArray<FPoly>& InResult) : Look(InLook), Result(InResult) {}

    void AddCorner(const FVector& Place, UBOOL bMoved)
    {
        // An edge that has shrunk to nothing leaves a single corner, which counts as moved if
        // either of its ends has moved.
        if (!Ring.empty() && IsSame(Ring.back().Place, Place))
            Ring.back().bMoved |= bMoved;
        else
            Ring.push_back({Place, bMoved});
    }
    void Cut()
    {
        // AddCorner compares only with the previous corner, so the ends of the ring are compared
        // here.
        if (Ring.size() > 1 && IsSame(Ring.front().Place, Ring.back().Place))
            Ring.pop_back();
        // Adds up the triangles of a fan around the first corner. Parts that turn back subtract,
        // so the sum gives the direction of the whole face even if it is bent or concave.
        for (size_t i = 2; i < Ring.size(); i++)
            Normal += (Ring[i - 1].Place - Ring[0].Place) ^ (Ring[i].Place - Ring[0].Place);
        Normal = Normal.SafeNormal();
        // Each round removes one corner, so this ends with a triangle at the latest: five corners
        // give at most two ears and a rest.
        while (Ring.size() > 3 && !IsWhole())
        {
            const size_t i = FindEar();
            Add({At(i + Ring.size() - 1), At(i), At(i + 1)});
            Ring.erase(Ring.begin() + INT(i));
        }
        // Leaves out corners in the middle of straight edges, which IsWhole hasn't counted against
        // the polygon's limit either.
        std::vector<FVector> Rest;
        for (size_t i = 0; i < Ring.size(); i++)
            if (Ring.size() <= 3 || !IsStraight(i))
                Rest.push_back(At(i));
        Add(Rest);
    }

private:
    struct FCorner
    {
        FVector Place;
        UBOOL bMoved;
    };
    static UBOOL IsSame(const FVector& A, const FVector& B) { return (A - B).SizeSquared() < 0.0001f; }
    const FVector& At(size_t i) const { return Ring[i % Ring.size()].Place; }

    // Twice the area of a triangle, as seen from before the face: negative where the ring turns back
    FLOAT GetArea(const FVector& A, const FVector& B, const FVector& C) const
    {
        return ((B - A) ^ (C - A)) | Normal;
    }
    UBOOL IsStraight(size_t i) const
    {
        const FVector &Before = At(i + Ring.size() - 1), &After = At(i + 1);
        const FVector Way = (After - Before).SafeNormal(), Off = At(i) - Before;
        return (Off - Way * (Off | Way)).SizeSquared() < 0.0001f;
    }
    UBOOL IsWhole() const
    {
        constexpr FLOAT Flat = 0.01f;
        INT NumCorners = 0;
        FVector Middle(0.f);
        for (const FCorner& Corner : Ring)
            Middle += Corner.Place / FLOAT(Ring.size());
        for (size_t i = 0; i < Ring.size(); i++)
        {
            if (std::abs((At(i) - Middle) | Normal) > Flat)
                return 0;
            // Such a corner spans almost no area, and would fail the test for convexity below.
            if (IsStraight(i))
                continue;
            NumCorners++;
            if (GetArea(At(i + Ring.size() - 1), At(i), At(i + 1)) <= 0)
                return 0;
        }
        return NumCorners <= FPoly::MAX_VERTICES;
    }

    // A corner that can be cut off. First those that have moved: the rest of the face may still be whole.
    size_t FindEar() const
    {
        size_t Best = 0;
        FLOAT BestScore = -FLT_MAX;
        for (size_t i = 0; i < Ring.size(); i++)
        {
            const FVector &A = At(i + Ring.size() - 1), &B = At(i), &C = At(i + 1);
            const FLOAT Area = GetArea(A, B, C);
            // An ear is free if the ring turns forwards there and no other corner lies in the
            // triangle or on its border.
            UBOOL bFree = Area > 0;
            for (const FCorner& Corner : Ring)
            {
                const FVector& P = Corner.Place;
                if (!IsSame(P, A) && !IsSame(P, B) && !IsSame(P, C))
                    bFree &= GetArea(A, B, P) < 0 || GetArea(B, C, P) < 0 || GetArea(C, A, P) < 0;
            }
            const FLOAT Longest =
                Max((B - A).SizeSquared(), Max((C - B).SizeSquared(), (A - C).SizeSquared()));
            // The first term prefers compact triangles to slivers. It is at most about 0.87, for
            // equal sides, so it only decides between ears of the same rank: about 20 if free and
            // moved, 10 if free, below 1 otherwise. Even without a free ear, one is chosen.
            const FLOAT Score = Area / Longest + (bFree ? 10 : 0) + (bFree && Ring[i].bMoved ? 10 : 0);
            if (Score > BestScore)
            {
                BestScore = Score;
                Best = i;
            }
        }
        return Best;
    }
    void Add(const std::vector<FVector>& Corners)
    {
        if (Corners.size() < 3)
            return;
        // Starting from a copy of the old face keeps its other properties.
        FPoly Part = Look;
        Part.NumVertices = INT(Corners.size());
        std::copy(Corners.begin(), Corners.end(), Part.Vertex);
        if (FitPlane(Part))
            Result.AddItem(Part);
    }

    const FPoly& Look;
    TArray<FPoly>& Result;
    std::vector<FCorner> Ring;
    FVector Normal{0, 0, 0};
};

// Places must have an entry for each corner of the mesh, in the same order.
TArray<FPoly> FBrushMesh::Move(const std::vector<FVector>& Places) const
{
    guard(FBrushMesh::Move);
    TArray<FPoly> Result;
    for (const FFace& Face : Faces)
    {
        UBOOL bMoved = 0;
        FFaceCutter Cutter(Face.Look, Result);
        for (const INT iCorner : Face.Corners)
        {
            // Compares exactly, so that a face without moved corners keeps its original polygon
            // and isn't cut or fitted again.
            const UBOOL bThis = !(Places[iCorner] == Corners[iCorner]);
            Cutter.AddCorner(Places[iCorner], bThis);
            bMoved |= bThis;
        }
        if (bMoved)
            Cutter.Cut();
        else
            Result.AddItem(Face.Look);
    }
    return Result;
    unguard;
}
