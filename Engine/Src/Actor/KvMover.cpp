// Movers: their keys, while a level is edited, loaded and lit.

#include "Actor/KvBrush.h"

void AMover::Spawned()
{
    guard(AMover::Spawned);
    Super::Spawned();
    KeyBase = Location;
    KeyBaseRot = Rotation;
    unguard;
}

// No mover stands at the saved place, so that the first use sees a change.
void AMover::PostLoad()
{
    guard(AMover::PostLoad);
    Super::PostLoad();
    SavedPos = FVector(-12345.f);
    SavedRot = FRotator(123, 456, 789);
    unguard;
}
