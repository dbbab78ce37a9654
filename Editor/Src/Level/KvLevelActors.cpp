#include "KvLevelActors.h"
#include "KvChecksum.h"
#include "KvMapShape.h"
#include "KvMapText.h"
#include "Level/KvDestroyActors.h"
#include "Path/KvPathBuilder.h"

// ---- Which ones --------------------------------------------------------------------------------------------

UBOOL IsThing(ULevel* Level, const AActor* Actor)
{
    return Actor && Actor != Level->Actors(0) && Actor != Level->Actors(1) &&
           !Actor->IsA(ACamera::StaticClass());
}

TArray<AActor*> GetSelectedThings(ULevel* Level)
{
    TArray<AActor*> Selected;
    for (AActor* Actor : Level->Actors)
        if (IsThing(Level, Actor) && Actor->bSelected)
            Selected.AddItem(Actor);
    return Selected;
}

TArray<AActor*> GetSelected(ULevel* Level)
{
    TArray<AActor*> Selected = GetSelectedThings(Level);
    if (Level->Brush()->bSelected)
        Selected.Insert(0), Selected(0) = Level->Brush();
    return Selected;
}

TArray<AActor*> GetThingsToChange(ULevel* Level)
{
    const TArray<AActor*> Things = GetSelectedThings(Level);
    if (!Things.Num() && Level->Brush()->bSelected)
        appThrowf(TEXT("the builder brush is no part of the level until it is added or subtracted"));
    return Things;
}

// ---- Changing them -----------------------------------------------------------------------------------------

// Returns what has to be rebuilt when this actor changes. Zone infos need new geometry, as they apply to the
// zone in which they are placed. The level info doesn't: it applies to all zones without an info, wherever it
// is placed.
static FBuiltFrom::EPart FindPart(const AActor* Actor)
{
    if (Actor->IsStaticBrush() ||
        (Actor->IsA(AZoneInfo::StaticClass()) && !Actor->IsA(ALevelInfo::StaticClass())))
        return FBuiltFrom::Geometry;
    return IsStaticLight(Actor) || Actor->IsA(AMover::StaticClass()) ? FBuiltFrom::Light
                                                                     : FBuiltFrom::Nothing;
}

FBuiltFrom::FBuiltFrom(const AActor* Actor) : Part(FindPart(Actor))
{
    const auto Add = [this](auto... Numbers) { (Values.push_back(DOUBLE(Numbers)), ...); };
    const auto AddPlace = [&](const FVector& Point) { Add(Point.X, Point.Y, Point.Z); };
    const auto AddTurn = [&](const FRotator& Turn)
    { Add(Turn.Pitch & 0xFFFF, Turn.Yaw & 0xFFFF, Turn.Roll & 0xFFFF); };
    if (Part == Nothing)
        return;
    if (IsStaticLight(Actor))
        Add(Actor->LightRadius, Actor->bSpecialLit);
    const AMover* Mover = Cast<AMover>(Actor);
    if (!Mover)
        AddPlace(Actor->Location);

    if (!Actor->IsBrush())
        return;
    const ABrush* Brush = static_cast<const ABrush*>(Actor);
    AddPlace(Brush->PrePivot);
    for (const FScale& Scale : {Brush->BrushScale, Brush->OuterScale})
    {
        AddPlace(Scale.Scale);
        Add(Scale.SheerRate, Scale.SheerAxis);
    }
    Add(Brush->PolyFlags);
    if (!Mover)
    {
        AddTurn(Brush->Rotation);
        Add(Brush->BrushOperation);
        bHidden = Brush->bHiddenInEditor;
        return;
    }
    Add(Mover->bSpecialLit);
    AddPlace(Mover->KeyBase);
    AddTurn(Mover->KeyBaseRot);
    for (const INT Key : {Mover->WorldRaytraceKey, Mover->BrushRaytraceKey})
    {
        Add(Key);
        if (Key < INT(std::size(Mover->KeyOffsets)))
        {
            AddPlace(Mover->KeyOffsets[Key]);
            AddTurn(Mover->KeyTurns[Key]);
        }
    }
}

DWORD FBuiltFrom::GetSum() const
{
    return appMemCrc(Values.data(), INT(Values.size() * sizeof(Values[0])));
}

static void Note(UEditorEngine& Editor, const AActor* Actor, FBuiltFrom::EPart Part)
{
    if (Actor == Editor.EditLevel->Brush())
        return;
    switch (Part)
    {
    case FBuiltFrom::Nothing: break;
    case FBuiltFrom::Light: Editor.NoteLightChange(); break;
    case FBuiltFrom::Geometry: Editor.NoteBrushChange(); break;
    }
}

void NoteActorChange(UEditorEngine& Editor, AActor* Actor)
{
    Note(Editor, Actor, FindPart(Actor));
}

void NoteActorChange(UEditorEngine& Editor, AActor* Actor, const FBuiltFrom& Before)
{
    if (const FBuiltFrom Now(Actor); !(Now == Before))
        Note(Editor, Actor, Max(Now.Part, Before.Part));
}

void MoveWhole(AActor* Actor, const FVector& Way)
{
    Actor->Location += Way;
    if (AMover* Mover = Cast<AMover>(Actor))
        Mover->KeyBase += Way;
    Actor->PostEditMove();
}

// Replaces the polygons of a brush. Resets their light map indices (iBrushPoly), which belong to the mover
// that the polygons were copied from.
void SetShape(ABrush* Brush, const TArray<FPoly>& Polys)
{
    UModel* Model = Brush->Brush;
    Model->UObject::Modify();
    TArray<FPoly> New = Polys;
    for (INT i = 0; i < New.Num(); i++)
    {
        New(i).iLink = i;
        New(i).iBrushPoly = INDEX_NONE;
    }
    Model->Polys->PolyArray = New;
    Model->BuildBound();
    if (Brush->IsMovingBrush())
        BuildMover(Brush);
}

// Gives the current texture to polygons without one. Aligns textures in world space, so that they continue
// from brush to brush.
TArray<FPoly> DressPolys(const UEditorEngine& Editor, ABrush* Brush, const TArray<FPoly>& Polys)
{
    FModelCoords ToWorld, ToBrush;
    const FLOAT Orientation = Brush->BuildCoords(&ToWorld, &ToBrush);
    TArray<FPoly> Result = Polys;
    for (FPoly& Poly : Result)
    {
        if (!Poly.Texture)
            Poly.Texture = Editor.CurrentTexture;
        if (!Poly.TextureU.IsZero() || !Poly.TextureV.IsZero())
            continue;
        FPoly Seen = Poly;
        Seen.Transform(ToWorld, Brush->PrePivot, Brush->Location, Orientation);
        LayTexture(Seen, Brush->BrushOperation == BRUSH_Subtract, 0);
        Seen.Transform(ToBrush, Brush->Location, Brush->PrePivot, Orientation);
        Poly.Base = Seen.Base;
        Poly.TextureU = Seen.TextureU;
        Poly.TextureV = Seen.TextureV;
        Poly.PanU = Seen.PanU;
        Poly.PanV = Seen.PanV;
    }
    return Result;
}

// ---- Coming and going --------------------------------------------------------------------------------------

ABrush* AddBrushLike(ULevel* Level, UClass* Class, ABrush* Other, ABrush* Template)
{
    AActor* Actor =
        Level->SpawnActor(Class, NAME_None, nullptr, nullptr, Other->Location, Other->Rotation, Template, 1);
    if (!Actor)
        appThrowf(TEXT("a %s can't be placed"), Class->GetName());
    ABrush* Brush = static_cast<ABrush*>(Actor);
    Brush->Modify();
    if (Template)
        Brush->Tag = Template->Tag; // copies the tag, because spawning an actor sets it to the class name
    new (Level->GetOuter(), NAME_None, RF_Undoable) UModel(Brush, 1);
    Brush->CopyPosRotScaleFrom(Other);
    return Brush;
}

void DeleteSelected(UEditorEngine& Editor)
{
    ULevel* Level = Editor.EditLevel;
    const TArray<AActor*> Selected = GetThingsToChange(Level);
    UBOOL bPoints = 0;
    for (AActor* Actor : Selected)
    {
        bPoints |= Actor->IsA(ANavigationPoint::StaticClass());
        NoteActorChange(Editor, Actor);
    }
    DestroyActors(Level, Selected);
    if (!bPoints) // no navigation point was deleted, so the paths are unchanged
        return;
    Level->UObject::Modify();
    for (AActor* Actor : Level->Actors)
        if (Actor && (Actor->IsA(ANavigationPoint::StaticClass()) || Actor->IsA(ALevelInfo::StaticClass())))
            Actor->Modify();
    CheckPaths(Level);
}

void TellMistakes(const TArray<FMapMistake>& Mistakes, const TCHAR* Source, FOutputDevice& Ar)
{
    for (const FMapMistake& Mistake : Mistakes)
        Ar.Logf(NAME_ExecWarning, TEXT("%s:%i:%i: %s"), Source, Mistake.Line, Mistake.Column, *Mistake.Text);
}

TArray<AActor*> AddMapActors(UEditorEngine& Editor, const FString& Text, const TCHAR* Source,
                             FOutputDevice& Ar)
{
    guard(AddMapActors);
    TArray<FMapMistake> Mistakes;
    const TArray<AActor*> Actors = AddMapText(Editor.EditLevel, Text, Mistakes);
    TellMistakes(Mistakes, Source, Ar);
    if (!Actors.Num())
        appThrowf(TEXT("%s has no actors"), Source);
    Editor.DeselectAll(Editor.EditLevel, 0);
    for (AActor* Actor : Actors)
    {
        Actor->bSelected = 1;
        NoteActorChange(Editor, Actor);
    }
    return Actors;
    unguard;
}
