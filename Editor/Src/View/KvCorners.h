#pragma once
// Corners of brushes that the user has chosen with the mouse.

#include <functional>
#include <vector>
#include "KvViewProjection.h"

// A corner of a brush, with its location in the brush's own space. All polygons that meet there share the
// corner.
struct FBrushCorner
{
    ABrush* Brush;
    FVector Location;
};

class FCorners
{
public:
    explicit FCorners(UEditorEngine& InEditor) : Editor(InEditor) {}

    const TArray<FBrushCorner>& Get() const { return Chosen; }
    UBOOL IsChosen(const ABrush* Brush, const FVector& Point) const;
    void Clear() { Choose({}); }

    // Removes chosen corners that no longer exist, or whose brush is no longer selected. Both can result from
    // undo and commands. But if undo or redo has only moved them, they stay chosen.
    void Check();

    // Click and Grab choose the corner under the mouse; in orthographic views, together with all corners
    // behind it. They return 0 if there is no corner. If bExtend is set, Click toggles this corner and keeps
    // the others. If the corner is already chosen, Grab changes nothing.
    UBOOL Click(const FViewProjection& Projection, FLOAT X, FLOAT Y, UBOOL bExtend);
    UBOOL Grab(const FViewProjection& Projection, FLOAT X, FLOAT Y);
    // Adds corners to the chosen ones: all corners of selected brushes for which IsIn returns true. IsIn gets
    // the corner's location in world space.
    void Add(const std::function<UBOOL(const FVector& Point)>& IsIn);
    void BeginDrag() { Moved.push_back(Chosen); } // call before moving the chosen corners
    void MoveTo(INT Index, const FVector& Point) { Chosen(Index).Location = Point; }

private:
    TArray<FBrushCorner> Find(const FViewProjection& Projection, FLOAT X, FLOAT Y) const;
    void Choose(const TArray<FBrushCorner>& Corners);

    UEditorEngine& Editor;
    TArray<FBrushCorner> Chosen;
    // The chosen corners at their other locations, before each drag or after it. Undo and redo can take them there.
    std::vector<TArray<FBrushCorner>> Moved;
};
