#pragma once
// Finds textures, sounds, songs, meshes and classes in open packages by name. The name can include the
// object's package and group, as in "Walls.Stone.Brick".

#include "KvOpenPackages.h"

// Returns the objects of a class and its subclasses, sorted by name. Leaves out font pages: they are
// textures, but users never choose them.
TArray<UObject*> GetResources(const UClass* Class, const UPackage* Package = nullptr);

// Returns all objects with this name. The name can include the package and the group, as in
// "Walls.Stone.Brick". If it doesn't, several objects can have it, and most callers use the first one. So the
// list begins with the object that the user most likely means: the current texture, and then objects that are
// in no group.
TArray<UObject*> FindResources(const UEditorEngine& Editor, const UClass* Class, const FString& Name,
                               const UPackage* Package = nullptr);

// Returns the first match of FindResources, or null if there is none
template<class T>
T* FindResource(const UEditorEngine& Editor, const FString& Name, const UPackage* Package = nullptr)
{
    const TArray<UObject*> Found = FindResources(Editor, T::StaticClass(), Name, Package);
    return Found.Num() ? static_cast<T*>(Found(0)) : nullptr;
}

FString GetGroup(const UObject* Object); // returns an empty string if the object is in no group

// Returns the songs in the folder from which the game plays them
TArray<FString> GetSongFiles();
UBOOL IsSongFile(const FString& Name);

const TArray<FMeshAnimSeq>& GetSequences(const UMesh* Mesh);
