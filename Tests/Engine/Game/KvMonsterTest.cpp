// Monsters of the sample game.

#include "KvGameFixture.h"

class FMonsterTest : public FGameTest
{
protected:
    AActor* Find(const TCHAR* Name)
    {
        for (INT i = 0; i < Game->GLevel->Actors.Num(); i++)
            if (AActor* Actor = Game->GLevel->Actors(i); Actor && !appStricmp(Actor->GetName(), Name))
                return Actor;
        throw std::runtime_error("no such actor");
    }
    // Whether one of the monsters comes near within the time
    UBOOL IsCaught(const APawn* Prey, INT Seconds)
    {
        for (INT i = 0; i < Seconds * 60; i++)
        {
            Game->GLevel->Tick(LEVELTICK_All, 1 / 60.f);
            for (const APawn* Pawn = Game->GLevel->GetLevelInfo()->FirstPawn; Pawn; Pawn = Pawn->PawnNext)
                if (Pawn->Enemy == Prey && (Pawn->Location - Prey->Location).Size() < 100)
                    return 1;
        }
        return 0;
    }
};

TEST_F(FMonsterTest, TheyHearThePlayerRoundACorner)
{
    Play(u"Wyldmoor",
         [&]
         {
             APlayerPawn* Hero = Viewport->Actor;
             ASSERT_TRUE(Game->GLevel->FarMoveActor(Hero, FVector(700, 0, 45)));
             for (INT i = 0; i < 60; i++)
                 Game->GLevel->Tick(LEVELTICK_All, 1 / 60.f);
             Hero->CheckNoiseHearing(2);
             EXPECT_TRUE(IsCaught(Hero, 30));
         });
}

TEST_F(FMonsterTest, TheyTakeTheLift)
{
    Play(u"Wyldmoor",
         [&]
         {
             APlayerPawn* Hero = Viewport->Actor;
             ASSERT_TRUE(Game->GLevel->FarMoveActor(Hero, FVector(1040, 0, 470))); // on the tower
             Find(TEXT("GateLift"))->eventTrigger(Hero, Hero);
             APawn* Prowler = CastChecked<APawn>(Find(TEXT("Prowler1")));
             Prowler->eventTakeDamage(1, Hero, Prowler->Location, FVector(0, 0, 0), NAME_None);
             EXPECT_TRUE(IsCaught(Hero, 40));
         });
}
