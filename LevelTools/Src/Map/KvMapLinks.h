#pragma once
// Resolves the references and tags between the actors of a map text.

#include "KvLevelBuilder.h"

// The actors created from a text, by their names in the text. An actor may have another name in the level, if
// its own was taken.
using FTextActors = TMap<FString, AActor*>;

// Finds an object by name. If the name is a path, loads the object if necessary.
UObject* FindByText(UClass* Class, const FString& Name);

// Replaces references (Class'Path') in a value by the full paths of their objects. Actors of the text are
// preferred. References to actors that are neither in the text nor in the level become None.
FString ResolveReferences(ULevel* Level, const FTextActors& Actors, const FString& Value);

// Renames tags that connect the new actors if the level already uses them. So each copy of a lift reacts only
// to its own trigger.
void MakeTagsUnique(ULevel* Level, const TArray<AActor*>& NewActors);
