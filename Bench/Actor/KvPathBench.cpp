// Measures route searches in a network of five thousand points, compared with a graph library. Also measures
// the sight and reachability tests of two hundred pawns.

#include <benchmark/benchmark.h>
#include <boost/graph/adjacency_list.hpp>
#include <boost/graph/astar_search.hpp>
#include "Host/KvProgram.h"
#include "KvBenchEngine.h"
#include "KvTestLevel.h"
#include "Path/KvPathBuilder.h"

constexpr INT NumPoints = 5000, NumEdges = 4, NumPawns = 200;

using FGraph = boost::adjacency_list<boost::vecS, boost::vecS, boost::directedS, boost::no_property,
                                     boost::property<boost::edge_weight_t, INT>>;

// Makes the same random network for the engine and for the graph library. Each point is connected to the next
// one and to three others near it.
class FNetwork
{
public:
    explicit FNetwork(ULevel* Level) : Graph(NumPoints)
    {
        appSRand(5);
        GIsEditor = 1;
        for (INT i = 0; i < NumPoints; i++)
        {
            const FVector Point(100.f * (i % 70), 100.f * (i / 70), 0);
            Points.push_back(static_cast<ANavigationPoint*>(
                Level->SpawnActor(APathNode::StaticClass(), NAME_None, nullptr, nullptr, Point)));
        }
        GIsEditor = 0;
        FPathBuilder().undefinePaths(Level);
        for (INT i = 0; i < NumPoints; i++)
            for (INT j = 0; j < NumEdges; j++)
                Add(Level, i, (i + (j ? 1 + INT(appFrand() * 140) : 1)) % NumPoints,
                    50 + INT(appFrand() * 300));
        ListNavigationPoints(Level);
    }

    std::vector<ANavigationPoint*> Points;
    // The same network in the form that the C++ graph library needs. The benchmark compares the engine with
    // this library. Each edge points in the opposite direction, because the engine searches from the goal
    // back to the start.
    FGraph Graph;

private:
    void Add(ULevel* Level, INT Start, INT End, INT Distance)
    {
        if (AddReachSpec(Level, {.Distance = Distance,
                                 .Start = Points[Start],
                                 .End = Points[End],
                                 .CollisionRadius = 100,
                                 .CollisionHeight = 100,
                                 .ReachFlags = REACH_Walk,
                                 .bPruned = 0}))
            boost::add_edge(End, Start, Distance, Graph);
    }
};

// Returns the start and the goal of a route, as indices of the network's points. The start is 700 points
// before the goal. On a longer route, the engine's search would fail: it gives up after it has visited 1000
// points.
static std::pair<INT, INT> PickRoute(INT Turn)
{
    const INT Goal = Turn * 7919 % NumPoints;
    return {(Goal + NumPoints - 700) % NumPoints, Goal};
}

static void FindRoute(benchmark::State& State)
{
    FBenchEngine Engine;
    FTestLevel Level(Engine);
    const FNetwork Network(Level.Get());
    APawn* Pawn = Level.Spawn<APawn>(FVector(0, 0, 500));
    INT Turn = 0;
    for (auto _ : State)
    {
        const auto [Start, Goal] = PickRoute(Turn++);
        // Resets the marks that the last route search has left on the points. The timer is stopped meanwhile,
        // because the benchmark compares only the search itself with the C++ graph library. That library
        // resets its marks faster, as they are in one block of memory.
        State.PauseTiming();
        Pawn->clearPaths();
        Network.Points[Start]->bRouteEnd = 1;
        Network.Points[Start]->EndPointDistance = 0;
        Network.Points[Goal]->RouteWeight = 0;
        State.ResumeTiming();
        AActor* Found;
        benchmark::DoNotOptimize(Pawn->breadthPathFrom(Network.Points[Goal], Found, 0, REACH_Walk));
    }
}
BENCHMARK(FindRoute)->Unit(benchmark::kMicrosecond);

static void FindRoutePlain(benchmark::State& State)
{
    struct FFound
    {
    };
    struct FStop : boost::default_astar_visitor
    {
        explicit FStop(INT InGoal) : Goal(InGoal) {}
        void examine_vertex(INT Point, const FGraph&) const
        {
            if (Point == Goal)
                throw FFound();
        }
        INT Goal;
    };
    FBenchEngine Engine;
    FTestLevel Level(Engine);
    const FNetwork Network(Level.Get());
    std::vector<INT> Previous(NumPoints), Costs(NumPoints);
    INT Turn = 0;
    for (auto _ : State)
    {
        const auto [Start, Goal] = PickRoute(Turn++);
        try
        {
            boost::astar_search(
                Network.Graph, Goal, [](INT) { return 0; },
                boost::predecessor_map(Previous.data()).distance_map(Costs.data()).visitor(FStop(Start)));
        }
        catch (FFound)
        {
        }
        benchmark::DoNotOptimize(Costs.data());
    }
}
BENCHMARK(FindRoutePlain)->Unit(benchmark::kMicrosecond);

// Measures what 200 pawns that watch for the same player cost in one frame. In each frame, every pawn tests
// whether it can see the player. Once a second, each pawn also searches a route to the player, and tests
// whether it can reach him directly. So only about one pawn in sixty does this in a frame.
static void ThinkForAFrame(benchmark::State& State)
{
    std::vector<std::u16string> Plan(40, std::u16string(40, u'.'));
    for (INT i = 0; i < 40; i++)
        Plan[0][i] = Plan[39][i] = Plan[i][0] = Plan[i][39] = u'#';
    for (INT i = 0; i < 300; i++)
        Plan[2 + i * 7 % 36][2 + i * 5 % 36] = u'#';
    FBenchEngine Engine;
    FTestLevel Level(Engine, Plan,
                     [](FTestLevel& Hall)
                     {
                         for (INT i = 0; i < 100; i++)
                             Hall.Spawn<APathNode>(FVector(160 + i % 10 * 230, 160 + i / 10 * 230, 41));
                     });
    LinkPoints(Level.Get());
    appSRand(5);
    std::vector<APawn*> Pawns;
    for (INT i = 0; INT(Pawns.size()) < NumPawns && i < 10000; i++)
        if (AActor* Pawn = Level->SpawnActor(APawn::StaticClass(), NAME_None, nullptr, nullptr,
                                             FVector(appFrand(100, 2400), appFrand(100, 2400), 60)))
        {
            Pawns.push_back(static_cast<APawn*>(Pawn));
            Pawns.back()->Physics = PHYS_Walking;
            // Otherwise, all route searches fail.
            Pawns.back()->bCanWalk = 1;
            Pawns.back()->SetCollisionSize(18, 39);
        }
    APawn* Player = Pawns[0];
    INT Turn = 0;
    for (auto _ : State)
    {
        for (APawn* Pawn : Pawns)
            benchmark::DoNotOptimize(Pawn->LineOfSightTo(Player, 1));
        for (INT i = 0; i < NumPawns / 60 + 1; i++)
        {
            APawn* Pawn = Pawns[Turn++ % Pawns.size()];
            AActor* Path;
            benchmark::DoNotOptimize(Pawn->findPathToward(Player, 0, Path, 1));
            benchmark::DoNotOptimize(Pawn->pointReachable(Player->Location, 1));
        }
    }
}
BENCHMARK(ThinkForAFrame)->Unit(benchmark::kMicrosecond);
