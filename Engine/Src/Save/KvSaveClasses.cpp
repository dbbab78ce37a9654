// Registers the classes of the folder Save, and declares their members to script.

#include "Save/KvSaveInfo.h"

KV_IMPLEMENT_CLASS(UGameSaveInfo)
KV_IMPLEMENT_CLASS(ULevelSummary)

#define KV_CLASS UGameSaveInfo
#define KV_MEMBERS "Members/KvGameSaveInfoMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS ULevelSummary
#define KV_MEMBERS "Members/KvLevelSummaryMembers.h"
#include "Members/KvDeclareClass.h"
