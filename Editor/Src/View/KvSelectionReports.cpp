// Tells the windows when something else is selected, whoever has changed it.

#include "KvViewMouse.h"

// Each bit of the value changes half of the result, whatever the sum was: else equal changes of several things could cancel
// each other out.
static DWORD Mix(DWORD Sum, size_t Value)
{
    Sum ^= DWORD(Value);
    Sum = (Sum ^ Sum >> 16) * 0x85EBCA6B;
    Sum = (Sum ^ Sum >> 13) * 0xC2B2AE35;
    return Sum ^ Sum >> 16;
}

// Sums over all that is selected. Builds give surfaces new numbers, so their order doesn't count.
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
                                   size_t(Surf.Texture), size_t(Light ? Light->Spare : 0)})
            Each = Mix(Each, Value);
        Sum += Each;
    }
    return Sum;
}

// The frame drops clip markers after another selection: one chooses the brushes first.
UBOOL UEditorEngine::ReportSelection()
{
    guard(UEditorEngine::ReportSelection);
    const DWORD Actors = SumActors(EditLevel), Surfaces = SumSurfaces(EditLevel);
    const UBOOL bActors = std::exchange(ReportedActors, Actors) != Actors,
                bSurfaces = std::exchange(ReportedSurfaces, Surfaces) != Surfaces;
    if (bActors)
    {
        Mouse->ForgetSelection();
        Windows->Report(REPORT_Actors);
        Windows->Report(REPORT_Mode);
        Windows->RefreshProperties();
    }
    if (bSurfaces)
        Windows->Report(REPORT_Surfaces);
    return bActors;
    unguard;
}
