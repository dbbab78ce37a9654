#include "Sound/KvSoundPath.h"
#include "Level/KvLevel.h"
#include "World/KvModel.h"

UBOOL HasSoundPath(AActor* Source, const FVector& Listener, ESoundOcclusion Occlusion)
{
    guard(HasSoundPath);
    ULevel* Level = Source->XLevel;
    const FVector& Location = Source->Location;
    if (Level->IsAudibleAt(Location, Listener, Source, Occlusion))
        return 1;
    // The location of a mover is its pivot, which is often a corner on the floor or at a wall.
    if (!Source->IsMovingBrush() && Level->Model->FastLineCheck(Location, Location))
        return 0;
    const FBox Box = Source->GetPrimitive()->GetCollisionBoundingBox(Source, 1).ExpandBy(1.f);
    for (const FVector& Corner : {Box.Min, Box.Max})
        for (INT Axis = 0; Axis < 3; Axis++)
        {
            FVector Side = (Box.Min + Box.Max) * 0.5f;
            Side.Component(Axis) = FVector(Corner).Component(Axis);
            if (Level->IsAudibleAt(Side, Listener, Source, Occlusion))
                return 1;
        }
    return 0;
    unguard;
}
