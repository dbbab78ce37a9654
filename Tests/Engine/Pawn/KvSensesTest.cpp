// Tests how pawns notice others by sight and by noise.

#include "KvEngineTest.h"
#include "KvTestLevel.h"

class FSensesTest : public FEngineTest
{
protected:
    UClass* Guard = MakeClass(TEXT(R"(class Guard expands Pawn;
void SeePlayer(Actor Seen) { Health++; }
void HearNoise(float Loudness, Actor Maker) { Health += 100; }
default
{
    SightRadius=2000
    PeripheralVision=0.5
    HearingThreshold=1
    Alertness=0
    Health=1000
}
)"));
};

TEST_F(FSensesTest, SightAndHearingEndAtTheirRange)
{
    FTestLevel Level(Engine);
    APawn* Eye = Level.Spawn<APawn>(FVector(0, 0, 0), Guard);
    APawn* Other = Level.Spawn<APawn>(FVector(500, 0, 0), Guard);
    Other->Visibility = 0;
    const struct
    {
        FLOAT Distance;
        UBOOL WasSeen, WasHeard;
    } Rows[] = {{959, 1, 1}, {961, 0, 1}, {1095, 0, 1}, {1096, 0, 0}};
    for (const auto& [Distance, WasSeen, WasHeard] : Rows)
    {
        Level->FarMoveActor(Other, FVector(Distance, 0, 0), 0, 1);
        EXPECT_EQ(Eye->LineOfSightTo(Other, 0) != 0, WasSeen) << Distance;
        EXPECT_EQ(Eye->CanHear(Other->Location, 1, Other), WasHeard) << Distance;
    }

    // A pawn sees its enemy even behind its back, but no other pawn there.
    Level->FarMoveActor(Other, FVector(-300, 0, 0), 0, 1);
    Other->Visibility = 128;
    EXPECT_FALSE(Eye->LineOfSightTo(Other, 1));
    Eye->Enemy = Other;
    EXPECT_TRUE(Eye->LineOfSightTo(Other, 1));
    EXPECT_EQ(Eye->LastSeenPos, Other->Location);
}

TEST_F(FSensesTest, PlayersAreNoticedAndShotsHeardOnce)
{
    FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A...B.#C#"), TEXT("##########")});
    APawn* Eye = Level.Spawn<APawn>('A', Guard);
    APawn* Hidden = Level.Spawn<APawn>('C', Guard); // this pawn is behind a wall
    APawn* Player = Level.Spawn<APawn>('B', Guard);

    Player->bIsPlayer = 1;
    Player->Visibility = 128;
    for (INT i = 0; i < 4; i++)
    {
        Eye->SightCountdown = Hidden->SightCountdown = -1;
        Player->ShowSelf();
    }
    EXPECT_GT(Eye->Health, 1000);
    EXPECT_EQ(Hidden->Health, 1000);

    Player->Instigator = Player;
    Level.Run(1, 0.1f);
    Eye->Health = 1000;
    Player->CheckNoiseHearing(1);
    Player->CheckNoiseHearing(0.95f); // ignored: it isn't louder than the last noise at this place
    EXPECT_EQ(Eye->Health, 1100);
    EXPECT_EQ(Hidden->Health, 1000);

    // A persistent pawn was heard here during an earlier visit, when the level's clock showed 500 seconds.
    Player->Noise1Time = Player->Noise2Time = 500;
    Player->CheckNoiseHearing(1);
    EXPECT_EQ(Eye->Health, 1200);
}
