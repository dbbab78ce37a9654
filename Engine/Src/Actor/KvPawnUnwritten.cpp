#include "../KvUnwritten.h"
#include "Actor/KvPawn.h"
#include "Path/KvReachSpec.h"

// clang-format off

// Movement

// Steering and senses
KV_UNWRITTEN(UBOOL, APawn::PickWallAdjust, ())

// Ways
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

