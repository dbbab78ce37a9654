#pragma once
// Network drivers.

#include "KvEngineTypes.h"
#include "Net/KvNetworkNotify.h"
#include "Net/KvURL.h"

// Owns the connections: on a server one for each client, on a client the one to its server. Modules derive
// classes that send and receive packets. The level calls it at the beginning and the end of its tick.
class ENGINE_API KV_RECORD UNetDriver : public USubsystem
{
    KV_ABSTRACT_CLASS(UNetDriver, USubsystem, CLASS_Abstract | CLASS_Config | CLASS_Transient)
public:
    TArray<UNetConnection*> ClientConnections;
    UNetConnection* ServerConnection; // null on a server
    FNetworkNotify* NotifyTarget;     // receives notifications
    UPackageMap* SharedMap;
    FTime NetTime; // seconds since the driver's start

    // Settings. Times are in seconds, rates in bytes a second.
    FLOAT ConnectionTimeout;
    FLOAT InitialConnectTimeout; // applies until a player has joined
    FLOAT KeepAliveTime;
    FLOAT RelevantTimeout;
    FLOAT SpawnPrioritySeconds;
    FLOAT ServerTravelPause;
    INT MaxClientRate;
    INT NetServerMaxTickRate, LanServerMaxTickRate;
    UBOOL AllowDownloads;

    UBOOL bProfileStats;
    UProperty* RolePropertyRef;
    UProperty* RemotePropertyRef;
    INT SendCycles, RecvCycles; // in the current tick; modules update them
    INT MaxDownloadSize;
    TArrayNoInit<FString> DownloadManagers;
    INT MaxJoinMB;  // download limit for one login, in megabytes; 0: none
    INT MaxCacheMB; // size limit of the download cache, in megabytes; 0: none

    UNetDriver();
    void StaticConstructor();

    // Overrides of UObject
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;

    // Virtual functions for subclasses. Their order is that of the virtual table.
    virtual void LowLevelDestroy() = 0;
    virtual FString LowLevelGetNetworkNumber() = 0;
    virtual void AssertValid() {}
    virtual UBOOL InitConnect(FNetworkNotify* InNotify, FURL& ConnectURL, FString& Error);
    virtual UBOOL InitListen(FNetworkNotify* InNotify, FURL& ListenURL, FString& Error);
    virtual void TickFlush();
    virtual void TickDispatch(FLOAT DeltaTime);
    virtual void NotifyActorDestroyed(AActor* Actor);

    UBOOL IsJoining() const; // whether this is a client that is still logging in
};
