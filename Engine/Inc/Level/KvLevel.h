#pragma once
// Levels: their actors, geometry and events.

#include "Net/KvNetworkNotify.h"
#include "Net/KvURL.h"
#include "Path/KvReachSpec.h"
#include "Platform/KvCycles.h"

// What ULevel::SingleLineCheck can hit
enum ETraceFlags : DWORD
{
    TRACE_Blocking = 0x01, // the trace hits actors that block the tracing actor
    TRACE_Movers = 0x02,
    TRACE_Level = 0x04, // the trace hits the walls of the level's model
    TRACE_Solid = TRACE_Movers | TRACE_Level,
    TRACE_ZoneInfos = 0x08,
    TRACE_NonBlocking = 0x10, // the trace hits actors that don't block the tracing actor
};

// A list of actors, and the network drivers that replicate it.
class ENGINE_API KV_RECORD ULevelBase : public UObject, public FNetworkNotify
{
    KV_ABSTRACT_CLASS(ULevelBase, UObject, CLASS_Abstract)
public:
    TTransArray<AActor*> Actors; // level info, builder brush, then all other actors; entries can be null
    UNetDriver* NetDriver;       // NetDriver and DemoRecDriver are owned by the level
    UEngine* Engine;
    FURL URL; // the address from which the level was loaded
    UNetDriver* DemoRecDriver;

    void Destroy() override;
    void Serialize(FArchive& Ar) override;

    void NotifyProgress(const TCHAR* Str1, const TCHAR* Str2, FLOAT Seconds) override;

protected:
    ULevelBase() : Actors(this) {}
    ULevelBase(UEngine* InEngine, const FURL& InURL = FURL());
};

// A level: its actors and its geometry. Actors are spawned, moved and destroyed through the level.
//
// Each of these operations can raise events. The events' script can destroy, move, resize or re-base any
// actor, and spawn others, so check the state of your actors again after each operation. The memory of a
// destroyed actor stays valid until the end of the level's tick.
class ENGINE_API KV_RECORD ULevel : public ULevelBase
{
    KV_OBJECT_CLASS(ULevel, ULevelBase, 0)
public:
    TArray<FReachSpec> ReachSpecs; // the edges of the path network
    UModel* Model;
    UObject* TextBlocks[16];
    FTime TimeSeconds;
    TMap<FString, FString> TravelInfo; // inventory that players bring from another level, by player name
    FCollisionHashBase* Hash;          // spatial index of all colliding actors; null while collision is off
    FMovingBrushTrackerBase* BrushTracker;

    // State of the current tick
    AActor* FirstDeleted; // linked list of destroyed actors whose memory isn't freed yet
    TArray<AActor*> NewlySpawned;
    UBOOL bInTick;
    UBOOL TickMark; // toggled in each tick; actors whose bTickMark has the same value were already ticked
    INT FirstDynamicActor;
    INT FirstReplicatedActor;
    INT RelevancyPass;
    // Number of portals on the shortest way from one zone to another, or 255 if there is no way. Zones are
    // parts of the level that portals separate from each other.
    BYTE ZoneDist[64][64];
    UBOOL bFreezeActors;

    // Statistics of the last tick: durations in processor cycles, and counts
    INT NetTickCycles, NetDiffCycles, ActorTickCycles, AudioTickCycles, FindPathCycles, MoveCycles;
    INT NumMoves, NumReps, NumPV, GetRelevantCycles, NumRPC;
    INT SeePlayerCycles, SpawningCycles, MiscCycles;

    FTime ZoneDrawTimes[64]; // when the renderer last drew each zone

    ULevel() {}
    ULevel(UEngine* InEngine, UBOOL RootOutside); // creates an empty level

    // Overrides of UObject
    void PostLoad() override;
    void Destroy() override;
    void Serialize(FArchive& Ar) override;

    // Virtual functions for subclasses. Keep their order, on which already compiled modules rely.
    using UObject::Modify;
    virtual void Modify(UBOOL DoTransArrays);
    virtual void SetActorCollision(UBOOL bCollision);
    virtual void Tick(ELevelTick TickType, FLOAT DeltaSeconds);
    virtual void TickNetClient(FLOAT DeltaSeconds);
    virtual void TickNetServer(FLOAT DeltaSeconds);
    virtual INT ServerTickClient(UNetConnection* Connection, FLOAT DeltaSeconds);
    virtual void ReconcileActors();
    virtual void RememberActors();
    virtual UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar);
    virtual void ShrinkLevel();
    virtual void CompactActors();
    virtual UBOOL Listen(FString& Error);
    virtual UBOOL IsServer(); // whether this machine runs the game, unlike a client or a demo's viewer

    // Whether the level is the player's own. If not, it comes from a server or a demo, and mustn't touch his files
    // and settings. A server can let him play its map alone: then IsServer returns 1, and IsOwn 0.
    UBOOL IsOwn() const;
    UBOOL IsPlayingDemo() const;
    UBOOL IsRecordingDemo() const;

    // Functions that move actors. Hit describes the obstacle that stopped the actor; Hit.Time is the fraction
    // of Delta that the actor has moved.
    virtual UBOOL MoveActor(AActor* Actor, FVector Delta, FRotator NewRotation, FCheckResult& Hit,
                            UBOOL bTestOnly = 0, UBOOL bPassPawns = 0, UBOOL bPassBases = 0,
                            UBOOL bNoStop = 0);
    virtual UBOOL FarMoveActor(AActor* Actor, FVector DestLocation, UBOOL bTestOnly = 0, UBOOL bNoChecks = 0);
    virtual UBOOL DropToFloor(AActor* Actor);

    // Functions that spawn and destroy actors
    virtual UBOOL DestroyActor(AActor* Actor, UBOOL bForce = 0);
    virtual void CleanupDestroyed(UBOOL bForce);
    virtual AActor* SpawnActor(UClass* Class, FName Name = NAME_None, AActor* Owner = nullptr,
                               APawn* Instigator = nullptr, FVector Location = FVector(0, 0, 0),
                               FRotator Rotation = FRotator(0, 0, 0), AActor* Template = nullptr,
                               UBOOL bNoFit = 0, UBOOL bSwapRoles = 0);
    virtual ABrush* SpawnBrush();
    virtual void SpawnViewActor(UViewport* Viewport);
    virtual APlayerPawn* SpawnPlayActor(UPlayer* Player, ENetRole RemoteRole, const FURL& URL,
                                        FString& Error);

    // Functions that set an actor's zone, and find free space for an actor
    virtual void SetActorZone(AActor* Actor, UBOOL bTestOnly = 0, UBOOL bResetRegion = 0);
    virtual UBOOL FindSpot(FVector Extent, FVector& Location, UBOOL bCheckActors, UBOOL bTryInPlace);
    virtual void AdjustSpot(FVector& Adjusted, FVector TraceDest, FLOAT TraceLen, FCheckResult& Hit);
    virtual UBOOL CheckEncroachment(AActor* Actor, FVector TestLocation, FRotator TestRotation,
                                    UBOOL bTouchEvents);

    // Prepare a loaded map for play; collision must be on. MeasureZones computes the distances between zones.
    // BeginPlay raises the initial events of all actors, except in a saved game, where they have already
    // happened. ArrangeActors sorts the actor list so that ticks can skip static actors.
    void MeasureZones();
    void BeginPlay(const FString& Options);
    void ArrangeActors();

    // Collision queries. SinglePointCheck and SingleLineCheck return 1 if nothing was hit. MultiPointCheck
    // and MultiLineCheck return a list of hits, which they allocate on Mem.
    virtual UBOOL SinglePointCheck(FCheckResult& Hit, FVector Location, FVector Extent, DWORD ExtraNodeFlags,
                                   ALevelInfo* Level, UBOOL bCheckActors);
    virtual UBOOL SingleLineCheck(FCheckResult& Hit, AActor* SourceActor, const FVector& End,
                                  const FVector& Start, DWORD TraceFlags, FVector Extent = FVector(0, 0, 0),
                                  BYTE NodeFlags = 0);
    virtual FCheckResult* MultiPointCheck(FMemStack& Mem, FVector Location, FVector Extent,
                                          DWORD ExtraNodeFlags, ALevelInfo* Level, UBOOL bCheckActors);
    virtual FCheckResult* MultiLineCheck(FMemStack& Mem, FVector End, FVector Start, FVector Extent,
                                         UBOOL bCheckActors, ALevelInfo* Level, BYTE NodeFlags);

    // Functions for statistics, settings, demos and time
    virtual void InitStats();
    virtual void GetStats(TCHAR* Result); // writes statistics; Result must have room for 256 characters
    virtual void DetailChange(UBOOL NewDetail);
    virtual INT TickDemoRecord(FLOAT DeltaSeconds);
    virtual INT TickDemoPlayback(FLOAT DeltaSeconds);
    virtual void UpdateTime(ALevelInfo* Info);
    virtual void WelcomePlayer(UNetConnection* Connection, const TCHAR* Optional = TEXT(""));

    // Functions that compute how far sounds can be heard
    virtual UBOOL IsAudibleAt(FVector Source, FVector Listener, AActor* SourceActor,
                              ESoundOcclusion Occlusion);
    virtual FLOAT CalculateRadiusMultiplier(INT ZoneA, INT ZoneB);

    // The collision hash contains each colliding actor exactly once. Before an actor's location, size or
    // shape changes, remove the actor from the hash, and add it again afterwards. No event may run in
    // between.
    void AddToHash(AActor* Actor);
    void RemoveFromHash(AActor* Actor);
    void PlaceActor(AActor* Actor, const FVector& Location, const FRotator& Rotation);

    // Functions that return particular actors, such as the level info
    ALevelInfo* GetLevelInfo();
    ABrush* Brush();
    INT GetActorIndex(AActor* Actor);
    AZoneInfo* GetZoneActor(INT iZone);

    // Trace the source actor's line of sight, and return what it hits.
    void TraceVisible(FVector& Dir, FCheckResult& Hit, AActor* SourceActor, FVector Start, DWORD TraceFlags,
                      INT Dist);
    void TraceVisibleObjects(UClass* Class, FVector& Dir, FCheckResult& Hit, AActor* SourceActor,
                             FVector Start, DWORD TraceFlags, INT Dist);

    // Functions for saved games, and for actors that persist when the player returns to the map
    void ScreenActorsByGameState();
    void SavePersistentActors(const FString& MapName);
    void LoadPersistentActors(const FString& MapName);

    // Returns the initial value of an actor's Region, which tells in which zone the actor is. Until the
    // actual zone is found, the level info stands for it, with its gravity and other zone properties.
    FPointRegion GetDefaultRegion();

    // Notifications from the level's network driver
    EAcceptConnection NotifyAcceptingConnection() override;
    void NotifyAcceptedConnection(UNetConnection* Connection) override;
    UBOOL NotifyAcceptingChannel(UChannel* Channel) override;
    ULevel* NotifyGetLevel() override { return this; }
    void NotifyReceivedText(UNetConnection* Connection, const TCHAR* Text) override;
    UBOOL NotifySendingFile(UNetConnection* Connection, FGuid Guid) override;
    void NotifyReceivedFile(UNetConnection* Connection, INT PackageIndex, const TCHAR* Error,
                            UBOOL Skipped) override;

private:
    void RecordDemo(const FString& Name, FOutputDevice& Ar);
    // Makes the engine travel to a pending level that plays the demo.
    void PlayDemo(const FURL& DemoURL, FOutputDevice& Ar);
};
