// Light maps of surfaces.

#include "World/KvLightVersion.h"

INT NewLightVersion()
{
    static INT Last = 0;
    return ++Last;
}

const FLightMapIndex* UModel::GetLightMapIndex(INT iSurf) const
{
    const INT iLightMap = iSurf == INDEX_NONE ? INDEX_NONE : Surfs(iSurf).iLightMap;
    return LightMap.IsValidIndex(iLightMap) ? &LightMap(iLightMap) : nullptr;
}

// Returns a light and its part of a surface's light map. Returns null if an index is invalid: indices come
// from a file, and aren't checked elsewhere.
const BYTE* UModel::GetLight(const FLightMapIndex& Index, INT iLight, AActor*& Light) const
{
    const SQWORD Size = SQWORD(Index.IndexU) * Index.IndexV, Start = Index.Offset + iLight * Size;
    if (!Lights.IsValidIndex(Index.LightIndex + iLight) || Index.IndexU <= 0 || Index.IndexV <= 0 ||
        Start < 0 || Start + Size > LightBits.Num())
        return nullptr;
    Light = Lights(Index.LightIndex + iLight);
    return Light ? &LightBits(INT(Start)) : nullptr;
}

// Returns the coordinate system of a surface's light map. On a mover, it moves with the mover.
FCoords UModel::GetLightGrid(INT iSurf) const
{
    guard(UModel::GetLightGrid);
    const FBspSurf& Surf = Surfs(iSurf);
    const FLightMapIndex& Index = LightMap(Surf.iLightMap);
    const AMover* Mover = Cast<AMover>(Surf.Actor);
    FVector Normal = Vectors(Surf.iNormal);
    if (Mover && Mover->Brush && Mover->Brush->Polys &&
        Mover->Brush->Polys->PolyArray.IsValidIndex(Surf.iBrushPoly)) // the loaded index may be invalid
        Normal = Mover->Brush->Polys->PolyArray(Surf.iBrushPoly).Normal;
    FCoords Grid(Index.Origin);
    Normal.FindBestAxisVectors(Grid.XAxis, Grid.YAxis);
    Grid.ZAxis = Normal;
    Grid.XAxis /= Index.ScaleU;
    Grid.YAxis /= Index.ScaleV;
    if (!Mover)
        return Grid;
    const FCoords Local = Mover->ToLocal();
    return FCoords(Grid.Origin.TransformPointBy(Mover->ToWorld()), Grid.XAxis.TransformVectorFrom(Local),
                   Grid.YAxis.TransformVectorFrom(Local), Grid.ZAxis.TransformVectorFrom(Local));
    unguard;
}

// Returns the fraction of a light that reaches a point. The fraction falls to zero at the light's radius. At
// a grazing angle a third remains, as an approximation of reflected light.
FLOAT GetLightShare(AActor* Light, const FVector& Point, const FVector& Normal)
{
    const FVector Delta = Light->Location - Point;
    const FLOAT Distance = Delta.Size(), Radius = Light->WorldLightRadius();
    const FLOAT Facing = Delta | Normal;
    if (Delta.IsZero())
        return 1.f; // shines in all directions
    if (Distance >= Radius || Facing <= 0.f)
        return 0.f;
    const FLOAT Nearness = 1.f - Distance / Radius;
    return Nearness * Nearness * (0.35f + 0.65f * Facing / Distance);
}
