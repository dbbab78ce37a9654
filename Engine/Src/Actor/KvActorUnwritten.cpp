#include "../KvUnwritten.h"
#include "Actor/KvBrush.h"
#include "Actor/KvInfo.h"
#include "Actor/KvInventory.h"
#include "Actor/KvKeypoint.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"

// clang-format off

// Replication
KV_UNWRITTEN(INT*, AActor::GetOptimizedRepList, (BYTE*, void*, INT*, UPackageMap*, INT))
KV_UNWRITTEN(INT*, APawn::GetOptimizedRepList, (BYTE*, void*, INT*, UPackageMap*, INT))
KV_UNWRITTEN(INT*, APlayerPawn::GetOptimizedRepList, (BYTE*, void*, INT*, UPackageMap*, INT))
KV_UNWRITTEN(INT*, AMover::GetOptimizedRepList, (BYTE*, void*, INT*, UPackageMap*, INT))
KV_UNWRITTEN(INT*, AZoneInfo::GetOptimizedRepList, (BYTE*, void*, INT*, UPackageMap*, INT))
KV_UNWRITTEN(INT*, ALevelInfo::GetOptimizedRepList, (BYTE*, void*, INT*, UPackageMap*, INT))
KV_UNWRITTEN(INT*, AInventory::GetOptimizedRepList, (BYTE*, void*, INT*, UPackageMap*, INT))
KV_UNWRITTEN(INT*, APickup::GetOptimizedRepList, (BYTE*, void*, INT*, UPackageMap*, INT))
KV_UNWRITTEN(INT*, AAmmo::GetOptimizedRepList, (BYTE*, void*, INT*, UPackageMap*, INT))
KV_UNWRITTEN(INT*, AWeapon::GetOptimizedRepList, (BYTE*, void*, INT*, UPackageMap*, INT))
KV_UNWRITTEN(INT*, AGameReplicationInfo::GetOptimizedRepList, (BYTE*, void*, INT*, UPackageMap*, INT))
KV_UNWRITTEN(INT*, APlayerReplicationInfo::GetOptimizedRepList, (BYTE*, void*, INT*, UPackageMap*, INT))
KV_UNWRITTEN(FLOAT, AActor::UpdateFrequency, (AActor*, FVector&, FVector&))
KV_UNWRITTEN(FLOAT, AActor::GetNetPriority, (AActor*, FLOAT, FLOAT))
KV_UNWRITTEN(void, AActor::PreNetReceive, ())
KV_UNWRITTEN(void, AActor::PostNetReceive, ())
KV_UNWRITTEN(void, AMover::PreNetReceive, ())
KV_UNWRITTEN(void, AMover::PostNetReceive, ())
