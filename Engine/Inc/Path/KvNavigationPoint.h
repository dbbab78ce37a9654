#pragma once
// Navigation points: the nodes of the path network.

#include "Actor/KvActor.h"

// A node of the path network, with which pawns find routes through the level.
class ENGINE_API KV_RECORD ANavigationPoint : public AActor
{
    KV_OBJECT_CLASS(ANavigationPoint, AActor, 0)
public:
#define KV_MEMBERS "Members/KvNavigationPointMembers.h"
#include "Members/KvMembers.h"

    void Spawned() override; // clears the lists of path network edges of a new navigation point
};
static_assert(sizeof(ANavigationPoint) == 992);

// A plain node of the path network, which only marks a point on a route.
class ENGINE_API KV_RECORD APathNode : public ANavigationPoint
{
    KV_OBJECT_CLASS(APathNode, ANavigationPoint, 0)
};
static_assert(sizeof(APathNode) == 992);

// A location where players enter the level.
class ENGINE_API KV_RECORD APlayerStart : public ANavigationPoint
{
    KV_OBJECT_CLASS(APlayerStart, ANavigationPoint, 0)
public:
#define KV_MEMBERS "Members/KvPlayerStartMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(APlayerStart) == 1000);

// Moves each pawn that touches it to another teleporter or another level.
class ENGINE_API KV_RECORD ATeleporter : public ANavigationPoint
{
    KV_OBJECT_CLASS(ATeleporter, ANavigationPoint, 0)
public:
#define KV_MEMBERS "Members/KvTeleporterMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(ATeleporter) == 1036);

// A node of the path network that marks the location of an item.
class ENGINE_API KV_RECORD AInventorySpot : public ANavigationPoint
{
    KV_OBJECT_CLASS(AInventorySpot, ANavigationPoint, 0)
public:
#define KV_MEMBERS "Members/KvInventorySpotMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(AInventorySpot) == 996);

// A node of the path network on a lift's platform.
class ENGINE_API KV_RECORD ALiftCenter : public ANavigationPoint
{
    KV_OBJECT_CLASS(ALiftCenter, ANavigationPoint, 0)
public:
#define KV_MEMBERS "Members/KvLiftCenterMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(ALiftCenter) == 1032);

// A node of the path network where pawns get on and off a lift.
class ENGINE_API KV_RECORD ALiftExit : public ANavigationPoint
{
    KV_OBJECT_CLASS(ALiftExit, ANavigationPoint, 0)
public:
#define KV_MEMBERS "Members/KvLiftExitMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(ALiftExit) == 1012);

// A node of the path network that marks a button.
class ENGINE_API KV_RECORD AButtonMarker : public ANavigationPoint
{
    KV_OBJECT_CLASS(AButtonMarker, ANavigationPoint, 0)
};
static_assert(sizeof(AButtonMarker) == 992);

// A node of the path network that marks a trigger.
class ENGINE_API KV_RECORD ATriggerMarker : public ANavigationPoint
{
    KV_OBJECT_CLASS(ATriggerMarker, ANavigationPoint, 0)
};
static_assert(sizeof(ATriggerMarker) == 992);

// A node of the path network that marks a warp zone.
class ENGINE_API KV_RECORD AWarpZoneMarker : public ANavigationPoint
{
    KV_OBJECT_CLASS(AWarpZoneMarker, ANavigationPoint, 0)
public:
#define KV_MEMBERS "Members/KvWarpZoneMarkerMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(AWarpZoneMarker) == 1004);
