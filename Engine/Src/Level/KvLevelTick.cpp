// The tick of a level.

#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "Game/KvEngine.h"
#include "Game/KvPlayer.h"
#include "Level/KvLevel.h"
#include "Net/KvNetDriver.h"
#include "World/KvCollisionHash.h"

// Minimum and maximum time that one tick simulates. If a frame takes longer than the maximum, the game runs
// slower than real time, because the simulation would fail with larger time steps.
constexpr FLOAT MIN_FRAME_SECONDS = 0.005f;
constexpr FLOAT MAX_FRAME_SECONDS = 0.1f;

// Updates the statistics in the level info. DeltaSeconds, the duration of the frame, can be 0 or a huge
// number: in a replay, it comes from the replay file, which may be damaged.
static void UpdateStatistics(ALevelInfo* Info, INT ActorTickCycles, FLOAT DeltaSeconds)
{
    const FLOAT ActorSeconds = DWORD(ActorTickCycles) * GSecondsPerCycle;
    Info->AvgActorTickMs = 0.95f * Info->AvgActorTickMs + 0.05f * ActorSeconds * 1000;
    const FLOAT Tenths = ActorSeconds * 10 / DeltaSeconds;
    Info->ActorTickHistogram[Tenths < 7 ? Max(appRound(Tenths), 0) : 7]++;
}

// Ticks all actors, including those that are spawned meanwhile. Loops by index, because the list can change
// during the loop.
static void TickActors(ULevel* Level, ELevelTick TickType, FLOAT DeltaSeconds)
{
    guard(TickAllActors);
    const FCycleCounter Cycles(Level->ActorTickCycles);
    TArray<AActor*>& New = Level->NewlySpawned;
    New.Empty();
    for (INT i = Level->FirstDynamicActor; i < Level->Actors.Num(); i++)
        if (AActor* Actor = Level->Actors(i))
            Actor->Tick(DeltaSeconds, TickType);
    for (INT i = 0; i < New.Num(); i++)
        if (!New(i)->bDeleteMe)
            New(i)->Tick(DeltaSeconds, TickType);
    New.Empty();
    unguard;
}

static void ClearInput(APlayerPawn* Pawn)
{
    for (TFieldCursor<UFloatProperty> It(Pawn->GetClass()); It; ++It)
        if (It->PropertyFlags & PROP_Input)
            for (INT i = 0; i < It->ArrayDim; i++)
                reinterpret_cast<FLOAT*>(reinterpret_cast<BYTE*>(Pawn) + It->Offset)[i] = 0;
}

// Ticks a paused level: reads only the players' input, so that they can use menus.
static void TickPaused(ULevel* Level, ELevelTick TickType, FLOAT DeltaSeconds)
{
    guard(AbsorbedPaused);
    const FCycleCounter Cycles(Level->ActorTickCycles);
    for (INT i = Level->FirstDynamicActor; i < Level->Actors.Num(); i++)
    {
        AActor* Actor = Level->Actors(i);
        if (!Actor)
            continue;
        if (APlayerPawn* Pawn = Actor->GetPlayerPawn())
        {
            Pawn->Player->ReadInput(DeltaSeconds);
            Pawn->eventPlayerInput(DeltaSeconds);
            ClearInput(Pawn);
        }
        else if (Actor->bTickWhenPaused)
            Actor->Tick(DeltaSeconds, TickType);
    }
    unguard;
}

void ULevel::Tick(ELevelTick TickType, FLOAT DeltaSeconds)
{
    guard(ULevel::Tick);
    ALevelInfo* Info = GetLevelInfo();
    UpdateStatistics(Info, ActorTickCycles, DeltaSeconds);
    InitStats();
    FMemMark Mark(GMem), EngineMark(GEngineMem);
    GInitRunaway();
    bInTick = 1;

    guard(UpdatePreNet);
    if (NetDriver)
        NetDriver->TickDispatch(DeltaSeconds);
    if (NetDriver && NetDriver->ServerConnection)
        TickNetClient(DeltaSeconds);
    unguard;
    guard(UpdatePreDemoRec);
    if (DemoRecDriver)
        DemoRecDriver->TickDispatch(DeltaSeconds);
    if (IsPlayingDemo())
        TickDemoPlayback(DeltaSeconds);
    unguard;
    guard(UpdateCollision);
    if (Hash)
        Hash->Tick();
    unguard;

    // ignores negative values: time never runs backwards
    const FLOAT Dilation = Info->TimeDilation > 0 ? Info->TimeDilation : 0;
    DeltaSeconds = Clamp(DeltaSeconds, MIN_FRAME_SECONDS, MAX_FRAME_SECONDS) * Dilation;
    TimeSeconds = TimeSeconds + FTime(DeltaSeconds);
    Info->LevelSeconds = TimeSeconds.GetFloat();
    guard(UpdateTime);
    UpdateTime(Info);
    unguard;
    if (Info->bViewportsOnly)
        TickType = LEVELTICK_ViewportsOnly;

    if (Info->Pauser != TEXT(""))
        TickPaused(this, TickType, DeltaSeconds);
    else if (TickType != LEVELTICK_TimeOnly && !(NetDriver && NetDriver->IsOffline()))
        TickActors(this, TickType, DeltaSeconds);

    guard(UpdateNetServer);
    if (NetDriver && !NetDriver->ServerConnection)
        TickNetServer(DeltaSeconds);
    if (NetDriver)
        NetDriver->TickFlush();
    unguard;
    guard(UpdatePostDemoRec);
    if (IsRecordingDemo())
        TickDemoRecord(DeltaSeconds);
    if (DemoRecDriver)
        DemoRecDriver->TickFlush();
    unguard;

    TickMark = !TickMark;
    bInTick = 0;
    EngineMark.Pop();
    Mark.Pop();
    CleanupDestroyed(0);
    unguardf((TEXT("(NetMode=%i)"), Actors.Num() && Actors(0) ? GetLevelInfo()->NetMode : 0));
}
