#pragma once
// The classes that have texts: how they are made anew, and which of them their files don't have.

#include "KvEditorEngine.h"

class FScripts
{
public:
    explicit FScripts(UEditorEngine& InEditor) : Editor(InEditor) {}

    // Compiles what has changed, or all. Either all packages that need it get new classes, or none: then this throws the
    // first mistake.
    void Make(UBOOL bAll);
    FString Results; // of the last time: a line for each mistake

    // Tells what classes are like before anything in their package changes.
    void NoteFirstChange(const UPackage* Package);
    UBOOL DiffersFromFile(UClass* Class) const;

private:
    UEditorEngine& Editor;
    TMap<FString, DWORD> Known; // checksums by paths
};

// Where the user was in the texts of a package's classes is none of its content: who only looks changes no file.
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
