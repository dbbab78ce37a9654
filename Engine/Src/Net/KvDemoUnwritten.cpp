#include "../KvUnwritten.h"
#include "Net/KvDemo.h"
#include "Net/KvPendingLevel.h"

// clang-format off

__attribute__((weak)) UDemoPlayPendingLevel::UDemoPlayPendingLevel(UEngine* InEngine, const FURL& InURL) : UPendingLevel(InEngine, InURL) {}
// The macro takes a return type first, which constructors don't have, so those are written out
// with the attribute.
KV_UNWRITTEN(void, UDemoPlayPendingLevel::Tick, (FLOAT))
KV_UNWRITTEN(void, UDemoPlayPendingLevel::NotifyReceivedText, (UNetConnection*, const TCHAR*))

__attribute__((weak)) UDemoRecDriver::UDemoRecDriver() {}
// Where this empty body is linked, DemoSpectatorClass isn't registered as a setting.
__attribute__((weak)) void UDemoRecDriver::StaticConstructor() {}
// The inner parentheses keep the parameter list one macro argument despite its comma.
KV_UNWRITTEN(UBOOL, UDemoRecDriver::Exec, (const TCHAR*, FOutputDevice&))
KV_UNWRITTEN(void, UDemoRecDriver::LowLevelDestroy, ())
KV_UNWRITTEN(FString, UDemoRecDriver::LowLevelGetNetworkNumber, ())
KV_UNWRITTEN(UBOOL, UDemoRecDriver::InitConnect, (FNetworkNotify*, FURL&, FString&))
KV_UNWRITTEN(UBOOL, UDemoRecDriver::InitListen, (FNetworkNotify*, FURL&, FString&))
KV_UNWRITTEN(void, UDemoRecDriver::TickDispatch, (FLOAT))
KV_UNWRITTEN(UBOOL, UDemoRecDriver::InitBase, (UBOOL, FNetworkNotify*, FURL&, FString&))
KV_UNWRITTEN(ULevel*, UDemoRecDriver::GetLevel, ())
KV_UNWRITTEN(void, UDemoRecDriver::SpawnDemoRecSpectator, (UNetConnection*))

__attribute__((weak)) UDemoRecConnection::UDemoRecConnection(UNetDriver* InDriver, const FURL& InURL) : UNetConnection(InDriver, InURL) {}
// A signature changed in the class must be changed here too.
KV_UNWRITTEN(FString, UDemoRecConnection::LowLevelGetRemoteAddress, ())
KV_UNWRITTEN(FString, UDemoRecConnection::LowLevelDescribe, ())
KV_UNWRITTEN(void, UDemoRecConnection::LowLevelSend, (void*, INT))
KV_UNWRITTEN(void, UDemoRecConnection::FlushNet, ())
KV_UNWRITTEN(void, UDemoRecConnection::HandleClientPlayer, (APlayerPawn*))
