// Network connections: their creation and end, text messages, channels and player.

#include "Engine.h"
#include "Game/KvGameEngine.h"
#include "KvAnnouncedPackage.h"
#include "Net/KvChannel.h"
#include "Net/KvDownload.h"
#include "Net/KvNetDriver.h"

// Both limits are 1, so AssertValid accepts only protocol version 1, which the constructor sets.
constexpr INT MIN_PROTOCOL_VERSION = 1, MAX_PROTOCOL_VERSION = 1;

UNetConnection::UNetConnection(UNetDriver* InDriver, const FURL& InURL)
    : Driver(InDriver)
    , URL(InURL)
    , Out(0)
    , Header(MAX_BUNCH_HEADER_BITS)
{
    guard(UNetConnection::UNetConnection);
    ProtocolVersion = MAX_PROTOCOL_VERSION;
    PeerNetVersion = ENGINE_NET_VERSION;
    // Starting at the driver's current time makes HasTimedOut measure silence from the creation of
    // the connection. With zero, a driver that has run for long would time out a new connection at
    // once.
    RecvTime = SendTime = TickTime = StatTime = Driver->NetTime.GetDouble();
    StatInterval = 1;
    // Stands for a lag that hasn't been measured. AverageLag keeps it until UpdateStatistics finds
    // the first samples.
    ShownLag = AverageLag = BestLagSum = 9999;
    // MeasureFrame subtracts this from appSeconds, so it must come from that clock and not from
    // the driver's NetTime.
    FrameClock = appSeconds().GetDouble();
    LastInPacketId = LastAckedPacketId = INDEX_NONE;

    Parse(appCmdLine(), TEXT("PktLoss="), PktLoss);
    Parse(appCmdLine(), TEXT("PktOrder="), PktOrder);
    Parse(appCmdLine(), TEXT("PktDup="), PktDup);
    Parse(appCmdLine(), TEXT("PktLag="), PktLag);

    const UPlayer* Defaults = static_cast<UPlayer*>(UPlayer::StaticClass()->GetDefaultObject());
    CurrentNetSpeed =
        URL.HasOption(TEXT("LAN")) ? Defaults->ConfiguredLanSpeed : Defaults->ConfiguredInternetSpeed;
    // The connection owns this map, and deletes it in Destroy.
    PackageMap = new (GetTransientPackage()) UPackageMapLevel(this);
    unguard;
}

void UNetConnection::AssertValid()
{
    checktext(ProtocolVersion >= MIN_PROTOCOL_VERSION && ProtocolVersion <= MAX_PROTOCOL_VERSION,
              "ProtocolVersion>=MIN_PROTOCOL_VERSION && ProtocolVersion<=MAX_PROTOCOL_VERSION");
    checktext(State == USOCK_Closed || State == USOCK_Pending || State == USOCK_Open,
              "State==USOCK_Closed || State==USOCK_Pending || State==USOCK_Open");
}

// Hands the object references to the archive. The garbage collector finds objects in use this way,
// so a new object member must be added here too.
void UNetConnection::Serialize(FArchive& Ar)
{
    guard(UNetConnection::Serialize);
    Super::Serialize(Ar);
    Ar << PackageMap;
    for (UChannel*& Channel : Channels)
        Ar << Channel;
    Ar << ActiveDownload;
    for (DownloadOffer& Offer : DownloadOffers)
        Ar << Offer.Class;
    unguard;
}

// The order matters. The control channel is closed and flushed while the connection still belongs
// to its driver, so that the other end hears of it. The channels go next, and the package map and
// the download last.
void UNetConnection::Destroy()
{
    guard(UNetConnection::Destroy);
    GLog->Logf(NAME_NetComeGo, TEXT("Close %s %s"), GetName(), appTimestamp());
    if (Channels[0])
        Channels[0]->Close();
    FlushNet();

    // A driver with a ServerConnection belongs to a client and has just this connection. Otherwise
    // the connection is one of a server's guests.
    if (Driver->ServerConnection)
    {
        checktext(Driver->ServerConnection == this, "Driver->ServerConnection==this");
        Driver->ServerConnection = nullptr;
    }
    else
        checktext(Driver->ClientConnections.RemoveItem(this) == 1,
                  "Driver->ClientConnections.RemoveItem( this )==1");
    // Must be set before the channels are destroyed: UFileChannel::Destroy then deletes its
    // download, instead of finishing it and reporting a received file.
    State = USOCK_Closed;

    // If the garbage collector destroys this connection, it also frees the memory of the channels, so they
    // mustn't be deleted here.
    const UBOOL IsCollected = (GetFlags() & RF_Unreached) != 0;
    // The loop ends only because a destroyed channel leaves OpenChannels. Taking the last one each
    // time stays valid while the list shrinks.
    while (OpenChannels.Num())
        if (UChannel* Channel = OpenChannels.Last(); IsCollected)
            Channel->ConditionalDestroy();
        else
            delete Channel;
    // The next pointer is read before the node is freed.
    while (Placeholders)
        delete std::exchange(Placeholders, Placeholders->Next);
    delete std::exchange(PackageMap, nullptr);
    // Usually null by now if a file channel held the download, since UDownload::Destroy clears
    // ActiveDownload when it points to itself. That prevents a second deletion.
    delete std::exchange(ActiveDownload, nullptr);
    Super::Destroy();
    unguard;
}

// ---- Text messages and console commands --------------------------------------------------------------------

void UNetConnection::Serialize(const TCHAR* Text, EName Event)
{
    guard(UNetConnection::Serialize);
    // Text logged after the control channel has begun to close is dropped, so a last message must
    // be logged before Close.
    if (Channels[0] && !Channels[0]->Closing)
        CastChecked<UControlChannel>(Channels[0])->Serialize(Text, Event);
    unguard;
}

UBOOL UNetConnection::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UNetConnection::Exec);
    // Lag is kept in seconds and shown in milliseconds: 0.085 prints as 85.
    if (ParseCommand(&Cmd, TEXT("GETPING")))
        Ar.Logf(TEXT(" %i"), appRound(ShownLag * 1000));
    else if (ParseCommand(&Cmd, TEXT("GETLOSS")))
        Ar.Logf(TEXT(" %i"), appRound(InLossPercent));
    else
        return Super::Exec(Cmd, Ar);
    return 1;
    unguard;
}

// ---- Channels, package list and downloads ------------------------------------------------------------------

UChannel* UNetConnection::CreateChannel(EChannelType Type, UBOOL bOpenedLocally, INT ChIndex)
{
    guard(UNetConnection::CreateChannel);
    checktext(UChannel::IsKnownChannelType(Type), "UChannel::IsKnownChannelType(ChType)");
    AssertValid();
    if (ChIndex == INDEX_NONE)
    {
        // Index 0 is for the control channel, so other types search from 1 and take the lowest
        // free index. With 0, 1 and 3 in use, a file channel gets 2. When all are taken the result
        // is null, which callers must handle.
        ChIndex = Type == CHTYPE_Control ? 0 : 1;
        while (ChIndex < MAX_CHANNELS && Channels[ChIndex])
            ChIndex++;
        if (ChIndex == MAX_CHANNELS)
            return nullptr;
    }
    checktext(ChIndex < MAX_CHANNELS, "ChIndex<MAX_CHANNELS");
    checktext(!Channels[ChIndex], "Channels[ChIndex]==NULL");
    UChannel* Channel = ConstructObject<UChannel>(UChannel::ChannelClasses[Type], GetTransientPackage());
    Channel->Init(this, ChIndex, bOpenedLocally);
    Channels[ChIndex] = Channel;
    // The channel is now in two places: Channels finds it by index, and OpenChannels lists it for
    // loops such as the one in Destroy.
    OpenChannels.AddItem(Channel);
    return Channel;
    unguard;
}

void UNetConnection::SendPackageMap()
{
    guard(UNetConnection::SendPackageMap);
    for (const FPackageInfo& Info : PackageMap->List)
        Logf(TEXT("USES GUID=%s PKG=%s FLAGS=%i SIZE=%i GEN=%i FNAME=%s"), *Info.Guid.String(),
             *QuoteIfNeeded(Info.Package->GetName()), Info.PackageFlags, Info.FileSize, Info.LocalGeneration,
             *QuoteIfNeeded(appGetFilePart(*Info.FileName)));
    // Offers the configured download classes that load and have non-empty default Params.
    // UChannelDownload sets its Params to "Enabled" in StaticConstructor; a class with empty
    // Params isn't announced.
    for (const FString& Name : Driver->DownloadManagers)
    {
        UClass* Class = StaticLoadClass(UDownload::StaticClass(), nullptr, *Name, nullptr, LOAD_NoWarnDevice);
        const UDownload* Defaults = Class ? static_cast<UDownload*>(Class->GetDefaultObject()) : nullptr;
        if (Defaults && Defaults->Params.Len())
            Logf(TEXT("DLMGR CLASS=%s PARAMS=%s COMPRESSION=%d"), Class->GetPathName(), *Defaults->Params,
                 Defaults->Compression);
    }
    unguard;
}

void UNetConnection::ReceiveFile(INT PackageIndex)
{
    guard(UNetConnection::ReceiveFile);
    checktext(PackageMap->List.IsValidIndex(PackageIndex), "PackageMap->List.IsValidIndex(PackageIndex)");
    // Without an offer from the server, the file comes through a channel of this connection.
    if (!DownloadOffers.Num())
        DownloadOffers.AddItem(
            {UChannelDownload::StaticClass(), TEXT("Engine.UChannelDownload"), TEXT(""), 0});
    // Only the first offer is used. It is copied, so its parameters stay valid even if the list
    // changes during the download's start.
    const DownloadOffer Offer = DownloadOffers(0);
    delete std::exchange(ActiveDownload, nullptr);
    ActiveDownload = ConstructObject<UDownload>(Offer.Class, GetTransientPackage());
    // The download can end within this call: if no channel is free, UChannelDownload calls Finish,
    // which clears ActiveDownload and deletes the object. ActiveDownload must therefore be set
    // before the call, and not be relied on after it.
    ActiveDownload->ReceiveFile(this, PackageIndex, *Offer.Params, Offer.Compression);
    unguard;
}

// ---- Player pawn -------------------------------------------------------------------------------------------

UViewport* UNetConnection::BeginPlay(APlayerPawn* Pawn)
{
    const UClient* Client = Pawn->XLevel->Engine->Client;
    checktext(Client, "Pawn->XLevel->Engine->Client");
    checktext(Client->Viewports.Num(), "Pawn->XLevel->Engine->Client->Viewports.Num()");
    UViewport* Viewport = Client->Viewports(0);
    Pawn->ShowFlags = SHOW_PlayersView;
    Pawn->RendMap = VIEW_Lit;
    Pawn->SetPlayer(Viewport);
    Viewport->Input->ResetInput();
    // Together with Actor, this makes HasTimedOut use ConnectionTimeout instead of
    // InitialConnectTimeout.
    State = USOCK_Open;
    Actor = Pawn;
    return Viewport;
}

// Called when the pawn that the server has assigned to this client arrives.
void UNetConnection::HandleClientPlayer(APlayerPawn* Pawn)
{
    guard(UNetConnection::HandleClientPlayer);
    // BeginPlay sets the state to USOCK_Open, so this can succeed only once for a connection.
    checktext(State == USOCK_Pending, "State==USOCK_Pending");
    Pawn->Role = ROLE_Autonomous;
    BeginPlay(Pawn)->CurrentNetSpeed = CurrentNetSpeed;
    Pawn->Level->ClientCleared = nullptr;
    Pawn->Level->ProgressAction = PROGRESS_None;
    // The entry level has its own progress state, which must be cleared as well as that of the
    // pawn's level.
    if (const UGameEngine* Game = Cast<UGameEngine>(Pawn->XLevel->Engine); Game && Game->GEntry)
        Game->GEntry->GetLevelInfo()->ProgressAction = PROGRESS_None;
    unguard;
}

// Called when the player's pawn is to be destroyed. Returns 0 to postpone that, and closes the control
// channel. When the player's machine has acknowledged this, the connection ends and destroys the pawn.
UBOOL UNetConnection::RequestPawnRelease()
{
    if (Channels[0])
        Channels[0]->Close();
    return 0;
}
