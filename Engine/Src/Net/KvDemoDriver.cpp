// Records and plays demos: the packets that a client of this game would receive.
//
// A file consists of one record for each packet, and nothing else. It is untrusted: damage ends the demo, but
// never the program.

#include "../Level/KvMapParticles.h"
#include "Engine.h"
#include "Game/KvGameEngine.h"
#include "Net/KvChannel.h"
#include "Net/KvDemo.h"

constexpr INT DEMO_SPEED = 1000000; // bandwidth limit for demos in bytes per second: effectively unlimited
constexpr FLOAT MAX_WAIT = 1;       // maximum seconds between a demo's records; more means a damaged file

void UDemoRecDriver::StaticConstructor()
{
    KV_SETTING(UStrProperty, DemoSpectatorClass, TEXT("Client"));
}

UDemoRecDriver::UDemoRecDriver() {}

UBOOL UDemoRecDriver::InitBase(UBOOL, FNetworkNotify*, FURL& InURL, FString&)
{
    DemoFilename = InURL.Map;
    NetTime = FTime(0);
    FrameNum = 0;
    DemoEnded = 0;
    return 1;
}

void UDemoRecDriver::LowLevelDestroy()
{
    guard(UDemoRecDriver::LowLevelDestroy);
    GLog->Log(TEXT("Closing down demo driver."));
    if (FileAr && !FileAr->Close() && FileAr->IsSaving())
        GLog->Logf(NAME_Warning, LocalizeError(TEXT("NetWrite"), TEXT("Engine")),
                   *appToDisplayPath(DemoFilename));
    delete std::exchange(FileAr, nullptr);
    unguard;
}

FString UDemoRecDriver::LowLevelGetNetworkNumber()
{
    return FString();
}

ULevel* UDemoRecDriver::GetLevel()
{
    ULevel* Level = NotifyTarget->NotifyGetLevel();
    checktext(Level, "Notify->NotifyGetLevel()");
    return Level;
}

static UClass* LoadSpectatorClass()
{
    return UObject::StaticLoadClass(AActor::StaticClass(), nullptr, TEXT("Engine.DemoRecSpectator"), nullptr,
                                    LOAD_Fatal);
}

// Removes the spectators of recordings that have ended. Saving the game during a recording also saves its spectator.
static void RemoveSpectators(ULevel* Level)
{
    const UClass* Class = LoadSpectatorClass();
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (AActor* Actor = Level->Actors(i); Actor && !Actor->bDeleteMe && Actor->GetClass() == Class)
            Level->DestroyActor(Actor);
}

UBOOL UDemoRecDriver::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UDemoRecDriver::Exec);
    if (DemoEnded)
        return 0;
    if (ParseCommand(&Cmd, TEXT("DEMOREC")) || ParseCommand(&Cmd, TEXT("DEMOPLAY")))
    {
        Ar.Logf(ServerConnection ? TEXT("Demo playback currently active: %s")
                                 : TEXT("Demo recording currently active: %s"),
                *appToDisplayPath(DemoFilename));
        return 1;
    }
    if (!ParseCommand(&Cmd, TEXT("STOPDEMO")))
        return 0;
    Ar.Logf(TEXT("Demo %s stopped (%d frames)"), *appToDisplayPath(DemoFilename), FrameNum);
    if (ServerConnection)
        // In its next tick, the level finds the demo's connection closed, and ends the demo.
        ServerConnection->State = USOCK_Closed;
    else
    {
        ULevel* const Level = GetLevel();
        Level->DemoRecDriver = nullptr;
        delete this;
        RemoveSpectators(Level);
    }
    return 1;
    unguard;
}

// ---- Recording ---------------------------------------------------------------------------------------------

// Spawns a spectator for a server's demo, because the recorded data needs a player as its receiver.
void UDemoRecDriver::SpawnDemoRecSpectator(UNetConnection*)
{
    guard(UDemoRecDriver::SpawnDemoRecSpectator);
    RemoveSpectators(GetLevel());
    CastChecked<APlayerPawn>(GetLevel()->SpawnActor(LoadSpectatorClass()));
    unguard;
}

// Returns whether a demo of the level can be played later. A demo refers to objects by numbers, which come from the
// tables in the packages' files, so playing it needs these files. Saved levels aren't found then, because their files
// are in the save slot. The file of a level can also be closed already (see Join in KvLevelNotify.cpp).
static UBOOL CanBePlayedLater(ULevel* Level)
{
    const ULinkerLoad* Linker = Level->GetLinker();
    TCHAR File[256];
    return Linker && appFindPackageFile(Level->GetOuter()->GetName(), &Linker->Summary.Guid, File);
}

// Starts recording. A client can always record, because it uses the list of packages from its server.
UBOOL UDemoRecDriver::InitListen(FNetworkNotify* InNotify, FURL& ListenURL, FString& Error)
{
    guard(UDemoRecDriver::InitListen);
    if (!UNetDriver::InitListen(InNotify, ListenURL, Error) || !InitBase(0, InNotify, ListenURL, Error))
        return 0;
    ULevel* Level = GetLevel();
    const ENetMode NetMode = Level->GetLevelInfo()->NetMode;
    if (NetMode != NET_Client && !CanBePlayedLater(Level))
    {
        Error = LocalizeError(TEXT("DemoSaved"), TEXT("Engine"));
        return 0;
    }
    auto* Connection = new (GetTransientPackage()) UDemoRecConnection(this, ListenURL);
    Connection->CurrentNetSpeed = DEMO_SPEED;
    Connection->State = USOCK_Open;
    FileAr = GFileManager->CreateFileWriter(*DemoFilename, 0, GNull);
    ClientConnections.AddItem(Connection);
    if (!FileAr)
    {
        Error =
            FString::Printf(TEXT("Couldn't open demo file %s for writing"), *appToDisplayPath(DemoFilename));
        return 0;
    }

    UGameEngine* Game = CastChecked<UGameEngine>(Level->Engine);
    if (NetMode == NET_Client)
        SharedMap->CopyLinkers(Level->NetDriver->ServerConnection->PackageMap);
    else
    {
        KeepMapParticles(Level);
        SpawnDemoRecSpectator(Connection);
        Game->BuildServerMasterMap(this, Level);
    }
    Connection->CreateChannel(CHTYPE_Control, 1, 0);
    const UBOOL HasOwnPlayer = NetMode == NET_Client || NetMode == NET_Alone;
    Level->WelcomePlayer(Connection, HasOwnPlayer ? TEXT("CLIENTDEMO") : TEXT("SERVERDEMO"));
    return 1;
    unguard;
}

// ---- Playing -----------------------------------------------------------------------------------------------

UBOOL UDemoRecDriver::InitConnect(FNetworkNotify* InNotify, FURL& ConnectURL, FString& Error)
{
    guard(UDemoRecDriver::InitConnect);
    if (!UNetDriver::InitConnect(InNotify, ConnectURL, Error) || !InitBase(1, InNotify, ConnectURL, Error))
        return 0;
    ServerConnection = new (GetTransientPackage()) UDemoRecConnection(this, ConnectURL);
    ServerConnection->CurrentNetSpeed = DEMO_SPEED;
    ServerConnection->State = USOCK_Pending;
    FileAr = GFileManager->CreateFileReader(*DemoFilename, 0, GNull);
    if (!FileAr)
    {
        Error =
            FString::Printf(TEXT("Couldn't open demo file %s for reading"), *appToDisplayPath(DemoFilename));
        return 0;
    }
    DemoURL = ConnectURL;
    ThirdPerson = ConnectURL.HasOption(TEXT("3rdperson"));
    TimeBased = ConnectURL.HasOption(TEXT("timebased"));
    NoFrameCap = ConnectURL.HasOption(TEXT("noframecap"));
    Loop = ConnectURL.HasOption(TEXT("loop"));
    return 1;
    unguard;
}

// The header of a record in a demo file, in front of its packet
struct FDemoRecord
{
    INT Frame;
    FTime Time;
    INT Length;

    static constexpr INT Size = 16;
    friend FArchive& operator<<(FArchive& Ar, FDemoRecord& Record)
    {
        return Ar << Record.Frame << Record.Time << Record.Length;
    }
};

static void SleepUntil(FTime Time)
{
    if (const FLOAT Seconds = (Time - appSeconds()).GetFloat(); Seconds > 0)
        appSleep(Seconds);
}

void UDemoRecDriver::TickDispatch(FLOAT DeltaTime)
{
    guard(UDemoRecDriver::TickDispatch);
    UNetDriver::TickDispatch(DeltaTime);
    FrameNum++;
    if (ServerConnection)
    {
        if (ServerConnection->State != USOCK_Closed)
            PlayRecords();
    }
    else if (FileAr->IsError())
    {
        GetLevel()->NotifyProgress(*FString::Printf(LocalizeError(TEXT("NetWrite"), TEXT("Engine")),
                                                    *appToDisplayPath(DemoFilename)),
                                   TEXT(""), 6);
        Exec(TEXT("STOPDEMO"), *GLog); // ends the demo, which destroys this driver
    }
    unguard;
}

// Plays the demo's records that are due. Before the player has a pawn, plays only one record in each frame.
// The first records tell which map the demo needs, and the engine loads this map between two frames. The
// records after that describe actors in the map, so they must not be read earlier.
void UDemoRecDriver::PlayRecords()
{
    const FTime Start = appSeconds();
    do
    {
        const INT Position = FileAr->Tell(), Left = FileAr->TotalSize() - Position;
        if (Left <= 0 || FileAr->IsError())
            return EndPlayback();
        FDemoRecord Record{};
        if (Left >= FDemoRecord::Size)
            *FileAr << Record;
        if (TimeBased ? Record.Time > NetTime : Record.Frame > FrameNum)
        {
            FileAr->Seek(Position);
            return;
        }
        BYTE Packet[UDemoRecConnection::PacketSize];
        if (Left < FDemoRecord::Size || Record.Length < 0 || Record.Length > INT(sizeof(Packet)))
            FileAr->SetError();
        else
            FileAr->Serialize(Packet, Record.Length);
        if (FileAr->IsError())
        {
            GLog->Logf(NAME_DevNet, TEXT("Failed to read demo file packet"));
            return EndPlayback();
        }
        if (ServerConnection->State == USOCK_Pending)
            NetTime = Clamp(Record.Time, FTime(0), NetTime);
        if (!TimeBased && !NoFrameCap) // plays the demo no faster than it was recorded
            SleepUntil(Start + Min(Record.Time - NetTime, FTime(MAX_WAIT)));
        ServerConnection->ReceivedRawPacket(Packet, Record.Length);
    } while (ServerConnection->State != USOCK_Pending);
}

void UDemoRecDriver::EndPlayback()
{
    ServerConnection->State = USOCK_Closed;
    // Makes Exec leave all commands to the level. Otherwise, it would answer the command DEMOPLAY below with
    // the message that a demo is still playing, and the demo wouldn't start again.
    DemoEnded = 1;
    ULevel* Level = NotifyTarget->NotifyGetLevel();
    if (Loop && Level)
        Level->Exec(*FString::Printf(TEXT("DEMOPLAY \"%s\""), *DemoURL.String()), *GLog);
}
