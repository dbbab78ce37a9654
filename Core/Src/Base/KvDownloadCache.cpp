// Cleans the download cache, which holds packages from servers.

#include <ctime>
#include "Platform/KvProcess.h"
#include "Core.h"

// Returns whether a running process is still downloading to this file. Such a file is named
// "PROCESS-NUMBER.tmp", where PROCESS is the process id.
static UBOOL IsInUse(const FString& Path)
{
    const FString Name = appGetFilePart(*Path);
    return Name.InStr(TEXT("-")) > 0 && IsRunning(appAtoi(*Name), GFileManager->GetGlobalTime(*Path));
}

static void DeleteTemps()
{
    guard(DeleteTemps);
    for (const FString& Name : GFileManager->FindFiles(*(GSys->CachePath + TEXT("\\*.tmp")), 1, 0))
    {
        const FString Path = GSys->CachePath + TEXT("\\") + Name;
        if (IsInUse(Path))
            continue;
        GLog->Logf(TEXT("Deleting temporary file: %s"), *Path);
        GFileManager->Delete(*Path);
    }
    unguard;
}

static INT GetAgeInDays(const FString& Path)
{
    const SQWORD Modified = GFileManager->GetGlobalTime(*Path);
    return Modified ? appRound(FLOAT(std::time(nullptr) - Modified) / 86400.f) : 0;
}

static void DeleteExpired()
{
    guard(DeleteExpired);
    if (!GSys->PurgeCacheDays || !GSys->CacheExt)
        return;
    for (const FString& Name : GFileManager->FindFiles(*(GSys->CachePath * TEXT("*") + GSys->CacheExt), 1, 0))
    {
        const FString Path = GSys->CachePath * Name;
        const INT Age = GetAgeInDays(Path);
        if (Age <= GSys->PurgeCacheDays)
            continue;
        GLog->Logf(TEXT("Purging outdated file from cache: %s (%i days old)"), *Path, Age);
        GFileManager->Delete(*Path);
    }
    unguard;
}

void appCleanFileCache()
{
    guard(appCleanFileCache);
    if (!GSys->CachePath)
        return;
    DeleteTemps();
    DeleteExpired();
    unguard;
}
