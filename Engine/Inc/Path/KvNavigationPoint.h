#pragma once
// The points that pawns find their way by.

#include "Actor/KvActor.h"

// A point of the network that pawns find their way by.
class ENGINE_API KV_RECORD ANavigationPoint : public AActor
{
    KV_OBJECT_CLASS(ANavigationPoint, AActor, 0)
public:
#define KV_MEMBERS "Members/KvNavigationPointMembers.h"
#include "KvMembers.h"

    void Spawned() override; // no edge leads here yet
};
static_assert(sizeof(ANavigationPoint) == 992);

// A plain point of the network.
class ENGINE_API KV_RECORD APathNode : public ANavigationPoint
{
    KV_OBJECT_CLASS(APathNode, ANavigationPoint, 0)
};
static_assert(sizeof(APathNode) == 992);

// Where players enter.
class ENGINE_API KV_RECORD APlayerStart : public ANavigationPoint
{
    KV_OBJECT_CLASS(APlayerStart, ANavigationPoint, 0)
public:
#define KV_MEMBERS "Members/KvPlayerStartMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(APlayerStart) == 1000);

// Sends who touches it to another one, or to another level.
class ENGINE_API KV_RECORD ATeleporter : public ANavigationPoint
{
    KV_OBJECT_CLASS(ATeleporter, ANavigationPoint, 0)
public:
#define KV_MEMBERS "Members/KvTeleporterMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(ATeleporter) == 1036);

// Marks where an item lies.
class ENGINE_API KV_RECORD AInventorySpot : public ANavigationPoint
{
    KV_OBJECT_CLASS(AInventorySpot, ANavigationPoint, 0)
public:
#define KV_MEMBERS "Members/KvInventorySpotMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(AInventorySpot) == 996);

// Stands on a lift.
class ENGINE_API KV_RECORD ALiftCenter : public ANavigationPoint
{
    KV_OBJECT_CLASS(ALiftCenter, ANavigationPoint, 0)
public:
#define KV_MEMBERS "Members/KvLiftCenterMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(ALiftCenter) == 1032);

// Stands where one leaves a lift.
class ENGINE_API KV_RECORD ALiftExit : public ANavigationPoint
{
    KV_OBJECT_CLASS(ALiftExit, ANavigationPoint, 0)
public:
#define KV_MEMBERS "Members/KvLiftExitMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(ALiftExit) == 1012);

// Marks a button.
class ENGINE_API KV_RECORD AButtonMarker : public ANavigationPoint
{
    KV_OBJECT_CLASS(AButtonMarker, ANavigationPoint, 0)
};
static_assert(sizeof(AButtonMarker) == 992);

// Marks a trigger.
class ENGINE_API KV_RECORD ATriggerMarker : public ANavigationPoint
{
    KV_OBJECT_CLASS(ATriggerMarker, ANavigationPoint, 0)
};
static_assert(sizeof(ATriggerMarker) == 992);

// Marks a warp zone.
class ENGINE_API KV_RECORD AWarpZoneMarker : public ANavigationPoint
{
    KV_OBJECT_CLASS(AWarpZoneMarker, ANavigationPoint, 0)
public:
#define KV_MEMBERS "Members/KvWarpZoneMarkerMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(AWarpZoneMarker) == 1004);
