// Measures a level's tick: a hall of pillars with two hundred walking pawns, alone and among eight hundred
// other actors. Compares it with a physics library that moves as many characters in the same hall.

#include <memory>
#include <btBulletDynamicsCommon.h>
#include <BulletCollision/CollisionDispatch/btGhostObject.h>
#include <BulletDynamics/Character/btKinematicCharacterController.h>
#include "../KvRunBenchmarks.h"
#include "KvBenchEngine.h"
#include "KvTestLevel.h"

constexpr INT NumPawns = 200;
// HallSize is half the length of a side: the hall runs from -4096 to 4096 on X and Y.
constexpr FLOAT HallSize = 4096, FrameTime = 1 / 60.f;
constexpr FLOAT Radius = 18, HalfHeight = 39;

// ---- Benchmark scene and walking directions ----------------------------------------------------------------

struct FPillar
{
    FVector Min, Max;
};

// Seeds the random numbers itself, so each call returns the same pillars and both benchmarks get
// the same hall. MakeLocations doesn't seed, but goes on in this sequence.
static std::vector<FPillar> MakePillars()
{
    appSRand(1);
    std::vector<FPillar> Pillars;
    for (INT i = 0; i < 900; i++)
    {
        // Places a grid of 30 by 30 pillars, 260 units apart, each shifted by up to 100. With a
        // width of 64, at least 260 - 100 - 64 = 96 units stay free between neighbours, enough for
        // a pawn 36 units wide.
        const FVector Point(260 * (i % 30) - 3900 + appFrand(0, 100),
                            260 * (i / 30) - 3900 + appFrand(0, 100), 0);
        const FLOAT Height = i % 3 ? 400 : appFrand(8, 20); // every third pillar is low enough to step on
        Pillars.push_back({Point, Point + FVector(64, 64, Height)});
    }
    return Pillars;
}

// Draws random points and drops those near a pillar until Count are left. The points aren't
// compared with each other, so two characters can start in the same place.
static std::vector<FVector> MakeLocations(const std::vector<FPillar>& Pillars, INT Count)
{
    std::vector<FVector> Locations;
    while (INT(Locations.size()) < Count)
    {
        // The floor is at Z 0, so a character's feet start 2.5 units above it.
        const FVector Point(appFrand(-3800, 3800), appFrand(-3800, 3800), HalfHeight + 2.5f);
        const auto IsNear = [&](const FPillar& Pillar)
        {
            // The margin is twice the radius because Point is a character's centre: 18 of the 36
            // units are its own half width, and the other 18 stay free.
            return Point.X > Pillar.Min.X - 2 * Radius && Point.X < Pillar.Max.X + 2 * Radius &&
                   Point.Y > Pillar.Min.Y - 2 * Radius && Point.Y < Pillar.Max.Y + 2 * Radius;
        };
        if (std::none_of(Pillars.begin(), Pillars.end(), IsNear))
            Locations.push_back(Point);
    }
    return Locations;
}

// Returns a character's walking direction in a frame; it changes every second.
static FVector GetDirection(INT Character, INT Frame)
{
    // Frame / 60 is an integer division, so the yaw stays the same for 60 frames and then jumps by
    // 20000, about 110 degrees as a full turn is 65536. For example, character 1 has yaw 12345 in
    // frame 59 and 32345 in frame 60.
    const INT Yaw = Character * 12345 + Frame / 60 * 20000;
    return FVector(GMath.CosTab(Yaw), GMath.SinTab(Yaw), 0);
}

// ---- Level tick benchmark ----------------------------------------------------------------------------------

static void TickLevel(benchmark::State& State)
{
    const std::vector<FPillar> Pillars = MakePillars();
    FBenchEngine Engine;
    FTestLevel Level(Engine, {TEXT("#")},
                     [&](FTestLevel& Hall)
                     {
                         // The hall must be cut out before the pillars are filled in, as they
                         // stand within the space that this cut empties.
                         Hall.Cut(FVector(-HallSize, -HallSize, 0), FVector(HallSize, HallSize, 512));
                         for (const FPillar& Pillar : Pillars)
                             Hall.Fill(Pillar.Min, Pillar.Max);
                     });
    UClass* Thing = ADecoration::StaticClass();
    for (const FVector& Point : MakeLocations(Pillars, INT(State.range(0))))
        Level.Spawn(Point, Thing);
    std::vector<APawn*> Pawns;
    // This second call continues the random sequence, so the pawns don't get the same points as
    // the decorations.
    for (const FVector& Point : MakeLocations(Pillars, NumPawns))
    {
        APawn* Pawn = Level.Spawn<APawn>(Point);
        // MakeLocations keeps its distance from the pillars for exactly this radius and height, so
        // change them together.
        Pawn->SetCollisionSize(Radius, HalfHeight);
        Pawn->setPhysics(PHYS_Walking);
        Pawns.push_back(Pawn);
    }

    INT Frame = 0;
    INT NumMoves = 0;
    for (auto _ : State)
    {
        // The direction depends on the frame, so the acceleration is set again before each tick.
        for (INT i = 0; i < NumPawns; i++)
            Pawns[i]->Acceleration = GetDirection(i, Frame) * 2000;
        Frame++;
        Level->Tick(LEVELTICK_All, FrameTime);
        NumMoves += Level->NumMoves;
    }
    State.counters["Nodes"] = Level->Model->Nodes.Num();
    // Frame has counted the ticks by now, so this is the average number of moves per tick.
    State.counters["Moves"] = double(NumMoves) / Frame;
}
// The argument is the number of decorations. The difference between the two results is what the
// other actors add to the cost of the same number of pawns.
BENCHMARK(TickLevel)->Arg(0)->Arg(800)->Unit(benchmark::kMicrosecond);

// ---- Physics library benchmark -----------------------------------------------------------------------------

static btVector3 ToBullet(const FVector& V)
{
    // Units and axes stay the same, so the sizes, speeds and gravity below are in the engine's
    // units, with Z pointing up.
    return btVector3(V.X, V.Y, V.Z);
}

// Builds the same hall from boxes in a plain collision world, without rigid body dynamics. Each
// character is a ghost object that a kinematic controller moves. The world and the controllers
// keep only raw pointers; the vectors own what these point to.
class FBulletHall
{
public:
    FBulletHall()
    {
        // Bullet tells ghost objects about their overlaps through this callback. It has to be set
        // before objects are added, or the controllers would miss the pairs found until then.
        World.getPairCache()->setInternalGhostPairCallback(&GhostCallback);
        const std::vector<FPillar> Pillars = MakePillars();
        for (const FPillar& Pillar : Pillars)
            AddBox(Pillar.Min, Pillar.Max);
        AddBox(FVector(-HallSize, -HallSize, -64), FVector(HallSize, HallSize, 0));
        // Side is the lower edge of a wall 64 units thick. The values -4160 and 4096 put the inner
        // faces at -4096 and 4096, the bounds of the hall in TickLevel.
        for (const FLOAT Side : {-HallSize - 64, HallSize})
        {
            AddBox(FVector(Side, -HallSize, 0), FVector(Side + 64, HallSize, 512));
            AddBox(FVector(-HallSize, Side, 0), FVector(HallSize, Side + 64, 512));
        }
        for (const FVector& Point : MakeLocations(Pillars, NumPawns))
            AddCharacter(Point);
    }
    // Removes the objects while the world, the broadphase and the ghost callback still exist.
    ~FBulletHall()
    {
        for (const auto& Object : Objects)
            World.removeCollisionObject(Object.get());
    }

    void Tick(INT Frame)
    {
        // Nothing steps this world by itself. This call refreshes the bounds and overlapping pairs
        // that the controllers then use, so it comes before they move.
        World.performDiscreteCollisionDetection();
        for (INT i = 0; i < INT(Characters.size()); i++)
        {
            // Bullet takes the walk direction as the distance for one step, not as a speed: 320
            // units per second become about 5.3 units per frame.
            Characters[i]->setWalkDirection(ToBullet(GetDirection(i, Frame) * (320 * FrameTime)));
            Characters[i]->updateAction(&World, FrameTime);
        }
    }

private:
    void AddBox(const FVector& Min, const FVector& Max)
    {
        // A btBoxShape takes half extents and is centred on its object's origin. The floor, from Z
        // -64 to 0, thus gets a half height of 32 and its centre at Z -32.
        Shapes.push_back(std::make_unique<btBoxShape>(ToBullet((Max - Min) * 0.5f)));
        Objects.push_back(std::make_unique<btCollisionObject>());
        Objects.back()->setCollisionShape(Shapes.back().get());
        Objects.back()->setWorldTransform(
            btTransform(btQuaternion::getIdentity(), ToBullet((Min + Max) * 0.5f)));
        // Leaves static objects out of the mask, so that the boxes don't form pairs with each
        // other.
        World.addCollisionObject(Objects.back().get(), btBroadphaseProxy::StaticFilter,
                                 btBroadphaseProxy::AllFilter ^ btBroadphaseProxy::StaticFilter);
    }
    void AddCharacter(const FVector& Point)
    {
        auto Shape = std::make_unique<btBoxShape>(btVector3(Radius, Radius, HalfHeight));
        auto Ghost = std::make_unique<btPairCachingGhostObject>();
        Ghost->setCollisionShape(Shape.get());
        Ghost->setCollisionFlags(btCollisionObject::CF_CHARACTER_OBJECT);
        Ghost->setWorldTransform(btTransform(btQuaternion::getIdentity(), ToBullet(Point)));
        // The step height of 25 lets characters climb the low pillars, which are 8 to 20 units
        // high. The up axis is given because the controller's default isn't Z.
        Characters.push_back(std::make_unique<btKinematicCharacterController>(Ghost.get(), Shape.get(), 25.f,
                                                                              btVector3(0, 0, 1)));
        Characters.back()->setGravity(btVector3(0, 0, -950));
        World.addCollisionObject(Ghost.get(), btBroadphaseProxy::CharacterFilter,
                                 btBroadphaseProxy::StaticFilter | btBroadphaseProxy::CharacterFilter);
        // Moving the pointers into the vectors leaves the objects at their addresses, so the
        // pointers held by the world and the controller stay valid.
        Shapes.push_back(std::move(Shape));
        Objects.push_back(std::move(Ghost));
    }

    btDefaultCollisionConfiguration Configuration;
    btCollisionDispatcher Dispatcher{&Configuration};
    btDbvtBroadphase Broadphase;
    btGhostPairCallback GhostCallback;
    std::vector<std::unique_ptr<btConvexShape>> Shapes;
    std::vector<std::unique_ptr<btCollisionObject>> Objects;
    std::vector<std::unique_ptr<btKinematicCharacterController>> Characters;
    // Declared last, so that it is constructed after the parts it points to and destroyed before
    // them.
    btCollisionWorld World{&Dispatcher, &Broadphase, &Configuration};
};

static void MoveCharactersBullet(benchmark::State& State)
{
    FBulletHall Hall;
    INT Frame = 0;
    for (auto _ : State)
        Hall.Tick(Frame++);
}
BENCHMARK(MoveCharactersBullet)->Unit(benchmark::kMicrosecond);

int main(int ArgCount, char** Args)
{
    GIsClient = GIsServer = GIsScriptable = 1;
    return RunBenchmarks(ArgCount, Args, [] { UObject::LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal); });
}
