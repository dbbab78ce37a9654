// Measures how fast a level is built. Also measures line traces and box sweeps, which find the first wall
// that a moving point or a moving box hits. For comparison, a physics library does the same traces and sweeps
// with the same polygons.

#include <memory>
#include <benchmark/benchmark.h>
#include <btBulletCollisionCommon.h>
#include "KvLevelBuilder.h"

// ---- Level building ----------------------------------------------------------------------------------------

// Makes a hall with pillars in rows of 32. Some pillars are rotated.
static TArray<FBuildBrush> MakeHall(INT NumPillars)
{
    TArray<FBuildBrush> Brushes;
    // The hall must be the first brush, because it carves out the space in which the pillars then
    // stand.
    Brushes.AddItem({MakeBox(FVector(-4096, -4096, 0), FVector(4096, 4096, 512)), BRUSH_Subtract});
    // The fixed seed makes each call produce the same pillars, so runs can be compared.
    appSRand(1);
    for (INT i = 0; i < NumPillars; i++)
    {
        TArray<FPoly> Polys = MakeBox(FVector(-32, -32, 0), FVector(32, 32, appFrand(32, 512)));
        // Pillars are 250 units apart and shifted by up to 100, so their centres stay at least 150
        // apart. A rotated pillar is at most about 91 wide, so pillars never touch. The last
        // column starts at 3850 and stays within the hall's wall at 4096.
        const FVector Point(250 * (i % 32) - 3900 + appFrand(0, 100),
                            250 * (i / 32) - 3900 + appFrand(0, 100), 0);
        // Each fourth pillar (0, 4, 8 and so on) gets a random yaw. Its walls then usually aren't
        // parallel to the axes, unlike those of the other pillars.
        const FCoords World = GMath.UnitCoords * FRotator(0, i % 4 ? 0 : appRand(), 0);
        for (FPoly& Poly : Polys)
            Poly.Transform(FModelCoords(World, World), FVector(0.f), Point, 1.f);
        Brushes.AddItem({Polys});
    }
    return Brushes;
}

static UModel* BuildHall(const TArray<FBuildBrush>& Brushes)
{
    UModel* Model = new (UObject::GetTransientPackage()) UModel(nullptr, 0);
    BuildModel(Model, Brushes);
    return Model;
}

static void BuildBrushes(benchmark::State& State)
{
    // The hall itself is a brush too, so 1000 brushes are 999 pillars and the hall.
    const TArray<FBuildBrush> Brushes = MakeHall(INT(State.range(0)) - 1);
    UModel* Model = nullptr;
    for (auto _ : State)
        Model = BuildHall(Brushes);
    State.counters["Nodes"] = Model->Nodes.Num();
}
BENCHMARK(BuildBrushes)->Arg(250)->Arg(1000)->Unit(benchmark::kMillisecond);

// ---- Line traces and box sweeps ----------------------------------------------------------------------------

struct FTraceLine
{
    FVector Start, End;
};

// Returns random lines through the hall. Half of them are short, like a walking step. The others cross the
// hall, like a shot.
static std::vector<FTraceLine> MakeLines(const UModel* Model)
{
    std::vector<FTraceLine> Lines;
    while (Lines.size() < 1000)
    {
        const FVector Start(appFrand(-4000, 4000), appFrand(-4000, 4000), appFrand(45, 400));
        FVector Delta(appFrand(-1, 1), appFrand(-1, 1), appFrand(-0.2f, 0.1f));
        // Lines alternate between long and short. The count grows only when a line is accepted, so
        // rejected starts don't disturb this, and 1000 lines are exactly 500 of each kind.
        Delta *= Lines.size() % 2 ? 30.f : 3000.f;
        FCheckResult Hit;
        // Keeps only starts where a box of this size fits without touching anything. It is one
        // unit larger in each direction than the box that is swept later, so no sweep begins
        // inside a wall.
        if (const_cast<UModel*>(Model)->PointCheck(Hit, nullptr, Start, FVector(18, 18, 40), 0))
            Lines.push_back({Start, Start + Delta});
    }
    return Lines;
}

// The level and the lines that all traces and sweeps share, including those of the physics
// library. Model must be declared before Lines, because members are initialized in this order and
// MakeLines tests its points against the finished model.
struct FHall
{
    UModel* Model = BuildHall(MakeHall(999));
    std::vector<FTraceLine> Lines = MakeLines(Model);

    static const FHall& Get()
    {
        // Built on the first call. The benchmarks make that call before their timed loops, so
        // building isn't measured.
        static const FHall Hall;
        return Hall;
    }
};

static void Trace(benchmark::State& State, const FVector& Extent)
{
    const FHall& Hall = FHall::Get();
    INT NumHits = 0;
    for (auto _ : State)
        for (const FTraceLine& Line : Hall.Lines)
        {
            FCheckResult Hit;
            // LineCheck returns 0 when something is hit, hence the negation. Note that it takes
            // the end before the start.
            NumHits += !Hall.Model->LineCheck(Hit, nullptr, Line.End, Line.Start, Extent, 0);
        }
    State.SetItemsProcessed(State.iterations() * Hall.Lines.size());
    // The average number of hits in one pass over the lines. Comparing it with the physics
    // library's counter shows whether both find about the same walls.
    State.counters["Hits"] = double(NumHits) / State.iterations();
}
static void TraceLines(benchmark::State& State)
{
    Trace(State, FVector(0.f));
}
static void TraceBoxes(benchmark::State& State)
{
    Trace(State, FVector(17, 17, 39));
}
static void LookAlongLines(benchmark::State& State)
{
    const FHall& Hall = FHall::Get();
    // FastLineCheck gets no FCheckResult, so this measures a check that doesn't report where the
    // line hits.
    for (auto _ : State)
        for (const FTraceLine& Line : Hall.Lines)
            benchmark::DoNotOptimize(Hall.Model->FastLineCheck(Line.End, Line.Start));
    State.SetItemsProcessed(State.iterations() * Hall.Lines.size());
}

// ---- Physics library traces and sweeps ---------------------------------------------------------------------

class FBulletHall
{
public:
    FBulletHall()
    {
        const UModel& Model = *FHall::Get().Model;
        // Splits each polygon into a fan of triangles around corner 0. Five corners give (0, 1,
        // 2), (0, 2, 3) and (0, 3, 4). This works because the polygons are convex.
        for (const FBspNode& Node : Model.Nodes)
            for (INT i = 2; i < Node.NumVertices; i++)
            {
                const auto Corner = [&](INT j) { return ToBullet(Model.GetCorner(Node, j)); };
                Triangles.addTriangle(Corner(0), Corner(i - 1), Corner(i));
            }
        Shape = std::make_unique<btBvhTriangleMeshShape>(&Triangles, true);
        Object.setCollisionShape(Shape.get());
        World.addCollisionObject(&Object);
    }
    ~FBulletHall() { World.removeCollisionObject(&Object); }
    static btVector3 ToBullet(const FVector& V) { return btVector3(V.X, V.Y, V.Z); }

private:
    // The order of the members matters. Shape refers to Triangles without copying them, and World
    // uses the dispatcher, the broadphase and the configuration. Members are destroyed in reverse
    // order, so each one goes before those it depends on.
    btTriangleMesh Triangles;
    std::unique_ptr<btBvhTriangleMeshShape> Shape;
    btCollisionObject Object;
    btDefaultCollisionConfiguration Configuration;
    btCollisionDispatcher Dispatcher{&Configuration};
    btDbvtBroadphase Broadphase;

public:
    btCollisionWorld World{&Dispatcher, &Broadphase, &Configuration};
};

static void TraceLinesBullet(benchmark::State& State)
{
    const FBulletHall Hall;
    INT NumHits = 0;
    for (auto _ : State)
        for (const FTraceLine& Line : FHall::Get().Lines)
        {
            const btVector3 Start = Hall.ToBullet(Line.Start), End = Hall.ToBullet(Line.End);
            // Keeps only the nearest hit, so the task matches that of LineCheck.
            btCollisionWorld::ClosestRayResultCallback Hit(Start, End);
            Hall.World.rayTest(Start, End, Hit);
            NumHits += Hit.hasHit();
        }
    State.SetItemsProcessed(State.iterations() * FHall::Get().Lines.size());
    State.counters["Hits"] = double(NumHits) / State.iterations();
}

static void TraceBoxesBullet(benchmark::State& State)
{
    const FBulletHall Hall;
    // Bullet takes half the box's size, just as Extent does in TraceBoxes, so both sweep the same
    // box.
    const btBoxShape Box(btVector3(17, 17, 39));
    INT NumHits = 0;
    for (auto _ : State)
        for (const FTraceLine& Line : FHall::Get().Lines)
        {
            // Without rotation, the box stays parallel to the axes during the whole sweep, as in
            // TraceBoxes.
            const btTransform Start(btQuaternion::getIdentity(), Hall.ToBullet(Line.Start));
            const btTransform End(btQuaternion::getIdentity(), Hall.ToBullet(Line.End));
            btCollisionWorld::ClosestConvexResultCallback Hit(Start.getOrigin(), End.getOrigin());
            Hall.World.convexSweepTest(&Box, Start, End, Hit);
            NumHits += Hit.hasHit();
        }
    State.SetItemsProcessed(State.iterations() * FHall::Get().Lines.size());
    State.counters["Hits"] = double(NumHits) / State.iterations();
}

BENCHMARK(TraceLines)->Unit(benchmark::kMicrosecond);
BENCHMARK(TraceLinesBullet)->Unit(benchmark::kMicrosecond);
BENCHMARK(TraceBoxes)->Unit(benchmark::kMicrosecond);
BENCHMARK(TraceBoxesBullet)->Unit(benchmark::kMicrosecond);
BENCHMARK(LookAlongLines)->Unit(benchmark::kMicrosecond);
