// The classes of this folder, and what they declare to script.

#include "Game/KvCanvas.h"
#include "Game/KvClient.h"
#include "Game/KvConsole.h"
#include "Game/KvGameEngine.h"
#include "Game/KvInput.h"
#include "Game/KvViewport.h"

KV_IMPLEMENT_CLASS(UCanvas)
KV_IMPLEMENT_CLASS(UClient)
KV_IMPLEMENT_CLASS(UConsole)
KV_IMPLEMENT_CLASS(UGameEngine)
KV_IMPLEMENT_CLASS(UInput)
KV_IMPLEMENT_CLASS(UPlayer)
KV_IMPLEMENT_CLASS(UViewport)

#define KV_CLASS UCanvas
#define KV_MEMBERS "Members/KvCanvasMembers.h"
#include "KvDeclareClass.h"

#define KV_CLASS UConsole
#define KV_MEMBERS "Members/KvConsoleMembers.h"
#include "KvDeclareClass.h"

#define KV_CLASS UPlayer
#define KV_MEMBERS "Members/KvPlayerMembers.h"
#include "KvDeclareClass.h"
