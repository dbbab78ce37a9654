#pragma once
// Channels. Each one carries text messages, the data of one actor, or a file over a connection.

#include "Net/KvNetConnection.h"

// The base of all channels. Delivers reliable bunches in order, even if packets are lost or reordered.
class ENGINE_API KV_RECORD UChannel : public UObject
{
    KV_ABSTRACT_CLASS(UChannel, UObject, CLASS_Abstract | CLASS_Transient)
public:
    static UClass* ChannelClasses[MAX_CHANNEL_TYPES];

    UNetConnection* Connection; // the channel's connection; null after the channel itself was destroyed
    UBOOL OpenAcknowledged;
    UBOOL Closing;
    INT ChIndex;
    UBOOL OpenedLocally;
    INT OpenedInPacket;
    // Whether the channel was opened with an unreliable bunch. This one isn't sent again if it is lost. Such
    // a channel carries only this one bunch. So it closes as soon as the other end has acknowledged the
    // packet with the bunch, or the packet is lost.
    UBOOL UnreliableOpen;
    INT ChType; // kind of the channel: an EChannelType
    INT NumInRec, NumOutRec;
    INT PeerNetVersion;
    // received reliable bunches that can't be delivered yet, because an earlier one is missing
    FInBunch* InQueue;
    FOutBunch* OutRec; // sent reliable bunches that the other end hasn't acknowledged yet
    UBOOL Unusable;
    UBOOL AwaitsOpen;      // the bunch that opens the channel hasn't arrived, or is still in InQueue
    INT OpenedAfterPacket; // number of the last packet that was received before this end opened the channel
    FOutBunch* LastOutRec; // last bunch in the list OutRec; valid only if OutRec isn't empty

    void Destroy() override;

    // Virtual functions for subclasses. Keep their order, on which already compiled modules rely.
    virtual void Init(UNetConnection* InConnection, INT InChIndex, UBOOL InOpenedLocally);
    virtual void SetClosingFlag();
    virtual void Close();
    virtual FString Describe();
    virtual void ReceivedBunch(FInBunch& Bunch) = 0;
    virtual void ReceivedNak(INT NakPacketId);
    virtual void Tick();

    // Sends a bunch and returns the number of the packet that contains it. If Merge is set, the data may be
    // added to the packet's last bunch. Don't read the data of Bunch after this call, because it may have
    // been moved to another object.
    INT SendBunch(FOutBunch* Bunch, UBOOL Merge);
    // Returns whether a received bunch belongs to this channel. An earlier channel can have had the same
    // index, and its last bunches can arrive late. For these, returns 0.
    UBOOL IsTargetOf(const FInBunch& Bunch) const;
    void ReceivedRawBunch(FInBunch& Bunch);
    UBOOL ReceivedSequencedBunch(FInBunch& Bunch); // returns 1 if the bunch closed and destroyed the channel
    void ReceivedAck(INT AckPacketId);
    void ReceivedAcks();
    INT MaxSendBytes();
    UBOOL IsNetReady(UBOOL Saturate);
    static UBOOL IsKnownChannelType(INT Type);
    void AssertInSequenced();

protected:
    // Destroys the connection first if the garbage collector frees it together with this channel. The
    // connection needs the channel to tell the other end that it closes. Destroying the connection also
    // destroys its channels, including this one, and the result is then 1. Every subclass must call this
    // function at the start of its Destroy, and return at once if the result is 1.
    UBOOL RouteDestroy();

    // Returns the last bunch in the packet that is being filled, if more data of this channel can be added to
    // it. Otherwise returns null. Before adding data, call HasRoomInPacket. Afterwards, call SendAddition.
    FOutBunch* FindLastBunch(UBOOL IsReliable) const;
    UBOOL HasRoomInPacket(INT BitCount) const;

private:
    FOutBunch* Queue(FOutBunch&& Bunch);
    void QueueBunch(const FInBunch& Bunch);
    void EndWithPeer();
};

// The channel for text messages between client and server, such as those with which the client logs in.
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

private:
    UBOOL AddToLastBunch(const TCHAR* Text);
};

// The packets in which a replicated property was last received and last sent
struct FPropertyRetirement
{
    INT LastInPacket = INDEX_NONE;
    INT LastOutPacket = INDEX_NONE;
    UBOOL SentReliably = 0;
};

// Replicates one actor: sends its changed properties and calls of its replicated functions.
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
    TArray<BYTE> SentImage;      // copy of the actor's properties with the values that the other end has
    TArray<BYTE> ConditionCache; // results of replication conditions: 0 not evaluated yet, 2 false, 3 true
    TArray<INT> ResendList;
    // values that the other end may not have, although SentImage contains them: they count as changed
    TArray<INT> UncertainList;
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

    // Returns the actor's channel, and opens it if necessary. Returns null if the actor's class is unknown to
    // the other end, or if no channel is free.
    static UActorChannel* Open(UNetConnection* InConnection, AActor* InActor);
    void SetChannelActor(AActor* InActor);
    void ForgetActor(); // call this when the actor is destroyed; the channel then ignores further data

    void ReplicateActor(); // sends the actor's changed properties to the other end
    void RecordActor();    // writes the actor's changed properties to a demo

    // Returns the player whose pawn owns the actor, directly or through other owners. Returns null if there
    // is none.
    static UPlayer* GetOwningPlayer(AActor* InActor);
    // Evaluates the replication condition at RepOffset in the actor's script. The condition decides whether
    // the property or function call Field is sent.
    static UBOOL EvaluateCondition(AActor* InActor, UField* Field, _WORD RepOffset);

private:
    // Returns whether the actor belongs to the client's player: on a server, to the player at the other end;
    // on a client, to the local player.
    UBOOL IsNetOwner() const;
    UBOOL ReceiveActor(FInBunch& Bunch);
    FFieldNetCache* ReceiveProperties(FInBunch& Bunch, FClassNetCache* Cache);
    void ReceiveProperty(FInBunch& Bunch, UProperty* Property, INT Element);
    UBOOL ReceiveCall(FInBunch& Bunch, UFunction* Function);
    INT CountCall();

    INT NumCalls = 0; // calls that were received in the tick of CallTime
    DOUBLE CallTime = 0;
};

// Transfers a package file that a client lacks. The client opens the channel and requests the file; the
// server closes the channel at the file's end.
class ENGINE_API KV_RECORD UFileChannel : public UChannel
{
    KV_OBJECT_CLASS(UFileChannel, UChannel, CLASS_Transient)
public:
    UDownload* Download; // the client's download; null on the server
    FArchive* SendFile;  // the file that the server sends; null on the client
    TCHAR SourceFilename[256];
    INT PackageIndex;
    INT SentBytes;
    FPackageInfo Info; // a copy of the entry in the connection's package map, because that entry can change

    void StaticConstructor();
    void Destroy() override;
    FString Describe() override;
    void ReceivedBunch(FInBunch& Bunch) override;
    void Tick() override;

private:
    // ReceivedRequest and ReceivedCommand return 0 if the client's request is invalid
    UBOOL ReceivedRequest(FInBunch& Bunch);
    UBOOL ReceivedCommand(FInBunch& Bunch);
    void StopSending();
};
