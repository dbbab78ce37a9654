// Tests the console command that opens an actor's properties during the game.

#include "KvGameFixture.h"
#include "KvProperties.h"

// The entry level stays in memory during the game, and has actors of the same names.
TEST_F(FGameTest, ActorsOfThePlayersLevelAreEdited)
{
    Play(u"Wyldmoor",
         [&]
         {
             Viewport->Exec(TEXT("EDITACTOR NAME=LevelInfo0"));
             const WObjectProperties* Window = nullptr;
             for (WWindow* Each : WWindow::_Windows)
                 if (const auto* Found = dynamic_cast<WObjectProperties*>(Each))
                     Window = Found;
             ASSERT_TRUE(Window);
             ASSERT_EQ(Window->Root._Objects.Num(), 1);
             EXPECT_EQ(Window->Root._Objects(0), Game->GLevel->GetLevelInfo());
         });
}
