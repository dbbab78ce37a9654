// Hardware faults as exceptions, and the user's wish to break off.

#include <signal.h>
#include <sys/mman.h>
#include <unistd.h>
#include <exception>
#include <thread>
#include "KvPlatformStart.h"

// Runs on the stack of the signal, and unwinds into the code that faulted.
static void ThrowFault(INT Signal)
{
    throw Signal;
}

// Faults that no guard could catch: those outside of all guards, and those where the compiler expected none.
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
    // Large enough to report an error from: that may take a window. The pages cost nothing until then.
    constexpr size_t StackSize = 1 << 20;
    stack_t Stack = {};
    Stack.ss_sp = mmap(nullptr, StackSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    Stack.ss_size = StackSize;
    checkthat(Stack.ss_sp != MAP_FAILED);
    checkthat(sigaltstack(&Stack, nullptr) == 0);

    struct sigaction Action = {};
    Action.sa_handler = ThrowFault;
    Action.sa_flags = SA_ONSTACK | SA_NODEFER; // the handler never returns, so the signal must stay open
    for (INT Signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL})
        sigaction(Signal, &Action, nullptr);
    std::set_terminate(ReportUncaught);
}

// The first break asks the program to end, the second one ends it. A thread waits for them: no handler interrupts the
// others, and what it asks for may take its time.

static sigset_t Breaks;

static void HandleBreaks()
{
    for (INT Signal; sigwait(&Breaks, &Signal) == 0;)
    {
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
    sigemptyset(&Breaks);
    for (INT Signal : {SIGINT, SIGTERM, SIGHUP})
    {
        struct sigaction Present;
        sigaction(Signal, nullptr, &Present);
        if (Present.sa_handler != SIG_IGN) // by "nohup", or a script that runs us in the background
            sigaddset(&Breaks, Signal);
    }
    pthread_sigmask(SIG_BLOCK, &Breaks, nullptr); // for all threads that begin from now on
    std::thread(HandleBreaks).detach();
}
