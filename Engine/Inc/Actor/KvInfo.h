#pragma once
// Actors that hold data or rules of the game, and have no place in the world.

#include "Actor/KvActor.h"

// The base of actors that hold data and rules, and have no place in the world.
class ENGINE_API KV_RECORD AInfo : public AActor
{
    KV_OBJECT_CLASS(AInfo, AActor, 0)
};
static_assert(sizeof(AInfo) == 684);

// The base of actors that communicate with other machines.
class ENGINE_API KV_RECORD AInternetInfo : public AInfo
{
    KV_OBJECT_CLASS(AInternetInfo, AInfo, CLASS_Transient)
};
static_assert(sizeof(AInternetInfo) == 684);

// A mutator: an actor that changes the rules of the game.
class ENGINE_API KV_RECORD AMutator : public AInfo
{
    KV_OBJECT_CLASS(AMutator, AInfo, 0)
public:
#define KV_MEMBERS "Members/KvMutatorMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(AMutator) == 708);

// A move of a client's own pawn that the server has not acknowledged yet.
class ENGINE_API KV_RECORD ASavedMove : public AInfo
{
    KV_OBJECT_CLASS(ASavedMove, AInfo, 0)
public:
#define KV_MEMBERS "Members/KvSavedMoveMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(ASavedMove) == 704);

// The base of actors whose data is replicated to all clients.
class ENGINE_API KV_RECORD AReplicationInfo : public AInfo
{
    KV_OBJECT_CLASS(AReplicationInfo, AInfo, 0)
};

// The state of the game that is replicated to the clients.
class ENGINE_API KV_RECORD AGameReplicationInfo : public AReplicationInfo
{
    KV_OBJECT_CLASS(AGameReplicationInfo, AReplicationInfo, CLASS_Config | CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvGameReplicationInfoMembers.h"
#include "Members/KvMembers.h"

    INT* GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count) override;
};
static_assert(sizeof(AGameReplicationInfo) == 980);

// The data of one player that is replicated to all clients.
class ENGINE_API KV_RECORD APlayerReplicationInfo : public AReplicationInfo
{
    KV_OBJECT_CLASS(APlayerReplicationInfo, AReplicationInfo, CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvPlayerReplicationInfoMembers.h"
#include "Members/KvMembers.h"

    INT* GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count) override;
    void PreNetReceive() override;
    void PostNetReceive() override;
};
static_assert(sizeof(APlayerReplicationInfo) == 780);

// The rules of the running game.
class ENGINE_API KV_RECORD AGameInfo : public AInfo
{
    KV_OBJECT_CLASS(AGameInfo, AInfo, CLASS_Config)
public:
#define KV_MEMBERS "Members/KvGameInfoMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(AGameInfo) == 1764);
