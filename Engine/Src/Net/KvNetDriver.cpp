// Network drivers: the clock, the connections, and the common settings.

#include "Net/KvNetDriver.h"

#include "Engine.h"
#include "Net/KvChannel.h"

// Holds what all connections of a client or a server share: the clock NetTime, the package map and
// the settings. A client has a ServerConnection, while a server keeps its clients in
// ClientConnections, and the methods branch on which of them is present. InitConnect or InitListen
// comes first and stores the object that is asked about new channels. Then, in each frame,
// TickDispatch advances the clock and removes closed clients before TickFlush ticks the
// connections that are left.
UNetDriver::UNetDriver()
{
    guard(UNetDriver::UNetDriver);
    RolePropertyRef = FindObject<UProperty>(AActor::StaticClass(), TEXT("Role"));
    RemotePropertyRef = FindObject<UProperty>(AActor::StaticClass(), TEXT("RemoteRole"));
    checkthat(RolePropertyRef && RemotePropertyRef);
    SharedMap = ConstructObject<UPackageMap>(UPackageMap::StaticClass(), GetTransientPackage());
    bProfileStats = ParseParam(appCmdLine(), TEXT("profilestats"));
    unguard;
}

void UNetDriver::StaticConstructor()
{
    guard(UNetDriver::StaticConstructor);
    const TCHAR* Category = TEXT("Client");
    KV_SETTING(UFloatProperty, ConnectionTimeout, Category);
    KV_SETTING(UFloatProperty, InitialConnectTimeout, Category);
    KV_SETTING(UFloatProperty, KeepAliveTime, Category);
    KV_SETTING(UFloatProperty, RelevantTimeout, Category);
    KV_SETTING(UFloatProperty, SpawnPrioritySeconds, Category);
    KV_SETTING(UFloatProperty, ServerTravelPause, Category);
    KV_SETTING(UIntProperty, MaxClientRate, Category);
    KV_SETTING(UIntProperty, NetServerMaxTickRate, Category);
    KV_SETTING(UIntProperty, LanServerMaxTickRate, Category);
    KV_SETTING(UBoolProperty, AllowDownloads, Category);
    KV_SETTING(UIntProperty, MaxDownloadSize, Category);
    KV_SETTING(UIntProperty, MaxJoinMB, Category);
    KV_SETTING(UIntProperty, MaxCacheMB, Category);
    auto* Managers = KV_SETTING(UArrayProperty, DownloadManagers, Category);
    // An array property needs an inner property that describes its elements. Passing Managers as
    // the outer object attaches this one to it.
    new (Managers, TEXT("StrProperty0"), RF_Public) UStrProperty(E_CppProperty, 0, Category, PROP_Config);

    MaxClientRate = 25000;
    // CheckSize rounds the download up to whole megabytes before comparing: 512 MB plus one byte
    // counts as 513 and is refused. Zero or less turns this limit off.
    MaxJoinMB = 512;
    MaxCacheMB = 2048;
    unguard;
}

void UNetDriver::Destroy()
{
    guard(UNetDriver::Destroy);
    guard(DestroyServerConnection);
    delete ServerConnection;
    unguard;
    guard(DestroyClientConnections);
    while (ClientConnections.Num()) // each connection removes itself from the list
        delete ClientConnections(0);
    unguard;
    LowLevelDestroy();
    // The member is cleared before the map's destructor runs, so nothing called from there can
    // reach a half-destroyed map through the driver.
    delete std::exchange(SharedMap, nullptr);
    Super::Destroy();
    unguard;
}

void UNetDriver::Serialize(FArchive& Ar)
{
    guard(UNetDriver::Serialize);
    Super::Serialize(Ar);
    // The garbage collector also finds references through Serialize. An object left out here could
    // be collected while the driver still uses it.
    Ar << ClientConnections << ServerConnection << SharedMap << RolePropertyRef << RemotePropertyRef;
    unguard;
}

// ---- Connecting and listening ------------------------------------------------------------------------------

UBOOL UNetDriver::InitConnect(FNetworkNotify* InNotify, FURL& ConnectURL, FString& Error)
{
    // AcceptChannel calls NotifyTarget without a null check, so it must be set before the first
    // packet is handled.
    NotifyTarget = InNotify;
    return 1;
}

UBOOL UNetDriver::InitListen(FNetworkNotify* InNotify, FURL& ListenURL, FString& Error)
{
    NotifyTarget = InNotify;
    return 1;
}

UBOOL UNetDriver::IsOffline() const
{
    // True for a client in any state but open, so also while it is still connecting. Without a
    // ServerConnection the result is 0.
    return ServerConnection && ServerConnection->State != USOCK_Open;
}

// ---- Per-frame updates -------------------------------------------------------------------------------------

void UNetDriver::TickDispatch(FLOAT DeltaTime)
{
    guard(UNetDriver::TickDispatch);
    SendCycles = RecvCycles = 0;
    NetTime = NetTime + FTime(DeltaTime);
    // A closed server connection isn't deleted here, because UNetPendingLevel::Tick still reads
    // its state to report the error.
    if (ServerConnection)
        return;
    // Runs backwards because a deleted client removes itself from the list. If client 1 of 0 to 2
    // goes, client 2 moves to place 1, but it was already checked.
    for (INT i = ClientConnections.Num() - 1; i >= 0; i--)
        if (UNetConnection* Client = ClientConnections(i); Client->State == USOCK_Closed)
        {
            // A connection can close before it has a player, so both pointers are tested. The name
            // must be logged before the delete.
            if (Client->Actor && Client->Actor->PlayerReplicationInfo)
                GLog->Logf(NAME_NetComeGo, TEXT("%s has left"),
                           *Client->Actor->PlayerReplicationInfo->PlayerName);
            delete Client;
        }
    unguard;
}

void UNetDriver::TickFlush()
{
    guard(UNetDriver::TickFlush);
    if (ServerConnection)
        ServerConnection->Tick();
    for (INT i = 0; i < ClientConnections.Num(); i++)
        ClientConnections(i)->Tick();
    unguard;
}

// ---- Destroyed actors --------------------------------------------------------------------------------------

// Clears the pointer to a destroyed actor in the actor's channel. This is needed for actors that are sent
// only once. Their channels close later, when another actor may already have the same address.
static void ForgetSentOnce(UNetConnection* Connection, const AActor* Actor)
{
    for (UChannel* Channel : Connection->OpenChannels)
        if (UActorChannel* Known = Cast<UActorChannel>(Channel); Known && Known->Actor == Actor)
            Known->ForgetActor();
}

void UNetDriver::NotifyActorDestroyed(AActor* Actor)
{
    guard(UNetDriver::NotifyActorDestroyed);
    if (ServerConnection) // clients don't replicate the destruction of actors
    {
        // The client only drops its pointer and leaves the channel open, since closing it is up to
        // the server, which opened it.
        if (UActorChannel** Channel = ServerConnection->ActorChannelMap.Find(Actor))
            (*Channel)->ForgetActor();
        if (ServerConnection->Actor == Actor)
            ServerConnection->Actor = nullptr;
    }
    for (INT i = ClientConnections.Num() - 1; i >= 0; i--)
    {
        UNetConnection* Connection = ClientConnections(i);
        // RemoveItem returns how many entries it removed, so the channels are searched only for
        // clients that were sent this actor.
        if (Actor->bNetTemp && Connection->SentOnceActors.RemoveItem(Actor))
            ForgetSentOnce(Connection, Actor);
        if (UActorChannel** Found = Connection->ActorChannelMap.Find(Actor))
        {
            UActorChannel* Channel = *Found;
            // Only the end that opened an actor channel may close it on the actor's destruction,
            // and here that must be the server.
            checktext(Channel->OpenedLocally, "Channel->OpenedLocally");
            Channel->Close();
        }
    }
    unguard;
}

// ---- Console commands --------------------------------------------------------------------------------------

static void DescribeConnection(const TCHAR* Format, UNetConnection* Connection, FOutputDevice& Ar)
{
    Ar.Logf(Format, *Connection->LowLevelDescribe());
    for (UChannel* Channel : Connection->OpenChannels)
        Ar.Logf(TEXT("      Channel %i: %s"), Channel->ChIndex, *Channel->Describe());
}

UBOOL UNetDriver::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UNetDriver::Exec);
    // ParseCommand moves Cmd past the word if it matches. Returning 0 tells the caller that the
    // command wasn't handled here.
    if (!ParseCommand(&Cmd, TEXT("SOCKETS")))
        return 0;
    Ar.Log(TEXT("Connections:"));
    if (ServerConnection)
        DescribeConnection(TEXT("   Server %s"), ServerConnection, Ar);
    for (UNetConnection* Connection : ClientConnections)
        DescribeConnection(TEXT("   Client %s"), Connection, Ar);
    return 1;
    unguard;
}
