// Records a player's input, and replays it.

#include "KvGameFixture.h"

class FReplayTest : public FGameTest
{
protected:
    std::filesystem::path GetFile() const
    {
        return appToHostPath(*(FString(appUserDir()) + TEXT("Run.rep")));
    }
};

// A damaged or hostile recording only ends the replay, not the game.
TEST_F(FReplayTest, FramesComeBackAsRecordedUntilTheFileEnds)
{
    Play(u"Entry",
         [&]
         {
             FReplay Replay;
             FLOAT Delta = 0;
             FReplay::FInputEvent Event;
             ASSERT_TRUE(Replay.Record(TEXT("Run"), TEXT("Map"), *GLog));
             EXPECT_FALSE(Replay.Replay(TEXT("Run"), *GLog));
             Replay.SerializeFrameTick(Delta);
             Replay.SerializeFrameInput(IK_Space, IST_Press, 0);
             Delta = 0.5f;
             Replay.SerializeFrameTick(Delta);
             const INT Random = appRand();
             Replay.Stop();
             const std::string Bytes = ReadFile(GetFile());
             const std::string Frames("\xFA\x04\x20\x01\xFA\x84\0\0\0\x3F", 10);
             ASSERT_TRUE(Bytes.ends_with(Frames));

             ASSERT_TRUE(Replay.Replay(TEXT("Run"), *GLog));
             EXPECT_EQ(Replay.GetURLStr(), TEXT("Map"));
             Delta = 9;
             Replay.SerializeFrameTick(Delta);
             EXPECT_EQ(Delta, 0);
             ASSERT_TRUE(Replay.SerializeFrameInput(Event));
             EXPECT_EQ(Event.Key, IK_Space);
             EXPECT_FALSE(Replay.SerializeFrameInput(Event));
             Replay.SerializeFrameTick(Delta);
             EXPECT_EQ(Delta, 0.5f);
             EXPECT_EQ(appRand(), Random);
             EXPECT_TRUE(Replay.Replaying());
             EXPECT_FALSE(Replay.SerializeFrameInput(Event));
             EXPECT_FALSE(Replay.Replaying());

             const std::string Head = Bytes.substr(0, Bytes.size() - Frames.size());
             for (const std::string& Damage :
                  {std::string("\xFA"), std::string("\xFA\x84\0\0", 4), std::string("\xFF\x01", 2),
                   std::string("\xFA\x84\0\0\x80\xBF", 6), std::string("\xFA\x84\0\0\xC0\x7F", 6)})
             {
                 WriteFile(GetFile(), Head + Damage);
                 ASSERT_TRUE(Replay.Replay(TEXT("Run"), *GLog));
                 EXPECT_FALSE(Replay.Replaying()) << testing::PrintToString(Damage);
             }
         });
}

// Walks once with a pressed key. The replay runs without the key and with longer frames, but must use the
// recorded keys and frame times, and so end at the same place.
TEST_F(FReplayTest, TheSameFramesBringTheSameWalk)
{
    Play(u"Wyldmoor",
         [&]
         {
             Tick(10);
             APlayerPawn* Hero = Viewport->Actor;
             const FVector Start = Hero->Location;
             const auto Walk = [&](UBOOL IsLive)
             {
                 for (INT i = 0; i < 40; i++)
                 {
                     if (IsLive && (i == 2 || i == 20))
                         Game->InputEvent(Viewport, IK_Up, i == 2 ? IST_Press : IST_Release);
                     Game->Tick(IsLive ? 0.02f + 0.002f * (i % 5) : 0.5f);
                 }
                 return Hero->Location;
             };
             ASSERT_TRUE(Game->InputReplay.Record(TEXT("Run"), TEXT(""), *GLog));
             const FVector End = Walk(1);
             Game->InputEvent(Viewport, IK_Backslash, IST_Press);
             ASSERT_FALSE(Game->InputReplay.Recording());
             ASSERT_GT((End - Start).Size2D(), 20);

             Game->GLevel->FarMoveActor(Hero, Start);
             Hero->Velocity = FVector(0, 0, 0);
             ASSERT_TRUE(Game->InputReplay.Replay(TEXT("Run"), *GLog));
             EXPECT_LT((Walk(0) - End).Size2D(), 1);
         });
}
