// Fits portals into their doorways.

#include <algorithm>
#include "KvBrushSpace.h"

// Moves neighbouring portals together onto the nearest wall.
static void MoveToWall(const std::vector<FBrushFace*>& Portals, const std::vector<FBrushFace>& Faces,
                       const FPlaneTable& Planes)
{
    constexpr DOUBLE MaxGap = 1;
    constexpr DOUBLE Parallel = 1e-3; // turned brushes have rounded corners, and are never exactly parallel
    const FBrushFace* Nearest = nullptr;
    // The test below is strict, so a wall exactly 1 unit away is not used, and of two equally near
    // walls the first one found wins.
    DOUBLE Least = MaxGap;
    for (const FBrushFace* Portal : Portals)
    {
        FExactBox Reach = Portal->Shape.Bounds();
        Reach.Min = Reach.Min - FExactVector(MaxGap, MaxGap, MaxGap);
        Reach.Max = Reach.Max + FExactVector(MaxGap, MaxGap, MaxGap);
        for (const FBrushFace& Face : Faces)
        {
            const FExactPlane& Plane = Planes[Face.Plane];
            // One corner is enough to measure the gap, because the planes must also be nearly
            // parallel. The cross product ignores direction, so walls that face the opposite way
            // count too.
            const DOUBLE Gap = std::fabs(Plane.Distance(Portal->Shape.Corners[0]));
            if (Face.Kind != WALL_NotSolid && Gap < Least &&
                (Plane.Normal ^ Planes[Portal->Plane].Normal).Size() < Parallel &&
                Face.Shape.Bounds().Touches(Reach))
            {
                Nearest = &Face;
                Least = Gap;
            }
        }
    }
    // The group shares one plane apart from its direction, so the first portal stands for all.
    if (!Nearest || FPlaneTable::AreSame(Nearest->Plane, Portals[0]->Plane))
        return;
    const FExactPlane& Plane = Planes[Nearest->Plane];
    for (FBrushFace* Portal : Portals)
    {
        // Keeps the way the portal faces: with opposed normals, a wall on plane 6 puts the portal
        // on plane 7.
        const UBOOL IsSameSide = (Plane.Normal | Planes[Portal->Plane].Normal) > 0;
        for (FExactVector& Corner : Portal->Shape.Corners)
            Corner = Corner - Plane.Normal * Plane.Distance(Corner);
        Portal->Plane = IsSameSide ? Nearest->Plane : FPlaneTable::Flip(Nearest->Plane);
    }
}

void MovePortalsToWalls(std::vector<FBrushFace>& Faces, const FPlaneTable& Planes)
{
    // These pointers stay valid only while Faces isn't resized.
    std::vector<FBrushFace*> Portals;
    for (FBrushFace& Face : Faces)
        if (Face.Kind == WALL_NotSolid && (Face.PolyFlags & PF_Portal) && Face.IsOnSheet)
            Portals.push_back(&Face);
    while (!Portals.empty())
    {
        // Sheets side by side, such as the water of a large pool, move together: there must be no slit between them.
        std::vector<FBrushFace*> Group{Portals.back()};
        Portals.pop_back();
        // Group grows during this loop, so neighbours of neighbours join as well. An index
        // survives the reallocation that insert may cause, where an iterator would not.
        for (size_t i = 0; i < Group.size(); i++)
        {
            const FExactBox Bounds = Group[i]->Shape.Bounds();
            // Moves the touching sheets on the same plane, whichever way they face, to the end,
            // where they can be taken out as one range.
            const auto Others =
                std::partition(Portals.begin(), Portals.end(),
                               [&](const FBrushFace* Other) {
                                   return !FPlaneTable::AreSame(Other->Plane, Group[i]->Plane) ||
                                          !Other->Shape.Bounds().Touches(Bounds);
                               });
            Group.insert(Group.end(), Others, Portals.end());
            Portals.erase(Others, Portals.end());
        }
        MoveToWall(Group, Faces, Planes);
    }
}
