#pragma once
// The classes that have source text: compiles them, and finds those that differ from their package files.

#include "KvEditorEngine.h"

class FScripts
{
public:
    explicit FScripts(UEditorEngine& InEditor) : Editor(InEditor) {}

    // Compiles the changed classes, or with bAll every class. If an error occurs, changes no class and throws
    // the first error.
    void Make(UBOOL bAll);
    FString Results; // output of the last compilation: one line per error, or a summary

    // Call before the first change of a package: stores checksums of its classes, which DiffersFromFile
    // compares.
    void NoteFirstChange(const UPackage* Package);
    UBOOL DiffersFromFile(UClass* Class) const;

private:
    UEditorEngine& Editor;
    TMap<FString, DWORD> Known; // checksums from before the first change, by class path
};

// While this object exists, the cursor and scroll positions stored in the source texts of a package's classes
// are 0. Used while the package is saved, so that merely reading a text doesn't change the file.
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
