#pragma once
// Adds moving brushes to the level's BSP tree.

#include "KvEngineTypes.h"

// For its lifetime, the polygons of all moving brushes are in the level's model, as additional nodes and
// surfaces; the destructor removes them. Meanwhile, nothing else may build or empty the model.
class ENGINE_API FMovingBrushTrackerBase
{
public:
    virtual ~FMovingBrushTrackerBase() noexcept(false) {}
    virtual void Update(AActor* Actor) = 0; // updates a mover that has moved, or all movers if Actor is none
    virtual void Flush(AActor* Actor) = 0;  // removes a mover until its next update
    virtual UBOOL IsMovingSurf(INT iSurf) = 0;
    virtual void CountBytes(FArchive& Ar) = 0;

    KV_OPERATOR_NEW
};

ENGINE_API FMovingBrushTrackerBase* GNewBrushTracker(ULevel* Level);
