#pragma once
// What the actors of a map text have with each other, and with what is loaded.

#include "KvLevelBuilder.h"

// The actors that a text made, by the names that they have there: in the level a taken name is somebody else's.
using FTextActors = TMap<FString, AActor*>;

// Looks for an object that a text names. One with a path is loaded if need be.
UObject* FindByText(UClass* Class, const FString& Name);

// The value with its references, Class'Path', as they hold in the level. Actors of the text come first; one that is neither
// there nor in the level is None.
FString ResolveReferences(ULevel* Level, const FTextActors& Actors, const FString& Value);

// Actors find each other by tags, too. Where new ones do so with a tag that the level has already, it becomes another one:
// each copy of a lift follows its own trigger.
void PartTags(ULevel* Level, const TArray<AActor*>& NewActors);
