#pragma once
// The moving-brush tracker, which adds movers to the level's BSP tree.

#include "KvEngineTypes.h"

// Keeps the polygons of all movers in the level's model, as additional nodes and surfaces. The destructor
// removes them. While a tracker exists, no other code may build or empty the model.
class ENGINE_API FMovingBrushTrackerBase
{
public:
    virtual ~FMovingBrushTrackerBase() noexcept(false) {}
    // updates the polygons of a mover that has moved; null updates all movers
    virtual void Update(AActor* Actor) = 0;
    // Removes a mover's polygons from the level's model. The next Update for this mover adds them again.
    virtual void Flush(AActor* Actor) = 0;
    virtual UBOOL IsMovingSurf(INT iSurf) = 0;
    virtual void CountBytes(FArchive& Ar) = 0;

    KV_OPERATOR_NEW
};

ENGINE_API FMovingBrushTrackerBase* GNewBrushTracker(ULevel* Level);
