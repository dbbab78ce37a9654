#include "../KvUnwritten.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"

// clang-format off

// Network and demos
KV_UNWRITTEN(INT, ULevel::TickDemoRecord, (FLOAT))
KV_UNWRITTEN(INT, ULevel::TickDemoPlayback, (FLOAT))

// Demos
KV_UNWRITTEN(void, ULevel::PlayDemo, (const FURL&, FOutputDevice&))
