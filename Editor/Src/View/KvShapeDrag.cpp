/*
 * Writes trial shapes straight into the brushes during a drag, and puts the saved old ones back
 * before the result is recorded or the drag is dropped.
 */
#include "KvShapeDrag.h"

// Must run before the brush's first Show, because ShowOld restores what is copied here.
void FShapeDrag::AddBrush(ABrush* Brush)
{
    const UModel* Model = Brush->Brush;
    Shapes.push_back({Brush, Model->Polys->PolyArray, Model->BoundingBox, Model->BoundingSphere});
    Moving.AddItem(Brush);
}

void FShapeDrag::Show(const FShape& Shape, const TArray<FPoly>& Polys)
{
    const TScopedValue<FTransactionBase*> NoUndo(GUndo, nullptr);
    Shape.Brush->Brush->Polys->PolyArray = Polys;
    Shape.Brush->Brush->BuildBound();
    bShown = 1;
}

void FShapeDrag::ShowOld()
{
    // Clearing the flag makes a second call, such as the destructor's after Complete, do nothing.
    if (!std::exchange(bShown, 0))
        return;
    const TScopedValue<FTransactionBase*> NoUndo(GUndo, nullptr);
    for (const FShape& Shape : Shapes)
    {
        UModel* Model = Shape.Brush->Brush;
        Model->Polys->PolyArray = Shape.Polys;
        Model->BoundingBox = Shape.Box;
        Model->BoundingSphere = Shape.Sphere;
    }
}

void FShapeDrag::Complete()
{
    if (!bShown)
        return;
    // Copied first, because ShowOld overwrites these polygons.
    std::vector<TArray<FPoly>> New;
    for (const FShape& Shape : Shapes)
        New.push_back(Shape.Brush->Brush->Polys->PolyArray);
    // Otherwise undo would return to the trial shapes.
    ShowOld();
    for (size_t i = 0; i < Shapes.size(); i++)
    {
        SetShape(Shapes[i].Brush, New[i]);
        NoteActorChange(Editor, Shapes[i].Brush);
    }
}
