#pragma once
// Channels: each carries texts, an actor or a file over its connection.

#include "Net/KvNetConnection.h"

// Delivers reliable bunches in their order, however packets are lost.
class ENGINE_API KV_RECORD UChannel : public UObject
{
    KV_ABSTRACT_CLASS(UChannel, UObject, CLASS_Abstract | CLASS_Transient)
public:
    static UClass* ChannelClasses[MAX_CHANNEL_TYPES];

    UNetConnection* Connection; // null once it is destroyed
    UBOOL OpenAcknowledged;
    UBOOL Closing;
    INT ChIndex;
    UBOOL OpenedLocally;
    INT OpenedInPacket;
    UBOOL UnreliableOpen; // it carries nothing reliable, and goes once its opening has arrived
    INT ChType;           // an EChannelType
    INT NumInRec, NumOutRec;
    INT PeerNetVersion;
    FInBunch* InQueue; // reliable bunches that came before one that is missing
    FOutBunch* OutRec; // and those that aren't acknowledged yet
    UBOOL Unusable;
    UBOOL AwaitsOpen;      // the bunch that opens it hasn't come, or waits for others
    INT OpenedAfterPacket; // no packet up to this one can know a channel that was opened here

    void Destroy() override;

    // What classes override; this order is that of the virtual table
    virtual void Init(UNetConnection* InConnection, INT InChIndex, UBOOL InOpenedLocally);
    virtual void SetClosingFlag();
    virtual void Close();
    virtual FString Describe();
    virtual void ReceivedBunch(FInBunch& Bunch) = 0;
    virtual void ReceivedNak(INT NakPacketId);
    virtual void Tick();

    INT SendBunch(FOutBunch* Bunch, UBOOL Merge); // takes the bunch's data, and returns the packet's number
    UBOOL IsMeantBy(const FInBunch& Bunch) const; // and not the channel that had the index before
    void ReceivedRawBunch(FInBunch& Bunch);
    UBOOL ReceivedSequencedBunch(FInBunch& Bunch); // 1: it has destroyed the channel
    void ReceivedAck(INT AckPacketId);
    void ReceivedAcks();
    INT MaxSendBytes();
    UBOOL IsNetReady(UBOOL Saturate);
    static UBOOL IsKnownChannelType(INT Type);
    void AssertInSequenced();

protected:
    // Begins the Destroy of every class. 1: the channel is destroyed already, with its connection.
    UBOOL RouteDestroy();

private:
    FOutBunch* Queue(FOutBunch&& Bunch);
    void QueueBunch(const FInBunch& Bunch);
};

// Lines of text.
class ENGINE_API KV_RECORD UControlChannel : public UChannel, public FOutputDevice
{
    KV_OBJECT_CLASS(UControlChannel, UChannel, CLASS_Transient)
public:
    void StaticConstructor();
    void Destroy() override;
    using UObject::Serialize;
    void Serialize(const TCHAR* Text, EName Event) override;
    void ReceivedBunch(FInBunch& Bunch) override;
    FString Describe() override;
};

// How a replicated value travelled last
struct FPropertyRetirement
{
    INT LastInPacket = INDEX_NONE;
    INT LastOutPacket = INDEX_NONE;
    UBOOL SentReliably = 0;
};

// An actor: what changed of it, and the calls of its functions.
class ENGINE_API KV_RECORD UActorChannel : public UChannel
{
    KV_OBJECT_CLASS(UActorChannel, UChannel, CLASS_Transient)
public:
    ULevel* Level;
    AActor* Actor;
    UClass* ActorClass;
    DOUBLE LastRelevantTime, LastReplicateTime;
    UBOOL OpenResendDone;
    INT ReplicationCount;
    TArray<BYTE> SentImage;      // the actor as the other end has it
    TArray<BYTE> ConditionCache; // of this pass: 2 false, 3 true, 0 not asked yet
    TArray<INT> ResendList;
    TArray<FPropertyRetirement> Retirements;

    void StaticConstructor();
    void Destroy() override;
    void Init(UNetConnection* InConnection, INT InChIndex, UBOOL InOpenedLocally) override;
    void SetClosingFlag() override;
    void Close() override;
    FString Describe() override;
    void ReceivedBunch(FInBunch& Bunch) override;
    void ReceivedNak(INT NakPacketId) override;
    void Tick() override;

    // The actor's channel, a new one if it has none. Null when the other end can't know the actor, or no channel is free.
    static UActorChannel* Open(UNetConnection* InConnection, AActor* InActor);
    void SetChannelActor(AActor* InActor);
    void ForgetActor(); // it is gone: whatever still comes for it is ignored

    void ReplicateActor(); // sends what has changed
    void RecordActor();    // the same into a demo, which shows a client's level as its server has it

    // The player to whom the actor belongs, through its owners; null without one
    static UPlayer* GetOwningPlayer(AActor* InActor);
    // Whether a condition of the actor's script holds: it decides if a property or a function's call is sent
    static UBOOL HoldsCondition(AActor* InActor, UField* Field, _WORD RepOffset);

private:
    UBOOL IsNetOwner() const; // of the actor: the player at the other end, or on a client who sits here
    UBOOL ReceiveActor(FInBunch& Bunch);
    FFieldNetCache* ReceiveProperties(FInBunch& Bunch, FClassNetCache* Cache);
    void ReceiveProperty(FInBunch& Bunch, UProperty* Property, INT Element);
    UBOOL ReceiveCall(FInBunch& Bunch, UFunction* Function);
};

// A package file that a client lacks. He opens the channel and asks; its end is the end of the file.
class ENGINE_API KV_RECORD UFileChannel : public UChannel
{
    KV_OBJECT_CLASS(UFileChannel, UChannel, CLASS_Transient)
public:
    UDownload* Download; // the receiving end's
    FArchive* SendFile;  // the sending end's
    TCHAR SourceFilename[256];
    INT PackageIndex;
    INT SentBytes;
    FPackageInfo Info; // the package: a copy, as the connection's list changes

    void StaticConstructor();
    void Destroy() override;
    FString Describe() override;
    void ReceivedBunch(FInBunch& Bunch) override;
    void Tick() override;

private:
    UBOOL ReceivedRequest(FInBunch& Bunch); // both return 0 for what isn't granted
    UBOOL ReceivedCommand(FInBunch& Bunch);
    void StopSending();
};
