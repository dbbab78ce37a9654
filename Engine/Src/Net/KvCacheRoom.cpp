// Enforces the size limit of the download cache.

#include <algorithm>
#include <vector>

#include "Engine.h"
#include "KvCacheIndex.h"
#include "Net/KvDownload.h"

struct FCachedFile
{
    FString Path;
    SQWORD Modified, Size;
};

static std::vector<FCachedFile> FindCachedFiles()
{
    std::vector<FCachedFile> Files;
    for (const FString& Name : GFileManager->FindFiles(*(GSys->CachePath * TEXT("*") + GSys->CacheExt), 1, 0))
    {
        const FString Path = GSys->CachePath * Name;
        Files.push_back(
            {Path, GFileManager->GetGlobalTime(*Path), GetDiskSize(GFileManager->FileSize(*Path))});
    }
    std::ranges::stable_sort(Files, {}, &FCachedFile::Modified);
    return Files;
}

// Returns the names of the files that must not be deleted from the download cache. These are the files of the
// needed packages, which are named after their GUIDs, and all package files that are open.
static TArray<FString> FindNeededNames(const UPackageMap* Needed)
{
    TArray<FString> Names;
    for (const FPackageInfo& Info : Needed->List)
        Names.AddItem(Info.Guid.String() + GSys->CacheExt);
    for (INT i = 0; i < UObject::GObjLoaders.Num(); i++)
        Names.AddItem(appGetFilePart(*UObject::GetLoader(i)->Filename));
    return Names;
}

SQWORD GetDiskSize(INT FileSize)
{
    constexpr SQWORD Block = 4096;
    return (SQWORD(Max(FileSize, 0)) + Block - 1) / Block * Block;
}

UBOOL MakeCacheRoom(SQWORD Bytes, INT LimitMB, const UPackageMap* Needed)
{
    guard(MakeCacheRoom);
    const SQWORD Limit = SQWORD(LimitMB) * 1024 * 1024;
    if (Limit <= 0 || !GSys->CacheExt)
        return 1;
    const TArray<FString> NeededNames = FindNeededNames(Needed);
    std::vector<FCachedFile> Unneeded;
    SQWORD Total = Bytes, Deletable = 0;
    for (FCachedFile& File : FindCachedFiles())
    {
        Total += File.Size;
        if (NeededNames.IndexOf(appGetFilePart(*File.Path)) != INDEX_NONE)
            continue;
        Deletable += File.Size;
        Unneeded.push_back(std::move(File));
    }
    if (Total - Deletable > Limit)
        return 0;
    for (const FCachedFile& File : Unneeded)
    {
        if (Total <= Limit)
            break;
        GLog->Logf(TEXT("Purging file from full cache: %s"), *File.Path);
        if (GFileManager->Delete(*File.Path))
            Total -= File.Size;
    }
    FCacheIndex().ForgetDeleted();
    return Total <= Limit;
    unguard;
}
