#pragma once
// The properties of zones and of the whole level.

#include "Actor/KvInfo.h"

// The properties of a zone: gravity, water, echo, ambient light.
class ENGINE_API KV_RECORD AZoneInfo : public AInfo
{
    KV_OBJECT_CLASS(AZoneInfo, AInfo, CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvZoneInfoMembers.h"
#include "Members/KvMembers.h"

    INT* GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count) override;
    void PostEditChange() override;
};
static_assert(sizeof(AZoneInfo) == 1028);

// The viewpoint of the sky, which is drawn on all surfaces with PF_FakeBackdrop.
class ENGINE_API KV_RECORD ASkyZoneInfo : public AZoneInfo
{
    KV_OBJECT_CLASS(ASkyZoneInfo, AZoneInfo, 0)
};
static_assert(sizeof(ASkyZoneInfo) == 1028);

// A zone that leads to a distant place in the level. Players see and walk through its portal as if that place
// were right behind it. OtherSide names the warp zone at the other end.
class ENGINE_API KV_RECORD AWarpZoneInfo : public AZoneInfo
{
    KV_OBJECT_CLASS(AWarpZoneInfo, AZoneInfo, 0)
public:
#define KV_MEMBERS "Members/KvWarpZoneInfoMembers.h"
#include "Members/KvMembers.h"
};
static_assert(sizeof(AWarpZoneInfo) == 1208);

// What the player is waiting for: values of ALevelInfo::ProgressAction
enum EProgressAction : BYTE
{
    PROGRESS_None,
    PROGRESS_Saving = 2,
    PROGRESS_Connecting,
};

// The level's properties. Zones without a zone info of their own use the level info.
class ENGINE_API KV_RECORD ALevelInfo : public AZoneInfo
{
    KV_OBJECT_CLASS(ALevelInfo, AZoneInfo, CLASS_Config | CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvLevelInfoMembers.h"
#include "Members/KvMembers.h"

    INT* GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count) override;
};
