#pragma once
// The automatic copy of unsaved work, from which the user can recover it after a crash. It is a map file in
// the user's folder "Autosave". Beside the file is a folder with the packages that have unsaved changes. When
// the user opens this map, the command "MAP LOAD" restores the packages, too.
//
// The copy exists only while there are unsaved changes. The editor deletes it when it ends normally. After a
// crash, the copy stays.

#include "KvEditorEngine.h"

class FAutoCopy
{
public:
    explicit FAutoCopy(UEditorEngine& InEditor) : Editor(InEditor) {}

    // Writes the map and the packages that have changed since the last copy. If there are no unsaved changes
    // any more, deletes the copy. If a file can't be written, returns 0 and warns the user the first time.
    // While a change is under way, such as a drag, Save writes nothing; the first tick after the change does it.
    UBOOL Save();
    void Tick();

    // Call after each change of a package, so that the next automatic copy includes the package.
    void NotePackageChange(const UPackage* Package) { UpToDatePackages.RemoveItem(Package->GetName()); }

    void Delete();

    // Call NoteRecovery when an automatic copy was opened as the map, and NoteMapSaved when the map was saved.
    // From then on, the recovered copy is deleted together with this editor's own.
    void NoteRecovery(const FString& MapFile);
    void NoteMapSaved();

    // Leaves the files of the automatic copy on the disk: from now on, this object neither changes nor
    // deletes them. Call this if the program ends without asking the user to save. The user can then recover
    // the unsaved work from these files.
    void LeaveOnDisk()
    {
        File.Empty();
        SavedCopies.Empty();
    }

    // Call BeginReading before reading a file, and EndReading afterwards, because a damaged file can crash
    // the program. BeginReading saves the user's unsaved work as an automatic copy. It also prepares a
    // message for the case of a crash, which names the damaged file and the automatic copy. EndReading clears
    // this message. Set IsDrawn if views will draw objects from the file, because that can crash the
    // program, too. The message then stays until the views have been drawn.
    void BeginReading(const FString& DamagedFile);
    void EndReading(UBOOL IsDrawn);

    // IsCopy returns whether a map file is an automatic copy. It recognises copies of all editors: of this
    // one, of others that are running, and of earlier ones that have crashed. FindPackages returns the
    // package files that belong to the copy.
    static UBOOL IsCopy(const FString& MapFile);
    static TArray<FString> FindPackages(const FString& MapFile);

private:
    FString ChooseFile() const;
    void WritePackages(const TArray<UPackage*>& Packages);
    UBOOL Try(const std::function<void()>& Write);

    UEditorEngine& Editor;
    FString RecoveredFile; // the automatic copy that the open map was recovered from, until the map is saved
    TArray<FString> SavedCopies; // recovered copies whose maps were saved, but perhaps not yet their packages
    FString File; // path of the map file that is the automatic copy; empty while there is no copy
    // Number of the level's undo state when the map was last written to the automatic copy. 0 means that the
    // copy contains no up-to-date map.
    INT State = 0;
    TArray<FString> UpToDatePackages; // names of packages whose automatic copies are up to date
    UBOOL IsUserWarned = 0;           // the user was told that the automatic copy can't be written
    UBOOL IsDue = 0; // Save was called during an undo step, when it can't write; Tick calls it again
    // Number of ticks until the message in GErrorAdvice is cleared. The message names the file that was read
    // last. The user sees it if the file is damaged and crashes the program. Once the file's objects have
    // been drawn, such a crash is unlikely, and the message is cleared.
    INT NumWatchedTicks = 0;
};
