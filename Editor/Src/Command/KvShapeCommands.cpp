// Commands that reset, mirror and transform the selected actors, copy shapes between brushes, and choose the
// key positions of movers.

#include "Math/KvClosestRotation.h"
#include "KvEditorCommand.h"
#include "../Level/KvLevelActors.h"
#include "../View/KvViewMouse.h"

// ---- Selected actors and brushes ---------------------------------------------------------------------------

template<class T>
static void ChangeSelected(UEditorEngine& Editor, const T& Change)
{
    for (AActor* Actor : GetSelected(Editor.EditLevel))
    {
        Actor->Modify();
        Change(Actor);
        Actor->PostEditMove();
        NoteActorChange(Editor, Actor);
    }
}

static TArray<ABrush*> GetSelectedBrushes(ULevel* Level)
{
    TArray<ABrush*> Brushes;
    for (AActor* Actor : GetActorsToChange(Level))
        if (HasShape(Actor))
            Brushes.AddItem(static_cast<ABrush*>(Actor));
    if (!Brushes.Num())
        appThrowf(TEXT("No brush is selected"));
    return Brushes;
}

// ---- Resetting actors --------------------------------------------------------------------------------------

static void ResetPivot(AActor* Actor)
{
    if (ABrush* Brush = Cast<ABrush>(Actor))
        SetPrePivot(Brush, FVector(0.f));
}
static void ResetLocation(AActor* Actor)
{
    Actor->Location = FVector(0.f);
}
static void ResetRotation(AActor* Actor)
{
    Actor->Rotation = FRotator(0, 0, 0);
}
static void ResetScale(AActor* Actor)
{
    if (ABrush* Brush = Cast<ABrush>(Actor))
        Brush->BrushScale = Brush->OuterScale = GMath.UnitScale;
}

static void ResetActors(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    static constexpr struct
    {
        const TCHAR* Word;
        void (*Reset)(AActor* Actor);
    } Kinds[] = {
        {TEXT("PIVOT"), ResetPivot},
        {TEXT("LOCATION"), ResetLocation},
        {TEXT("ROTATION"), ResetRotation},
        {TEXT("SCALE"), ResetScale},
    };
    const FString Word = ParseToken(Parms, 0);
    const UBOOL ResetsAll = Word == TEXT("ALL");
    UBOOL IsKnown = ResetsAll;
    for (const auto& Kind : Kinds)
        if (ResetsAll || Word == Kind.Word)
        {
            IsKnown = 1;
            ChangeSelected(Editor, Kind.Reset);
        }
    if (!IsKnown)
        appThrowf(TEXT("LOCATION, PIVOT, ROTATION, SCALE or ALL can be reset"));
    if (ResetsAll || Word == TEXT("PIVOT"))
        Editor.Mouse->Pivot.ForgetPlaced();
}

// ---- Mirroring actors --------------------------------------------------------------------------------------

// Mirrors the shear of a scale: changes its sign if the shear involves the mirrored axis.
static void MirrorSheer(FScale& Scale, INT Axis)
{
    // for each kind of shear, the axis that isn't involved
    static constexpr INT Others[] = {2, 1, 2, 0, 1, 0};
    if (Scale.SheerAxis != SHEER_None && Others[Scale.SheerAxis - SHEER_XY] != Axis)
        Scale.SheerRate = -Scale.SheerRate;
}

// Mirrors a rotation: keeps the angle about the mirrored axis, and negates the other angles.
static FRotator MirrorTurn(const FRotator& Turn, INT Axis)
{
    return FRotator(Axis == 1 ? Turn.Pitch : -Turn.Pitch, Axis == 2 ? Turn.Yaw : -Turn.Yaw,
                    Axis == 0 ? Turn.Roll : -Turn.Roll);
}

// Returns the mirrored rotation of an actor that isn't a brush, such as a pawn. A brush can be mirrored with
// its polygons, but the mesh of such an actor can't. So the actor only turns and looks in the mirrored
// direction. It is never turned upside down, even if it is mirrored vertically.
static FRotator MirrorViewDirection(const FRotator& Turn, INT Axis)
{
    constexpr INT HalfTurn = 32768;
    return FRotator(Axis == 2 ? -Turn.Pitch : Turn.Pitch,
                    Axis == 0   ? HalfTurn - Turn.Yaw
                    : Axis == 1 ? -Turn.Yaw
                                : Turn.Yaw,
                    -Turn.Roll);
}

static void MirrorActors(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    INT Axis = INDEX_NONE;
    static constexpr const TCHAR* Names[] = {TEXT("X="), TEXT("Y="), TEXT("Z=")};
    for (INT i = 0; i < 3; i++)
        if (INT Factor = 1; Parse(Parms, Names[i], Factor) && Factor == -1)
            Axis = i;
    if (Axis == INDEX_NONE)
        appThrowf(TEXT("X=-1, Y=-1 or Z=-1 tells the axis"));
    FVector Pivot(0.f);
    Editor.Mouse->Pivot.GetForMirror(Pivot);
    const auto MirrorPlace = [&](FVector& Point)
    { Point.Component(Axis) = 2 * Pivot.Component(Axis) - Point.Component(Axis); };
    const auto Mirror = [&](AActor* Actor)
    {
        MirrorPlace(Actor->Location);
        ABrush* Brush = Cast<ABrush>(Actor);
        if (!Brush)
        {
            Actor->Rotation = MirrorViewDirection(Actor->Rotation, Axis);
            return;
        }
        Brush->Rotation = MirrorTurn(Brush->Rotation, Axis);
        Brush->BrushScale.Scale.Component(Axis) *= -1;
        MirrorSheer(Brush->BrushScale, Axis);
        MirrorSheer(Brush->OuterScale, Axis);
        AMover* Mover = Cast<AMover>(Brush);
        if (!Mover)
            return;
        MirrorPlace(Mover->KeyBase);
        Mover->KeyBaseRot = MirrorTurn(Mover->KeyBaseRot, Axis);
        Mover->MoveFromPos.Component(Axis) *= -1;
        Mover->MoveFromRot = MirrorTurn(Mover->MoveFromRot, Axis);
        for (FVector& Offset : Mover->KeyOffsets)
            Offset.Component(Axis) *= -1;
        for (FRotator& Turn : Mover->KeyTurns)
            Turn = MirrorTurn(Turn, Axis);
    };
    ChangeSelected(Editor, Mirror);
    if (Editor.Mouse->Pivot.IsPlaced())
        Editor.Mouse->Pivot.Place(Pivot);
}

// ---- Applying transformations to polygons ------------------------------------------------------------------

// Returns the rotation that turns an object from one orientation to another, with angles close to those of Near
static FRotator GetTurn(const FRotator& From, const FRotator& To, const FRotator& Near)
{
    const FCoords Start = GMath.UnitCoords / From, End = GMath.UnitCoords / To;
    const auto Turn = [&](const FVector& V) { return V.TransformVectorBy(Start).TransformVectorFrom(End); };
    return GetClosestRotation(
        FCoords(FVector(0.f), Turn(FVector(1, 0, 0)), Turn(FVector(0, 1, 0)), Turn(FVector(0, 0, 1))), Near);
}

// Prepares a mover whose rotation will be applied to its polygons. A mover moves between several positions,
// its keys, and each key has a rotation. The polygons get the rotation of the first key. So the rotations of
// all keys become relative to the first one.
static void ApplyMoverTurn(AMover* Mover)
{
    const FRotator First = Mover->KeyTurns[0], Base = Mover->KeyBaseRot + First;
    for (FRotator& Turn : Mover->KeyTurns)
        Turn = GetTurn(Base, Mover->KeyBaseRot + Turn, Turn - First);
    Mover->KeyBaseRot = FRotator(0, 0, 0);
    Mover->MoveFromRot = Mover->KeyTurns[Mover->TargetKey];
    Mover->Rotation = Base;
}

static void ApplyTransform(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    FVector Pivot;
    const UBOOL HasPivot = Editor.Mouse->Pivot.IsPlaced() && Editor.Mouse->Pivot.Get(Pivot);
    const auto Apply = [](AActor* Actor)
    {
        if (!HasShape(Actor))
            return;
        ABrush* Brush = static_cast<ABrush*>(Actor);
        AMover* Mover = Cast<AMover>(Brush);
        if (Mover)
            ApplyMoverTurn(Mover);
        FModelCoords Coords;
        const FLOAT Orientation = Brush->BuildCoords(&Coords, nullptr);
        TArray<FPoly> Polys = Brush->Brush->Polys->PolyArray;
        for (FPoly& Poly : Polys)
            Poly.Transform(Coords, Brush->PrePivot, Brush->PrePivot, Orientation);
        Brush->BrushScale = Brush->OuterScale = GMath.UnitScale;
        Brush->Rotation = Mover ? Mover->MoveFromRot : FRotator(0, 0, 0);
        SetShape(Brush, Polys);
    };
    ChangeSelected(Editor, Apply);
    if (HasPivot)
        Editor.Mouse->Pivot.Place(Pivot);
}

// ---- Mover key positions -----------------------------------------------------------------------------------

static void ShowKey(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    INT Key = INDEX_NONE;
    Parse(Parms, TEXT("NUM="), Key);
    if (Key < 0 || Key >= INT(std::extent_v<decltype(AMover::KeyOffsets)>))
        appThrowf(TEXT("Movers have the keys 0 to 7"));
    UBOOL WasFound = 0;
    for (AActor* Actor : GetSelected(Editor.EditLevel))
        if (AMover* Mover = Cast<AMover>(Actor))
        {
            WasFound = 1;
            Mover->Modify();
            Mover->TargetKey = BYTE(Key);
            Mover->PostEditChange();
        }
    if (!WasFound)
        appThrowf(TEXT("No mover is selected. If the red brush covers it, click the same line again"));
}

// ---- Brush shapes and flags --------------------------------------------------------------------------------

static void GetBrush(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    ABrush *Brush = GetSelectedBrushes(Editor.EditLevel)(0), *Builder = Editor.EditLevel->Brush();
    Editor.CheckBrushFaces(Brush->Brush->Polys->PolyArray.Num());
    Builder->Modify();
    Builder->CopyPosRotScaleFrom(Brush);
    SetShape(Builder, Brush->Brush->Polys->PolyArray);
    Editor.EditState.ShapeClass = {};
}

static void PutBrush(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    ABrush* Builder = Editor.EditLevel->Brush();
    if (!HasShape(Builder))
        appThrowf(TEXT("The builder brush is empty"));
    for (ABrush* Brush : GetSelectedBrushes(Editor.EditLevel))
    {
        Brush->Modify();
        Brush->CopyPosRotScaleFrom(Builder);
        SetShape(Brush, GetTexturedPolys(Editor, Brush, Builder->Brush->Polys->PolyArray));
        Brush->PostEditMove();
        NoteActorChange(Editor, Brush);
    }
}

// Sets the flags and the operation (add or subtract) of the selected brushes. Removes cleared flags from the
// brushes' polygons, too.
static void SetBrushes(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    DWORD Clear = 0, Set = 0;
    INT Operation = 0;
    const UBOOL HasFlags = Parse(Parms, TEXT("CLEARFLAGS="), Clear) | Parse(Parms, TEXT("SETFLAGS="), Set),
                HasOperation = Parse(Parms, TEXT("CSGOPER="), Operation);
    if (!HasFlags && !HasOperation)
        appThrowf(TEXT("CLEARFLAGS=, SETFLAGS= or CSGOPER= is missing"));
    if (HasOperation && Operation != BRUSH_Add && Operation != BRUSH_Subtract)
        appThrowf(TEXT("CSGOPER is 1 to add, 2 to subtract"));
    for (ABrush* Brush : GetSelectedBrushes(Editor.EditLevel))
    {
        Brush->Modify();
        Brush->PolyFlags = (Brush->PolyFlags & ~Clear) | Set;
        if (HasOperation)
            Brush->BrushOperation = BYTE(Operation);
        TArray<FPoly> Polys = Brush->Brush->Polys->PolyArray;
        for (FPoly& Poly : Polys)
            Poly.PolyFlags &= ~Clear;
        SetShape(Brush, Polys);
        NoteActorChange(Editor, Brush);
    }
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("ACTOR RESET"), ResetActors, LevelCommand, TEXT("Reset Actors")},
    {TEXT("ACTOR MIRROR"), MirrorActors, LevelCommand, TEXT("Mirror Actors")},
    {TEXT("ACTOR APPLYTRANSFORM"), ApplyTransform, LevelCommand, TEXT("Transform Permanently")},
    {TEXT("ACTOR KEYFRAME"), ShowKey, LevelCommand, TEXT("Show Key")},
    {TEXT("MAP BRUSH GET"), GetBrush, LevelCommand, TEXT("Polygons to Brush")},
    {TEXT("MAP BRUSH PUT"), PutBrush, LevelCommand, TEXT("Polygons from Brush")},
    {TEXT("MAP SETBRUSH"), SetBrushes, LevelCommand, TEXT("Set Brushes")},
};
static const FEditorTables Tables(Commands);
