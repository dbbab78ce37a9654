/*
 * Splits the space enclosed by a brush's polygons into convex parts, each given as a bounding box
 * and a list of plane numbers. DivideBrush builds a winding tree over the polygons and asks
 * IsConvex whether the brush can be returned whole. Otherwise FBrushDivider cuts a box around the
 * brush along the polygons' planes until no polygon is left in a cell, and the winding number at
 * the cell's centre tells inside from outside. A fractional number there clears IsClosed, which
 * stops the recursion and makes the result empty.
 */
#include "KvConvexParts.h"
#include <algorithm>
#include "KvWindingTree.h"

static std::vector<FFace> GetShapes(const std::vector<FPlaneFace>& Faces)
{
    // Copies the shapes, because DivideBrush still needs the faces and their planes after building
    // the winding tree.
    std::vector<FFace> Shapes;
    for (const FPlaneFace& Face : Faces)
        Shapes.push_back(Face.Shape);
    return Shapes;
}

// Returns whether the faces enclose one convex body and point outwards.
static UBOOL IsConvex(const FPlaneTable& Planes, const std::vector<FPlaneFace>& Faces,
                      const FWindingTree& WindingTree)
{
    FExactVector Centre;
    for (const FPlaneFace& Face : Faces)
    {
        // Faces in the same plane are skipped, so a side made of several polygons doesn't spoil
        // the test.
        for (const FPlaneFace& Other : Faces)
            if (!FPlaneTable::AreSame(Face.Plane, Other.Plane) &&
                Other.Shape.SideOf(Planes[Face.Plane]) != SIDE_Back)
                return 0;
        Centre = Centre + Face.Shape.Centre() * (1.0 / Faces.size());
    }
    // The side test alone would accept a convex shape with a missing side. Its winding number
    // stays below 1.
    return WindingTree.GetWinding(Centre) > 0.99;
}

// Divides space along the planes of the faces into convex cells. Each cell is completely inside or outside of the brush.
class FBrushDivider
{
public:
    FBrushDivider(const FPlaneTable& InPlanes, const FWindingTree& InWindingTree,
                  std::vector<FPlaneFace> Faces)
        : Planes(InPlanes)
        , WindingTree(InWindingTree)
    {
        FExactBox Bounds;
        for (const FPlaneFace& Face : Faces)
            Bounds.Add(Face.Shape.Bounds());
        // The margin keeps the sides of the starting box clear of the brush's faces.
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
                // Faces in the dividing plane are dropped, since they now border the cells. At
                // least one goes each time, so the loop ends.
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
            // The front half gets the flipped plane, whose normal points out of it. It must be
            // made before Cell is replaced by the back half.
            Divide(Cell.Behind({Cap, Planes[FPlaneTable::Flip(Plane)], FPlaneTable::Flip(Plane)}),
                   std::move(Front));
            Cell = Cell.Behind({Cap, Planes[Plane], Plane});
            Faces = std::move(Back);
        }
        if (Cell.IsFlat() || !IsClosed)
            return;
        const DOUBLE Winding = WindingTree.GetWinding(Cell.Centre());
        // Inside a closed brush the number is whole: 0.97 passes, but 0.6 marks the brush as open.
        // Polygons that face inwards give -1, which also counts as inside below.
        IsClosed = std::fabs(Winding - std::round(Winding)) <= 0.1;
        if (std::fabs(Winding) < 0.5)
            return;
        FConvexPart& Part = Inside.emplace_back();
        Part.Bounds = Cell.Bounds();
        for (const FCell::FSide& Side : Cell.Sides)
            if (Side.PlaneId != INDEX_NONE)
                Part.Planes.push_back(Side.PlaneId);
    }

    // Returns the plane that divides the faces into the most equal halves and cuts few of them, out of a sample of all
    // planes.
    INT FindBestPlane(const std::vector<FPlaneFace>& Faces) const
    {
        constexpr size_t NumCandidates = 16;
        constexpr INT CutWeight = 4;
        // So many planes with all faces behind them show that the faces are probably convex: no plane divides them.
        constexpr INT MaxOuterPlanes = 3;
        INT Best = Faces[0].Plane, BestScore = MAXINT, NumOuterPlanes = 0;
        // The step is rounded up: 100 faces give a step of 7 and at most 15 candidates.
        for (size_t i = 0; i < Faces.size() && NumOuterPlanes < MaxOuterPlanes;
             i += (Faces.size() + NumCandidates - 1) / NumCandidates)
        {
            const INT Candidate = Faces[i].Plane;
            INT Num[3] = {};
            for (const FPlaneFace& Face : Faces)
                if (!FPlaneTable::AreSame(Face.Plane, Candidate))
                    Num[Face.Shape.SideOf(Planes[Candidate])]++;
            // With 2 faces cut, 10 in front and 6 behind, the score is 4 * 2 + 4 = 12. The lowest
            // score wins.
            const INT Score = CutWeight * Num[SIDE_Both] + std::abs(Num[SIDE_Front] - Num[SIDE_Back]);
            if (Score < BestScore)
            {
                Best = Candidate;
                BestScore = Score;
            }
            NumOuterPlanes += !Num[SIDE_Both] && !Num[SIDE_Front];
        }
        return Best;
    }

    const FPlaneTable& Planes;
    const FWindingTree& WindingTree;
};

std::vector<FConvexPart> DivideBrush(const FPlaneTable& Planes, std::vector<FPlaneFace> Faces)
{
    // Fewer than four polygons can't enclose a volume.
    if (Faces.size() < 4)
        return {};
    const FWindingTree WindingTree(GetShapes(Faces));
    if (IsConvex(Planes, Faces, WindingTree)) // most brushes are
    {
        FConvexPart Whole;
        for (const FPlaneFace& Face : Faces)
        {
            Whole.Bounds.Add(Face.Shape.Bounds());
            Whole.Planes.push_back(Face.Plane);
        }
        return {Whole};
    }
    FBrushDivider Divider(Planes, WindingTree, std::move(Faces));
    return Divider.IsClosed ? std::move(Divider.Inside) : std::vector<FConvexPart>();
}
