#include "KvEngineWin.h"
#include "KvCommandTable.h"

static void ShowLog(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (!GLogWindow)
        return;
    GLogWindow->Show(1);
    GLogWindow->SetFocus();
}

static void HideLog(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (GLogWindow)
        GLogWindow->Show(0);
}

static UEngine* FindEngine()
{
    FObjectCursor It(UEngine::StaticClass());
    return It ? static_cast<UEngine*>(*It) : nullptr;
}

// The game's window, or null
static WWindow* FindFirstView()
{
    const UEngine* Engine = FindEngine();
    const UClient* Client = Engine ? Engine->Client : nullptr;
    return Client && Client->Viewports.Num() ? WWindow::Find(Client->Viewports(0)->GetWindowHandle())
                                             : nullptr;
}

static void TakeFocus(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (WWindow* View = FindFirstView())
        View->BringWindowToTop();
}

static void RefuseService(const TCHAR* Cmd, FOutputDevice& Ar)
{
    Ar.Log(LocalizeError("UrlFailed", TEXT("Core"))); // it has ceased
}

UBOOL FExecHook::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(FExecHook::Exec);
    static constexpr FCommand Commands[] = {
        {TEXT("ShowLog"), ShowLog}, {TEXT("TakeFocus"), TakeFocus}, {TEXT("HideLog"), HideLog}};
    static constexpr FCommand ClientCommands[] = {{TEXT("MPLAYER"), RefuseService},
                                                  {TEXT("HEAT"), RefuseService}};
    return RunCommand(Commands, Cmd, Ar) || (GIsClient && RunCommand(ClientCommands, Cmd, Ar));
    unguard;
}
