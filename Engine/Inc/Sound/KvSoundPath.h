#pragma once

#include "Actor/KvActor.h"

// Returns whether a listener hears an actor's sound without a wall between them. The middle of a gate, or of a
// machine that is half in the floor, is in solid space, where no line gets to. For such an actor, a clear line from
// one of its sides is enough.
ENGINE_API UBOOL HasSoundPath(AActor* Source, const FVector& Listener, ESoundOcclusion Occlusion);
