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

    // Writes the map and the packages that have changed since the last copy. If a file can't be written,
    // returns 0 and warns the user the first time. While a change is under way, such as a drag, Save writes
    // nothing; the first tick after the change does it.
    UBOOL Save();
    void Tick();

    // Call after each change of a package, so that the next automatic copy includes the package.
    void NotePackageChange(const UPackage* Package) { UpToDatePackages.RemoveItem(Package->GetName()); }

    // Call when the map was saved or another map was opened. Deletes the automatic copy, or writes it anew if
    // there still are unsaved changes, such as those of packages.
    void NoteMapFile();

    void Delete();

    // Forgets the automatic copy without deleting its files. For a program that ends without asking the user
    // to save.
    void LeaveOnDisk() { File.Empty(); }

    // Call before reading a file, because a damaged file can crash the program. Writes the automatic copy,
    // and sets a crash message that names both files. EndReading clears the message. With bIsDrawn, it does
    // so only after the views have drawn the objects that were read.
    void BeginReading(const FString& DamagedFile);
    void EndReading(UBOOL bIsDrawn);

    // IsCopy tells whether a map file is an automatic copy, of this editor or another one. FindPackages
    // returns the package files that belong to the copy.
    static UBOOL IsCopy(const FString& MapFile);
    static TArray<FString> FindPackages(const FString& MapFile);

private:
    FString ChooseFile() const;
    void WritePackages(const TArray<UPackage*>& Packages);
    UBOOL Try(const std::function<void()>& Write);

    UEditorEngine& Editor;
    FString File; // the automatic copy's map file; empty: there is no copy
    // Number of the level's undo state when the map was last written to the automatic copy. 0 means that the
    // copy contains no up-to-date map.
    INT State = 0;
    TArray<FString> UpToDatePackages; // names of packages whose automatic copies are up to date
    UBOOL bIsUserWarned = 0;          // the user was told that the automatic copy can't be written
    UBOOL bIsDue = 0;                 // Save was postponed, because an undo step was under way
    INT NumWatchedTicks = 0;          // number of ticks until GErrorAdvice, the crash message, is cleared
};
