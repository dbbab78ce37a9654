// Selects and hides actors. Hidden actors are never selected, because the user would change them without
// seeing it.

#include "../Level/KvLevelActors.h"
#include "KvEditorCommand.h"

template<class T>
static void ForEachShownActor(ULevel* Level, const T& Visit)
{
    for (AActor* Actor : Level->Actors)
        if (IsPlacedActor(Level, Actor) && !Actor->bHiddenInEditor)
            Visit(Actor);
}

static void SelectNone(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Editor.DeselectAll();
}

// Deselects the builder brush, which would otherwise move and rotate together with the selected actors
static void DeselectBuilder(UEditorEngine& Editor)
{
    Editor.EditLevel->Brush()->bSelected = 0;
}

static void SelectAll(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    ForEachShownActor(Editor.EditLevel, [](AActor* Actor) { Actor->bSelected = 1; });
    DeselectBuilder(Editor);
}

static void SelectOthers(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    ForEachShownActor(Editor.EditLevel, [](AActor* Actor) { Actor->bSelected = !Actor->bSelected; });
    DeselectBuilder(Editor);
}

// Selects all actors of exactly this class, without its subclasses. The class "Actor" selects all actors:
// windows send it when actors of several classes are selected.
static void SelectOfClass(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const UClass* Class = GetClass(Parms);
    Editor.DeselectAll();
    ForEachShownActor(Editor.EditLevel, [&](AActor* Actor)
                      { Actor->bSelected = Actor->GetClass() == Class || Class == AActor::StaticClass(); });
}

// ---- Selecting brushes by kind -----------------------------------------------------------------------------

enum EBrushKind
{
    KIND_Add,
    KIND_Subtract,
    KIND_Semisolid,
    KIND_NotSolid,
};

// Returns whether a brush adds solid space, subtracts space, is semisolid or isn't solid. An adding brush
// isn't solid if all of its polygons have the flag PF_NotSolid. It is semisolid if any polygon has the flag
// PF_Semisolid. A flag of the brush itself counts for all of its polygons.
static EBrushKind GetKind(const ABrush* Brush)
{
    DWORD Some = 0, All = DWORD(PF_NotSolid);
    for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
    {
        Some |= Poly.PolyFlags | Brush->PolyFlags;
        All &= Poly.PolyFlags | Brush->PolyFlags;
    }
    return Brush->BrushOperation == BRUSH_Subtract ? KIND_Subtract
           : All & PF_NotSolid                     ? KIND_NotSolid
           : Some & PF_Semisolid                   ? KIND_Semisolid
                                                   : KIND_Add;
}

template<EBrushKind Kind>
static void SelectBrushes(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Editor.DeselectAll();
    ForEachShownActor(Editor.EditLevel,
                      [](AActor* Actor)
                      {
                          if (Actor->IsStaticBrush() && Actor->Brush->Polys)
                              Actor->bSelected = GetKind(static_cast<ABrush*>(Actor)) == Kind;
                      });
}

// ---- Hiding and showing actors -----------------------------------------------------------------------------

template<UBOOL IsForSelected>
static void Hide(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    ForEachShownActor(Editor.EditLevel,
                      [](AActor* Actor)
                      {
                          if (Actor->bSelected != IsForSelected)
                              return;
                          Actor->Modify();
                          Actor->bHiddenInEditor = 1;
                          Actor->bSelected = 0;
                      });
}

// Shows hidden actors, except those whose class hides them by default.
static void Unhide(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    for (AActor* Actor : Editor.EditLevel->Actors)
        if (Actor && Actor->bHiddenInEditor && !Actor->GetClass()->GetDefaultActor()->bHiddenInEditor)
        {
            Actor->Modify();
            Actor->bHiddenInEditor = 0;
        }
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("SELECT NONE"), SelectNone, LevelCommand, nullptr},
    {TEXT("ACTOR SELECT ALL"), SelectAll, LevelCommand, nullptr},
    {TEXT("ACTOR SELECT INVERT"), SelectOthers, LevelCommand, nullptr},
    {TEXT("ACTOR SELECT OFCLASS"), SelectOfClass, LevelCommand, nullptr},
    {TEXT("MAP SELECT ADDS"), SelectBrushes<KIND_Add>, LevelCommand, nullptr},
    {TEXT("MAP SELECT SUBTRACTS"), SelectBrushes<KIND_Subtract>, LevelCommand, nullptr},
    {TEXT("MAP SELECT SEMISOLIDS"), SelectBrushes<KIND_Semisolid>, LevelCommand, nullptr},
    {TEXT("MAP SELECT NONSOLIDS"), SelectBrushes<KIND_NotSolid>, LevelCommand, nullptr},
    {TEXT("ACTOR HIDE SELECTED"), Hide<1>, LevelCommand, TEXT("Hide Actors")},
    {TEXT("ACTOR HIDE UNSELECTED"), Hide<0>, LevelCommand, TEXT("Hide Actors")},
    {TEXT("ACTOR UNHIDE ALL"), Unhide, LevelCommand, TEXT("Unhide Actors")},
};

static FString CountSelected(UEditorEngine& Editor, const TCHAR* Parms)
{
    return FString::Printf(TEXT("%i"), GetSelectedPlacedActors(Editor.EditLevel).Num());
}

static constexpr FEditorQuery Queries[] = {
    {TEXT("ACTOR"), TEXT("NUMSELECTED"), CountSelected},
};
static const FEditorTables Tables(Commands, Queries);
