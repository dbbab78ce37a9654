#pragma once
// Network connections between a server and its clients.

#include "Game/KvPlayer.h"
#include "Net/KvBunch.h"
#include "Net/KvURL.h"
#include "Package/KvCoreNet.h"

class UActorChannel;
class UDownload;
class UNetDriver;

enum EConnectionState : INT
{
    USOCK_None,
    USOCK_Closed,
    USOCK_Pending, // the client hasn't logged in yet
    USOCK_Open,
};

// How far a client has logged in: the message that the server expects next
enum ELoginStep : INT
{
    LOGIN_None,       // the server expects HELLO
    LOGIN_Challenged, // the server expects LOGIN
    LOGIN_Welcomed,   // the server expects JOIN; the client is comparing its packages with the server's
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

// A player at the other end of a network connection. The player's data goes through channels, which split it
// into bunches; packets carry the bunches. Modules derive classes that send and receive the packets.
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
    // A packet that is sent late, to simulate a bad connection
    struct DelayedPacket
    {
        TArray<BYTE> Data;
        DOUBLE DueTime;
    };
    // The channel index and sequence number of a reliable bunch that arrived for a closed channel
    struct FSkippedSequence
    {
        INT ChIndex, ChSequence;
        bool operator==(const FSkippedSequence&) const = default;
    };
    static constexpr INT NumSendTimes = 256;

    UNetDriver* Driver;
    EConnectionState State;
    FURL URL; // the address that the client has requested
    UPackageMap* PackageMap;
    INT ProtocolVersion;
    INT MaxPacket;        // maximum size of a packet, in bytes
    INT LowLevelOverhead; // number of bytes that the lower protocol layers add to each packet
    UBOOL AckInternally;  // whether every packet counts as acknowledged; used for demos
    INT PeerNetVersion;
    INT UserFlagWord;
    INT Challenge;
    INT PeerReportedVersion;
    ELoginStep LoginStep;

    // Times of the last traffic, and the state of the bandwidth limit
    DOUBLE RecvTime, SendTime, TickTime;
    INT SendDebt; // bytes that were sent beyond the bandwidth limit, and delay the next packets

    // State of the packet that is being built. MergeStart and MergeEnd are the positions in the packet where
    // its last bunch begins and ends. If the next data belongs to the same channel, it can be added to this
    // bunch, which saves the header of a new one.
    FBitWriterMark MergeStart, MergeEnd;
    UBOOL MergeAllowed;
    UBOOL BunchWritten;
    FOutBunch* LastReliableCopy; // the packet's last bunch if it is reliable, else null; owned by its channel
    // A copy of the packet's last bunch, if that is unreliable. More data can be added to this bunch until
    // the packet is sent. The copy is necessary because channels keep only their reliable bunches.
    FOutBunch LastOut;

    // Statistics of the network traffic, updated every StatInterval seconds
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

    // State of sent and received packets
    FBitWriter Out;
    FBitWriter Header; // header of the last bunch that was written to a packet
    // The position in Header of the number that tells the length of the bunch's data. If more data is added
    // to the bunch, the new length is written there.
    FBitWriterMark HeaderLength;
    DOUBLE SendTimes[NumSendTimes]; // when the last packets were sent; index: packet number % NumSendTimes
    INT SendTimeIds[NumSendTimes];
    INT LastInPacketId, NextOutPacketId, LastAckedPacketId;
    // one bit for each packet number: whether that packet has arrived
    DWORD ReceivedPackets[MAX_PACKETID / 32];

    // The channels, and the sequence numbers of their bunches
    UChannel* Channels[MAX_CHANNELS];
    // sequence number of the last reliable bunch that was sent, by channel index
    INT OutSequence[MAX_CHANNELS];
    // sequence number of the last reliable bunch that was received and delivered, by channel index
    INT InReliable[MAX_CHANNELS];
    TArray<INT> PendingAcks, RepeatAcks;
    // Unacknowledged bunches of closed channels. They are sent again without data, so that the other end
    // receives all sequence numbers.
    FOutBunch* Placeholders;
    INT NumPlaceholders;
    // Each reliable bunch has a sequence number. Bunches are delivered in the order of these numbers, so a
    // missing number holds up all later ones. A bunch for a closed channel is dropped, but its number must
    // still count as received. If an earlier bunch is missing at that time, the number is stored in this list
    // until the earlier one has arrived. For example, if bunch 5 is dropped before bunch 4 has arrived, the
    // list contains 5 until then.
    TArray<FSkippedSequence> SkippedAhead;
    TArray<UChannel*> OpenChannels;
    TArray<AActor*> SentOnceActors;
    TMap<AActor*, UActorChannel*> ActorChannelMap;

    // State of the server's search for actors that are relevant to this client
    DOUBLE LastPassTime;
    INT PassCount;
    // for each actor, by its index in the level's actor list: the BSP node that last hid it from the client
    TArray<INT> HidingNodes;

    // The running download, and the download methods that the server offers
    UDownload* ActiveDownload;
    TArray<DownloadOffer> DownloadOffers;

    // Simulation of a bad connection, for tests: packet loss, reordering, duplicates and delay
    INT PktLoss, PktOrder, PktDup, PktLag;
    TArray<DelayedPacket> DelayedPackets;

    UNetConnection(UNetDriver* InDriver, const FURL& InURL);

    // Overrides of UObject, FOutputDevice and FExec
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void Serialize(const TCHAR* Text, EName Event) override; // sends the text through the control channel
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;
    void ReadInput(FLOAT DeltaSeconds) override {}
    UBOOL RequestPawnRelease() override;

    // Virtual functions for subclasses. Keep their order, on which already compiled modules rely.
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

    // Functions that send and receive packets
    void ReceivedRawPacket(void* Data, INT Count);
    void ReceivedPacket(FBitReader& Reader);
    UBOOL DispatchBunch(FInBunch& Bunch); // returns 0 if the rest of the bunch's packet is unreadable
    void ReceivedNak(INT NakPacketId);
    INT SendRawBunch(FOutBunch& Bunch, UBOOL Merge); // sends a bunch, and returns the number of its packet
    // Sends data that was added to Last, the packet's last bunch. Returns the packet number.
    INT SendAddition(FOutBunch& Last, BYTE* Addition, INT BitCount);
    void PreSend(INT SizeBits);
    void PostSend();
    void PurgeAcks();
    void ForbidMerge(); // prevents the next bunch from being merged with the last bunch of the packet

    // Sequence numbers belong to the channel index, not to the channel: a new channel continues the numbers
    // of the last channel with the same index. Bunches of that old channel can still be missing. These
    // functions skip their numbers, so that the new channel doesn't wait for them.
    void NoteDelivery(INT ChIndex, INT ChSequence);
    void SkipSequence(INT ChIndex, INT ChSequence);
    // Takes a sent bunch from a channel that is being destroyed. If the other end hasn't acknowledged the
    // bunch yet, keeps it in the list Placeholders, but without its data. A lost bunch is sent again from
    // there, because the other end must receive every sequence number.
    void KeepPlaceholder(FOutBunch* Bunch);

    // Calls the function Visit for each open channel. Visit may close that channel and others.
    template<class T>
    void ForEachChannel(T&& Visit)
    {
        for (INT i = OpenChannels.Num() - 1; i >= 0; i--)
            if (i < OpenChannels.Num())
                Visit(OpenChannels(i));
    }

    // Functions that open channels, and exchange package lists and files
    UChannel* CreateChannel(EChannelType Type, UBOOL bOpenedLocally, INT ChIndex = INDEX_NONE);
    void SendPackageMap();
    void ReceiveFile(INT PackageIndex);

protected:
    // Makes the first local viewport show and control this pawn.
    UViewport* BeginPlay(APlayerPawn* Pawn);

private:
    // Functions that read the parts of a received packet. Those that return UBOOL return 0 if the rest of the
    // packet is unreadable.
    UBOOL ReceivedAck(FBitReader& Reader);
    UBOOL ReceivedBunch(FBitReader& Reader, INT PacketId);
    UChannel* AcceptChannel(const FInBunch& Bunch);

    // Returns whether the control channel was closed, which ends the connection.
    UBOOL HasEnded() const { return !Channels[0] && (OutSequence[0] || InReliable[0]); }

    // Functions for parts of the connection's tick
    void SendDuePackets();
    void MeasureFrame();
    void UpdateStatistics();
    UBOOL IsPlayerLagging();
    void AcknowledgeAll();
    UBOOL HasTimedOut();
    void TickChannels();
};

// Converts objects to numbers for sending: most objects to their index in the package map, and actors to the
// index of their channel.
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
