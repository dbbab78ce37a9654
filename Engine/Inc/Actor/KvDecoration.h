#pragma once
// Small actor classes: decorations, projectiles, lights, triggers, the HUD and menus.

#include "Actor/KvActor.h"

// Scenery that can be pushed or broken.
class ENGINE_API KV_RECORD ADecoration : public AActor
{
    KV_OBJECT_CLASS(ADecoration, AActor, 0)
public:
#define KV_MEMBERS "Members/KvDecorationMembers.h"
#include "Members/KvMembers.h"
};

// A dead pawn's body.
class ENGINE_API KV_RECORD ACarcass : public ADecoration
{
    KV_OBJECT_CLASS(ACarcass, ADecoration, 0)
public:
#define KV_MEMBERS "Members/KvCarcassMembers.h"
#include "Members/KvMembers.h"

    FLOAT UpdateFrequency(AActor* Viewer, FVector& ViewDir, FVector& ViewLocation) override;
};
static_assert(sizeof(ACarcass) == 744);

// A projectile: anything that is shot or thrown.
class ENGINE_API KV_RECORD AProjectile : public AActor
{
    KV_OBJECT_CLASS(AProjectile, AActor, 0)
public:
#define KV_MEMBERS "Members/KvProjectileMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(AProjectile) == 724);

// A light source. Its colour, brightness and radius are members of AActor.
class ENGINE_API KV_RECORD ALight : public AActor
{
    KV_OBJECT_CLASS(ALight, AActor, 0)
};
static_assert(sizeof(ALight) == 684);

// The base of all actors that trigger events.
class ENGINE_API KV_RECORD ATriggers : public AActor
{
    KV_OBJECT_CLASS(ATriggers, AActor, 0)
};
static_assert(sizeof(ATriggers) == 684);

// Triggers an event when another actor touches it.
class ENGINE_API KV_RECORD ATrigger : public ATriggers
{
    KV_OBJECT_CLASS(ATrigger, ATriggers, 0)
public:
#define KV_MEMBERS "Members/KvTriggerMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(ATrigger) == 740);

// Gets an event for each spawned actor of a certain class, and can replace that actor.
class ENGINE_API KV_RECORD ASpawnNotify : public AActor
{
    KV_OBJECT_CLASS(ASpawnNotify, AActor, 0)
public:
#define KV_MEMBERS "Members/KvSpawnNotifyMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(ASpawnNotify) == 692);

// A head-up display: draws over the player's view.
class ENGINE_API KV_RECORD AHUD : public AActor
{
    KV_OBJECT_CLASS(AHUD, AActor, CLASS_Config)
public:
#define KV_MEMBERS "Members/KvHUDMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(AHUD) == 724);

// A menu drawn over the player's view.
class ENGINE_API KV_RECORD AMenu : public AActor
{
    KV_OBJECT_CLASS(AMenu, AActor, 0)
public:
#define KV_MEMBERS "Members/KvMenuMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(AMenu) == 1376);
