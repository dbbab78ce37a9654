#pragma once
// Network drivers, which manage the connections of a level.

#include "KvEngineTypes.h"
#include "Net/KvNetworkNotify.h"
#include "Net/KvURL.h"

// Owns the network connections: a server has one for each client, and a client has one to its server. Modules
// derive classes that send and receive packets. The level calls TickDispatch at the start of its tick and
// TickFlush at the end.
class ENGINE_API KV_RECORD UNetDriver : public USubsystem
{
    KV_ABSTRACT_CLASS(UNetDriver, USubsystem, CLASS_Abstract | CLASS_Config | CLASS_Transient)
public:
    TArray<UNetConnection*> ClientConnections;
    UNetConnection* ServerConnection; // the client's connection to its server; null on a server
    FNetworkNotify* NotifyTarget;     // the level or pending level that is notified of network events
    UPackageMap* SharedMap;
    FTime NetTime; // seconds since the driver was created

    // Settings of network games. Times are in seconds, rates in bytes a second.
    FLOAT ConnectionTimeout;     // a server or client that has sent nothing for this time is disconnected
    FLOAT InitialConnectTimeout; // replaces ConnectionTimeout until the player has joined the game
    FLOAT KeepAliveTime;         // an idle connection sends an empty packet after this time
    FLOAT RelevantTimeout;       // clients keep an actor for this time after it has become irrelevant to them
    FLOAT SpawnPrioritySeconds;  // new actors get the priority of actors that were last sent this long ago
    FLOAT ServerTravelPause;     // time between the announcement of a new level and the server's change to it
    INT MaxClientRate;
    INT NetServerMaxTickRate, LanServerMaxTickRate;
    UBOOL AllowDownloads;

    UBOOL bProfileStats;
    UProperty* RolePropertyRef;
    UProperty* RemotePropertyRef;
    // Processor cycles spent on sending and receiving in the current tick. The derived classes measure them,
    // because they send and receive the packets.
    INT SendCycles, RecvCycles;
    INT MaxDownloadSize;
    TArrayNoInit<FString> DownloadManagers;
    INT MaxJoinMB;  // maximum total size of the downloads for one login, in megabytes; 0 means unlimited
    INT MaxCacheMB; // maximum size of the download cache, in megabytes; 0 means unlimited

    UNetDriver();
    void StaticConstructor();

    // Overrides of UObject
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;

    // Virtual functions for subclasses. Keep their order, on which already compiled modules rely.
    virtual void LowLevelDestroy() = 0;
    virtual FString LowLevelGetNetworkNumber() = 0;
    virtual void AssertValid() {}
    virtual UBOOL InitConnect(FNetworkNotify* InNotify, FURL& ConnectURL, FString& Error);
    virtual UBOOL InitListen(FNetworkNotify* InNotify, FURL& ListenURL, FString& Error);
    virtual void TickFlush();
    virtual void TickDispatch(FLOAT DeltaTime);
    virtual void NotifyActorDestroyed(AActor* Actor);

    // Returns whether this is a client without an open connection: it is still logging in, or has lost its server.
    UBOOL IsOffline() const;
};
