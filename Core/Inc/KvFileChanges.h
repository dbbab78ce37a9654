#pragma once
// Files of one folder that change together.

#include "KvString.h"

// New files are written beside the old ones, under names of their own. Commit writes down what is to happen to the
// folder, and from that moment it does happen: after a kill, Finish completes it. Without Commit all stays as it was.
// One program at a time may change a folder.
class CORE_API FFileChanges
{
public:
    explicit FFileChanges(const FString& Folder);
    ~FFileChanges();
    FFileChanges(const FFileChanges&) = delete;
    FFileChanges& operator=(const FFileChanges&) = delete;

    FString Replace(const FString& Name); // the path to write the new file to
    void Delete(const FString& Name);
    UBOOL Commit();

    // Called before the folder is read
    static void Finish(const FString& Folder);

private:
    struct FChange
    {
        FString NewFile; // empty where the old one just goes
        FString Name;
    };

    const FString Folder;
    TArray<FChange> Changes;
};

// Lets the persistent actors of the running game take the place of those in the save slot.
CORE_API UBOOL AddPersistentActorCache(FFileChanges& Changes);
