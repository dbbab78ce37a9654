#pragma once
// Channels: each carries text messages, an actor or a file over a connection.

#include "Net/KvNetConnection.h"

// Delivers reliable bunches in order, even if packets are lost or reordered.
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
    UBOOL UnreliableOpen; // has no reliable data, so it closes as soon as its opening bunch has arrived
    INT ChType;           // an EChannelType
    INT NumInRec, NumOutRec;
    INT PeerNetVersion;
    FInBunch* InQueue; // received reliable bunches that wait for an earlier, missing one
    FOutBunch* OutRec; // sent reliable bunches that aren't acknowledged yet
    UBOOL Unusable;
    UBOOL AwaitsOpen;      // the opening bunch has not arrived, or is still queued
    INT OpenedAfterPacket; // the last packet sent before the channel was opened here

    void Destroy() override;

    // Virtual functions for subclasses. Their order is that of the virtual table.
    virtual void Init(UNetConnection* InConnection, INT InChIndex, UBOOL InOpenedLocally);
    virtual void SetClosingFlag();
    virtual void Close();
    virtual FString Describe();
    virtual void ReceivedBunch(FInBunch& Bunch) = 0;
    virtual void ReceivedNak(INT NakPacketId);
    virtual void Tick();

    INT SendBunch(FOutBunch* Bunch, UBOOL Merge); // takes over the bunch's data; returns the packet number
    UBOOL IsMeantBy(const FInBunch& Bunch) const; // not for an earlier channel with this index
    void ReceivedRawBunch(FInBunch& Bunch);
    UBOOL ReceivedSequencedBunch(FInBunch& Bunch); // returns 1 if the bunch closed and destroyed the channel
    void ReceivedAck(INT AckPacketId);
    void ReceivedAcks();
    INT MaxSendBytes();
    UBOOL IsNetReady(UBOOL Saturate);
    static UBOOL IsKnownChannelType(INT Type);
    void AssertInSequenced();

protected:
    // Every subclass calls this first in Destroy. Returns 1 if the channel was destroyed already, together
    // with its connection.
    UBOOL RouteDestroy();

private:
    FOutBunch* Queue(FOutBunch&& Bunch);
    void QueueBunch(const FInBunch& Bunch);
};

// Carries lines of text.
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

// How a replicated value was last sent
struct FPropertyRetirement
{
    INT LastInPacket = INDEX_NONE;
    INT LastOutPacket = INDEX_NONE;
    UBOOL SentReliably = 0;
};

// Replicates an actor: its changed values, and calls of its functions.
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
    TArray<BYTE> SentImage;      // the actor's values as the other end has them
    TArray<BYTE> ConditionCache; // conditions in this pass: 0 not evaluated, 2 false, 3 true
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

    // Returns the actor's channel, or opens one. Null if the other end can't know the actor, or no channel is
    // free.
    static UActorChannel* Open(UNetConnection* InConnection, AActor* InActor);
    void SetChannelActor(AActor* InActor);
    void ForgetActor(); // call when the actor is destroyed: later data for it is ignored

    void ReplicateActor(); // sends the changed values
    void RecordActor();    // writes the changed values into a demo

    // Returns the player who owns the actor, directly or through its owners, or null.
    static UPlayer* GetOwningPlayer(AActor* InActor);
    // Evaluates a replication condition of the actor's script. It decides whether a property or a function
    // call is sent.
    static UBOOL HoldsCondition(AActor* InActor, UField* Field, _WORD RepOffset);

private:
    // whether the actor belongs to the player at the other end or, on a client, to the local player
    UBOOL IsNetOwner() const;
    UBOOL ReceiveActor(FInBunch& Bunch);
    FFieldNetCache* ReceiveProperties(FInBunch& Bunch, FClassNetCache* Cache);
    void ReceiveProperty(FInBunch& Bunch, UProperty* Property, INT Element);
    UBOOL ReceiveCall(FInBunch& Bunch, UFunction* Function);
};

// Transfers a package file that a client lacks. The client opens the channel and requests the file; the
// server closes the channel at the file's end.
class ENGINE_API KV_RECORD UFileChannel : public UChannel
{
    KV_OBJECT_CLASS(UFileChannel, UChannel, CLASS_Transient)
public:
    UDownload* Download; // on the receiving end
    FArchive* SendFile;  // on the sending end
    TCHAR SourceFilename[256];
    INT PackageIndex;
    INT SentBytes;
    FPackageInfo Info; // a copy, because the connection's list can change

    void StaticConstructor();
    void Destroy() override;
    FString Describe() override;
    void ReceivedBunch(FInBunch& Bunch) override;
    void Tick() override;

private:
    UBOOL ReceivedRequest(FInBunch& Bunch); // both return 0 if the request is refused
    UBOOL ReceivedCommand(FInBunch& Bunch);
    void StopSending();
};
