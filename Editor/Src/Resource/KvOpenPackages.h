#pragma once
// The packages that are open in the editor. Their content stays in memory until the editor ends. Once a
// package is loaded completely, its objects are looked up only in memory, not in its file.
//
// If a function fails, it throws a message and has changed nothing.

#include "KvEditorEngine.h"

class FOpenPackages
{
public:
    explicit FOpenPackages(UEditorEngine& InEditor) : Editor(InEditor) {}

    // Opening
    void Open(const FString& File, FOutputDevice& Ar);
    void LoadWhole(UPackage* Package);
    void LoadAll(); // also completes packages that a map has loaded in part; logs failures

    // Packages by name, loaded completely. FindOrMake makes a missing package, unless a map, a code module or
    // a file has the name.
    UPackage* Find(const FString& Name); // null if the package isn't open
    UPackage* Get(const FString& Name);  // throws a message if the package isn't open
    UPackage* FindOrMake(const FString& Name);
    UPackage* FindOrMakeGroup(UPackage* Package, const FString& Name);
    UBOOL MayHoldClasses(const UPackage* Package) const; // depends on the extension of its file
    static void CheckName(const FString& Name);          // of packages, groups and objects
    static void CheckNameIsFree(const FString& Name, UObject* Outer);

    // Saving. If File is empty, writes the package's own file. Any other file is a copy.
    void Save(UPackage* Package, FString File);
    void Write(UPackage* Package, const FString& File); // the package still counts as unsaved
    TArray<UPackage*> GetUnsaved(ULevel* Level) const;
    void CheckMapFile(const FString& File) const; // a map may not have the name of another package

    // Replaces open or installed packages by the ones in these files, and marks them as unsaved. No level may
    // be loaded. If a file can't be read, tells the user and keeps the old package.
    void Replace(const TArray<FString>& NewFiles);
    void CheckReplace(const TArray<FString>& NewFiles) const; // throws if an old package has unsaved changes

    // Frees unreferenced objects. The content of packages stays, although nothing may use it yet.
    void CollectGarbage();

    void Serialize(FArchive& Ar); // for the garbage collector

private:
    UBOOL IsOpenMap(const UObject* Package) const;
    FString GetFile(const UPackage* Package) const; // empty: the package has no file yet
    void KeepFile(const UPackage* Package);
    UBOOL IsFoundByName(const UPackage* Package) const;
    UBOOL HasOldFile(const UPackage* Package) const; // whether there is a file that is older than the package
    void CheckFile(const FString& File, const UPackage* Package) const;

    UEditorEngine& Editor;
    TMap<FString, FString> Files; // by package name, for packages whose linker is closed
};

UPackage* GetTopPackage(const UObject* Object);
