// Computes light maps: how much of each static light reaches each surface.

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>
#include "Build/KvExactGeometry.h"
#include "KvLightUpdate.h"
#include "KvSurfaceGrid.h"
#include "World/KvLightPath.h"
#include "World/KvLightVersion.h"
#include "World/KvMoversInModel.h"

static FExactBox ToExact(const FBox& Box)
{
    return {FExactVector(Box.Min), FExactVector(Box.Max)};
}

static UBOOL IsLit(DWORD PolyFlags)
{
    return !(PolyFlags & (PF_Unlit | PF_Invisible | PF_FakeBackdrop));
}

// Returns the flags that decide which light reaches a surface.
static DWORD GetLightFlags(DWORD PolyFlags)
{
    return PolyFlags & (PF_SpecialLit | PF_TwoSided | PF_Portal);
}

static DWORD GetPolyFlags(const AMover* Mover, const FPoly& Poly)
{
    return Poly.PolyFlags | (Mover->bSpecialLit ? PF_SpecialLit : 0u);
}

// ---- Reuse of old light maps -------------------------------------------------------------------------------

FSavedLightMaps::FSavedLightMaps(const ULevel* Level) : Shares(Level->Model->LightBits)
{
    const UModel* Model = Level->Model;
    const auto Add = [&](const AActor* Brush, INT iPoly, INT iLightMap, DWORD PolyFlags)
    {
        if (!IsLit(PolyFlags))
            return;
        FMap& Map = Maps[{Brush, iPoly}];
        Map = {GetLightFlags(PolyFlags), !Model->LightMap.IsValidIndex(iLightMap), {}, {}};
        if (Map.bBright)
            return;
        Map.Index = Model->LightMap(iLightMap);
        AActor* Light;
        for (INT i = 0; const BYTE* Bytes = Model->GetLight(Map.Index, i, Light); i++)
            Map.Lights.push_back({Light, INT(Bytes - Model->LightBits.GetData())});
    };
    for (const FBspSurf& Surf : Model->Surfs)
        Add(Surf.Actor, Surf.iBrushPoly, Surf.iLightMap, Surf.PolyFlags);
    for (const AActor* Actor : Level->Actors)
        if (const AMover* Mover = Cast<AMover>(Actor); Mover && Mover->IsMovingBrush())
            for (INT i = 0; i < Mover->Brush->Polys->PolyArray.Num(); i++)
            {
                const FPoly& Poly = Mover->Brush->Polys->PolyArray(i);
                Add(Mover, i, Poly.MoverLightMap(), GetPolyFlags(Mover, Poly));
            }
}

const FSavedLightMaps::FMap* FSavedLightMaps::Find(const AActor* Brush, INT iPoly) const
{
    const auto It = Maps.find({Brush, iPoly});
    return It != Maps.end() ? &It->second : nullptr;
}

const BYTE* FSavedLightMaps::GetShares(const FMap& Map, const AActor* Light) const
{
    for (const auto& [Each, Offset] : Map.Lights)
        if (Each == Light)
            return &Shares(Offset);
    return nullptr;
}

// Finds out which light rays a change of the level may affect.
class FShadowChanges
{
public:
    FShadowChanges(const std::set<const AActor*>& InActors, const std::vector<FBox>& InShadowBoxes)
        : Actors(InActors)
        , ShadowBoxes(InShadowBoxes)
        , Tree(GetBoxes(ShadowBoxes))
    {
    }

    UBOOL HasChanged(const AActor* Actor) const { return Actors.count(Actor) != 0; }

    // Returns the regions near the light and the surface in which objects that cast shadows were added,
    // removed or changed. Only light rays through these regions must be traced again. Tests the bounding box
    // of the light and the surface, so some of the regions may lie beside the rays.
    std::vector<FBox> FindBetween(const AActor* Light, FBox Surface) const
    {
        std::vector<FBox> Found;
        Surface += Light->Location;
        for (const INT i : Tree.FindTouching(ToExact(Surface)))
            Found.push_back(ShadowBoxes[i].ExpandBy(Margin));
        return Found;
    }

    static UBOOL Intersects(const FVector& Start, const FVector& End, const FBox& Box)
    {
        FLOAT Enter = 0.f, Leave = 1.f; // fractions of the distance from Start to End
        for (const auto Axis : {&FVector::X, &FVector::Y, &FVector::Z})
        {
            const FLOAT Way = End.*Axis - Start.*Axis, Low = Box.Min.*Axis - Start.*Axis,
                        High = Box.Max.*Axis - Start.*Axis;
            if (Way == 0.f)
            {
                if (Low > 0.f || High < 0.f)
                    return 0;
                continue;
            }
            Enter = Max(Enter, Min(Low / Way, High / Way));
            Leave = Min(Leave, Max(Low / Way, High / Way));
        }
        return Enter <= Leave;
    }

private:
    // After a change, a light ray must be traced again if it hits the bounding box of a changed object. The
    // boxes are enlarged by this distance first. Otherwise a ray could miss an object that only touches the
    // lit surface, because each ray ends slightly in front of the surface.
    static constexpr FLOAT Margin = 2.f;

    static std::vector<FExactBox> GetBoxes(const std::vector<FBox>& ShadowBoxes)
    {
        std::vector<FExactBox> Boxes;
        for (const FBox& Box : ShadowBoxes)
            Boxes.push_back(ToExact(Box.ExpandBy(Margin)));
        return Boxes;
    }

    const std::set<const AActor*>& Actors;
    const std::vector<FBox>& ShadowBoxes;
    FBoxTree Tree;
};

// The level's light maps from before a change, and the lights and objects that have changed since. Light that
// the change can't affect is copied from these light maps.
struct FOldLight
{
    const FSavedLightMaps& Saved;
    const FShadowChanges Changed;
};
struct FOldLights
{
    const FOldLight OfSurfaces, OfMovers;
};

// ---- Lighting surfaces -------------------------------------------------------------------------------------

// Finds the lights that reach a given box, such as the bounding box of a surface.
class FLightTree
{
public:
    explicit FLightTree(const TArray<AActor*>& InLights) : Lights(InLights), Tree(GetBoxes(Lights)) {}

    std::vector<AActor*> FindReaching(const FBox& Box) const
    {
        std::vector<AActor*> Found;
        for (const INT i : Tree.FindTouching(ToExact(Box)))
            if (Reaches(Lights(i), Box))
                Found.push_back(Lights(i));
        return Found;
    }

private:
    static std::vector<FExactBox> GetBoxes(const TArray<AActor*>& Lights)
    {
        std::vector<FExactBox> Boxes;
        for (AActor* Light : Lights)
        {
            const DOUBLE Radius = Light->WorldLightRadius();
            const FExactVector Point(Light->Location), Reach(Radius, Radius, Radius);
            Boxes.push_back({Point - Reach, Point + Reach});
        }
        return Boxes;
    }
    static UBOOL Reaches(AActor* Light, const FBox& Box)
    {
        const FVector& Point = Light->Location;
        const FVector Nearest(Clamp(Point.X, Box.Min.X, Box.Max.X), Clamp(Point.Y, Box.Min.Y, Box.Max.Y),
                              Clamp(Point.Z, Box.Min.Z, Box.Max.Z));
        const FLOAT Radius = Light->WorldLightRadius();
        return (Point - Nearest).SizeSquared() < Radius * Radius;
    }

    const TArray<AActor*>& Lights;
    FBoxTree Tree;
};

// Computes the light map of one surface.
class FSurfaceLighter
{
public:
    FSurfaceLighter(const ULevel& InLevel, FSurfaceGrid InGrid) : Level(InLevel), Grid(std::move(InGrid)) {}

    // Sets the light map that the surface had before the change. It is reused only if its grid of points is
    // the same as that of the new light map.
    void SetOldLight(const FOldLight& InOld, const FSavedLightMaps::FMap& Map)
    {
        constexpr FLOAT Rounding = 0.1f;
        const auto IsSameStep = [](FLOAT A, FLOAT B) { return std::fabs(A - B) < 0.001f * B; };
        if (Map.bBright || Map.Index.IndexU != Grid.NumU || Map.Index.IndexV != Grid.NumV ||
            !IsSameStep(Map.Index.ScaleU, Grid.StepU) || !IsSameStep(Map.Index.ScaleV, Grid.StepV) ||
            (Map.Index.Origin - Grid.Origin).SizeSquared() > Rounding * Rounding)
            return;
        Old = &InOld;
        OldMap = &Map;
    }

    // Returns how many rays Light() will trace between lights and the surface.
    SQWORD CountRays(const FLightTree& Lights)
    {
        SQWORD Count = 0;
        for (AActor* Light : Lights.FindReaching(Grid.Bounds))
        {
            const FOldShares OldShares(*this, Light);
            if (OldShares.bAllValid)
                continue;
            const FLOAT Radius = Light->WorldLightRadius();
            for (const FSurfaceGrid::FPoint& Point : GetPoints())
                Count += Point.Distance != FLT_MAX &&
                         (Light->Location - Point.Location).SizeSquared() < Radius * Radius &&
                         !OldShares.IsStillValid(Light->Location, Point);
        }
        return Count;
    }

    // Returns whether Light() will trace any rays. Takes less time than CountRays, but also returns 1 for a new light
    // map whose points are all slightly beyond the reach of a light.
    UBOOL NeedsRays(const FLightTree& Lights)
    {
        return (!OldMap && !Lights.FindReaching(Grid.Bounds).empty()) || CountRays(Lights);
    }

    FLightMapIndex Light(const FLightTree& Lights)
    {
        UModel* Model = Level.Model;
        FLightMapIndex Result{};
        Result.Origin = Grid.Origin;
        Result.ScaleU = Grid.StepU;
        Result.ScaleV = Grid.StepV;
        Result.IndexU = Grid.NumU;
        Result.IndexV = Grid.NumV;
        Result.Version = NewLightVersion();
        Result.Offset = Model->LightBits.Num();
        Result.LightIndex = Model->Lights.Num();
        for (AActor* Light : Lights.FindReaching(Grid.Bounds))
        {
            const FOldShares OldShares(*this, Light);
            const BYTE* Shares = OldShares.bAllValid ? OldShares.Shares : Trace(Light, OldShares);
            if (!Shares)
                continue;
            Model->Lights.AddItem(Light);
            appMemcpy(&Model->LightBits(Model->LightBits.Add(Grid.NumU * Grid.NumV)), Shares,
                      Grid.NumU * Grid.NumV);
        }
        Model->Lights.AddItem(nullptr);
        return Result;
    }

private:
    // The values of one light in the surface's old light map, and which of them are still valid
    struct FOldShares
    {
        FOldShares(const FSurfaceLighter& Lighter, const AActor* Light)
            : bIsUsable(Lighter.OldMap && !Lighter.Old->Changed.HasChanged(Light))
        {
            if (!bIsUsable)
                return;
            Shares = Lighter.Old->Saved.GetShares(*Lighter.OldMap, Light);
            Changed = Lighter.Old->Changed.FindBetween(Light, Lighter.Grid.Bounds);
            bAllValid = Changed.empty();
        }
        UBOOL IsStillValid(const FVector& Light, const FSurfaceGrid::FPoint& Point) const
        {
            return bIsUsable &&
                   std::none_of(Changed.begin(), Changed.end(),
                                [&](const FBox& Box)
                                {
                                    return FShadowChanges::Intersects(Light, Point.Location, Box) ||
                                           (Point.Surroundings.IsValid &&
                                            ToExact(Point.Surroundings).Touches(ToExact(Box)));
                                });
        }

        UBOOL bIsUsable, bAllValid = 0;
        // how much of the light reached each point of the old light map (0 to 255); null if it reached none
        const BYTE* Shares = nullptr;
        // The regions between the light and the surface in which objects that cast shadows have changed.
        // Light rays through them must be traced again.
        std::vector<FBox> Changed;
    };

    const std::vector<FSurfaceGrid::FPoint>& GetPoints()
    {
        if (Points.empty())
            Points = Grid.FindPoints(Level);
        return Points;
    }

    // Returns how much of the light reaches each point of the light map, or null if none does.
    const BYTE* Trace(AActor* Light, const FOldShares& OldShares)
    {
        GetPoints();
        const FVector Source = GetLightSource(Level, Light);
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
            IsSeen |= Shares[i];
        }
        return IsSeen ? Shares.data() : nullptr;
    }

    const ULevel& Level;
    FSurfaceGrid Grid;
    std::vector<FSurfaceGrid::FPoint> Points; // empty until GetPoints is called
    std::vector<BYTE> Shares; // how much of a light reaches each point: the result of the last Trace

    // Parts of the surface's old light map may still be valid after a change of the level. Old contains all
    // light maps from before the change, and OldMap is the one of this surface. Both are null if nothing can
    // be reused.
    const FOldLight* Old = nullptr;
    const FSavedLightMaps::FMap* OldMap = nullptr;
};

// ---- Lighting levels ---------------------------------------------------------------------------------------

class FLevelLighter
{
public:
    FLevelLighter(ULevel* InLevel, const std::function<UBOOL(const AActor*)>& IsWanted)
        : Level(InLevel)
        , Model(Level->Model)
    {
        for (AActor* Actor : Level->Actors)
            if (Actor && IsStaticLight(Actor) && (!IsWanted || IsWanted(Actor)))
                (Actor->bSpecialLit ? SpecialLights : Lights).AddItem(Actor);
            else if (AMover* Mover = Cast<AMover>(Actor); Mover && Mover->IsMovingBrush())
                Movers.AddItem(Mover);
    }

    // Records everything that lighting changes, so that undo can restore it. Call this before the movers are added to the
    // model: undo finds each recorded surface by its index, so surfaces that exist only for a while must not be recorded.
    void Record(UBOOL bSurfaces = 1)
    {
        Model->UObject::Modify();
        if (bSurfaces)
            Model->ModifyAllSurfs(0);
        for (AMover* Mover : Movers)
        {
            Mover->Modify();
            for (INT i = 0; i < Mover->Brush->Polys->PolyArray.Num(); i++)
                Mover->Brush->Polys->PolyArray.ModifyItem(i);
        }
    }

    void Clear()
    {
        Model->LightMap.Empty();
        Model->LightBits.Empty();
        Model->Lights.Empty();
        for (FBspSurf& Surf : Model->Surfs)
            Surf.iLightMap = INDEX_NONE;
        for (AMover* Mover : Movers)
            for (FPoly& Poly : Mover->Brush->Polys->PolyArray)
                Poly.MoverLightMap() = INDEX_NONE;
    }

    // Lights the surfaces of the level, then the movers. The level's designer chooses two keyframes for each
    // mover: one at which it casts its shadow on the level, and one at which it is lit itself. So all movers
    // are placed at the first keyframe, and later at the second one. OldLights contains the light maps from
    // before a change, from which unchanged light is copied. If it is null, all light is computed.
    void Light(const FOldLights* OldLights, SQWORD MaxRays)
    {
        Old = OldLights ? &OldLights->OfSurfaces : nullptr;
        LightTree.emplace(Lights);
        SpecialLightTree.emplace(SpecialLights);
        for (AMover* Mover : Movers)
        {
            Mover->PreRaytrace();
            // PreRaytrace has reset the place by which the tracker recognises movers that have moved. Without this call,
            // a mover whose new place is the origin would stay where it was.
            Level->BrushTracker->Flush(Mover);
            Mover->SetWorldRaytraceKey();
        }
        LightSurfaces(MaxRays);
        for (AMover* Mover : Movers)
            Mover->SetBrushRaytraceKey();
        Old = OldLights ? &OldLights->OfMovers : nullptr;
        for (AMover* Mover : Movers)
            LightMover(Mover);
        for (AMover* Mover : Movers)
            Mover->PostRaytrace();
    }

private:
    const FLightTree& GetLights(DWORD PolyFlags) const
    {
        return PolyFlags & PF_SpecialLit ? *SpecialLightTree : *LightTree;
    }

    // Returns the surface's old light map, or null if the surface is new or now uses other lights.
    const FSavedLightMaps::FMap* FindOldMap(const AActor* Brush, INT iPoly, DWORD PolyFlags) const
    {
        const FSavedLightMaps::FMap* Map = Old ? Old->Saved.Find(Brush, iPoly) : nullptr;
        return Map && Map->LightFlags == GetLightFlags(PolyFlags) ? Map : nullptr;
    }

    template<class T>
    void ForEachSurface(const T& Visit)
    {
        for (INT i = 0; i < Model->Surfs.Num(); i++)
        {
            if (i % 64 == 0)
                GWarn->StatusUpdatef(i, Model->Surfs.Num(), TEXT("Lighting"));
            FBspSurf& Surf = Model->Surfs(i);
            if (Level->BrushTracker->IsMovingSurf(i) || !IsLit(Surf.PolyFlags) || !Surf.Nodes.Num())
                continue;
            std::vector<std::vector<FVector>> Polygons;
            for (const INT iNode : Surf.Nodes)
            {
                const FBspNode& Node = Model->Nodes(iNode);
                std::vector<FVector>& Corners = Polygons.emplace_back();
                for (INT j = 0; j < Node.NumVertices; j++)
                    Corners.push_back(Model->GetCorner(Node, j));
            }
            FSurfaceLighter Lighter(*Level, FSurfaceGrid(GMath.UnitCoords, Model->Vectors(Surf.iNormal),
                                                         Surf.PolyFlags, std::move(Polygons)));
            const FSavedLightMaps::FMap* OldMap = FindOldMap(Surf.Actor, Surf.iBrushPoly, Surf.PolyFlags);
            if (OldMap)
                Lighter.SetOldLight(*Old, *OldMap);
            Visit(Surf, Lighter, OldMap && OldMap->bBright);
        }
    }

    void LightSurfaces(SQWORD MaxRays)
    {
        // Counts the light rays of two groups of surfaces. Bright surfaces had no light map before this
        // update, and were drawn fully bright. They are lit only if MaxRays is enough for both groups. The
        // other surfaces are lit if it is enough for their own rays.
        SQWORD NumRaysToOtherSurfaces = 0, NumRaysToBrightSurfaces = 0;
        if (MaxRays != UnlimitedRays)
            ForEachSurface(
                [&](const FBspSurf& Surf, FSurfaceLighter& Lighter, UBOOL bWasBright)
                {
                    // Stops counting at MaxRays: in a large level, that saves seconds.
                    if (SQWORD& Num = bWasBright ? NumRaysToBrightSurfaces : NumRaysToOtherSurfaces;
                        Num <= MaxRays)
                        Num += Lighter.CountRays(GetLights(Surf.PolyFlags));
                });
        const UBOOL bCanLightOtherSurfaces = NumRaysToOtherSurfaces <= MaxRays,
                    bCanLightBrightSurfaces = NumRaysToOtherSurfaces + NumRaysToBrightSurfaces <= MaxRays;
        ForEachSurface(
            [&](FBspSurf& Surf, FSurfaceLighter& Lighter, UBOOL bWasBright)
            {
                const FLightTree& Lights = GetLights(Surf.PolyFlags);
                if ((bWasBright ? bCanLightBrightSurfaces : bCanLightOtherSurfaces) ||
                    !Lighter.NeedsRays(Lights))
                    Surf.iLightMap = Model->LightMap.AddItem(Lighter.Light(Lights));
            });
    }

    void LightMover(AMover* Mover)
    {
        TTransArray<FPoly>& Polys = Mover->Brush->Polys->PolyArray;
        for (INT i = 0; i < Polys.Num(); i++)
        {
            FPoly& Poly = Polys(i);
            const DWORD PolyFlags = GetPolyFlags(Mover, Poly);
            if (!IsLit(PolyFlags) || Poly.NumVertices < 3)
                continue;
            FSurfaceLighter Lighter(*Level, FSurfaceGrid(Mover->ToWorld(), Poly.Normal, PolyFlags,
                                                         {{Poly.Vertex, Poly.Vertex + Poly.NumVertices}}));
            if (const FSavedLightMaps::FMap* OldMap = FindOldMap(Mover, i, PolyFlags);
                OldMap && !Old->Changed.HasChanged(Mover))
                Lighter.SetOldLight(*Old, *OldMap);
            Poly.MoverLightMap() = Model->LightMap.AddItem(Lighter.Light(GetLights(PolyFlags)));
        }
    }

    ULevel* Level;
    UModel* Model;
    TArray<AActor*> Lights, SpecialLights;
    std::optional<FLightTree> LightTree, SpecialLightTree;
    TArray<AMover*> Movers;
    // The light maps from before a change, from which unchanged light is copied. If this is null, all light
    // is computed.
    const FOldLight* Old = nullptr;
};

UBOOL IsStaticLight(const AActor* Actor)
{
    return Actor->bStatic && Actor->LightType != LT_None && Actor->LightRadius;
}

static void LightLevel(ULevel* Level, FLevelLighter& Lighter, const FOldLights* Old, SQWORD MaxRays,
                       UBOOL bNewSurfaces)
{
    checkthat(!Level->BrushTracker);
    Lighter.Record(!bNewSurfaces);
    Lighter.Clear();
    const FMoversInModel Movers(Level); // a closed door casts a shadow
    Lighter.Light(Old, MaxRays);
}

void BuildLights(ULevel* Level, const std::function<UBOOL(const AActor*)>& IsWanted)
{
    guard(BuildLights);
    FLevelLighter Lighter(Level, IsWanted);
    LightLevel(Level, Lighter, nullptr, UnlimitedRays, 0);
    unguard;
}

void UpdateLights(ULevel* Level, const std::function<UBOOL(const AActor*)>& IsWanted,
                  const FSavedLightMaps& Saved, const FLightChange& Change, SQWORD MaxRays,
                  UBOOL bNewSurfaces)
{
    guard(UpdateLights);
    const FOldLights Old{{Saved, {Change.Actors, Change.ShadowBoxes}},
                         {Saved, {Change.Actors, Change.ShadowBoxesForMovers}}};
    FLevelLighter Lighter(Level, IsWanted);
    LightLevel(Level, Lighter, &Old, MaxRays, bNewSurfaces);
    unguard;
}

UBOOL HasBrightSurfaces(const ULevel* Level)
{
    return std::any_of(Level->Model->Surfs.begin(), Level->Model->Surfs.end(),
                       [](const FBspSurf& Surf)
                       { return Surf.iLightMap == INDEX_NONE && Surf.Nodes.Num() && IsLit(Surf.PolyFlags); });
}

void RemoveLight(ULevel* Level)
{
    guard(RemoveLight);
    if (!Level->Model->LightMap.Num())
        return;
    FLevelLighter Lighter(Level, nullptr);
    Lighter.Record();
    Lighter.Clear();
    unguard;
}
