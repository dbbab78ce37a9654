/*
 * Finds the point about which the selection turns, and remembers it relative to one selected
 * actor. Keep stores the point and the selection's middle in the coordinates of the first selected
 * actor. Get converts them back to the world, so the point follows that actor, and otherwise
 * derives a point from the bounding box.
 */
#include "KvPivot.h"
#include "KvBrushCoords.h"
#include "KvOutline.h"

// The coordinates of a brush are those of its polygons. So they keep their place in the world when only its
// Location changes to another point of the brush.
static FVector ToOwn(AActor* Actor, const FVector& Point)
{
    if (HasShape(Actor))
        return FBrushCoords(static_cast<ABrush*>(Actor)).ToBrush(Point);
    return (Point - Actor->Location).TransformVectorBy(GMath.UnitCoords / Actor->Rotation);
}
static FVector ToWorld(AActor* Actor, const FVector& Point)
{
    if (HasShape(Actor))
        return FixRounding(FBrushCoords(static_cast<ABrush*>(Actor)).ToWorld(Point));
    return FixRounding(Actor->Location + Point.TransformVectorFrom(GMath.UnitCoords / Actor->Rotation));
}

void FPivot::Place(const FVector& Point)
{
    HasPlace = 1;
    Keep(Point);
}

void FPivot::ForgetPlaced()
{
    // A point that was kept after a rotation, but not placed, survives this call.
    if (std::exchange(HasPlace, 0))
        Anchor = nullptr;
}

void FPivot::ForgetLevel()
{
    HasPlace = 0;
    Anchor = nullptr;
}

void FPivot::Keep(const FVector& Point)
{
    const TArray<AActor*> Selected = GetSelected(Editor.EditLevel);
    Anchor = nullptr;
    if (!Selected.Num())
        return;
    const FBox Box = GetBox(Selected);
    Anchor = Selected(0);
    Own = ToOwn(Selected(0), Point);
    OwnMiddle = ToOwn(Selected(0), (Box.Min + Box.Max) * 0.5f);
}

UBOOL FPivot::Get(FVector& Pivot) const
{
    const TArray<AActor*> Selected = GetSelected(Editor.EditLevel);
    const FBox Box = GetBox(Selected);
    const FVector Middle = (Box.Min + Box.Max) * 0.5f;
    UBOOL HasBrush = 0;
    for (AActor* Actor : Selected)
    {
        HasBrush |= HasShape(Actor);
        constexpr FLOAT Tolerance = 0.01f;
        // A placed pivot holds while its actor is selected. A kept one also requires an unchanged
        // middle, so changing the selection usually discards it.
        if (Actor == Anchor && (HasPlace || (ToWorld(Actor, OwnMiddle) - Middle).Size() < Tolerance))
        {
            Pivot = ToWorld(Actor, Own);
            return 1;
        }
    }
    // With a grid of 16, a middle at 20 gives 16.
    Pivot = HasBrush && (Editor.SnapFlags & SNAP_Grid) ? Middle.GridSnap(Editor.DragGrid) : Middle;
    return Box.IsValid;
}

UBOOL FPivot::GetForMirror(FVector& Pivot) const
{
    if (HasPlace)
        return Get(Pivot);
    const FBox Box = GetBox(GetSelected(Editor.EditLevel));
    Pivot = (Box.Min + Box.Max) * 0.5f;
    return Box.IsValid;
}
