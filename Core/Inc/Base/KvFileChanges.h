#pragma once
// Changes several files of one folder as a single transaction.

#include "Base/KvString.h"

// A transaction that changes several files of one folder. New files are written beside the old ones, under
// temporary names. Commit writes a journal of all changes and then carries them out. If the program is killed
// after the journal was written, ApplyJournal completes the changes later. Without Commit, nothing changes.
// Only one program at a time may change a folder.
class CORE_API FFileChanges
{
public:
    explicit FFileChanges(const FString& Folder);
    ~FFileChanges();
    FFileChanges(const FFileChanges&) = delete;
    FFileChanges& operator=(const FFileChanges&) = delete;

    // Schedules the replacement of the file Name. Returns a temporary path, to which the caller must write
    // the new content. Commit then moves the new file to the place of the old one.
    FString Replace(const FString& Name);
    void Delete(const FString& Name);
    UBOOL Commit();

    // Completes the changes to the files in Folder if the program was killed while Commit carried them out.
    // Call this before you read files in this folder, because some of them may still be old.
    static void ApplyJournal(const FString& Folder);

private:
    struct FChange
    {
        FString NewFile; // the new file's temporary path; empty if the old file is only deleted
        FString Name;
    };

    const FString Folder;
    TArray<FChange> Changes;
};

// Adds a change to a transaction: it replaces the persistent actors in the save slot by those of the running
// game.
CORE_API UBOOL AddPersistentActorCache(FFileChanges& Changes);
