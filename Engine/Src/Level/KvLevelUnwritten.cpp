#include "../KvUnwritten.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"

// clang-format off

// Network and demos
KV_UNWRITTEN(void, ULevel::TickNetClient, (FLOAT))
KV_UNWRITTEN(void, ULevel::TickNetServer, (FLOAT))
KV_UNWRITTEN(INT, ULevel::ServerTickClient, (UNetConnection*, FLOAT))
KV_UNWRITTEN(INT, ULevel::TickDemoRecord, (FLOAT))
KV_UNWRITTEN(INT, ULevel::TickDemoPlayback, (FLOAT))
KV_UNWRITTEN(void, ULevel::WelcomePlayer, (UNetConnection*, const TCHAR*))
KV_UNWRITTEN(EAcceptConnection, ULevel::NotifyAcceptingConnection, ())
KV_UNWRITTEN(void, ULevel::NotifyAcceptedConnection, (UNetConnection*))
KV_UNWRITTEN(UBOOL, ULevel::NotifyAcceptingChannel, (UChannel*))
KV_UNWRITTEN(void, ULevel::NotifyReceivedText, (UNetConnection*, const TCHAR*))
KV_UNWRITTEN(UBOOL, ULevel::NotifySendingFile, (UNetConnection*, FGuid))
KV_UNWRITTEN(void, ULevel::NotifyReceivedFile, (UNetConnection*, INT, const TCHAR*, UBOOL))

// Demos
KV_UNWRITTEN(void, ULevel::PlayDemo, (const FURL&, FOutputDevice&))

// A server runs, though nobody can reach it.
__attribute__((weak)) UBOOL ULevel::Listen(FString&)
{
    GLog->Log(TEXT("ULevel::Listen isn't written yet"));
    return 1;
}
