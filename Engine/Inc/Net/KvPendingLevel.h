#pragma once
// Pending levels. Each stands for the level that a client will enter, while the client still connects to a
// server or opens a demo.

#include "Level/KvLevel.h"

class ENGINE_API KV_RECORD UPendingLevel : public ULevelBase
{
    KV_ABSTRACT_CLASS(UPendingLevel, UObject, CLASS_Abstract | CLASS_Transient)
public:
    UBOOL Success; // the server has accepted the login: the map can be loaded
    UBOOL JoinSent;
    UBOOL Lone; // whether the level is meant for a single player
    INT NeededFiles;
    FString Error; // error message if the connection or the demo has failed, else empty
    FString FailCode, FailCodeURL;

    UPendingLevel(UEngine* InEngine, const FURL& InURL) : ULevelBase(InEngine, InURL) {}

    // Virtual functions for subclasses. Keep their order, on which already compiled modules rely.
    virtual void Tick(FLOAT DeltaTime) = 0;
    virtual UNetDriver* GetDriver() = 0;
    virtual void SendJoin() = 0;
    virtual UBOOL TrySkipFile() = 0;
};

// Connects to a server, and downloads the packages that its level needs.
class ENGINE_API KV_RECORD UNetPendingLevel : public UPendingLevel
{
    KV_ABSTRACT_CLASS(UNetPendingLevel, UPendingLevel, CLASS_Transient)
public:
    UNetPendingLevel(UEngine* InEngine, const FURL& InURL);

    void Tick(FLOAT DeltaTime) override;
    UNetDriver* GetDriver() override { return NetDriver; }
    void SendJoin() override;
    UBOOL TrySkipFile() override;
    void ReceiveNextFile(UNetConnection* Connection);

    EAcceptConnection NotifyAcceptingConnection() override { return ACCEPTC_Reject; }
    void NotifyAcceptedConnection(UNetConnection*) override {}
    UBOOL NotifyAcceptingChannel(UChannel*) override { return 0; }
    ULevel* NotifyGetLevel() override { return nullptr; }
    void NotifyReceivedText(UNetConnection* Connection, const TCHAR* Text) override;
    UBOOL NotifySendingFile(UNetConnection* Connection, FGuid Guid) override;
    void NotifyReceivedFile(UNetConnection* Connection, INT PackageIndex, const TCHAR* Text,
                            UBOOL Skipped) override;
};

// Opens a demo, and finds the level in which it was recorded.
class ENGINE_API KV_RECORD UDemoPlayPendingLevel : public UPendingLevel
{
    KV_ABSTRACT_CLASS(UDemoPlayPendingLevel, UPendingLevel, CLASS_Transient)
public:
    UDemoPlayPendingLevel(UEngine* InEngine, const FURL& InURL);

    void Tick(FLOAT DeltaTime) override;
    UNetDriver* GetDriver() override { return DemoRecDriver; }
    void SendJoin() override { JoinSent = 1; }
    UBOOL TrySkipFile() override { return 0; }

    EAcceptConnection NotifyAcceptingConnection() override { return ACCEPTC_Reject; }
    void NotifyAcceptedConnection(UNetConnection*) override {}
    UBOOL NotifyAcceptingChannel(UChannel*) override { return 1; }
    ULevel* NotifyGetLevel() override { return nullptr; }
    void NotifyReceivedText(UNetConnection* Connection, const TCHAR* Text) override;
    UBOOL NotifySendingFile(UNetConnection*, FGuid) override { return 0; }
    void NotifyReceivedFile(UNetConnection*, INT, const TCHAR*, UBOOL) override {}

private:
    void ReceiveWelcome(const UPackageMap* Map, const TCHAR* Text);
    void Refuse(const FString& Reason);
};
