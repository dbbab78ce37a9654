// The classes of this folder and their natives.

#include "Path/KvNavigationPoint.h"

KV_IMPLEMENT_CLASS(ANavigationPoint)
KV_IMPLEMENT_CLASS(APathNode)
KV_IMPLEMENT_CLASS(APlayerStart)
KV_IMPLEMENT_CLASS(ATeleporter)
KV_IMPLEMENT_CLASS(AInventorySpot)
KV_IMPLEMENT_CLASS(ALiftCenter)
KV_IMPLEMENT_CLASS(ALiftExit)
KV_IMPLEMENT_CLASS(AButtonMarker)
KV_IMPLEMENT_CLASS(ATriggerMarker)
KV_IMPLEMENT_CLASS(AWarpZoneMarker)

#define KV_CLASS ANavigationPoint
#define KV_MEMBERS "Members/KvNavigationPointMembers.h"
#include "KvRecordNatives.h"
