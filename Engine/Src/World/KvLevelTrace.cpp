// Point, line and box checks against a level's geometry and actors.

#include <algorithm>
#include "Engine.h"

// ---- Point checks ------------------------------------------------------------------------------------------

FCheckResult* ULevel::MultiPointCheck(FMemStack& Mem, FVector Location, FVector Extent, DWORD ExtraNodeFlags,
                                      ALevelInfo* LevelInfo, UBOOL bCheckActors)
{
    guard(ULevel::MultiPointCheck);
    FCheckResult* Result = nullptr;
    if (bCheckActors && Hash)
        Result = Hash->ActorPointCheck(Mem, Location, Extent, ExtraNodeFlags);
    FCheckResult WorldHit(1.f, Result);
    if (LevelInfo && !Model->PointCheck(WorldHit, nullptr, Location, Extent, ExtraNodeFlags))
    {
        WorldHit.Actor = LevelInfo;
        Result = new (Mem) FCheckResult(WorldHit);
    }
    return Result;
    unguard;
}

UBOOL ULevel::SinglePointCheck(FCheckResult& Hit, FVector Location, FVector Extent, DWORD ExtraNodeFlags,
                               ALevelInfo* LevelInfo, UBOOL bCheckActors)
{
    guard(ULevel::SinglePointCheck);
    const FMemScope Memory(GMem);
    const FCheckResult* Nearest =
        MultiPointCheck(GMem, Location, Extent, ExtraNodeFlags, LevelInfo, bCheckActors);
    if (!Nearest)
        return 1;
    const auto DistanceOf = [&](const FCheckResult* Result)
    { return (Result->Location - Location).SizeSquared(); };
    for (const FCheckResult* Result = Nearest->Next; Result; Result = Result->Next)
        if (DistanceOf(Result) < DistanceOf(Nearest))
            Nearest = Result;
    Hit = *Nearest;
    return 0;
    unguard;
}

// ---- Line checks -------------------------------------------------------------------------------------------

// If a mover is flush with a wall, the trace hits both at almost the same place. Moves the mover's hit to two
// units in front of the wall's hit, so that it comes first.
static void PutBeforeWall(FCheckResult& Hit, const FCheckResult& Wall, const FVector& Start,
                          const FVector& End)
{
    if ((Hit.Normal | Wall.Normal) < 0.999f || (Hit.Location - Wall.Location).SizeSquared() > 2.f * 2.f)
        return;
    const FVector Delta = End - Start;
    const FLOAT Length = Delta.Size(), Distance = Max((Wall.Location - Start).Size() - 2.f, 0.f);
    Hit.Location = Start + Delta.SafeNormal() * Distance;
    Hit.Time = Length > 0.f ? Distance / Length : 0.f;
}

FCheckResult* ULevel::MultiLineCheck(FMemStack& Mem, FVector End, FVector Start, FVector Extent,
                                     UBOOL bCheckActors, ALevelInfo* LevelInfo, BYTE NodeFlags)
{
    guard(ULevel::MultiLineCheck);
    constexpr INT MaxHits = 64;
    FCheckResult Hits[MaxHits];
    INT NumHits = 0;

    // The trace ends five units behind the first hit on the world, so that it still finds movers that are
    // sunk into the wall.
    FLOAT Fraction = 1.f;
    UBOOL HitsOnlyMovers = !bCheckActors;
    guard(CheckWithLevel);
    if (LevelInfo && !Model->LineCheck(Hits[0], nullptr, End, Start, Extent, NodeFlags))
    {
        Hits[0].Actor = LevelInfo;
        NumHits = 1;
        const FLOAT Distance = (Hits[0].Location - Start).Size();
        Fraction = Min(1.f, Hits[0].Time * (Distance + 5.f) / (Distance + 0.0001f));
        End = Start + (End - Start) * Fraction;
        HitsOnlyMovers |= Hits[0].Time < 0.01f && Distance < 30.f;
    }
    unguard;

    guard(CheckWithActors);
    const UBOOL HitWorld = NumHits;
    if ((bCheckActors || LevelInfo) && Hash)
        for (const FCheckResult* Hit = Hash->ActorLineCheck(Mem, End, Start, Extent, NodeFlags);
             Hit && NumHits < MaxHits; Hit = Hit->Next)
        {
            const UBOOL IsMover = Hit->Actor->IsA(AMover::StaticClass());
            if (HitsOnlyMovers && !IsMover)
                continue;
            Hits[NumHits] = *Hit;
            if (HitWorld && IsMover)
                PutBeforeWall(Hits[NumHits], Hits[0], Start, End);
            Hits[NumHits++].Time *= Fraction;
        }
    unguard;

    if (!NumHits)
        return nullptr;
    std::stable_sort(Hits, Hits + NumHits,
                     [](const FCheckResult& A, const FCheckResult& B) { return A.Time < B.Time; });
    FCheckResult* Result = new (Mem) FCheckResult[NumHits];
    for (INT i = 0; i < NumHits; i++)
    {
        Result[i] = Hits[i];
        Result[i].Next = i + 1 < NumHits ? &Result[i + 1] : nullptr;
    }
    return Result;
    unguard;
}

// Returns whether this hit stops the trace. TraceFlags tells which kinds of actors stop it. The source actor
// and its owners never stop it.
static UBOOL StopsTrace(const FCheckResult& Hit, AActor* SourceActor, DWORD TraceFlags)
{
    if (SourceActor && SourceActor->IsOwnedBy(Hit.Actor))
        return 0;
    if (Hit.Actor->IsA(ALevelInfo::StaticClass()))
        return (TraceFlags & TRACE_Level) != 0;
    if (Hit.Actor->IsA(AMover::StaticClass()))
        return (TraceFlags & TRACE_Movers) != 0;
    if (Hit.Actor->IsA(AZoneInfo::StaticClass()))
        return (TraceFlags & TRACE_ZoneInfos) != 0;
    return (TraceFlags &
            (SourceActor && SourceActor->IsBlockedBy(Hit.Actor) ? TRACE_Blocking : TRACE_NonBlocking)) != 0;
}

// Finds the first obstacle on a line. TraceFlags tells which kinds of hits count as obstacles. Returns null
// if there is none. The line check has also found the hits behind this obstacle: the member Next of the
// result leads to them.
static const FCheckResult* FindStop(ULevel* Level, FMemStack& Mem, AActor* SourceActor, const FVector& End,
                                    const FVector& Start, DWORD TraceFlags, const FVector& Extent,
                                    BYTE NodeFlags)
{
    const UBOOL ChecksActors =
        (TraceFlags & (TRACE_Blocking | TRACE_Movers | TRACE_Level | TRACE_NonBlocking)) != 0;
    ALevelInfo* LevelInfo = TraceFlags & TRACE_Level ? Level->GetLevelInfo() : nullptr;
    const FCheckResult* Result =
        Level->MultiLineCheck(Mem, End, Start, Extent, ChecksActors, LevelInfo, NodeFlags);
    while (Result && !StopsTrace(*Result, SourceActor, TraceFlags))
        Result = Result->Next;
    return Result;
}

static void SetNoHit(FCheckResult& Hit)
{
    Hit.Time = 1.f;
    Hit.Actor = nullptr;
}

UBOOL ULevel::SingleLineCheck(FCheckResult& Hit, AActor* SourceActor, const FVector& End,
                              const FVector& Start, DWORD TraceFlags, FVector Extent, BYTE NodeFlags)
{
    guard(ULevel::Trace);
    const FMemScope Memory(GMem);
    if (const FCheckResult* Stop =
            FindStop(this, GMem, SourceActor, End, Start, TraceFlags, Extent, NodeFlags))
    {
        Hit = *Stop;
        return 0;
    }
    SetNoHit(Hit);
    return 1;
    unguard;
}

// ---- Visibility traces -------------------------------------------------------------------------------------

enum EHitAnswer
{
    HIT_Pass,
    // Ignores this hit and all other hits that the same line check has found behind it. TraceVisible needs
    // this if the line begins in solid space, where nothing is visible. The trace then continues with a new
    // line check, which begins 16 units behind the first hit of the old one.
    HIT_SkipLineCheck,
    HIT_Take,
};

// Continues the trace behind each hit until the function FilterHit accepts one.
template<class T>
static void TraceFiltered(ULevel* Level, const FVector& Dir, FCheckResult& Hit, AActor* SourceActor,
                          const FVector& Start, DWORD TraceFlags, INT Dist, UBOOL IsRounded, T FilterHit)
{
    constexpr FLOAT Step = 16.f;
    const FVector End = Start + Dir * FLOAT(Dist);
    SetNoHit(Hit);
    for (FVector Point = Start; !Dir.IsZero();)
    {
        const FLOAT DistanceTraced = (Point - Start).Size();
        const FMemScope Memory(GMem);
        const FCheckResult* First =
            (IsRounded ? appRound(DistanceTraced) : DistanceTraced) >= Dist
                ? nullptr
                : FindStop(Level, GMem, SourceActor, End, Point, TraceFlags, FVector(0, 0, 0), 0);
        if (!First)
            return;
        for (const FCheckResult* Result = First; Result; Result = Result->Next)
        {
            const EHitAnswer Answer =
                SourceActor && SourceActor->IsOwnedBy(Result->Actor) ? HIT_Pass : FilterHit(*Result);
            if (Answer == HIT_Take)
            {
                Hit = *Result;
                Hit.Next = nullptr;
                return;
            }
            if (Answer == HIT_SkipLineCheck)
                break;
        }
        Point = First->Location + Dir * Step;
    }
}

void ULevel::TraceVisible(FVector& Dir, FCheckResult& Hit, AActor* SourceActor, FVector Start,
                          DWORD TraceFlags, INT Dist)
{
    guard(ULevel::TraceVisible);
    checktext(SourceActor, "SourceActor");
    APlayerPawn* Player = Cast<APlayerPawn>(SourceActor);
    const auto FilterHit = [&](const FCheckResult& Result)
    {
        INT Zone = Result.Actor->Region.ZoneNumber;
        if (Result.Actor->IsA(ALevelInfo::StaticClass()))
        {
            if (!Result.Item)
                return HIT_SkipLineCheck;
            const auto& Nodes = Result.Actor->XLevel->Model->Nodes;
            Zone = Nodes.IsValidIndex(Result.Item) ? Nodes(Result.Item).iZone[1] : 0;
        }
        return !Player || Player->IsZoneVisible(Zone) ? HIT_Take : HIT_Pass;
    };
    TraceFiltered(this, Dir, Hit, SourceActor, Start, TraceFlags, Dist, 1, FilterHit);
    unguard;
}

void ULevel::TraceVisibleObjects(UClass* Class, FVector& Dir, FCheckResult& Hit, AActor* SourceActor,
                                 FVector Start, DWORD TraceFlags, INT Dist)
{
    guard(ULevel::TraceVisibleObjects);
    APlayerPawn* Player = Cast<APlayerPawn>(SourceActor);
    const auto FilterHit = [&](const FCheckResult& Result)
    {
        return Result.Actor->IsA(Class) && (!Player || Player->IsZoneVisible(Result.Actor->Region.ZoneNumber))
                   ? HIT_Take
                   : HIT_Pass;
    };
    TraceFiltered(this, Dir, Hit, SourceActor, Start, TraceFlags, Dist, 0, FilterHit);
    unguard;
}
