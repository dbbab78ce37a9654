// Tests the network of navigation points, and the routes that pawns find through it.

#include <queue>
#include <set>
#include "KvEngineTest.h"
#include "KvTestLevel.h"
#include "Path/KvPathBuilder.h"

using FRouteTest = FEngineTest;

static TArray<ANavigationPoint*> GetPoints(ULevel* Level)
{
    TArray<ANavigationPoint*> Points;
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (ANavigationPoint* Point = Cast<ANavigationPoint>(Level->Actors(i)))
            Points.AddItem(Point);
    return Points;
}

// Returns the cost of the cheapest route from Start to Goal, or -1 if there is none. Uses Dijkstra's
// algorithm, and assumes that the pawn can pass every edge. The test compares the engine's path search with
// this result.
static INT GetCost(ULevel* Level, ANavigationPoint* Start, const ANavigationPoint* Goal)
{
    std::map<ANavigationPoint*, INT> Costs = {{Start, 0}};
    std::priority_queue<std::pair<INT, ANavigationPoint*>> Open;
    for (Open.push({0, Start}); !Open.empty();)
    {
        const auto [Cost, Point] = Open.top();
        Open.pop();
        if (Point == Goal)
            return -Cost;
        for (const INT Edge : Point->OutPaths)
            if (Edge != INDEX_NONE)
            {
                auto* End = static_cast<ANavigationPoint*>(Level->ReachSpecs(Edge).End);
                const INT Next = -Cost + Level->ReachSpecs(Edge).Distance;
                if (!Costs.count(End) || Next < Costs[End])
                {
                    Costs[End] = Next;
                    Open.push({-Next, End});
                }
            }
    }
    return INDEX_NONE;
}

TEST_F(FRouteTest, FoundRoutesAreTheShortest)
{
    constexpr INT NumPoints = 400;
    FTestLevel Level(Engine);
    APawn* Pawn = Level.Spawn<APawn>(FVector(0, 0, 0));
    Pawn->bCanWalk = 1;
    appSRand(7);
    GIsEditor = 1;
    for (INT i = 0; i < NumPoints; i++)
        Level.Spawn<APathNode>(FVector(appFrand() * 20000, appFrand() * 20000, 0));
    GIsEditor = 0;
    const TArray<ANavigationPoint*> Points = GetPoints(Level.Get());
    for (INT i = 0; i < NumPoints; i++)
        for (INT j = 0; j < 4; j++)
            AddReachSpec(Level.Get(),
                         {.Distance = 1 + INT(appFrand() * 1000),
                          .Start = Points(i),
                          .End = Points(j ? INT(appFrand() * (NumPoints - 1)) : (i + 1) % NumPoints),
                          .CollisionRadius = 100,
                          .CollisionHeight = 100,
                          .ReachFlags = REACH_Walk,
                          .bPruned = 0});
    ListNavigationPoints(Level.Get());

    for (INT i = 0; i < 100; i++)
    {
        ANavigationPoint *Start = Points(i), *Goal = Points(NumPoints - 1 - i);
        Pawn->clearPaths();
        Start->bRouteEnd = 1;
        Start->EndPointDistance = 0;
        Goal->RouteWeight = 0;
        AActor* Found = nullptr;
        ASSERT_TRUE(Pawn->breadthPathFrom(Goal, Found, 0, REACH_Walk));
        EXPECT_EQ(Found, Start);
        EXPECT_EQ(Start->RouteWeight, GetCost(Level.Get(), Start, Goal));
        Pawn->SetRouteCache(Start);
        const ANavigationPoint* Step = Start;
        for (const AActor* Cached : Pawn->RouteCache)
        {
            EXPECT_EQ(Cached, Step);
            Step = Step ? Step->RouteLink : nullptr;
        }
    }
}

// Script can search without clearing the marks of the last search. Here, the last search has reached Neighbor from
// First. The next one finds shorter ways to both points, and must still visit Start.
TEST_F(FRouteTest, ASearchGoesOnWithTheMarksOfTheLastOne)
{
    FTestLevel Level(Engine);
    APawn* Pawn = Level.Spawn<APawn>(FVector(0, 0, 0));
    ANavigationPoint *First, *Neighbor, *Second, *Start;
    GIsEditor = 1;
    for (ANavigationPoint** Point : {&First, &Neighbor, &Second, &Start})
        *Point = Level.Spawn<APathNode>(FVector(0, 0, 0));
    GIsEditor = 0;
    const std::tuple<ANavigationPoint*, ANavigationPoint*, INT> Edges[] = {
        {Neighbor, First, 10}, {First, Second, 10}, {Start, Second, 15}};
    for (const auto& [From, To, Distance] : Edges)
        AddReachSpec(Level.Get(), {.Distance = Distance,
                                   .Start = From,
                                   .End = To,
                                   .CollisionRadius = 100,
                                   .CollisionHeight = 100,
                                   .ReachFlags = REACH_Walk,
                                   .bPruned = 0});
    ListNavigationPoints(Level.Get());
    Pawn->clearPaths();
    AActor* Found = nullptr;
    First->RouteWeight = 300;
    EXPECT_FALSE(Pawn->breadthPathFrom(First, Found, 0, REACH_Walk));
    Start->bRouteEnd = 1;
    Second->RouteWeight = 0;
    EXPECT_TRUE(Pawn->breadthPathFrom(Second, Found, 0, REACH_Walk));
}

TEST_F(FRouteTest, ABuildComesToAnEndAndLinksWhatCanBeWalked)
{
    APlayerStart* Start = nullptr;
    FTestLevel Level(Engine,
                     {TEXT("######"), TEXT("#....#"), TEXT("#....#"), TEXT("#.#A.#"), TEXT("######")});
    GIsEditor = 1;
    Start = Level.Spawn<APlayerStart>('A');
    EXPECT_GT(FPathBuilder().buildPaths(Level.Get()), 0);
    LinkPoints(Level.Get());
    GIsEditor = 0;
    EXPECT_GT(Level->ReachSpecs.Num(), 0);
    EXPECT_NE(Start->OutPaths[0], INDEX_NONE);
    for (INT i = 0; i < Level->ReachSpecs.Num(); i++)
    {
        const FReachSpec& Spec = Level->ReachSpecs(i);
        const auto Has = [&](const INT(&List)[16])
        { return std::count(std::begin(List), std::end(List), i); };
        EXPECT_EQ(Has(static_cast<ANavigationPoint*>(Spec.Start)->OutPaths), 1);
        EXPECT_EQ(Has(static_cast<ANavigationPoint*>(Spec.End)->InPaths), 1);
    }
}

// Returns the points to which a route leads from Start
static std::set<AActor*> GetJoined(ULevel* Level, AActor* Start)
{
    std::set<AActor*> Joined = {Start};
    // Each pass of this loop adds the points that are one edge away from a point in Joined. A route without
    // detours uses each edge at most once. So after as many passes as there are edges, Joined contains every
    // point that can be reached.
    for (INT i = 0; i < Level->ReachSpecs.Num(); i++)
        for (const FReachSpec& Spec : Level->ReachSpecs)
            if (Joined.contains(Spec.Start))
                Joined.insert(Spec.End);
    return Joined;
}

// The path builder must also connect rooms that its scout misses. The scout is a simulated pawn that follows
// the first wall that it meets. In most of these levels, this is the wall of a pillar, so the scout walks
// round the pillar in circles, and doesn't get to the other room. Nevertheless, there must be a route from
// the start to this room, and back.
TEST_F(FRouteTest, ABuildFindsRoomsBehindThatOfTheStart)
{
    const struct
    {
        const char* Obstacle;
        std::vector<std::u16string> Plan;
        FVector Offset; // of the start; in the level editor, actors snap to a grid of 16 units
    } Levels[] = {
        {"a corner",
         {TEXT("##########"), TEXT("#....#...#"), TEXT("#.A#.#...#"), TEXT("#....#.B.#"), TEXT("#....#...#"),
          TEXT("#........#"), TEXT("#........#"), TEXT("##########")},
         FVector(-16, -16, 0)},
        {"a narrow door",
         {TEXT("############"), TEXT("#.....#....#"), TEXT("#.A.#.#..B.#"), TEXT("#...#.#....#"),
          TEXT("#.....#....#"), TEXT("#..........#"), TEXT("#.....#....#"), TEXT("############")},
         FVector(16, 16, 0)},
        {"a low wall",
         {TEXT("############"), TEXT("#...66.#...#"), TEXT("#.A.66.#.B.#"), TEXT("#...66.....#"),
          TEXT("############")},
         FVector(0, 0, 0)},
        {"a river",
         {TEXT("############"), TEXT("#..~~~.#...#"), TEXT("#A.~~~.#.B.#"), TEXT("#..~~~.....#"),
          TEXT("############")},
         FVector(0, 0, 0)},
    };
    for (const auto& [Obstacle, Plan, Offset] : Levels)
    {
        FTestLevel Level(Engine, Plan);
        GIsEditor = 1;
        APlayerStart* Start = Level.Spawn<APlayerStart>('A');
        Start->Location += Offset;
        AActor* Far = Level.Spawn<APathNode>('B');
        FPathBuilder().buildPaths(Level.Get());
        LinkPoints(Level.Get());
        GIsEditor = 0;
        EXPECT_TRUE(GetJoined(Level.Get(), Start).contains(Far)) << Obstacle;
        EXPECT_TRUE(GetJoined(Level.Get(), Far).contains(Start)) << Obstacle;
    }
}

// The scout walks round a pillar, and would like to have a point a little beside the player's start.
TEST_F(FRouteTest, ABuildDoesNotMoveThePlayersStart)
{
    FTestLevel Level(Engine, {TEXT("#####"), TEXT("#.A.#"), TEXT("#.#.#"), TEXT("#...#"), TEXT("#####")});
    GIsEditor = 1;
    const APlayerStart* Start = Level.Spawn<APlayerStart>('A');
    const FVector Location = Start->Location;
    FPathBuilder().buildPaths(Level.Get());
    GIsEditor = 0;
    EXPECT_EQ(Start->Location, Location);
}

// Pawns can jump onto the tables, but no way leads on from there. Points on them would only make route searches slower.
TEST_F(FRouteTest, ABuildPlacesNoPointsOnTables)
{
    FTestLevel Level(Engine, {TEXT("#############"), TEXT("#.....#.....#"), TEXT("#A.55.#.55..#"),
                              TEXT("#...........#"), TEXT("#.....#.....#"), TEXT("###.#####.###"),
                              TEXT("#.....#.....#"), TEXT("#..55.#.55..#"), TEXT("#...........#"),
                              TEXT("#.....#.....#"), TEXT("#############")});
    GIsEditor = 1;
    Level.Spawn<APlayerStart>('A');
    EXPECT_GT(FPathBuilder().buildPaths(Level.Get()), 0);
    GIsEditor = 0;
    for (const ANavigationPoint* Point : GetPoints(Level.Get()))
        EXPECT_LT(Point->Location.Z, 60) << Point->Location.X << " " << Point->Location.Y;
}

// The corridors are hardly wider than a pawn, which can't take a step along an axis there.
TEST_F(FRouteTest, ABuildFindsNarrowCorridorsAtAnAngle)
{
    const struct
    {
        INT Yaw;
        FLOAT Width;
        FVector Location;
    } Corridors[] = {{8192, 56, FVector(414, 354, 0)}, {5461, 52, FVector(384, 384, 0)}};
    for (const auto& [Yaw, Width, Location] : Corridors)
    {
        FTestLevel Level(
            Engine,
            {TEXT("############"), TEXT("#....#######"), TEXT("#.A..#######"), TEXT("#....#######"),
             TEXT("#....#######"), TEXT("############"), TEXT("############"), TEXT("#######....#"),
             TEXT("#######..B.#"), TEXT("#######....#"), TEXT("#######....#"), TEXT("############")},
            [&](FTestLevel& Room)
            {
                ABrush* Corridor = Room.Cut(FVector(-180, -Width / 2, 0), FVector(180, Width / 2, 128));
                Corridor->Rotation.Yaw = Yaw;
                Corridor->Location = Location;
            });
        GIsEditor = 1;
        AActor *Start = Level.Spawn<APlayerStart>('A'), *Far = Level.Spawn<APathNode>('B');
        FPathBuilder().buildPaths(Level.Get());
        LinkPoints(Level.Get());
        GIsEditor = 0;
        EXPECT_TRUE(GetJoined(Level.Get(), Start).contains(Far)) << Yaw;
        EXPECT_TRUE(GetJoined(Level.Get(), Far).contains(Start)) << Yaw;
    }
}

// A point has room for 16 edges. These items are so close together that all of their shortest edges lead to
// each other.
TEST_F(FRouteTest, ARouteLeadsToAHeapOfItems)
{
    FTestLevel Level(Engine, {TEXT("########"), TEXT("#A.....#"), TEXT("########")});
    GIsEditor = 1;
    AActor* Start = Level.Spawn<APlayerStart>('A');
    GIsEditor = 0;
    TArray<AInventory*> Items;
    for (INT i = 0; i < 17; i++)
        Items.AddItem(Level.Spawn<AInventory>(FVector(360 + i % 5 * 8, 80 + i / 5 * 8, 30)));
    LinkPoints(Level.Get());
    const std::set<AActor*> Joined = GetJoined(Level.Get(), Start);
    for (const AInventory* Item : Items)
        EXPECT_TRUE(Joined.contains(Item->MarkerSpot));
}

// The player starts on a pedestal in a hall. An item is in a pit of the hall, from which no way leads back.
TEST_F(FRouteTest, AHallBetweenAPedestalAndAPitHasPaths)
{
    FTestLevel Level(Engine,
                     {TEXT("############"), TEXT("#..........#"), TEXT("#..........#"), TEXT("############")},
                     [](FTestLevel& Room)
                     {
                         Room.Fill(FVector(200, 100, 0), FVector(248, 148, 56));
                         Room.Cut(FVector(600, 64, -100), FVector(704, 192, 8));
                         Room.Spawn<APlayerStart>(FVector(224, 124, 98));
                         Room.Spawn<AInventory>(FVector(650, 128, -70));
                     });
    GIsEditor = 1;
    PlacePoints(Level.Get());
    GIsEditor = 0;
    const TArray<ANavigationPoint*> Points = GetPoints(Level.Get());
    EXPECT_TRUE(std::any_of(Points.begin(), Points.end(),
                            [](const ANavigationPoint* Point)
                            { return Point->Location.X < 600 && std::fabs(Point->Location.Z - 40) < 20; }));
}

// The only way from the player's start into the hall is a fall of 700 units.
TEST_F(FRouteTest, AHallFarBelowTheStartHasPaths)
{
    FTestLevel Level(Engine, {TEXT("########"), TEXT("#......#"), TEXT("#......#"), TEXT("########")},
                     [](FTestLevel& Room)
                     {
                         Room.Cut(FVector(320, 64, -700), FVector(448, 192, 0));
                         Room.Cut(FVector(320, 64, -700), FVector(1000, 600, -560));
                         Room.Spawn<APlayerStart>(FVector(100, 100, 42));
                     });
    GIsEditor = 1;
    PlacePoints(Level.Get());
    GIsEditor = 0;
    const TArray<ANavigationPoint*> Points = GetPoints(Level.Get());
    EXPECT_TRUE(std::any_of(Points.begin(), Points.end(),
                            [](const ANavigationPoint* Point) { return Point->Location.Z < -600; }));
}

// The bridge lies over a pit, and is a mover.
TEST_F(FRouteTest, ARouteLeadsOverAMovableBridge)
{
    FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A......B#"), TEXT("##########")},
                     [](FTestLevel& Room)
                     {
                         Room.Spawn<APathNode>('A');
                         Room.Spawn<APathNode>('B');
                         Room.Cut(FVector(192, 64, -300), FVector(448, 128, 8));
                         Room.AddMover(FVector(320, 96, -6), FVector(130, 30, 6));
                     });
    LinkPoints(Level.Get());
    const TArray<ANavigationPoint*> Points = GetPoints(Level.Get());
    EXPECT_TRUE(GetJoined(Level.Get(), Points(0)).contains(Points(1)));
}

// The lift stands below, where pawns could also walk straight to the point A. When it is above, they would run off a roof.
TEST_F(FRouteTest, PawnsLeaveALiftAtItsExits)
{
    FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A..B....#"), TEXT("##########")});
    GIsEditor = 1;
    Level.Spawn<APathNode>('A');
    ALiftExit* Exit = Level.Spawn<ALiftExit>('B');
    ALiftCenter* Center = Level.Spawn<ALiftCenter>(FVector(480, 96, 42));
    Center->LiftTag = Exit->LiftTag = FName(TEXT("Lift"));
    LinkPoints(Level.Get());
    GIsEditor = 0;
    std::set<AActor*> Ends;
    for (const INT Edge : Center->OutPaths)
        if (Edge != INDEX_NONE)
            Ends.insert(Level->ReachSpecs(Edge).End);
    EXPECT_EQ(Ends, std::set<AActor*>{Exit});
}

static const TCHAR* Hunter = TEXT(R"(class Hunter expands Pawn;
Actor Prey;
auto state Hunting
{
Begin:
    SetPhysics(PHYS_Walking);
Again:
    Sleep(0);
    if (actorReachable(Prey))
        MoveToward(Prey);
    else
        MoveToward(FindPathToward(Prey));
    goto Again;
}
default
{
    bCanWalk=true
    MaxStepHeight=25
    CollisionRadius=18
    CollisionHeight=39
}
)");

TEST_F(FRouteTest, APawnGoesRoundTheCorner)
{
    FTestLevel Level(
        Engine,
        {TEXT("##########"), TEXT("#A.....C.#"), TEXT("#######..#"), TEXT("#B.....D.#"), TEXT("##########")},
        [](FTestLevel& Room)
        {
            for (const char16_t Letter : {'A', 'C', 'D', 'B'})
                Room.Spawn<APathNode>(Letter);
        });
    GIsEditor = 1;
    LinkPoints(Level.Get());
    GIsEditor = 0;
    APawn *Pawn = Level.Spawn<APawn>('A', MakeClass(Hunter)), *Prey = Level.Spawn<APawn>('B');
    Prey->SetCollision(0, 0, 0);
    Field<AActor*>(Pawn, TEXT("Prey")) = Prey;
    Level.Run(6, 1 / 30.f);
    EXPECT_LT((Pawn->Location - Prey->Location).Size2D(), 80);
}

TEST_F(FRouteTest, APawnClimbsOutOfTheWater)
{
    FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A..~~..B#"), TEXT("##########")});
    APawn *Pawn = Level.Spawn<APawn>('A', MakeClass(Hunter)), *Prey = Level.Spawn<APawn>('B');
    Prey->SetCollision(0, 0, 0);
    Field<AActor*>(Pawn, TEXT("Prey")) = Prey;
    Level.Run(6, 1 / 30.f);
    EXPECT_LT((Pawn->Location - Prey->Location).Size(), 80);
}

// The level has many points, but only two near the prowler's home.
TEST_F(FRouteTest, AProwlerRoamsInALargeLevel)
{
    UClass* Prowler =
        FindObject<UClass>(UObject::LoadPackage(nullptr, TEXT("VGame"), LOAD_Fatal), TEXT("Prowler"));
    FTestLevel Level(
        Engine, {TEXT("####################"), TEXT("#A.................#"), TEXT("####################")});
    GIsEditor = 1;
    for (INT i = 0; i < 100; i++)
        Level.Spawn<APathNode>(FVector(i < 2 ? 96 + 120 * i : 500 + 6 * i, 96, 42));
    LinkPoints(Level.Get());
    GIsEditor = 0;
    appSRand(1);
    const APawn* Pawn = Level.Spawn<APawn>('A', Prowler);
    const FVector Home = Pawn->Location;
    FLOAT Farthest = 0;
    for (INT i = 0; i < 100; i++)
    {
        Level.Run(0.1f, 1 / 30.f);
        Farthest = Max(Farthest, (Pawn->Location - Home).Size2D());
    }
    EXPECT_GT(Farthest, 80);
}

TEST_F(FRouteTest, ItemsAreFetchedUnlessThePawnTouchesThem)
{
    UClass* Snack = MakeClass(TEXT(R"(class Snack expands Inventory;
float BotDesireability(Pawn Bot)
{
    return 1;
}
default
{
    bCollideActors=true
    DesireabilityLimit=1
}
)"));
    FTestLevel Level(Engine, {TEXT("########"), TEXT("#A....B#"), TEXT("########")});
    const AInventory *Near = Level.Spawn<AInventory>('A', Snack), *Far = Level.Spawn<AInventory>('B', Snack);
    LinkPoints(Level.Get());
    APawn* Pawn = Level.Spawn<APawn>(Level.GetPlace('A') + FVector(100, 0, 42));
    Pawn->SetCollisionSize(18, 39);
    Pawn->SetCollision(1, 0, 0);
    Pawn->Physics = PHYS_Walking;
    Pawn->bCanWalk = Pawn->bCanJump = 1;
    Pawn->MaxStepHeight = 25;
    for (const auto& [Distance, Item] : {std::pair(44, Near), std::pair(5, Far)})
    {
        ASSERT_TRUE(Level->FarMoveActor(Pawn, Level.GetPlace('A') + FVector(Distance, 0, 42)));
        AActor* Path = nullptr;
        EXPECT_GT(Pawn->findPathTowardBestInventory(Path, 1, 0, 1), 0.001f);
        EXPECT_EQ(Path, Item->MarkerSpot);
    }
}

// From point 0, edges lead to the dead end 1 and to 2, and from there to 3. No edge leads to point 4.
TEST_F(FRouteTest, ASearchByNameReturnsTheFirstStep)
{
    FTestLevel Level(Engine);
    GIsEditor = 1;
    ANavigationPoint* Points[5];
    for (ANavigationPoint*& Point : Points)
        Point = Level.Spawn<APathNode>(FVector(0, 0, 0));
    GIsEditor = 0;
    for (const auto& [Start, End] : {std::pair(0, 1), std::pair(1, 0), std::pair(0, 2), std::pair(2, 3)})
    {
        FReachSpec Spec = {};
        Spec.Start = Points[Start];
        Spec.End = Points[End];
        AddReachSpec(Level.Get(), Spec);
    }
    APawn* Pawn = Level.Spawn<APawn>(FVector(0, 0, 0));
    const auto Find = [&](INT Goal)
    {
        ANavigationPoint* Path = Points[0];
        Pawn->findPath(Path, Points[0], Points[Goal]->GetFName());
        return Path;
    };
    EXPECT_EQ(Find(1), Points[1]);
    EXPECT_EQ(Find(3), Points[2]);
    EXPECT_EQ(Find(4), nullptr);
}

// Deleting a navigation point in the editor leaves edges without an end point. Loading removes only those.
TEST_F(FRouteTest, ADamagedNetworkLosesOnlyWhatIsDamaged)
{
    FTestLevel Level(Engine, {TEXT("######"), TEXT("#A..B#"), TEXT("######")},
                     [](FTestLevel& Room)
                     {
                         Room.Spawn<APathNode>('A');
                         Room.Spawn<APathNode>('B');
                     });
    ANavigationPoint*& First = Level->GetLevelInfo()->NavigationPointList;
    const auto CountEdgesAfter = [&](auto Damage)
    {
        LinkPoints(Level.Get());
        Damage();
        Level->PostLoad();
        INT NumPoints = 0;
        for (const ANavigationPoint* Point = First; Point && NumPoints < 3;
             Point = Point->NextNavPoint, NumPoints++)
            for (const INT Edge : Point->OutPaths)
                EXPECT_TRUE(Edge == INDEX_NONE || Level->ReachSpecs(Edge).Start == Point);
        EXPECT_EQ(NumPoints, 2);
        return Level->ReachSpecs.Num();
    };
    EXPECT_EQ(CountEdgesAfter([&] { First->OutPaths[1] = 7; }), 2);
    EXPECT_EQ(CountEdgesAfter([&] { Level->ReachSpecs(0).End = Level->GetLevelInfo(); }), 1);
    EXPECT_EQ(CountEdgesAfter([&] { First->NextNavPoint->NextNavPoint = First; }), 2);
    EXPECT_EQ(CountEdgesAfter([&] { First->NextNavPoint = nullptr; }), 2);
}

// The author can clear bNoDelete for a navigation point, and script can then destroy it. The others are still joined.
TEST_F(FRouteTest, ARouteLeadsPastADestroyedPoint)
{
    ANavigationPoint* Middle = nullptr;
    FTestLevel Level(Engine, {TEXT("############"), TEXT("#A...B....C#"), TEXT("############")},
                     [&](FTestLevel& Room)
                     {
                         Room.Spawn<APathNode>('A');
                         Middle = Room.Spawn<APathNode>('B');
                         Room.Spawn<APathNode>('C');
                     });
    LinkPoints(Level.Get());
    Middle->bNoDelete = 0;
    EXPECT_TRUE(Level->DestroyActor(Middle));
    Level->CleanupDestroyed(1);
    const ANavigationPoint* First = Level->GetLevelInfo()->NavigationPointList;
    ASSERT_TRUE(First && First->NextNavPoint);
    EXPECT_EQ(Level->ReachSpecs.Num(), 2);
    EXPECT_EQ(Level->ReachSpecs(First->OutPaths[0]).End, First->NextNavPoint);
}
