// What a level's world and actors answer to points, lines and boxes.

#include <algorithm>
#include "Engine.h"

// ---- Points ------------------------------------------------------------------------------------------------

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

// ---- Lines -------------------------------------------------------------------------------------------------

// A mover that lies flush with a wall counts as standing in front of it.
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

    // Behind the world's first hit only movers that are sunk into it can matter.
    FLOAT Fraction = 1.f;
    UBOOL bOnlyMovers = !bCheckActors;
    guard(CheckWithLevel);
    if (LevelInfo && !Model->LineCheck(Hits[0], nullptr, End, Start, Extent, NodeFlags))
    {
        Hits[0].Actor = LevelInfo;
        NumHits = 1;
        const FLOAT Distance = (Hits[0].Location - Start).Size();
        Fraction = Min(1.f, Hits[0].Time * (Distance + 5.f) / (Distance + 0.0001f));
        End = Start + (End - Start) * Fraction;
        bOnlyMovers |= Hits[0].Time < 0.01f && Distance < 30.f;
    }
    unguard;

    guard(CheckWithActors);
    const UBOOL HitWorld = NumHits;
    if ((bCheckActors || LevelInfo) && Hash)
        for (const FCheckResult* Hit = Hash->ActorLineCheck(Mem, End, Start, Extent, NodeFlags);
             Hit && NumHits < MaxHits; Hit = Hit->Next)
        {
            const UBOOL IsMover = Hit->Actor->IsA(AMover::StaticClass());
            if (bOnlyMovers && !IsMover)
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

// Whether a trace stops at what it hit.
static UBOOL StopsTrace(const FCheckResult& Hit, AActor* SourceActor, DWORD TraceFlags)
{
    for (const AActor* Owner = SourceActor; Owner; Owner = Owner->Owner)
        if (Owner == Hit.Actor)
            return 0;
    if (Hit.Actor->IsA(ALevelInfo::StaticClass()))
        return (TraceFlags & TRACE_Level) != 0;
    if (Hit.Actor->IsA(AMover::StaticClass()))
        return (TraceFlags & TRACE_Movers) != 0;
    if (Hit.Actor->IsA(AZoneInfo::StaticClass()))
        return (TraceFlags & TRACE_ZoneInfos) != 0;
    return (TraceFlags &
            (SourceActor && SourceActor->IsBlockedBy(Hit.Actor) ? TRACE_Blocking : TRACE_Others)) != 0;
}

UBOOL ULevel::SingleLineCheck(FCheckResult& Hit, AActor* SourceActor, const FVector& End,
                              const FVector& Start, DWORD TraceFlags, FVector Extent, BYTE NodeFlags)
{
    guard(ULevel::Trace);
    const FMemScope Memory(GMem);
    const UBOOL bCheckActors =
        (TraceFlags & (TRACE_Blocking | TRACE_Movers | TRACE_Level | TRACE_Others)) != 0;
    ALevelInfo* LevelInfo = TraceFlags & TRACE_Level ? GetLevelInfo() : nullptr;
    for (const FCheckResult* Result =
             MultiLineCheck(GMem, End, Start, Extent, bCheckActors, LevelInfo, NodeFlags);
         Result; Result = Result->Next)
        if (StopsTrace(*Result, SourceActor, TraceFlags))
        {
            Hit = *Result;
            return 0;
        }
    Hit.Time = 1.f;
    Hit.Actor = nullptr;
    return 1;
    unguard;
}
