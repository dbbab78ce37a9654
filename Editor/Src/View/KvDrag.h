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
    FLOAT X, Y; // where the button was pressed
    DWORD Keys;
};

// A drag, from the first real movement to the release of the last button. It is one undo step, which is taken
// back unless Finish is called. Move gets absolute mouse positions, so rounding errors don't add up.
class FDrag
{
public:
    explicit FDrag(const FDragStart& InStart,
                   const TCHAR* Change = nullptr); // null: the drag doesn't change the level
    virtual ~FDrag();

    virtual void Move(FLOAT X, FLOAT Y, DWORD Keys) {}
    void Finish();
    virtual void TakeBack() {} // restores what undo doesn't; the destructor takes the undo step back

    // Called in place of Move while the view captures the mouse, which then has no position. DX and DY are
    // pixels.
    virtual void Travel(DWORD Buttons, FLOAT DX, FLOAT DY) {}
    virtual void Tick(FLOAT DeltaSeconds) {}
    virtual UBOOL TakesKeys() const { return 0; }

    virtual void Draw(FSceneNode* Frame) const {}          // called for every view
    virtual FString Describe() const { return FString(); } // the place, size or angle that results
    UBOOL IsIn(const UViewport* Viewport) const { return Viewport == Start.Viewport; }

protected:
    virtual void Complete() {} // does what is too slow for each movement, such as building the level

    // How far the held point moves with the mouse. In flat views it moves parallel to the picture, and with
    // Shift along one axis only. In perspective views it moves horizontally, and with Shift vertically.
    FVector GetWay(const FVector& Held, FLOAT X, FLOAT Y, DWORD Keys) const;
    FVector GetSnappedWay(const FVector& Held, FLOAT X, FLOAT Y,
                          DWORD Keys) const; // lands on a corner or on the grid

    const FSnap& GetSnap() const;

    const FDragStart Start;
    UEditorEngine& Editor;
    TArray<AActor*> Moving; // never snap to their own corners

private:
    UBOOL bChanges;
    mutable std::optional<FSnap> Snap; // made at the first movement
};

std::unique_ptr<FDrag> MakeDrag(const FDragStart& Start);

// Return null if there is nothing to drag.
std::unique_ptr<FDrag> MakeMoveDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakeTurnDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakePullDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakeCornerDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakeClipDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakeTextureDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakeFrameDrag(const FDragStart& Start);
std::unique_ptr<FDrag> MakeCameraDrag(const FDragStart& Start);
UBOOL IsFlyKey(EInputKey Key); // moves the camera while the right button is held

void AddClipMarker(UEditorEngine& Editor, const UViewport* Viewport, FLOAT X, FLOAT Y);
