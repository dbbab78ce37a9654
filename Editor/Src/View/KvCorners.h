#pragma once
// Corners of brushes, as the mouse chooses them.

#include <functional>
#include "KvViewMap.h"

// In the brush's own space: all polygons that meet there have it.
struct FBrushCorner
{
    ABrush* Brush;
    FVector Place;
};

class FCorners
{
public:
    explicit FCorners(UEditorEngine& InEditor) : Editor(InEditor) {}

    const TArray<FBrushCorner>& Get() const { return Chosen; }
    UBOOL IsChosen(const ABrush* Brush, const FVector& Place) const;
    void Clear() { Chosen.Empty(); }

    // Undo and commands change brushes and selection, too: leaves out what isn't there any more.
    void Check();

    // The corner under the mouse. In flat views it counts with all that lie behind it. 0: there is none.
    UBOOL Click(const FViewMap& Map, FLOAT X, FLOAT Y, UBOOL bMore); // bMore adds it, or takes it away
    UBOOL Hold(const FViewMap& Map, FLOAT X, FLOAT Y); // chooses it alone unless it is chosen already
    void Add(const std::function<UBOOL(const FVector& Place)>& IsIn); // of selected brushes
    void MoveTo(INT Index, const FVector& Place) { Chosen(Index).Place = Place; }

private:
    TArray<FBrushCorner> Find(const FViewMap& Map, FLOAT X, FLOAT Y) const;

    UEditorEngine& Editor;
    TArray<FBrushCorner> Chosen;
};
