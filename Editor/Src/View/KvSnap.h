#pragma once
// Finds where a dragged point lands: on a corner of the level that is close to it in the picture, or else on
// the grid.

#include <set>
#include <vector>
#include "KvViewProjection.h"

class FSnap
{
public:
    // InMoving: the dragged actors. Points don't snap to their corners.
    FSnap(const UEditorEngine& InEditor, const UViewport* InViewport, const TArray<AActor*>& InMoving = {});

    // Returns the location to which a point snaps. If a corner of the level is close to the point in the
    // picture, the point takes over the corner's coordinates, but only on the axes where Free is 1. If no
    // corner is close and the grid is switched on, the point's coordinates are rounded to the grid, but only
    // on the axes where OnGrid is 1. All other coordinates stay the same.
    FVector SnapPoint(const FVector& Point, const FVector& Free, const FVector& OnGrid) const;

    UBOOL FindCorner(const FVector& Near, FVector& Found) const; // returns 0 if no corner is near

private:
    UBOOL IsCorner(const FVector& Point) const;

    const UEditorEngine& Editor;
    const UViewport* Viewport;
    const std::set<const AActor*> Moving;
    std::vector<FVector> Vertices; // of the level's BSP nodes
};
