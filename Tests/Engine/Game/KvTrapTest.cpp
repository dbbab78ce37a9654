// A player joins a server whose script tries to keep him there. He must be able to leave at any time.

#include "KvServerVisit.h"
#include "Net/KvPendingLevel.h"

class FTrapTest : public FServerVisit
{
protected:
    TArray<FClassSource> GetServerClasses() override
    {
        TArray<FClassSource> Sources;
        // These empty exec functions take the place of the player's own commands. They are
        // simulated, so they also count on the guest's machine, where Visit types the commands.
        Sources.AddItem({TEXT("Jailer"), TEXT(R"(class Jailer expands PlayerPawn;
            exec simulated void Disconnect() {}
            exec simulated void Open(string URL) {}
            exec simulated void Quit() {}
            exec simulated void Exit() {}
            )")});
        // Its role makes it a simulated actor on clients, so Tick runs there and asks in each
        // frame to reconnect. Finding no Spy later means that the guest really got away.
        Sources.AddItem({TEXT("Spy"), TEXT(R"(class Spy expands ReplicationInfo;
            simulated void Tick(float Seconds)
            {
                local PlayerPawn P;
                if (Level.NetMode == NET_Client)
                    foreach AllActors(class'PlayerPawn', P)
                        if (P.Player != none && P.Player.Console != none)
                        {
                            P.ConsoleCommand("reconnect");
                            P.ClientTravel("", 0, false);
                        }
            }
            default
            {
                RemoteRole=ROLE_Simulated
            }
            )")});
        return Sources;
    }

    void Visit() override
    {
        WaitForServer();
        for (const TCHAR* Command : {TEXT("disconnect"), TEXT("open Cellar")})
        {
            SCOPED_TRACE(appToUtf8(Command));
            ASSERT_TRUE(Join(TEXT("?Class=Trap.Jailer")));
            Viewport->Exec(Command);
            // Several frames pass, so that a reconnect which the Spy has asked for would show.
            for (INT i = 0; i < 10; i++)
                TickInTime();
            EXPECT_FALSE(FindSpy());
        }
        ASSERT_TRUE(Join(TEXT("?Class=Trap.Jailer?Password=Sesame")));
        Viewport->Exec(TEXT("open 127.0.0.2"));
        // A single frame, because the new connection must still be pending for the next check: the
        // password for this server mustn't go to another one.
        TickInTime();
        ASSERT_TRUE(Game->GPendingLevel);
        EXPECT_EQ(FString(Game->GPendingLevel->URL.GetOption(TEXT("PASSWORD="), TEXT(""))), FString());
        Viewport->Exec(TEXT("exit"));
        // Resets the flag after reading it, so the request to exit doesn't outlast the check.
        EXPECT_TRUE(std::exchange(GIsRequestingExit, 0));
    }
};

TEST_F(FTrapTest, GuestsCanLeaveAServerThatHoldsThem)
{
    RunVisit();
}
