// Two players in the sample game, each in a process of its own. Ann's machine is the server, and Bob joins
// her game.

#include <atomic>
#include <sys/mman.h>

#include "KvGameFixture.h"
#include "KvGuide.h"
#include "KvInProcess.h"

namespace
{
// A step of the test: the commands for the simulated players Ann and Bob, which class FGuide executes. Both
// players act at the same time, each in a process of its own. When both have finished, the test compares the
// actors' locations in the two processes.
struct FStep
{
    const char *Ann, *Bob;
    UBOOL IsRide = 0; // the server first puts both players on the lift
};
constexpr FStep Steps[] = {
    {"until Other ! None", "until Other ! None"},
    {"go -130 262\nlook Crate\npress W\nuntil Crate.Location.X < -265\nrelease W\ngo -130 200",
     "go -300 120"},
    {"wait 1", "go -265 200\nlook Crate\npress W\nuntil Crate.Location.Y > 275\nrelease W\ngo -265 200"},
    {"until Hero.Location.Z > 420", "until Hero.Location.Z > 420", 1},
    {"go 1230 0\ngo 1060 -40\nlook 704 -40 560\nuntil Spark ! None\nuntil Lift.Location.Z < 5",
     "wait 0.5\ngo 1230 0\ngo 1060 40\nlook 704 40 560\npress LeftMouse\nwait 3\nrelease LeftMouse"},
    {"press LeftMouse\nwait 3\nrelease LeftMouse", "until Spark ! None"},
};
constexpr INT NumSteps = INT(std::size(Steps)), NumThings = 4;

// Memory that the processes of the two players share
struct FSharedState
{
    // In each step of the test, the processes of the two players wait for each other at four checkpoints.
    // NumReady counts the processes that have arrived at each checkpoint.
    std::atomic<INT> NumReady[NumSteps][4];
    std::atomic<INT> NumReadyToLeave, IsOpen;
    // The number of frames that each process has run. A process that has finished all steps stores MAXINT
    // here, so that the other process doesn't wait for it any more.
    std::atomic<INT> NumTicks[2];
    // The locations of Ann, Bob, the lift and the crate after each step of the test. The second index is 0
    // for the locations in Ann's process, and 1 for those in Bob's process.
    FVector Locations[NumSteps][2][NumThings];
};
} // namespace

class FGuestTest : public FGameTest
{
protected:
    void PlaySteps(INT Who)
    {
        SharedState.IsOpen = 1; // tells Bob's process that it can connect
        FTime Last = appSeconds();
        const auto Tick = [&](FLOAT Seconds)
        {
            appSleep(Max(Seconds - (appSeconds() - Last).GetFloat(), 0.f));
            Last = appSeconds();
            TickUnseen(Seconds);
            WaitForOtherProcess(Who);
        };
        const auto WaitAtCheckpoint = [&](std::atomic<INT>& NumReady)
        {
            constexpr FLOAT Timeout = 60;
            NumReady++;
            for (FLOAT Seconds = 0; NumReady < 2 && Seconds < Timeout; Seconds += 1 / 30.f)
                Tick(1 / 30.f);
        };
        FGuide Guide(Game, Tick);
        for (INT i = 0; i < NumSteps && !HasFailure(); i++)
        {
            if (Who == 0)
                Prepare(i, Guide);
            WaitAtCheckpoint(SharedState.NumReady[i][0]);
            EXPECT_EQ(Guide.RunCommands(Who == 0 ? Steps[i].Ann : Steps[i].Bob), "")
                << (Who == 0 ? "Ann" : "Bob");
            WaitAtCheckpoint(SharedState.NumReady[i][1]);
            for (INT Ticks = 0; Ticks < 30; Ticks++)
                Tick(1 / 30.f);
            WaitAtCheckpoint(SharedState.NumReady[i][2]);
            const char* Things[] = {Who == 0 ? "Hero" : "Other", Who == 0 ? "Other" : "Hero", "Lift",
                                    "Crate"};
            for (INT iThing = 0; iThing < NumThings; iThing++)
                if (const AActor* Actor = Guide.FindActor(Things[iThing]))
                    SharedState.Locations[i][Who][iThing] = Actor->Location;
            // Waits until both processes have stored the actors' locations. The next commands move the
            // actors. If one process began with them too early, the other one would store wrong locations.
            WaitAtCheckpoint(SharedState.NumReady[i][3]);
        }
        WaitAtCheckpoint(SharedState.NumReadyToLeave);
        SharedState.NumTicks[Who] = MAXINT;
    }

    // Waits until the other process has run as many frames as this one, so that game time passes equally fast
    // in both.
    void WaitForOtherProcess(INT Who)
    {
        constexpr INT Timeout = 120000; // milliseconds, after which the other process counts as crashed
        std::atomic<INT>& Others = SharedState.NumTicks[1 - Who];
        const INT Mine = ++SharedState.NumTicks[Who];
        for (INT Waited = 0; Others < Mine; Waited++)
            if (Waited < Timeout)
                usleep(1000);
            else
                Others = MAXINT;
    }

    // Prepares the level for a step of the test. In step 1, the players begin to push a crate. So this
    // function removes the monsters, which would attack the players. It also removes all other crates, so
    // that the word "Crate" in the commands means the same actor in both processes. If the step has IsRide,
    // puts both players on the lift.
    void Prepare(INT Step, const FGuide& Guide)
    {
        if (Step == 1)
            for (const char* Name : {"Prowler1", "Prowler2", "Crate1", "Crate3", "Crate4"})
                Game->GLevel->DestroyActor(Guide.FindActor(Name));
        if (!Steps[Step].IsRide)
            return;
        EXPECT_TRUE(Game->GLevel->FarMoveActor(Guide.FindActor("Hero"), FVector(1296, -36, 60)));
        EXPECT_TRUE(Game->GLevel->FarMoveActor(Guide.FindActor("Other"), FVector(1296, 36, 60)));
    }

    FSharedState& SharedState = *static_cast<FSharedState*>(
        mmap(nullptr, sizeof(FSharedState), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
};

TEST_F(FGuestTest, TwoPushACrateRideTheLiftAndSeeEachOthersSparks)
{
    const pid_t Ann = StartProcess([&] { Play(u"Wyldmoor?listen?Name=Ann", [&] { PlaySteps(0); }); });
    ASSERT_TRUE(WaitFor(Ann, [&] { return SharedState.IsOpen != 0; }));
    const pid_t Bob = StartProcess(
        [&]
        {
            const std::filesystem::path Home = Scratch / "Bob";
            std::filesystem::create_directory(Home);
            setenv("HOME", Home.c_str(), 1);
            Play(u"127.0.0.1?Name=Bob", [&] { PlaySteps(1); });
        });
    EXPECT_EQ(GetWaitStatus(Ann), 0);
    EXPECT_EQ(GetWaitStatus(Bob), 0);
    for (INT Step = 1; Step < NumSteps; Step++)
        for (INT Thing = 0; Thing < NumThings; Thing++)
        {
            const FVector &AnnsLocation = SharedState.Locations[Step][0][Thing],
                          &BobsLocation = SharedState.Locations[Step][1][Thing];
            // From step 3 of the test on, Bob is far away from the crate, whose index in Locations is 3. The
            // server then doesn't send him the crate's location any more. So its location in Bob's process
            // can be out of date.
            const UBOOL IsFarAway = Thing == 3 && Step > 2;
            // AnnsLocation and BobsLocation are the locations of the same actor in Ann's process and in Bob's
            // process. A location is zero if the process didn't find the actor.
            EXPECT_TRUE(IsFarAway || (!AnnsLocation.IsZero() && (AnnsLocation - BobsLocation).Size() < 5))
                << "Step " << Step << ", thing " << Thing << ": " << AnnsLocation.X << " " << AnnsLocation.Y
                << " " << AnnsLocation.Z << ", " << BobsLocation.X << " " << BobsLocation.Y << " "
                << BobsLocation.Z;
        }
}
