#pragma once
// Corners of brushes that the user has chosen with the mouse.

#include <functional>
#include "KvViewProjection.h"

class FCorners
{
public:
    explicit FCorners(UEditorEngine& InEditor) : Editor(InEditor), Chosen(Editor.EditState.Corners) {}

    const TArray<FBrushCorner>& Get() const { return Chosen; }
    UBOOL IsChosen(const ABrush* Brush, const FVector& Point) const;
    void Clear() { Chosen.Empty(); }

    // Removes chosen corners that no longer exist, or whose brush is no longer selected. Both can result from
    // commands.
    void Check();

    // Click and Grab choose the corner under the mouse; in orthographic views, together with all corners
    // behind it. They return 0 if there is no corner. If ExtendsSelection is set, Click toggles this corner and
    // keeps the others. If the corner is already chosen, Grab changes nothing.
    UBOOL Click(const FViewProjection& Projection, FLOAT X, FLOAT Y, UBOOL ExtendsSelection);
    UBOOL Grab(const FViewProjection& Projection, FLOAT X, FLOAT Y);
    // Adds corners to the chosen ones: all corners of selected brushes for which IsIn returns true. IsIn gets
    // the corner's location in world space.
    void Add(const std::function<UBOOL(const FVector& Point)>& IsIn);

private:
    TArray<FBrushCorner> Find(const FViewProjection& Projection, FLOAT X, FLOAT Y) const;

    UEditorEngine& Editor;
    TArray<FBrushCorner>& Chosen; // a part of the edit state, so undo and redo restore it
};
