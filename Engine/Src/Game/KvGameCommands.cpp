// The game engine's console commands.

#include "Engine.h"
#include "Game/KvGameEngine.h"

// ---- Travel, connections and exit --------------------------------------------------------------------------

// Makes the local player travel to a URL at the next tick. On a dedicated server, changes the server's level instead:
// at once, or at the next tick if script is running, because the script still uses the level.
UBOOL UGameEngine::Travel(const TCHAR* Address, ETravelType Type, const TCHAR* Failure, FOutputDevice& Ar)
{
    if (UViewport* Viewport = GetFirstViewport())
    {
        SetClientTravel(Viewport, Address, 0, Type);
        return 1;
    }
    const FURL URL(&LastBrowseURL, Address, Type);
    if (GScriptEntryTag && GLevel)
    {
        ALevelInfo* Info = GLevel->GetLevelInfo();
        Info->NextURL = URL.String(1);
        Info->bNextTravelItems = 0;
        Info->NextSwitchCountdown = 0;
        return 1;
    }
    FString Error;
    if (!Browse(URL, nullptr, Error) && Error.Len())
        Ar.Logf(Failure, *Error);
    return 1;
}

UBOOL UGameEngine::ExecOpen(const TCHAR* Cmd, FOutputDevice& Ar)
{
    CancelPending(); // the player no longer wants to join the server to which he is being connected
    return Travel(Cmd, TRAVEL_Partial, TEXT("Open failed: %s"), Ar);
}

UBOOL UGameEngine::ExecStart(const TCHAR* Cmd, FOutputDevice& Ar)
{
    CancelPending();
    return Travel(Cmd, TRAVEL_Absolute, TEXT("Start failed: %s"), Ar);
}

UBOOL UGameEngine::ExecDisconnect(const TCHAR* Cmd, FOutputDevice& Ar)
{
    CloseConnections();
    CancelPending(); // tells the server that the player leaves; else it would wait for a time-out
    return Travel(TEXT("?failed?reason=AbortToEntry"), TRAVEL_Absolute, TEXT("Disconnect failed: %s"), Ar);
}

UBOOL UGameEngine::ExecReconnect(const TCHAR* Cmd, FOutputDevice& Ar)
{
    return Travel(*LastBrowseURL.String(), TRAVEL_Absolute, TEXT("Reconnect failed: %s"), Ar);
}

UBOOL UGameEngine::ExecExit(const TCHAR* Cmd, FOutputDevice& Ar)
{
    CloseConnections();
    Ar.Log(TEXT("Closing by request"));
    appRequestExit(0);
    return 1;
}

// Skips the current download if possible; otherwise cancels the connection to the server. Ignores another
// CANCEL that arrives while this one shows its message.
UBOOL UGameEngine::ExecCancel(const TCHAR* Cmd, FOutputDevice& Ar)
{
    static UBOOL IsRunning = 0;
    if (IsRunning)
        return 1;
    const TScopedValue<UBOOL> Scope(IsRunning, 1);
    if (!GPendingLevel)
        SetProgress(TEXT(""), TEXT(""), 0.f);
    else if (SkipDownload())
        return 1;
    else
        SetProgress(LocalizeProgress(TEXT("CancelledConnect"), TEXT("Engine")), TEXT(""), 2.f);
    CancelPending();
    return 1;
}

// ---- Saved games and object cleanup ------------------------------------------------------------------------

// Postpones commands that free actors until no script is running, because script may still refer to them.
UBOOL UGameEngine::DeferWhileScriptRuns(const TCHAR* Command, const TCHAR* Parms)
{
    if (!GScriptEntryTag)
        return 0;
    DeferredCommands.AddItem(FString(Command) + TEXT(" ") + Parms);
    return 1;
}

UBOOL UGameEngine::ExecSaveGame(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (!appIsDigit(*Cmd) || DeferWhileScriptRuns(TEXT("SAVEGAME"), Cmd))
        return 1;
    GLog->Logf(NAME_Log, TEXT("Saving game...(before call) Filename: %s"), *GetSaveName(appAtoi(Cmd)));
    SaveGame(appAtoi(Cmd));
    Exec(TEXT("RestartSounds"), *GLog);
    return 1;
}

UBOOL UGameEngine::ExecLoadGame(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (appIsDigit(*Cmd))
        RequestLoad(appAtoi(Cmd));
    return 1;
}

UBOOL UGameEngine::ExecSavePersistentActors(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (!GLevel)
        return 0;
    GLevel->SavePersistentActors(GLevel->GetLevelInfo()->LevelMapName);
    return 1;
}

UBOOL UGameEngine::ExecCleanObjects(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (GLevel && !DeferWhileScriptRuns(TEXT("OBJCLEAN"), Cmd))
        GLevel->CleanupDestroyed(1);
    return 1;
}

// ---- Server commands, tick rates, command table ------------------------------------------------------------

UBOOL UGameEngine::ExecServerTravel(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (GLevel)
        GLevel->GetLevelInfo()->eventServerTravel(FString(Cmd), 0);
    return 1;
}

UBOOL UGameEngine::ExecSay(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (GLevel)
        GLevel->GetLevelInfo()->eventBroadcastMessage(FString(Cmd), 1, NAME_None);
    return 1;
}

UBOOL UGameEngine::ExecGetTickRate(const TCHAR* Cmd, FOutputDevice& Ar)
{
    Ar.Logf(TEXT("%f"), MeasuredTickRate);
    return 1;
}

UBOOL UGameEngine::ExecGetMaxTickRate(const TCHAR* Cmd, FOutputDevice& Ar)
{
    Ar.Logf(TEXT("%f"), GetMaxTickRate());
    return 1;
}

// Reports that the command isn't supported, because the external program that it would start isn't part of
// this system.
UBOOL UGameEngine::ExecListGames(const TCHAR* Cmd, FOutputDevice& Ar)
{
    Ar.Logf(LocalizeError(TEXT("UrlFailed"), TEXT("Core")), TEXT("GSPYLITE"));
    return 1;
}

// Returns whether a console command sets a value that the server decides, which clients must not change.
static UBOOL IsServerSetting(const TCHAR* Cmd)
{
    TCHAR Name[256];
    if (!ParseCommand(&Cmd, TEXT("SET")) || !ParseToken(Cmd, Name, 256, 1))
        return 0;
    const UClass* Class = FindObject<UClass>(ANY_OUTER, Name);
    return Class && Class->IsChildOf(AActor::StaticClass()) && !Class->IsChildOf(AGameInfo::StaticClass());
}

UBOOL UGameEngine::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UGameEngine::Exec);
    static constexpr struct
    {
        const TCHAR* Name;
        UBOOL (UGameEngine::*Run)(const TCHAR* Cmd, FOutputDevice& Ar);
        UBOOL OnlyOnDedicatedServer;
    } Commands[] = {
        {TEXT("OPEN"), &UGameEngine::ExecOpen, 0},
        {TEXT("START"), &UGameEngine::ExecStart, 0},
        {TEXT("SERVERTRAVEL"), &UGameEngine::ExecServerTravel, 1},
        {TEXT("SAY"), &UGameEngine::ExecSay, 1},
        {TEXT("DISCONNECT"), &UGameEngine::ExecDisconnect, 0},
        {TEXT("RECONNECT"), &UGameEngine::ExecReconnect, 0},
        {TEXT("EXIT"), &UGameEngine::ExecExit, 0},
        {TEXT("QUIT"), &UGameEngine::ExecExit, 0},
        {TEXT("GETCURRENTTICKRATE"), &UGameEngine::ExecGetTickRate, 0},
        {TEXT("GETMAXTICKRATE"), &UGameEngine::ExecGetMaxTickRate, 0},
        {TEXT("GSPYLITE"), &UGameEngine::ExecListGames, 0},
        {TEXT("OBJCLEAN"), &UGameEngine::ExecCleanObjects, 0},
        {TEXT("SAVEGAME"), &UGameEngine::ExecSaveGame, 0},
        {TEXT("LOADGAME"), &UGameEngine::ExecLoadGame, 0},
        {TEXT("SAVEPACTORS"), &UGameEngine::ExecSavePersistentActors, 0},
        {TEXT("CANCEL"), &UGameEngine::ExecCancel, 0},
    };
    // Only a dedicated server runs the commands marked OnlyOnDedicatedServer. In any other program, such a
    // command is only a prefix without effect: the search skips its name, and the rest of the line can be one
    // of the commands further down in the table. So in a player's game, "SERVERTRAVEL SAVEGAME 1" saves the
    // game. EXIT and QUIT don't work behind such a prefix, because a line like "SAY QUIT" must not end the
    // program.
    const TCHAR* Rest = Cmd;
    for (const auto& [Name, Run, OnlyOnDedicatedServer] : Commands)
        if (const TCHAR* Text = Run == &UGameEngine::ExecExit ? Cmd : Rest; ParseCommand(&Text, Name))
        {
            if (!OnlyOnDedicatedServer || (GIsServer && !GIsClient))
                return (this->*Run)(Text, Ar);
            Rest = Text;
        }

    if (GLevel && GLevel->Exec(Cmd, Ar))
        return 1;
    const ALevelInfo* Info = GLevel ? GLevel->GetLevelInfo() : nullptr;
    if (Info && Info->Game && Info->Game->ScriptConsoleExec(Cmd, Ar, nullptr))
        return 1;
    if (Info && Info->NetMode == NET_Client && IsServerSetting(Cmd))
        return 0;
    return UEngine::Exec(Cmd, Ar);
    unguard;
}
