/*
 * Provides fallback bodies for methods of UNetDriver and UNetConnection, so that the program can
 * link before each of them has a real one. The weak constructor shows the principle: the linker
 * takes an ordinary definition, such as the one in KvNetDriver.cpp, and uses the weak one only if
 * there is none.
 */
#include "../KvUnwritten.h"
#include "Net/KvNetConnection.h"
#include "Net/KvNetDriver.h"
#include "Net/KvURL.h"

KV_IMPLEMENT_CLASS(UNetDriver)

// clang-format off
__attribute__((weak)) UNetDriver::UNetDriver() {}
// Each entry must repeat the declared parameters and const exactly, because they select the
// overload: UNetConnection has two Serialize methods.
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

KV_UNWRITTEN(void, UNetConnection::Destroy, ())
KV_UNWRITTEN(void, UNetConnection::Serialize, (FArchive&))
KV_UNWRITTEN(void, UNetConnection::Serialize, (const TCHAR*, EName))
KV_UNWRITTEN(UBOOL, UNetConnection::Exec, (const TCHAR*, FOutputDevice&))
KV_UNWRITTEN(void, UNetConnection::InitOut, ())
KV_UNWRITTEN(void, UNetConnection::AssertValid, ())
KV_UNWRITTEN(void, UNetConnection::SendAck, (INT, UBOOL))
KV_UNWRITTEN(void, UNetConnection::FlushNet, ())
KV_UNWRITTEN(void, UNetConnection::Tick, ())
KV_UNWRITTEN(UBOOL, UNetConnection::IsNetReady, (UBOOL))
KV_UNWRITTEN(void, UNetConnection::HandleClientPlayer, (APlayerPawn*))
