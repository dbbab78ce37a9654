// Monsters of the sample game.

#include "KvGameFixture.h"

TEST_F(FGameTest, MonstersHearThePlayerAndComeForHim)
{
    Play(u"Wyldmoor",
         [&]
         {
             // Round a corner from them
             APlayerPawn* Hero = Viewport->Actor;
             ASSERT_TRUE(Game->GLevel->FarMoveActor(Hero, FVector(700, 0, 45)));
             UBOOL IsCaught = 0;
             for (INT i = 0; i < 30 * 60 && !IsCaught; i++)
             {
                 if (i == 60)
                     Hero->CheckNoiseHearing(2);
                 Game->GLevel->Tick(LEVELTICK_All, 1 / 60.f);
                 for (const APawn* Pawn = Game->GLevel->GetLevelInfo()->FirstPawn; Pawn;
                      Pawn = Pawn->PawnNext)
                     IsCaught |= Pawn->Enemy == Hero && (Pawn->Location - Hero->Location).Size() < 100;
             }
             EXPECT_TRUE(IsCaught);
         });
}
