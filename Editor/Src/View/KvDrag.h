#pragma once
// What the mouse does in views while a button is held: a class for each kind of drag.

#include <optional>
#include "KvBrushCoords.h"
#include "KvSnap.h"
#include "KvViewMouse.h"

struct FDragStart
{
    UEditorEngine& Editor;
    UViewport* Viewport;
    FLOAT X, Y; // mouse position at which the button was pressed
    DWORD Keys;
};

// A mouse drag, from the first real movement to the release of the last button. It is one undo step, which is
// rolled back unless Finish is called. Move gets absolute mouse positions, so rounding errors don't add up.
class FDrag
{
public:
    explicit FDrag(const FDragStart& InStart,
                   const TCHAR* Change = nullptr); // name of the undo step; null if the drag needs none
    virtual ~FDrag();

    virtual void Move(FLOAT X, FLOAT Y, DWORD Keys) {}
    void Finish();
    virtual void Revert() {} // restores values that aren't recorded for undo, when the drag is cancelled

    // Called in place of Move while the view captures the mouse, which then has no position. DX and DY are
    // pixels.
    virtual void MoveRelative(DWORD Buttons, FLOAT DX, FLOAT DY) {}
    virtual void Tick(FLOAT DeltaSeconds) {}
    virtual UBOOL HandlesKeys() const { return 0; }

    virtual void Draw(FSceneNode* Frame) const {}          // draws the drag's marks, such as a rectangle
    virtual FString Describe() const { return FString(); } // the drag's result: a location, size or angle
    UBOOL IsIn(const UViewport* Viewport) const { return Viewport == Start.Viewport; }

protected:
    virtual void Complete() {} // called at the end of the drag, unless it is cancelled

    // Rolls back what the drag has changed so far. Call it at the start of a movement that is computed from the old state.
    void BeginAnew();
    void SetDraggedShape(ABrush* Brush, const TArray<FPoly>& Polys);

    // Returns how far the grabbed point has moved with the mouse. In orthographic views, the point moves
    // parallel to the picture, and with Shift along one axis only. In perspective views it moves
    // horizontally, and with Shift vertically.
    //
    // GetSnappedMovement returns the same movement, but lets the moved point snap to a corner of the level
    // that is close to it, or else to the grid. If no corner is close and the grid is switched off, the point
    // doesn't snap.
    FVector GetMovement(const FVector& GrabbedPoint, FLOAT X, FLOAT Y, DWORD Keys) const;
    FVector GetSnappedMovement(const FVector& GrabbedPoint, FLOAT X, FLOAT Y, DWORD Keys) const;

    const FSnap& GetSnap() const;

    const FDragStart Start;
    UEditorEngine& Editor;
    TArray<AActor*> Moving; // the dragged actors; the dragged point doesn't snap to their corners

private:
    const TCHAR* Change;               // name of the undo step; null if the drag has none, or has ended it
    mutable std::optional<FSnap> Snap; // finds the corners to snap to; created at the first movement
};

std::unique_ptr<FDrag> MakeDrag(const FDragStart& Start);

// These functions begin a drag. They return null if there is nothing to drag.
std::unique_ptr<FDrag> MakeMoveDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakeTurnDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakeScaleDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakeCornerDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakeClipDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakeTextureDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakeBoxSelectDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakeCameraDrag(const FDragStart& Start);
UBOOL IsFlyKey(EInputKey Key); // whether the key moves the camera while the right button is held

void AddClipMarker(UEditorEngine& Editor, const UViewport* Viewport, FLOAT X, FLOAT Y);
