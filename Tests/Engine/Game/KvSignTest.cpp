// A gesture that a player draws on his own machine opens a gate on the server.

#include "KvGameFixture.h"
#include "KvGuide.h"
#include "KvInProcess.h"

class FSignTest : public FGameTest
{
protected:
    // Runs the server: puts the player Ann in front of the gate, and tells her when the gate opens.
    void Serve()
    {
        ULevel* Level = Game->GLevel;
        RemoveMonsters();
        const AActor* Gate = Find(TEXT("GateLift"));
        ASSERT_TRUE(Gate);
        const FLOAT ClosedZ = Gate->Location.Z;
        const auto IsOpen = [&] { return Gate->Location.Z > ClosedZ + 10; };
        WriteFile("ready", "");
        UBOOL IsPlaced = 0;
        while (!Exists("end") && getppid() == Parent)
        {
            if (IsOpen() && !Exists("open"))
                WriteFile("open", "");
            APlayerPawn* Player = FindPlayer(TEXT("Ann"));
            if (Player && !IsPlaced)
                IsPlaced = Level->FarMoveActor(Player, FVector(1110, 0, 41));
            Tick();
            appSleep(1 / 60.f);
        }
    }
    void Draw()
    {
        const auto TickInTime = [this](FLOAT Seconds)
        {
            TickUnseen(Seconds);
            appSleep(Seconds);
        };
        Viewport->Exec(*FString::Printf(TEXT("open 127.0.0.1:%i?Name=Ann"), Port));
        FGuide Guide(Game, TickInTime);
        EXPECT_EQ(Guide.RunCommands("until Hero.Location.X > 1100\n"
                                    "draw 0,0 0,1 1,1\n"),
                  "");
        for (INT i = 0; i < 900 && !Exists("open"); i++)
            TickInTime(1 / 30.f);
        EXPECT_TRUE(Exists("open"));
        WriteFile("end", "");
    }

    const pid_t Parent = getpid();
};

TEST_F(FSignTest, AClientsSignOpensTheServersGate)
{
    const pid_t Server = StartProcess(
        [&]
        {
            Play(
                u"Wyldmoor", [&] { Serve(); }, 1);
        });
    ASSERT_TRUE(WaitFor(Server, [&] { return Exists("ready"); }));
    Play(u"Entry", [&] { Draw(); });
    EXPECT_EQ(GetWaitStatus(Server), 0);
}

TEST_F(FSignTest, GesturesTooFarFromTheGateGiveAMessage)
{
    Play(u"Wyldmoor",
         [&]
         {
             FGuide Guide(Game, [&](FLOAT Seconds) { TickUnseen(Seconds); });
             const auto DrawAt = [&](FLOAT X, const char* Sign)
             {
                 Viewport->Actor->ProgressLines[0].Empty();
                 EXPECT_TRUE(Game->GLevel->FarMoveActor(Viewport->Actor, FVector(X, 0, 45)));
                 EXPECT_EQ(Guide.RunCommands(Sign), "");
                 return Viewport->Actor->ProgressLines[0].InStr(TEXT("too far")) != INDEX_NONE;
             };
             EXPECT_TRUE(DrawAt(700, "draw 0,0 0,1 1,1"));
             // Clicks without moving the mouse. This isn't a gesture, so the game must not answer "You are
             // too far from the gate", although the player is far away from it.
             EXPECT_FALSE(DrawAt(700, "draw 0,0"));
             // Draws a gesture right in front of the gate, but not the one that opens it. The game must not
             // answer "You are too far from the gate", because the distance isn't the reason why the gate
             // stays closed.
             EXPECT_FALSE(DrawAt(1110, "draw 0,0 1,0 0,1"));
         });
}

// A trigger that works only once doesn't collide any more after it has shown its message.
TEST_F(FSignTest, WhoOpensTheGateFromAfarReadsNoHint)
{
    Play(u"Wyldmoor",
         [&]
         {
             FGuide Guide(Game, [&](FLOAT Seconds) { TickUnseen(Seconds); });
             EXPECT_TRUE(Game->GLevel->FarMoveActor(Viewport->Actor, FVector(900, 0, 45)));
             EXPECT_EQ(Guide.RunCommands("draw 0,0 0,1 1,1\n"
                                         "until GateLift.Location.Z > 180\n"
                                         "go 1240 0\n"
                                         "is HintGate.bCollideActors = True"),
                       "");
         });
}
