// Loads a map and replaces the current level.
//
// The old level stays untouched until the map's file has been verified, and until the old level was stored, if the
// player can return to it. Then the old level is destroyed. If reading the new one fails after that, there is no
// level to return to, and the program ends with an error message. This is different when a player visits a server:
// if the server's map can't be read or started, the player returns to the entry level. The entry level is a small
// level that a player's machine loads at the start and always keeps in memory.

#include "Engine.h"
#include "Package/KvPackageVersions.h"
#include "Base/KvPassword.h"
#include "KvPlayerSecrets.h"
#include "Script/KvVisit.h"
#include "Game/KvGameEngine.h"
#include "View/KvRender.h"
#include "Net/KvNetConnection.h"
#include "Net/KvNetDriver.h"
#include "Net/KvPendingLevel.h"
#include "World/KvBrushTracker.h"
#include "../Level/KvMapParticles.h"
#include "../Net/KvLogin.h"
#include "../Save/KvSaveGame.h"

static UBOOL IsEntry(const FURL& URL)
{
    const FString Name = appGetFilePart(*URL.Map);
    const INT Dot = Name.InStr(TEXT("."));
    return (Dot < 0 ? Name : Name.Left(Dot)) == TEXT("Entry");
}

// Returns whether other players can join in a level of this machine.
static UBOOL IsOpenToOthers(const FURL& URL)
{
    return !GIsClient || URL.HasOption(TEXT("listen"));
}

static FString GetGameOption(const FURL& URL)
{
    return URL.GetOption(TEXT("Game="), TEXT(""));
}

// ---- The players' pawns ------------------------------------------------------------------------------------

static void RemovePlayers(ULevel* Level)
{
    for (INT i = 0; i < Level->Actors.Num(); i++)
    {
        APlayerPawn* Pawn = Cast<APlayerPawn>(Level->Actors(i));
        if (!Pawn)
            continue;
        if (UPlayer* Player = std::exchange(Pawn->Player, nullptr))
            Player->Actor = nullptr;
        Level->DestroyActor(Pawn);
    }
}

void UGameEngine::MatchViewportsToActors(UClient* InClient, ULevel* InLevel, const FURL& URL)
{
    guard(UGameEngine::MatchViewportsToActors);
    if (InLevel == GEntry) // where a player's pawn remains when he joins a server
        RemovePlayers(GEntry);
    for (INT i = 0; i < InClient->Viewports.Num(); i++)
    {
        UViewport* Viewport = InClient->Viewports(i);
        FString Error;
        GLog->Logf(TEXT("Spawning new actor for Viewport %s"), Viewport->GetName());
        if (!InLevel->SpawnPlayActor(Viewport, ROLE_Simulated, URL, Error))
            GError->Logf(TEXT("%s"), *Error);
    }
    // While the client connects to a server, the player is only on the way through the entry level. Hides that
    // level's advice, such as to load a saved game.
    if (InLevel == GEntry && GPendingLevel)
        NotifyLevelChange();
    unguardf((TEXT("(%s)"), *InLevel->URL.Map));
}

// ---- Verifying the map, leaving the level ------------------------------------------------------------------

// Darkens the last picture of the old level.
void UGameEngine::FadeOut(UViewport* Viewport)
{
    guard(LoadingScreen);
    APlayerPawn* Player = Viewport->Actor;
    ALevelInfo* Info = GLevel->GetLevelInfo();
    Info->Pauser.Empty();
    Info->ProgressAction = 0;
    if (!Player)
        return;
    Player->bMenuShown = 0;
    if (Viewport->Console && Viewport->Console->FadeTime > 0 && Viewport->Console->DrewWorld())
    {
        // Limits the brightness at the start of the fade, because script can set any value, and a huge one
        // would take too long to fade.
        constexpr FLOAT Brightest = 2;
        FLOAT Scale = Min(Player->ScreenFlashScale, Brightest);
        for (FTime Last = appSeconds(); Scale > 0;)
        {
            Player->ScreenFlashScale = Scale;
            Draw(Viewport);
            const FTime Now = appSeconds();
            Scale -= (Now - Last).GetFloat() / Viewport->Console->FadeTime;
            Last = Now;
        }
        Player->ScreenFlashScale = 0;
        Draw(Viewport);
        if (Audio)
            Audio->SetViewport(Audio->GetViewport());
    }
    unguard;
}

// Returns the package list of a pending level, which the server has sent
static UPackageMap* GetPackages(UPendingLevel* Pending)
{
    return Pending ? Pending->GetDriver()->ServerConnection->PackageMap : nullptr;
}

// Returns the package of a map that a server or a demo has named (Pending), or null for a map of this
// machine. Maps of this machine are loaded by their file names. That doesn't work for a downloaded map,
// because files in the download cache are named after their GUIDs. So its package is opened by the GUID, and
// the level is loaded from this package.
static UPackage* FindMapPackage(const FURL& URL, const UPendingLevel* Pending)
{
    return Pending ? FindObject<UPackage>(nullptr, *URL.Map) : nullptr;
}

UBOOL UGameEngine::VerifyMap(const FURL& URL, UPendingLevel* Pending, FString& Error)
{
    guard(VerifyPackages);
    constexpr DWORD CheckFlags = LOAD_NoWarnDevice | LOAD_ThrowText | LOAD_CheckOnly;
    UPackage* MapPackage = FindMapPackage(URL, Pending);
    BeginLoad();
    try
    {
        if (IsSavedLevel(URL))
            CheckSavedLevel(*URL.Map);
        if (Pending)
            OpenPackages(GetPackages(Pending), CheckFlags);
        // Refuses a server's map if this machine's entry level was made from the same map. The entry level is
        // the one to which the player returns when the connection ends, so it stays in memory during the
        // visit to the server. But a map can be in memory only once.
        if (GEntry && GEntry->GetOuter() == MapPackage)
            appThrowf(LocalizeError(TEXT("InvalidUrl"), TEXT("Engine")), *URL.Map);
        StaticLoadObject(ULevel::StaticClass(), MapPackage, TEXT("MyLevel"), *URL.Map, CheckFlags);
        if (const FString Game = GetGameOption(URL); Game.Len())
            StaticLoadClass(AGameInfo::StaticClass(), nullptr, *Game, nullptr,
                            LOAD_NoWarnDevice | LOAD_ThrowText);
        EndLoad();
        return 1;
    }
    catch (const TCHAR* Text)
    {
        Error = Text;
    }
    EndLoad();
    return 0;
    unguard;
}

// Shows why the player stays in the current level, and lets him see it again.
void UGameEngine::StayInLevel(const FString& Reason)
{
    SetProgress(LocalizeError(TEXT("UrlFailed"), TEXT("Core")), *Reason, 6.f);
    if (UViewport* Viewport = GetFirstViewport(); Viewport && GLevel)
    {
        GLevel->GetLevelInfo()->ProgressAction = 0;
        if (APlayerPawn* Player = Viewport->Actor)
        {
            Player->ScreenFlashScale = 1;
            Player->FlashWait = Player->FlashRate = 0;
        }
    }
}

void UGameEngine::LeaveLevel(UBOOL KeepsGuests)
{
    guard(DissociateViewports);
    for (INT i = 0; Client && i < Client->Viewports.Num(); i++)
    {
        UViewport* Viewport = Client->Viewports(i);
        APlayerPawn* Player = std::exchange(Viewport->Actor, nullptr);
        if (!Player)
            continue;
        Player->Player = nullptr;
        Player->XLevel->DestroyActor(Player);
    }
    unguard;

    guard(ExitLevel);
    if (!GLevel)
        return;
    delete std::exchange(GLevel->BrushTracker, nullptr);
    if (!KeepsGuests)
        DismissGuests(GLevel->NetDriver);
    delete std::exchange(GLevel->NetDriver, nullptr);
    delete std::exchange(GLevel->DemoRecDriver, nullptr);
    unguard;
}

// Draws a plain frame with the map's name, as there is no player whose view could be drawn.
void UGameEngine::ShowLoadingScreen(const FURL& URL, UPackage* MapPackage)
{
    UViewport* Viewport = GetFirstViewport();
    ALevelInfo* Info =
        Cast<ALevelInfo>(StaticLoadObject(ALevelInfo::StaticClass(), MapPackage, TEXT("LevelInfo0"), *URL.Map,
                                          LOAD_NoWarnDevice | LOAD_NoLogLine));
    if (Info && !Info->LevelMapName.Len())
        Info->LevelMapName = URL.Map;
    const FPlane Nothing(0, 0, 0, 0);
    if (!Viewport || !Viewport->RenDev || !Viewport->Lock(Nothing, Nothing, Nothing, 0, nullptr, nullptr))
        return;
    Viewport->RenDev->EndFlash();
    if (Viewport->Console && Viewport->Canvas)
    {
        FSceneNode Frame;
        Frame.Viewport = Viewport;
        Frame.FX = FLOAT(Frame.X = Viewport->SizeX);
        Frame.FY = FLOAT(Frame.Y = Viewport->SizeY);
        Viewport->RenDev->SetSceneNode(&Frame);
        Viewport->Canvas->Update(&Frame);
        Viewport->Console->eventDrawLevelInfo(Viewport->Canvas, Info ? Info->LevelMapName : URL.Map);
        Viewport->Canvas->SceneNode = nullptr;
    }
    Viewport->Unlock(1);
}

// ---- Loading and starting the new level --------------------------------------------------------------------

// Checks that script classes match the native ones: otherwise script and native code would expect members at
// different offsets.
void UGameEngine::CheckClassLayouts()
{
    guard(VerifyClasses);
    static const struct
    {
        UClass* Class;
        const TCHAR* Member;
        INT Offset;
    } Members[] = {
        {AActor::StaticClass(), TEXT("Owner"), 56},
        {AActor::StaticClass(), TEXT("TimerCounter"), 92},
        {APlayerPawn::StaticClass(), TEXT("Player"), 1512},
        {APlayerPawn::StaticClass(), TEXT("MaxStepHeight"), 800},
    };
    for (const auto& [Class, Member, Offset] : Members)
        if (const UProperty* Property = FindField(Class, Member); !Property || Property->Offset != Offset)
            GError->Logf(TEXT("Class %s Member %s problem: Script=%i C++=%i"), Class->GetName(), Member,
                         Property ? Property->Offset : INDEX_NONE, Offset);
    unguard;
}

// Hands the connection over to the new level, and tells the server which packages this client has only in an
// older version.
void UGameEngine::ActivatePending(UPendingLevel* Pending)
{
    guard(ActivatePending);
    UPackageMap* Packages = GetPackages(Pending);
    Packages->Compute();
    for (const FPackageInfo& Info : Packages->List)
        if (Info.LocalGeneration != Info.RemoteGeneration)
            Pending->GetDriver()->ServerConnection->Logf(TEXT("HAVE GUID=%s GEN=%i"), *Info.Guid.String(),
                                                         Info.LocalGeneration);
    // The server's map is meant for a single player. The client got only the map from the server, and now
    // plays it alone, without the connection.
    if (Pending->Lone)
        return;
    checktext(Pending == GPendingLevel, "Pending==GPendingLevel");
    GLevel->NetDriver = Pending->NetDriver;
    GLevel->DemoRecDriver = Pending->DemoRecDriver;
    for (UNetDriver* Driver : {GLevel->NetDriver, GLevel->DemoRecDriver})
        if (Driver)
            Driver->NotifyTarget = GLevel;
    unguard;
}

// Undoes ActivatePending for a level that couldn't be started. The pending level closes its connection then.
void UGameEngine::ReturnConnection(UPendingLevel* Pending)
{
    for (UNetDriver* Driver : {Pending->NetDriver, Pending->DemoRecDriver})
        if (Driver)
            Driver->NotifyTarget = Pending;
    if (GLevel)
        GLevel->NetDriver = GLevel->DemoRecDriver = nullptr;
}

// Destroys the actors in the map's package that are missing from the level's actor list
void UGameEngine::RemoveUnlistedActors()
{
    guard(Cleanup);
    Flush(0);
    for (FObjectCursor It(AActor::StaticClass()); It; ++It)
        if (It->IsIn(GLevel->GetOuter()))
            It->SetFlags(RF_DropRefs);
    for (INT i = 0; i < GLevel->Actors.Num(); i++)
        if (GLevel->Actors(i))
            GLevel->Actors(i)->ClearFlags(RF_DropRefs);
    CollectGarbage(RF_Native);
    unguard;
}

// Returns the game's class, from the URL, the map, or the settings
static UClass* FindGameClass(const FURL& URL, const ALevelInfo* Info)
{
    if (const FString Name = GetGameOption(URL); Name.Len())
        return UObject::StaticLoadClass(AGameInfo::StaticClass(), nullptr, *Name, nullptr, LOAD_Fatal);
    if (Info && Info->DefaultGameClass)
        return Info->DefaultGameClass;
    return UObject::StaticLoadClass(AGameInfo::StaticClass(), nullptr,
                                    GIsClient ? TEXT("ini:Engine.Engine.DefaultGame")
                                              : TEXT("ini:Engine.Engine.DefaultServerGame"),
                                    nullptr, LOAD_Fatal);
}

void UGameEngine::StartGameInfo(const FURL& URL)
{
    guard(InitGameInfo);
    ALevelInfo* Info = GLevel->GetLevelInfo();
    if (!GLevel->IsServer() || Info->Game)
        return;
    UClass* Class = FindGameClass(URL, Info);
    GLog->Logf(NAME_Log, TEXT("Game class is '%s'"), Class->GetName());
    Info->Game = static_cast<AGameInfo*>(GLevel->SpawnActor(Class));
    checktext(Info->Game, "Info->Game!=NULL");
    unguard;
}

// Remembers the level's URL, to begin the level again, and as the base of relative URLs. URL is the one that has led
// to the level. For a saved game, it differs from the level's own.
void UGameEngine::RememberURL(const FURL& URL)
{
    guard(RememberURL);
    LastBrowseURL = GLevel->URL;
    LastBrowseURL.RemoveJourneyOptions();
    if (GIsClient)
    {
        for (const TCHAR* Option : FURL::PlayerOptions)
            URL.SaveURLConfig(TEXT("DefaultPlayer"), Option, TEXT("User"));
        // The URL of a demo lacks the player's name, and that of a saved game has his name at that time.
        LastBrowseURL.LoadURLConfig(TEXT("DefaultPlayer"), TEXT("User"));
    }
    if (!URL.HasOption(TEXT("load")))
        return;
    // Whether others can join in the next levels depends on the present game, not on how the saved one was played.
    LastBrowseURL.RemoveOption(TEXT("listen"));
    if (URL.HasOption(TEXT("listen")))
        LastBrowseURL.AddOption(TEXT("listen"));
    // If the player had returned to this level before he saved the game, the level came from the level stack. Its file
    // there isn't part of the saved game, so after his death, the level begins with its map.
    if (IsSavedLevel(LastBrowseURL))
        LastBrowseURL.Map = GLevel->GetLevelInfo()->LevelMapName;
    unguard;
}

// Makes the loaded level the current one: sets its network driver and its position in the level stack, and
// turns collision on. The level stack consists of the saved levels to which the player can return.
void UGameEngine::PrepareLevel(const FURL& URL, UPendingLevel* Pending,
                               const TMap<FString, FString>* TravelInfo, INT Depth)
{
    ALevelInfo* Info = GLevel->GetLevelInfo();
    if (IsSavedLevel(URL))
        ResetLoadedLevel(GLevel);
    if (!Info->LevelMapName.Len())
        Info->LevelMapName = URL.Map; // the file of persistent actors is named after this map
    Info->HostComputerName = appComputerName();
    if (!URL.HasOption(TEXT("load"))) // a saved game has its own depth and URL
    {
        Info->HubStackDepth = Depth;
        GLevel->URL = URL;
    }
    if (Pending)
        ActivatePending(Pending);
    // Sets the network mode anew. A saved game still contains the mode in which it was saved, for example
    // that of a server.
    Info->NetMode = GLevel->IsServer() ? NET_Alone : NET_Client;
    GInitRunaway(); // the time for reading the map doesn't count as running time of script
    if (!IsEntry(URL))
        GLevel->LoadPersistentActors(URL.Map);

    Info->EngineVersionText = FString::Printf(TEXT("%i"), NET_VERSION);
    Info->MinNetVersionText = FString::Printf(TEXT("%i"), MIN_NET_VERSION);
    GLevel->Engine = this;
    if (TravelInfo)
        GLevel->TravelInfo = *TravelInfo;
    // Only who plays a saved game alone continues with his old pawn. All others get new pawns, and bring their items.
    if (IsOpenToOthers(URL) || (IsSavedLevel(URL) && !URL.HasOption(TEXT("load"))))
        RemovePlayers(GLevel);

    if (!IsEntry(URL))
        RemoveUnlistedActors();
    UpdateSecrets(GLevel);
    if (Audio)
        Audio->CleanUp();
    GLevel->SetActorCollision(1);
    GLevel->MeasureZones();
    GLevel->UpdateTime(Info);
}

// Attaches the decals of a saved level to its surfaces again. Files contain the decals, but not on which surfaces they
// are. Call this function after the moving-brush tracker was created: without it, doors and lifts have no surfaces. The
// distance is that of Decal.kvc.
static void AttachDecals(const ULevel* Level)
{
    constexpr FLOAT Distance = 64;
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (ADecal* Decal = Cast<ADecal>(Level->Actors(i)); Decal && !Decal->SurfList.Num())
            Decal->Attach(Distance, FVector(0, 0, 0));
}

// Starts the game in this order: the game's rules, the network, the actors' initial events, and the local
// players.
void UGameEngine::BringUpForPlay(const FURL& URL, FString& Error)
{
    ALevelInfo* Info = GLevel->GetLevelInfo();
    const FString Options = URL.GetOptions();
    StartGameInfo(URL);
    if (GLevel->IsServer() && IsOpenToOthers(URL))
    {
        guard(Listen);
        CancelPending();
        if (!GLevel->Listen(Error))
            GError->Logf(LocalizeError(TEXT("ServerListen"), TEXT("Engine")), *Error);
        unguard;
    }

    if (!Info->bPlayStarted && Info->NetMode != NET_Alone)
        KeepMapParticles(GLevel);
    const UViewport* Viewport = GetFirstViewport();
    // A server can return to a saved level. Its clients begin this level like any other, so that their copies
    // of the saved actors are removed: the server sends the real ones.
    if (!GLevel->IsServer())
        Info->bPlayStarted = 0;
    Info->bHighDetailMode = !Viewport || !Viewport->RenDev || Viewport->RenDev->HighDetailActors;
    if (!Info->bPlayStarted)
    {
        GLog->Logf(TEXT("Level is %s"), GLevel->GetFullName());
        GLog->Logf(NAME_Log, TEXT("Bringing %s up for play (%i)..."), GLevel->GetFullName(),
                   appRound(GetMaxTickRate()));
    }
    const UBOOL WasSaved = Info->bPlayStarted;
    GLevel->BeginPlay(Options);
    GLevel->ArrangeActors();
    if (!IsEntry(URL))
        GLevel->BrushTracker =
            GNewBrushTracker(GLevel); // also on a server, whose monsters mustn't see through doors
    if (Client)
        ShowLevel(URL);
    if (WasSaved)
        AttachDecals(GLevel);
    if (!IsEntry(URL))
        GLevel->ScreenActorsByGameState();
    GLevel->DetailChange(Info->bHighDetailMode);
}

void UGameEngine::ShowLevel(const FURL& URL)
{
    guard(ClientInit);
    if (GLevel->IsServer())
        MatchViewportsToActors(Client, GLevel, URL);
    else
    {
        // Allows script in this block, because creating a player's pawn runs script. If the server's level
        // has caused an error, all script is stopped by now. On a client, the pawn is created in the entry
        // level. The script of that level comes from this machine, so it can safely run after such an error.
        const FVisit::FLocalScriptScope Script;
        MatchViewportsToActors(Client, GEntry, URL);
    }
    if (Audio)
        Audio->SetViewport(Audio->GetViewport());
    for (INT i = 0; i < Client->Viewports.Num(); i++)
    {
        Client->Viewports(i)->Input->ResetInput();
        if (Client->Viewports(i)->RenDev)
            Client->Viewports(i)->RenDev->Flush(1);
    }
    unguard;
}

// Reads the new level into GLevel, and shows its name meanwhile.
void UGameEngine::ReadLevel(const FURL& URL, UPendingLevel* Pending, UPackage* MapPackage)
{
    guard(LoadLevel);
    // Opens the server's packages again, because LeaveLevel may have closed one of them: the old level's
    // file.
    if (Pending)
    {
        BeginLoad();
        try
        {
            OpenPackages(GetPackages(Pending), LOAD_Fatal);
        }
        catch (const TCHAR*)
        {
            // The program continues after this error, and only leaves the server. So EndLoad must be called
            // here, too: objects are read when the outermost pair of BeginLoad and EndLoad ends. If one call
            // were missing, no object could be loaded any more.
            EndLoad();
            throw;
        }
        EndLoad();
    }
    ShowLoadingScreen(URL, MapPackage);
    GLevel = LoadObject<ULevel>(MapPackage, TEXT("MyLevel"), *URL.Map, LOAD_Fatal);
    unguard;
}

// ---- Complete map change -----------------------------------------------------------------------------------

ULevel* UGameEngine::LoadMap(const FURL& URL, UPendingLevel* Pending,
                             const TMap<FString, FString>* TravelInfo, FString& Error)
{
    guard(UGameEngine::LoadMap);
    FMallocTag Tag(TEXT("LoadMap"));
    Error.Empty();
    if (GLevel)
        GMalloc->DumpAllocs();
    GLog->Logf(NAME_Log, TEXT("LoadMap: %s"), *appHidePasswords(URL.String()));
    const FTime Start = appSeconds(), ProcessStart = appProcessSeconds();
    GInitRunaway();
    const INT OldDepth = GLevel ? GLevel->GetLevelInfo()->HubStackDepth : 0;

    if (UViewport* Viewport = GetFirstViewport(); Viewport && GLevel)
        FadeOut(Viewport);
    FPackageVersions Versions(GetPackages(Pending));
    // A server's level isn't stored: its script is restricted, but would count as the player's own in a stored level.
    const UBOOL IsStored = URL.HasOption(TEXT("push")) && GLevel && GLevel->IsOwn();
    if (!VerifyMap(URL, Pending, Error) || (IsStored && !SaveStackLevel(OldDepth, Error)))
    {
        StayInLevel(Error);
        return nullptr;
    }
    const INT Depth = IsStored                      ? OldDepth + 1
                      : URL.HasOption(TEXT("peer")) ? OldDepth
                      : URL.HasOption(TEXT("pop"))  ? Max(OldDepth - 1, 0)
                                                    : 0;
    if (GLevel)
    {
        NotifyLevelChange();
        ResetLoaders(GLevel->GetOuter(), 0, 1);
    }
    LeaveLevel(IsOpenToOthers(URL));
    GLevel = nullptr;
    Versions.Commit();
    UPackage* MapPackage = FindMapPackage(URL, Pending);
    // Until it is ready for play, a map from a server can cause errors, even if the client plays it alone.
    Pending ? FVisit::Begin() : FVisit::End();
    FVisit::RunLevel(
        [&]
        {
            ReadLevel(URL, Pending, MapPackage);
            if (*FVisit::GetError()) // the level is incomplete, even if the error was handled while reading
                return;
            CheckClassLayouts();
            checktext(GLevel, "GLevel");
            PrepareLevel(URL, Pending, TravelInfo, Depth);
            BringUpForPlay(URL, Error);
        });
    if (*FVisit::GetError())
    {
        Error = FVisit::GetError();
        ReturnConnection(Pending);
        ResetLoaders(MapPackage, 1, 0);
        BrowseToEntry(URL);
        return nullptr;
    }
    RememberURL(URL);
    GLog->Logf(TEXT("Load time %s: %f seconds total, %f app"), *URL.Map, (appSeconds() - Start).GetFloat(),
               (appProcessSeconds() - ProcessStart).GetFloat());
    return GLevel;
    unguard;
}
