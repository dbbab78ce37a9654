// POLY SELECT: selects surfaces. Selecting doesn't change the level, and is no undo step of its own.

#include <set>
#include "../Surface/KvNeighbours.h"
#include "../Surface/KvSurfaceLook.h"
#include "KvEditorCommand.h"
#include "KvTrim.h"

// Selects exactly the surfaces for which IsWanted returns true.
template<class T>
static void Select(ULevel* Level, const T& IsWanted)
{
    for (FBspSurf& Surf : Level->Model->Surfs)
        // Skips surfaces that don't belong to a brush. There is one such surface, which is invisible. All BSP
        // nodes that have no wall refer to it, because each node needs a surface.
        if (Surf.Actor)
            Surf.PolyFlags = IsWanted(Surf) ? Surf.PolyFlags | PF_Selected : Surf.PolyFlags & ~PF_Selected;
}

static void SelectAll(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Select(Editor.EditLevel, [](const FBspSurf&) { return 1; });
}
static void SelectNone(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Select(Editor.EditLevel, [](const FBspSurf&) { return 0; });
}
static void SelectReverse(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Select(Editor.EditLevel, [](const FBspSurf& Surf) { return !IsSelected(Surf); });
}

// ---- Matching surfaces -------------------------------------------------------------------------------------

// Extends the selection to all surfaces that have something in common with a selected one, such as the
// texture or the brush. GetKeys returns the values to compare; a surface may have several or none.
template<class T>
static void SelectMatching(ULevel* Level, const T& GetKeys)
{
    using FKeys = decltype(GetKeys(Level->Model->Surfs(0)));
    std::set<typename FKeys::value_type> Wanted;
    for (const FBspSurf& Surf : Level->Model->Surfs)
        if (IsSelected(Surf))
            for (const auto& Key : GetKeys(Surf))
                Wanted.insert(Key);
    Select(Level,
           [&](const FBspSurf& Surf)
           {
               UBOOL bFits = IsSelected(Surf);
               for (const auto& Key : GetKeys(Surf))
                   bFits |= Wanted.count(Key) != 0;
               return bFits;
           });
}

// Extends the selection to the surfaces of all brushes that are in the same group as the brush of a selected
// surface. A brush may be in several groups, whose names are separated by commas. "None" is no group, but the
// group browser keeps it in these lists.
static void SelectGroups(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    SelectMatching(Editor.EditLevel,
                   [](const FBspSurf& Surf)
                   {
                       std::vector<std::u16string> Groups;
                       if (!Surf.Actor)
                           return Groups;
                       FString Rest = FString(*Surf.Actor->GroupName).Caps() + TEXT(",");
                       for (FString Name; Rest.Split(TEXT(","), &Name, &Rest);)
                           if (Name = appTrimBlanks(Name); Name.Len() && Name != TEXT("None"))
                               Groups.push_back(*Name);
                       return Groups;
                   });
}
static void SelectItems(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    SelectMatching(Editor.EditLevel,
                   [](const FBspSurf& Surf)
                   {
                       const FPoly* Poly = GetPolygon(Surf);
                       return Poly && Poly->ItemName != NAME_None
                                  ? std::vector<INT>{Poly->ItemName.GetIndex()}
                                  : std::vector<INT>();
                   });
}
static void SelectBrushes(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    SelectMatching(Editor.EditLevel, [](const FBspSurf& Surf) { return std::vector<ABrush*>{Surf.Actor}; });
}
static void SelectTextures(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    SelectMatching(Editor.EditLevel,
                   [](const FBspSurf& Surf) { return std::vector<UTexture*>{Surf.Texture}; });
}

// ---- Adjacent surfaces -------------------------------------------------------------------------------------

static UBOOL IsUpright(const FVector& Normal)
{
    return std::abs(Normal.Z) < 0.01f;
}
static UBOOL IsLevel(const FVector& Normal)
{
    return Normal.Size2D() < 0.01f;
}

// Extends the selection to neighbouring surfaces for which Fits returns true, then to their neighbours, and
// so on (a flood fill).
template<class T>
static void SelectAdjacent(ULevel* Level, const T& Fits)
{
    UModel* Model = Level->Model;
    const std::vector<std::vector<FNeighbour>> Neighbours = FindNeighbours(Model);
    TArray<INT> Next;
    for (INT i = 0; i < Model->Surfs.Num(); i++)
        if (IsSelected(Model->Surfs(i)))
            Next.AddItem(i);
    while (Next.Num())
    {
        const INT iSelected = Next.Pop();
        for (const FNeighbour& Neighbour : Neighbours[iSelected])
        {
            FBspSurf& Surf = Model->Surfs(Neighbour.iSurf);
            if (IsSelected(Surf) ||
                !Fits(Model->Vectors(Surf.iNormal), Model->Vectors(Model->Surfs(iSelected).iNormal)))
                continue;
            Surf.PolyFlags |= PF_Selected;
            Next.AddItem(Neighbour.iSurf);
        }
    }
}

static void SelectAdjacentAll(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    SelectAdjacent(Editor.EditLevel, [](const FVector&, const FVector&) { return 1; });
}
static void SelectCoplanars(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    SelectAdjacent(Editor.EditLevel, [](const FVector& Normal, const FVector& SelectedNormal)
                   { return (Normal | SelectedNormal) > 0.9999f; });
}
static void SelectWalls(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    SelectAdjacent(Editor.EditLevel, [](const FVector& Normal, const FVector&) { return IsUpright(Normal); });
}
static void SelectFloors(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    SelectAdjacent(Editor.EditLevel, [](const FVector& Normal, const FVector&) { return IsLevel(Normal); });
}
static void SelectSlants(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    SelectAdjacent(Editor.EditLevel, [](const FVector& Normal, const FVector&)
                   { return !IsUpright(Normal) && !IsLevel(Normal); });
}

// ---- Stored selection --------------------------------------------------------------------------------------

static void Remember(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    FSelection& Stored = Editor.EditState.StoredSurfaces;
    Stored = GetSelection(Editor.EditLevel);
    Stored.Actors.Empty();
}

// Combines the selection with the set of surfaces stored by "POLY SELECT MEMORY SET". Surfaces that are in
// both are selected if bBoth is set. ExclusiveMask decides which surfaces are selected that are in only one
// of the two: 0 selects none, 1 those in the stored set, 2 those in the old selection, and 3 all of them.
template<INT ExclusiveMask, UBOOL bBoth>
static void Combine(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const FSelection& Stored = Editor.EditState.StoredSurfaces;
    std::set<std::pair<ABrush*, INT>> Polys;
    for (INT i = 0; i < Stored.Polys.Num(); i++)
        Polys.insert({Stored.Brushes(i), Stored.Polys(i)});
    Select(
        Editor.EditLevel,
        [&](const FBspSurf& Surf)
        {
            const INT In = (Polys.count({Surf.Actor, Surf.iBrushPoly}) ? 1 : 0) | (IsSelected(Surf) ? 2 : 0);
            return In == 3 ? bBoth : UBOOL((In & ExclusiveMask) != 0);
        });
}

static constexpr DWORD LevelCommand = COMMAND_NeedsLevel | COMMAND_Redraws;
static constexpr FEditorCommand Commands[] = {
    {TEXT("POLY SELECT ALL"), SelectAll, LevelCommand, nullptr},
    {TEXT("POLY SELECT NONE"), SelectNone, LevelCommand, nullptr},
    {TEXT("POLY SELECT REVERSE"), SelectReverse, LevelCommand, nullptr},
    {TEXT("POLY SELECT MATCHING GROUPS"), SelectGroups, LevelCommand, nullptr},
    {TEXT("POLY SELECT MATCHING ITEMS"), SelectItems, LevelCommand, nullptr},
    {TEXT("POLY SELECT MATCHING BRUSH"), SelectBrushes, LevelCommand, nullptr},
    {TEXT("POLY SELECT MATCHING TEXTURE"), SelectTextures, LevelCommand, nullptr},
    {TEXT("POLY SELECT ADJACENT ALL"), SelectAdjacentAll, LevelCommand, nullptr},
    {TEXT("POLY SELECT ADJACENT COPLANARS"), SelectCoplanars, LevelCommand, nullptr},
    {TEXT("POLY SELECT ADJACENT WALLS"), SelectWalls, LevelCommand, nullptr},
    {TEXT("POLY SELECT ADJACENT FLOORS"), SelectFloors, LevelCommand, nullptr},
    {TEXT("POLY SELECT ADJACENT SLANTS"), SelectSlants, LevelCommand, nullptr},
    {TEXT("POLY SELECT MEMORY SET"), Remember, LevelCommand, nullptr},
    {TEXT("POLY SELECT MEMORY RECALL"), Combine<1, 1>, LevelCommand, nullptr},
    {TEXT("POLY SELECT MEMORY UNION"), Combine<3, 1>, LevelCommand, nullptr},
    {TEXT("POLY SELECT MEMORY INTERSECTION"), Combine<0, 1>, LevelCommand, nullptr},
    {TEXT("POLY SELECT MEMORY XOR"), Combine<3, 0>, LevelCommand, nullptr},
};
static const FEditorTables Tables(Commands);
