// Starts other programs, and ends this one.

#include <cerrno>
#include <fcntl.h>
#include <sched.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>
#include <atomic>
#include <ctime>
#include <fstream>
#include <sstream>
#include <thread>
#include <vector>
#include "Base/KvPassword.h"
#include "Core.h"
#include "Platform/KvProcess.h"

// Returns the system's description of a process, from the field behind the program's name. If the system has
// none, the result is empty.
static std::istringstream DescribeProcess(INT Process)
{
    std::ifstream File("/proc/" + std::to_string(Process) + "/stat");
    const std::string Text(std::istreambuf_iterator<char>(File), {});
    return std::istringstream(Text.substr(Text.rfind(')') + 1));
}

// Returns whether a process has ended. It keeps its ID until its parent process has read its exit code.
static UBOOL HasEnded(INT Process)
{
    char State = 0;
    DescribeProcess(Process) >> State;
    return State == 'Z' || State == 'X' || (kill(Process, 0) != 0 && errno == ESRCH);
}

// Returns when the process was started, in seconds since 1970, or 0 if the system doesn't tell.
static SQWORD GetStartTime(INT Process)
{
    // The 20th field is the time when the process was started, in clock ticks since the start of the system.
    std::istringstream Fields = DescribeProcess(Process);
    std::string Field;
    for (INT i = 0; i < 20; i++)
        Fields >> Field;
    if (!Fields)
        return 0;
    timespec Uptime;
    clock_gettime(CLOCK_BOOTTIME, &Uptime);
    return std::time(nullptr) - Uptime.tv_sec + std::atoll(Field.c_str()) / sysconf(_SC_CLK_TCK);
}

UBOOL IsRunning(INT Process, SQWORD Time)
{
    constexpr INT Rounding = 2; // inaccuracy of GetStartTime, in seconds
    return Process > 0 && !HasEnded(Process) && GetStartTime(Process) <= Time + Rounding;
}

// Splits a command line into arguments, at blanks outside of quotes. An argument that contains a backslash is
// a path in the engine's form. It is converted to the form of the operating system, which has slashes.
static std::vector<std::string> SplitCommandLine(const FString& CommandLine)
{
    std::vector<std::string> Result;
    const TCHAR* Text = *CommandLine;
    while (*Text)
    {
        if (*Text == ' ')
        {
            Text++;
            continue;
        }
        std::u16string Argument;
        for (UBOOL Quoted = 0; *Text && (Quoted || *Text != ' '); Text++)
        {
            if (*Text == '"')
                Quoted = !Quoted;
            else
                Argument += *Text;
        }
        const UBOOL HoldsPath = Argument.find('\\') != Argument.npos;
        Result.push_back(HoldsPath ? appToHostPath(Argument.c_str()) : appToUtf8(Argument.c_str()));
    }
    return Result;
}

// Starts a program. A name without a folder is searched in PATH. Returns 0 on failure.
static pid_t StartProgram(std::vector<std::string> Arguments)
{
    if (Arguments.empty())
        return 0;
    std::vector<ANSICHAR*> Pointers;
    for (std::string& Argument : Arguments)
        Pointers.push_back(Argument.data());
    Pointers.push_back(nullptr);

    // Makes the system keep the exit codes of ended child processes, which waitpid reads. The process that
    // started this one may have disabled this.
    struct sigaction ChildAction;
    if (sigaction(SIGCHLD, nullptr, &ChildAction) == 0 && ChildAction.sa_handler == SIG_IGN)
        signal(SIGCHLD, SIG_DFL);
    INT PipeEnds[2];
    if (pipe2(PipeEnds, O_CLOEXEC) != 0)
        return 0;
    const pid_t Process = fork();
    if (Process == 0)
    {
        // Ctrl+C reaches all programs of a terminal, but is meant only for the one that starts the new program. So the new
        // program leaves the terminal. Ignoring the signals for a moment discards those that it has already received.
        setsid();
        for (const INT Signal : {SIGINT, SIGTERM, SIGHUP})
            signal(Signal, signal(Signal, SIG_IGN));
        signal(SIGPIPE, SIG_DFL); // servers ignore it, and the new program would inherit this
        // The core blocks these signals. The new program would inherit this, and ignore them.
        sigset_t None;
        sigemptyset(&None);
        sigprocmask(SIG_SETMASK, &None, nullptr);
        execvp(Pointers[0], Pointers.data());
        const ssize_t Written = write(PipeEnds[1], "", 1);
        _exit(Written ? 127 : 126);
    }
    // Finds out through the pipe whether the child process could start the new program. If execvp succeeds,
    // the system closes the child's end of the pipe, and read returns 0. If it fails, the child writes one
    // byte. This process must first close its own copy of that end, because read would otherwise wait
    // forever.
    close(PipeEnds[1]);
    BYTE Failed;
    const UBOOL IsRunning = Process > 0 && TEMP_FAILURE_RETRY(read(PipeEnds[0], &Failed, 1)) == 0;
    close(PipeEnds[0]);
    if (Process > 0 && !IsRunning)
        waitpid(Process, nullptr, 0);
    return IsRunning ? Process : 0;
}

// A started program. A thread waits for the program's end, because the system otherwise keeps its entry in
// the process table.
struct FChild
{
    explicit FChild(pid_t InProcess) : Process(InProcess)
    {
        std::thread(
            [this]
            {
                INT Status = 0;
                if (TEMP_FAILURE_RETRY(waitpid(Process, &Status, 0)) == Process)
                    ReturnCode = WIFEXITED(Status) ? SBYTE(WEXITSTATUS(Status)) : -WTERMSIG(Status);
                HasEnded = 1;
            })
            .detach();
    }

    const pid_t Process;
    INT ReturnCode = -1; // the exit code, of which the system keeps only the lowest byte
    std::atomic<UBOOL> HasEnded = 0;
};

// Starts a program. The returned record is never freed, because the caller can ask for the exit code at any
// time.
static FChild* StartChild(const std::vector<std::string>& Arguments)
{
    const pid_t Process = StartProgram(Arguments);
    return Process ? new FChild(Process) : nullptr;
}

static UBOOL StartDetached(const std::vector<std::string>& Arguments)
{
    return StartChild(Arguments) != nullptr;
}

void* appCreateProc(const TCHAR* URL, const TCHAR* Parms, UBOOL RealTime)
{
    GLog->Logf(TEXT("CreateProc %s %s"), URL, *appHidePasswords(Parms));
    FChild* Child = StartChild(SplitCommandLine(FString::Printf(TEXT("%s %s"), URL, Parms)));
    if (Child && RealTime)
    {
        const sched_param Lowest = {1};
        sched_setscheduler(Child->Process, SCHED_RR, &Lowest); // needs the privilege for real-time priority
    }
    return Child;
}

UBOOL appGetProcReturnCode(void* Process, INT* ReturnCode)
{
    const FChild* Child = static_cast<FChild*>(Process);
    if (!Child || !Child->HasEnded)
        return 0;
    *ReturnCode = Child->ReturnCode;
    return 1;
}

static void SetLaunchError(FString* Error, UBOOL Started)
{
    if (Error)
        *Error = Started ? TEXT("") : LocalizeError("UrlFailed", TEXT("Core"));
}

// Opens a web or mail address in the user's browser or mail program. Refuses all other addresses, because a
// server may have sent them.
void appLaunchURL(const TCHAR* URL, const TCHAR* Parms, FString* Error)
{
    GLog->Logf(TEXT("LaunchURL %s %s"), URL, Parms ? Parms : TEXT(""));
    UBOOL Started = 0;
    for (const TCHAR* Scheme : {TEXT("http://"), TEXT("https://"), TEXT("mailto:")})
        if (appStrnicmp(URL, Scheme, appStrlen(Scheme)) == 0)
            Started = StartDetached({"xdg-open", appToUtf8(URL)});
    SetLaunchError(Error, Started);
}

// Runs a program, or opens a document in the user's preferred application.
void appLaunchDocument(const TCHAR* Path, const TCHAR* Parms, FString* Error)
{
    GLog->Logf(TEXT("LaunchURL %s %s"), Path, Parms ? Parms : TEXT(""));
    std::vector<std::string> Arguments = SplitCommandLine(Parms);
    Arguments.insert(Arguments.begin(), appToHostPath(Path));
    SetLaunchError(Error, StartDetached(Arguments) || StartDetached({"xdg-open", Arguments[0]}));
}

void appRequestExit(UBOOL Force)
{
    GLog->Logf(TEXT("appRequestExit(%i)"), Force);
    if (Force)
        _exit(1);
    GIsRequestingExit = 1;
    GDesktop->Quit();
}
