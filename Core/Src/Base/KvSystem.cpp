// The core's settings and its own console commands.

#include "Base/KvCommandTable.h"
#include "Base/KvPassword.h"
#include "Core.h"
#include "Script/KvClassTable.h"

void USystem::StaticConstructor()
{
    DeclareMembers(StaticClass());
}

// Console commands that cause faults, to test the fault handling

static void WriteToNull(const TCHAR* Cmd, FOutputDevice& Ar)
{
    Ar.Log(TEXT("Kalvex crashing with voluntary GPF"));
    static INT* volatile NullPointer = nullptr;
    *NullPointer = 123;
}

static INT Recurse(INT Depth)
{
    volatile INT Step = 1;
    return Step ? Recurse(Depth + Step) + Step : Depth;
}

static void OverflowStack(const TCHAR* Cmd, FOutputDevice& Ar)
{
    Ar.Log(TEXT("Recursing"));
    Recurse(0);
}

// Allocates memory until the process has no address space left, to test how the program handles this error.
// Never writes to the memory: the system provides memory only when it is written to, so other programs keep
// theirs.
static void EatMemory(const TCHAR* Cmd, FOutputDevice& Ar)
{
    Ar.Log(TEXT("Eating up all available memory"));
    for (;;)
        appMalloc(65536 * 16, TEXT("EatMem"));
}

static void Crash(const TCHAR* Cmd, FOutputDevice& Ar)
{
    GError->Log(TEXT("Kalvex crashed at your request"));
}

// Console commands that restart the program and show its state

// Restarts the program, for settings that apply only at start. A program that is started twice usually hands
// its command line to the first instance. The new process must not do this, because this one is ending.
static void Relaunch(const TCHAR* Parms, FOutputDevice& Ar)
{
    GLog->Logf(TEXT("Relaunch: %s"), *appHidePasswords(Parms));
    GConfig->Flush(0);
    appReleaseSaveSlot();
    const FString Program = appExecutable();
    GLog->Logf(TEXT("GetModuleFileName returned %s"), *Program);
    if (appCreateProc(*(FString(TEXT("\"")) + Program + TEXT("\"")), *(FString(Parms) + TEXT(" -NewWindow"))))
        appRequestExit(0);
}

static void ShowMemory(const TCHAR* Cmd, FOutputDevice& Ar)
{
    const FMemoryStatus Memory = appGetMemoryStatus();
    Ar.Logf(TEXT("Memory available: Phys=%iK Pagef=%iK Virt=%iK"), Memory.PhysicalLeft, Memory.PageFileLeft,
            Memory.VirtualLeft);
    const INT Used = Memory.PhysicalTotal - Memory.PhysicalLeft;
    Ar.Logf(TEXT("Memory load = %i%%"), INT(SQWORD(Used) * 100 / Max(Memory.PhysicalTotal, 1)));
}

static void ShowConfig(const TCHAR* Cmd, FOutputDevice& Ar)
{
    GConfig->Dump(Ar);
}

UBOOL USystem::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    static constexpr FCommand Commands[] = {
        {TEXT("MEMSTAT"), ShowMemory},
        {TEXT("CONFIGHASH"), ShowConfig},
        {TEXT("RELAUNCH"), Relaunch},
    };
    static constexpr FCommand DebugCommands[] = {
        {TEXT("CRASH"), Crash},
        {TEXT("GPF"), WriteToNull},
        {TEXT("RECURSE"), OverflowStack},
        {TEXT("EATMEM"), EatMemory},
    };
    if (ParseCommand(&Cmd, TEXT("DEBUG")))
        return RunCommand(DebugCommands, Cmd, Ar);
    return RunCommand(Commands, Cmd, Ar);
}
