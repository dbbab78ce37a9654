// The game engine: start, frame loop and shutdown.

#include "Game/KvGameEngine.h"
#include "../Net/KvLogin.h"
#include "Engine.h"
#include "Base/KvNamedAddress.h"
#include "Base/KvPassword.h"
#include "Script/KvVisit.h"
#include "View/KvRender.h"
#include "Net/KvNetDriver.h"

UGameEngine::UGameEngine()
    : GLevel(nullptr)
    , GEntry(nullptr)
    , GPendingLevel(nullptr)
    , LastBrowseURL(TEXT(""))
    , ReplayViewport(nullptr)
    , bInDraw(0)
    , bWasPaused(1)
    , bMustSave(0)
{
}

void UGameEngine::StaticConstructor()
{
    for (UArrayProperty* Texts : {KV_SETTING(UArrayProperty, ServerActors, TEXT("Settings")),
                                  KV_SETTING(UArrayProperty, ServerPackages, TEXT("Settings"))})
        new (Texts, TEXT("StrProperty0"), RF_Public)
            UStrProperty(E_CppProperty, 0, TEXT("Settings"), PROP_Config);
}

void UGameEngine::Serialize(FArchive& Ar)
{
    guard(UGameEngine::Serialize);
    UEngine::Serialize(Ar);
    Ar << GLevel << GEntry << reinterpret_cast<UObject*&>(GPendingLevel);
    unguardf((TEXT("(%s)"), GetFullName()));
}

// ---- Start-up ----------------------------------------------------------------------------------------------

void UGameEngine::Init()
{
    guard(UGameEngine::Init);
    checktext(sizeof(*this) == size_t(GetClass()->GetPropertiesSize()),
              "sizeof(*this)==GetClass()->GetPropertiesSize()");
    UEngine::Init();
    GLevel = nullptr;
    ReplayViewport = nullptr;
    bInDraw = 0;
    appCleanFileCache();

    if (GIsClient)
        InitClient();
    FURL PlayerURL;
    PlayerURL.LoadURLConfig(TEXT("DefaultPlayer"), TEXT("User"));
    FURL StartURL;
    StartBrowsing(PlayerURL, StartURL);
    if (Client)
        OpenFirstViewport(StartURL);
    GLog->Logf(NAME_Init, TEXT("Game engine initialized"));
    if (INT Slot; Parse(appCmdLine(), TEXT("-LOAD="), Slot))
        RequestLoad(Slot);
    unguard;
}

void UGameEngine::InitClient()
{
    Client = MakeConfigured<UClient>(TEXT("ViewportManager"));
    Client->Init(this);
    Render = MakeConfigured<URenderBase>(TEXT("Render"));
    Render->Init(this);

    FString Error;
    if (!LoadMap(FURL(TEXT("Entry")), nullptr, nullptr, Error))
        GError->Logf(LocalizeError(TEXT("FailedBrowse"), TEXT("Engine")), TEXT("Entry"), *Error);
    std::swap(GLevel, GEntry);
}

// Returns the URL from the command line, or else the default map. Skips the word SERVER, which precedes the
// URL on a dedicated server. The game's menu puts a saved game in front of what the player has typed, which can be a
// server. So a URL behind it doesn't count.
static FString GetStartAddress()
{
    const TCHAR* Line = appCmdLine();
    if (appStrnicmp(Line, TEXT("-LOAD="), 6) == 0)
        return FURL::DefaultLocalMap;
    FString Address = appGetNamedAddress(Line);
    if (Address == TEXT("SERVER"))
        Address = appGetNamedAddress(Line);
    return Address ? Address : FURL::DefaultLocalMap;
}

// Starts the replay or the recording that the command line requests. For a replay, Address receives the URL
// with which the recorded game started.
void UGameEngine::OpenReplay(FString& Address)
{
    FString Name;
    if (Client && Parse(appCmdLine(), TEXT("-REPLAY="), Name) && InputReplay.Replay(*Name, *GLog))
        Address = InputReplay.GetURLStr();
    else if (Parse(appCmdLine(), TEXT("-RECORD="), Name))
        InputReplay.Record(*Name, *Address, *GLog);
}

void UGameEngine::StartBrowsing(const FURL& PlayerURL, FURL& StartURL)
{
    FString Address = GetStartAddress();
    OpenReplay(Address);
    StartURL = FURL(&PlayerURL, *Address, TRAVEL_Partial);
    if (!StartURL.Valid)
        GError->Logf(LocalizeError(TEXT("InvalidUrl"), TEXT("Engine")), *appHidePasswords(Address));

    FString Error;
    UBOOL HasArrived = Browse(StartURL, nullptr, Error);
    if (!HasArrived && !Error.Len() && Address != FURL::DefaultLocalMap)
        HasArrived = Browse(FURL(&PlayerURL, *FURL::DefaultLocalMap, TRAVEL_Partial), nullptr, Error);
    if (!HasArrived)
        GError->Logf(LocalizeError(TEXT("FailedBrowse"), TEXT("Engine")), *appHidePasswords(Address), *Error);
}

void UGameEngine::OpenFirstViewport(const FURL& URL)
{
    UInput::StaticInitInput();
    UViewport* Viewport = ReplayViewport = Client->CreateViewport(NAME_None);
    Viewport->Console = MakeConfigured<UConsole>(TEXT("Console"));
    Viewport->Console->_Init(Viewport);
    // Starts the sound before the player's pawn is created below, because the pawn starts the level's music.
    InitAudio();
    if (Audio)
        Audio->SetViewport(Viewport);

    FString Error;
    if (!GLevel->SpawnPlayActor(Viewport, ROLE_Simulated, URL, Error))
        GError->Logf(TEXT("%s"), *Error);
    Viewport->Input->Init(Viewport);
    Viewport->OpenWindow(0, 0, INDEX_NONE, INDEX_NONE, INDEX_NONE, INDEX_NONE);
    if (Viewport->RenDev)
        GLevel->DetailChange(Viewport->RenDev->HighDetailActors);
}

// ---- Leaving a server after an error -----------------------------------------------------------------------

// Returns to the entry level if an error has ended the visit to a server.
static void LeaveFailedServer(UGameEngine* Game)
{
    if (UViewport* Viewport = Game->GetFirstViewport(); Viewport && *FVisit::GetError())
        Game->SetClientTravel(Viewport, TEXT("?failed"), 0, TRAVEL_Absolute);
}

// ---- Frame loop --------------------------------------------------------------------------------------------

void UGameEngine::Tick(FLOAT DeltaSeconds)
{
    guard(UGameEngine::Tick);
    INT Cycles = 0;
    {
        FCycleCounter Counter(Cycles);
        if (Client && !Client->Viewports.Num())
        {
            GLog->Log(TEXT("All Windows Closed"));
            appRequestExit(0);
            return;
        }
        if (InputReplay.Paused())
            return;
        InputReplay.SerializeFrameTick(DeltaSeconds);
        FreeMouseWhilePaused();
        StaticTick();
        GCache.Tick();
        // A guest's request to leave a server is carried out before the server's script runs, because script
        // can request another journey, which would replace that of the player.
        if (GLevel && !GLevel->IsOwn() && TickClientTravel())
        {
            ReplayInput();
            return;
        }
        TickLevels(DeltaSeconds);
        LeaveFailedServer(this);
        RunDeferredCommands();
        if (TickSaving() || TickServerTravel(DeltaSeconds) || TickClientTravel())
        {
            ReplayInput();
            return;
        }
        if (GPendingLevel)
            TickPendingLevel(DeltaSeconds);
        TickClient(DeltaSeconds);
        ReplayInput();
    }
    FrameCycles = Cycles;
    GTicks++;
    unguard;
}

UBOOL UGameEngine::IsPausedFor(UViewport* Viewport) const
{
    return GLevel->GetLevelInfo()->Pauser.Len() || (Viewport->Actor && Viewport->Actor->bMenuShown) ||
           Viewport->bShowSystemCursor;
}

// Releases the mouse while a menu is open or a game in a window is paused.
void UGameEngine::FreeMouseWhilePaused()
{
    if (!Client || Client->Viewports.Num() != 1 || !GLevel || Client->Viewports(0)->IsFullscreen())
    {
        bWasPaused = 0;
        return;
    }
    UViewport* Viewport = Client->Viewports(0);
    const UBOOL IsPaused = IsPausedFor(Viewport);
    if (IsPaused && !bWasPaused)
        Viewport->SetMouseCapture(0, 0, 0);
    else if (!IsPaused && bWasPaused && Client->CaptureMouse)
        Viewport->SetMouseCapture(1, 1, 1);
    bWasPaused = IsPaused;
}

void UGameEngine::TickLevels(FLOAT DeltaSeconds)
{
    guard(TickLevel);
    GameTickCycles = 0;
    FCycleCounter Counter(GameTickCycles);
    // Frees what the ticks leave on these memory stacks, even if an error ends a tick.
    const FMemScope Memory(GMem), EngineMemory(GEngineMem);
    if (GLevel)
        FVisit::RunLevel([&] { GLevel->Tick(LEVELTICK_All, DeltaSeconds); });
    if (GEntry && GEntry != GLevel)
        GEntry->Tick(LEVELTICK_All, DeltaSeconds);
    UViewport* Viewport = GetFirstViewport();
    ULevel* Played = Viewport && Viewport->Actor ? Viewport->Actor->XLevel : nullptr;
    if (Played && Played != GLevel && Played != GEntry)
        Played->Tick(LEVELTICK_All, DeltaSeconds);
    unguard;
}

void UGameEngine::RunDeferredCommands()
{
    for (const FString& Command : std::exchange(DeferredCommands, {}))
        Exec(*Command);
}

// Saves the game that the player wants to save. If he is on his way to another level, waits until he is there.
UBOOL UGameEngine::TickSaving()
{
    guard(PlayerSaving);
    UViewport* Viewport = GetFirstViewport();
    if (!Viewport || !Viewport->Actor)
        return 0;
    bMustSave |= Viewport->Actor->bSaveRequested;
    Viewport->Actor->bSaveRequested = 0;
    const ALevelInfo* Info = GLevel->GetLevelInfo();
    if (!bMustSave || (Info->NextURL.Len() && Info->bNextTravelItems))
        return 0;
    bMustSave = 0;
    GLog->Logf(TEXT("Saving game...(before call) Filename: %s"), *GetSaveName(0));
    SaveGame(0);
    Exec(TEXT("RestartSounds"), *GLog);
    Flush(1);
    return 1;
    unguard;
}

void UGameEngine::TickClient(FLOAT DeltaSeconds)
{
    guard(ClientTick);
    ClientTickCycles = 0;
    if (!Client)
        return;
    FCycleCounter Counter(ClientTickCycles);
    UViewport* Viewport = GetFirstViewport();
    if (APlayerPawn* Player = Viewport ? Viewport->Actor : nullptr)
    {
        // While the player is connecting, a message about that takes its place.
        if (Player->XLevel->bFreezeActors && !GPendingLevel &&
            Player->ProgressExpiry < Player->Level->LevelSeconds)
            SetProgress(LocalizeProgress(TEXT("Frozen"), TEXT("Engine")), TEXT(""), 0); // for one frame
        Player->eventViewFlash(DeltaSeconds);
    }
    Client->Tick();
    unguard;
}

// ---- Input -------------------------------------------------------------------------------------------------

void UGameEngine::MouseDelta(UViewport* Viewport, DWORD ClickFlags, FLOAT DX, FLOAT DY)
{
    guard(UGameEngine::MouseDelta);
    if ((ClickFlags & CLICK_FirstHit) && Client && Client->Viewports.Num() == 1 && GLevel &&
        !Client->Viewports(0)->IsFullscreen() && !IsPausedFor(Viewport))
        Viewport->SetMouseCapture(1, 1, 1);
    else if ((ClickFlags & CLICK_LastRelease) && Client && !Client->CaptureMouse)
        Viewport->SetMouseCapture(0, 0, 0);
    unguard;
}

void UGameEngine::MousePosition(UViewport* Viewport, DWORD ClickFlags, FLOAT X, FLOAT Y)
{
    if (!Viewport || InputReplay.Replaying())
        return;
    Viewport->MouseX = X;
    Viewport->MouseY = Y;
    if (InputReplay.Recording())
    {
        InputReplay.SerializeFrameInput(IK_MouseX, IST_Direct, X);
        InputReplay.SerializeFrameInput(IK_MouseY, IST_Direct, Y);
    }
}

UBOOL UGameEngine::Key(UViewport* Viewport, EInputKey Key)
{
    if (InputReplay.Replaying() && !InputReplay.InReplay())
        return 1;
    if (!UEngine::Key(Viewport, Key))
        return 0;
    if (InputReplay.Recording())
        InputReplay.SerializeFrameInput(Key, IST_Direct, 0);
    return 1;
}

static UBOOL CloseMessage(APlayerPawn* Player)
{
    if (!Player || Player->ProgressExpiry < UGameEngine::UntilRead)
        return 0;
    Player->ProgressExpiry = 0;
    return 1;
}

UBOOL UGameEngine::InputEvent(UViewport* Viewport, EInputKey Key, EInputAction Action, FLOAT Delta)
{
    guard(UGameEngine::InputEvent);
    if (Key == IK_Delete && Action == IST_Press && GLevel)
    {
        GLevel->bFreezeActors = !GLevel->bFreezeActors;
        SetProgress(TEXT(""), TEXT(""), 0); // TickClient shows that the level is frozen
    }
    if (InputReplay.Replaying() && !InputReplay.InReplay())
    {
        if (Action == IST_Press)
            ControlReplay(Key);
        return 1;
    }
    if (InputReplay.Recording() && Key == IK_Backslash && Action == IST_Press)
        return InputReplay.Stop();
    if (InputReplay.Recording())
        InputReplay.SerializeFrameInput(Key, Action, Delta);
    if (Key == IK_Escape && Action == IST_Press && CloseMessage(Viewport->Actor))
        return 1;
    return UEngine::InputEvent(Viewport, Key, Action, Delta);
    unguard;
}

// ---- Input replay ------------------------------------------------------------------------------------------

// Handles keys pressed by the user during a replay
void UGameEngine::ControlReplay(EInputKey Key)
{
    if (Key == IK_Escape)
        InputReplay.Stop();
    else if (Key == IK_Pause)
        InputReplay.Pause(!InputReplay.IsPauseSet(), 0);
    else if (Key == IK_ScrollLock && InputReplay.Paused())
        InputReplay.Pause(1, 1);
}

// Passes the recorded input of one frame to the viewport. Must be called exactly once in every frame, even
// when the game changes to another level in this frame. Otherwise, all later input would come a frame too
// late.
void UGameEngine::ReplayInput()
{
    guard(ReplayInput);
    FReplay::FInputEvent Event;
    while (InputReplay.Replaying() && GetFirstViewport() && InputReplay.SerializeFrameInput(Event))
    {
        if (Event.Action != IST_Direct)
            InputEvent(ReplayViewport, Event.Key, Event.Action, Event.Delta);
        else if (Event.Key == IK_MouseX)
            ReplayViewport->MouseX = Event.Delta;
        else if (Event.Key == IK_MouseY)
            ReplayViewport->MouseY = Event.Delta;
        else
            Key(ReplayViewport, Event.Key);
    }
    unguard;
}

// ---- Shutdown ----------------------------------------------------------------------------------------------

void UGameEngine::Exit()
{
    guard(UGameEngine::Exit);
    UEngine::Exit();
    CancelPending();
    if (!GLevel) // no level was loaded, because the start has failed
        return;
    DismissGuests(GLevel->NetDriver);
    delete std::exchange(GLevel->NetDriver, nullptr);
    unguard;
}

void UGameEngine::Destroy()
{
    guard(UGameEngine::Destroy);
    InputReplay.Stop();
    CancelPending();
    GLevel = nullptr;
    GLog->Logf(NAME_Exit, TEXT("Game engine shut down"));
    UEngine::Destroy();
    unguard;
}
