/*
 * Computes a box from the corners of brushes and the locations of other actors.
 */
#include "KvOutline.h"

FBox GetBox(const TArray<AActor*>& Actors)
{
    FBox Box(0);
    for (AActor* Actor : Actors)
        if (HasShape(Actor))
            ForEachCorner(Actor, [&](const FVector& Corner) { Box += Corner; });
        else
            Box += Actor->Location;
    return Box;
}
