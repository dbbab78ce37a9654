/*
 * Finds, moves, reshapes, adds and deletes the actors of a level, and requests a rebuild when
 * geometry or light depends on a change. FBuildInputs reduces an actor to a kind of rebuild and a
 * list of numbers. A caller takes one before a change and hands it to NoteActorChange, which
 * compares it with a new one. When a brush gets other polygons, SetShape first lets PassOnSurfaces
 * carry the old surfaces over, because the links between old and new polygons are lost afterwards.
 */
#include "KvLevelActors.h"
#include "Base/KvChecksum.h"
#include "KvMapShape.h"
#include "KvMapText.h"
#include "Level/KvDestroyActors.h"
#include "Path/KvPathBuilder.h"

// ---- Placed and selected actors ----------------------------------------------------------------------------

UBOOL IsPlacedActor(ULevel* Level, const AActor* Actor)
{
    // The first two slots belong to the level info and the builder brush. Actor may be null, as
    // slots of the level's actor list can be empty.
    return Actor && Actor != Level->Actors(0) && Actor != Level->Actors(1) &&
           !Actor->IsA(ACamera::StaticClass());
}

TArray<AActor*> GetSelectedPlacedActors(ULevel* Level)
{
    TArray<AActor*> Selected;
    for (AActor* Actor : Level->Actors)
        if (IsPlacedActor(Level, Actor) && Actor->bSelected)
            Selected.AddItem(Actor);
    return Selected;
}

TArray<AActor*> GetSelected(ULevel* Level)
{
    TArray<AActor*> Selected = GetSelectedPlacedActors(Level);
    // The builder brush comes first, at index 0, before the placed actors.
    if (Level->Brush()->bSelected)
        Selected.Insert(0), Selected(0) = Level->Brush();
    return Selected;
}

TArray<AActor*> GetActorsToChange(ULevel* Level)
{
    const TArray<AActor*> Actors = GetSelectedPlacedActors(Level);
    // With nothing selected at all, this doesn't throw: the caller gets an empty list.
    if (!Actors.Num() && Level->Brush()->bSelected)
        appThrowf(TEXT("The builder brush is no part of the level until it is added or subtracted"));
    return Actors;
}

// ---- Actor changes and rebuild requests --------------------------------------------------------------------

// Returns what has to be rebuilt when this actor changes. Zone infos need new geometry, as they apply to the
// zone in which they are placed. The level info doesn't: it applies to all zones without an info, wherever it
// is placed.
static FBuildInputs::ERebuild GetRebuild(const AActor* Actor)
{
    // This test must come first: a level info is a zone info, too, and would otherwise request new
    // geometry.
    if (Actor->IsA(ALevelInfo::StaticClass()))
        return FBuildInputs::Light;
    if (Actor->IsStaticBrush() || Actor->IsA(AZoneInfo::StaticClass()))
        return FBuildInputs::Geometry;
    return IsStaticLight(Actor) || Actor->IsA(AMover::StaticClass()) ? FBuildInputs::Light
                                                                     : FBuildInputs::Nothing;
}

// Flattens the values into one list without names, so two objects are comparable only because the
// same kind of actor adds its values in the same order. A new property that affects geometry or
// light must be added here, or changing it won't cause a rebuild.
FBuildInputs::FBuildInputs(const AActor* Actor) : Rebuild(GetRebuild(Actor))
{
    const auto Add = [this](auto... Numbers) { (Values.push_back(DOUBLE(Numbers)), ...); };
    const auto AddVector = [&](const FVector& Point) { Add(Point.X, Point.Y, Point.Z); };
    // Angles wrap at 65536, a full turn. The mask makes equal directions compare equal: -16384 and
    // 49152 both give 49152.
    const auto AddTurn = [&](const FRotator& Turn)
    { Add(Turn.Pitch & 0xFFFF, Turn.Yaw & 0xFFFF, Turn.Roll & 0xFFFF); };
    if (Rebuild == Nothing)
        return;
    if (IsStaticLight(Actor))
        Add(Actor->LightRadius, Actor->bSpecialLit);
    if (const ALevelInfo* Info = Cast<ALevelInfo>(Actor))
        Add(Info->AmbientBrightness != 0); // see FLevelLight::Update
    // A mover's Location depends on the key at which it is shown, so it is left out. KeyBase and
    // the two raytrace keys are added below instead.
    const AMover* Mover = Cast<AMover>(Actor);
    if (!Mover)
        AddVector(Actor->Location);

    if (!Actor->IsBrush())
        return;
    const ABrush* Brush = static_cast<const ABrush*>(Actor);
    AddVector(Brush->PrePivot);
    for (const FScale& Scale : {Brush->BrushScale, Brush->OuterScale})
    {
        AddVector(Scale.Scale);
        Add(Scale.SheerRate, Scale.SheerAxis);
    }
    Add(Brush->PolyFlags);
    if (!Mover)
    {
        AddTurn(Brush->Rotation);
        Add(Brush->BrushOperation);
        IsHidden = Brush->bHiddenInEditor;
        return;
    }
    Add(Mover->bSpecialLit, Mover->bHidden);
    AddVector(Mover->KeyBase);
    AddTurn(Mover->KeyBaseRot);
    for (const INT Key : {Mover->WorldRaytraceKey, Mover->BrushRaytraceKey})
    {
        Add(Key);
        // A key number past the end of the array adds only itself, without an offset or turn.
        if (Key < INT(std::size(Mover->KeyOffsets)))
        {
            AddVector(Mover->KeyOffsets[Key]);
            AddTurn(Mover->KeyTurns[Key]);
        }
    }
}

DWORD FBuildInputs::GetSum() const
{
    return appMemCrc(Values.data(), INT(Values.size() * sizeof(Values[0])));
}

static void RequestRebuild(UEditorEngine& Editor, const AActor* Actor, FBuildInputs::ERebuild Rebuild)
{
    // The builder brush is no part of the level's geometry, so changing it needs no rebuild.
    if (Actor == Editor.EditLevel->Brush())
        return;
    switch (Rebuild)
    {
    case FBuildInputs::Nothing: break;
    case FBuildInputs::Light: Editor.NoteLightChange(); break;
    case FBuildInputs::Geometry: Editor.NoteBrushChange(); break;
    }
}

void NoteActorChange(UEditorEngine& Editor, AActor* Actor)
{
    RequestRebuild(Editor, Actor, GetRebuild(Actor));
}

void NoteActorChange(UEditorEngine& Editor, AActor* Actor, const FBuildInputs& Before)
{
    // Max relies on the order Nothing, Light, Geometry. If a static light stops being one, Before
    // has Light and Now has Nothing: the result is Light, so its old light is removed from the
    // light maps.
    if (const FBuildInputs Now(Actor); !(Now == Before))
        RequestRebuild(Editor, Actor, Max(Now.Rebuild, Before.Rebuild));
}

void UpdateZones(ULevel* Level)
{
    for (AActor* Actor : Level->Actors)
        if (Actor)
            Level->SetActorZone(Actor, 1, 1);
}

void ShiftActor(AActor* Actor, const FVector& Offset)
{
    Actor->Location += Offset;
    if (AMover* Mover = Cast<AMover>(Actor))
        Mover->KeyBase += Offset;
    Actor->PostEditMove();
}

// A corner is drawn at its position minus PrePivot, turned and scaled, plus Location. So Location
// must grow by the transformed change of PrePivot. Without rotation or scale, moving PrePivot from
// 0 to 16 adds 16 to Location, and a corner at 64 stays: 64 - 16 + 16 = 64.
void SetPrePivot(ABrush* Brush, const FVector& PrePivot)
{
    const FRotator Shown = Brush->Rotation;
    const FVector Change = PrePivot - Brush->PrePivot;
    const auto GetOffset = [&](const FRotator& Rotation)
    {
        FModelCoords Coords;
        // BuildCoords reads the rotation from the brush, so the brush is turned for a moment and
        // then turned back.
        Brush->Rotation = Rotation;
        Brush->BuildCoords(&Coords, nullptr);
        Brush->Rotation = Shown;
        return Change.TransformVectorBy(Coords.PointXform);
    };
    const FVector Offset = GetOffset(Shown);
    Brush->PrePivot = PrePivot;
    Brush->Location += Offset;
    if (AMover* Mover = Cast<AMover>(Brush))
    {
        // Key 0 is corrected through KeyBase, which shifts the other keys as well. Their offsets
        // therefore get only the difference. Suppose the change is (16, 0, 0), key 0 is unturned,
        // and key 1 turns X to Y: KeyBase gets (16, 0, 0) and key 1 gets (-16, 16, 0), together
        // (0, 16, 0).
        const FVector AtBase = GetOffset(Mover->KeyBaseRot + Mover->KeyTurns[0]);
        for (INT i = 1; i < INT(std::size(Mover->KeyOffsets)); i++)
            Mover->KeyOffsets[i] += GetOffset(Mover->KeyBaseRot + Mover->KeyTurns[i]) - AtBase;
        Mover->KeyBase += AtBase;
        // Location moved by Offset and KeyBase by AtBase, so a position relative to KeyBase
        // changes by the difference.
        Mover->MoveFromPos += Offset - AtBase;
    }
}

void PassOnSurfaces(const ABrush* Old, ABrush* New, const TArray<FPoly>& Polys)
{
    // If old polygon 3 was cut into the new polygons 3 and 6, Parts[3] is {3, 6}. An old polygon
    // that is gone has an empty list.
    std::vector<std::vector<INT>> Parts(
        Old->Brush->Polys->PolyArray.Num()); // for each old polygon, its new numbers
    // Nothing needs to be passed on if the brush is the same and each polygon still has its old
    // number.
    UBOOL HasChanged = New != Old || Polys.Num() != INT(Parts.size());
    for (INT i = 0; i < Polys.Num(); i++)
    {
        // A polygon without a valid old number is new. It counts as a change but inherits no
        // surface.
        const INT iOld = Polys(i).iLink;
        HasChanged |= iOld != i;
        if (iOld >= 0 && iOld < INT(Parts.size()))
            Parts[iOld].push_back(i);
    }
    if (!HasChanged || !Old->IsStaticBrush())
        return;
    const auto IsOld = [&](const ABrush* Brush, INT iPoly)
    { return Brush == Old && iPoly >= 0 && iPoly < INT(Parts.size()); };

    TTransArray<FBspSurf>& Surfs = Old->XLevel->Model->Surfs;
    // Num is read once, before copies are appended. Otherwise the loop would reach its own copies,
    // which match again if New is Old, and would copy them, too.
    for (INT i = 0, Num = Surfs.Num(); i < Num; i++)
    {
        if (!IsOld(Surfs(i).Actor, Surfs(i).iBrushPoly))
            continue;
        // Copying a surface also copies its list of nodes. That would take long for all surfaces of a large level.
        FBspSurf Surf = Surfs(i);
        // The old number may now belong to a different polygon of the same brush, so the old
        // surface gives it up. If New is another brush, Old keeps its surfaces.
        if (New == Old)
        {
            Surfs.ModifyItem(i);
            Surfs(i).iBrushPoly = INDEX_NONE;
        }
        Surf.Actor = New;
        // The list is chosen once, before the loop body overwrites Surf.iBrushPoly.
        for (const INT iPart : Parts[Surf.iBrushPoly])
        {
            Surf.iBrushPoly = iPart;
            Surfs.AddItem(Surf);
        }
    }
    // The stored selection gets the same treatment. Brushes and Polys are parallel arrays, so an
    // entry is always added to both.
    FSelection& Stored = CastChecked<UEditorEngine>(Old->XLevel->Engine)->EditState.StoredSurfaces;
    for (INT i = 0, Num = Stored.Polys.Num(); i < Num; i++)
    {
        const INT iPoly = Stored.Polys(i);
        if (!IsOld(Stored.Brushes(i), iPoly))
            continue;
        if (New == Old)
            Stored.Polys(i) = INDEX_NONE;
        for (const INT iPart : Parts[iPoly])
        {
            Stored.Brushes.AddItem(New);
            Stored.Polys.AddItem(iPart);
        }
    }
}

// Replaces the polygons of a brush. The new polygons may be copies of a mover's, without its light maps.
void SetShape(ABrush* Brush, const TArray<FPoly>& Polys)
{
    UModel* Model = Brush->Brush;
    Model->UObject::Modify();
    // Must run before the polygons are replaced and renumbered: it needs the number of old
    // polygons and the old numbers in iLink.
    PassOnSurfaces(Brush, Brush, Polys);
    TArray<FPoly> New = Polys;
    for (INT i = 0; i < New.Num(); i++)
    {
        // From now on, each polygon links to itself, so that the next change can tell which
        // polygon a part came from.
        New(i).iLink = i;
        New(i).MoverLightMap() = INDEX_NONE;
    }
    Model->Polys->PolyArray = New;
    Model->BuildBound();
    if (Brush->IsMovingBrush())
        BuildMover(Brush);
}

// Gives the current texture to polygons without one. Aligns textures in world space, so that they continue
// from brush to brush.
TArray<FPoly> GetTexturedPolys(const UEditorEngine& Editor, ABrush* Brush, const TArray<FPoly>& Polys)
{
    FModelCoords ToWorld, ToBrush;
    const FLOAT Orientation = Brush->BuildCoords(&ToWorld, &ToBrush);
    TArray<FPoly> Result = Polys;
    for (FPoly& Poly : Result)
    {
        if (!Poly.Texture)
            Poly.Texture = Editor.CurrentTexture;
        // Polygons that already have texture axes keep their alignment.
        if (!Poly.TextureU.IsZero() || !Poly.TextureV.IsZero())
            continue;
        FPoly WorldPoly = Poly;
        WorldPoly.Transform(ToWorld, Brush->PrePivot, Brush->Location, Orientation);
        AlignTexture(WorldPoly, Brush->BrushOperation == BRUSH_Subtract, 0);
        WorldPoly.Transform(ToBrush, Brush->Location, Brush->PrePivot, Orientation);
        // Only the texture values are taken back. The corners keep their exact values, without
        // rounding errors from the way to world space and back.
        Poly.Base = WorldPoly.Base;
        Poly.TextureU = WorldPoly.TextureU;
        Poly.TextureV = WorldPoly.TextureV;
        Poly.PanU = WorldPoly.PanU;
        Poly.PanV = WorldPoly.PanV;
    }
    return Result;
}

// ---- Adding and deleting actors ----------------------------------------------------------------------------

ABrush* AddBrushLike(ULevel* Level, UClass* Class, ABrush* Other, ABrush* Template)
{
    AActor* Actor =
        Level->SpawnActor(Class, NAME_None, nullptr, nullptr, Other->Location, Other->Rotation, Template, 1);
    if (!Actor)
        appThrowf(TEXT("A %s can't be placed"), Class->GetName());
    ABrush* Brush = static_cast<ABrush*>(Actor);
    Brush->Modify();
    if (Template)
        Brush->Tag = Template->Tag; // copies the tag, because spawning an actor sets it to the class name
    if (const AMover* Old = Cast<AMover>(Template))
    {
        // Spawning a mover makes its place that of key 0, but the template may be shown at another key.
        static_cast<AMover*>(Brush)->KeyBase = Old->KeyBase;
        static_cast<AMover*>(Brush)->KeyBaseRot = Old->KeyBaseRot;
    }
    // The brush gets an empty model of its own, which the caller can fill with SetShape.
    new (Level->GetOuter(), NAME_None, RF_Undoable) UModel(Brush, 1);
    // Comes last, so that the place and scale of Other win over those of the Template.
    Brush->CopyPosRotScaleFrom(Other);
    return Brush;
}

void DeleteSelected(UEditorEngine& Editor)
{
    ULevel* Level = Editor.EditLevel;
    const TArray<AActor*> Selected = GetActorsToChange(Level);
    UBOOL HasNavigationPoint = 0;
    for (AActor* Actor : Selected)
    {
        HasNavigationPoint |= Actor->IsA(ANavigationPoint::StaticClass());
        // Must happen before DestroyActors, while the actor can still be asked what depends on it.
        NoteActorChange(Editor, Actor);
    }
    DestroyActors(Level, Selected);
    if (!HasNavigationPoint) // no navigation point was deleted, so the paths are unchanged
        return;
    // Records these objects for undo before CheckPaths works on the paths.
    Level->UObject::Modify();
    for (AActor* Actor : Level->Actors)
        if (Actor && (Actor->IsA(ANavigationPoint::StaticClass()) || Actor->IsA(ALevelInfo::StaticClass())))
            Actor->Modify();
    CheckPaths(Level);
}

void LogMistakes(const TArray<FMapMistake>& Mistakes, const TCHAR* Source, FOutputDevice& Ar)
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
    // Mistakes are logged before the throw below, so the user can see why a text gave no actors.
    LogMistakes(Mistakes, Source, Ar);
    if (!Actors.Num())
        appThrowf(TEXT("%s has no actors"), Source);
    // The old selection is cleared only now, so it survives a text without actors.
    Editor.DeselectAll();
    for (AActor* Actor : Actors)
    {
        Actor->bSelected = 1;
        NoteActorChange(Editor, Actor);
    }
    return Actors;
    unguard;
}
