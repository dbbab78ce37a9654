// The network's classes. Those that nobody has written yet are declared, and not known to the object system.

#include "KvNativeFunction.h"
#include "Engine.h"
#include "Net/KvChannel.h"
#include "Net/KvDemo.h"
#include "Net/KvDownload.h"
#include "Net/KvPendingLevel.h"

KV_IMPLEMENT_CLASS(UNetConnection)

KV_FUNCTION(FString, APlayerPawn, GetPlayerNetworkAddress, ())
{
    UNetConnection* Connection = Cast<UNetConnection>(Player);
    return Connection ? Connection->LowLevelGetRemoteAddress() : FString();
}
