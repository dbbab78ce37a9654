// The game engine's part in network games: a client's connection to a server, and a server's duties towards
// its players.

#include "../Net/KvLogin.h"
#include "Engine.h"
#include "Base/KvPassword.h"
#include "KvPlayerSecrets.h"
#include "Base/KvTrim.h"
#include "Game/KvGameEngine.h"
#include "Net/KvNetDriver.h"
#include "Net/KvPendingLevel.h"

// ---- Connecting to a server --------------------------------------------------------------------------------

static void LogFailure(const UPendingLevel& Pending)
{
    GLog->Logf(NAME_Log, LocalizeError(TEXT("Pending"), TEXT("Engine")),
               *appHidePasswords(Pending.URL.String()), *Pending.Error);
}

// Shows why the connection has failed. The message stays until the player closes it, because it may tell him
// what to do.
static void ShowFailure(UGameEngine& Engine, const FString& Reason)
{
    const FString Title = FString::Printf(LocalizeProgress(TEXT("UntilRead"), TEXT("Engine")),
                                          LocalizeError(TEXT("ConnectionFailed"), TEXT("Engine")));
    Engine.SetProgress(*Title, *Reason, UGameEngine::UntilRead);
}

void UGameEngine::Connect(FURL URL)
{
    CancelPending();
    if (GLevel)
        UpdateSecrets(GLevel);
    SetProgress(TEXT(""), TEXT(""), 0); // clears the message of an earlier failure, to show the progress
    // Removes the options that are meant only for levels of this machine. The next of these would inherit "listen".
    URL.RemoveOption(TEXT("listen"));
    URL.RemoveJourneyOptions();
    GPendingLevel = new (GetTransientPackage()) UNetPendingLevel(this, URL);
    if (GPendingLevel->NetDriver)
        return;
    SetProgress(TEXT("Networking Failed"), *GPendingLevel->Error, 6.f);
    LogFailure(*GPendingLevel); // logs the failure, as at start-up no message can be shown yet
    delete std::exchange(GPendingLevel, nullptr);
}

static UNetConnection* GetServer(const ULevelBase* Level)
{
    return Level && Level->NetDriver ? Level->NetDriver->ServerConnection : nullptr;
}

void UGameEngine::CancelPending()
{
    guard(UGameEngine::CancelPending);
    CloseControlChannel(GetServer(GPendingLevel));
    delete std::exchange(GPendingLevel, nullptr);
    unguard;
}

void UGameEngine::CloseConnections()
{
    CloseControlChannel(GetServer(GLevel));
    CloseControlChannel(GetServer(GPendingLevel));
}

UBOOL UGameEngine::SkipDownload()
{
    return GPendingLevel->TrySkipFile();
}

void UGameEngine::TickPendingLevel(FLOAT DeltaSeconds)
{
    if (const UNetConnection* Server = GetServer(GPendingLevel); Server && CanLogInAgain(Server))
    {
        Connect(GPendingLevel->URL);
        return;
    }
    guard(TickPending);
    GPendingLevel->Tick(DeltaSeconds);
    unguard;
    if (GPendingLevel->Error.Len())
        FailPending();
    else if (GPendingLevel->Success && !GPendingLevel->NeededFiles && !GPendingLevel->JoinSent)
        EnterPending();
}

void UGameEngine::FailPending()
{
    guard(PendingFailed);
    LogFailure(*GPendingLevel);
    const FString Error = GPendingLevel->Error, FailCode = GPendingLevel->FailCode,
                  FailCodeURL = GPendingLevel->FailCodeURL;
    guard(KillPending);
    delete std::exchange(GPendingLevel, nullptr);
    unguard;
    ReturnToEntry();
    ShowFailure(*this, Error);
    const UViewport* Viewport = GetFirstViewport();
    if (FailCode.Len() && Viewport && Viewport->Console)
        Viewport->Console->eventConnectFailure(FailCode, FailCodeURL);
    unguard;
}

// If the player has waited in the entry level for a connection that has failed, lets him enter this level
// again: its advice was hidden while the client was connecting. Call this after deleting the pending level,
// because BrowseToEntry can collect garbage.
void UGameEngine::ReturnToEntry()
{
    if (GLevel == GEntry && GetFirstViewport())
        BrowseToEntry(FURL(nullptr, TEXT("?failed"), TRAVEL_Absolute));
}

// Loads the map of the pending level, and hands the network drivers over to the new level. Clears
// GPendingLevel before the client's tick, so that no command during that tick can cancel the connection.
void UGameEngine::EnterPending()
{
    guard(AttemptLoadPending);
    const FURL URL = GPendingLevel->URL;
    FString Error;
    LoadMap(URL, GPendingLevel, nullptr, Error);
    // LoadMap cancels the requested connection (the pending level) if this machine itself becomes a server
    // for the new map. Then nothing is left to do here.
    if (!GPendingLevel)
        return;
    if (Error.Len())
    {
        GPendingLevel->Error = Error;
        FailPending();
        return;
    }
    UPendingLevel* Pending = std::exchange(GPendingLevel, nullptr);
    if (!Pending->Lone)
    {
        for (ULevel* Level : {GLevel, GEntry})
            Level->GetLevelInfo()->ProgressAction = PROGRESS_Connecting;
        Client->Tick();
        Pending->SendJoin();
        Pending->NetDriver = Pending->DemoRecDriver = nullptr;
    }
    delete Pending;
    unguard;
}

void UGameEngine::UpdateConnectingMessage()
{
    const UViewport* Viewport = GetFirstViewport();
    const APlayerPawn* Player = Viewport ? Viewport->Actor : nullptr;
    if (!GPendingLevel || !Player || Player->ProgressExpiry >= Player->Level->LevelSeconds)
        return;
    const FURL& URL = GPendingLevel->URL;
    if (GPendingLevel->DemoRecDriver)
        SetProgress(TEXT(""), *URL.Map, 60.f);
    else
        SetProgress(
            LocalizeProgress(TEXT("ConnectingText"), TEXT("Engine")),
            *FString::Printf(LocalizeProgress(TEXT("ConnectingURL"), TEXT("Engine")), *URL.Host, *URL.Map),
            60.f);
}

// ---- Server packages and login challenge -------------------------------------------------------------------

void UGameEngine::BuildServerMasterMap(UNetDriver* NetDriver, ULevel* InLevel)
{
    guard(UGameEngine::BuildServerMasterMap);
    checktext(NetDriver, "NetDriver");
    checktext(InLevel, "InLevel");
    BeginLoad();
    checktext(InLevel->GetLinker(), "InLevel->GetLinker()");
    UPackageMap* Map = NetDriver->SharedMap;
    Map->AddLinker(InLevel->GetLinker());
    for (const FString& Name : ServerPackages)
    {
        GLog->Logf(TEXT("Server Package: %s"), *Name);
        if (Map->AddLinker(GetPackageLinker(nullptr, *appTrimBlanks(Name), LOAD_Fatal)) == INDEX_NONE)
            GLog->Log(TEXT("   (server-side only)"));
    }
    const ALevelInfo* Info = InLevel->GetLevelInfo();
    checktext(Info->Game, "InLevel->GetLevelInfo()->Game");
    ULinkerLoad* GameLinker = Info->Game->GetClass()->GetLinker();
    checktext(GameLinker, "InLevel->GetLevelInfo()->Game->GetClass()->GetLinker()");
    Map->AddLinker(GameLinker);
    Map->Compute();
    EndLoad();
    unguard;
}

// Computes the answer to a server's challenge, which shows that the client speaks this protocol.
INT UGameEngine::ChallengeResponse(INT Challenge)
{
    DWORD Value = Challenge;
    for (const DWORD Factor : {0x5F1D36A5, 0x3C8E94B7, 0x71A2D04D})
    {
        Value = (Value ^ Value >> 15) * Factor;
        Value = (Value << 11 | Value >> 21) + 0x6B3F9E21;
    }
    return Value;
}

// ---- Tick rate limits --------------------------------------------------------------------------------------

static FLOAT GetServerTickRate(const UNetDriver* Driver)
{
    static const UBOOL IsLan = ParseParam(appCmdLine(), TEXT("lanplay"));
    return Clamp(IsLan ? Driver->LanServerMaxTickRate : Driver->NetServerMaxTickRate, 10, 120);
}

// Limits a client's frame rate to the number of moves that its connection can transmit.
FLOAT UGameEngine::GetMaxTickRate()
{
    constexpr INT BytesPerMove = 64;
    const UNetDriver* Net = GLevel ? GLevel->NetDriver : nullptr;
    const UNetDriver* Demo = GLevel ? GLevel->DemoRecDriver : nullptr;
    if (Net && !GIsClient)
        return GetServerTickRate(Net);
    if (Net && Net->ServerConnection)
        return Net->ServerConnection->CurrentNetSpeed / BytesPerMove;
    if (Demo && !Demo->ServerConnection)
        return GetServerTickRate(Demo);
    return 0;
}
