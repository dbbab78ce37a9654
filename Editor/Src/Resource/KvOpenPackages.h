#pragma once
// The packages that are open in the editor. Their content stays in memory until the editor ends. Once a
// package is loaded completely, its objects are looked up only in memory, not in its file.
//
// If a function fails, it throws a message and has changed nothing.

#include "KvEditorEngine.h"
#include "KvOpenFile.h"

class FOpenPackages
{
public:
    explicit FOpenPackages(UEditorEngine& InEditor) : Editor(InEditor) {}

    // Functions that open packages. If a package is open already, Open only writes a message to Ar.
    void Open(const FString& File, FOutputDevice& Ar);
    void LoadFully(UPackage* Package);
    void LoadAll(); // completes all packages that are loaded in part; logs failures

    // Return a package by name, after loading it completely. FindOrMake creates a missing package, unless a
    // map, a code module or a file has the name.
    UPackage* Find(const FString& Name); // returns null if the package isn't open
    UPackage* Get(const FString& Name);  // throws a message if the package isn't open
    UPackage* FindOrMake(const FString& Name);
    UPackage* FindOrMakeGroup(UPackage* Package, const FString& Name);
    // Creates a package for a map. If another package has this name, appends a number. Otherwise, the content of that
    // package would become a part of the map.
    UPackage* MakeMapPackage(const FString& Name) const;
    // Returns whether the package may contain classes, which depends on the extension of its file.
    UBOOL MayHoldClasses(const UPackage* Package) const;
    static void CheckName(const FString& Name); // throws a message if this isn't a valid name for an object
    static void CheckNameIsFree(const FString& Name, UObject* Outer);

    // Saves a package to its own file if File is empty, else to another file as a copy. If another program
    // has written the package's own file, asks the user first.
    void Save(UPackage* Package, FString File);
    // Writes a package to a file. With KeepsVersion, the file gets the GUID of the package's own file instead of a new one.
    // The automatic copy needs this: if the package's own file has another GUID after a crash, another program has written
    // it in the meantime, and Save asks the user before it replaces the file.
    void Write(UPackage* Package, const FString& File, UBOOL KeepsVersion);
    TArray<UPackage*> GetUnsaved(ULevel* Level) const;
    void CheckMapFile(const FString& File) const; // throws a message if another package has the map's name

    // Replaces packages by their versions in these files, which belong to an automatic copy of unsaved work.
    // Only the packages in memory are replaced. They are marked as unsaved, because their own files still
    // contain the old versions. Unload the level before you call this function. If a file can't be read,
    // tells the user and keeps the old package.
    void Replace(const TArray<FString>& NewFiles);
    // Throws a message if a package that Replace would replace has unsaved changes.
    void CheckReplace(const TArray<FString>& NewFiles) const;

    // Frees unreferenced objects, except those that are the content of open packages.
    void CollectGarbage();

    void Serialize(FArchive& Ar); // tells the garbage collector which objects of open packages to keep

private:
    UBOOL IsOpenMap(const UObject* Package) const;
    FOpenFile GetOpenFile(const UPackage* Package) const; // the package's file; empty name: it has no file
    FString GetFile(const UPackage* Package) const { return GetOpenFile(Package).GetName(); }
    void StoreFileVersion(const UPackage* Package);
    UBOOL IsFoundByName(const UPackage* Package) const;
    // Returns whether the package is open and has a file. Such a package stays open even if it is empty.
    UBOOL IsOpenFile(const UPackage* Package) const;
    void CheckFile(const FString& File, const UPackage* Package) const;

    UEditorEngine& Editor;
    TMap<FString, FOpenFile> Files; // the files of packages whose linker is closed, by package name
};

UPackage* GetTopPackage(const UObject* Object);
