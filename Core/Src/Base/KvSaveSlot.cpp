// Save slots. A slot's directory contains the persistent actors of a saved game. Its sub-directory "cache"
// holds the copy that the running game reads and writes.

#include "Base/KvFileChanges.h"
#include "Core.h"

static constexpr const TCHAR* ActorFiles = TEXT("*_pa.*");

const TCHAR* appSaveSlotDir()
{
    return GSys ? *GSys->SaveSlotPath : TEXT("");
}

const TCHAR* appSetSaveSlotDir(INT Slot)
{
    GSys->SaveSlotPath = GSys->SavePath * FString::Printf(TEXT("Slot%d"), Slot);
    return appSaveSlotDir();
}

// ---- Save slot cache ---------------------------------------------------------------------------------------

// A save slot contains files with the state of actors. The running game works with copies of these files, in
// the slot's sub-directory "cache". GCachedSlot is the directory of the slot whose files this program has
// copied last. It is empty if the files must be copied again. Only the program that has locked the slot may
// copy them. So GCachedSlot stays empty while another program has the lock.
static FString GCachedSlot;

// Whether all files of the save slot were copied to the cache. If not, saving deletes no files from the slot:
// a file may be missing from the cache only because it couldn't be copied.
static UBOOL GIsCacheComplete = 0;

// Returns the names of the files in a directory, except empty files.
static TArray<FString> FindNonEmptyFiles(const FString& Directory, const TCHAR* Wildcard)
{
    TArray<FString> Result;
    for (const FString& Name : GFileManager->FindFiles(*(Directory * Wildcard), 1, 0))
        if (GFileManager->FileSize(*(Directory * Name)) != 0)
            Result.AddItem(Name);
    return Result;
}

static UBOOL CopyFile(const FString& Dest, const FString& Src)
{
    const UBOOL Copied = GFileManager->Copy(*Dest, *Src, 1, 1, 0, nullptr);
    if (!Copied)
        GLog->Logf(NAME_Warning, TEXT("Can't copy %s to %s"), *Src, *Dest);
    return Copied;
}

static void LoadCache()
{
    const FString Slot = appSaveSlotDir();
    const FString Cache = Slot * TEXT("cache");
    FFileChanges::ApplyJournal(Slot);
    GCachedSlot = Slot;
    GIsCacheComplete = 1;
    for (const FString& Name : FindNonEmptyFiles(Cache, TEXT("*.*")))
        GFileManager->Delete(*(Cache * Name), 0, 1);
    for (const FString& Name : FindNonEmptyFiles(Slot, ActorFiles))
        GIsCacheComplete &= CopyFile(Cache * Name, Slot * Name);
}

// ---- Save slot lock ----------------------------------------------------------------------------------------

// The save slot's folder that this program has locked
static struct
{
    void* Lock = nullptr;
    FString Folder;
} GLockedSlot;

// Returns whether this program has locked the save slot. If it hasn't, first tries to lock the slot. After
// locking it, copies the slot's files with the state of actors to the sub-directory "cache", unless this
// program has already done so. The running game works with these copies.
UBOOL appOwnsSaveSlot()
{
    if (GLockedSlot.Lock && GLockedSlot.Folder == appSaveSlotDir())
        return 1;
    appReleaseSaveSlot();
    // A program that restarts itself unlocks the save slot, so that the new process can lock it. While the
    // old process is ending, it must not lock the slot again.
    if (GIsRequestingExit)
        return 0;
    GLockedSlot.Folder = appSaveSlotDir();
    GLockedSlot.Lock = appLockFolder(*GLockedSlot.Folder);
    if (GLockedSlot.Lock && GCachedSlot != GLockedSlot.Folder)
        LoadCache();
    return GLockedSlot.Lock != nullptr;
}

void appReleaseSaveSlot()
{
    appUnlockFolder(std::exchange(GLockedSlot.Lock, nullptr));
    GLockedSlot.Folder = FString();
}

// ---- Persistent actors -------------------------------------------------------------------------------------

void LoadPersistentActorCache()
{
    guard(LoadPersistentActorCache);
    GCachedSlot = FString();
    if (appOwnsSaveSlot() && !GCachedSlot)
        LoadCache();
    unguard;
}

UBOOL AddPersistentActorCache(FFileChanges& Changes)
{
    const FString Slot = appSaveSlotDir();
    const FString Cache = Slot * TEXT("cache");
    const TArray<FString> Names = FindNonEmptyFiles(Cache, ActorFiles);
    for (const FString& Name : Names)
        if (!CopyFile(Changes.Replace(Name), Cache * Name))
            return 0;
    if (GIsCacheComplete)
        for (const FString& Name : FindNonEmptyFiles(Slot, ActorFiles))
            if (Names.IndexOf(Name) == INDEX_NONE)
                Changes.Delete(Name);
    return 1;
}

// Saves the state of persistent actors. The running game keeps the files with this state in the slot's
// sub-directory "cache". This function copies them to the save slot itself. All files change in one
// transaction, so the slot always contains one complete save.
void SavePersistentActorCache()
{
    guard(SavePersistentActorCache);
    if (!appOwnsSaveSlot())
        return;
    FFileChanges Changes(appSaveSlotDir());
    if (AddPersistentActorCache(Changes))
        Changes.Commit();
    unguard;
}
