/*
 * Handles console commands that show, hide or focus windows, and opens property windows for actors
 * and settings. FExecHook::Exec looks the command up in its tables, whose entries point to the
 * static functions here, and treats the preferences window apart, because that window needs a
 * member of the hook. The commands that concern the game find the player and the game's window
 * through the first engine object. Without an engine they still run, but with no viewport.
 */
#include "KvEngineWin.h"
#include "Base/KvCommandTable.h"

static void ShowLog(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (!GLogWindow)
        return;
    GLogWindow->Show(1);
    GLogWindow->BringWindowToTop();
    GLogWindow->SetFocus();
}

static void HideLog(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (GLogWindow)
        GLogWindow->Show(0);
}

static UViewport* FindViewport()
{
    FObjectCursor It(UEngine::StaticClass());
    return It ? static_cast<UEngine*>(*It)->GetFirstViewport() : nullptr;
}

static void TakeFocus(const TCHAR* Cmd, FOutputDevice& Ar)
{
    UViewport* Viewport = FindViewport();
    // Window stays null if there is no viewport, or if no WWindow belongs to its handle; the
    // command then does nothing.
    if (WWindow* Window = Viewport ? WWindow::Find(Viewport->GetWindowHandle()) : nullptr)
        Window->BringWindowToTop();
}

static void RefuseService(const TCHAR* Cmd, FOutputDevice& Ar)
{
    // Reports an error, because the web page that the command would open no longer exists.
    Ar.Log(LocalizeError("UrlFailed", TEXT("Core")));
}

// ---- Editing actors ----------------------------------------------------------------------------------------

// Returns the actor of this class that is nearest to the player, in the player's level. Without a player,
// returns the first such actor in any level.
static AActor* FindNearest(UClass* Class, const AActor* Player)
{
    AActor* Best = nullptr;
    FLOAT BestDistance = 999999.f;
    for (FObjectCursor It(Class); It; ++It)
    {
        AActor* Actor = static_cast<AActor*>(*It);
        // Skips actors that are marked as deleted but are still in memory.
        if (Actor->bDeleteMe || (Player && Actor->XLevel != Player->XLevel))
            continue;
        const FLOAT Distance = Player ? (Actor->Location - Player->Location).Size() : 0.f;
        // Without a player every distance is 0, so the first actor wins (0 < 999999) and later
        // ones don't replace it (0 < 0 is false). With a player, an actor at a distance of 999999
        // or more isn't found.
        if (Distance < BestDistance)
        {
            Best = Actor;
            BestDistance = Distance;
        }
    }
    return Best;
}

// Prefers the actor in the player's level: others in memory can have the same name.
static AActor* FindByName(FName Name, const AActor* Player)
{
    AActor* Found = nullptr;
    for (FObjectCursor It(AActor::StaticClass()); It; ++It)
    {
        AActor* Actor = static_cast<AActor*>(*It);
        // The first match in any level is kept for the time being, and a later match in the
        // player's level replaces it. This is why the loop doesn't stop at the first match.
        if (Actor->GetFName() == Name && !Actor->bDeleteMe &&
            (!Found || (Player && Actor->XLevel == Player->XLevel)))
            Found = Actor;
    }
    return Found;
}

static void EditActor(const TCHAR* Cmd, FOutputDevice& Ar)
{
    UViewport* Viewport = FindViewport();
    const AActor* Player = Viewport ? Viewport->Actor : nullptr;
    UClass* Class = nullptr;
    FName Name = NAME_None;
    AActor* Actor = nullptr;
    // "Class=" comes before "Name=", which is read only if no class was found. A class that isn't
    // an actor class leaves Actor null and so ends in the message below.
    if (ParseObject(Cmd, TEXT("Class="), Class, ANY_OUTER))
        Actor = Class->IsChildOf(AActor::StaticClass()) ? FindNearest(Class, Player) : nullptr;
    else if (Parse(Cmd, TEXT("Name="), Name))
        Actor = FindByName(Name, Player);
    if (!Actor)
    {
        Ar.Log(TEXT("Bad or missing class or name"));
        return;
    }
    // The pointer isn't kept, so each EditActor command opens a window of its own, unlike the
    // preferences window.
    WObjectProperties* Window = new WObjectProperties(TEXT("EditActor"), 0, TEXT(""), nullptr, 1);
    Window->OpenWindow(Viewport ? Viewport->GetWindowHandle() : 0);
    // SetObjects gets an array of UObject pointers. C++ doesn't convert an AActor** to a
    // UObject**, so this variable serves as an array of one element.
    UObject* Object = Actor;
    Window->Root.SetObjects(&Object, 1);
    Window->Show(1);
    Window->BringWindowToTop(); // some desktops leave the focus, and with it the mouse, to the game
}

// ---- Preferences window ------------------------------------------------------------------------------------

void FExecHook::ShowPreferences()
{
    if (!Preferences)
    {
        Preferences = new WConfigProperties(TEXT("Preferences"),
                                            LocalizeGeneral("AdvancedOptionsTitle", TEXT("Window")));
        // The hook lets NotifyDestroy learn that the window is gone. This object must therefore
        // exist for as long as the window does.
        Preferences->SetNotifyHook(this);
        Preferences->OpenWindow(GLogWindow ? GLogWindow->hWnd : 0);
    }
    Preferences->Show(1);
    Preferences->SetFocus();
}

// Forgets the closed window, so that the next Preferences command creates a new one instead of
// using a dangling pointer. Other windows may report here too, hence the comparison.
void FExecHook::NotifyDestroy(void* Src)
{
    if (Src == Preferences)
        Preferences = nullptr;
}

// ---- Command dispatch --------------------------------------------------------------------------------------

UBOOL FExecHook::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(FExecHook::Exec);
    static constexpr FCommand Commands[] = {{TEXT("ShowLog"), ShowLog},
                                            {TEXT("TakeFocus"), TakeFocus},
                                            {TEXT("EditActor"), EditActor},
                                            {TEXT("HideLog"), HideLog}};
    static constexpr FCommand ClientCommands[] = {{TEXT("MPLAYER"), RefuseService},
                                                  {TEXT("HEAT"), RefuseService}};
    if (RunCommand(Commands, Cmd, Ar))
        return 1;
    // In a client the second table has the last word, so the Preferences command below is handled
    // only outside a client.
    if (GIsClient)
        return RunCommand(ClientCommands, Cmd, Ar);
    if (!ParseCommand(&Cmd, TEXT("Preferences")))
        return 0;
    ShowPreferences();
    return 1;
    unguard;
}
