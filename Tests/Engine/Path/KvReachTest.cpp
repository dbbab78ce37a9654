// Tests which places the engine considers reachable for a pawn, and whether the pawn really gets there.

#include "KvEngineTest.h"
#include "KvTestLevel.h"

class FReachTest : public FEngineTest
{
protected:
    UClass* Goer = MakeClass(TEXT(R"(class Goer expands Pawn;
vector Goal;
bool bArrived, bAsks;
float Seconds;
void Tick(float DeltaTime)
{
    if (!bArrived)
        Seconds += DeltaTime;
    if (bAsks)
        pointReachable(Goal);
}
auto state Going
{
Begin:
    SetPhysics(PHYS_Walking);
    Sleep(0);
    MoveTo(Goal);
    bArrived = true;
}
default
{
    bCanWalk=true
    GroundSpeed=320
    MaxDesiredSpeed=1
    MaxStepHeight=25
    JumpZ=320
    AccelRate=2048
    CollisionRadius=18
    CollisionHeight=39
}
)"));
};

TEST_F(FReachTest, StepsAndJumpsDecide)
{
    // The pawn tries to get up steps of 24, 48 and 56 units, and down a step of 56 units. A digit in a plan
    // is the height of the floor, in units of 8.
    const struct
    {
        const TCHAR* Plan;
        UBOOL CanJump;
        INT Answer;
    } Rows[] = {
        {TEXT("#A..33B.#"), 0, REACH_Walk},
        {TEXT("#A..66B.#"), 1, REACH_Walk | REACH_Jump},
        {TEXT("#A..66B.#"), 0, 0},
        {TEXT("#A..77B.#"), 1, 0},
    };
    for (const auto& [Plan, CanJump, Answer] : Rows)
    {
        FTestLevel Level(Engine, {TEXT("#########"), Plan, TEXT("#########")});
        APawn* Pawn = Level.Spawn<APawn>('A', Goer);
        Pawn->Physics = PHYS_Walking;
        Pawn->bCanJump = CanJump;
        // The target lies on top of the step, not on the floor beyond it.
        const FVector Top = Level.GetPlace('B') + FVector(-64, 0, (Plan[4] - '0') * 8 + 41.5f),
                      Start = Pawn->Location;
        const FVector OldPrevious = Pawn->PrevLocation = FVector(1, 2, 3);
        EXPECT_EQ(Pawn->pointReachable(Top, 1), Answer) << INT(Plan[4] - '0') << " " << CanJump;
        EXPECT_EQ(Pawn->Location, Start);
        EXPECT_EQ(Pawn->PrevLocation, OldPrevious);
    }
}

TEST_F(FReachTest, APawnArrivesAtAnyFrameRate)
{
    for (const FLOAT Rate : {10.f, 60.f, 200.f})
        for (const UBOOL AsksOften : {0, 1})
        {
            FTestLevel Level(Engine,
                             {TEXT("##############"), TEXT("#A..........B#"), TEXT("##############")});
            APawn* Pawn = Level.Spawn<APawn>('A', Goer);
            const FVector Goal = Level.GetPlace('B');
            Field<FVector>(Pawn, TEXT("Goal")) = Goal + FVector(0, 0, 41.5f);
            if (AsksOften)
                Field<DWORD>(Pawn, TEXT("bAsks")) |= FindObject<UBoolProperty>(Goer, TEXT("bAsks"))->BitMask;
            Level.Run(3.5f, 1 / Rate);
            EXPECT_LT((Pawn->Location - Goal).Size2D(), 14) << Rate << " " << AsksOften;
            EXPECT_GT(Field<FLOAT>(Pawn, TEXT("Seconds")), 2.2f) << Rate << " " << AsksOften;
            EXPECT_LT(Field<FLOAT>(Pawn, TEXT("Seconds")), 2.6f) << Rate << " " << AsksOften;
        }
}
