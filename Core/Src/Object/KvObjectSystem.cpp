// Start, tick and shutdown of the object system.

#include "Core.h"

static constexpr const TCHAR* TransientPackageName = TEXT("Transient");

void UObject::StaticInit()
{
    guard(UObject::StaticInit);
    GObjNoRegister = 1;
    FMallocTag Tag(TEXT("UObject::StaticInit"));
    GObjLogConflicts = ParseParam(appCmdLine(), TEXT("CONFLICTS"));
    GObjNoPurge = ParseParam(appCmdLine(), TEXT("NOGC"));
    GObjHashSize = 4096;
    GObjHash = static_cast<UObject**>(appMalloc(GObjHashSize * sizeof(UObject*), TEXT("ObjectHash")));
    appMemzero(GObjHash, GObjHashSize * sizeof(UObject*));
    GObjInitialized = 1;

    // If the process exits without StaticExit, destructors of static objects run after the object tables are
    // destroyed. They must not access the tables then.
    std::atexit([] { GObjInitialized = 0; });

    ProcessRegistrants();
    GObjTransientPkg = new (nullptr, TransientPackageName) UPackage;
    GObjTransientPkg->AddToRoot();

    // Maps the name of a package to the name of the package to which its objects were moved.
    GObjPackageRemap = new TMultiMap<FName, FName>;
    GObjPackageRemap->Add(NAME_KalvexI, NAME_KalvexShare);
    GLog->Log(NAME_Init, TEXT("Object subsystem initialized"));
    unguard;
}

// Frees the names that nothing uses any more, when there are many. Each new actor gets a new name, and garbage is
// collected only when the map changes: a server that stays in one map would need more memory every day.
static void FreeUnusedNames()
{
    static INT MaxNames = 100000;
    if (GIsEditor || FName::GetMaxNames() <= MaxNames)
        return;
    UObject::CollectGarbage(RF_CollectTag); // all objects get this flag, so none is freed
    INT Used = 0;
    for (INT i = 0; i < FName::GetMaxNames(); i++)
        Used += FName::GetEntry(i) != nullptr;
    MaxNames = Max(FName::GetMaxNames(), 2 * Used);
}

void UObject::StaticTick()
{
    guard(UObject::StaticTick);
    checktext(GObjBeginLoadCount == 0, "GObjBeginLoadCount==0");
    if (GNativeDuplicate)
        GError->Logf(TEXT("Duplicate native registered: %i"), GNativeDuplicate);
    if (GObjCollectAtTick)
        StaticExec(TEXT("OBJ GARBAGE"));
    FreeUnusedNames();
    unguard;
}

void UObject::StaticExit()
{
    guard(UObject::StaticExit);
    checktext(GObjLoaded.Num() == 0, "GObjLoaded.Num()==0");
    checktext(GObjRegistrants.Num() == 0, "GObjRegistrants.Num()==0");
    checkthat(!GAutoRegister);

    // Without roots nothing is reachable, so the last collection destroys all objects.
    GObjTransientPkg->RemoveFromRoot();
    for (FObjectCursor It; It; ++It)
        It->SetFlags(RF_Unreached | RF_CollectTag);
    for (INT i = 0; i < FName::GetMaxNames(); i++)
        if (FNameEntry* Entry = FName::GetEntry(i))
            Entry->Flags |= RF_Unreached;
    GObjPurgeNatives = 1;
    PurgeGarbage();

    GObjObjects.Empty();
    GObjLoaded.Empty();
    GObjAvailable.Empty();
    appFree(std::exchange(GObjHash, nullptr));
    GObjLoaders.Empty();
    GObjRoot.Empty();
    GObjRegistrants.Empty();
    GObjPreferences.Empty();
    GObjDrivers.Empty();
    GObjCachedLanguage[0] = 0;
    delete GObjPackageRemap;
    GObjPackageRemap = nullptr;
    GObjInitialized = 0;
    GLog->Log(NAME_Exit, TEXT("Object subsystem successfully closed."));
    unguard;
}

void UObject::StaticShutdownAfterError()
{
    static UBOOL Done = 0;
    if (!GObjInitialized || Done)
        return;
    Done = 1;
    GLog->Log(NAME_Exit, TEXT("Executing UObject::StaticShutdownAfterError"));
    try
    {
        for (INT i = 0; i < GObjObjects.Num(); i++)
            if (GObjObjects(i))
                GObjObjects(i)->ConditionalShutdownAfterError();
    }
    catch (...)
    {
        GLog->Log(NAME_Exit, TEXT("Double fault in object manager ShutdownAfterError"));
    }
}

void UObject::ConditionalShutdownAfterError()
{
    if (ObjectFlags & RF_ErrorShutdownDone)
        return;
    ObjectFlags |= RF_ErrorShutdownDone;
    try
    {
        ShutdownAfterError();
    }
    catch (...)
    {
        GLog->Log(NAME_Exit, TEXT("Double fault in object ShutdownAfterError"));
    }
}

void UObject::ShutdownAfterError() {}
