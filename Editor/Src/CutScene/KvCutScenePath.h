#pragma once
// The path of a cut scene's camera, as the game plays it.

#include "Actor/KvKeypoint.h"
#include "KvEditorEngine.h"

// Returns the interpolation points with this Tag, sorted by PointNumber, up to the first gap in the numbers
TArray<AInterpolationPoint*> FindCutScenePoints(const ULevel* Level, FName Tag);

struct FCutScenePath
{
    TArray<FPosition> Positions; // positions of the cut scene's camera, one for each hundredth of a second
    FLOAT Length = 0;            // length of the camera's path in world units

    FCutScenePath() = default;
    explicit FCutScenePath(const TArray<AInterpolationPoint*>& Points);
    // Returns the camera position at a distance from the path's start, in world units
    FPosition FindPosition(FLOAT Distance) const;

private:
    void RecordMovement(const TArray<AInterpolationPoint*>& Points);
};
