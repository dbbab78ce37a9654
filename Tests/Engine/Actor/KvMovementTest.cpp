// Actors move through a level, at any frame rate.

#include "KvEngineTest.h"
#include "KvMathTest.h"
#include "KvTestLevel.h"

constexpr FLOAT Rates[] = {10, 60, 200};

class FMovementTest : public FEngineTest
{
};

TEST_F(FMovementTest, APawnClimbsStepsDropsOffAndStopsAtAWall)
{
    UClass* Class = MakeClass(TEXT("class Walker expands Pawn;\n"
                                   "void Tick(float DeltaTime) { Acceleration = vect(2000, 0, 0); }\n"
                                   "auto state Walking { Begin: SetPhysics(1); }\n"
                                   "default\n{\n    CollisionRadius=18\n    CollisionHeight=39\n}\n"));
    for (const FLOAT Rate : Rates)
    {
        FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A..24..B#"), TEXT("##########")});
        APawn* Pawn = Level.Spawn<APawn>('A', Class);
        Level.Run(1, 1 / Rate);
        EXPECT_NEAR(Pawn->Location.Z, 73.5f, 0.01f) << Rate;
        Level.Run(2, 1 / Rate);
        EXPECT_THAT(Pawn->Location, IsNear(FVector(555.5f, 96, 41.5f))) << Rate;
    }
}
