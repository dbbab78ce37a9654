#pragma once
// The base class of all actors, which are the objects placed in a level.

#include "KvEngineTypes.h"
#include "Script/KvEvent.h"

class UPackageMap;

// The base of everything that is placed in a level. ULevel spawns, moves and destroys actors.
class ENGINE_API KV_RECORD AActor : public UObject
{
    KV_OBJECT_CLASS(AActor, UObject, CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvActorMembers.h"
#include "Members/KvMembers.h"

    // Overrides of UObject. ProcessEvent ignores all events until play has begun in the level.
    void ProcessEvent(UFunction* Function, void* Parms, void* Result = nullptr) override;
    void ProcessState(FLOAT DeltaSeconds) override;
    UBOOL ProcessRemoteFunction(UFunction* Function, void* Parms, FFrame* Stack) override;
    void PostLoad() override;
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    UBOOL IsPendingKill() override
    {
        return bDeleteMe;
    }
    void InitExecution() override;
    void PostEditChange() override;

    // Virtual functions for subclasses. Keep their order, on which already compiled modules rely.
    virtual INT* GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count);
    virtual UBOOL ShouldDoScriptReplication()
    {
        return 1;
    }
    virtual UBOOL NoVariablesToReplicate(AActor* Recent)
    {
        return 0;
    }
    virtual UBOOL CheckRecentChanges()
    {
        return 0;
    }
    virtual FLOAT UpdateFrequency(AActor* Viewer, FVector& ViewDir, FVector& ViewLocation);
    virtual FLOAT GetNetPriority(AActor* Sent, FLOAT Time, FLOAT Lag);
    virtual FLOAT WorldLightRadius()
    {
        return 32.f * LightRadius;
    }
    virtual INT Tick(FLOAT DeltaSeconds, ELevelTick TickType);
    virtual void PostEditMove() {}
    virtual void PreRaytrace() {}
    virtual void PostRaytrace() {}
    virtual void Spawned();
    virtual void PreNetReceive();
    virtual void PostNetReceive();
    virtual UTexture* GetSkin(INT Index);
    virtual const FMeshAnimSeq* GetAnim(FName Sequence);
    virtual FCoords ToLocal() const;
    virtual FCoords ToWorld() const;
    virtual FCoords GetRenderBoundingBox(INT Flags);
    virtual UPrimitive* GetPrimitive();
    virtual void performPhysics(FLOAT DeltaSeconds);

    // These functions return whether the actor is of a certain kind.
    UBOOL IsBrush() const;
    UBOOL IsStaticBrush() const
    {
        return bStatic && IsBrush();
    }
    UBOOL IsMovingBrush() const
    {
        return !bStatic && IsBrush();
    }
    UBOOL IsPlayer() const;
    APlayerPawn* GetPlayerPawn(); // returns this actor if it is a player's pawn, else null
    UBOOL IsAnimating() const
    {
        return AnimSequence != NAME_None && (AnimSpeed != 0 || TweenSpeed != 0);
    }
    FLOAT LifeFraction() const; // returns the share of the actor's lifetime that has passed, from 0 to 1

    ULevel* GetLevel() const
    {
        return XLevel;
    }

    // The actor's owner, and its base, which is the actor that it stands on. IsOwnedBy and IsBasedOn also
    // return 1 for the actor itself.
    UBOOL IsOwnedBy(const AActor* Other) const;
    AActor* GetTopOwner();
    UBOOL IsBasedOn(const AActor* Other) const;
    UBOOL IsInZone(const AZoneInfo* Zone) const;
    FRotator GetViewRotation() const;
    AActor* GetHitActor()
    {
        return HitProxyActor ? HitProxyActor : this;
    }
    void SetOwner(AActor* NewOwner);
    void SetBase(AActor* NewBase, UBOOL bNotifyActor);
    UBOOL AddBasedActor(); // counts one more actor that stands on this one; returns 0 if there are too many
    void FindBase();
    UBOOL NeedsBase() const; // returns whether a newly spawned actor gets the actor below it as its base

    // Functions for the actor's collisions with other actors
    UBOOL IsBlockedBy(AActor* Other);
    UBOOL IsOverlapping(AActor* Other)
    {
        return IsOverlappingAt(Location, Other);
    }
    // Returns whether the two actors would overlap if this one were at Point.
    UBOOL IsOverlappingAt(const FVector& Point, AActor* Other);
    FVector GetCylinderExtent();
    FBox GetVisibilityBox() const;
    void SetCollision(UBOOL NewCollideActors, UBOOL NewBlockActors, UBOOL NewBlockPlayers);
    void SetCollisionSize(FLOAT NewRadius, FLOAT NewHeight);
    void BeginTouch(AActor* Other);
    void EndTouch(AActor* Other, UBOOL bNoNotifySelf);
    void EndPastTouches(); // ends the touches with actors that this one no longer overlaps
    UBOOL IsTouching(const AActor* Other) const;

    // Functions that move and turn the actor according to its physics
    void setPhysics(BYTE NewPhysics, AActor* NewFloor = nullptr);
    INT moveSmooth(FVector Delta);
    INT fixedTurn(INT Current, INT Desired, INT DeltaRate);
    void physicsRotation(FLOAT DeltaTime);
    void physFalling(FLOAT DeltaTime, INT Iterations);
    void physProjectile(FLOAT DeltaTime, INT Iterations);
    void physRolling(FLOAT DeltaTime, INT Iterations);
    void physTrailer(FLOAT DeltaTime);
    void physMovingBrush(FLOAT DeltaTime);
    void processLanded(FVector HitNormal, AActor* HitActor, FLOAT RemainingTime, INT Iterations);
    void processHitWall(FVector HitNormal, AActor* HitActor);
    static void TwoWallAdjust(const FVector& DesiredDir, FVector& Delta, const FVector& HitNormal,
                              const FVector& OldHitNormal, FLOAT HitTime);

    // Functions that play the actor's animations
    INT PlayAnim(FName Sequence, UBOOL bLoop, FLOAT Rate, FLOAT TweenTime, FLOAT MinRate, EAnimType Type,
                 FName BoneName);
    AActor* FindAnimChannel(FName BoneName); // returns the animation channel that animates this bone
    AActor* CreateAnimChannel(UClass* ChannelClass, EAnimType Type, FName BoneName, UBOOL bTemporary,
                              UBOOL bKept);

    // Functions that test who hears and sees the actor
    void CheckNoiseHearing(FLOAT Loudness);
    UBOOL TestCanSeeMe(APlayerPawn* Viewer);
    void CheckHearSound(APawn* Hearer, INT Id, USound* Sound, FVector Parameters, FLOAT RadiusSquared,
                        UBOOL bOwnSound, UBOOL bExtraFlag);

    // Writes a function call into the demo that is being recorded. The parameters are those of
    // ProcessRemoteFunction.
    void ProcessDemoRecFunction(UFunction* Function, void* Parms, FFrame* Stack);

    // Saves or loads the properties that persist when the player leaves the map and returns.
    void SerializePersistence(FArchive& Ar);

private:
    UBOOL TouchTo(AActor* Other);
    AActor** FindTouchSlot();
    void FreeTouchSlot(AActor* Other);
};
static_assert(sizeof(AActor) == 684);

// An animation channel: animates some of its owner's bones independently of the others.
class ENGINE_API KV_RECORD AAnimChannel : public AActor
{
    KV_OBJECT_CLASS(AAnimChannel, AActor, 0)
};
static_assert(sizeof(AAnimChannel) == 684);
