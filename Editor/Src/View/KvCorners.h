#pragma once
// Corners of brushes that the user has chosen with the mouse.

#include <functional>
#include "KvViewMap.h"

// A corner in the brush's own space. All polygons that meet there share it.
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
    void Clear() { Chosen.Empty(); }

    // Drops corners that no longer exist, or whose brush isn't selected any more. Undo and commands can
    // change both.
    void Check();

    // Choose the corner under the mouse; in flat views, together with all corners behind it. Return 0 if
    // there is no corner.
    UBOOL Click(const FViewMap& Map, FLOAT X, FLOAT Y, UBOOL bMore); // bMore adds the corner, or removes it
    UBOOL Hold(const FViewMap& Map, FLOAT X, FLOAT Y); // keeps all chosen corners if it is one of them
    void Add(const std::function<UBOOL(const FVector& Point)>& IsIn); // adds corners of selected brushes
    void MoveTo(INT Index, const FVector& Point) { Chosen(Index).Location = Point; }

private:
    TArray<FBrushCorner> Find(const FViewMap& Map, FLOAT X, FLOAT Y) const;

    UEditorEngine& Editor;
    TArray<FBrushCorner> Chosen;
};
