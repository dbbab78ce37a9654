#pragma once
// Connects actors that are created from a text. The text refers to actors by their names and tags. If the
// level already contains the same names or tags, the new actors get other ones, and the references to them
// are changed accordingly.

#include "KvLevelBuilder.h"

// The actors created from a text, by their names in the text. An actor may have another name in the level, if
// its own was taken.
using FTextActors = TMap<FString, AActor*>;

// Finds an object by name. If the name is a path, loads the object if necessary.
UObject* FindByText(UClass* Class, const FString& Name);

// Finds the object of a reference in the text; see FFindTypedObject. If the reference names an actor, first searches
// Actors, which contains the actors that were created from the same text, then the other actors of the level. Object
// stays null if there is no such actor.
UBOOL FindReferenced(ULevel* Level, const FTextActors& Actors, UClass* Class, const FString& Path,
                     UObject*& Object);

// Renames the tags that connect the new actors with each other, if the level already contains the same tags.
// For example, if a lift is copied together with its trigger, each trigger moves only its own lift.
void MakeTagsUnique(ULevel* Level, const TArray<AActor*>& NewActors);
