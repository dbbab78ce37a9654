#pragma once
#include "KvDrag.h"

// A mouse drag that moves or rotates the selected actors
class FActorDrag : public FDrag
{
public:
    FActorDrag(const FDragStart& InStart, const TCHAR* Change);

protected:
    struct FOldState
    {
        AActor* Actor;
        FVector Location;
        FRotator Rotation;
        FBuildInputs Inputs;
    };
    std::vector<FOldState> OldStates;

    // The point that the drag snaps to the grid. It belongs to the actor that was closest to the mouse when the
    // drag began: a corner of a brush, or the location of another actor.
    FVector GrabbedPoint{0, 0, 0};
    // Index of the dragged actor that was closest to the mouse when the drag began. The list OldStates
    // contains all dragged actors.
    INT iGrabbed = INDEX_NONE;

    UBOOL Record(); // call before each movement: the first call records the actors for undo, and returns 1
    void UpdateMovedActors(); // notifies the moved actors and updates their zones; call after each movement
    void Complete() override;

private:
    void KeepCornersOnGrid();

    UBOOL bRecorded = 0;
};
