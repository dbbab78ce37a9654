/*
 * Checks that the collision hash reports the right actors, each of them once, for points, lines,
 * spheres and planned moves. Add puts an actor into the hash, and small helpers turn the linked
 * lists that the queries return into vectors for the matchers. An actor's location, size and flags
 * have to be set before it is added. Some tests break that order on purpose, and expect that no
 * entry stays behind.
 */
#include "Engine.h"
#include "KvObjectFixture.h"

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

// Owns the hash. Each test gets a new, empty one.
class FHashTest : public FObjectTest
{
protected:
    FHashTest() : Hash(GNewCollisionHash()) {}
    ~FHashTest() override { delete Hash; }

    AActor* Add(const FVector& Location, FLOAT Radius = 20)
    {
        // The fields are filled in before AddActor, which refuses an actor whose bCollideActors is
        // off.
        AActor* Actor = new (Package) AActor;
        Actor->Location = Location;
        Actor->CollisionRadius = Actor->CollisionHeight = Radius;
        Actor->bCollideActors = 1;
        Hash->AddActor(Actor);
        return Actor;
    }
    static std::vector<AActor*> ActorsOf(const FCheckResult* Hits)
    {
        std::vector<AActor*> Result;
        for (; Hits; Hits = Hits->Next)
            Result.push_back(Hits->Actor);
        return Result;
    }
    std::vector<AActor*> At(const FVector& Point, FLOAT Size = 1)
    {
        return ActorsOf(Hash->ActorPointCheck(GMem, Point, FVector(Size), 0));
    }
    std::vector<AActor*> Along(const FVector& Start, const FVector& End, FLOAT Size = 0)
    {
        // The query takes the end before the start, the reverse of this helper.
        return ActorsOf(Hash->ActorLineCheck(GMem, End, Start, FVector(Size), 0));
    }
    std::vector<AActor*> Around(const FVector& Point, FLOAT Radius)
    {
        return ActorsOf(Hash->ActorRadiusCheck(GMem, Point, Radius, 0));
    }

    FCollisionHashBase* Hash;
};

TEST_F(FHashTest, FindsEachActorOnceWhereverItIs)
{
    const FVector Places[] = {{0, 0, 0}, {127.9f, 128.1f, -32768}, {-40000, 0, 0}, {5e6f, -5e6f, 5e6f}};
    for (const FVector& Point : Places)
    {
        AActor* Actor = Add(Point, 400);
        // The point is 390 units from the centre, just inside the radius of 400. ElementsAre also
        // fails if the actor is reported twice.
        EXPECT_THAT(At(Point + FVector(390, 0, 0)), ElementsAre(Actor));
        EXPECT_THAT(Around(Point, 1), ElementsAre(Actor));
        Hash->RemoveActor(Actor, 0);
        EXPECT_THAT(At(Point), IsEmpty());
    }
    AActor* Actor = Add(FVector(0.f));
    // A radius check measures to the centre of the actor and ignores its size: at a distance of
    // exactly 100, a radius of 100 finds nothing and 100.1 does.
    EXPECT_THAT(Around(FVector(100, 0, 0), 100), IsEmpty());
    EXPECT_THAT(Around(FVector(100, 0, 0), 100.1f), ElementsAre(Actor));
}

// A line check finds the same actors as a test of every single actor.
TEST_F(FHashTest, FindsAllThatLieAlongALine)
{
    std::vector<AActor*> Actors;
    const auto Random = [](FLOAT Size)
    { return FVector(appFrand(-Size, Size), appFrand(-Size, Size), appFrand(-Size, Size)); };
    for (INT i = 0; i < 300; i++)
        Actors.push_back(Add(Random(3000), appFrand(10, 400)));
    for (INT i = 0; i < 60; i++)
    {
        // Every third line is short, at most 300 units along each axis. Every second one has no
        // thickness.
        const FVector Start = Random(4000), End = i % 3 ? Random(4000) : Start + Random(300);
        const FVector Extent(i % 2 ? 0.f : appFrand(1, 300));
        std::vector<AActor*> Expected;
        // LineCheck returns 0 for a hit.
        for (AActor* Actor : Actors)
            if (FCheckResult Hit; !Actor->GetPrimitive()->LineCheck(Hit, Actor, End, Start, Extent, 0))
                Expected.push_back(Actor);
        EXPECT_THAT(Along(Start, End, Extent.X), testing::UnorderedElementsAreArray(Expected));
    }
}

TEST_F(FHashTest, ActorsThatGoLeaveNothingBehind)
{
    const FVector Old(0.f), New(5000, 0, 0);
    AActor* Moved = Add(Old);
    // The location changes while the actor is still in the hash, so its entries are no longer
    // where its location says.
    Moved->Location = New;
    Log.Lines.clear();
    Hash->RemoveActor(Moved, 0);
    EXPECT_THAT(Log.Of(NAME_Log), ElementsAre(testing::HasSubstr("moved without proper hashing")));

    AActor* Grown = Add(Old);
    Grown->CollisionRadius = 2000;
    Hash->RemoveActor(Grown, 0);
    AActor* Doomed = Add(Old);
    Doomed->bDeleteMe = 1;
    Hash->RemoveActor(Doomed, 0);
    AActor* Passive = Add(Old);
    // Passive is never removed by a call. Its flag alone has to keep it out of the results.
    Passive->bCollideActors = 0;
    EXPECT_THAT(Around(Old, 100), IsEmpty());
    for (AActor* Actor : {Doomed, Passive})
    {
        Hash->CheckActorNotReferenced(Actor);
        // With the flags restored, an entry left in the hash would show up in the wide queries
        // below.
        Actor->bCollideActors = 1;
        Actor->bDeleteMe = 0;
    }

    for (const FVector& Point : {Old, New})
        EXPECT_THAT(Around(Point, 3000), IsEmpty());
    Moved->bCollideActors = 0;
    // The first 40 characters end just after the failed condition, so the rest of the message
    // doesn't matter.
    EXPECT_EQ(Fatal([&] { Hash->AddActor(Moved); }).substr(0, 40),
              "Assertion failed: Actor->bCollideActors ");
}

// Script may set any collision radius, so huge actors must not slow down the collision hash.
TEST_F(FHashTest, HugeActorsAndQueriesStallNothing)
{
    AActor* Small = Add(FVector(100, 0, 0));
    for (const FLOAT Radius : {1e6f, 1e30f, std::numeric_limits<FLOAT>::infinity()})
    {
        AActor* Huge = Add(FVector(0.f), Radius);
        EXPECT_THAT(At(FVector(100, 0, 0)), UnorderedElementsAre(Small, Huge));
        Hash->RemoveActor(Huge, 0);
    }
    EXPECT_THAT(Around(FVector(0.f), 1e7f), ElementsAre(Small));
    EXPECT_THAT(Along(FVector(-1e7f, 0, 0), FVector(1e7f, 0, 0)), ElementsAre(Small));
    EXPECT_THAT(Along(FVector(-1e7f, -1e7f, 0), FVector(1e7f, 1e7f, 0), 1000), ElementsAre(Small));
    for (INT i = 0; i < 12; i++) // each is in more than 1000 cubes
        Add(FVector(0.f), 1400);
    // The 12 large actors and Small make 13, each counted once although the query covers them all.
    EXPECT_EQ(Along(FVector(-1000, 0, 0), FVector(1000, 0, 0), 1e9f).size(), 13u);
}

TEST_F(FHashTest, TellsWhomAnActorWouldCrush)
{
    AActor* Mover = Add(FVector(0.f), 50);
    AActor* First = Add(FVector(1000, 0, 0));
    const FVector There(1040, 0, 0);
    // At 1040 the mover is 40 units from First, less than the sum of their radii, 50 + 20.
    EXPECT_THAT(ActorsOf(Hash->ActorEncroachmentCheck(GMem, Mover, There, FRotator(0, 0, 0), 0)),
                ElementsAre(First));
    // The check only asks about the new place and must leave the mover where it was.
    EXPECT_TRUE(Mover->Location == FVector(0.f));
    EXPECT_THAT(ActorsOf(Hash->ActorEncroachmentCheck(GMem, Mover, Mover->Location, FRotator(0, 0, 0), 0)),
                IsEmpty());
}
