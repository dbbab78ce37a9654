#pragma once
// Keeps moving brushes filed into the level's geometry.

#include "KvEngineTypes.h"

// While it lives, the polygons of every moving brush stand in the level's model as further nodes and surfaces; deleting it
// takes them out again. Nothing else may build or empty the model meanwhile.
class ENGINE_API FMovingBrushTrackerBase
{
public:
    virtual ~FMovingBrushTrackerBase() noexcept(false) {}
    virtual void Update(AActor* Actor) = 0; // files a mover again that has moved, or all when it is no mover
    virtual void Flush(AActor* Actor) = 0;  // takes a mover out until its next update
    virtual UBOOL IsMovingSurf(INT iSurf) = 0;
    virtual void CountBytes(FArchive& Ar) = 0;

    KV_OPERATOR_NEW
};

ENGINE_API FMovingBrushTrackerBase* GNewBrushTracker(ULevel* Level);
