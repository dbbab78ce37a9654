/*
 * Registers the classes of the network code with the object system, and implements the script
 * function that returns a player's network address.
 */
#include "Script/KvNativeFunction.h"
#include "Engine.h"
#include "Net/KvChannel.h"
#include "Net/KvDemo.h"
#include "Net/KvDownload.h"
#include "Net/KvPendingLevel.h"

KV_IMPLEMENT_CLASS(UNetDriver)
KV_IMPLEMENT_CLASS(UNetConnection)
KV_IMPLEMENT_CLASS(UPackageMapLevel)
KV_IMPLEMENT_CLASS(UChannel)
KV_IMPLEMENT_CLASS(UControlChannel)
KV_IMPLEMENT_CLASS(UActorChannel)
KV_IMPLEMENT_CLASS(UFileChannel)
KV_IMPLEMENT_CLASS(UDownload)
KV_IMPLEMENT_CLASS(UChannelDownload)
KV_IMPLEMENT_CLASS(UPendingLevel)
KV_IMPLEMENT_CLASS(UNetPendingLevel)
KV_IMPLEMENT_CLASS(UDemoPlayPendingLevel)
KV_IMPLEMENT_CLASS(UDemoRecDriver)
KV_IMPLEMENT_CLASS(UDemoRecConnection)

KV_FUNCTION(FString, APlayerPawn, GetPlayerNetworkAddress, ())
{
    // Player can also be a local viewport, as BeginPlay sets it. The cast then gives null, and the
    // result is an empty string.
    UNetConnection* Connection = Cast<UNetConnection>(Player);
    return Connection ? Connection->LowLevelGetRemoteAddress() : FString();
}
