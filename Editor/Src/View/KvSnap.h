#pragma once
// Finds where a dragged point lands: on a corner of the level that is close to it in the picture, or else on
// the grid.

#include <vector>
#include "KvViewMap.h"

class FSnap
{
public:
    // InMoving: the dragged actors. Points don't snap to their corners.
    FSnap(const UEditorEngine& InEditor, const UViewport* InViewport, const TArray<AActor*>& InMoving = {});

    // Returns the location to which a point snaps. Free is 1 for each world axis along which the point may
    // move to a corner; OnGrid is 1 for each axis that snaps to the grid.
    FVector SnapPoint(const FVector& Point, const FVector& Free, const FVector& OnGrid) const;

    UBOOL FindCorner(const FVector& Near, FVector& Found) const; // returns 0 if no corner is near

private:
    const UEditorEngine& Editor;
    const UViewport* Viewport;
    std::vector<FVector> Corners;
};
