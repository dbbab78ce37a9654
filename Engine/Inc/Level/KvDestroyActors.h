#pragma once

#include "Level/KvLevel.h"

// Destroys all actors of a list. In the editor, this searches the level only once for references to them;
// ULevel::DestroyActor searches it once for each actor.
ENGINE_API void DestroyActors(ULevel* Level, const TArray<AActor*>& List);
