#pragma once
// Finds the actor, surface or hit proxy under the mouse in a view.

#include "KvEditorEngine.h"

// Passes a click to the hit proxy under the mouse.
void ClickProxy(UEditorEngine& Editor, FHitObserver& Observer, UViewport* Viewport, DWORD Buttons, FLOAT X,
                FLOAT Y);

// The actor or surface under the mouse, or neither. If the mouse is on a mover's surface, this is the mover
// itself, because the surfaces of movers have no lasting index.
struct FPicked
{
    AActor* Actor = nullptr;
    INT iSurf = INDEX_NONE;

    UBOOL IsNothing() const { return !Actor && iSurf == INDEX_NONE; }
};
FPicked Pick(UEditorEngine& Editor, UViewport* Viewport, FLOAT X, FLOAT Y);

// Finds the wall under the mouse in a perspective view. Returns 0 if there is none.
UBOOL FindWall(ULevel* Level, const UViewport* Viewport, FLOAT X, FLOAT Y, FVector& Point, FVector& Normal);

// Whether no wall is between the eye and a point. The point may itself be on a wall.
UBOOL IsInSight(const ULevel* Level, const FVector& Point, const FVector& Eye);
