#pragma once
// Net drivers.

#include "KvEngineTypes.h"
#include "Net/KvNetworkNotify.h"
#include "Net/KvURL.h"

// Owns connections: a server's one for each client, a client's the one to its server. Modules derive from it what sends
// and receives; the level ticks it at its beginning and end.
class ENGINE_API KV_RECORD UNetDriver : public USubsystem
{
    KV_ABSTRACT_CLASS(UNetDriver, USubsystem, CLASS_Abstract | CLASS_Config | CLASS_Transient)
public:
    TArray<UNetConnection*> ClientConnections;
    UNetConnection* ServerConnection; // null on a server
    FNetworkNotify* NotifyTarget;     // hears what happens
    UPackageMap* SharedMap;
    FTime NetTime; // begins at 0

    // Settings. Times are in seconds, rates in bytes a second.
    FLOAT ConnectionTimeout;
    FLOAT InitialConnectTimeout; // until a player is there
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
    INT SendCycles, RecvCycles; // of the current tick; modules count them
    INT MaxDownloadSize;
    TArrayNoInit<FString> DownloadManagers;
    INT MaxJoinMB;  // what one login may download, in megabytes; 0: any size
    INT MaxCacheMB; // what the download cache may hold, in megabytes; 0: any size

    UNetDriver();
    void StaticConstructor();

    // What every object does
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;

    // What classes override; this order is that of the virtual table
    virtual void LowLevelDestroy() = 0;
    virtual FString LowLevelGetNetworkNumber() = 0;
    virtual void AssertValid() {}
    virtual UBOOL InitConnect(FNetworkNotify* InNotify, FURL& ConnectURL, FString& Error);
    virtual UBOOL InitListen(FNetworkNotify* InNotify, FURL& ListenURL, FString& Error);
    virtual void TickFlush();
    virtual void TickDispatch(FLOAT DeltaTime);
    virtual void NotifyActorDestroyed(AActor* Actor);

    UBOOL IsJoining() const; // a client whose server hasn't let it in yet
};
