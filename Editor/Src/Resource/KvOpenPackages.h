#pragma once
// The packages that are open in the editor. What they hold stays until it ends, and is looked for in memory alone from
// the moment on when all of it is loaded.
//
// Each function throws a message if it can't do what it says, and has changed nothing then.

#include "KvEditorEngine.h"

class FOpenPackages
{
public:
    explicit FOpenPackages(UEditorEngine& InEditor) : Editor(InEditor) {}

    // Opening
    void Open(const FString& File, FOutputDevice& Ar);
    void LoadWhole(UPackage* Package);
    void LoadAll(); // also what a map has brought in part; what can't be loaded whole stays in part

    // Packages by name, whole. Missing ones are made, but for those whose name belongs to somebody else.
    UPackage* Find(const FString& Name); // null if it isn't open
    UPackage* Get(const FString& Name);  // throws then
    UPackage* FindOrMake(const FString& Name);
    UPackage* FindOrMakeGroup(UPackage* Package, const FString& Name);
    UBOOL MayHoldClasses(const UPackage* Package) const; // by the ending of its file
    static void CheckName(const FString& Name);          // of packages, groups and objects
    static void CheckNameIsFree(const FString& Name, UObject* Outer);

    // Saving. An empty name: into the package's own file. Another file is a copy.
    void Save(UPackage* Package, FString File);
    void Write(UPackage* Package, const FString& File); // it still counts as unsaved
    TArray<UPackage*> GetUnsaved(ULevel* Level) const;
    void CheckMapFile(const FString& File) const; // a map may not have the name of another package

    // Lets the packages in these files take the place of the open and installed ones of their names. They count as unsaved. Needs
    // an editor without a level. A package that can't be read is told to the user, and leaves the old one.
    void Replace(const TArray<FString>& NewFiles);
    void
    CheckReplace(const TArray<FString>& NewFiles) const; // throws if one of the old ones has unsaved changes

    // Frees what nobody has. What packages brought stays, although nothing uses it yet.
    void CollectGarbage();

    void Serialize(FArchive& Ar); // for the collector

private:
    UBOOL IsOpenMap(const UObject* Package) const;
    FString GetFile(const UPackage* Package) const; // empty: it has none yet
    void KeepFile(const UPackage* Package);
    UBOOL IsFoundByName(const UPackage* Package) const;
    UBOOL HasOldFile(const UPackage* Package) const; // it is newer than that
    void CheckFile(const FString& File, const UPackage* Package) const;

    UEditorEngine& Editor;
    TMap<FString, FString> Files; // by name: of packages whose reader saving has closed
};

UPackage* GetTopPackage(const UObject* Object);
