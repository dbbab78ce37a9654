#include "../KvUnwritten.h"
#include "Actor/KvActor.h"

// clang-format off
KV_UNWRITTEN(UBOOL, AActor::ProcessRemoteFunction, (UFunction*, void*, FFrame*))
KV_UNWRITTEN(void, AActor::ProcessDemoRecFunction, (UFunction*, void*, FFrame*))
