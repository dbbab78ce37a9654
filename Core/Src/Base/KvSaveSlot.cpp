// Save slots. A slot's directory keeps the persistent actors of a saved game; its sub-directory "cache" holds
// the copy that the levels of the running game read and write.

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

// The files of a directory that hold anything; the others are never touched.
static TArray<FString> FindFilledFiles(const FString& Directory, const TCHAR* Wildcard)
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

void LoadPersistentActorCache()
{
    guard(LoadPersistentActorCache);
    const FString Slot = appSaveSlotDir();
    const FString Cache = Slot * TEXT("cache");
    for (const FString& Name : FindFilledFiles(Cache, TEXT("*.*")))
        GFileManager->Delete(*(Cache * Name), 0, 1);
    for (const FString& Name : FindFilledFiles(Slot, ActorFiles))
        CopyFile(Cache * Name, Slot * Name);
    unguard;
}

// The slot's old files stay until all new ones have arrived under temporary names.
void SavePersistentActorCache()
{
    guard(SavePersistentActorCache);
    const FString Slot = appSaveSlotDir();
    const FString Cache = Slot * TEXT("cache");
    const TArray<FString> Names = FindFilledFiles(Cache, ActorFiles);
    const auto TemporaryName = [&](INT i) { return Slot * FString::Printf(TEXT("Incoming%i.tmp"), i); };

    INT Copied = 0;
    while (Copied < Names.Num() && CopyFile(TemporaryName(Copied), Cache * Names(Copied)))
        Copied++;
    if (Copied < Names.Num())
    {
        for (INT i = 0; i <= Copied; i++)
            GFileManager->Delete(*TemporaryName(i));
        return;
    }

    for (INT i = 0; i < Names.Num(); i++)
        GFileManager->Move(*(Slot * Names(i)), *TemporaryName(i), 1, 1);
    for (const FString& Name : FindFilledFiles(Slot, ActorFiles))
        if (Names.IndexOf(Name) == INDEX_NONE)
            GFileManager->Delete(*(Slot * Name), 0, 1);
    unguard;
}
