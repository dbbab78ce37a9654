#include "KvConvexParts.h"
#include <algorithm>
#include "KvWindingTree.h"

static std::vector<FFace> GetShapes(const std::vector<FPlaneFace>& Faces)
{
    std::vector<FFace> Shapes;
    for (const FPlaneFace& Face : Faces)
        Shapes.push_back(Face.Shape);
    return Shapes;
}

// Divides space along the planes of the faces into convex cells. Each cell is completely inside or outside of the brush.
class FBrushDivider
{
public:
    FBrushDivider(const FPlaneTable& InPlanes, std::vector<FPlaneFace> Faces)
        : Planes(InPlanes)
        , WindingTree(GetShapes(Faces))
    {
        FExactBox Bounds;
        for (const FPlaneFace& Face : Faces)
            Bounds.Add(Face.Shape.Bounds());
        Bounds.Min = Bounds.Min - FExactVector(1, 1, 1);
        Bounds.Max = Bounds.Max + FExactVector(1, 1, 1);
        Divide(FCell::Box(Bounds), std::move(Faces));
    }

    std::vector<FConvexPart> Inside;
    UBOOL IsClosed = 1;

private:
    void Divide(FCell Cell, std::vector<FPlaneFace> Faces)
    {
        while (!Faces.empty() && IsClosed) // an open brush has no inside
        {
            const INT Plane = FindBestPlane(Faces);
            std::vector<FPlaneFace> Front, Back;
            for (FPlaneFace& Face : Faces)
            {
                if (FPlaneTable::AreSame(Face.Plane, Plane))
                    continue;
                const ESide Side = Face.Shape.SideOf(Planes[Plane]);
                if (Side != SIDE_Both)
                {
                    (Side == SIDE_Front ? Front : Back).push_back(std::move(Face));
                    continue;
                }
                FPlaneFace FrontPart{{}, Face.Plane}, BackPart{{}, Face.Plane};
                Face.Shape.Cut(Planes[Plane], FrontPart.Shape, BackPart.Shape);
                Front.push_back(std::move(FrontPart));
                Back.push_back(std::move(BackPart));
            }
            const FFace Cap = Cell.Section(Planes[Plane]);
            Divide(Cell.Behind({Cap, Planes[FPlaneTable::Flip(Plane)], FPlaneTable::Flip(Plane)}),
                   std::move(Front));
            Cell = Cell.Behind({Cap, Planes[Plane], Plane});
            Faces = std::move(Back);
        }
        if (Cell.IsFlat() || !IsClosed)
            return;
        const DOUBLE Winding = WindingTree.GetWinding(Cell.Centre());
        IsClosed = std::fabs(Winding - std::round(Winding)) <= 0.1;
        if (std::fabs(Winding) < 0.5)
            return;
        FConvexPart& Part = Inside.emplace_back();
        Part.Bounds = Cell.Bounds();
        for (const FCell::FSide& Side : Cell.Sides)
            if (Side.PlaneId != INDEX_NONE)
                Part.Planes.push_back(Side.PlaneId);
    }

    // Returns the plane that cuts the fewest faces, out of a sample of all planes.
    INT FindBestPlane(const std::vector<FPlaneFace>& Faces) const
    {
        constexpr size_t NumCandidates = 16;
        INT Best = Faces[0].Plane, BestCuts = MAXINT;
        for (size_t i = 0; i < Faces.size(); i += (Faces.size() + NumCandidates - 1) / NumCandidates)
        {
            const FPlaneFace& Candidate = Faces[i];
            INT Cuts = 0;
            for (const FPlaneFace& Face : Faces)
                Cuts += !FPlaneTable::AreSame(Face.Plane, Candidate.Plane) &&
                        Face.Shape.SideOf(Planes[Candidate.Plane]) == SIDE_Both;
            if (Cuts < BestCuts)
            {
                Best = Candidate.Plane;
                BestCuts = Cuts;
            }
            if (!BestCuts)
                break;
        }
        return Best;
    }

    const FPlaneTable& Planes;
    const FWindingTree WindingTree;
};

std::vector<FConvexPart> DivideBrush(const FPlaneTable& Planes, std::vector<FPlaneFace> Faces)
{
    if (Faces.size() < 4)
        return {};
    FBrushDivider Divider(Planes, std::move(Faces));
    return Divider.IsClosed ? std::move(Divider.Inside) : std::vector<FConvexPart>();
}
