// Computes which zones are visible from each other through a series of portals.

#include <algorithm>
#include "KvTree.h"

// Portals are cut with this tolerance, so that rounding never hides a visible zone.
constexpr DOUBLE Tolerance = 0.1;

static UBOOL KeepInFront(FFace& Face, const FExactPlane& Plane)
{
    return Face.KeepBehind({-Plane.Normal, Tolerance - Plane.W});
}
static UBOOL KeepBehind(FFace& Face, const FExactPlane& Plane)
{
    return Face.KeepBehind({Plane.Normal, Plane.W + Tolerance});
}

static UBOOL IsBehind(const FFace& Face, const FExactPlane& Plane, DOUBLE Reach = SameDistance)
{
    return std::all_of(Face.Corners.begin(), Face.Corners.end(),
                       [&](const FExactVector& Corner) { return Plane.Distance(Corner) < Reach; });
}

// Cuts Target to the part that is visible through both openings. The visible region is bounded by planes that
// touch both openings, with one opening on each side. Each call tries only the planes through an edge of
// First and a corner of Second: call it again with the openings exchanged. Returns 0 if nothing is visible.
static UBOOL CutToSight(FFace& Target, const FFace& First, const FFace& Second, UBOOL IsSecondNearer)
{
    const size_t Num = First.Corners.size();
    for (size_t i = 0; i < Num; i++)
        for (const FExactVector& Corner : Second.Corners)
        {
            const FExactVector& Start = First.Corners[i];
            const FExactVector Normal = (First.Corners[(i + 1) % Num] - Start) ^ (Corner - Start);
            if (Normal.Size() < 1e-3)
                continue;
            FExactPlane Plane{Normal * (1 / Normal.Size()), 0};
            Plane.W = Plane.Normal | Start;
            for (const FExactPlane& Side : {Plane, -Plane})
                if (IsBehind(First, Side) && IsBehind(Second, -Side) &&
                    !(IsSecondNearer ? KeepBehind(Target, Side) : KeepInFront(Target, Side)))
                    return 0;
        }
    return 1;
}

class FZoneSight
{
public:
    FZoneSight(const std::vector<FZonePortal>& InZonePortals, INT InStart, QWORD InAll)
        : Seen(QWORD(1) << InStart)
        , ZonePortals(InZonePortals)
        , Start(InStart)
        , All(InAll)
    {
        for (const FZonePortal& Portal : ZonePortals)
            for (INT Side = 0; Side < 2; Side++)
                if (Portal.Zone[!Side] == Start && Portal.Zone[Side] != Start)
                    Walk(Portal.Zone[Side], Portal.Shape, PlaneTo(Portal, Side), nullptr);
    }

    QWORD Seen;

private:
    // Limits of the search from each start zone. If a limit is exceeded, all zones count as visible.
    static constexpr INT MaxSteps = 2000, MaxDepth = 100;

    static FExactPlane PlaneTo(const FZonePortal& Portal, INT Side)
    {
        return Side ? Portal.Plane : -Portal.Plane;
    }

    // Continues the search from this zone into the next ones. First is the portal out of the start zone, Last
    // the portal that led into this zone.
    void Walk(INT iZone, const FFace& First, const FExactPlane& FirstPlane, const FFace* Last)
    {
        Seen |= QWORD(1) << iZone;
        if (++NumSteps > MaxSteps || Depth > MaxDepth)
            Seen = All;
        const TScopedValue<INT> Deeper(Depth, Depth + 1);
        for (const FZonePortal& Portal : ZonePortals)
            for (INT Side = 0; Side < 2 && Seen != All; Side++)
                if (Portal.Zone[!Side] == iZone && Portal.Zone[Side] != iZone && Portal.Zone[Side] != Start)
                    Enter(Portal, Side, First, FirstPlane, Last);
    }
    void Enter(const FZonePortal& Portal, INT Side, const FFace& First, const FExactPlane& FirstPlane,
               const FFace* Last)
    {
        const FExactPlane Plane = PlaneTo(Portal, Side);
        FFace Opening = Portal.Shape, Origin = First;
        if (!KeepInFront(Opening, FirstPlane) || !KeepBehind(Origin, Plane))
            return;
        if (IsBehind(Opening, FirstPlane, 2 * Tolerance) || IsBehind(Origin, -Plane, 2 * Tolerance))
            return; // no line of sight: the portals are on one plane, or are the two sides of one portal
        if (Last && (!CutToSight(Opening, Origin, *Last, 0) || !CutToSight(Opening, *Last, Origin, 1)))
            return;
        Walk(Portal.Zone[Side], Origin, FirstPlane, &Opening);
    }

    const std::vector<FZonePortal>& ZonePortals;
    INT Start;
    QWORD All;
    INT NumSteps = 0, Depth = 0;
};

void FSpaceTree::FindVisibleZones(const std::vector<FZonePortal>& ZonePortals)
{
    QWORD All = 0;
    for (INT i = 1; i < NumZones; i++)
        All |= QWORD(1) << i;
    for (INT i = 1; i < NumZones; i++)
    {
        GWarn->StatusUpdatef(i, NumZones, TEXT("Building geometry: sight"));
        Visibility[i] = FZoneSight(ZonePortals, i, All).Seen;
    }
    for (INT i = 1; i < NumZones; i++)
        for (INT k = 1; k < i; k++)
            if ((Visibility[i] >> k | Visibility[k] >> i) & 1)
            {
                Visibility[i] |= QWORD(1) << k;
                Visibility[k] |= QWORD(1) << i;
            }
}
