/*
 * Provides weak definitions of file channel and download methods. Where the link also has an
 * ordinary definition of the same method, the linker takes that one, and the weak one neither
 * replaces it nor clashes with it. The bodies written out here do nothing of their own beyond
 * calling the base class.
 */
#include "../KvUnwritten.h"
#include "Net/KvChannel.h"
#include "Net/KvDownload.h"

// clang-format off

__attribute__((weak)) void UFileChannel::StaticConstructor() {}
__attribute__((weak)) void UFileChannel::Destroy() { UChannel::Destroy(); }
KV_UNWRITTEN(FString, UFileChannel::Describe, ())
KV_UNWRITTEN(void, UFileChannel::ReceivedBunch, (FInBunch&))
KV_UNWRITTEN(void, UFileChannel::Tick, ())

__attribute__((weak)) void UDownload::Serialize(FArchive& Ar) { UObject::Serialize(Ar); }
__attribute__((weak)) void UDownload::Destroy() { UObject::Destroy(); }
KV_UNWRITTEN(UBOOL, UDownload::TrySkipFile, ())
KV_UNWRITTEN(void, UDownload::ReceiveFile, (UNetConnection*, INT, const TCHAR*, INT))
KV_UNWRITTEN(void, UDownload::ReceiveData, (BYTE*, INT))
KV_UNWRITTEN(void, UDownload::DownloadError, (const TCHAR*))
KV_UNWRITTEN(void, UDownload::DownloadDone, ())

__attribute__((weak)) void UChannelDownload::StaticConstructor() {}
// Passes through UDownload instead of going straight to UObject, so whichever UDownload::Serialize
// is linked still runs.
__attribute__((weak)) void UChannelDownload::Serialize(FArchive& Ar) { UDownload::Serialize(Ar); }
__attribute__((weak)) void UChannelDownload::Destroy() { UDownload::Destroy(); }
KV_UNWRITTEN(UBOOL, UChannelDownload::TrySkipFile, ())
KV_UNWRITTEN(void, UChannelDownload::ReceiveFile, (UNetConnection*, INT, const TCHAR*, INT))
