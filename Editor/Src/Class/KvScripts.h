#pragma once
// The classes that have source text: compiles them, and finds those that differ from their package files.

#include "KvEditorEngine.h"

class FScripts
{
public:
    explicit FScripts(UEditorEngine& InEditor) : Editor(InEditor) {}

    // Compiles the changed classes, or all. Either replaces the classes in all packages that need it, or
    // changes nothing and throws the first error.
    void Make(UBOOL bAll);
    FString Results; // of the last compilation: one line per error, or a summary

    // Call before the first change of a package: stores what its classes are like, for DiffersFromFile.
    void NoteFirstChange(const UPackage* Package);
    UBOOL DiffersFromFile(UClass* Class) const;

private:
    UEditorEngine& Editor;
    TMap<FString, DWORD> Known; // checksums by class path
};

// Sets the cursor and scroll positions in the texts of a package's classes to 0 while it exists. Used while
// the package is saved, so that merely reading a text doesn't change the file.
class FTextPlacesAside
{
public:
    explicit FTextPlacesAside(const UPackage* Package);
    ~FTextPlacesAside();
    FTextPlacesAside(const FTextPlacesAside&) = delete;
    FTextPlacesAside& operator=(const FTextPlacesAside&) = delete;

private:
    struct FPlace
    {
        UTextBuffer* Text;
        INT Pos, Top;
    };
    TArray<FPlace> Places;
};
