#pragma once

#include "Core.h"

// Returns a unit vector, uniformly distributed over all directions.
inline FVector GetRandomDirection()
{
    FVector Way(0.f);
    do
    {
        Way.X = 2 * appFrand() - 1;
        Way.Y = 2 * appFrand() - 1;
        Way.Z = 2 * appFrand() - 1;
    } while (Way.SizeSquared() > 1);
    return Way.SafeNormal();
}
