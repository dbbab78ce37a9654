#pragma once
#include "KvEditorEngine.h"

// The point about which the selection rotates, scales and is mirrored. It is in the middle of the selection,
// unless the user has placed it elsewhere. A placed pivot belongs to the selection, and moves with it.
class FPivot
{
public:
    explicit FPivot(UEditorEngine& InEditor) : Editor(InEditor) {}

    void Place(const FVector& Point);
    void ForgetPlaced();
    void ForgetLevel(); // call this before the level's actors are destroyed
    UBOOL IsPlaced() const { return HasPlace; }

    // These functions return 0 if nothing is selected. Get returns a point of the grid for brushes, so that
    // their corners stay on the grid when they are rotated by 90 degrees. Mirroring keeps the corners on the
    // grid anyway, so GetForMirror returns the exact middle.
    UBOOL Get(FVector& Pivot) const;
    UBOOL GetForMirror(FVector& Pivot) const;

    // Call this after the selection has been rotated about a point. The next rotation uses the same point, or
    // rotating a brush back would move it: the grid point next to its middle may be another one now.
    void Keep(const FVector& Point);

private:
    UEditorEngine& Editor;
    UBOOL HasPlace = 0;

    // The pivot and the selection's middle, in the coordinates of a selected actor. If this actor is no longer
    // selected, they are invalid.
    const AActor* Anchor = nullptr;
    FVector Own{0, 0, 0}, OwnMiddle{0, 0, 0};
};
