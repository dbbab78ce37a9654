#include "../KvUnwritten.h"
#include "Net/KvNetDriver.h"
#include "Net/KvURL.h"

KV_IMPLEMENT_CLASS(UNetDriver)

// clang-format off
__attribute__((weak)) UNetDriver::UNetDriver() {}
KV_UNWRITTEN(void, UNetDriver::Destroy, ())
KV_UNWRITTEN(void, UNetDriver::Serialize, (FArchive&))
KV_UNWRITTEN(UBOOL, UNetDriver::Exec, (const TCHAR*, FOutputDevice&))
KV_UNWRITTEN(UBOOL, UNetDriver::InitConnect, (FNetworkNotify*, FURL&, FString&))
KV_UNWRITTEN(UBOOL, UNetDriver::InitListen, (FNetworkNotify*, FURL&, FString&))
KV_UNWRITTEN(void, UNetDriver::TickFlush, ())
KV_UNWRITTEN(void, UNetDriver::TickDispatch, (FLOAT))
KV_UNWRITTEN(void, UNetDriver::NotifyActorDestroyed, (AActor*))
KV_UNWRITTEN(UBOOL, UNetDriver::IsJoining, () const)
KV_UNWRITTEN(void, UNetDriver::StaticConstructor, ())
