// Starts the engine.

#include <fcntl.h>
#include <sys/file.h>
#include "Game/KvGameEngine.h"
#include "KvGameMenu.h"

// Locks a file in the user's folder until the process ends. Tools recognise a running program by this lock.
static void MarkAsRunning()
{
    const std::string Name = appToHostPath(*(FString(appUserDir()) * TEXT("KalvexIsRunning")));
    const INT File = open(Name.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (File >= 0)
        flock(File, LOCK_SH | LOCK_NB);
}

void ListenForLaterStarts()
{
    StartListening(appPackage(),
                   [](const TCHAR* Text)
                   {
                       if (GFrontEnd)
                           GFrontEnd->OnSecondStart(Text);
                       else if (GLogWindow)
                           GLogWindow->OnCopyData(Text);
                   });
}

void StopSavingSettings()
{
    for (const TCHAR* File : {TEXT("System.ini"), TEXT("User.ini")})
        GConfig->Cancel(File);
}

// Shows the game's menu, except in the editor, on a dedicated server, or if the command line starts a game
// directly. Returns 1 if the menu wasn't shown, so that this process runs the engine itself. Returns 0 after
// the menu: the chosen game runs in another process, or the user has quit.
static UBOOL ShowFrontEnd()
{
    guard(ConfigUI);
    const TCHAR* Cmd = appCmdLine();
    if (GIsEditor || !GIsClient || GDebugger || ParseParam(Cmd, TEXT("SAVESLOT=")) ||
        ParseParam(Cmd, TEXT("NOFRONTEND")))
        return 1;
    HideSplash();
    WFrontEnd FrontEnd;
    FrontEnd.Advance(new WFrontEndPageMainMenu(&FrontEnd));
    return FrontEnd.DoModal(hInstanceWindow) != 0;
    unguard;
}

static void RaiseFirstRun()
{
    constexpr INT CurrentRun = 433;
    INT FirstRun = 0;
    GConfig->GetInt(TEXT("FirstRun"), TEXT("FirstRun"), FirstRun);
    GConfig->SetInt(TEXT("FirstRun"), TEXT("FirstRun"), Max(FirstRun, CurrentRun));
}

// Asks the user to insert the disc if the game's data isn't installed.
static void FindData()
{
    const TCHAR* Sample = TEXT("Textures\\Palettes.kvtx");
    const FString CdPath = GConfig->GetStr(TEXT("Engine.Engine"), TEXT("CdPath"));
    if (!CdPath || GIsEditor || GFileManager->FileSize(*(FString(TEXT("..")) * Sample)) > 0)
        return;
    while (GFileManager->FileSize(*(CdPath * Sample)) <= 0)
        if (!GDesktop->MessageBox(LocalizeGeneral("InsertCdText", TEXT("Window")),
                                  LocalizeGeneral("InsertCdTitle", TEXT("Window")), MESSAGEBOX_OkCancel))
        {
            GIsCriticalError = 1;
            std::_Exit(0);
        }
}

static void ShowStartupSplash()
{
    const TCHAR* Cmd = appCmdLine();
    if (GIsClient && !GIsEditor && !ParseParam(Cmd, TEXT("LOG")) && !appStrfind(Cmd, TEXT("TestRenDev")))
        ShowSplash(TEXT("..\\Help\\splashint.bmp"));
}

static UEngine* MakeEngine(UClass* Base)
{
    UEngine* Engine = GIsEditor ? MakeConfigured<UEngine>(TEXT("EditorEngine"))
                                : MakeConfigured<UGameEngine>(TEXT("GameEngine"));
    if (Base && !Engine->IsA(Base))
        appFailCast(Engine, Base);
    Engine->Init();
    return Engine;
}

UEngine* InitEngine(UClass* Base)
{
    guard(InitEngine);
    const FMallocTag Tag(TEXT("InitEngine"));
    const FTime StartTime = appSeconds(), StartProcessTime = appProcessSeconds();
    static FExecHook ExecHook;
    GExec = &ExecHook;
    MarkAsRunning();

    FString Command;
    if (Parse(appCmdLine(), TEXT("consolecommand="), Command))
    {
        GLog->Logf(TEXT("Executing console command %s"), *Command);
        GExec->Exec(*Command, *GLog);
        return nullptr;
    }
    if (FString Device; Parse(appCmdLine(), TEXT("testrendev="), Device))
    {
        TestRenderDevice(*Device);
        return nullptr;
    }
    if (!ShowFrontEnd())
        return nullptr;

    ShowStartupSplash();
    delete GFileManager->CreateFileWriter(*(FString(appUserDir()) + TEXT("Running.ini")), 0, GNull);
    RaiseFirstRun();
    FindData();
    UEngine* Engine = MakeEngine(Base);
    GLog->Logf(TEXT("Startup time: %f seconds total, %f app"), (appSeconds() - StartTime).GetDouble(),
               (appProcessSeconds() - StartProcessTime).GetDouble());
    return Engine;
    unguard;
}

void FinishEngine(UEngine* Engine)
{
    guard(FinishEngine);
    if (Engine->Audio)
        Engine->Audio->SetViewport(nullptr);
    Engine->Exit();
    unguard;
}
