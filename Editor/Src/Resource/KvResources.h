#pragma once
// Textures, sounds, songs, meshes and classes in open packages, by the names that lists and commands use.

#include "KvOpenPackages.h"

// Throws a message if there is no such class.
UClass* FindResourceClass(const FString& Name);

// Returns the objects of a class and its subclasses, sorted by name. Leaves out font pages: they are
// textures, but users never choose them.
TArray<UObject*> GetResources(const UClass* Class, const UPackage* Package = nullptr);

// Finds objects by name, which may include the group and package. The current texture comes first, as texture
// commands may leave out the package; then objects that are in no group.
TArray<UObject*> FindResources(const UEditorEngine& Editor, const UClass* Class, const FString& Name,
                               const UPackage* Package = nullptr);

// The first match, or null
template<class T>
T* FindResource(const UEditorEngine& Editor, const FString& Name, const UPackage* Package = nullptr)
{
    const TArray<UObject*> Found = FindResources(Editor, T::StaticClass(), Name, Package);
    return Found.Num() ? static_cast<T*>(Found(0)) : nullptr;
}

FString GetGroup(const UObject* Object); // empty: the object is in no group

// The songs in the folder that the game plays them from
TArray<FString> GetSongFiles();
UBOOL IsSongFile(const FString& Name);

const TArray<FMeshAnimSeq>& GetSequences(const UMesh* Mesh);
