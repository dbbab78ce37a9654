// Registers the classes of the folders Game, Input and View, and declares their members to script.

#include "Engine.h"
#include "Game/KvCheckSumCommandlet.h"
#include "Game/KvGameEngine.h"
#include "Input/KvGestureFactory.h"
#include "Net/KvChannel.h"
#include "Script/KvNativeMade.h"

KV_IMPLEMENT_CLASS(UCanvas)
KV_IMPLEMENT_CLASS(UClient)
KV_IMPLEMENT_CLASS(UConsole)
KV_IMPLEMENT_CLASS(UGameEngine)
KV_IMPLEMENT_CLASS(UInput)
KV_IMPLEMENT_CLASS(UPlayer)
KV_IMPLEMENT_CLASS(UViewport)
KV_IMPLEMENT_CLASS(UGesture)
KV_IMPLEMENT_CLASS(UGestureFactory)
KV_IMPLEMENT_CLASS(AStatLog)
KV_IMPLEMENT_CLASS(AStatLogFile)
KV_IMPLEMENT_CLASS(UCheckSumCommandlet)

// Classes of which script can't create objects, because their native functions need a level, a viewport or
// other data that only native code can provide.
static const FNativeMadeClass NativeMade[] = {
    AActor::StaticClass(),           UCanvas::StaticClass(),    UConsole::StaticClass(),
    UScriptedTexture::StaticClass(), ULevelBase::StaticClass(), UPrimitive::StaticClass(),
    URenderIterator::StaticClass(),  UChannel::StaticClass(),
};

#define KV_CLASS UCanvas
#define KV_MEMBERS "Members/KvCanvasMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS UConsole
#define KV_MEMBERS "Members/KvConsoleMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS UPlayer
#define KV_MEMBERS "Members/KvPlayerMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS UGesture
#define KV_MEMBERS "Members/KvGestureMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AStatLog
#define KV_MEMBERS "Members/KvStatLogMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AStatLogFile
#define KV_MEMBERS "Members/KvStatLogFileMembers.h"
#include "Members/KvDeclareClass.h"
