#include "KvLevelLight.h"

#include <algorithm>
#include <set>
#include <unordered_map>
#include "Base/KvChecksum.h"
#include "KvBrushCoords.h"
#include "KvLevelActors.h"

// ---- Actors that affect light ------------------------------------------------------------------------------

// Adds the brush's polygons to a checksum. Of the polygons' flags, includes only those that tell whether the
// brush is solid, and whether light passes through it.
static DWORD SumShape(const ABrush* Brush, DWORD Sum)
{
    for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
    {
        const UBOOL IsSemisolid = ((Poly.PolyFlags | Brush->PolyFlags) & PF_Semisolid) != 0;
        const DWORD Kind =
            Poly.PolyFlags & (PF_NotSolid | PF_Semisolid | (IsSemisolid ? TransparentFlags : 0));
        Sum = appMemCrc(&Kind, sizeof(Kind), Sum);
        Sum = appMemCrc(Poly.Vertex, Poly.NumVertices * INT(sizeof(FVector)), Sum);
    }
    return Sum;
}

// Returns the brush's bounding box in world coordinates.
static FBox GetShadowBox(ABrush* Brush)
{
    const FBrushCoords Coords(Brush);
    FBox Box(0);
    for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
        for (INT i = 0; i < Poly.NumVertices; i++)
            Box += Coords.ToWorld(Poly.Vertex[i]);
    return Box;
}

// Returns a box that contains the mover when it is at a key, where it may be rotated. Instead of computing this
// rotation, the function makes the box large enough for every rotation.
static FBox GetShadowBox(AMover* Mover, INT Key)
{
    const FBox Box = GetShadowBox(Mover);
    if (!Box.IsValid)
        return Box;
    const FVector Low = Mover->Location - Box.Min, High = Box.Max - Mover->Location;
    const FVector Farthest(Max(std::abs(Low.X), std::abs(High.X)), Max(std::abs(Low.Y), std::abs(High.Y)),
                           Max(std::abs(Low.Z), std::abs(High.Z)));
    const FVector Point = Mover->KeyBase + Mover->KeyOffsets[Min(Key, INT(std::size(Mover->KeyOffsets)) - 1)];
    return FBox(Point, Point).ExpandBy(Farthest.Size());
}

constexpr BYTE NoShadow = 255; // value of WorldRaytraceKey for movers that cast no shadow

static TArray<FLightCause> FindCauses(ULevel* Level, const std::function<UBOOL(const AActor*)>& IsWanted)
{
    TArray<FLightCause> Causes;
    for (AActor* Actor : Level->Actors)
    {
        if (!IsPlacedActor(Level, Actor))
            continue;
        const FBuildInputs Inputs(Actor);
        if (Inputs.Rebuild == FBuildInputs::Nothing || !IsWanted(Actor))
            continue;
        FLightCause Cause{DWORD(size_t(Actor)), Inputs.GetSum(), FBox(0), FBox(0)};
        if (Actor->IsBrush() && Actor->Brush && Actor->Brush->Polys)
        {
            ABrush* Brush = static_cast<ABrush*>(Actor);
            Cause.Sum = SumShape(Brush, Cause.Sum);
            AMover* Mover = Cast<AMover>(Brush);
            if (!Mover)
                Cause.LevelShadowBox = Cause.MoverShadowBox = GetShadowBox(Brush);
            else
                Cause.MoverShadowBox = GetShadowBox(Mover, Mover->BrushRaytraceKey);
            if (Mover && Mover->WorldRaytraceKey != NoShadow)
                Cause.LevelShadowBox = GetShadowBox(Mover, Mover->WorldRaytraceKey);
        }
        Causes.AddItem(Cause);
    }
    return Causes;
}

// Returns the actors from which the light maps of a newly loaded level were computed: lights, movers and
// static brushes. The level's file doesn't contain this list. But the level's model refers to each static
// light and each static brush that was used. The function leaves out those to which the model doesn't refer,
// for example brushes that were hidden when the level was built.
//
// The next update of the light compares its list of actors with this one. If an actor is missing here, the
// update treats it as new, and computes its light or shadow.
static TArray<FLightCause> FindLoadedCauses(ULevel* Level)
{
    std::set<const AActor*> Known(Level->Model->Lights.begin(), Level->Model->Lights.end());
    for (const FBspSurf& Surf : Level->Model->Surfs)
        Known.insert(Surf.Actor);
    return FindCauses(Level,
                      [&](const AActor* Actor) -> UBOOL
                      { return Known.count(Actor) || !(Actor->IsStaticBrush() || IsStaticLight(Actor)); });
}

static FLightChange FindChange(const TArray<FLightCause>& Before, const TArray<FLightCause>& Now)
{
    FLightChange Change;
    const auto GetActor = [](const FLightCause& Cause)
    { return reinterpret_cast<const AActor*>(size_t(Cause.Actor)); };
    const auto Add = [&](const FLightCause& Cause)
    {
        Change.Actors.insert(GetActor(Cause));
        if (Cause.LevelShadowBox.IsValid)
            Change.ShadowBoxes.push_back(Cause.LevelShadowBox);
        if (Cause.MoverShadowBox.IsValid)
            Change.ShadowBoxesForMovers.push_back(Cause.MoverShadowBox);
    };
    // Compares two lists of causes (actors that affect the light). Adds to Change those that are missing in
    // the other list or have another checksum there. Returns the unchanged ones.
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

    // Old and New now contain the same actors, namely those whose own values haven't changed. But their order
    // can differ. It matters where brushes overlap: the last brush in the order decides whether space there
    // is solid. So this loop compares the order of both lists. Actors whose position in the order has changed
    // count as changed, too.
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

// ---- Updating and building light maps ----------------------------------------------------------------------

FLevelLight::FLevelLight(const UEditorEngine& InEditor)
    : Editor(InEditor)
    , Level(Editor.EditLevel)
    , Causes(Level->Model, FindLoadedCauses(Level))
{
}

void FLevelLight::KeepOldLight(UBOOL BuildsGeometry)
{
    if (!OldLight) // keeps the light maps for reuse, because a build discards them
        OldLight = std::make_unique<FSavedLightMaps>(Level);
    HasNewSurfaces |= BuildsGeometry;
}

void FLevelLight::DropOldLight()
{
    OldLight.reset();
    WantedLights = nullptr;
    HasNewSurfaces = 0;
}

// Replaces the list of actors that affect the light. Empties it and appends all new elements at once, because
// a plain assignment would make an undo record for each element.
void FLevelLight::SetCauses(const TArray<FLightCause>& New)
{
    Causes.Empty();
    Causes += New;
}

// Returns the actors that affect the light now: lights, movers, and the brushes from which the level's
// geometry was built. IsWanted chooses among the static lights.
//
// If the current undo step has built the geometry, the function finds out which brushes were used: hidden
// brushes may have been left out. Otherwise, the geometry is still that of an earlier build, even if the user
// has hidden or shown brushes since. The brushes of that build are in the list Causes, which contains the
// actors from which the current light maps were computed. The function then returns only brushes in this
// list.
TArray<FLightCause> FLevelLight::FindCauses(const std::function<UBOOL(const AActor*)>& IsWanted) const
{
    std::set<DWORD> Known;
    for (const FLightCause& Cause : Causes)
        Known.insert(Cause.Actor);
    return ::FindCauses(Level,
                        [&](const AActor* Actor) -> UBOOL
                        {
                            if (!Actor->IsStaticBrush())
                                return !IsStaticLight(Actor) || IsWanted(Actor);
                            if (!HasNewSurfaces)
                                return Known.count(DWORD(size_t(Actor))) != 0;
                            return !Editor.EditState.BuildOptions.IgnoresHiddenBrushes ||
                                   !Actor->bHiddenInEditor;
                        });
}

UBOOL FLevelLight::HasLight() const
{
    return Level->GetLevelInfo()->AmbientBrightness ||
           std::any_of(Level->Actors.begin(), Level->Actors.end(),
                       [](const AActor* Actor) { return Actor && IsStaticLight(Actor); });
}

UBOOL FLevelLight::IsOutdated() const
{
    std::unordered_map<DWORD, DWORD> Sums;
    for (const FLightCause& Cause : Causes)
        Sums.emplace(Cause.Actor, Cause.Sum);
    const TArray<FLightCause> Now =
        ::FindCauses(Level, [](const AActor* Actor) -> UBOOL { return !Actor->IsStaticBrush(); });
    return std::any_of(Now.begin(), Now.end(),
                       [&](const FLightCause& Cause)
                       {
                           const auto It = Sums.find(Cause.Actor);
                           return It != Sums.end() && It->second != Cause.Sum;
                       });
}

void FLevelLight::Update(SQWORD MaxRays)
{
    const auto IsWanted = [this](const AActor* Light) -> UBOOL
    {
        return !(Editor.EditState.IgnoresHiddenLights && Light->bHiddenInEditor) &&
               (!WantedLights || WantedLights(Light));
    };
    const TArray<FLightCause> Now = FindCauses(IsWanted);
    if (WantedLights)
        BuildLights(Level, IsWanted);
    else if (HasLight())
    {
        KeepOldLight();
        UpdateLights(Level, IsWanted, *OldLight, FindChange(Causes, Now), MaxRays, HasNewSurfaces);
    }
    else
        RemoveLight(Level);
    SetCauses(Now);
    DropOldLight();
}

// ---- Relighting after default value changes ----------------------------------------------------------------

void RelightForDefaults(UEditorEngine& Editor, UBOOL RelightsAll)
{
    FUndoStep Amendment(Editor.UndoTracker, nullptr);
    if (RelightsAll)
        Editor.ApplyLight();
    else
        Editor.NoteLightChange();
    Amendment.Keep();
    Editor.UndoTracker->MarkChanged();
}

// Returns a checksum of all values of lights and movers that affect light.
static DWORD SumLights(const ULevel* Level)
{
    DWORD Sum = 0;
    for (const AActor* Actor : Level->Actors)
        if (Actor && !Actor->IsStaticBrush())
            if (const FBuildInputs Inputs(Actor); Inputs.Rebuild != FBuildInputs::Nothing)
            {
                const DWORD Own = Inputs.GetSum();
                Sum = appMemCrc(&Own, sizeof(Own), Sum);
            }
    return Sum;
}

FDefaultsRelight::FDefaultsRelight(UEditorEngine& InEditor)
    : Editor(InEditor)
    , Sum(SumLights(Editor.EditLevel))
    , State(Editor.UndoTracker->GetState())
{
}

void FDefaultsRelight::Finish()
{
    guard(FDefaultsRelight::Finish);
    if (SumLights(Editor.EditLevel) != Sum)
        // After the level was reloaded, nothing tells which lights had other values before.
        RelightForDefaults(Editor, Editor.UndoTracker->GetState() != State);
    unguard;
}
