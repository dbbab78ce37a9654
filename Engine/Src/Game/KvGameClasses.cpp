// The classes of this folder and their natives.

#include "Game/KvCanvas.h"
#include "Game/KvClient.h"
#include "Game/KvConsole.h"
#include "Game/KvViewport.h"

KV_IMPLEMENT_CLASS(UCanvas)
KV_IMPLEMENT_CLASS(UClient)
KV_IMPLEMENT_CLASS(UConsole)
KV_IMPLEMENT_CLASS(UPlayer)
KV_IMPLEMENT_CLASS(UViewport)

#define KV_CLASS UCanvas
#define KV_MEMBERS "Members/KvCanvasMembers.h"
#include "KvRecordNatives.h"

#define KV_CLASS UConsole
#define KV_MEMBERS "Members/KvConsoleMembers.h"
#include "KvRecordNatives.h"
