// Travel between levels: resolves URLs, and collects what players take along.

#include "../Net/KvAnnouncedPackage.h"
#include "../Save/KvSaveGame.h"
#include "Actor/KvScriptList.h"
#include "Engine.h"
#include "Package/KvPackageVersions.h"
#include "Base/KvPassword.h"
#include "KvPlayerSecrets.h"
#include "Script/KvVisit.h"
#include "Game/KvGameEngine.h"
#include "Net/KvNetDriver.h"

// ---- Travel data and level changes -------------------------------------------------------------------------

// Replaces line breaks by blanks, because travel data stores each value on one line.
static FString AsLine(FString Value)
{
    for (TCHAR& Character : Value.GetCharArray())
        if (Character == '\r' || Character == '\n')
            Character = ' ';
    return Value;
}

void ExportTravel(FOutputDevice& Out, AActor* Actor)
{
    guard(ExportTravel);
    checktext(Actor, "Actor");
    GLog->Logf(TEXT("Exporting travelling actor of class %s"), Actor->GetClass()->GetPathName());
    if (!Actor->bTravels)
        return;
    Out.Logf(TEXT("Class=%s Name=%s\r\n{\r\n"), Actor->GetClass()->GetPathName(),
             *QuoteIfNeeded(Actor->GetName()));
    BYTE* Data = reinterpret_cast<BYTE*>(Actor);
    BYTE* Defaults = Actor->GetClass()->Defaults.GetData();
    for (TFieldCursor<UProperty> It(Actor->GetClass()); It; ++It)
    {
        const UObjectProperty* Reference = Cast<UObjectProperty>(*It);
        const UBOOL IsActor = Reference && Reference->PropertyClass->IsChildOf(AActor::StaticClass());
        // Names, and texts in structs and arrays, can need quotes and escaped characters.
        const INT PortFlags = It->IsA(UStrProperty::StaticClass()) ? 0 : PORT_Exact;
        for (INT i = 0; (It->PropertyFlags & PROP_Travel) && i < It->ArrayDim; i++)
        {
            FString Value;
            if (!It->ExportText(i, Value, Data, Defaults, PortFlags))
                continue;
            FString Line = It->GetName();
            if (It->ArrayDim != 1)
                Line += FString::Printf(TEXT("[%i]"), i);
            Line += TEXT("=");
            if (IsActor)
            {
                const UObject* Other = *reinterpret_cast<UObject**>(Data + It->Offset + i * It->ElementSize);
                Line += FString(Other ? Other->GetName() : TEXT("None")) + TEXT("\r\n");
            }
            Out.Log(*(Line + AsLine(Value) + TEXT("\r\n")));
        }
    }
    Out.Log(TEXT("}\r\n"));
    unguard;
}

// Returns the travel data of all players, by name: their travel variables and their inventory. No two players have the
// same name (FindName). If the level begins again, returns the data with which the players came to it.
static TMap<FString, FString> PackPlayers(const ULevel* Level, const FString& Address, UBOOL HasItems)
{
    const UBOOL IsRestart = Address == TEXT("?RESTART");
    TMap<FString, FString> TravelInfo;
    if (IsRestart || (HasItems && Level->NetDriver)) // guests can still be on their way to this level
        TravelInfo = Level->TravelInfo;
    for (INT i = 0; HasItems && !IsRestart && i < Level->Actors.Num(); i++)
    {
        APlayerPawn* Pawn = Cast<APlayerPawn>(Level->Actors(i));
        if (!Pawn || !Pawn->Player || !Pawn->PlayerReplicationInfo)
            continue;
        const FString& Name = Pawn->PlayerReplicationInfo->PlayerName;
        GLog->Logf(TEXT("Export travel for: %s"), *Name);
        FStringOutputDevice Text;
        ExportTravel(Text, Pawn);
        for (AInventory* Item : GetScriptList(Pawn->Inventory, &AActor::Inventory))
            ExportTravel(Text, Item);
        TravelInfo.Set(Name, *Text);
    }
    return TravelInfo;
}

// Travels to an address. Shows and logs the reason of a failure, because the caller doesn't get it.
UBOOL UGameEngine::TravelTo(const FString& Address, ETravelType Type,
                            const TMap<FString, FString>& TravelInfo)
{
    FURL Base = LastBrowseURL;
    if (FURL(&Base, *Address, Type).Host != Base.Host)
        Base.RemoveOption(TEXT("Password=")); // it isn't meant for another server
    const FURL URL(&Base, *Address, Type);
    const FString ShownAddress = appHidePasswords(Address);
    FString Error;
    UBOOL HasArrived = 0;
    if (URL.Valid)
        HasArrived = Browse(URL, &TravelInfo, Error);
    else
    {
        Error = FString::Printf(LocalizeError(TEXT("InvalidUrl"), TEXT("Engine")), *ShownAddress);
        SetProgress(LocalizeError(TEXT("UrlFailed"), TEXT("Core")), *Error, 6.f);
    }
    if (Error.Len())
        GLog->Logf(NAME_Warning, LocalizeError(TEXT("FailedBrowse"), TEXT("Engine")), *ShownAddress, *Error);
    return HasArrived;
}

UBOOL UGameEngine::TickServerTravel(FLOAT DeltaSeconds)
{
    guard(ServerTravel);
    if (!GLevel || !GLevel->GetLevelInfo()->NextURL.Len())
        return 0;
    ALevelInfo* Info = GLevel->GetLevelInfo();
    // ignores NextURL on a client, where a server's script may have set it: clients travel only through
    // ClientTravel. A map from a server that the client plays alone can travel, but not everywhere.
    if (!GLevel->IsServer() || !MayScriptOpen(GLevel, *Info->NextURL, TRAVEL_Relative))
    {
        Info->NextURL.Empty();
        return 0;
    }
    Info->NextSwitchCountdown -= DeltaSeconds;
    if (Info->NextSwitchCountdown > 0)
        return 0;

    const FString NextURL = Info->NextURL;
    GLog->Logf(TEXT("Server switch level: %s"), *NextURL);
    const UBOOL HasArrived =
        TravelTo(NextURL, TRAVEL_Relative, PackPlayers(GLevel, NextURL, Info->bNextTravelItems));
    // The entry level stays in memory. If it kept NextURL, the player's next return to it would repeat the travel.
    for (ULevel* Level : {GLevel, GEntry})
        if (Level)
            Level->GetLevelInfo()->NextURL.Empty();
    if (!HasArrived && GLevel && GLevel->NetDriver) // travel failed: resets the countdown for the next travel
        GLevel->GetLevelInfo()->NextSwitchCountdown = GLevel->NetDriver->ServerTravelPause;
    return 1;
    unguard;
}

// Returns whether a host goes on to another map of his own, where his guests can follow him. A mistyped map must
// not bother them.
static UBOOL CanGuestsFollow(const ULevel* Level, const FURL& URL)
{
    TCHAR File[256];
    return Level && Level->NetDriver && Level->NetDriver->ClientConnections.Num() && URL.Valid &&
           URL.IsLocalInternal() && URL.HasOption(TEXT("listen")) && !URL.HasOption(TEXT("entry")) &&
           appFindPackageFile(*URL.Map, nullptr, File);
}

UBOOL UGameEngine::TickClientTravel()
{
    guard(ClientTravel);
    UViewport* Viewport = GetFirstViewport();
    if (!Viewport || !Viewport->PendingTravelURL.Len())
        return 0;

    FString NextURL = Viewport->PendingTravelURL;
    const ETravelType Type = ETravelType(Viewport->PendingTravelType);
    if (CanGuestsFollow(GLevel, FURL(&LastBrowseURL, *NextURL, Type)))
    {
        // Servers travel relative to their last address. An empty portal replaces the one in that address, which
        // belongs to another map.
        if (Type != TRAVEL_Relative && NextURL.InStr(TEXT("#")) < 0)
            NextURL += TEXT("#");
        Viewport->PendingTravelURL.Empty();
        GLevel->GetLevelInfo()->eventServerTravel(NextURL, Viewport->bPendingTravelItems);
        return 0;
    }

    TravelTo(NextURL, Type, PackPlayers(GLevel, NextURL, Viewport->bPendingTravelItems));
    Viewport->PendingTravelURL.Empty();
    return 1;
    unguard;
}

void UGameEngine::SetClientTravel(UPlayer* Player, const TCHAR* NextURL, UBOOL bItems, ETravelType TravelType)
{
    guard(UGameEngine::SetClientTravel);
    checktext(Player, "Player");
    UViewport* Viewport = CastChecked<UViewport>(Player);
    Viewport->PendingTravelURL = NextURL;
    Viewport->PendingTravelType = TravelType;
    Viewport->bPendingTravelItems = bItems;
    unguard;
}

// ---- Opening URLs ------------------------------------------------------------------------------------------

// Replaces the level with the entry level.
UBOOL UGameEngine::BrowseToEntry(const FURL& URL)
{
    guard(FailedURL);
    checktext(Client && Client->Viewports.Num(), "Client && Client->Viewports.Num()");
    GLog->Log(LocalizeError(TEXT("AbortToEntry"), TEXT("Engine")));
    const UBOOL WasDemo = GLevel && GLevel->IsPlayingDemo();
    if (GLevel && GLevel != GEntry)
    {
        LeaveLevel(0);
        ResetLoaders(GLevel->GetOuter(), 1, 0);
    }
    LastBrowseURL.RemoveOption(TEXT("listen")); // who has left his own server plays alone again
    const FString VisitError = FVisit::GetError();
    FVisit::End();
    NotifyLevelChange();
    FPackageVersions(nullptr).Commit();
    GLevel = GEntry;
    UpdateSecrets(GLevel);
    GLevel->GetLevelInfo()->ProgressAction = 0;
    MatchViewportsToActors(Client, GLevel, URL);
    if (Audio)
        Audio->SetViewport(Audio->GetViewport());
    if (URL.HasOption(TEXT("failed")) && !GPendingLevel)
        SetProgress(LocalizeError(URL.GetOption(TEXT("reason="), TEXT("ConnectionFailed")), TEXT("Engine")),
                    *VisitError, 6.f);
    else if (WasDemo)
        SetProgress(LocalizeError(TEXT("DemoEnded"), TEXT("Engine")), TEXT(""), 6.f);
    if (VisitError.Len())
    {
        Flush(0);
        // Because of an error, the client has left the server. The server's script may have used too much
        // memory, so the memory of the server's level is freed at once.
        CollectGarbage(RF_Native);
    }
    return 1;
    unguard;
}

// If the URL names a link file, replaces it by the server's URL that the file contains. Returns 0 if the file
// is invalid.
static UBOOL FollowLink(FURL& URL, FString& Error)
{
    guard(InvalidLink);
    const TCHAR* Extension = TEXT(".kalvex");
    if (appStrcmp(*URL.Map.Right(appStrlen(Extension)), Extension) != 0)
        return 1;
    GLog->Logf(TEXT("Link: %s"), *URL.Map);
    GConfig->Flush(1, *URL.Map); // forgets an earlier state of the file
    FString Server;
    if (!GConfig->GetString(TEXT("Link"), TEXT("Server"), Server, *URL.Map))
    {
        Error = FString::Printf(LocalizeError(TEXT("InvalidLink"), TEXT("Engine")), *URL.Map);
        return 0;
    }
    URL = FURL(nullptr, *Server, TRAVEL_Absolute);
    return 1;
    unguard;
}

UBOOL UGameEngine::Browse(FURL URL, const TMap<FString, FString>* TravelInfo, FString& Error)
{
    guard(UGameEngine::Browse);
    Error.Empty();
    if (!FollowLink(URL, Error))
    {
        SetProgress(LocalizeError(TEXT("UrlFailed"), TEXT("Core")), *Error, 6.f);
        return 0;
    }
    GLog->Logf(TEXT("Browse: %s"), *appHidePasswords(URL.String()));
    const UBOOL IsToEntry = URL.HasOption(TEXT("failed")) || URL.HasOption(TEXT("entry"));
    // Refuses invalid URLs. A dedicated server also refuses URLs that lead to the entry level. Only players'
    // machines have this level, to which a player returns when a connection ends.
    if (!URL.Valid || (IsToEntry && !GetFirstViewport()))
    {
        Error = FString::Printf(LocalizeError(TEXT("InvalidUrl"), TEXT("Engine")),
                                *appHidePasswords(URL.String()));
        return 0;
    }
    if (IsToEntry)
        return BrowseToEntry(URL);
    if (URL.HasOption(TEXT("restart")))
        URL = FURL(&LastBrowseURL, TEXT("?peer"), TRAVEL_Relative);
    if (!URL.IsLocalInternal())
    {
        if (!URL.IsInternal())
            appLaunchURL(*URL.String(), TEXT(""), &Error);
        else if (GIsClient)
            Connect(URL);
        else
            Error = LocalizeError(TEXT("ServerOpen"), TEXT("Engine"));
        return 0;
    }

    // The URL leads to a level of this machine. Only here are saved games and the level stack.
    if (const TCHAR* Slot = URL.GetOption(TEXT("load="), nullptr))
        return LoadGame(appAtoi(Slot));
    if (URL.HasOption(TEXT("pop")))
    {
        const INT Depth = GLevel ? GLevel->GetLevelInfo()->HubStackDepth : 0;
        if (Depth < 1)
            return 0;
        const FString Portal = URL.Portal; // an address that is the path of a file has none
        URL = FURL(&URL, *(GetStackName(Depth - 1) + TEXT("?pop")), TRAVEL_Partial);
        URL.Portal = Portal;
    }
    // At the program's start, in the entry level, in a server's level and in a demo, there is no current game. So this
    // begins a new one, in which nothing has happened yet.
    if (!GLevel || GLevel == GEntry || !GLevel->IsOwn())
        DeletePersistentActors();
    return LoadMap(URL, nullptr, TravelInfo, Error) != nullptr;
    unguard;
}

void UGameEngine::NotifyLevelChange()
{
    guard(UGameEngine::NotifyLevelChange);
    if (UViewport* Viewport = GetFirstViewport(); Viewport && Viewport->Console)
        Viewport->Console->eventNotifyLevelChange();
    unguard;
}
