// What the game engine does with connections and saved games isn't written yet.

#include "../KvUnwritten.h"
#include "Game/KvGameEngine.h"

KV_UNWRITTEN(FLOAT, UGameEngine::GetMaxTickRate, ())
KV_UNWRITTEN(INT, UGameEngine::ChallengeResponse, (INT))
KV_UNWRITTEN(void, UGameEngine::CancelPending, ())
KV_UNWRITTEN(void, UGameEngine::UpdateConnectingMessage, ())
KV_UNWRITTEN(void, UGameEngine::BuildServerMasterMap, (UNetDriver*, ULevel*))
KV_UNWRITTEN(void, UGameEngine::TickPendingLevel, (FLOAT))
KV_UNWRITTEN(void, UGameEngine::Connect, (const FURL&))
KV_UNWRITTEN(void, UGameEngine::CloseConnections, ())
KV_UNWRITTEN(UBOOL, UGameEngine::SkipDownload, ())
