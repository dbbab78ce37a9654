// Notifies the windows when the selection has changed.

#include "KvViewMouse.h"

// Adds a value to a hash. Changing one bit of the value changes about half of the hash's bits. The checksum
// of a selection is the sum of such hashes, one for each selected object. If the objects' plain addresses
// were added instead, different selections could easily have the same sum, as 1 + 4 and 2 + 3 do.
static DWORD Mix(DWORD Sum, size_t Value)
{
    Sum ^= DWORD(Value);
    Sum = (Sum ^ Sum >> 16) * 0x85EBCA6B;
    Sum = (Sum ^ Sum >> 13) * 0xC2B2AE35;
    return Sum ^ Sum >> 16;
}

// Functions that return checksums of the selected actors and surfaces. The order of actors and surfaces
// doesn't affect the checksums. It can change when the level's geometry is built, although the same objects
// are still selected.
static DWORD SumActors(const ULevel* Level)
{
    DWORD Sum = 0;
    for (const AActor* Actor : Level->Actors)
        if (Actor && Actor->bSelected)
            Sum += Mix(2166136261u, size_t(Actor));
    return Sum;
}
static DWORD SumSurfaces(const ULevel* Level)
{
    DWORD Sum = 0;
    for (INT i = 0; i < Level->Model->Surfs.Num(); i++)
    {
        const FBspSurf& Surf = Level->Model->Surfs(i);
        if (!Surf.Actor || !(Surf.PolyFlags & PF_Selected))
            continue;
        const FLightMapIndex* Light = Level->Model->GetLightMapIndex(i);
        DWORD Each = 2166136261u;
        for (const size_t Value : {size_t(Surf.Actor), size_t(Surf.iBrushPoly), size_t(Surf.PolyFlags),
                                   size_t(Surf.Texture), size_t(Light ? Light->Version : 0)})
            Each = Mix(Each, Value);
        Sum += Each;
    }
    return Sum;
}

// Notifies the windows if the selection differs from the last reported one. If other actors are selected,
// also removes the clip plane's markers, because the user has placed them for the previous selection.
UBOOL UEditorEngine::ReportSelection()
{
    guard(UEditorEngine::ReportSelection);
    const DWORD Actors = SumActors(EditLevel), Surfaces = SumSurfaces(EditLevel);
    const UBOOL HaveActorsChanged = std::exchange(ReportedActors, Actors) != Actors,
                HaveSurfacesChanged = std::exchange(ReportedSurfaces, Surfaces) != Surfaces;
    if (HaveActorsChanged)
    {
        Mouse->ForgetSelection();
        Windows->Report(REPORT_Actors);
        Windows->Report(REPORT_Mode);
        Windows->RefreshProperties();
    }
    if (HaveSurfacesChanged)
        Windows->Report(REPORT_Surfaces);
    return HaveActorsChanged;
    unguard;
}
