// The classes of this folder and their natives.

#include "Save/KvGesture.h"
#include "Save/KvSaveInfo.h"
#include "Save/KvStatLog.h"

KV_IMPLEMENT_CLASS(UGesture)
KV_IMPLEMENT_CLASS(UGameSaveInfo)
KV_IMPLEMENT_CLASS(ULevelSummary)
KV_IMPLEMENT_CLASS(AStatLog)
KV_IMPLEMENT_CLASS(AStatLogFile)

#define KV_CLASS UGesture
#define KV_MEMBERS "Members/KvGestureMembers.h"
#include "KvRecordNatives.h"

#define KV_CLASS AStatLog
#define KV_MEMBERS "Members/KvStatLogMembers.h"
#include "KvRecordNatives.h"

#define KV_CLASS AStatLogFile
#define KV_MEMBERS "Members/KvStatLogFileMembers.h"
#include "KvRecordNatives.h"
