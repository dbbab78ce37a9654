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

// How far a client has come, as its server sees it
enum ELoginStep : INT
{
    LOGIN_None,       // HELLO comes next,
    LOGIN_Challenged, // then LOGIN,
    LOGIN_Welcomed,   // then JOIN; until that the client compares packages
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

// A player at the other end of a network: channels carry what he needs, packets carry the channels. Modules derive from it
// what sends and receives.
class ENGINE_API KV_RECORD UNetConnection : public UPlayer
{
    KV_ABSTRACT_CLASS(UNetConnection, UPlayer, CLASS_Abstract | CLASS_Config | CLASS_Transient)
public:
    // A way of downloading that the server offers
    struct DownloadOffer
    {
        UClass* Class;
        FString ClassName, Params;
        INT Compression;
    };
    // A packet that the simulation of a bad line holds back
    struct DelayedPacket
    {
        TArray<BYTE> Data;
        DOUBLE DueTime;
    };
    // A reliable bunch that came for a channel that is gone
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
    INT LowLevelOverhead; // bytes that each packet takes more on the line
    UBOOL AckInternally;  // a recording: all arrives
    INT PeerNetVersion;
    INT UserFlagWord;
    INT Challenge;
    INT PeerReportedVersion;
    ELoginStep LoginStep;
    FString RequestURL; // what the client asked for

    // Times and the allowance
    DOUBLE RecvTime, SendTime, TickTime;
    INT SendDebt; // bytes beyond the allowance

    // The packet that is being built
    FBitWriterMark MergeStart, MergeEnd; // of its last bunch
    UBOOL MergeAllowed;
    UBOOL BunchWritten;
    FOutBunch* LastReliableCopy; // that bunch, as its channel keeps it,
    FOutBunch LastOut;           // or a copy if it isn't reliable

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
    FBitWriter Header;              // of the bunch that is being sent; a member, so that its buffer lasts
    DOUBLE SendTimes[NumSendTimes]; // by packet
    INT SendTimeIds[NumSendTimes];
    INT LastInPacketId, NextOutPacketId, LastAckedPacketId;
    DWORD ReceivedPackets[MAX_PACKETID / 32]; // a bit for each packet up to the last one

    // Channels
    UChannel* Channels[MAX_CHANNELS];
    INT OutSequence[MAX_CHANNELS]; // the last reliable bunch that was sent,
    INT InReliable[MAX_CHANNELS];  // and the last one that was delivered
    TArray<INT> PendingAcks, RepeatAcks;
    FOutBunch* Placeholders; // for what closed channels had sent and the other end may lack
    INT NumPlaceholders;
    TArray<FSkippedSequence> SkippedAhead; // nobody waits for these, but an earlier one is missing
    TArray<UChannel*> OpenChannels;
    TArray<AActor*> SentOnceActors;
    TMap<AActor*, UActorChannel*> ActorChannelMap;

    // The server's last search for what its client must hear of
    DOUBLE LastPassTime;
    INT PassCount;
    TArray<INT> HidingWalls; // for each place in the level's list of actors: the node that hid the actor last

    // Downloads
    UDownload* ActiveDownload;
    TArray<DownloadOffer> DownloadOffers;

    // A bad line, simulated
    INT PktLoss, PktOrder, PktDup, PktLag;
    TArray<DelayedPacket> DelayedPackets;

    UNetConnection(UNetDriver* InDriver, const FURL& InURL);

    // What every object, output device and command executor does
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void Serialize(const TCHAR* Text, EName Event) override; // goes through the control channel
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;
    void ReadInput(FLOAT DeltaSeconds) override {}
    UBOOL LetsPawnGo() override;

    // What classes override; this order is that of the virtual table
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
    INT SendRawBunch(FOutBunch& Bunch, UBOOL Merge); // returns the packet's number
    // Adds what the last bunch of the packet has got more. Returns the packet's number.
    INT SendAddition(FOutBunch& Last, FOutBunch& Addition);
    void PreSend(INT SizeBits);
    void PostSend();
    void PurgeAcks();
    void ForbidMerge(); // the next bunch stands on its own

    // Reliable bunches are numbered by index, not by channel: the next channel at an index goes on where the last one
    // ended, and must not wait for what that one took along.
    void NoteDelivery(INT ChIndex, INT ChSequence);
    void SkipSequence(INT ChIndex, INT ChSequence);
    void HoldPlace(FOutBunch* Bunch); // takes it over

    // Runs over the open channels. The one at hand may end meanwhile, and take others along.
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
    // From now on the game's window shows what this pawn sees, and its keys move it.
    UViewport* BeginPlay(APlayerPawn* Pawn);

private:
    // Parts of ReceivedPacket. They return whether the rest of the packet can be read.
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

// Objects by their numbers, and actors by their channels.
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
