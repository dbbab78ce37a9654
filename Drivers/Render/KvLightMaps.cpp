#include "KvLightMaps.h"
#include <algorithm>
#include "Actor/KvBrush.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "View/KvClient.h"

// ---- Light colours and per-frame updates -------------------------------------------------------------------

// Makes all lights stronger: the colour of a light, with components from 0 to 1, is multiplied by this
// factor. Light of strength 1 shows a texture with its own brightness. As the factor is greater than 1, a
// strong light can make surfaces brighter than their textures.
static constexpr FLOAT Gain = 3.2f;

// Returns smooth noise between 0 and 1, as a function of time. Lights with different seeds get different
// noise.
static FLOAT GetNoise(DWORD Seed, FLOAT Moment)
{
    const auto At = [Seed](INT i)
    {
        const DWORD Mixed = (DWORD(i) * 2246822519u ^ Seed * 2654435761u) * 3266489917u;
        return FLOAT(Mixed >> 16) / 65535.f;
    };
    const INT Before = INT(std::floor(Moment));
    const FLOAT Part = Moment - FLOAT(Before);
    return At(Before) + (At(Before + 1) - At(Before)) * Part * Part * (3.f - 2.f * Part);
}

// Returns a light's current brightness as a fraction of its full one
static FLOAT GetStrength(const AActor* Light, FLOAT Seconds)
{
    const FLOAT Phase = FLOAT(Light->LightPhase) / 256.f;
    // The period of the light's changes in seconds.
    const FLOAT Period = Light->LightPeriod ? FLOAT(Light->LightPeriod) / 32.f : 1.f;
    switch (Light->LightType)
    {
    case LT_None: return 0.f;
    case LT_Pulse: return 0.6f + 0.4f * GMath.SinTab(INT(65536.f * std::fmod(Seconds / Period + Phase, 1.f)));
    case LT_Flicker: return 0.8f + 0.2f * GetNoise(Light->GetIndex(), Seconds * 9.f / Period + Phase);
    default: return 1.f;
    }
}

// Returns a light's current colour. Rounds its brightness to 64ths, so that light maps are recomputed only
// for visible changes.
FVector FLightMaps::GetColor(AActor* Light)
{
    const auto [Item, IsNew] = Colors.try_emplace(Light);
    if (IsNew)
    {
        const FLOAT Strength = FLOAT(appRound(64.f * GetStrength(Light, Seconds))) / 64.f * Gain;
        Item->second = FGetHSV(Light->LightHue, Light->LightSaturation, Light->LightBrightness) *
                       (Light->bDarkLight ? -Strength : Strength);
    }
    return Item->second;
}

FVector FLightMaps::GetAmbient(INT iZone) const
{
    const AZoneInfo* Zone = Level->GetZoneActor(iZone);
    return FGetHSV(Zone->AmbientHue, Zone->AmbientSaturation, Zone->AmbientBrightness);
}

void FLightMaps::BeginView(ULevel& InLevel)
{
    Level = &InLevel;
    Model = Level->Model;
    Seconds = Level->TimeSeconds.GetFloat();
    Colors.clear();
    StaticLights.clear();
    DynamicLights.clear();
    for (AActor* Actor : Level->Actors)
        if (Actor && !Actor->bDeleteMe && Actor->LightType != LT_None && Actor->LightBrightness &&
            Actor->LightRadius)
            (Actor->bStatic ? StaticLights : DynamicLights)
                .push_back(
                    {Actor, GetColor(Actor), Actor->WorldLightRadius(), GetLightSource(*Level, Actor)});
}

void FLightMaps::EndFrame()
{
    static constexpr DWORD MaxUnusedFrames = 120;
    if (++Frame % MaxUnusedFrames == 0)
        std::erase_if(Maps,
                      [this](const auto& Item) { return Frame - Item.second.LastFrame > MaxUnusedFrames; });
}

// ---- Light maps of surfaces --------------------------------------------------------------------------------

FLightGrid::FLightGrid(const FCoords& ToGrid, DWORD InPolyFlags)
    : FLitSurface{ToGrid.ZAxis.SafeNormal(), InPolyFlags}
    , Origin(ToGrid.Origin)
    , UAxis(ToGrid.XAxis / ToGrid.XAxis.SizeSquared())
    , VAxis(ToGrid.YAxis / ToGrid.YAxis.SizeSquared())
{
}

// Returns how much of a moving light reaches a surface, from 0 to 1. Moving lights cast no shadows, but must
// not shine through walls. Usually, a single line check shows that nothing is between the light and the
// surface's nearest point (U, V). Otherwise, the points around it count, too: a crate must not darken a whole
// wall.
FLOAT FLightMaps::GetSeenPart(const FLightSource& Light, const FLightMapIndex& Index, const FLightGrid& Grid,
                              FLOAT U, FLOAT V) const
{
    if (HasLightPath(*Level, Light.Start, Grid.GetRayEnd(Light.Actor, Grid.GetPoint(U, V))))
        return 1.f;
    const FLOAT StepU = 0.5f * Light.Radius / Grid.UAxis.Size(),
                StepV = 0.5f * Light.Radius / Grid.VAxis.Size();
    INT Num = 0, NumSeen = 0;
    for (INT i = 0; i < 9; i++)
    {
        const FVector Point = Grid.GetRayEnd(
            Light.Actor, Grid.GetPoint(Clamp(U + FLOAT(i % 3 - 1) * StepU, 0.f, FLOAT(Index.IndexU - 1)),
                                       Clamp(V + FLOAT(i / 3 - 1) * StepV, 0.f, FLOAT(Index.IndexV - 1))));
        // The light map is a rectangle, but the surface can have any shape. Leaves out points beside the
        // surface that are in solid space.
        if (!Model->PointRegion(Level->GetLevelInfo(), Point).ZoneNumber)
            continue;
        Num++;
        NumSeen += HasLightPath(*Level, Light.Start, Point);
    }
    return Num ? FLOAT(NumSeen) / FLOAT(Num) : 0.f;
}

// Finds moving lights that reach the surface.
void FLightMaps::FindDynamicLights(INT iSurf, const FLightMapIndex& Index, const FCoords& ToGrid,
                                   const FLightGrid& Grid)
{
    ReachingLights.clear();
    if (UBitmap::__Client && UBitmap::__Client->NoDynamicLights)
        return;
    const UBOOL IsSpecialLit = (Model->Surfs(iSurf).PolyFlags & PF_SpecialLit) != 0;
    for (const FLightSource& Light : DynamicLights)
    {
        if (Light.Actor->bSpecialLit != IsSpecialLit)
            continue;
        const FVector Point = Light.Actor->Location.TransformPointBy(ToGrid);
        const FLOAT U = Clamp(Point.X, 0.f, FLOAT(Index.IndexU - 1)),
                    V = Clamp(Point.Y, 0.f, FLOAT(Index.IndexV - 1));
        if (Grid.GetShare(Light.Actor, Grid.GetPoint(U, V)) <= 0.f)
            continue;
        if (const FLOAT Part = GetSeenPart(Light, Index, Grid, U, V); Part > 0.f)
            ReachingLights.push_back({Light.Actor, Light.Color * Part, Light.Radius, Light.Start});
    }
}

FTextureInfo* FLightMaps::GetLightMap(INT iSurf, const FBspNode& Node, INT Side)
{
    guard(FLightMaps::GetLightMap);
    const FBspSurf& Surf = Model->Surfs(iSurf);
    const FLightMapIndex* Index = Model->GetLightMapIndex(iSurf);
    if (!Index || (Surf.PolyFlags & PF_Unlit) || (UBitmap::__Client && UBitmap::__Client->NoLighting))
        return nullptr;
    const FCoords ToGrid = Model->GetLightGrid(iSurf);
    const FLightGrid Grid(ToGrid, Surf.PolyFlags);
    FindDynamicLights(iSurf, *Index, ToGrid, Grid);

    // The light map is recomputed only if something has changed from which its texels are computed. To find
    // that out, the colours and locations of the lights are collected here, and compared below with those of
    // the last time. The level also stores how strongly each light reaches each texel. These many numbers
    // aren't collected. They have a common version number, Index->Version, which is compared instead.
    Inputs.clear();
    const auto AddInput = [this](const FVector& V) { Inputs.insert(Inputs.end(), {V.X, V.Y, V.Z}); };
    const FVector Ambient = GetAmbient(Node.iZone[Side]);
    AddInput(Ambient);
    AActor* Light;
    for (INT i = 0; Model->GetLight(*Index, i, Light); i++)
        AddInput(GetColor(Light));
    for (const FLightSource& Dynamic : ReachingLights)
    {
        AddInput(Dynamic.Color);
        AddInput(Dynamic.Actor->Location);
    }
    if (ReachingLights.size()) // moving lights shine differently on a mover's surface when it moves or turns
        for (const FVector& V : {Grid.Origin, Grid.UAxis, Grid.VAxis})
            AddInput(V);

    // The zone is part of the light map's key, as a surface can border two zones with different ambient
    // light.
    FLightMap& Map = Maps[QWORD(Model->GetIndex()) << 38 | QWORD(iSurf) << 6 | Node.iZone[Side]];
    Map.LastFrame = Frame;
    if (Map.Version != Index->Version || Map.Inputs != Inputs)
    {
        Map.Version = Index->Version;
        std::swap(Map.Inputs, Inputs);
        Sums.assign(size_t(Index->IndexU) * Index->IndexV, Ambient);
        Fill(Map, *Index, Grid);
    }
    return &Map.Info;
    unguard;
}

void FLightMaps::Fill(FLightMap& Map, const FLightMapIndex& Index, const FLightGrid& Grid)
{
    AActor* Light;
    for (INT i = 0; const BYTE* Shares = Model->GetLight(Index, i, Light); i++)
    {
        const FVector Color = GetColor(Light) / 255.f;
        if (!Color.IsZero())
            for (size_t j = 0; j < Sums.size(); j++)
                Sums[j] += Color * FLOAT(Shares[j]);
    }

    for (const FLightSource& Dynamic : ReachingLights)
        for (INT V = 0; V < Index.IndexV; V++)
            for (INT U = 0; U < Index.IndexU; U++)
                Sums[size_t(V) * Index.IndexU + U] +=
                    Dynamic.Color * Grid.GetShare(Dynamic.Actor, Grid.GetPoint(FLOAT(U), FLOAT(V)));

    Map.Texels.resize(Sums.size());
    // Converts a light factor to a colour channel of the light map; 0x80 is a factor of 1.
    const auto Channel = [](FLOAT F) { return DWORD(Clamp(F * 128.f, 0.f, 255.f)); };
    for (size_t i = 0; i < Sums.size(); i++)
        Map.Texels[i] = Channel(Sums[i].X) << 16 | Channel(Sums[i].Y) << 8 | Channel(Sums[i].Z);

    Map.Mip.DataPtr = reinterpret_cast<BYTE*>(Map.Texels.data());
    Map.Mip.USize = Index.IndexU;
    Map.Mip.VSize = Index.IndexV;
    FTextureInfo& Info = Map.Info;
    if (!Info.CacheID)
        Info.CacheID = NextCacheID++;
    Info.Format = TEXFMT_BGRA8;
    Info.USize = Info.UClamp = Index.IndexU;
    Info.VSize = Info.VClamp = Index.IndexV;
    Info.NumMips = 1;
    Info.Mips[0] = &Map.Mip;
    Info.bContentChanged = 1;
}

// ---- Lights that reach a point -----------------------------------------------------------------------------

void FLightMaps::FindLights(const FVector& Middle, std::vector<FLightSource>& Lights)
{
    // An actor that walks out of a shadow gets brighter step by step, as the light reaches one of these points after the
    // other. Each has its own position along each axis. The first three form a triangle around the middle, and so do the
    // others.
    FVector Points[] = {{20, -12, 4},  {4, 20, -12},  {-12, 4, 20},
                        {-20, 12, -4}, {-4, -20, 12}, {12, -4, -20}};
    for (FVector& Point : Points)
        Point = HasLightPath(*Level, Middle, Middle + Point) ? Middle + Point : Middle; // not behind a wall
    Lights.clear();
    for (const std::vector<FLightSource>* List : {&StaticLights, &DynamicLights})
        for (const FLightSource& Light : *List)
        {
            if (Light.Actor->bSpecialLit ||
                (Light.Actor->Location - Middle).SizeSquared() >= Light.Radius * Light.Radius)
                continue;
            const auto IsLit = [&](const FVector& Point) { return HasLightPath(*Level, Light.Start, Point); };
            auto NumLit = std::count_if(Points, Points + 3, IsLit);
            // Light that reaches all three points or none reaches the others, too: no edge of a shadow is here.
            NumLit += NumLit % 3 ? std::count_if(Points + 3, Points + 6, IsLit) : NumLit;
            if (NumLit)
                Lights.push_back({Light.Actor, Light.Color * (FLOAT(NumLit) / 6), Light.Radius, Light.Start});
        }
}
