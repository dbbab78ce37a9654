/*
 * Checks which actor a trace or a point check in a level reports, and in which order. The level
 * itself takes part as LevelInfo, which stands for its walls and floor. The tests place actors and
 * a door in front of the wall of the fixture and compare the hits with their positions along the
 * line.
 */
#include "KvLevelFixture.h"

using testing::ElementsAre;

TEST_F(FLevelTest, ATraceMeetsActorsUpToTheFirstWall)
{
    AActor* Far = Add(FVector(-100, 200, 100), 20);
    AActor* Near = Add(FVector(-300, 200, 100), 20);
    Add(FVector(100, 200, 100), 20); // this actor is behind the wall
    const FVector Start(-500, 200, 100), End(500, 200, 100);
    // Far was added first, so the order of the hits comes from the distance.
    EXPECT_THAT(HitsAlong(Start, End), ElementsAre(Near, Far, LevelInfo));
    EXPECT_THAT(HitsAlong(FVector(-20, 200, 100), End), ElementsAre(LevelInfo));

    const FCheckResult* Hit = Level->MultiLineCheck(GMem, End, Start, FVector(0.f), 1, LevelInfo, 0);
    // Time is the fraction of the way from Start to End: a hit at X = -320 would have the time
    // 0.18.
    EXPECT_THAT(Start + (End - Start) * Hit->Time, IsNear(Hit->Location));
}

TEST_F(FLevelTest, ADoorFlushWithTheWallIsHitBeforeIt)
{
    // The front of the door is flush with the front of the wall, at X = -16. The second trace starts one unit
    // in front of the door.
    AMover* Door = AddDoor(FVector(0, 200, 100), FVector(48, 16, 64));
    const FVector End(100, 200, 100);
    EXPECT_EQ(HitsAlong(FVector(-200, 200, 100), End)[0], Door);
    EXPECT_EQ(HitsAlong(FVector(-17, 200, 100), End)[0], Door);
    const FCheckResult* Hit =
        Level->MultiLineCheck(GMem, End, FVector(-17, 200, 100), FVector(0.f), 1, LevelInfo, 0);
    // A hit may not be placed behind the start of the trace, even with only one unit of room.
    EXPECT_GE(Hit->Location.X, -17);
    EXPECT_GE(Hit->Time, 0);
}

TEST_F(FLevelTest, APointCheckTellsWhatIsNearest)
{
    AActor* Crate = Add(FVector(-300, 0, 30), 30);
    Crate->CollisionShape = COLLIDE_Box;
    const auto Check = [&](const FVector& Point, const FVector& Extent) -> AActor*
    {
        FCheckResult Hit;
        // SinglePointCheck returns true if the place is free.
        return Level->SinglePointCheck(Hit, Point, Extent, 0, LevelInfo, 1) ? nullptr : Hit.Actor;
    };
    EXPECT_EQ(Check(FVector(-300, 0, 200), FVector(10.f)), nullptr);
    // The crate reaches up to Z = 60 and the box down to 55, so they overlap.
    EXPECT_EQ(Check(FVector(-300, 0, 65), FVector(10.f)), Crate);
    EXPECT_EQ(Check(FVector(-300, 200, 5), FVector(10.f)), LevelInfo);
}

TEST_F(FLevelTest, ATraceStopsAtWhatItsFlagsName)
{
    AActor* Tracer = Add(FVector(-480, 200, 100), 20);
    AActor* Owner = Tracer->Owner = Add(FVector(-400, 200, 100), 20);
    AActor* Ghost = Add(FVector(-300, 200, 100), 20);
    AActor* Blocker = Add(FVector(-200, 200, 100), 20);
    Tracer->bBlockActors = Blocker->bBlockActors = Owner->bBlockActors = 1;
    AMover* Door = AddDoor(FVector(-100, 200, 100), FVector(48, 8, 64));
    const struct
    {
        DWORD Flags;
        // The tracer skips itself and its owner. Without a source, no actor counts as blocking, so
        // the trace goes on to the door.
        AActor *ForTracer, *ForNobody;
    } Cases[] = {
        {TRACE_Level, LevelInfo, LevelInfo},
        {TRACE_Movers | TRACE_Level, Door, Door},
        {TRACE_Blocking | TRACE_Movers, Blocker, Door},
        {TRACE_NonBlocking, Ghost, Tracer},
        {TRACE_ZoneInfos, nullptr, nullptr},
    };
    for (const auto& Case : Cases)
        for (AActor* Source : {Tracer, static_cast<AActor*>(nullptr)})
        {
            FCheckResult Hit;
            const UBOOL IsClear = Level->SingleLineCheck(Hit, Source, FVector(500, 200, 100),
                                                         FVector(-510, 200, 100), Case.Flags);
            EXPECT_EQ(Hit.Actor, Source ? Case.ForTracer : Case.ForNobody) << Case.Flags;
            EXPECT_EQ(IsClear, !Hit.Actor);
        }
}
