#pragma once
// Notifications from a network driver to its level.

#include "KvEngineTypes.h"

class UChannel;

enum EAcceptConnection : INT
{
    ACCEPTC_Reject,
    ACCEPTC_Accept,
    ACCEPTC_Ignore,
};

// A level or pending level implements this interface to be notified of network connections, channels, text
// messages and files.
class ENGINE_API FNetworkNotify
{
public:
    virtual EAcceptConnection NotifyAcceptingConnection() = 0;
    virtual void NotifyAcceptedConnection(UNetConnection* Connection) = 0;
    virtual UBOOL NotifyAcceptingChannel(UChannel* Channel) = 0;
    virtual ULevel* NotifyGetLevel() = 0;
    virtual void NotifyReceivedText(UNetConnection* Connection, const TCHAR* Text) = 0;
    virtual UBOOL NotifySendingFile(UNetConnection* Connection, FGuid Guid) = 0;
    virtual void NotifyReceivedFile(UNetConnection* Connection, INT PackageIndex, const TCHAR* Error,
                                    UBOOL Skipped) = 0;
    virtual void NotifyProgress(const TCHAR* Str1, const TCHAR* Str2, FLOAT Seconds) = 0;

protected:
    ~FNetworkNotify() = default;
};
