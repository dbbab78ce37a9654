/*
 * Gives the linker fallback definitions of actor channel and package map methods. The two with
 * bodies here are weak, so an ordinary definition elsewhere in the program takes their place
 * without a duplicate symbol error.
 */
#include "../KvUnwritten.h"
#include "Net/KvChannel.h"

// clang-format off

__attribute__((weak)) void UActorChannel::StaticConstructor() {}
// Forwards to the base class, so its cleanup runs even with this fallback.
__attribute__((weak)) void UActorChannel::Destroy() { UChannel::Destroy(); }
KV_UNWRITTEN(void, UActorChannel::Init, (UNetConnection*, INT, UBOOL))
KV_UNWRITTEN(void, UActorChannel::SetClosingFlag, ())
KV_UNWRITTEN(void, UActorChannel::Close, ())
KV_UNWRITTEN(FString, UActorChannel::Describe, ())
KV_UNWRITTEN(void, UActorChannel::ReceivedBunch, (FInBunch&))
KV_UNWRITTEN(void, UActorChannel::ReceivedNak, (INT))
KV_UNWRITTEN(void, UActorChannel::Tick, ())
KV_UNWRITTEN(void, UActorChannel::SetChannelActor, (AActor*))
KV_UNWRITTEN(void, UActorChannel::ReplicateActor, ())

KV_UNWRITTEN(UBOOL, UPackageMapLevel::CanSerializeObject, (UObject*))
KV_UNWRITTEN(UBOOL, UPackageMapLevel::SerializeObject, (FArchive&, UClass*, UObject*&))
