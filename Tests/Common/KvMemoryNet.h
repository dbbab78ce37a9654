#pragma once
// Net drivers whose packets pass through memory, over a line as bad as the test wants. Time passes only when drivers are
// ticked, so minutes take no time, and every run is the same.
//
//     GMemoryLine.LossPercent = 30;
//     UMemoryNetDriver* Server = UMemoryNetDriver::Listen(&ServerLevel);
//     UMemoryNetDriver* Client = UMemoryNetDriver::Connect(&ClientLevel);
//     Client->ServerConnection->Logf(TEXT("HELLO"));
//
// Levels make such drivers themselves after UMemoryNetDriver::UseForLevels().

#include <map>
#include <random>
#include <vector>

#include "Engine.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"

// The packets on their way between all memory drivers
class FMemoryLine
{
public:
    INT LossPercent = 0;
    INT CopyPercent = 0; // packets that arrive twice
    INT MaxDelay = 0;    // ticks of the receiver that a packet may wait, while others overtake it

    void Send(INT From, INT To, const void* Data, INT Count);
    struct FPacket
    {
        INT From, To, Delay;
        std::vector<BYTE> Data;
    };
    std::vector<FPacket> Receive(INT To); // those that are due

private:
    UBOOL Happens(INT Percent) { return INT(Random() % 100) < Percent; }

    std::mt19937 Random;
    std::map<INT, std::vector<FPacket>> Packets; // by receiver
};
extern FMemoryLine GMemoryLine;

// A server has the port of its URL as its address.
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
    INT NumSent; // packets that reached the line

    UMemoryNetConnection(UMemoryNetDriver* InDriver, const FURL& InURL, INT InPeerAddress);
    FString LowLevelGetRemoteAddress() override { return FString::Printf(TEXT("%i"), PeerAddress); }
    FString LowLevelDescribe() override { return LowLevelGetRemoteAddress(); }
    void LowLevelSend(void* Data, INT Count) override;
};

// Stands in for a level: lets everything in and keeps the lines.
class FLineKeeper : public FNetworkNotify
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
