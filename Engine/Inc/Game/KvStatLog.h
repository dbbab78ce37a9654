#pragma once
// Logs of game statistics.

#include "Actor/KvInfo.h"

// Returns the MD5 checksum of both texts together, with 32 hexadecimal digits.
FString GetChecksum(const FString& First, const FString& Second);

// Returns a checksum that identifies a player in the statistics of all servers, without revealing his
// StatsSecret (KvPlayerSecrets.h).
FString GetPlayerChecksum(const APlayerPawn* Player, const FString& Secret);

// Writes the events of a game to a statistics log.
class ENGINE_API KV_RECORD AStatLog : public AInfo
{
    KV_OBJECT_CLASS(AStatLog, AInfo, CLASS_Config)
public:
#define KV_MEMBERS "Members/KvStatLogMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(AStatLog) == 892);

// Writes the statistics log to a file.
class ENGINE_API KV_RECORD AStatLogFile : public AStatLog
{
    KV_OBJECT_CLASS(AStatLogFile, AStatLog, CLASS_Config)
public:
#define KV_MEMBERS "Members/KvStatLogFileMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(AStatLogFile) == 924);
