#pragma once
// Demos: recordings of the data that a network client would receive, and their playback.

#include "Net/KvNetConnection.h"
#include "Net/KvNetDriver.h"

constexpr BYTE DEMO_Watched = 3; // value of APlayerPawn::DemoMode for the player whose view the demo shows

class ENGINE_API KV_RECORD UDemoRecDriver : public UNetDriver
{
    KV_OBJECT_CLASS(UDemoRecDriver, UNetDriver, CLASS_Transient | CLASS_Config)
public:
    FString DemoFilename;
    FStringNoInit DemoSpectatorClass; // class of the viewer's pawn; if empty, Engine.Spectator is used
    FArchive* FileAr;
    UBOOL ThirdPerson; // the viewer moves freely as a spectator, instead of seeing the recorded player's view
    UBOOL TimeBased;   // the demo plays at its recorded speed; otherwise each frame plays one recorded frame
    UBOOL NoFrameCap;
    UBOOL DemoEnded;
    UBOOL Loop;
    INT FrameNum;
    FURL DemoURL;

    UDemoRecDriver();
    void StaticConstructor();
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;
    void LowLevelDestroy() override;
    FString LowLevelGetNetworkNumber() override;
    UBOOL InitConnect(FNetworkNotify* InNotify, FURL& ConnectURL, FString& Error) override;
    UBOOL InitListen(FNetworkNotify* InNotify, FURL& ListenURL, FString& Error) override;
    void TickDispatch(FLOAT DeltaTime) override;

    UBOOL InitBase(UBOOL InitAsClient, FNetworkNotify* InNotify, FURL& InURL, FString& Error);
    ULevel* GetLevel();
    void SpawnDemoRecSpectator(UNetConnection* Connection);

private:
    void PlayRecords();
    void EndPlayback();
};

class ENGINE_API KV_RECORD UDemoRecConnection : public UNetConnection
{
    KV_ABSTRACT_CLASS(UDemoRecConnection, UNetConnection, CLASS_Transient | CLASS_Config)
public:
    static constexpr INT PacketSize = 512;

    UDemoRecConnection(UNetDriver* InDriver, const FURL& InURL);
    UDemoRecDriver* GetDriver() { return static_cast<UDemoRecDriver*>(Driver); }

    FString LowLevelGetRemoteAddress() override;
    FString LowLevelDescribe() override;
    void LowLevelSend(void* Data, INT Count) override;
    UBOOL IsNetReady(UBOOL Saturate) override { return 1; }
    void HandleClientPlayer(APlayerPawn* Pawn) override;
};
