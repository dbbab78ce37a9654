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
KV_UNWRITTEN(FLOAT, APawn::GetNetPriority, (AActor*, FLOAT, FLOAT))
KV_UNWRITTEN(void, AActor::PreNetReceive, ())
KV_UNWRITTEN(void, AActor::PostNetReceive, ())
KV_UNWRITTEN(void, AMover::PreNetReceive, ())
KV_UNWRITTEN(void, AMover::PostNetReceive, ())

// Life and collision
KV_UNWRITTEN(FCoords, AActor::GetRenderBoundingBox, (INT))
KV_UNWRITTEN(void, AActor::SerializePersistence, (FArchive&))

// Movement
KV_UNWRITTEN(void, AActor::performPhysics, (FLOAT))
KV_UNWRITTEN(void, AInterpolationManager::performPhysics, (FLOAT))
KV_UNWRITTEN(void, AActor::FindBase, ())
KV_UNWRITTEN(void, AActor::setPhysics, (BYTE, AActor*))
KV_UNWRITTEN(INT, AActor::moveSmooth, (FVector))
KV_UNWRITTEN(INT, AActor::fixedTurn, (INT, INT, INT))
KV_UNWRITTEN(void, AActor::physicsRotation, (FLOAT))
KV_UNWRITTEN(void, AActor::physFalling, (FLOAT, INT))
KV_UNWRITTEN(void, AActor::physProjectile, (FLOAT, INT))
KV_UNWRITTEN(void, AActor::physRolling, (FLOAT, INT))
KV_UNWRITTEN(void, AActor::physTrailer, (FLOAT))
KV_UNWRITTEN(void, AActor::physMovingBrush, (FLOAT))
KV_UNWRITTEN(void, AActor::processLanded, (FVector, AActor*, FLOAT, INT))
KV_UNWRITTEN(void, AActor::processHitWall, (FVector, AActor*))
KV_UNWRITTEN(FCoords, AInterpolationPoint::GetInterpolatedPosition, (FCoords, FVector, FLOAT, INT))
KV_UNWRITTEN(FRotator, AInterpolationPoint::GetDesiredRotationAtPosition, (INT, INT, FVector))
KV_UNWRITTEN(FRotator, AInterpolationPoint::GetDesiredRotationAtPause, (INT, FVector))

// Animation, noise and sight
KV_UNWRITTEN(const FMeshAnimSeq*, AActor::GetAnim, (FName))
KV_UNWRITTEN(INT, AActor::PlayAnim, (FName, UBOOL, FLOAT, FLOAT, FLOAT, EAnimType, FName))
KV_UNWRITTEN(AActor*, AActor::CreateAnimChannel, (UClass*, EAnimType, FName, UBOOL, UBOOL))
KV_UNWRITTEN(void, AActor::CheckNoiseHearing, (FLOAT))
KV_UNWRITTEN(UBOOL, AActor::TestCanSeeMe, (APlayerPawn*))
KV_UNWRITTEN(void, AActor::CheckHearSound, (APawn*, INT, USound*, FVector, FLOAT, UBOOL, UBOOL))

KV_UNWRITTEN(void, ABrush::CopyPosRotScaleFrom, (ABrush*))
KV_UNWRITTEN(void, AMover::PostEditChange, ())
KV_UNWRITTEN(void, AMover::PostEditMove, ())
KV_UNWRITTEN(void, AMover::PreRaytrace, ())
KV_UNWRITTEN(void, AMover::PostRaytrace, ())
KV_UNWRITTEN(void, AMover::SetWorldRaytraceKey, ())
KV_UNWRITTEN(void, AMover::SetBrushRaytraceKey, ())
