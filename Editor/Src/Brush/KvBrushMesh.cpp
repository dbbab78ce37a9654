#include "KvBrushMesh.h"
#include <algorithm>
#include "KvFaceCutter.h"

static constexpr FLOAT Tolerance = 0.05f;

// ---- Collecting corners ------------------------------------------------------------------------------------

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
    for (FFace& Face : Faces)
        AddCornersOnEdges(Face);
}

INT FBrushMesh::Find(const FVector& Point) const
{
    for (size_t i = 0; i < Corners.size(); i++)
        if ((Corners[i] - Point).SizeSquared() < Tolerance * Tolerance)
            return INT(i);
    return INDEX_NONE;
}

// Adds to a face those corners of other faces that lie on its edges. When the user moves such a corner, the
// edge then bends with it, and no gap opens between the faces. For example, the long edge of a wall can
// border on two smaller faces. Their common corner lies in the middle of the long edge.
void FBrushMesh::AddCornersOnEdges(FFace& Face) const
{
    std::vector<INT> Result;
    for (size_t i = 0; i < Face.Corners.size(); i++)
    {
        const INT iFrom = Face.Corners[i];
        const FVector From = Corners[iFrom],
                      Edge = Corners[Face.Corners[(i + 1) % Face.Corners.size()]] - From;
        const FLOAT Length = Edge.Size();
        std::vector<std::pair<FLOAT, INT>> OnEdge;
        for (size_t iCorner = 0; iCorner < Corners.size(); iCorner++)
        {
            const FVector Off = Corners[iCorner] - From;
            const FLOAT Along = (Off | Edge) / Max(Length, Tolerance);
            if (Along > Tolerance && Along < Length - Tolerance &&
                (Off - Edge * (Along / Length)).SizeSquared() < Tolerance * Tolerance)
                OnEdge.push_back({Along, INT(iCorner)});
        }
        std::sort(OnEdge.begin(), OnEdge.end());
        Result.push_back(iFrom);
        for (const auto& [Along, iCorner] : OnEdge)
            Result.push_back(iCorner);
    }
    Face.Corners = Result;
}

// ---- Moving corners ----------------------------------------------------------------------------------------

TArray<FPoly> FBrushMesh::Move(const std::vector<FVector>& NewCorners) const
{
    guard(FBrushMesh::Move);
    TArray<FPoly> Result;
    for (const FFace& Face : Faces)
    {
        UBOOL HasFaceMoved = 0;
        FFaceCutter Cutter(Face.Poly, Result);
        for (const INT iCorner : Face.Corners)
        {
            const UBOOL HasCornerMoved = !(NewCorners[iCorner] == Corners[iCorner]);
            Cutter.AddCorner(NewCorners[iCorner], HasCornerMoved);
            HasFaceMoved |= HasCornerMoved;
        }
        if (HasFaceMoved)
            Cutter.Cut();
        else
            Result.AddItem(Face.Poly);
    }
    return Result;
    unguard;
}
