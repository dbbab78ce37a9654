#pragma once
// The index of the download cache.

#include "Core.h"

// The names that cached packages had as files, by GUID. Several programs use it, so nobody keeps it in memory.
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

private:
    const FString File = GSys->CachePath * TEXT("cache.ini");
};
