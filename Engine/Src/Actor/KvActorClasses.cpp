// The classes of this folder and their natives.

#include "Actor/KvActor.h"
#include "Actor/KvBrush.h"
#include "Actor/KvDecoration.h"
#include "Actor/KvInfo.h"
#include "Actor/KvInventory.h"
#include "Actor/KvKeypoint.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"

KV_IMPLEMENT_CLASS(AActor)
KV_IMPLEMENT_CLASS(AAnimChannel)
KV_IMPLEMENT_CLASS(ABrush)
KV_IMPLEMENT_CLASS(AMover)
KV_IMPLEMENT_CLASS(ADecoration)
KV_IMPLEMENT_CLASS(ACarcass)
KV_IMPLEMENT_CLASS(AProjectile)
KV_IMPLEMENT_CLASS(ALight)
KV_IMPLEMENT_CLASS(ATriggers)
KV_IMPLEMENT_CLASS(ATrigger)
KV_IMPLEMENT_CLASS(ASpawnNotify)
KV_IMPLEMENT_CLASS(AHUD)
KV_IMPLEMENT_CLASS(AMenu)
KV_IMPLEMENT_CLASS(AInfo)
KV_IMPLEMENT_CLASS(AInternetInfo)
KV_IMPLEMENT_CLASS(AMutator)
KV_IMPLEMENT_CLASS(ASavedMove)
KV_IMPLEMENT_CLASS(AReplicationInfo)
KV_IMPLEMENT_CLASS(AGameReplicationInfo)
KV_IMPLEMENT_CLASS(APlayerReplicationInfo)
KV_IMPLEMENT_CLASS(AGameInfo)
KV_IMPLEMENT_CLASS(AInventory)
KV_IMPLEMENT_CLASS(APickup)
KV_IMPLEMENT_CLASS(AAmmo)
KV_IMPLEMENT_CLASS(AWeapon)
KV_IMPLEMENT_CLASS(AKeypoint)
KV_IMPLEMENT_CLASS(AClipMarker)
KV_IMPLEMENT_CLASS(ALocationID)
KV_IMPLEMENT_CLASS(AInterpolationPoint)
KV_IMPLEMENT_CLASS(AInterpolationManager)
KV_IMPLEMENT_CLASS(APawn)
KV_IMPLEMENT_CLASS(AScout)
KV_IMPLEMENT_CLASS(APlayerPawn)
KV_IMPLEMENT_CLASS(ACamera)
KV_IMPLEMENT_CLASS(AZoneInfo)
KV_IMPLEMENT_CLASS(ASkyZoneInfo)
KV_IMPLEMENT_CLASS(AWarpZoneInfo)
KV_IMPLEMENT_CLASS(ALevelInfo)

#define KV_CLASS AActor
#define KV_MEMBERS "Members/KvActorMembers.h"
#include "KvRecordNatives.h"

#define KV_CLASS AGameInfo
#define KV_MEMBERS "Members/KvGameInfoMembers.h"
#include "KvRecordNatives.h"

#define KV_CLASS APawn
#define KV_MEMBERS "Members/KvPawnMembers.h"
#include "KvRecordNatives.h"

#define KV_CLASS APlayerPawn
#define KV_MEMBERS "Members/KvPlayerPawnMembers.h"
#include "KvRecordNatives.h"

#define KV_CLASS AZoneInfo
#define KV_MEMBERS "Members/KvZoneInfoMembers.h"
#include "KvRecordNatives.h"

#define KV_CLASS AWarpZoneInfo
#define KV_MEMBERS "Members/KvWarpZoneInfoMembers.h"
#include "KvRecordNatives.h"

#define KV_CLASS ALevelInfo
#define KV_MEMBERS "Members/KvLevelInfoMembers.h"
#include "KvRecordNatives.h"
