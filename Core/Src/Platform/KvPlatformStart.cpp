// Queries the machine's properties at start-up.

#include "KvPlatformStart.h"
#include <sys/resource.h>
#include <sys/utsname.h>
#include <cstdio>
#include <ctime>
#include "Platform/KvStream.h"

void appPlatformPreInit()
{
    guard(appPlatformPreInit);
    utsname System;
    if (uname(&System) == 0)
        GLog->Logf(NAME_Init, TEXT("Detected: %s %s"), appFromAnsi(System.sysname),
                   appFromAnsi(System.release));
    GUnicodeOS = 1;
    unguard;
}

// Reads the value of a line "Key: 123 kB", or returns 0.
static INT ReadKilobytes(const ANSICHAR* Filename, const ANSICHAR* Key)
{
    INT Result = 0;
    if (FILE* File = std::fopen(Filename, "r"))
    {
        const size_t KeyLength = std::strlen(Key);
        ANSICHAR Line[256];
        // The colon check keeps a key from matching a longer name that starts with it. The %d
        // skips the blanks before the number.
        while (std::fgets(Line, sizeof(Line), File))
            if (std::strncmp(Line, Key, KeyLength) == 0 && Line[KeyLength] == ':')
                std::sscanf(Line + KeyLength + 1, "%d", &Result);
        std::fclose(File);
    }
    return Result;
}

FMemoryStatus appGetMemoryStatus()
{
    // 4 GiB in kilobytes, the unit of the other values here.
    constexpr INT AddressSpace = 4 * 1024 * 1024;
    const ANSICHAR* Machine = "/proc/meminfo";
    return {ReadKilobytes(Machine, "MemTotal"),
            ReadKilobytes(Machine, "MemAvailable"),
            ReadKilobytes(Machine, "SwapTotal"),
            ReadKilobytes(Machine, "SwapFree"),
            AddressSpace,
            AddressSpace - ReadKilobytes("/proc/self/status", "VmSize")};
}

static void GetMemory()
{
    guard(GetMemory);
    const FMemoryStatus Memory = appGetMemoryStatus();
    // Multiplies in 64 bits and limits the result to what a DWORD can hold: 8 GiB is 8388608 K or
    // 8589934592 bytes, and becomes 4294967295.
    GPhysicalMemory = DWORD(Min(QWORD(Memory.PhysicalTotal) * 1024, QWORD(0xFFFFFFFF)));
    GLog->Logf(NAME_Init, TEXT("Memory total: Phys=%iK Avail=%iK Pagef=%iK Virt=%iK"), Memory.PhysicalTotal,
               Memory.PhysicalLeft, Memory.PageFileTotal, Memory.VirtualTotal);
    unguard;
}

static void GetWorkingSet()
{
    guard(GetWorkingSet);
    rlimit Limit;
    // The casts keep only the low 32 bits, so an unlimited value is printed as FFFFFFFF.
    if (getrlimit(RLIMIT_RSS, &Limit) == 0)
        GLog->Logf(NAME_Init, TEXT("Working set: %X / %X"), DWORD(Limit.rlim_cur), DWORD(Limit.rlim_max));
    unguard;
}

void appPlatformInit()
{
    guard(appPlatformInit);
    // Must come before any step that starts a thread. Threads inherit the blocked signals from
    // their creator, and one that was started earlier could still receive Ctrl+C directly, which
    // would end the program without the orderly exit.
    InstallBreakHandler();
    // The time counts whole seconds, so two programs that start within the same second get the
    // same seed.
    appSRand(DWORD(std::time(nullptr)));
    GLog->Logf(NAME_Init, TEXT("Computer: %s"), appComputerName());
    GLog->Logf(NAME_Init, TEXT("User: %s"), appUserName());
    GetMemory();
    GetWorkingSet();
    MeasureProcessor();
    appEnableFastMath(0);

    appSetAdpcmAlloc(malloc);
    appSetAdpcmFree(free);
    FFileStream::StartThread();
    unguard;
}
