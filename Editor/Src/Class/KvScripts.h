#pragma once
// The classes that have source text: compiles them, and finds those that differ from their package files.

#include "KvEditorEngine.h"

class FScripts
{
public:
    explicit FScripts(UEditorEngine& InEditor) : Editor(InEditor) {}

    // Compiles the changed classes, or with MakesAll every class. If an error occurs, changes no class and throws
    // the first error.
    void Make(UBOOL MakesAll);
    FString Results; // output of the last compilation: one line per error, or a summary

    // Call before the first change of a package. Stores checksums of its classes, so that DiffersFromFile can
    // later tell which ones have changed.
    void NoteFirstChange(const UPackage* Package);
    UBOOL DiffersFromFile(UClass* Class) const;
    // Returns whether a class was in its package when the package was first changed.
    UBOOL HadClass(const FString& PathName) const { return OldChecksums.Find(PathName) != nullptr; }

private:
    UEditorEngine& Editor;
    // Checksums of the classes in changed packages, by the class's path. They were computed before the first
    // change of the package. DiffersFromFile compares them with new checksums, to find the classes that have
    // changed.
    TMap<FString, DWORD> OldChecksums;
};
