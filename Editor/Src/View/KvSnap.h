#pragma once
// Where something lands that the mouse moves: on a corner of the level near it in the picture, else on the grid.

#include <vector>
#include "KvViewMap.h"

class FSnap
{
public:
    // Nothing lands on corners of what moves itself.
    FSnap(const UEditorEngine& InEditor, const UViewport* InViewport, const TArray<AActor*>& InMoving = {});

    // Free has a 1 for each of the world's axes along which the place may move, OnGrid for those that have a grid.
    FVector Land(const FVector& Place, const FVector& Free, const FVector& OnGrid) const;

    UBOOL FindCorner(const FVector& Near, FVector& Found) const; // 0: there is none

private:
    const UEditorEngine& Editor;
    const UViewport* Viewport;
    std::vector<FVector> Corners;
};

// Sums and products of places on the grid are a little beside it. What is as near to a 64th as that is meant to be one.
FVector Tidy(const FVector& Place);
