#pragma once
// The clip plane, at which the editor cuts brushes.

#include "KvOutline.h"

// The clip plane is defined by three markers, or by two markers in an orthographic view and its view
// direction. Clipping removes the parts of brushes in front of the plane.
class FClipPlane
{
public:
    UBOOL Get(FPlane& Plane) const; // returns 0 if the clip markers define no plane

    // Adds a clip marker at Point and returns its index. The second parameter is the view direction of an
    // orthographic view, or zero for a perspective view. A fourth marker removes the first three and begins a
    // new plane. So does a third one in an orthographic view, if all three have the same depth there.
    INT AddMarker(const FVector& Point, const FVector& OrthoDirection);
    void MoveMarker(INT Index, const FVector& Point) { Markers(Index) = Point; }
    const TArray<FVector>& GetMarkers() const { return Markers; }
    void Flip() { IsFlipped = !IsFlipped; }
    void Clear();

    // Returns the brushes that clipping will cut: the selected ones, else the builder brush.
    static TArray<ABrush*> GetBrushes(ULevel* Level);
    void Draw(ULevel* Level, FSceneNode* Frame) const;

private:
    TArray<FVector> Markers;
    FVector OrthoDirection{0, 0, 0};
    UBOOL IsFlipped = 0;
};
