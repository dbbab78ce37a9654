// The main function of the game.

#include <csignal>
#include "KvEngineWin.h"
#include "TMallocLog.h"

TCHAR GPackage[64] = TEXT("Launch");

// ---- Separate game processes -------------------------------------------------------------------------------

// Returns whether a second start must run a game of its own, instead of handing its URL to the running game.
static UBOOL NeedsOwnProcess(const TCHAR* CommandLine)
{
    for (const TCHAR* Word : {TEXT("Server"), TEXT("NewWindow"), TEXT("changevideo"), TEXT("TestRenDev")})
        if (appStrfind(CommandLine, Word))
            return 1;
    return 0;
}

// ---- Program startup ---------------------------------------------------------------------------------------

static void TakeRole()
{
    GIsServer = 1;
    GIsClient = !ParseParam(appCmdLine(), TEXT("SERVER"));
    GIsEditor = 0;
    GIsScriptable = 1;
    GLazyLoad = !GIsClient || ParseParam(appCmdLine(), TEXT("LAZY"));
}

static const TCHAR* const EngineSection = TEXT("Engine.Engine");

static void CountRun()
{
    const INT RunCount = appAtoi(GConfig->GetStr(EngineSection, TEXT("RunCount")));
    GConfig->SetString(EngineSection, TEXT("RunCount"), *FString::Printf(TEXT("%i"), RunCount + 1));
}

// Shows the makers' logos, each for the time in the settings
static void ShowLogos()
{
    struct FLogo
    {
        const TCHAR *Localized, *Default, *WaitTime;
    };
    static constexpr FLogo Logos[] = {
        {TEXT("..\\Help\\NorvikLogo%s.bmp"), TEXT("..\\Help\\NorvikLogo1.bmp"), TEXT("NorvikSplashWaitTime")},
        {TEXT("..\\Help\\TelmarLegal%s.bmp"), TEXT("..\\Help\\TelmarLegal.bmp"),
         TEXT("TelmarSplashWaitTime")}};

    const TCHAR* Cmd = appCmdLine();
    for (const TCHAR* Switch : {TEXT("SAVESLOT="), TEXT("NOFRONTEND"), TEXT("LOG"), TEXT("server")})
        if (ParseParam(Cmd, Switch))
            return;
    if (appStrfind(Cmd, TEXT("TestRenDev")))
        return;
    const FString Language = GConfig->GetStr(EngineSection, TEXT("Language"));
    for (const FLogo& Logo : Logos)
    {
        const FLOAT WaitTime = appAtof(GConfig->GetStr(EngineSection, Logo.WaitTime));
        if (WaitTime <= 0)
            continue;
        const FString Name = FString::Printf(Logo.Localized, *Language);
        ShowSplash(GFileManager->FileSize(*Name) < 0 ? Logo.Default : *Name);
        appSleep(WaitTime);
        HideSplash();
    }
}

static void OpenLogWindow()
{
    GLogWindow = new WLog(GProgramLog.Filename, TEXT("GameLog"));
    GLogWindow->OpenWindow(ParseParam(appCmdLine(), TEXT("LOG")));
    GLogWindow->Log(NAME_Title, LocalizeGeneral("Start", GPackage));
}

// ---- Messages of a dedicated server ------------------------------------------------------------------------
// A dedicated server shows no message boxes, but prints to the terminal. If a service manager has started the
// server, the manager's log receives these messages.

static void PrintMessage(const std::string& Text)
{
    std::fputs((Text + "\n").c_str(), stderr);
}

static void PrintServerError()
{
    const std::string Message = appToUtf8(GErrorHist);
    // The first line is the error. The call history follows it.
    PrintMessage("The server has ended with an error: " + Message.substr(0, Message.find("\r\n")));
}

static void WarnWithoutLog()
{
    if (!GProgramLog.LogAr)
        PrintMessage("The server can't write its log file " + appToHostPath(GProgramLog.Filename) +
                     ", and may lose changed settings and saved games. Set HOME to a folder that the user " +
                     appToUtf8(appUserName()) + " can write to");
}

// ---- Running the game --------------------------------------------------------------------------------------

static void RunExecFile(UEngine* Engine)
{
    FString File;
    if (UViewport* Viewport = Engine->GetFirstViewport();
        Viewport && Parse(appCmdLine(), TEXT("EXEC="), File))
        Viewport->Exec(*FString::Printf(TEXT("exec \"%s\""), *File), *GLogWindow);
}

static void Play()
{
    UEngine* Engine = InitEngine();
    if (!Engine)
        return;
    GLogWindow->Log(NAME_Title, LocalizeGeneral("Run", GPackage));
    HideSplash();
    RunExecFile(Engine);
    if (!GIsRequestingExit)
        MainLoop(Engine);
    FinishEngine(Engine);
    GFileManager->Delete(*(FString(appUserDir()) + TEXT("Running.ini")));
}

static INT Run()
{
    appStrcpy(GPackage, appPackage());
    TakeRole();
    if (GIsClient && !HasScreen())
    {
        appMessageBox(LocalizeError("NoScreen", GPackage), appPackage());
        return 1;
    }
    if (!GIsClient)
    {
        // If the output is a pipe whose reader has ended, no message must end the server, nor one of a library.
        std::signal(SIGPIPE, SIG_IGN);
        WarnWithoutLog();
    }
    CountRun();
    ShowLogos();
    InitWindowing();
    if (GIsClient)
        ListenForLaterStarts();
    OpenLogWindow();
    for (const TCHAR* Name : {TEXT("Engine") DLLEXT, TEXT("VTMenu.kv"), TEXT("Veltharn.kv")})
        GLog->Logf(TEXT("Looking for file: %s %d"), Name, GFileManager->FileSize(Name));

    Play();

    GMalloc->DumpAllocs();
    // Later starts still find this process until it has ended. They wait for its end, and then run the game themselves.
    GLogWindow->Log(NAME_Title, LocalizeGeneral("Exit", GPackage));
    delete GLogWindow;
    return 0;
}

int main(int ArgCount, char** Args)
{
    const std::u16string CommandLine = GetCommandLine(ArgCount, Args);
    if (!NeedsOwnProcess(CommandLine.c_str()))
    {
        const EInstanceAnswer Answer =
            BecomeRunningInstance(appPackage(), GetCommandLine(ArgCount - 1, Args + 1).c_str());
        if (Answer == INSTANCE_NoAnswer)
            std::fputs("The game is running already, but doesn't answer\n", stderr);
        if (Answer != INSTANCE_First)
            return Answer == INSTANCE_NoAnswer;
    }
    GIsClient = 1;
    FMalloc* Malloc = &GProgramMalloc;
    if (ParseParam(CommandLine.c_str(), TEXT("MEMSTAT")))
        Malloc = new TMallocLog;
    const INT ExitCode = RunProgram({.CommandLine = CommandLine, .Malloc = Malloc, .Main = Run});
    if (ExitCode && !GIsClient)
        PrintServerError();
    return ExitCode;
}
