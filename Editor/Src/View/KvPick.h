#pragma once
// What lies under the mouse.

#include "KvEditorEngine.h"

// Hands a click to the proxy of what lies there.
void ClickProxy(UEditorEngine& Editor, FHitObserver& Observer, UViewport* Viewport, DWORD Buttons, FLOAT X,
                FLOAT Y);

// An actor, a surface or neither. Movers' surfaces have no numbers: they count as the mover.
struct FPicked
{
    AActor* Actor = nullptr;
    INT iSurf = INDEX_NONE;

    UBOOL IsNothing() const { return !Actor && iSurf == INDEX_NONE; }
};
FPicked Pick(UEditorEngine& Editor, UViewport* Viewport, FLOAT X, FLOAT Y);

// Where the eye meets the level's walls in a view with depth. 0: nowhere.
UBOOL FindWall(ULevel* Level, const UViewport* Viewport, FLOAT X, FLOAT Y, FVector& Place, FVector& Normal);

// Whether no wall stands between the eye and a place, which may be part of a wall itself
UBOOL IsInSight(const ULevel* Level, const FVector& Place, const FVector& Eye);
