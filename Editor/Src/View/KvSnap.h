#pragma once
// Finds where a dragged point lands: on a corner of the level that is close to it in the picture, or else on
// the grid.

#include <vector>
#include "KvViewMap.h"

class FSnap
{
public:
    // Corners of moving brushes are left out.
    FSnap(const UEditorEngine& InEditor, const UViewport* InViewport, const TArray<AActor*>& InMoving = {});

    // Returns the place where a point lands. Free has a 1 for each world axis along which the point may move
    // to a corner, OnGrid for each axis that snaps to the grid.
    FVector Land(const FVector& Point, const FVector& Free, const FVector& OnGrid) const;

    UBOOL FindCorner(const FVector& Near, FVector& Found) const; // returns 0 if there is none

private:
    const UEditorEngine& Editor;
    const UViewport* Viewport;
    std::vector<FVector> Corners;
};
