#pragma once
// The plane at which brushes are cut.

#include "KvOutline.h"

// Two markers from flat views and the direction into their picture, or three markers. What lies in front of it goes.
class FClipPlane
{
public:
    UBOOL Get(FPlane& Plane) const; // 0: there is none yet

    // Into is the direction into the picture; none in views with depth. A fourth marker begins anew.
    INT AddMarker(const FVector& Place, const FVector& Into);
    void MoveMarker(INT Index, const FVector& Place) { Markers(Index) = Place; }
    const TArray<FVector>& GetMarkers() const { return Markers; }
    void Flip() { bFlipped = !bFlipped; }
    void Clear();

    static TArray<ABrush*> GetBrushes(ULevel* Level); // which are cut: selected ones, else the builder brush
    void Draw(ULevel* Level, FSceneNode* Frame) const;

private:
    TArray<FVector> Markers;
    FVector Into{0, 0, 0};
    UBOOL bFlipped = 0;
};
