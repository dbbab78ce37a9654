// Finds out how much of each light arrives on each surface.

#include <cfloat>
#include <cmath>
#include <vector>
#include "KvLevelBuilder.h"

// The light on one surface, seen as a grid on its plane. World carries the surface's own space into the world.
class FSurfaceLighter
{
public:
    FSurfaceLighter(const FCoords& InWorld, const FVector& InNormal, DWORD PolyFlags)
        : World(InWorld)
        , Normal(InNormal)
        , WorldNormal(Normal.TransformVectorBy(World).SafeNormal())
        , Step(PolyFlags & PF_HighShadowDetail  ? 16.f
               : PolyFlags & PF_LowShadowDetail ? 64.f
                                                : 32.f)
    {
        Normal.FindBestAxisVectors(U, V);
    }

    void AddPolygon(std::vector<FVector> Corners) { Polygons.push_back(std::move(Corners)); }

    FLightMapIndex Light(UModel* Model, const TArray<AActor*>& Lights)
    {
        const FBox Box = MakeGrid();
        FLightMapIndex Result{};
        Result.Origin = Origin;
        Result.ScaleU = Result.ScaleV = Step;
        Result.IndexU = NumU;
        Result.IndexV = NumV;
        Result.Offset = Model->LightBits.Num();
        Result.LightIndex = Model->Lights.Num();
        for (AActor* Light : Lights)
            if (Reaches(Light, Box))
                AddLight(Model, Light);
        Model->Lights.AddItem(nullptr);
        return Result;
    }

private:
    struct FGridPoint
    {
        FVector Place;
        FLOAT Distance = FLT_MAX; // from where the grid has it
    };

    static UBOOL Reaches(AActor* Light, const FBox& Box)
    {
        const FVector& Place = Light->Location;
        const FVector Nearest(Clamp(Place.X, Box.Min.X, Box.Max.X), Clamp(Place.Y, Box.Min.Y, Box.Max.Y),
                              Clamp(Place.Z, Box.Min.Z, Box.Max.Z));
        const FLOAT Radius = Light->WorldLightRadius();
        return (Place - Nearest).SizeSquared() < Radius * Radius;
    }

    // Returns the box around the surface in the world.
    FBox MakeGrid()
    {
        FBox Box(0), Flat(0);
        for (const std::vector<FVector>& Corners : Polygons)
            for (const FVector& Corner : Corners)
            {
                Box += Corner.TransformPointBy(World);
                Flat += FVector(Corner | U, Corner | V, Corner | Normal);
            }
        Origin = U * Flat.Min.X + V * Flat.Min.Y + Normal * Flat.Min.Z;
        // At first they may be more than whole numbers can count.
        const auto CountPoints = [this](FLOAT Low, FLOAT High) { return std::ceil((High - Low) / Step) + 1; };
        while (CountPoints(Flat.Min.X, Flat.Max.X) * CountPoints(Flat.Min.Y, Flat.Max.Y) >
               FLightMapIndex::MAX_POINTS)
            Step *= 2;
        NumU = INT(CountPoints(Flat.Min.X, Flat.Max.X));
        NumV = INT(CountPoints(Flat.Min.Y, Flat.Max.Y));
        Points.resize(NumU * NumV);
        for (const std::vector<FVector>& Corners : Polygons)
            PlacePoints(Corners);
        return Box;
    }

    // Points beyond the edge of a polygon light it, too: they look from the nearest place inside.
    void PlacePoints(const std::vector<FVector>& Corners)
    {
        FBox Flat(0);
        for (const FVector& Corner : Corners)
            Flat += FVector((Corner - Origin) | U, (Corner - Origin) | V, 0.f) / Step;
        for (INT j = Max(appTrunc(Flat.Min.Y), 0); j <= Min(appCeil(Flat.Max.Y), NumV - 1); j++)
            for (INT i = Max(appTrunc(Flat.Min.X), 0); i <= Min(appCeil(Flat.Max.X), NumU - 1); i++)
            {
                const FVector OnGrid = Origin + U * (i * Step) + V * (j * Step);
                const FVector Place = MoveInside(OnGrid, Corners);
                const FLOAT Distance = (Place - OnGrid).SizeSquared();
                FGridPoint& Point = Points[j * NumU + i];
                if (Distance < Point.Distance)
                    Point = {Place, Distance};
            }
    }

    FVector MoveInside(FVector Place, const std::vector<FVector>& Corners) const
    {
        constexpr INT NumRounds = 4; // one edge may push the place over another
        for (INT Round = 0; Round < NumRounds; Round++)
            for (size_t i = 0; i < Corners.size(); i++)
            {
                const FVector& Corner = Corners[i];
                const FVector Out = ((Corners[(i + 1) % Corners.size()] - Corner) ^ Normal).SafeNormal();
                const FLOAT Distance = ((Place - Corner) | Out) + 1.f;
                if (Distance > 0.f)
                    Place -= Out * Distance;
            }
        return Place;
    }

    void AddLight(UModel* Model, AActor* Light)
    {
        std::vector<BYTE> Shares(Points.size());
        UBOOL IsSeen = 0;
        for (size_t i = 0; i < Points.size(); i++)
        {
            if (Points[i].Distance == FLT_MAX)
                continue;
            // The surface itself would throw shadows.
            const FVector Place = Points[i].Place.TransformPointBy(World) + WorldNormal;
            const FLOAT Share = GetLightShare(Light, Place, WorldNormal);
            if (Share > 0.f && Model->FastLineCheck(Light->Location, Place))
                IsSeen |= Shares[i] = BYTE(appRound(255.f * Share));
        }
        if (!IsSeen)
            return;
        Model->Lights.AddItem(Light);
        appMemcpy(&Model->LightBits(Model->LightBits.Add(INT(Shares.size()))), Shares.data(),
                  INT(Shares.size()));
    }

    FCoords World;
    FVector Normal, WorldNormal, U, V;
    FLOAT Step;
    std::vector<std::vector<FVector>> Polygons;
    FVector Origin;
    INT NumU = 0, NumV = 0;
    std::vector<FGridPoint> Points;
};

// ---- Levels ------------------------------------------------------------------------------------------------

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

    // For undo, all that changes. It knows surfaces by their numbers: the tracker's must not be there yet.
    void Record()
    {
        Model->UObject::Modify();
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
                Poly.iBrushPoly = INDEX_NONE;
    }

    // Movers throw shadows from one place, and are lit at another.
    void Light()
    {
        for (AMover* Mover : Movers)
        {
            Mover->PreRaytrace();
            Mover->SetWorldRaytraceKey();
        }
        for (INT i = 0; i < Model->Surfs.Num(); i++)
        {
            if (!Level->BrushTracker->IsMovingSurf(i))
                LightSurface(i);
            if (i % 64 == 0)
                GWarn->StatusUpdatef(i, Model->Surfs.Num(), TEXT("Lighting"));
        }
        for (AMover* Mover : Movers)
            Mover->SetBrushRaytraceKey();
        for (AMover* Mover : Movers)
            LightMover(Mover);
        for (AMover* Mover : Movers)
            Mover->PostRaytrace();
    }

private:
    static UBOOL IsLit(DWORD PolyFlags) { return !(PolyFlags & (PF_Unlit | PF_Invisible | PF_FakeBackdrop)); }
    INT AddLightMap(FSurfaceLighter& Lighter, DWORD PolyFlags)
    {
        return Model->LightMap.AddItem(
            Lighter.Light(Model, PolyFlags & PF_SpecialLit ? SpecialLights : Lights));
    }

    void LightSurface(INT iSurf)
    {
        FBspSurf& Surf = Model->Surfs(iSurf);
        if (!IsLit(Surf.PolyFlags) || !Surf.Nodes.Num())
            return;
        FSurfaceLighter Lighter(GMath.UnitCoords, Model->Vectors(Surf.iNormal), Surf.PolyFlags);
        for (const INT iNode : Surf.Nodes)
        {
            const FBspNode& Node = Model->Nodes(iNode);
            std::vector<FVector> Corners;
            for (INT i = 0; i < Node.NumVertices; i++)
                Corners.push_back(Model->Points(Model->Verts(Node.iFirstVert + i).iPoint));
            Lighter.AddPolygon(std::move(Corners));
        }
        Surf.iLightMap = AddLightMap(Lighter, Surf.PolyFlags);
    }

    // The moving-brush tracker finds a polygon's light map in its iBrushPoly.
    void LightMover(AMover* Mover)
    {
        TTransArray<FPoly>& Polys = Mover->Brush->Polys->PolyArray;
        for (INT i = 0; i < Polys.Num(); i++)
        {
            FPoly& Poly = Polys(i);
            const DWORD PolyFlags = Poly.PolyFlags | (Mover->bSpecialLit ? PF_SpecialLit : 0u);
            if (!IsLit(PolyFlags) || Poly.NumVertices < 3)
                continue;
            FSurfaceLighter Lighter(Mover->ToWorld(), Poly.Normal, PolyFlags);
            Lighter.AddPolygon({Poly.Vertex, Poly.Vertex + Poly.NumVertices});
            Poly.iBrushPoly = AddLightMap(Lighter, PolyFlags);
        }
    }

    ULevel* Level;
    UModel* Model;
    TArray<AActor*> Lights, SpecialLights;
    TArray<AMover*> Movers;
};

UBOOL IsStaticLight(const AActor* Actor)
{
    return Actor->bStatic && Actor->LightType != LT_None && Actor->LightRadius;
}

void BuildLights(ULevel* Level, const std::function<UBOOL(const AActor*)>& IsWanted)
{
    guard(BuildLights);
    const UBOOL HadTracker = Level->BrushTracker != nullptr;
    delete std::exchange(Level->BrushTracker, nullptr);
    FLevelLighter Lighter(Level, IsWanted);
    Lighter.Record();
    Lighter.Clear();
    const TScopedValue<FTransactionBase*> NoUndo(GUndo, nullptr);
    Level->BrushTracker = GNewBrushTracker(Level);
    Lighter.Light();
    delete std::exchange(Level->BrushTracker, nullptr);
    if (HadTracker)
        Level->BrushTracker = GNewBrushTracker(Level);
    unguard;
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
