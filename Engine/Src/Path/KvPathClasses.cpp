// Registers the classes of the folder Path, and declares their members to script.

#include "Path/KvNavigationPoint.h"

// Registers ten navigation classes with one macro line each, then declares script members for
// seven of them. Each block names a class and its member list in two macros, then includes the
// same header, which is expanded again with those values. Both macros must therefore be set before
// each include. APathNode, AButtonMarker and ATriggerMarker are registered but have no member
// block here.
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
#include "Members/KvDeclareClass.h"

#define KV_CLASS APlayerStart
#define KV_MEMBERS "Members/KvPlayerStartMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS ATeleporter
#define KV_MEMBERS "Members/KvTeleporterMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AInventorySpot
#define KV_MEMBERS "Members/KvInventorySpotMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS ALiftCenter
#define KV_MEMBERS "Members/KvLiftCenterMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS ALiftExit
#define KV_MEMBERS "Members/KvLiftExitMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AWarpZoneMarker
#define KV_MEMBERS "Members/KvWarpZoneMarkerMembers.h"
#include "Members/KvDeclareClass.h"
