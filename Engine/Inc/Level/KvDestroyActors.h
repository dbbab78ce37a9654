#pragma once

#include "Level/KvLevel.h"

// Destroys all actors of a list. In the editor this takes one pass over the level, where ULevel::DestroyActor takes one for each.
ENGINE_API void DestroyActors(ULevel* Level, const TArray<AActor*>& List);
