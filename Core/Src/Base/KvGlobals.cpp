// Initial values of the core's global state.

#include "Base/KvErrorAdvice.h"

// The name can have up to 63 characters, as the terminator needs one place.
TCHAR GPackage[64] = TEXT("Core");

// GIsEditor and GIsTool have to be set before appInit, which skips LoadPersistentActorCache if
// either is set.
UBOOL GIsEditor = 0, GIsClient = 0, GIsServer = 0, GIsScriptable = 0, GIsTool = 0;
UBOOL GIsRunning = 0, GIsStarted = 0, GIsGuarded = 0, GLazyLoad = 0;
// appUnwindText sets GIsCriticalError, and appExit then leaves out the list of allocations.
UBOOL GIsSlowTask = 0, GIsRequestingExit = 0, GIsCriticalError = 0, GIsStrict = 0;
// appInit writes the opening words, and appUnwindText appends one entry for each call, separated
// by " <- ".
TCHAR GErrorHist[4096];
TCHAR GErrorAdvice[4096];
// Either empty or ending in a backslash once FindCdPath has run.
TCHAR GCdPath[256];
SQWORD GTicks = 1;
DWORD GCurrentViewport = 0;

UBOOL GUnicode = 1, GUnicodeOS = 0;
UBOOL GTimestamp = 0, GIsMMX = 0, GIsPentiumPro = 0, GIsKatmai = 0, GIsK6 = 0, GIs3DNow = 0;
FLOAT GSecondsPerCycle = 1.f;
DWORD GPageSize = 4096, GProcessorCount = 1, GPhysicalMemory = 16777216;

FLOAT GAudioDefaultRadius = 450.f, GAudioMaxRadiusMultiplier = 100.f;

TCHAR GYes[64] = TEXT("Yes"), GNo[64] = TEXT("No"), GTrue[64] = TEXT("True"), GFalse[64] = TEXT("False");
TCHAR GNone[64] = TEXT("None");

// Stays null until OpenConfig creates the object during appInit. appExit deletes it and sets the
// pointer back to null.
FConfigCache* GConfig = nullptr;
FExec* GExec = nullptr;
FTransactionBase* GUndo = nullptr;
// Valid from LoadSystemSettings until appPreExit, which clears it after UObject::StaticExit.
USystem* GSys = nullptr;
FFileStream* GFileStream = nullptr;
USubsystem* GWindowManager = nullptr;
UDebugger* GDebugger = nullptr;
URenderDevice* GRenderDevice = nullptr;
FTime GTempTime;
FStats GStat;
FMemStack GMem;

static FArchiveDummySave DummySave;
FArchive* GDummySave = &DummySave;

// These classes replace the host's services, such as the allocator, until appInit sets the real ones.

class FMallocError : public FMalloc
{
public:
    void* Malloc(DWORD Count, const TCHAR* Tag) override { return Fail(TEXT("appMalloc")); }
    void* Realloc(void* Block, DWORD Count, const TCHAR* Tag) override { return Fail(TEXT("appRealloc")); }
    void Free(void* Block) override { Fail(TEXT("appFree")); }
    void DumpAllocs() override { Fail(TEXT("appDumpAllocs")); }
    void HeapCheck() override { Fail(TEXT("appHeapCheck")); }
    void Init() override { Fail(TEXT("FMallocError::Init")); }
    void Exit() override { Fail(TEXT("FMallocError::Exit")); }

private:
    // Needs GError, so appInit sets that before GMalloc. Returns a pointer just so that Malloc and
    // Realloc can pass the null on.
    static void* Fail(const TCHAR* Function)
    {
        GError->Logf(TEXT("Called %s before memory init"), Function);
        return nullptr;
    }
};

// Opening a file is reported as an error, while the other calls here fail quietly with the values
// for a missing file. With a size of -1 and a time of 0, appFileExists returns 0.
class FFileManagerError : public FFileManager
{
public:
    FArchive* CreateFileReader(const TCHAR*, DWORD, FOutputDevice*) override
    {
        GError->Log(TEXT("Called FFileManagerError::CreateFileReader"));
        return nullptr;
    }
    FArchive* CreateFileWriter(const TCHAR*, DWORD, FOutputDevice*) override
    {
        GError->Log(TEXT("Called FFileManagerError::CreateFileWriter"));
        return nullptr;
    }
    INT FileSize(const TCHAR*) override { return -1; }
    UBOOL Delete(const TCHAR*, UBOOL, UBOOL) override { return 0; }
    UBOOL Copy(const TCHAR*, const TCHAR*, UBOOL, UBOOL, UBOOL, FCopyProgress*) override { return 0; }
    UBOOL Move(const TCHAR*, const TCHAR*, UBOOL, UBOOL, UBOOL) override { return 0; }
    SQWORD GetGlobalTime(const TCHAR*) override { return 0; }
    UBOOL SetGlobalTime(const TCHAR*) override { return 0; }
    UBOOL MakeDirectory(const TCHAR*, UBOOL) override { return 0; }
    UBOOL DeleteDirectory(const TCHAR*, UBOOL, UBOOL) override { return 0; }
    TArray<FString> FindFiles(const TCHAR*, UBOOL, UBOOL) override { return {}; }
    UBOOL SetDefaultDirectory(const TCHAR*) override { return 0; }
    FString GetDefaultDirectory() override { return {}; }
};

static FMallocError MallocError;
static FFileManagerError FileManagerError;
// Starts with the address of a static object, so the pointer isn't null even while constructors of
// other globals run.
FMalloc* GMalloc = &MallocError;
FFileManager* GFileManager = &FileManagerError;
