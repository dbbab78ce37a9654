// Converts hardware faults to exceptions, and handles Ctrl+C.

#include <signal.h>
#include <sys/mman.h>
#include <unistd.h>
#include <exception>
#include <thread>
#include "KvPlatformStart.h"
#include "Script/KvVisit.h"

// The signal handler: converts a hardware fault to an exception. It runs on the signal stack, and the
// exception unwinds the code that caused the fault.
static void ThrowFault(INT Signal, siginfo_t* Info, void*)
{
    // Access through a null pointer and division by zero don't damage memory. During a visit to a server,
    // such a fault therefore ends only the visit. Any other fault ends the program, because memory may be
    // damaged.
    constexpr uintptr_t NullPages = 65536;
    if (Signal == SIGFPE || (Signal == SIGSEGV && reinterpret_cast<uintptr_t>(Info->si_addr) < NullPages))
        FVisit::CatchError(TEXT("General protection fault"));
    throw Signal;
}

// The terminate handler: reports faults that no guard could catch, because they occurred outside of all
// guards, or in code that the compiler considers non-throwing.
[[noreturn]] static void ReportUncaught()
{
    try
    {
        if (std::current_exception())
            throw;
    }
    catch (const TCHAR* Message)
    {
        appStrcpy(GErrorHist, Message);
    }
    catch (...)
    {
    }
    GError->HandleError();
    _exit(1);
}

void appInstallFaultHandler()
{
    // The signal stack must be large enough for reporting the error, possibly in a window. Its pages take no
    // memory until they are used.
    constexpr size_t StackSize = 1 << 20;
    stack_t Stack = {};
    Stack.ss_sp = mmap(nullptr, StackSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    Stack.ss_size = StackSize;
    checkthat(Stack.ss_sp != MAP_FAILED);
    checkthat(sigaltstack(&Stack, nullptr) == 0);

    struct sigaction Action = {};
    Action.sa_sigaction = ThrowFault;
    // the handler throws instead of returning, so the signal must not be blocked
    Action.sa_flags = SA_ONSTACK | SA_NODEFER | SA_SIGINFO;
    for (INT Signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL})
        sigaction(Signal, &Action, nullptr);
    std::set_terminate(ReportUncaught);
}

// The first Ctrl+C asks the program to exit, the second one kills it. Other signals never kill it, because the
// system sends several at once when a terminal is closed or the user logs out. A separate thread waits for the
// signals, because a signal handler would interrupt other code and could call only few functions.

static sigset_t BreakSignals;

static void HandleBreaks()
{
    for (INT Signal; sigwait(&BreakSignals, &Signal) == 0;)
    {
        if (GIsRequestingExit && Signal != SIGINT)
            continue;
        if (GIsRequestingExit)
        {
            GLog->Log(NAME_Critical, TEXT("Aborted!"));
            _exit(1);
        }
        GIsRequestingExit = 1;
        GDesktop->Quit();
    }
}

void InstallBreakHandler()
{
    sigemptyset(&BreakSignals);
    for (INT Signal : {SIGINT, SIGTERM, SIGHUP})
    {
        struct sigaction Present;
        sigaction(Signal, nullptr, &Present);
        if (Present.sa_handler != SIG_IGN) // a signal that "nohup" ignores stays ignored
            sigaddset(&BreakSignals, Signal);
    }
    pthread_sigmask(SIG_BLOCK, &BreakSignals,
                    nullptr); // threads that are created later inherit this
    std::thread(HandleBreaks).detach();
}
