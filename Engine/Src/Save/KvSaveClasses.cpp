// Registers the classes of the folder Save, and declares their members to script.

#include "Save/KvCheckSumCommandlet.h"
#include "Save/KvGesture.h"
#include "Save/KvGestureFactory.h"
#include "Save/KvSaveInfo.h"
#include "Save/KvStatLog.h"

KV_IMPLEMENT_CLASS(UGesture)
KV_IMPLEMENT_CLASS(UGestureFactory)
KV_IMPLEMENT_CLASS(UGameSaveInfo)
KV_IMPLEMENT_CLASS(ULevelSummary)
KV_IMPLEMENT_CLASS(AStatLog)
KV_IMPLEMENT_CLASS(AStatLogFile)
KV_IMPLEMENT_CLASS(UCheckSumCommandlet)

#define KV_CLASS UGesture
#define KV_MEMBERS "Members/KvGestureMembers.h"
#include "KvDeclareClass.h"

#define KV_CLASS UGameSaveInfo
#define KV_MEMBERS "Members/KvGameSaveInfoMembers.h"
#include "KvDeclareClass.h"

#define KV_CLASS ULevelSummary
#define KV_MEMBERS "Members/KvLevelSummaryMembers.h"
#include "KvDeclareClass.h"

#define KV_CLASS AStatLog
#define KV_MEMBERS "Members/KvStatLogMembers.h"
#include "KvDeclareClass.h"

#define KV_CLASS AStatLogFile
#define KV_MEMBERS "Members/KvStatLogFileMembers.h"
#include "KvDeclareClass.h"
