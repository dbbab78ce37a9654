#pragma once
// The automatic copy of unsaved work: a map file in the user's folder "Autosave", and beside it a folder with the packages
// that have unsaved changes. "MAP LOAD" of the copy brings these back, too.
//
// The copy exists only while there are unsaved changes. After a crash it stays.

#include "KvEditorEngine.h"

class FAutoCopy
{
public:
    explicit FAutoCopy(UEditorEngine& InEditor) : Editor(InEditor) {}

    // Writes the map and the packages that have changed since the last copy. Returns 0 if one of them can't be written; the user
    // is told once. While a change is under way, such as a drag, nothing is written until the first tick after it.
    UBOOL Save();
    void Tick();

    // Call with each change of a package: the next copy includes it.
    void NotePackageChange(const UPackage* Package) { Written.RemoveItem(Package->GetName()); }

    // Call when the map is saved or another one has come. Deletes the copy, unless packages still have unsaved changes.
    void NoteMapFile();

    void Delete();

    // Keeps the files of the copy when the program ends without having asked the user.
    void Leave() { File.Empty(); }

    // Call before reading a file, as a damaged one can crash the program. Writes the copy, and makes the
    // crash message name both files. With bIsDrawn, the message stays set until the views have drawn what was
    // read.
    void BeginReading(const FString& DamagedFile);
    void EndReading(UBOOL bIsDrawn);

    // Whether a map file is an automatic copy, of this run or another one, and the files of its packages
    static UBOOL IsCopy(const FString& MapFile);
    static TArray<FString> FindPackages(const FString& MapFile);

private:
    FString ChooseFile() const;
    void WritePackages(const TArray<UPackage*>& Packages);
    UBOOL Try(const std::function<void()>& Write);

    UEditorEngine& Editor;
    FString File;            // of the map; empty: there is no copy
    INT State = 0;           // undo state of the level in the copy
    TArray<FString> Written; // names of packages whose copies are up to date
    UBOOL bIsToldOf = 0;     // the user was told that the copy can't be written
    UBOOL bIsDue = 0;        // Save was postponed, as a change was open
    INT NumWatchedTicks = 0; // until GErrorAdvice is cleared
};
