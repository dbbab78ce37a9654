#pragma once
// Textures, sounds, songs, meshes and classes in open packages, by the names that lists and commands use.

#include "KvOpenPackages.h"

// Throws a message for a name that is no class.
UClass* FindResourceClass(const FString& Name);

// What can be listed of a class, or one below it, sorted by name. Font pages are textures, too, but nobody's choice.
TArray<UObject*> GetResources(const UClass* Class, const UPackage* Package = nullptr);

// Name may have its group and package before it. The current texture counts first, as texture commands may name no
// package, then what lies in no group.
TArray<UObject*> FindResources(const UEditorEngine& Editor, const UClass* Class, const FString& Name,
                               const UPackage* Package = nullptr);

// The first of them, or null
template<class T>
T* FindResource(const UEditorEngine& Editor, const FString& Name, const UPackage* Package = nullptr)
{
    const TArray<UObject*> Found = FindResources(Editor, T::StaticClass(), Name, Package);
    return Found.Num() ? static_cast<T*>(Found(0)) : nullptr;
}

FString GetGroup(const UObject* Object); // empty: it lies in none

// The songs in the folder that the game plays them from
TArray<FString> GetSongFiles();
UBOOL IsSongFile(const FString& Name);

const TArray<FMeshAnimSeq>& GetSequences(const UMesh* Mesh);
