#pragma once
// What the mouse does in views while a button is held: a class for each kind of drag.

#include <optional>
#include "KvSnap.h"
#include "KvViewMouse.h"

struct FDragStart
{
    UEditorEngine& Editor;
    UViewport* Viewport;
    FLOAT X, Y; // where the button was pressed
    DWORD Keys;
};

// One drag, from the first real movement to the last release. It is one change of the level, which is taken back unless the
// drag is finished. Moves tell the mouse's place, so rounding never adds up.
class FDrag
{
public:
    explicit FDrag(const FDragStart& InStart,
                   const TCHAR* Change = nullptr); // null: the level stays as it is
    virtual ~FDrag();

    virtual void Move(FLOAT X, FLOAT Y, DWORD Keys) {}
    void Finish();
    virtual void TakeBack() {} // what isn't part of the change: the destructor takes that back

    // The camera looks around while the view holds the mouse: that has no place then, only a way.
    virtual void Travel(DWORD Buttons, FLOAT DX, FLOAT DY) {}
    virtual void Tick(FLOAT DeltaSeconds) {}
    virtual UBOOL TakesKeys() const { return 0; }

    virtual void Draw(FSceneNode* Frame) const {}          // in every view
    virtual FString Describe() const { return FString(); } // the place, size or angle that results
    UBOOL IsIn(const UViewport* Viewport) const { return Viewport == Start.Viewport; }

protected:
    virtual void Complete() {} // what is too slow for each movement, such as building the level

    // How far a point of the world goes with the mouse: in the picture's plane, in views with depth along the ground. With Shift
    // in one direction only, or up and down.
    FVector GetWay(const FVector& Held, FLOAT X, FLOAT Y, DWORD Keys) const;
    FVector GetSnappedWay(const FVector& Held, FLOAT X, FLOAT Y,
                          DWORD Keys) const; // so that it lands where it should

    const FSnap& GetSnap() const;

    const FDragStart Start;
    UEditorEngine& Editor;
    TArray<AActor*> Moving; // nothing lands on their corners

private:
    UBOOL bChanges;
    mutable std::optional<FSnap> Snap; // made for the first movement
};

std::unique_ptr<FDrag> MakeDrag(const FDragStart& Start);

// Null: nothing there can be dragged.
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
