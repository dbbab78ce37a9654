// Computes the light maps of a level's surfaces and movers.

#include <algorithm>
#include <optional>
#include <vector>
#include "KvSurfaceLighter.h"
#include "World/KvMoversInModel.h"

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
        if (Map.WasBright)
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

// ---- Lighting levels ---------------------------------------------------------------------------------------

// Movers cast their shadows on the level from one keyframe, and on each other from another one. So the changed places
// differ.
struct FOldLights
{
    const FOldLight OfSurfaces, OfMovers;
};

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
    void Record(UBOOL RecordsSurfaces = 1)
    {
        Model->UObject::Modify();
        if (RecordsSurfaces)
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
            Visit(Surf, Lighter, OldMap && OldMap->WasBright);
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
                [&](const FBspSurf& Surf, FSurfaceLighter& Lighter, UBOOL WasBright)
                {
                    // Stops counting at MaxRays: in a large level, that saves seconds.
                    if (SQWORD& Num = WasBright ? NumRaysToBrightSurfaces : NumRaysToOtherSurfaces;
                        Num <= MaxRays)
                        Num += Lighter.CountRays(GetLights(Surf.PolyFlags));
                });
        const UBOOL CanLightOtherSurfaces = NumRaysToOtherSurfaces <= MaxRays,
                    CanLightBrightSurfaces = NumRaysToOtherSurfaces + NumRaysToBrightSurfaces <= MaxRays;
        ForEachSurface(
            [&](FBspSurf& Surf, FSurfaceLighter& Lighter, UBOOL WasBright)
            {
                const FLightTree& Lights = GetLights(Surf.PolyFlags);
                if ((WasBright ? CanLightBrightSurfaces : CanLightOtherSurfaces) ||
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
                       UBOOL HasNewSurfaces)
{
    checkthat(!Level->BrushTracker);
    Lighter.Record(!HasNewSurfaces);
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
                  UBOOL HasNewSurfaces)
{
    guard(UpdateLights);
    const FOldLights Old{{Saved, {Change.Actors, Change.ShadowBoxes}},
                         {Saved, {Change.Actors, Change.ShadowBoxesForMovers}}};
    FLevelLighter Lighter(Level, IsWanted);
    LightLevel(Level, Lighter, &Old, MaxRays, HasNewSurfaces);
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
