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
KV_UNWRITTEN(UBOOL, ULevel::Listen, (FString&))
KV_UNWRITTEN(UBOOL, ULevel::IsServer, ())
KV_UNWRITTEN(void, ULevel::WelcomePlayer, (UNetConnection*, const TCHAR*))
KV_UNWRITTEN(EAcceptConnection, ULevel::NotifyAcceptingConnection, ())
KV_UNWRITTEN(void, ULevel::NotifyAcceptedConnection, (UNetConnection*))
KV_UNWRITTEN(UBOOL, ULevel::NotifyAcceptingChannel, (UChannel*))
KV_UNWRITTEN(void, ULevel::NotifyReceivedText, (UNetConnection*, const TCHAR*))
KV_UNWRITTEN(UBOOL, ULevel::NotifySendingFile, (UNetConnection*, FGuid))
KV_UNWRITTEN(void, ULevel::NotifyReceivedFile, (UNetConnection*, INT, const TCHAR*, UBOOL))

// Movement
KV_UNWRITTEN(UBOOL, ULevel::MoveActor, (AActor*, FVector, FRotator, FCheckResult&, UBOOL, UBOOL, UBOOL, UBOOL))
KV_UNWRITTEN(UBOOL, ULevel::FarMoveActor, (AActor*, FVector, UBOOL, UBOOL))
KV_UNWRITTEN(UBOOL, ULevel::DropToFloor, (AActor*))
KV_UNWRITTEN(void, ULevel::SetActorZone, (AActor*, UBOOL, UBOOL))
KV_UNWRITTEN(UBOOL, ULevel::FindSpot, (FVector, FVector&, UBOOL, UBOOL))
KV_UNWRITTEN(void, ULevel::AdjustSpot, (FVector&, FVector, FLOAT, FCheckResult&))
KV_UNWRITTEN(UBOOL, ULevel::CheckEncroachment, (AActor*, FVector, FRotator, UBOOL))

// Collision queries
KV_UNWRITTEN(UBOOL, ULevel::SinglePointCheck, (FCheckResult&, FVector, FVector, DWORD, ALevelInfo*, UBOOL))
KV_UNWRITTEN(UBOOL, ULevel::SingleLineCheck,
             (FCheckResult&, AActor*, const FVector&, const FVector&, DWORD, FVector, BYTE))
KV_UNWRITTEN(FCheckResult*, ULevel::MultiPointCheck, (FMemStack&, FVector, FVector, DWORD, ALevelInfo*, UBOOL))
KV_UNWRITTEN(FCheckResult*, ULevel::MultiLineCheck,
             (FMemStack&, FVector, FVector, FVector, UBOOL, ALevelInfo*, BYTE))

// Sight, sound and saved games
KV_UNWRITTEN(UBOOL, ULevel::IsAudibleAt, (FVector, FVector, AActor*, ESoundOcclusion))
KV_UNWRITTEN(FLOAT, ULevel::CalculateRadiusMultiplier, (INT, INT))
KV_UNWRITTEN(void, ULevel::TraceVisible, (FVector&, FCheckResult&, AActor*, FVector, DWORD, INT))
KV_UNWRITTEN(void, ULevel::TraceVisibleObjects, (UClass*, FVector&, FCheckResult&, AActor*, FVector, DWORD, INT))
KV_UNWRITTEN(void, ULevel::ScreenActorsByGameState, ())
KV_UNWRITTEN(void, ULevel::SavePersistentActors, (const FString&))
KV_UNWRITTEN(void, ULevel::LoadPersistentActors, (const FString&))

KV_UNWRITTEN(void, ULevelBase::Destroy, ())
KV_UNWRITTEN(void, ULevelBase::Serialize, (FArchive&))
KV_UNWRITTEN(void, ULevelBase::NotifyProgress, (const TCHAR*, const TCHAR*, FLOAT))
KV_UNWRITTEN(void, ULevel::PostLoad, ())
KV_UNWRITTEN(void, ULevel::Destroy, ())
KV_UNWRITTEN(void, ULevel::Serialize, (FArchive&))
KV_UNWRITTEN(void, ULevel::Modify, (UBOOL))
KV_UNWRITTEN(void, ULevel::SetActorCollision, (UBOOL))
KV_UNWRITTEN(void, ULevel::Tick, (ELevelTick, FLOAT))
KV_UNWRITTEN(void, ULevel::ReconcileActors, ())
KV_UNWRITTEN(void, ULevel::RememberActors, ())
KV_UNWRITTEN(UBOOL, ULevel::Exec, (const TCHAR*, FOutputDevice&))
KV_UNWRITTEN(void, ULevel::ShrinkLevel, ())
KV_UNWRITTEN(void, ULevel::CompactActors, ())
KV_UNWRITTEN(UBOOL, ULevel::DestroyActor, (AActor*, UBOOL))
KV_UNWRITTEN(void, ULevel::CleanupDestroyed, (UBOOL))
KV_UNWRITTEN(AActor*, ULevel::SpawnActor,
             (UClass*, FName, AActor*, APawn*, FVector, FRotator, AActor*, UBOOL, UBOOL))
KV_UNWRITTEN(ABrush*, ULevel::SpawnBrush, ())
KV_UNWRITTEN(void, ULevel::SpawnViewActor, (UViewport*))
KV_UNWRITTEN(APlayerPawn*, ULevel::SpawnPlayActor, (UPlayer*, ENetRole, const FURL&, FString&))
KV_UNWRITTEN(void, ULevel::InitStats, ())
KV_UNWRITTEN(void, ULevel::GetStats, (TCHAR*))
KV_UNWRITTEN(void, ULevel::DetailChange, (UBOOL))
KV_UNWRITTEN(void, ULevel::UpdateTime, (ALevelInfo*))
__attribute__((weak)) ALevelInfo* ULevel::GetLevelInfo() { return static_cast<ALevelInfo*>(Actors(0)); }
KV_UNWRITTEN(ABrush*, ULevel::Brush, ())
KV_UNWRITTEN(INT, ULevel::GetActorIndex, (AActor*))
KV_UNWRITTEN(AZoneInfo*, ULevel::GetZoneActor, (INT))
__attribute__((weak)) ULevel::ULevel(UEngine*, UBOOL) {}
__attribute__((weak)) ULevelBase::ULevelBase(UEngine*, const FURL&) : Actors(this) {}
