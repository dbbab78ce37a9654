// Copies actors by exporting them as text and importing it again. References between the copied actors
// thereby become references between the copies.

#include <algorithm>
#include <set>
#include <tuple>
#include "KvEditorCommand.h"
#include "../Level/KvLevelActors.h"
#include "../View/KvViewMouse.h"
#include "KvMapText.h"

using FOverlapKey = std::tuple<const UClass*, INT, INT, INT>;

// Returns a key that is equal for actors that hide each other in views: the class and the rounded centre.
// Brushes use the centre of their shape, because Location may be far from it.
static FOverlapKey GetOverlapKey(AActor* Actor, const FVector& Offset)
{
    FBox Box(Actor->Location, Actor->Location);
    if (HasShape(Actor))
    {
        Box = FBox(0);
        ForEachCorner(Actor, [&](const FVector& Corner) { Box += Corner; });
    }
    const FVector Point = (Box.Min + Box.Max) * 0.5f + Offset;
    return {Actor->GetClass(), appRound(Point.X), appRound(Point.Y), appRound(Point.Z)};
}

// Returns the offset by which to move new copies. It is zero unless a copy would hide an actor of the same
// class at the same point. Then it is as many grid steps sideways as needed. The height never changes, so
// that copies of actors on the ground stand on it, too. Outside the world, copies may hide each other: so far away, a
// grid step can be too small to change a coordinate.
static FVector FindCopyOffset(const UEditorEngine& Editor, const TArray<AActor*>& Copies)
{
    const std::set<AActor*> IsCopy(Copies.begin(), Copies.end());
    std::set<FOverlapKey> Taken;
    for (AActor* Actor : Editor.EditLevel->Actors)
        if (IsPlacedActor(Editor.EditLevel, Actor) && !IsCopy.count(Actor))
            Taken.insert(GetOverlapKey(Actor, FVector(0.f)));
    const FVector Step(Editor.DragGrid.X, Editor.DragGrid.Y, 0);
    constexpr FLOAT WorldSize = 65536;
    for (FVector Offset(0.f); Offset.X < WorldSize; Offset += Step)
        if (std::none_of(Copies.begin(), Copies.end(),
                         [&](AActor* Copy) { return Taken.count(GetOverlapKey(Copy, Offset)) != 0; }))
            return Offset;
    return FVector(0.f);
}

static void AddCopies(UEditorEngine& Editor, const FString& Text, FOutputDevice& Ar)
{
    const TArray<AActor*> Copies = AddMapActors(Editor, Text, TEXT("The clipboard"), Ar);
    const FVector Offset = FindCopyOffset(Editor, Copies);
    for (AActor* Copy : Copies)
        ShiftActor(Copy, Offset);
}

static void DuplicateActors(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    if (const TArray<AActor*> Selected = GetActorsToChange(Editor.EditLevel); Selected.Num())
        AddCopies(Editor, ExportActors(Selected), Ar);
}

static void Copy(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    if (const TArray<AActor*> Selected = GetActorsToChange(Editor.EditLevel); Selected.Num())
        appClipboardCopy(*ExportActors(Selected));
}

static void Cut(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Copy(Editor, Parms, Ar);
    DeleteSelected(Editor);
}

static void Paste(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    AddCopies(Editor, appClipboardPaste(), Ar);
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("ACTOR DUPLICATE"), DuplicateActors, LevelCommand, TEXT("Duplicate Actors")},
    {TEXT("DUPLICATE"), DuplicateActors, LevelCommand, TEXT("Duplicate Actors")},
    {TEXT("EDIT CUT"), Cut, LevelCommand, TEXT("Cut")},
    {TEXT("EDIT COPY"), Copy, COMMAND_NeedsLevel, nullptr},
    {TEXT("EDIT PASTE"), Paste, LevelCommand, TEXT("Paste")},
};
static const FEditorTables Tables(Commands);
