#include "KvLevelLight.h"

#include <unordered_map>
#include "../Brush/KvBrushCoords.h"
#include "KvChecksum.h"
#include "KvLevelActors.h"

FLevelLight* GLevelLight = nullptr;

// ---- What light follows from -------------------------------------------------------------------------------

// Flags that only change what a surface looks like don't count.
static DWORD SumShape(const ABrush* Brush, DWORD Sum)
{
    for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
    {
        const DWORD Kind = Poly.PolyFlags & (PF_NotSolid | PF_Semisolid);
        Sum = appMemCrc(&Kind, sizeof(Kind), Sum);
        Sum = appMemCrc(Poly.Vertex, Poly.NumVertices * INT(sizeof(FVector)), Sum);
    }
    return Sum;
}

// Movers throw shadows from one of their keys, where they may be turned.
static FBox FindShadow(ABrush* Brush)
{
    const FBrushCoords Coords(Brush);
    FBox Box(0);
    for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
        for (INT i = 0; i < Poly.NumVertices; i++)
            Box += Coords.ToWorld(Poly.Vertex[i]);
    const AMover* Mover = Cast<AMover>(Brush);
    if (!Mover || !Box.IsValid)
        return Box;
    const FVector Low = Brush->Location - Box.Min, High = Box.Max - Brush->Location;
    const FVector Farthest(Max(std::abs(Low.X), std::abs(High.X)), Max(std::abs(Low.Y), std::abs(High.Y)),
                           Max(std::abs(Low.Z), std::abs(High.Z)));
    const INT Key = Min<INT>(Mover->WorldRaytraceKey, INT(std::size(Mover->KeyOffsets)) - 1);
    const FVector Place = Mover->KeyBase + Mover->KeyOffsets[Key];
    return FBox(Place, Place).ExpandBy(Farthest.Size());
}

static TArray<FLightCause> FindCauses(ULevel* Level, const FBuildOptions& Options,
                                      const std::function<UBOOL(const AActor*)>& IsWanted = nullptr)
{
    TArray<FLightCause> Causes;
    for (AActor* Actor : Level->Actors)
    {
        if (!IsThing(Level, Actor))
            continue;
        const FBuiltFrom Built(Actor);
        const UBOOL bLeftOut = Actor->IsStaticBrush() ? Options.bVisibleOnly && Actor->bHiddenInEditor
                                                      : IsWanted && IsStaticLight(Actor) && !IsWanted(Actor);
        if (Built.Part == FBuiltFrom::Nothing || bLeftOut)
            continue;
        FLightCause Cause{DWORD(size_t(Actor)), Built.GetSum(), FBox(0)};
        if (Actor->IsBrush() && Actor->Brush && Actor->Brush->Polys)
        {
            ABrush* Brush = static_cast<ABrush*>(Actor);
            Cause.Sum = SumShape(Brush, Cause.Sum);
            if (Built.Part != FBuiltFrom::OwnLight)
                Cause.Shadow = FindShadow(Brush);
        }
        Causes.AddItem(Cause);
    }
    return Causes;
}

static FLightChange FindChange(const TArray<FLightCause>& Before, const TArray<FLightCause>& Now)
{
    FLightChange Change;
    const auto GetActor = [](const FLightCause& Cause)
    { return reinterpret_cast<const AActor*>(size_t(Cause.Actor)); };
    const auto Add = [&](const FLightCause& Cause)
    {
        Change.Actors.insert(GetActor(Cause));
        if (Cause.Shadow.IsValid)
            Change.Places.push_back(Cause.Shadow);
    };
    // Adds those that the other list lacks, and returns the others.
    const auto Compare = [&](const TArray<FLightCause>& Causes, const TArray<FLightCause>& Others)
    {
        std::unordered_map<DWORD, DWORD> Sums;
        for (const FLightCause& Other : Others)
            Sums.emplace(Other.Actor, Other.Sum);
        std::vector<const FLightCause*> Same;
        for (const FLightCause& Cause : Causes)
            if (const auto It = Sums.find(Cause.Actor); It != Sums.end() && It->second == Cause.Sum)
                Same.push_back(&Cause);
            else
                Add(Cause);
        return Same;
    };
    const std::vector<const FLightCause*> Old = Compare(Before, Now), New = Compare(Now, Before);

    // Both have the same actors now. Of brushes at one place the last one counts: those that are out of order have changed, too.
    for (size_t i = 0, j = 0; i < Old.size() && j < New.size();)
        if (Change.Actors.count(GetActor(*Old[i])))
            i++;
        else if (Change.Actors.count(GetActor(*New[j])))
            j++;
        else if (Old[i]->Actor == New[j]->Actor)
            i++, j++;
        else if (i + 1 < Old.size() && Old[i + 1]->Actor == New[j]->Actor)
            Add(*Old[i++]);
        else
            Add(*New[j++]);
    return Change;
}

// ---- Light -------------------------------------------------------------------------------------------------

FLevelLight::FLevelLight(ULevel* InLevel, const FBuildOptions& Options)
    : Level(InLevel)
    , Causes(InLevel->Model, FindCauses(InLevel, Options))
{
}

void FLevelLight::KeepOld(UBOOL bBuilds)
{
    if (!Old) // a build drops the light
        Old = std::make_unique<FKeptLight>(Level);
    bNewSurfaces |= bBuilds;
}

void FLevelLight::DropOld()
{
    Old.reset();
    bNewSurfaces = 0;
}

// One undo record for each step, not for each cause
void FLevelLight::SetCauses(const TArray<FLightCause>& New)
{
    Causes.Empty();
    Causes += New;
}

void FLevelLight::Update(const FBuildOptions& Options, SQWORD MaxRays)
{
    const TArray<FLightCause> Now = FindCauses(Level, Options);
    KeepOld();
    UpdateLights(Level, *Old, FindChange(Causes, Now), MaxRays, bNewSurfaces);
    SetCauses(Now);
    DropOld();
}

void FLevelLight::Update(const FBuildOptions& Options)
{
    constexpr SQWORD Unnoticed = 300000; // about a quarter of a second
    Update(Options, Unnoticed);
}

void FLevelLight::AddMissing(const FBuildOptions& Options)
{
    Update(Options, UnlimitedRays);
}

void FLevelLight::Build(const FBuildOptions& Options, const std::function<UBOOL(const AActor*)>& IsWanted)
{
    BuildLights(Level, IsWanted);
    SetCauses(FindCauses(Level, Options, IsWanted));
    DropOld();
}
