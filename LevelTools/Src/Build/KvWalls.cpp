#include "KvWalls.h"
#include <algorithm>
#include <span>

// Cuts the walls out of a face of a brush. A wall is a part of the face that has solid space on one side and
// open space on the other. A wall may also cover neighbouring parts of the face that lie inside solid space.
// Nobody sees it there, and the face needs fewer cuts. Faces that aren't solid, such as portals, become walls
// where both sides are open or inside a transparent brush. Pictures also do where they lie on a solid wall.
class FWallCutter
{
    using FBodies = std::span<const FBody* const>;

public:
    // Finds the walls on one face of a brush. InFace is the index of the face. A wall is a part of the face
    // that separates solid from open space.
    //
    // Semisolid brushes block players like solid ones, but must not cut the walls of solid brushes into
    // pieces. So each solid face is searched twice. The first search ignores semisolid brushes, and finds the
    // solid walls. The second search, with InSearchesSemisolids, finds the walls that exist only because of a
    // semisolid brush. They become semisolid walls. An example is a hole in a semisolid pillar. The sides of
    // the hole are faces of the brush that was subtracted there, but without the pillar they wouldn't be
    // walls.
    FWallCutter(const FBrushSpace& InSpace, INT InFace, UBOOL InSearchesSemisolids)
        : Space(InSpace)
        , iFace(InFace)
        , Face(Space.Faces[iFace])
        , SearchesSemisolids(InSearchesSemisolids)
    {
        std::vector<const FBody*> Bodies = Space.FindBodies(Face.Shape.Bounds());
        std::erase_if(Bodies, [this](const FBody* Body) { return !CanAffectFace(*Body); });
        if (!SearchesSemisolids || std::ranges::any_of(Bodies, &FBody::IsSemisolid))
            Divide(Face.Shape, Bodies, 0, {});
    }

    std::vector<FWall> Walls;

private:
    // The kinds of parts into which a brush's face is cut
    enum EPart : DWORD
    {
        // This part of the brush's face lies inside solid space, where nobody sees it. So a wall beside it
        // may be extended over this part. The wall then needn't be cut where the solid space begins.
        PART_Buried = 1,
        // This part of the brush's face becomes a wall. The open space is in front of the face, so the wall
        // has the same normal as the face.
        PART_Front = 2,
        // This part of the brush's face becomes a wall. The open space is behind the face, so the wall has
        // the opposite normal.
        PART_Back = 4,
        // This part of the brush's face must not become a wall, and no wall beside it may be extended over
        // it. Either there is open space on both sides, or the wall at this place is made from another face.
        PART_NoWallAllowed = 8,
    };
    // Where brushes overlap, the last one in build order decides whether space is solid. Stores the last
    // brush that contains the space behind a part of the face, and the last one that contains the space in
    // front of it. INDEX_NONE: no brush contains the space.
    struct FSideBrushes
    {
        static constexpr INT Unknown = -2;
        INT Behind = Unknown, Front = Unknown;

        UBOOL AreKnown() const { return Behind != Unknown && Front != Unknown; }
        void Add(INT iBrush, UBOOL IsBehind, UBOOL IsInFront)
        {
            if (IsBehind && Behind == Unknown)
                Behind = iBrush;
            if (IsInFront && Front == Unknown)
                Front = iBrush;
        }
        INT Last() const { return Max(Max(Behind, Front), INDEX_NONE); }
    };
    struct FPartBrushes
    {
        // The brushes that decide whether the space on each side of a part of the face is solid or open. The
        // variable All takes every brush into account. The variable Solid ignores the semisolid brushes, and
        // Visible only the transparent ones, such as window panes.
        FSideBrushes All, Solid, Visible;
    };

    // Returns whether a body (a convex part of a brush) can affect the face. Semisolid brushes don't cut
    // solid faces, except on a common plane.
    UBOOL CanAffectFace(const FBody& Body) const
    {
        return !Body.IsSemisolid || Face.Kind != WALL_Solid || SearchesSemisolids || Has(Body, Face.Plane) ||
               Has(Body, FPlaneTable::Flip(Face.Plane));
    }
    static UBOOL Has(const FBody& Body, INT Plane)
    {
        return std::find(Body.Planes.begin(), Body.Planes.end(), Plane) != Body.Planes.end();
    }

    static constexpr DOUBLE Gap = 0.1; // how far from a part the space beside it is examined

    // Finds the walls in a part of the face. Bodies contains the bodies that may still affect it. Of the first one, the
    // planes before iPlane were already used.
    DWORD Divide(const FFace& Part, FBodies Bodies, size_t iPlane, FPartBrushes PartBrushes)
    {
        const FExactBox Bounds = Part.Bounds();
        for (; !Bodies.empty() && !PartBrushes.Solid.AreKnown(); Bodies = Bodies.subspan(1), iPlane = 0)
        {
            const FBody& Body = *Bodies[0];
            if (!Body.Bounds.Touches(Bounds))
                continue;
            UBOOL ContainsPart = 1;
            for (; iPlane < Body.Planes.size() && ContainsPart; iPlane++)
            {
                const INT Plane = Body.Planes[iPlane];
                if (FPlaneTable::AreSame(Plane, Face.Plane))
                    continue;
                const ESide Side = Part.SideOf(Space.Planes[Plane]);
                if (Side == SIDE_Both)
                    return DivideAt(Part, Bodies, iPlane, PartBrushes);
                ContainsPart = Side == SIDE_Back;
            }
            if (!ContainsPart)
                continue;
            // Body is a convex piece of a brush. The polygon Part lies inside Body or on its surface. If it
            // lies on the surface, Body contains the space on only one side of the polygon. If it lies
            // inside, Body contains the space on both sides.
            const UBOOL IsBehind = !Has(Body, FPlaneTable::Flip(Face.Plane)),
                        IsInFront = !Has(Body, Face.Plane);
            PartBrushes.All.Add(Body.iBrush, IsBehind, IsInFront);
            if (!Body.IsSemisolid)
                PartBrushes.Solid.Add(Body.iBrush, IsBehind, IsInFront);
            if (!Body.IsTransparent)
                PartBrushes.Visible.Add(Body.iBrush, IsBehind, IsInFront);
        }
        if (Part.IsSliver())
            return PART_Buried;
        if (SeemsInsideOwnBrush(PartBrushes.All))
            PartBrushes = {FindBrushes(Part, nullptr), FindBrushes(Part, &FBody::IsSemisolid), {}};
        const DWORD Kind = KindOf(PartBrushes);
        if (Kind == PART_Front || Kind == PART_Back)
            AddWall(Part, Kind);
        if (Kind == PART_Buried)
            BuriedParts.push_back(Part);
        return Kind;
    }

    // Returns whether the face's own brush seems to be on both sides of a part, or on none. This can be wrong if the brush
    // has almost equal planes, as round brushes do: their corners are rounded to 0.1 units.
    UBOOL SeemsInsideOwnBrush(const FSideBrushes& Sides) const
    {
        return Face.Kind != WALL_NotSolid && Sides.Last() <= Face.iBrush &&
               (Sides.Behind == Face.iBrush) == (Sides.Front == Face.iBrush);
    }
    // Finds the last brushes that contain the space just behind the centre of a part, and just in front of it.
    FSideBrushes FindBrushes(const FFace& Part, UBOOL FBody::*Ignored) const
    {
        const FExactVector Centre = Part.Centre(), Offset = Space.Planes[Face.Plane].Normal * Gap;
        return {Space.FindBrush(Centre - Offset, Ignored), Space.FindBrush(Centre + Offset, Ignored)};
    }

    // Returns whether an edge of a buried part lies on the surface of the solid space around it. A wall that extends to
    // this edge would show there as dots, because rounding decides which surface is in front. For example, the riser of
    // a step would show on the side of the stairs.
    UBOOL TouchesOpenSpace(const FFace& Part) const
    {
        const FExactVector& Normal = Space.Planes[Face.Plane].Normal;
        for (size_t i = 0; i < Part.Corners.size(); i++)
        {
            const FExactVector &Start = Part.Corners[i], &End = Part.Corners[(i + 1) % Part.Corners.size()];
            const FExactVector Out = (End - Start) ^ Normal;
            const FExactVector Beside = (Start + End) * 0.5 + Out * (Gap / std::max(Out.Size(), 1e-9));
            if (Space.IsOpen(Beside + Normal * Gap) && Space.IsOpen(Beside - Normal * Gap))
                return 1;
        }
        return 0;
    }

    // Cuts the polygon Part in two, and finds the walls in both halves. Part is a piece of a brush's face. A
    // wall is a piece that has solid space on one side and open space on the other. Its normal points into
    // the open space, so two walls on the same face can have opposite normals.
    //
    // Sometimes the cut turns out to be unnecessary. For example, one half is a wall, and the other half lies
    // inside solid space, where nobody sees it. Then the whole polygon becomes a single wall. This is
    // possible only if all walls found in Part have the same normal, and the rest of Part lies inside solid
    // space.
    //
    // If the walls cover less than a quarter of Part, they stay separate. The single wall would be much
    // larger than they are, and other planes of the BSP tree would cut it many times.
    DWORD DivideAt(const FFace& Part, FBodies Bodies, size_t iPlane, const FPartBrushes& PartBrushes)
    {
        FFace Front, Back;
        Part.Cut(Space.Planes[Bodies[0]->Planes[iPlane]], Front, Back);
        // Leaves out bodies that don't touch this part, if they are many. Otherwise, each part of a floor would search
        // through all brushes that stand on it.
        std::vector<const FBody*> Near;
        const auto TouchesPart = [Bounds = Part.Bounds()](const FBody* Body)
        { return Body->Bounds.Touches(Bounds); };
        if (std::ranges::count_if(Bodies, TouchesPart) < std::ssize(Bodies) / 2)
        {
            std::ranges::copy_if(Bodies, std::back_inserter(Near), TouchesPart);
            Bodies = Near;
        }
        const size_t OldNum = Walls.size(), OldNumBuried = BuriedParts.size();
        const DWORD Kinds =
            Divide(Front, Bodies.subspan(1), 0, PartBrushes) | Divide(Back, Bodies, iPlane + 1, PartBrushes);
        const DWORD Kind = Kinds & ~PART_Buried;
        constexpr DOUBLE MinWallShare = 0.25;
        DOUBLE WallArea = 0;
        for (size_t i = OldNum; i < Walls.size(); i++)
            WallArea += Walls[i].Shape.AreaVector().Size();
        if ((Kind == PART_Front || Kind == PART_Back) && WallArea >= MinWallShare * Part.AreaVector().Size())
        {
            if (std::any_of(BuriedParts.begin() + OldNumBuried, BuriedParts.end(),
                            [this](const FFace& Buried) { return TouchesOpenSpace(Buried); }))
                return Kinds | PART_NoWallAllowed;
            BuriedParts.resize(OldNumBuried);
            Walls.resize(OldNum);
            AddWall(Part, Kind);
        }
        return Kinds;
    }

    DWORD KindOf(const FPartBrushes& PartBrushes) const
    {
        const auto IsOpen = [&](INT iBrush) { return Space.IsBrushOpen(Max(iBrush, INDEX_NONE)); };
        if (Face.Kind == WALL_NotSolid)
        {
            const UBOOL Behind = IsOpen(PartBrushes.Visible.Behind),
                        Front = IsOpen(PartBrushes.Visible.Front);
            return (Behind && Front) || IsPictureOnWall(Behind, Front) ? PART_Front
                   : Behind || Front                                   ? PART_NoWallAllowed
                                                                       : PART_Buried;
        }

        const UBOOL Behind = IsOpen(PartBrushes.All.Behind), Front = IsOpen(PartBrushes.All.Front);
        // If faces of several brushes coincide, only the face of the last brush becomes a wall.
        const UBOOL IsWall = Behind != Front, IsOurs = PartBrushes.All.Last() == Face.iBrush;
        const UBOOL SolidBehind = IsOpen(PartBrushes.Solid.Behind),
                    SolidFront = IsOpen(PartBrushes.Solid.Front);
        const UBOOL IsSolidWall = SolidBehind != SolidFront;
        if (Face.Kind == WALL_Solid && !SearchesSemisolids)
        {
            if (!IsSolidWall)
                return SolidFront ? PART_NoWallAllowed : PART_Buried;
            if (PartBrushes.Solid.Last() != Face.iBrush || (IsWall && !IsOurs))
                return PART_NoWallAllowed;
            return SolidFront ? PART_Front : PART_Back;
        }
        if (!IsWall)
            return Front ? PART_NoWallAllowed : PART_Buried;
        if (!IsOurs || (SearchesSemisolids && IsSolidWall))
            return PART_NoWallAllowed;
        return Front ? PART_Front : PART_Back;
    }

    // Returns whether a part of a non-solid face lies on a wall and is visible there, such as a picture.
    UBOOL IsPictureOnWall(UBOOL Behind, UBOOL Front) const
    {
        if (Face.PolyFlags & (PF_Portal | PF_Invisible))
            return 0;
        return Front || (Behind && (Face.PolyFlags & PF_TwoSided) && Face.IsOnSheet);
    }

    void AddWall(const FFace& Part, DWORD Kind)
    {
        FWall Wall{Part, Face.Plane, iFace, SearchesSemisolids ? WALL_Semisolid : Face.Kind,
                   Face.Kind == WALL_NotSolid && (Face.PolyFlags & PF_Portal)};
        if (Kind == PART_Back)
        {
            Wall.Plane = FPlaneTable::Flip(Wall.Plane);
            std::reverse(Wall.Shape.Corners.begin(), Wall.Shape.Corners.end());
        }
        Walls.push_back(std::move(Wall));
    }

    const FBrushSpace& Space;
    INT iFace;
    const FBrushFace& Face;
    UBOOL SearchesSemisolids;
    std::vector<FFace> BuriedParts; // parts over which a wall may still be extended
};

std::vector<FWall> MakeWalls(const FBrushSpace& Space)
{
    std::vector<FWall> Walls;
    for (INT i = 0; i < INT(Space.Faces.size()); i++)
    {
        if (i % 64 == 0)
            GWarn->StatusUpdatef(i, INT(Space.Faces.size()), TEXT("Building geometry: walls"));
        for (const UBOOL SearchesSemisolids : {0, 1})
            if (!SearchesSemisolids || Space.Faces[i].Kind == WALL_Solid)
            {
                FWallCutter Cutter(Space, i, SearchesSemisolids);
                std::ranges::move(Cutter.Walls, std::back_inserter(Walls));
            }
    }
    return Walls;
}
