/*
 * Gives the pending level classes weak fallback definitions, which an ordinary definition of the
 * same function replaces at link time.
 */
#include "../KvUnwritten.h"
#include "Net/KvPendingLevel.h"

// clang-format off

__attribute__((weak)) UPendingLevel::UPendingLevel(UEngine* InEngine, const FURL& InURL) : ULevelBase(InEngine, InURL) {}

// Hands both arguments through UPendingLevel to ULevelBase and sets no member of its own.
__attribute__((weak)) UNetPendingLevel::UNetPendingLevel(UEngine* InEngine, const FURL& InURL) : UPendingLevel(InEngine, InURL) {}
KV_UNWRITTEN(void, UNetPendingLevel::Tick, (FLOAT))
KV_UNWRITTEN(void, UNetPendingLevel::SendJoin, ())
KV_UNWRITTEN(UBOOL, UNetPendingLevel::TrySkipFile, ())
KV_UNWRITTEN(void, UNetPendingLevel::ReceiveNextFile, (UNetConnection*))
KV_UNWRITTEN(void, UNetPendingLevel::NotifyReceivedText, (UNetConnection*, const TCHAR*))
KV_UNWRITTEN(UBOOL, UNetPendingLevel::NotifySendingFile, (UNetConnection*, FGuid))
KV_UNWRITTEN(void, UNetPendingLevel::NotifyReceivedFile, (UNetConnection*, INT, const TCHAR*, UBOOL))
