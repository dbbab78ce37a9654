// Prepares a built or loaded map for play.

#include "Actor/KvDecoration.h"
#include "Actor/KvInfo.h"
#include "Actor/KvInventory.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "KvMapParticles.h"
#include "Mesh/KvParticleFX.h"
#include "World/KvModel.h"

// Computes ZoneDist: for every two zones, the number of portals that must be crossed on the shortest way from
// one to the other.
void ULevel::MeasureZones()
{
    guard(ULevel::MeasureZones);
    QWORD Reached[MAX_ZONES];
    for (INT i = 0; i < MAX_ZONES; i++)
    {
        Reached[i] = Model->Zones[i].Connectivity;
        for (INT k = 0; k < MAX_ZONES; k++)
            ZoneDist[i][k] = i == k ? 0 : 255;
    }
    for (INT Distance = 1; Distance < MAX_ZONES; Distance++)
        for (INT i = 0; i < MAX_ZONES; i++)
        {
            QWORD Next = 0;
            for (INT k = 0; k < MAX_ZONES; k++)
                if (Reached[i] >> k & 1)
                {
                    ZoneDist[i][k] = Min(ZoneDist[i][k], BYTE(Distance));
                    Next |= Model->Zones[k].Connectivity;
                }
            Reached[i] = Next;
        }
    unguard;
}

void KeepMapParticles(ULevel* Level)
{
    for (AActor* Actor : Level->Actors)
        if (Actor && Actor->GetLinker() && Actor->TimeToLive == 0 && Actor->IsA(AParticleFX::StaticClass()))
        {
            Actor->bNoDelete = 1;
            if (Actor->RemoteRole == ROLE_None) // a trigger can light the actor or put it out
                Actor->RemoteRole = ROLE_PlainProxy;
        }
}

// Called on a client, where the server has authority over all actors. Exchanges Role and RemoteRole of the
// map's permanent actors. Destroys the others, because the server will send them.
static void HandOverToServer(ULevel* Level)
{
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (AActor* Actor = Level->Actors(i))
        {
            if (Actor->bStatic || Actor->bNoDelete)
                std::swap(Actor->Role, Actor->RemoteRole);
            else
                Level->DestroyActor(Actor);
        }
}

// Calls Action for the first Count actors, except those whose bSkipBeginPlay is set. Loops by index, because
// Action can spawn and destroy actors.
template<class T>
static void ForEachActor(ULevel* Level, INT Count, T Action)
{
    for (INT i = 0; i < Count; i++)
        if (AActor* Actor = Level->Actors(i); Actor && !Actor->bSkipBeginPlay)
            Action(Actor);
}

static AActor* FindTagged(const ULevel* Level, FName Tag)
{
    for (AActor* Actor : Level->Actors)
        if (Actor && Actor->Tag == Tag)
            return Actor;
    return nullptr;
}

// Attaches an actor to the base that its BaseTag names. Without a BaseTag, the base is the actor below.
static void AttachToInitialBase(ULevel* Level, AActor* Actor)
{
    if (Actor->BaseTag != NAME_None)
    {
        if (AActor* Base = FindTagged(Level, Actor->BaseTag))
            Actor->SetBase(Base, 0);
    }
    else if (Actor->NeedsBase() && !Actor->Base)
    {
        Actor->FindBase();
        if (Actor->Base == Level->GetLevelInfo())
            Actor->SetBase(nullptr, 0);
    }
}

void ULevel::BeginPlay(const FString& Options)
{
    guard(BeginPlay);
    ALevelInfo* Info = GetLevelInfo();
    FirstDynamicActor = 0;
    if (Info->bPlayStarted)
    {
        TimeSeconds = FTime(Info->LevelSeconds);
        for (AActor* Actor : Actors)
            if (Actor)
                SetActorZone(Actor, 1); // in a damaged saved game, actors can have zones that don't exist
        return;
    }
    TimeSeconds = FTime(0);
    Info->LevelSeconds = 0;
    for (AActor* Actor : Actors)
        if (Actor)
            std::fill(std::begin(Actor->Touching), std::end(Actor->Touching), nullptr);
    if (!IsServer())
        HandOverToServer(this);
    for (AActor* Actor : Actors)
        if (Actor)
            Actor->InitExecution();

    Info->bPlayStarted = Info->bStartingUp = 1;
    // Leaves out actors that script spawns below: SpawnActor sends their events.
    const INT Count = Actors.Num();
    FString Error;
    if (Info->Game)
        Info->Game->eventInitGame(Options, Error);
    ForEachActor(this, Count, [](AActor* Actor) { Actor->eventPreBeginPlay(); });
    ForEachActor(this, Count, [](AActor* Actor) { Actor->eventBeginPlay(); });
    ForEachActor(this, Count, [&](AActor* Actor) { SetActorZone(Actor, 1, 1); });
    ForEachActor(this, Count, [](AActor* Actor) { Actor->eventPostBeginPlay(); });
    ForEachActor(this, Count, [](AActor* Actor) { Actor->eventSetInitialState(); });
    for (INT i = 0; i < Actors.Num(); i++)
        if (Actors(i))
            AttachToInitialBase(this, Actors(i));
    Info->bStartingUp = 0;
    unguard;
}

// Sorts the actor list. The level info and the builder brush stay at the front. Static actors follow, so that
// ticks can skip them. Static actors that are never replicated come first among these, so that the server can
// skip them, too.
void ULevel::ArrangeActors()
{
    guard(Rearrange);
    const auto RankOf = [](const AActor* Actor) {
        return !Actor->bStatic ? 2 : Actor->bReplicateOnChangeOnly ? 1 : 0;
    };
    TArray<AActor*> Sorted;
    for (INT i = 0; i < Min(Actors.Num(), 2); i++)
        Sorted.AddItem(Actors(i));
    for (INT Rank = 0; Rank < 3; Rank++)
    {
        if (Rank == 1)
            FirstReplicatedActor = Sorted.Num();
        if (Rank == 2)
            FirstDynamicActor = Sorted.Num();
        for (INT i = 2; i < Actors.Num(); i++)
            if (Actors(i) && RankOf(Actors(i)) == Rank)
                Sorted.AddItem(Actors(i));
    }
    Actors = Sorted;
    unguard;
}
