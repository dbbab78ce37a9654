#pragma once
// Pawns: the actors that players or AI control.

#include "Actor/KvActor.h"

// Actors that are controlled by a player or by AI.
class ENGINE_API KV_RECORD APawn : public AActor
{
    KV_OBJECT_CLASS(APawn, AActor, CLASS_Config | CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvPawnMembers.h"
#include "Members/KvMembers.h"

    INT* GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count) override;
    FLOAT GetNetPriority(AActor* Sent, FLOAT Time, FLOAT Lag) override;
    void performPhysics(FLOAT DeltaSeconds) override;

    // Functions for the physics of walking, swimming, flying and climbing on walls
    void physWalking(FLOAT DeltaTime, INT Iterations);
    void physSwimming(FLOAT DeltaTime, INT Iterations);
    void physFlying(FLOAT DeltaTime, INT Iterations);
    void physSpider(FLOAT DeltaTime, INT Iterations);
    void physicsRotation(FLOAT DeltaTime, FVector OldVelocity);
    void startSwimming(FVector OldVelocity, FLOAT TimeTick, FLOAT RemainingTime, INT Iterations);

    // Helper functions for walking, swimming, flying and climbing
    void calcVelocity(FVector AccelDir, FLOAT DeltaTime, FLOAT MaxSpeed, FLOAT Friction, UBOOL bFluid,
                      UBOOL bBrake, UBOOL bBuoyant);
    void stepUp(FVector GravDir, FVector DesiredDir, FVector Delta, FCheckResult& Hit);
    UBOOL Mount(const FVector& Up, FCheckResult& Hit);
    FLOAT Swim(FVector Delta, FCheckResult& Hit); // returns which fraction of the movement is out of water
    void findWaterLine(FVector Start, FVector& End);
    UBOOL checkFloor(FVector Dir, FCheckResult& Hit);
    UBOOL findNewFloor(FVector OldLocation, FLOAT DeltaTime, FLOAT RemainingTime, INT Iterations);

    // Functions that steer the pawn for the script's latent functions, such as MoveTo
    UBOOL moveToward(const FVector& Dest);
    UBOOL rotateToward(const FVector& FocalPoint);
    void setMoveTimer(FLOAT MoveSize);
    UBOOL PickWallAdjust();

    // Functions that tell what the pawn sees and hears
    DWORD LineOfSightTo(AActor* Other, UBOOL bShowSelf);
    UBOOL CanHear(FVector NoiseLoc, FLOAT Loudness, APawn* Other);
    void CheckEnemyVisible();
    void ShowSelf();

    // Functions that test whether the pawn can reach a goal. They return a combination of EReachFlags, or 0
    // if the pawn can't reach it.
    INT calcMoveFlags() const; // the pawn's own abilities, as EReachFlags
    INT actorReachable(AActor* Other, UBOOL bKnowVisible);
    INT pointReachable(FVector Dest, UBOOL bKnowVisible);
    INT Reachable(FVector Dest, FLOAT Threshold, AActor* Goal);
    INT walkReachable(FVector Dest, FLOAT Threshold, INT ReachFlags, AActor* Goal);
    INT flyReachable(FVector Dest, FLOAT Threshold, INT ReachFlags, AActor* Goal);
    INT swimReachable(FVector Dest, FLOAT Threshold, INT ReachFlags, AActor* Goal);
    INT jumpReachable(FVector Dest, FLOAT Threshold, INT ReachFlags, AActor* Goal);

    // Functions that simulate the pawn's movement. The reachability tests use them to try out a path.
    INT walkMove(FVector Delta, FCheckResult& Hit, AActor* Goal, FLOAT MinMove, UBOOL bAdjust);
    INT flyMove(FVector Delta, AActor* Goal, FLOAT MinMove, UBOOL bAdjust);
    INT swimMove(FVector Delta, AActor* Goal, FLOAT MinMove, UBOOL bAdjust);
    void jumpLanding(FVector JumpVelocity, FVector& Landing, UBOOL bStayAtLanding);
    void SuggestJumpVelocity(FVector Dest, FVector& Velocity);
    UBOOL FindBestJump(FVector Dest, FVector Velocity, FVector& Landing, UBOOL bStayAtLanding);
    INT FindJumpUp(FVector Dest, FVector Velocity, FVector& Landing, UBOOL bStayAtLanding);

    // Functions that find routes over the path network
    UBOOL findPathToward(AActor* Goal, UBOOL bSinglePath, AActor*& BestPath, UBOOL bClearPaths);
    UBOOL findPathTo(FVector Point, UBOOL bSinglePath, AActor*& BestPath, UBOOL bClearPaths);
    FLOAT findPathTowardBestInventory(AActor*& BestPath, UBOOL bClearPaths, FLOAT MinWeight,
                                      UBOOL bPredictRespawns);
    UBOOL findRandomDest(AActor*& BestPath);
    UBOOL findPath(ANavigationPoint*& BestPath, AActor* Start, FName Name);
    UBOOL breadthPathFrom(AActor* Start, AActor*& BestPath, UBOOL bSinglePath, INT MoveFlags);
    FLOAT breadthPathToInventory(AActor* Start, AActor*& BestPath, INT MoveFlags, FLOAT BestWeight,
                                 UBOOL bPredictRespawns);
    INT TraverseFrom(AActor* Start, INT MoveFlags);
    void ReverseRouteFor(ANavigationPoint* Node);
    void SetRouteCache(ANavigationPoint* First);
    void HandleSpecial(AActor*& BestPath);
    UBOOL CanMoveTo(AActor* Start, AActor* End);
    void givePathEnds(INT, AActor*, AActor*) {}
    void clearPath(ANavigationPoint* Point);
    void clearPaths();

private:
    void StepSmooth();
};
static_assert(sizeof(APawn) == 1512);

// The pawn with which the path builder tests whether pawns can walk from one point to another.
class ENGINE_API KV_RECORD AScout : public APawn
{
    KV_OBJECT_CLASS(AScout, APawn, CLASS_Config)
};
static_assert(sizeof(AScout) == 1512);

// A pawn that a person controls.
class ENGINE_API KV_RECORD APlayerPawn : public APawn
{
    KV_OBJECT_CLASS(APlayerPawn, APawn, CLASS_Config | CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvPlayerPawnMembers.h"
#include "Members/KvMembers.h"

    INT* GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count) override;

    void PostNetReceive() override;

    // Functions that subclasses override to draw their own view. Keep their order, on which already compiled
    // modules rely.
    virtual UBOOL ClearScreen()
    {
        return 0;
    }
    virtual UBOOL RecomputeLighting()
    {
        return 0;
    }
    virtual UBOOL CanSee(AActor* Other)
    {
        return 0;
    }
    virtual INT GetViewZone(INT Zone, const UModel* Model)
    {
        return Zone;
    }
    virtual UBOOL IsZoneVisible(INT Zone)
    {
        return 1;
    }
    virtual UBOOL IsSurfVisible(const FBspSurf* Surf)
    {
        return 1;
    }
    virtual UBOOL IsActorVisible(const AActor* Actor)
    {
        return 1;
    }

    void SetPlayer(UPlayer* InPlayer); // makes InPlayer control this pawn
};
static_assert(sizeof(APlayerPawn) == 2396);

// The camera of an editor viewport.
class ENGINE_API KV_RECORD ACamera : public APlayerPawn
{
    KV_OBJECT_CLASS(ACamera, APlayerPawn, CLASS_Config)
};
static_assert(sizeof(ACamera) == 2396);
