#pragma once
// Where a cut scene leads, as the game rides along it.

#include "Actor/KvKeypoint.h"
#include "KvEditorEngine.h"

// Those of one Tag by their numbers, up to the first gap
TArray<AInterpolationPoint*> FindCutScenePoints(const ULevel* Level, FName Tag);

struct FCutScenePath
{
    TArray<FPosition> Positions; // one for each hundredth of a second
    FLOAT Length = 0;            // in world units

    FCutScenePath() = default;
    explicit FCutScenePath(const TArray<AInterpolationPoint*>& Points);
    FPosition FindPlace(FLOAT Distance) const; // from the start

private:
    void RecordRide(const TArray<AInterpolationPoint*>& Points);
};
