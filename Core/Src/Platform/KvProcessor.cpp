// The processor's name, features and speed.

#include <cpuid.h>
#include <unistd.h>
#include <algorithm>
#include <chrono>
#include <thread>
#include "KvPlatformStart.h"

// Each of the three samples divides the elapsed time by the cycles counted in it. The middle one
// of the sorted samples is used, so a single sample that was disturbed has no effect.
static void MeasureSpeed()
{
    guard(CheckCpuSpeed);
    using FClock = std::chrono::steady_clock;
    DOUBLE SecondsPerCycle[3];
    for (DOUBLE& Sample : SecondsPerCycle)
    {
        const auto StartTime = FClock::now();
        const QWORD StartCycle = __builtin_ia32_rdtsc();
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        // The sleep may last longer than 10 ms. That does no harm, because the division uses the
        // time that really passed: 12 ms and 36,000,000 cycles give the same 3000 MHz as 10 ms and
        // 30,000,000 cycles.
        const std::chrono::duration<DOUBLE> Elapsed = FClock::now() - StartTime;
        Sample = Elapsed.count() / DOUBLE(__builtin_ia32_rdtsc() - StartCycle - CYCLES_TO_MEASURE);
    }
    std::sort(std::begin(SecondsPerCycle), std::end(SecondsPerCycle));
    GTimestamp = 1;
    GSecondsPerCycle = FLOAT(SecondsPerCycle[1]);
    GLog->Logf(NAME_Init, TEXT("CPU Speed=%f MHz"), 0.000001 / GSecondsPerCycle);

    FLOAT Megahertz;
    // Has to come after the measurement, whose result it replaces. CPUSPEED=500 gives 0.000001 /
    // 500, or 2 nanoseconds per cycle. Zero and negative values are ignored, which also prevents a
    // division by zero.
    if (Parse(appCmdLine(), TEXT("CPUSPEED="), Megahertz) && Megahertz > 0.f)
    {
        GSecondsPerCycle = 0.000001f / Megahertz;
        GLog->Logf(NAME_Init, TEXT("CPU Speed Overridden=%f MHz"), 0.000001 / GSecondsPerCycle);
    }
    unguard;
}

struct FProcessorFeature
{
    const TCHAR* Text;
    DWORD Bit;
    UBOOL* Flag;
    const TCHAR* DisableSwitch; // command-line switch that disables this feature of the processor
};

static void FindFeatures(DWORD Bits, std::initializer_list<FProcessorFeature> Known, FString& Found)
{
    for (const FProcessorFeature& Feature : Known)
    {
        // A feature that is switched off is neither listed nor flagged. Flags are only set here,
        // never cleared.
        if (!(Bits & Feature.Bit) ||
            (Feature.DisableSwitch && ParseParam(appCmdLine(), Feature.DisableSwitch)))
            continue;
        Found += Feature.Text;
        if (Feature.Flag)
            *Feature.Flag = 1;
    }
}

static void IdentifyProcessor()
{
    guard(GetCpuInfo);
    DWORD Highest, Vendor[4] = {}, Version, Unused, More, Features;
    // The vendor's text is in the registers EBX, EDX, ECX in this order, but __get_cpuid returns
    // ECX before EDX, hence the indices 0, 2, 1. The fourth element stays zero and terminates the
    // text.
    if (!__get_cpuid(0, &Highest, &Vendor[0], &Vendor[2], &Vendor[1]) ||
        !__get_cpuid(1, &Version, &Unused, &More, &Features))
    {
        GLog->Log(NAME_Init, TEXT("Couldn't detect CPU: Probably 486 or non-Intel processor"));
        return;
    }

    static constexpr const TCHAR* Families[] = {TEXT("486-class processor"), TEXT("Pentium-class processor"),
                                                TEXT("PentiumPro-class processor"),
                                                TEXT("P7-class processor")};
    // Family 6 becomes index 2. A family below 4 wraps around to a huge unsigned number, so the
    // single comparison below catches it as well as families that are too high.
    const DWORD Family = (Version >> 8 & 0xF) - 4;
    const TCHAR* FamilyText = Family < std::size(Families) ? Families[Family] : TEXT("Unknown processor");

    FString Found;
    FindFeatures(Features,
                 {{TEXT(" CMov"), bit_CMOV, &GIsPentiumPro, nullptr},
                  {TEXT(" FPU"), 1 << 0, nullptr, nullptr},
                  {TEXT(" RDTSC"), 1 << 4, nullptr, nullptr},
                  {TEXT(" PAE"), 1 << 6, nullptr, nullptr},
                  {TEXT(" MMX"), bit_MMX, &GIsMMX, TEXT("NOMMX")},
                  {TEXT(" KNI"), bit_SSE, &GIsKatmai, TEXT("NOKNI")}},
                 Found);
    // __get_cpuid returns 0 if the processor lacks this extended leaf, and the feature is then
    // left out.
    if (__get_cpuid(0x80000001, &Version, &Unused, &More, &Features))
        FindFeatures(Features, {{TEXT(" 3DNow!"), bit_3DNOW, &GIs3DNow, TEXT("NOK6")}}, Found);

    GLog->Logf(NAME_Init, TEXT("CPU Detected: %s (%s)"), FamilyText,
               appFromAnsi(reinterpret_cast<const ANSICHAR*>(Vendor)));
    GLog->Logf(NAME_Init, TEXT("CPU Features:%s"), *Found);
    unguard;
}

void appEnableFastMath(UBOOL Enable)
{
    constexpr _WORD Precision = 0x0300; // x87 precision control: 0 means 24 bits, both bits set mean 64
    _WORD Control;
    // Reads the control word first so that only the two precision bits change; rounding mode and
    // exception masks are kept. SSE arithmetic has its own control register and isn't affected.
    asm volatile("fnstcw %0" : "=m"(Control));
    Control = Enable ? Control & ~Precision : Control | Precision;
    asm volatile("fldcw %0" : : "m"(Control));
}

void MeasureProcessor()
{
    MeasureSpeed();
    GPageSize = DWORD(sysconf(_SC_PAGESIZE));
    // A power of two shares no bit with its predecessor: 4096 & 4095 is 0.
    checktext(!(GPageSize & (GPageSize - 1)), "!(GPageSize&(GPageSize-1))");
    GProcessorCount = DWORD(sysconf(_SC_NPROCESSORS_ONLN));
    GLog->Logf(NAME_Init, TEXT("CPU Page size=%i, Processors=%i"), GPageSize, GProcessorCount);
    IdentifyProcessor();
}
