/*
 * Computes a surface's light map and takes over values from an earlier map where no change can
 * have affected them. FLightTree narrows the lights down to those that reach the surface's
 * bounding box. For each of these, FOldShares tells whether the earlier values hold for the whole
 * surface or only for some points, and Trace computes the rest. Without a matching map from
 * SetOldLight, which must come first, nothing is reused.
 */
#include "KvSurfaceLighter.h"
#include <algorithm>
#include <cmath>
#include "World/KvLightPath.h"
#include "World/KvLightVersion.h"

// ---- Lights near a surface ---------------------------------------------------------------------------------

static std::vector<FExactBox> GetBoxes(const TArray<AActor*>& Lights)
{
    // The boxes keep the order of Lights, because FindReaching uses the tree's indices to look up
    // the lights.
    std::vector<FExactBox> Boxes;
    for (AActor* Light : Lights)
    {
        const DOUBLE Radius = Light->WorldLightRadius();
        const FExactVector Point(Light->Location), Reach(Radius, Radius, Radius);
        Boxes.push_back({Point - Reach, Point + Reach});
    }
    return Boxes;
}

FLightTree::FLightTree(const TArray<AActor*>& InLights) : Lights(InLights), Tree(GetBoxes(Lights)) {}

// Measures the distance to the box's nearest point, which is zero if the light is inside. This
// drops lights whose cube touches the box only near a corner: with radius 100, a light 80 units
// beyond it along both X and Y is 113 units away.
static UBOOL Reaches(AActor* Light, const FBox& Box)
{
    const FVector& Point = Light->Location;
    const FVector Nearest(Clamp(Point.X, Box.Min.X, Box.Max.X), Clamp(Point.Y, Box.Min.Y, Box.Max.Y),
                          Clamp(Point.Z, Box.Min.Z, Box.Max.Z));
    const FLOAT Radius = Light->WorldLightRadius();
    return (Point - Nearest).SizeSquared() < Radius * Radius;
}

std::vector<AActor*> FLightTree::FindReaching(const FBox& Box) const
{
    std::vector<AActor*> Found;
    for (const INT i : Tree.FindTouching(ToExact(Box)))
        if (Reaches(Lights(i), Box))
            Found.push_back(Lights(i));
    return Found;
}

// ---- Light from before a change ----------------------------------------------------------------------------

// The values of one light in the surface's old light map, and which of them are still valid
struct FSurfaceLighter::FOldShares
{
    FOldShares(const FSurfaceLighter& Lighter, const AActor* Light)
        : IsUsable(Lighter.OldMap && !Lighter.Old->Changed.HasChanged(Light))
    {
        if (!IsUsable)
            return;
        Shares = Lighter.Old->Saved.GetShares(*Lighter.OldMap, Light);
        Changed = Lighter.Old->Changed.FindBetween(Light, Lighter.Grid.Bounds);
        // If this is true and Shares is null, the light is known to reach no point, and Light
        // skips it without tracing.
        AreAllValid = Changed.empty();
    }
    UBOOL IsStillValid(const FVector& Light, const FSurfaceGrid::FPoint& Point) const
    {
        return IsUsable && std::none_of(Changed.begin(), Changed.end(),
                                        [&](const FBox& Box)
                                        {
                                            // A changed object in a point's surroundings can
                                            // change where the point is placed, so the old value
                                            // may belong to another position even if the ray is
                                            // unaffected.
                                            return FShadowChanges::Intersects(Light, Point.Location, Box) ||
                                                   (Point.Surroundings.IsValid &&
                                                    ToExact(Point.Surroundings).Touches(ToExact(Box)));
                                        });
    }

    UBOOL IsUsable, AreAllValid = 0;
    // how much of the light reached each point of the old light map (0 to 255); null if it reached none
    const BYTE* Shares = nullptr;
    // The regions between the light and the surface in which objects that cast shadows have changed.
    // Light rays through them must be traced again.
    std::vector<FBox> Changed;
};

// Old values are looked up by index, so both grids must have the same points; a step of 32 may
// differ by less than 0.032. Only pointers are kept, so both arguments must outlive their use
// here.
void FSurfaceLighter::SetOldLight(const FOldLight& InOld, const FSavedLightMaps::FMap& Map)
{
    constexpr FLOAT Rounding = 0.1f;
    const auto IsSameStep = [](FLOAT A, FLOAT B) { return std::fabs(A - B) < 0.001f * B; };
    if (Map.WasBright || Map.Index.IndexU != Grid.NumU || Map.Index.IndexV != Grid.NumV ||
        !IsSameStep(Map.Index.ScaleU, Grid.StepU) || !IsSameStep(Map.Index.ScaleV, Grid.StepV) ||
        (Map.Index.Origin - Grid.Origin).SizeSquared() > Rounding * Rounding)
        return;
    Old = &InOld;
    OldMap = &Map;
}

// ---- Light maps --------------------------------------------------------------------------------------------

const std::vector<FSurfaceGrid::FPoint>& FSurfaceLighter::GetPoints()
{
    if (Points.empty())
        Points = Grid.FindPoints(Level);
    return Points;
}

// Goes by distance alone, so the result is an estimate: Trace also casts no ray where GetShare
// returns zero.
SQWORD FSurfaceLighter::CountRays(const FLightTree& Lights)
{
    SQWORD Count = 0;
    for (AActor* Light : Lights.FindReaching(Grid.Bounds))
    {
        const FOldShares OldShares(*this, Light);
        if (OldShares.AreAllValid)
            continue;
        const FLOAT Radius = Light->WorldLightRadius();
        for (const FSurfaceGrid::FPoint& Point : GetPoints())
            Count += Point.Distance != FLT_MAX &&
                     (Light->Location - Point.Location).SizeSquared() < Radius * Radius &&
                     !OldShares.IsStillValid(Light->Location, Point);
    }
    return Count;
}

UBOOL FSurfaceLighter::NeedsRays(const FLightTree& Lights)
{
    // Without an old map, one light in reach is enough, which saves finding the points.
    return (!OldMap && !Lights.FindReaching(Grid.Bounds).empty()) || CountRays(Lights);
}

// Returns how much of the light reaches each point of the light map, or null if none does.
const BYTE* FSurfaceLighter::Trace(AActor* Light, const FOldShares& OldShares)
{
    GetPoints();
    const FVector Source = GetLightSource(Level, Light);
    // The next call overwrites this buffer, so Light copies the values before it turns to another
    // light.
    Shares.assign(Points.size(), 0);
    UBOOL IsSeen = 0;
    for (size_t i = 0; i < Points.size(); i++)
    {
        const FVector& Point = Points[i].Location;
        if (Points[i].Distance == FLT_MAX)
            continue;
        if (OldShares.IsStillValid(Light->Location, Points[i]))
            Shares[i] = OldShares.Shares ? OldShares.Shares[i] : 0;
        else if (const FLOAT Share = Grid.Surface.GetShare(Light, Point);
                 Share > 0.f && HasLightPath(Level, Source, Grid.Surface.GetRayEnd(Light, Point)))
            Shares[i] = BYTE(appRound(255.f * Share));
        // Tests the rounded byte: a share of 0.001 gives 0.255, which is stored as 0 and counts as
        // unseen.
        IsSeen |= Shares[i];
    }
    return IsSeen ? Shares.data() : nullptr;
}

FLightMapIndex FSurfaceLighter::Light(const FLightTree& Lights)
{
    UModel* Model = Level.Model;
    FLightMapIndex Result{};
    Result.Origin = Grid.Origin;
    Result.ScaleU = Grid.StepU;
    Result.ScaleV = Grid.StepV;
    Result.IndexU = Grid.NumU;
    Result.IndexV = Grid.NumV;
    Result.Version = NewLightVersion();
    // Both starts must be read before the loop appends anything. Each listed light owns one block
    // of NumU * NumV bytes, in the same order. With 5 by 3 points, the second light's block begins
    // at Offset + 15.
    Result.Offset = Model->LightBits.Num();
    Result.LightIndex = Model->Lights.Num();
    for (AActor* Light : Lights.FindReaching(Grid.Bounds))
    {
        const FOldShares OldShares(*this, Light);
        const BYTE* Shares = OldShares.AreAllValid ? OldShares.Shares : Trace(Light, OldShares);
        if (!Shares)
            continue;
        Model->Lights.AddItem(Light);
        appMemcpy(&Model->LightBits(Model->LightBits.Add(Grid.NumU * Grid.NumV)), Shares,
                  Grid.NumU * Grid.NumV);
    }
    // Ends this surface's list, even if no light was added.
    Model->Lights.AddItem(nullptr);
    return Result;
}
