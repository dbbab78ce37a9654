#pragma once
// Net drivers that exchange packets in memory, over a simulated line that can lose, duplicate and delay them.
// The drivers' time passes only in their ticks, so simulated minutes take no real time, and every run is the
// same.
//
//     GMemoryLine.LossPercent = 30;
//     UMemoryNetDriver* Server = UMemoryNetDriver::Listen(&ServerLevel);
//     UMemoryNetDriver* Client = UMemoryNetDriver::Connect(&ClientLevel);
//     Client->ServerConnection->Logf(TEXT("HELLO"));
//
// Call UMemoryNetDriver::UseForLevels() to make levels create such drivers themselves.

#include <map>
#include <random>
#include <vector>

#include "Engine.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"

// Simulates the network line between all drivers of the class UMemoryNetDriver. Stores the packets that were
// sent but haven't arrived yet.
class FMemoryLine
{
public:
    INT LossPercent = 0;
    INT CopyPercent = 0; // percentage of the packets that are duplicated
    INT MaxDelay = 0;    // largest delay, in ticks of the receiver; delayed packets arrive out of order

    void Send(INT From, INT To, const void* Data, INT Count);
    struct FPacket
    {
        INT From, To, Delay;
        std::vector<BYTE> Data;
    };
    std::vector<FPacket> Receive(INT To); // returns and removes the packets that have arrived

private:
    UBOOL Happens(INT Percent) { return INT(Random() % 100) < Percent; }

    std::mt19937 Random;
    std::map<INT, std::vector<FPacket>> Packets; // packets in transit; the key is the receiver's address
};
extern FMemoryLine GMemoryLine;

// A net driver on the simulated line. Address is a number; a server's address is the port of its URL.
class KV_EXPORT KV_RECORD UMemoryNetDriver : public UNetDriver
{
    KV_OBJECT_CLASS(UMemoryNetDriver, UNetDriver, CLASS_Transient | CLASS_Config)
public:
    INT Address;

    static UMemoryNetDriver* Listen(FNetworkNotify* Notify);
    static UMemoryNetDriver* Connect(FNetworkNotify* Notify);
    static void UseForLevels();

    void StaticConstructor();
    void LowLevelDestroy() override {}
    FString LowLevelGetNetworkNumber() override { return FString::Printf(TEXT("%i"), Address); }
    UBOOL InitConnect(FNetworkNotify* InNotify, FURL& ConnectURL, FString& Error) override;
    UBOOL InitListen(FNetworkNotify* InNotify, FURL& ListenURL, FString& Error) override;
    void TickDispatch(FLOAT DeltaTime) override;

private:
    UNetConnection* FindConnection(INT From);
};

class KV_EXPORT KV_RECORD UMemoryNetConnection : public UNetConnection
{
    KV_ABSTRACT_CLASS(UMemoryNetConnection, UNetConnection, CLASS_Transient | CLASS_Config)
public:
    INT PeerAddress;
    INT NumSent; // packets handed to the line, lost ones included

    UMemoryNetConnection(UMemoryNetDriver* InDriver, const FURL& InURL, INT InPeerAddress);
    FString LowLevelGetRemoteAddress() override { return FString::Printf(TEXT("Memory:%i"), PeerAddress); }
    FString LowLevelDescribe() override { return FString::Printf(TEXT("%i"), PeerAddress); }
    void LowLevelSend(void* Data, INT Count) override;
};

// Takes the place of a level in a net driver: accepts all connections and channels, and records the text
// lines that arrive.
class FTestNotify : public FNetworkNotify
{
public:
    std::vector<std::string> Lines;

    EAcceptConnection NotifyAcceptingConnection() override { return ACCEPTC_Accept; }
    void NotifyAcceptedConnection(UNetConnection*) override {}
    UBOOL NotifyAcceptingChannel(UChannel*) override { return 1; }
    ULevel* NotifyGetLevel() override { return nullptr; }
    void NotifyReceivedText(UNetConnection*, const TCHAR* Text) override { Lines.push_back(appToUtf8(Text)); }
    UBOOL NotifySendingFile(UNetConnection*, FGuid) override { return 0; }
    void NotifyReceivedFile(UNetConnection*, INT, const TCHAR*, UBOOL) override {}
    void NotifyProgress(const TCHAR*, const TCHAR*, FLOAT) override {}
};
