#pragma once
// Connections.

#include "Game/KvPlayer.h"
#include "KvCoreNet.h"
#include "Net/KvBunch.h"
#include "Net/KvURL.h"

class UActorChannel;
class UDownload;
class UNetDriver;

enum EConnectionState : INT
{
    USOCK_None,
    USOCK_Closed,
    USOCK_Pending, // not logged in yet
    USOCK_Open,
};

// A client's progress in logging in, as the server sees it
enum ELoginStep : INT
{
    LOGIN_None,       // expects HELLO,
    LOGIN_Challenged, // expects LOGIN,
    LOGIN_Welcomed,   // expects JOIN; meanwhile the client compares its packages
    LOGIN_Joined,
    LOGIN_Refused,
};

enum EChannelType : INT
{
    CHTYPE_None,
    CHTYPE_Control,
    CHTYPE_Actor,
    CHTYPE_File,
};

// A player at the other end of a network connection. Channels carry his data, and packets carry the channels'
// bunches. Modules derive classes that send and receive packets.
class ENGINE_API KV_RECORD UNetConnection : public UPlayer
{
    KV_ABSTRACT_CLASS(UNetConnection, UPlayer, CLASS_Abstract | CLASS_Config | CLASS_Transient)
public:
    // A download method that the server offers
    struct DownloadOffer
    {
        UClass* Class;
        FString ClassName, Params;
        INT Compression;
    };
    // A packet that is held back to simulate a bad line
    struct DelayedPacket
    {
        TArray<BYTE> Data;
        DOUBLE DueTime;
    };
    // A reliable bunch that arrived for a closed channel
    struct FSkippedSequence
    {
        INT ChIndex, ChSequence;
        bool operator==(const FSkippedSequence&) const = default;
    };
    static constexpr INT NumSendTimes = 256;

    UNetDriver* Driver;
    EConnectionState State;
    FURL URL;
    UPackageMap* PackageMap;
    INT ProtocolVersion;
    INT MaxPacket;        // in bytes
    INT LowLevelOverhead; // additional bytes of each packet for lower protocol layers
    UBOOL AckInternally;  // for demos: every packet counts as acknowledged
    INT PeerNetVersion;
    INT UserFlagWord;
    INT Challenge;
    INT PeerReportedVersion;
    ELoginStep LoginStep;
    FString RequestURL; // the URL that the client requested

    // Times and the bandwidth limit
    DOUBLE RecvTime, SendTime, TickTime;
    INT SendDebt; // bytes sent beyond the bandwidth limit

    // The packet that is being built
    FBitWriterMark MergeStart, MergeEnd; // start and end of its last bunch
    UBOOL MergeAllowed;
    UBOOL BunchWritten;
    FOutBunch* LastReliableCopy; // the last bunch, owned by its channel,
    FOutBunch LastOut;           // or a copy if it is unreliable

    // Traffic, over a period of StatInterval
    DOUBLE StatTime;
    FLOAT StatInterval;
    FLOAT InBytesPerSec, OutBytesPerSec, InPacketsPerSec, OutPacketsPerSec, InBunchesPerSec, OutBunchesPerSec;
    FLOAT InLossPercent, OutLossPercent, InOrderPerSec, OutOrderPerSec;
    FLOAT ShownLag, AverageLag, LagSum, BestLagSum;
    INT InLossCount, OutLossCount, InPacketCount, OutPacketCount, InBunchCount, OutBunchCount;
    INT InByteCount, OutByteCount, InOrderCount, OutOrderCount, LagSampleCount, HighLossTicks;
    DOUBLE FrameClock, FrameTimeSum;
    FLOAT FrameDelta, AverageFrameDelta;
    INT FrameCount;

    // Packets
    FBitWriter Out;
    FBitWriter Header;              // header of the bunch being sent; a member, to reuse its buffer
    DOUBLE SendTimes[NumSendTimes]; // index: packet number
    INT SendTimeIds[NumSendTimes];
    INT LastInPacketId, NextOutPacketId, LastAckedPacketId;
    DWORD ReceivedPackets[MAX_PACKETID / 32]; // one bit for each packet number

    // Channels
    UChannel* Channels[MAX_CHANNELS];
    INT OutSequence[MAX_CHANNELS]; // sequence number of the last reliable bunch sent,
    INT InReliable[MAX_CHANNELS];  // and of the last one delivered
    TArray<INT> PendingAcks, RepeatAcks;
    // empty bunches that replace lost ones of closed channels, to keep the sequence complete
    FOutBunch* Placeholders;
    INT NumPlaceholders;
    // sequence numbers that can be skipped once an earlier one has arrived
    TArray<FSkippedSequence> SkippedAhead;
    TArray<UChannel*> OpenChannels;
    TArray<AActor*> SentOnceActors;
    TMap<AActor*, UActorChannel*> ActorChannelMap;

    // The server's last search for actors that are relevant to this client
    DOUBLE LastPassTime;
    INT PassCount;
    TArray<INT> HidingWalls; // for each index in the level's actor list: the BSP node that last hid the actor

    // Downloads
    UDownload* ActiveDownload;
    TArray<DownloadOffer> DownloadOffers;

    // Simulation of a bad line
    INT PktLoss, PktOrder, PktDup, PktLag;
    TArray<DelayedPacket> DelayedPackets;

    UNetConnection(UNetDriver* InDriver, const FURL& InURL);

    // Overrides of UObject, FOutputDevice and FExec
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void Serialize(const TCHAR* Text, EName Event) override; // sends the text through the control channel
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;
    void ReadInput(FLOAT DeltaSeconds) override {}
    UBOOL LetsPawnGo() override;

    // Virtual functions for subclasses. Their order is that of the virtual table.
    virtual FString LowLevelGetRemoteAddress() = 0;
    virtual FString LowLevelDescribe() = 0;
    virtual void LowLevelSend(void* Data, INT Count) = 0;
    virtual void InitOut();
    virtual void AssertValid();
    virtual void SendAck(INT AckPacketId, UBOOL FirstTime);
    virtual void FlushNet();
    virtual void Tick();
    virtual UBOOL IsNetReady(UBOOL Saturate);
    virtual void HandleClientPlayer(APlayerPawn* Pawn);

    // Packets
    void ReceivedRawPacket(void* Data, INT Count);
    void ReceivedPacket(FBitReader& Reader);
    void ReceivedNak(INT NakPacketId);
    INT SendRawBunch(FOutBunch& Bunch, UBOOL Merge); // returns the packet number
    // Adds what the last bunch of the packet has got more. Returns the packet's number.
    INT SendAddition(FOutBunch& Last, FOutBunch& Addition);
    void PreSend(INT SizeBits);
    void PostSend();
    void PurgeAcks();
    void ForbidMerge(); // the next bunch isn't merged with the last one

    // Sequence numbers belong to the channel index, not to the channel: a new channel continues the numbering
    // of the last one with that index. It must not wait for bunches that only the old channel could have
    // used.
    void NoteDelivery(INT ChIndex, INT ChSequence);
    void SkipSequence(INT ChIndex, INT ChSequence);
    void HoldPlace(FOutBunch* Bunch); // takes ownership of the bunch

    // Calls a function for each open channel. It may close that channel and others.
    template<class T>
    void ForEachChannel(T&& Visit)
    {
        for (INT i = OpenChannels.Num() - 1; i >= 0; i--)
            if (i < OpenChannels.Num())
                Visit(OpenChannels(i));
    }

    // Channels and files
    UChannel* CreateChannel(EChannelType Type, UBOOL bOpenedLocally, INT ChIndex = INDEX_NONE);
    void SendPackageMap();
    void ReceiveFile(INT PackageIndex);

protected:
    // Makes the local viewport show and control this pawn.
    UViewport* BeginPlay(APlayerPawn* Pawn);

private:
    // Parts of ReceivedPacket. They return 0 if the rest of the packet is unreadable.
    UBOOL ReceivedAck(FBitReader& Reader);
    UBOOL ReceivedBunch(FBitReader& Reader, INT PacketId);
    UBOOL DispatchBunch(FInBunch& Bunch);
    UChannel* AcceptChannel(const FInBunch& Bunch);

    // Parts of Tick
    void SendDuePackets();
    void MeasureFrame();
    void UpdateStatistics();
    UBOOL IsPlayerLagging();
    void AcknowledgeAll();
    UBOOL HasTimedOut();
    void TickChannels();
};

// Sends objects as their indices, and actors as the indices of their channels.
class ENGINE_API KV_RECORD UPackageMapLevel : public UPackageMap
{
    KV_OBJECT_CLASS(UPackageMapLevel, UPackageMap, CLASS_Transient)
public:
    UNetConnection* Connection;

    UPackageMapLevel() = default;
    explicit UPackageMapLevel(UNetConnection* InConnection) : Connection(InConnection) {}
    UBOOL CanSerializeObject(UObject* Object) override;
    UBOOL SerializeObject(FArchive& Ar, UClass* Class, UObject*& Object) override;
};
