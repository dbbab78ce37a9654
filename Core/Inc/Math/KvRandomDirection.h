#pragma once

#include "Core.h"

// Returns a unit vector, uniformly distributed over all directions.
inline FVector GetRandomDirection()
{
    FVector Direction(0.f);
    do
    {
        Direction.X = 2 * appFrand() - 1;
        Direction.Y = 2 * appFrand() - 1;
        Direction.Z = 2 * appFrand() - 1;
    } while (Direction.SizeSquared() > 1);
    return Direction.SafeNormal();
}
