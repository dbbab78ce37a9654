#include "../KvUnwritten.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"

// clang-format off

// Network and demos
KV_UNWRITTEN(INT, ULevel::TickDemoRecord, (FLOAT))
KV_UNWRITTEN(INT, ULevel::TickDemoPlayback, (FLOAT))

// Demos
KV_UNWRITTEN(void, ULevel::PlayDemo, (const FURL&, FOutputDevice&))

// A server runs, though nobody can reach it.
__attribute__((weak)) UBOOL ULevel::Listen(FString&)
{
    GLog->Log(TEXT("ULevel::Listen isn't written yet"));
    return 1;
}
