// POLY SELECT: selects surfaces. Selecting doesn't change the level, and is no undo step of its own.

#include <set>
#include "../Surface/KvNeighbours.h"
#include "../Surface/KvSurfaceLook.h"
#include "Base/KvTrim.h"
#include "KvEditorCommand.h"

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
               UBOOL IsMatch = IsSelected(Surf);
               for (const auto& Key : GetKeys(Surf))
                   IsMatch |= Wanted.count(Key) != 0;
               return IsMatch;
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

// Conditions for SelectAdjacent: each returns whether the selection extends from a selected surface to an adjacent one
// with the given normal.
static UBOOL IsAny(const FVector& Normal, const FVector& SelectedNormal)
{
    return 1;
}
static UBOOL IsCoplanar(const FVector& Normal, const FVector& SelectedNormal)
{
    return (Normal | SelectedNormal) > 0.9999f;
}
static UBOOL IsWall(const FVector& Normal, const FVector& SelectedNormal)
{
    return std::abs(Normal.Z) < 0.01f;
}
static UBOOL IsFloor(const FVector& Normal, const FVector& SelectedNormal)
{
    return Normal.Size2D() < 0.01f;
}
static UBOOL IsSlant(const FVector& Normal, const FVector& SelectedNormal)
{
    return !IsWall(Normal, SelectedNormal) && !IsFloor(Normal, SelectedNormal);
}

// Extends the selection to neighbouring surfaces for which Fits returns true, then to their neighbours, and
// so on (a flood fill).
template<UBOOL (*Fits)(const FVector& Normal, const FVector& SelectedNormal)>
static void SelectAdjacent(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    UModel* Model = Editor.EditLevel->Model;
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

// ---- Stored selection --------------------------------------------------------------------------------------

static void Remember(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    FSelection& Stored = Editor.EditState.StoredSurfaces;
    Stored = GetSelection(Editor.EditLevel);
    Stored.Actors.Empty();
}

// Combines the selection with the set of surfaces stored by "POLY SELECT MEMORY SET". Surfaces that are in
// both are selected if SelectsBoth is set. ExclusiveMask decides which surfaces are selected that are in only one
// of the two: 0 selects none, 1 those in the stored set, 2 those in the old selection, and 3 all of them.
template<INT ExclusiveMask, UBOOL SelectsBoth>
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
            return In == 3 ? SelectsBoth : UBOOL((In & ExclusiveMask) != 0);
        });
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("POLY SELECT ALL"), SelectAll, LevelCommand, nullptr},
    {TEXT("POLY SELECT NONE"), SelectNone, LevelCommand, nullptr},
    {TEXT("POLY SELECT REVERSE"), SelectReverse, LevelCommand, nullptr},
    {TEXT("POLY SELECT MATCHING GROUPS"), SelectGroups, LevelCommand, nullptr},
    {TEXT("POLY SELECT MATCHING ITEMS"), SelectItems, LevelCommand, nullptr},
    {TEXT("POLY SELECT MATCHING BRUSH"), SelectBrushes, LevelCommand, nullptr},
    {TEXT("POLY SELECT MATCHING TEXTURE"), SelectTextures, LevelCommand, nullptr},
    {TEXT("POLY SELECT ADJACENT ALL"), SelectAdjacent<IsAny>, LevelCommand, nullptr},
    {TEXT("POLY SELECT ADJACENT COPLANARS"), SelectAdjacent<IsCoplanar>, LevelCommand, nullptr},
    {TEXT("POLY SELECT ADJACENT WALLS"), SelectAdjacent<IsWall>, LevelCommand, nullptr},
    {TEXT("POLY SELECT ADJACENT FLOORS"), SelectAdjacent<IsFloor>, LevelCommand, nullptr},
    {TEXT("POLY SELECT ADJACENT SLANTS"), SelectAdjacent<IsSlant>, LevelCommand, nullptr},
    {TEXT("POLY SELECT MEMORY SET"), Remember, LevelCommand, nullptr},
    {TEXT("POLY SELECT MEMORY RECALL"), Combine<1, 1>, LevelCommand, nullptr},
    {TEXT("POLY SELECT MEMORY UNION"), Combine<3, 1>, LevelCommand, nullptr},
    {TEXT("POLY SELECT MEMORY INTERSECTION"), Combine<0, 1>, LevelCommand, nullptr},
    {TEXT("POLY SELECT MEMORY XOR"), Combine<3, 0>, LevelCommand, nullptr},
};
static const FEditorTables Tables(Commands);
