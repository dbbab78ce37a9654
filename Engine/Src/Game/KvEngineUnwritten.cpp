#include "../KvUnwritten.h"
#include "Game/KvEngine.h"

// clang-format off
KV_UNWRITTEN(void, UEngine::Serialize, (FArchive&))
KV_UNWRITTEN(UBOOL, UEngine::Exec, (const TCHAR*, FOutputDevice&))
KV_UNWRITTEN(void, UEngine::Flush, (UBOOL))
KV_UNWRITTEN(UBOOL, UEngine::Key, (UViewport*, EInputKey))
KV_UNWRITTEN(UBOOL, UEngine::InputEvent, (UViewport*, EInputKey, EInputAction, FLOAT))
