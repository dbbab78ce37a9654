/*
 * Gives the network driver, connection and channel classes fallback definitions, so that their
 * members can be linked where nothing else defines them. A weak definition gives way to an
 * ordinary one of the same function, and KvPacketSend.cpp has such definitions for
 * UNetConnection::PreSend, FlushNet and others. The constructor of UNetConnection starts Out with
 * a capacity of 0 bits. InitOut in KvPacketSend.cpp replaces it with MaxPacket * 8 bits and must
 * therefore run before anything is written to a packet.
 */
#include "../KvUnwritten.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"

// clang-format off

__attribute__((weak)) UNetDriver::UNetDriver() {}
__attribute__((weak)) void UNetDriver::StaticConstructor() {}
// The qualified call runs exactly the base version, so the teardown of the base class still
// happens. Nothing that belongs to the driver itself is released here.
__attribute__((weak)) void UNetDriver::Destroy() { USubsystem::Destroy(); }
__attribute__((weak)) void UNetDriver::Serialize(FArchive& Ar) { USubsystem::Serialize(Ar); }
// The parameter list has its own parentheses, so its commas don't split it into several macro
// arguments.
KV_UNWRITTEN(UBOOL, UNetDriver::Exec, (const TCHAR*, FOutputDevice&))
KV_UNWRITTEN(UBOOL, UNetDriver::InitConnect, (FNetworkNotify*, FURL&, FString&))
KV_UNWRITTEN(UBOOL, UNetDriver::InitListen, (FNetworkNotify*, FURL&, FString&))
KV_UNWRITTEN(void, UNetDriver::TickFlush, ())
KV_UNWRITTEN(void, UNetDriver::TickDispatch, (FLOAT))
KV_UNWRITTEN(void, UNetDriver::NotifyActorDestroyed, (AActor*))
KV_UNWRITTEN(UBOOL, UNetDriver::IsJoining, () const)

__attribute__((weak)) UNetConnection::UNetConnection(UNetDriver*, const FURL&) : Out(0) {}
__attribute__((weak)) void UNetConnection::Destroy() { UPlayer::Destroy(); }
__attribute__((weak)) void UNetConnection::Serialize(FArchive& Ar) { UPlayer::Serialize(Ar); }
// This overload takes text and a name. The parameter types alone tell it apart from the archive
// version above, so they must match the declaration exactly.
KV_UNWRITTEN(void, UNetConnection::Serialize, (const TCHAR*, EName))
KV_UNWRITTEN(UBOOL, UNetConnection::Exec, (const TCHAR*, FOutputDevice&))
KV_UNWRITTEN(void, UNetConnection::InitOut, ())
KV_UNWRITTEN(void, UNetConnection::AssertValid, ())
KV_UNWRITTEN(void, UNetConnection::SendAck, (INT, UBOOL))
KV_UNWRITTEN(void, UNetConnection::FlushNet, ())
KV_UNWRITTEN(void, UNetConnection::Tick, ())
KV_UNWRITTEN(UBOOL, UNetConnection::IsNetReady, (UBOOL))
KV_UNWRITTEN(void, UNetConnection::HandleClientPlayer, (APlayerPawn*))
KV_UNWRITTEN(void, UNetConnection::ReceivedRawPacket, (void*, INT))
KV_UNWRITTEN(void, UNetConnection::ReceivedPacket, (FBitReader&))
KV_UNWRITTEN(void, UNetConnection::ReceivedNak, (INT))
KV_UNWRITTEN(INT, UNetConnection::SendRawBunch, (FOutBunch&, UBOOL))
KV_UNWRITTEN(void, UNetConnection::PreSend, (INT))
KV_UNWRITTEN(void, UNetConnection::PostSend, ())
KV_UNWRITTEN(void, UNetConnection::PurgeAcks, ())
KV_UNWRITTEN(UChannel*, UNetConnection::CreateChannel, (EChannelType, UBOOL, INT))
KV_UNWRITTEN(void, UNetConnection::SendPackageMap, ())
KV_UNWRITTEN(void, UNetConnection::ReceiveFile, (INT))

__attribute__((weak)) void UChannel::Destroy() { UObject::Destroy(); }
KV_UNWRITTEN(void, UChannel::Init, (UNetConnection*, INT, UBOOL))
KV_UNWRITTEN(void, UChannel::SetClosingFlag, ())
KV_UNWRITTEN(void, UChannel::Close, ())
KV_UNWRITTEN(FString, UChannel::Describe, ())
KV_UNWRITTEN(void, UChannel::ReceivedNak, (INT))
KV_UNWRITTEN(void, UChannel::Tick, ())
KV_UNWRITTEN(INT, UChannel::SendBunch, (FOutBunch*, UBOOL))
KV_UNWRITTEN(void, UChannel::ReceivedRawBunch, (FInBunch&))
KV_UNWRITTEN(UBOOL, UChannel::ReceivedSequencedBunch, (FInBunch&))
KV_UNWRITTEN(void, UChannel::ReceivedAcks, ())
KV_UNWRITTEN(INT, UChannel::MaxSendBytes, ())
KV_UNWRITTEN(UBOOL, UChannel::IsNetReady, (UBOOL))
KV_UNWRITTEN(UBOOL, UChannel::IsKnownChannelType, (INT))
KV_UNWRITTEN(void, UChannel::AssertInSequenced, ())
KV_UNWRITTEN(UBOOL, UChannel::RouteDestroy, ())

__attribute__((weak)) void UControlChannel::StaticConstructor() {}
// Goes through UChannel::Destroy, so an ordinary definition of that function also takes effect for
// control channels.
__attribute__((weak)) void UControlChannel::Destroy() { UChannel::Destroy(); }
KV_UNWRITTEN(void, UControlChannel::Init, (UNetConnection*, INT, UBOOL))
KV_UNWRITTEN(void, UControlChannel::Serialize, (const TCHAR*, EName))
KV_UNWRITTEN(void, UControlChannel::ReceivedBunch, (FInBunch&))
KV_UNWRITTEN(FString, UControlChannel::Describe, ())
