// Operations of the main window's menus on the model of a single brush. Each call is an undo step, unless the
// window has begun a change around several calls.

#include "../Level/KvLevelActors.h"
#include "KvEditorCommand.h"
#include "KvFaces.h"

static ABrush* FindOwner(ULevel* Level, const UModel* Model)
{
    for (AActor* Actor : Level->Actors)
        if (Actor && Actor->Brush == Model)
            return Cast<ABrush>(Actor);
    return nullptr;
}

template<class T>
static void ChangeFaces(UEditorEngine& Editor, UModel* Model, const TCHAR* Change, const T& ChangePolys)
{
    ABrush* Brush = Model ? FindOwner(Editor.EditLevel, Model) : nullptr;
    if (!Brush || !Model->Polys)
        return;
    TArray<FPoly> Polys = Model->Polys->PolyArray;
    const INT Num = Polys.Num();
    ChangePolys(Polys);
    if (Polys.Num() == Num)
        return;
    FUndoStep Step(Editor.UndoTracker, Change);
    SetShape(Brush, Polys);
    NoteActorChange(Editor, Brush);
    Step.Keep();
}

void UEditorEngine::ModelMergeFaces(UModel* Model, UBOOL bSameLook, UBOOL bRecord)
{
    guard(UEditorEngine::ModelMergeFaces);
    ChangeFaces(*this, Model, TEXT("Merge Faces"), MergeFaces);
    unguard;
}

void UEditorEngine::ModelSeparateFaces(UModel* Model)
{
    guard(UEditorEngine::ModelSeparateFaces);
    ChangeFaces(*this, Model, TEXT("Separate Faces"), SeparateFaces);
    unguard;
}

// Does nothing, like ModelRefresh and ModelBuildPolys below. The menu command "Show Polys" calls these three
// functions before ModelPrepareMover. The calls have no effect, because ModelPrepareMover builds the whole
// model of the mover by itself.
void UEditorEngine::ModelBuild(UModel* Model, INT Effort, INT Balance, UBOOL bZones, INT PortalBias) {}

void UEditorEngine::ModelRefresh(UModel* Model, UBOOL bRecord) {}

void UEditorEngine::ModelBuildPolys(UModel* Model) {}

void UEditorEngine::ModelPrepareMover(AActor* Mover, UModel* LevelModel, UBOOL bMoves, UBOOL bBuild,
                                      UBOOL bLight, UBOOL bRecord)
{
    guard(UEditorEngine::ModelPrepareMover);
    if (!Mover->IsMovingBrush() || !Mover->Brush->Polys)
        return;
    FUndoStep Step(UndoTracker, TEXT("Show Polys"));
    BuildMover(static_cast<ABrush*>(Mover));
    NoteActorChange(*this, Mover);
    Step.Keep();
    unguard;
}
