#include "../KvUnwritten.h"
#include "Actor/KvPawn.h"
#include "Path/KvReachSpec.h"

// clang-format off

// Movement
KV_UNWRITTEN(void, APawn::performPhysics, (FLOAT))
KV_UNWRITTEN(void, APawn::physWalking, (FLOAT, INT))
KV_UNWRITTEN(void, APawn::physSwimming, (FLOAT, INT))
KV_UNWRITTEN(void, APawn::physFlying, (FLOAT, INT))
KV_UNWRITTEN(void, APawn::physSpider, (FLOAT, INT))
KV_UNWRITTEN(void, APawn::physicsRotation, (FLOAT, FVector))
KV_UNWRITTEN(void, APawn::startSwimming, (FVector, FLOAT, FLOAT, INT))
KV_UNWRITTEN(void, APawn::calcVelocity, (FVector, FLOAT, FLOAT, FLOAT, UBOOL, UBOOL, UBOOL))
KV_UNWRITTEN(void, APawn::stepUp, (FVector, FVector, FVector, FCheckResult&))
KV_UNWRITTEN(UBOOL, APawn::Mount, (const FVector&, FCheckResult&))
KV_UNWRITTEN(FLOAT, APawn::Swim, (FVector, FCheckResult&))
KV_UNWRITTEN(void, APawn::findWaterLine, (FVector, FVector&))
KV_UNWRITTEN(UBOOL, APawn::checkFloor, (FVector, FCheckResult&))
KV_UNWRITTEN(UBOOL, APawn::findNewFloor, (FVector, FLOAT, FLOAT, INT))
KV_UNWRITTEN(void, PredictLanding, (FCheckResult&, APawn*, FVector, FVector, const FVector&, FLOAT))

// Steering and senses
KV_UNWRITTEN(UBOOL, APawn::moveToward, (const FVector&))
KV_UNWRITTEN(UBOOL, APawn::rotateToward, (const FVector&))
KV_UNWRITTEN(void, APawn::setMoveTimer, (FLOAT))
KV_UNWRITTEN(UBOOL, APawn::PickWallAdjust, ())

// Ways
KV_UNWRITTEN(INT, APawn::actorReachable, (AActor*, UBOOL))
KV_UNWRITTEN(INT, APawn::pointReachable, (FVector, UBOOL))
KV_UNWRITTEN(INT, APawn::Reachable, (FVector, FLOAT, AActor*))
KV_UNWRITTEN(INT, APawn::walkReachable, (FVector, FLOAT, INT, AActor*))
KV_UNWRITTEN(INT, APawn::flyReachable, (FVector, FLOAT, INT, AActor*))
KV_UNWRITTEN(INT, APawn::swimReachable, (FVector, FLOAT, INT, AActor*))
KV_UNWRITTEN(INT, APawn::jumpReachable, (FVector, FLOAT, INT, AActor*))
KV_UNWRITTEN(INT, APawn::walkMove, (FVector, FCheckResult&, AActor*, FLOAT, UBOOL))
KV_UNWRITTEN(INT, APawn::flyMove, (FVector, AActor*, FLOAT, UBOOL))
KV_UNWRITTEN(INT, APawn::swimMove, (FVector, AActor*, FLOAT, UBOOL))
KV_UNWRITTEN(void, APawn::jumpLanding, (FVector, FVector&, UBOOL))
KV_UNWRITTEN(void, APawn::SuggestJumpVelocity, (FVector, FVector&))
KV_UNWRITTEN(UBOOL, APawn::FindBestJump, (FVector, FVector, FVector&, UBOOL))
KV_UNWRITTEN(INT, APawn::FindJumpUp, (FVector, FVector, FVector&, UBOOL))
KV_UNWRITTEN(UBOOL, FReachSpec::defineFor, (AActor*, AActor*, APawn*))
KV_UNWRITTEN(UBOOL, FReachSpec::findBestReachable, (FVector&, FVector&, APawn*))

// Routes
KV_UNWRITTEN(UBOOL, APawn::findPathToward, (AActor*, UBOOL, AActor*&, UBOOL))
KV_UNWRITTEN(UBOOL, APawn::findPathTo, (FVector, UBOOL, AActor*&, UBOOL))
KV_UNWRITTEN(FLOAT, APawn::findPathTowardBestInventory, (AActor*&, UBOOL, FLOAT, UBOOL))
KV_UNWRITTEN(UBOOL, APawn::findRandomDest, (AActor*&))
KV_UNWRITTEN(UBOOL, APawn::findPath, (ANavigationPoint*&, AActor*, FName))
KV_UNWRITTEN(UBOOL, APawn::breadthPathFrom, (AActor*, AActor*&, UBOOL, INT))
KV_UNWRITTEN(FLOAT, APawn::breadthPathToInventory, (AActor*, AActor*&, INT, FLOAT, UBOOL))
KV_UNWRITTEN(INT, APawn::TraverseFrom, (AActor*, INT))
KV_UNWRITTEN(void, APawn::ReverseRouteFor, (ANavigationPoint*))
KV_UNWRITTEN(void, APawn::SetRouteCache, (ANavigationPoint*))
KV_UNWRITTEN(void, APawn::HandleSpecial, (AActor*&))
KV_UNWRITTEN(UBOOL, APawn::CanMoveTo, (AActor*, AActor*))
KV_UNWRITTEN(void, APawn::clearPath, (ANavigationPoint*))
KV_UNWRITTEN(void, APawn::clearPaths, ())

