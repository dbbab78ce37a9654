// Operations of the main window's menus on the faces of a single brush. Each call is an undo step, unless it is
// part of the caller's step.

#include "../Level/KvLevelActors.h"
#include "KvEditorCommand.h"
#include "KvFaces.h"

// Replaces the faces of a brush by those that ChangePolys makes of them. If their number stays the same, does
// so only if AlwaysReplaces is set.
static void ChangeFaces(UEditorEngine& Editor, ABrush* Brush, const TCHAR* Change,
                        void (*ChangePolys)(TArray<FPoly>& Polys), UBOOL AlwaysReplaces = 0)
{
    if (!Brush->Brush || !Brush->Brush->Polys)
        return;
    TArray<FPoly> Polys = Brush->Brush->Polys->PolyArray;
    ChangePolys(Polys);
    if (!AlwaysReplaces && Polys.Num() == Brush->Brush->Polys->PolyArray.Num())
        return;
    FUndoStep Step(Editor.UndoTracker, Change);
    SetShape(Brush, Polys);
    NoteActorChange(Editor, Brush);
    Step.Keep();
}

void UEditorEngine::ModelMergeFaces(ABrush* Brush)
{
    guard(UEditorEngine::ModelMergeFaces);
    ChangeFaces(*this, Brush, TEXT("Merge Faces"), MergeFaces);
    unguard;
}

void UEditorEngine::ModelSeparateFaces(ABrush* Brush)
{
    guard(UEditorEngine::ModelSeparateFaces);
    ChangeFaces(*this, Brush, TEXT("Separate Faces"), SeparateFaces);
    unguard;
}

void UEditorEngine::ModelPrepareMover(ABrush* Mover)
{
    guard(UEditorEngine::ModelPrepareMover);
    ChangeFaces(*this, Mover, TEXT("Show Polys"), MergeFaces, 1);
    unguard;
}
