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

    // Keeps the files when the program ends without having asked the user.
    void Leave() { File.Empty(); }

    // A damaged file can end the program. Makes the copy, and lets the message of such an error name both files. If views draw
    // what was read, the message does so until they have.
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
    INT State = 0;           // of the level in it
    TArray<FString> Written; // names of packages whose copies are up to date
    UBOOL bIsToldOf = 0;     // the user knows that it can't be written
    UBOOL bIsDue = 0;        // a change was under way
    INT NumWatchedTicks = 0; // until GErrorAdvice is cleared
};
