#pragma once
// Statistics logs.

#include "Actor/KvInfo.h"

// Returns a checksum that identifies a player in the statistics of all servers without revealing his secret.
FString GetPlayerChecksum(const APlayerPawn* Player);

// Writes statistics of a game to a log.
class ENGINE_API KV_RECORD AStatLog : public AInfo
{
    KV_OBJECT_CLASS(AStatLog, AInfo, CLASS_Config)
public:
#define KV_MEMBERS "Members/KvStatLogMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(AStatLog) == 892);

// A statistics log in a file.
class ENGINE_API KV_RECORD AStatLogFile : public AStatLog
{
    KV_OBJECT_CLASS(AStatLogFile, AStatLog, CLASS_Config)
public:
#define KV_MEMBERS "Members/KvStatLogFileMembers.h"
#include "KvMembers.h"
};
static_assert(sizeof(AStatLogFile) == 924);
