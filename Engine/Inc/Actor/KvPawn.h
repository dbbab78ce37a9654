#pragma once
// Pawns and players.

#include "Actor/KvActor.h"

// Actors with a mind: players, monsters.
class ENGINE_API KV_RECORD APawn : public AActor
{
    KV_OBJECT_CLASS(APawn, AActor, CLASS_Config | CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvPawnMembers.h"
#include "KvRecordMembers.h"
};
static_assert(sizeof(APawn) == 1512);

// Tries out paths while a level is built.
class ENGINE_API KV_RECORD AScout : public APawn
{
    KV_OBJECT_CLASS(AScout, APawn, CLASS_Config)
};
static_assert(sizeof(AScout) == 1512);

// A pawn that a person steers.
class ENGINE_API KV_RECORD APlayerPawn : public APawn
{
    KV_OBJECT_CLASS(APlayerPawn, APawn, CLASS_Config | CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvPlayerPawnMembers.h"
#include "KvRecordMembers.h"
};
static_assert(sizeof(APlayerPawn) == 2396);

// The eye of an editor's viewport.
class ENGINE_API KV_RECORD ACamera : public APlayerPawn
{
    KV_OBJECT_CLASS(ACamera, APlayerPawn, CLASS_Config)
};
static_assert(sizeof(ACamera) == 2396);
