#pragma once
// The index of the download cache.

#include "Core.h"

// Maps the GUIDs of cached packages to their original file names. The file is read for each operation, as
// several programs use it.
class FCacheIndex
{
public:
    FCacheIndex() { GConfig->Flush(1, *File); }
    ~FCacheIndex() { GConfig->Flush(1, *File); }
    FCacheIndex(const FCacheIndex&) = delete;
    FCacheIndex& operator=(const FCacheIndex&) = delete;

    const TMultiMap<FString, FString>* GetFiles() const
    {
        return GConfig->GetSectionPrivate(TEXT("Cache"), 0, 1, *File);
    }
    FString GetName(const FString& Guid) const
    {
        TCHAR Name[256];
        return FString(GConfig->GetString(TEXT("Cache"), *Guid, Name, 256, *File) ? Name : TEXT(""));
    }
    void SetName(const FString& Guid, const TCHAR* Name)
    {
        GConfig->SetString(TEXT("Cache"), *Guid, Name, *File);
    }
    void Forget(const FString& Guid) { SetName(Guid, TEXT("")); }
    // Removes entries from the download cache's index if their file no longer exists, so that the index
    // doesn't grow forever.
    void ForgetDeleted()
    {
        TMultiMap<FString, FString> Kept;
        const TMultiMap<FString, FString>* Files = GetFiles();
        for (INT i = 0; Files && i < Files->Num(); i++)
            if (const auto& Pair = Files->GetPairs()(i);
                GFileManager->FileSize(*(GSys->CachePath * Pair.Key + GSys->CacheExt)) >= 0)
                Kept.Add(Pair.Key, Pair.Value);
        if (Files && Files->Num() > Kept.Num())
            *GConfig->GetSectionPrivate(TEXT("Cache"), 0, 0, *File) = Kept;
    }

private:
    const FString File = GSys->CachePath * TEXT("cache.ini");
};
