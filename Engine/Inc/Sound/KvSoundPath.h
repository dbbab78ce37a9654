#pragma once

#include "Actor/KvActor.h"

// Returns whether no wall is between a listener and an actor that makes a sound. No line reaches the middle of
// a gate, or of a machine that is half in the floor. Their sides count then: one of them must be in open space
// and have a clear line to the listener.
ENGINE_API UBOOL HasSoundPath(AActor* Source, const FVector& Listener, ESoundOcclusion Occlusion);
