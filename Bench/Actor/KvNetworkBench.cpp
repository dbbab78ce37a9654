// Measures a server's work for its clients in a tick: a house of 256 rooms with a thousand actors, of which
// each client sees a few. Compares it with one plain line check for each pair of client and actor.

#include <benchmark/benchmark.h>
#include "KvBenchEngine.h"
#include "KvMemoryNet.h"
#include "KvTestLevel.h"

constexpr INT NumActors = 1000, RoomsPerSide = 16;
constexpr FLOAT RoomSize = 256, TickTime = 0.05f;

static FVector GetRandomLocation()
{
    // Picks a room and then a place 40 to 216 units into it. The walls reach 8 units into the
    // room, so 32 units stay free.
    const auto Get = [] { return RoomSize * (appRand() % RoomsPerSide) + appFrand(40, RoomSize - 40); };
    return FVector(Get(), Get(), 45);
}

// Builds rooms with doorways between neighbours. Portals in some doorways divide the house into 8 x 4 zones.
static void BuildHouse(FTestLevel& House)
{
    const FVector Directions[] = {FVector(1, 0, 0), FVector(0, 1, 0)};
    for (INT X = 0; X < RoomsPerSide; X++)
        for (INT Y = 0; Y < RoomsPerSide; Y++)
        {
            const FVector Corner(X * RoomSize, Y * RoomSize, 0);
            // Leaving out 8 units on each side makes the walls between two rooms 16 units thick.
            House.Cut(Corner + FVector(8, 8, 0), Corner + FVector(RoomSize - 8, RoomSize - 8, 128));
            for (INT i = 0; i < 2; i++)
            {
                // The last room in a direction has no neighbour there, so it gets no doorway.
                if ((i ? Y : X) + 1 == RoomsPerSide)
                    continue;
                const FVector& Across = Directions[i];
                const FVector& Along = Directions[!i];
                // The doorway starts 40, 80, 120 or 160 units along the wall, depending on the
                // room. Even the last one ends at 208, before the corner at 248.
                const FVector Door = Corner + Across * RoomSize + Along * (40.f + 40 * ((X + 2 * Y) % 4));
                House.Cut(Door - Across * 8, Door + Across * 8 + Along * 48 + FVector(0, 0, 96));
                // Only doorways behind every second room along X and every fourth along Y get a
                // portal, so a zone is 2 x 4 rooms.
                if (i ? Y % 4 != 3 : X % 2 != 1)
                    continue;
                TArray<FVector> Portal;
                // The portal extends 10 units beyond the doorway on all sides, 68 x 116 for an
                // opening of 48 x 96, so that it leaves no gap at the edges.
                const FVector Low = Door - Along * 10 - FVector(0, 0, 10), Side = Along * 68, Up(0, 0, 116);
                for (const FVector& Point : {Low, Low + Side, Low + Side + Up, Low + Up})
                    Portal.AddItem(Point);
                House.AddBrush(MakePrism(Portal, FVector(0, 0, 0)), BRUSH_Add,
                               PF_NotSolid | PF_Portal | PF_Invisible);
            }
        }
}

class FNetHouse
{
public:
    explicit FNetHouse(INT NumClients) : Level(Engine, {TEXT("#")}, BuildHouse)
    {
        appSRand(3);
        GMemoryLine.LossPercent = 100; // makes the simulated network lose all packets
        Level->GetLevelInfo()->NetMode = NET_Dedicated;
        Level->NetDriver = UMemoryNetDriver::Listen(Level.Get());
        for (INT i = 0; i < NumActors; i++)
            Actors.push_back(Level.Spawn<ADecoration>(GetRandomLocation()));
        for (INT i = 0; i < NumClients; i++)
            AddClient(i);
        for (INT i = 0; i < 40; i++) // runs enough ticks for the clients to receive all visible actors
            Tick();
    }

    // Runs the network part of a server's frame: it handles incoming data, then replicates the
    // actors, and then flushes what this has written. Actors themselves aren't ticked.
    void Tick()
    {
        Level->NetDriver->TickDispatch(TickTime);
        Level->TickNetServer(TickTime);
        Level->NetDriver->TickFlush();
    }
    // Moves a tenth of all actors within their room.
    void MoveActors()
    {
        // Each call starts at the next index from 0 to 9 and takes every tenth actor from there,
        // so ten calls in a row reach each actor once.
        for (size_t i = Round++ % 10; i < Actors.size(); i += 10)
            Level->FarMoveActor(Actors[i], Actors[i]->Location + FVector(Round & 1 ? 3 : -3, 0, 0), 0, 1);
    }

    // Must stay before Level, which is constructed with it and has to be destroyed first.
    FBenchEngine Engine;
    FTestLevel Level;
    std::vector<AActor*> Actors;

private:
    void AddClient(INT Number)
    {
        UNetDriver* Driver = Level->NetDriver;
        UNetConnection* Client = new (UObject::GetTransientPackage())
            UMemoryNetConnection(static_cast<UMemoryNetDriver*>(Driver), FURL(), Number + 1);
        Driver->ClientConnections.AddItem(Client);
        Client->PackageMap->AddLinker(ADecoration::StaticClass()->GetLinker());
        // Builds the map's tables from the packages listed in it, so it has to follow AddLinker.
        Client->PackageMap->Compute();
        // As all packets are lost, no acknowledgement can ever arrive from a client; the
        // connection has to do without.
        Client->AckInternally = 1;
        Client->CurrentNetSpeed = 20000;
        APlayerPawn* Pawn = Level.Spawn<APlayerPawn>(GetRandomLocation());
        Pawn->RemoteRole = ROLE_Autonomous;
        Pawn->SetPlayer(Client);
        Client->State = USOCK_Open;
    }

    size_t Round = 0;
};

static void TickClients(benchmark::State& State)
{
    FNetHouse House(INT(State.range(0)));
    INT NumRelevant = 0, NumTicks = 0;
    for (auto _ : State)
    {
        // Moving the actors gives the server something new to send, but it isn't part of the
        // measured work. The statistics are reset here so that NumPV covers a single tick.
        State.PauseTiming();
        House.MoveActors();
        House.Level->InitStats();
        State.ResumeTiming();
        House.Tick();
        NumRelevant += House.Level->NumPV;
        NumTicks++;
    }
    State.counters["Relevant"] = double(NumRelevant) / NumTicks;
    State.counters["Zones"] = House.Level->Model->NumZones;
}
BENCHMARK(TickClients)->Arg(16)->Arg(64)->Unit(benchmark::kMicrosecond);

static void TraceLines(benchmark::State& State)
{
    // The house is built from the same seed as in TickClients, so both benchmarks deal with the
    // same numbers of clients and actors.
    FNetHouse House(INT(State.range(0)));
    INT NumSeen = 0;
    // One iteration checks all pairs: 16000 lines for 16 clients, 64000 for 64.
    for (auto _ : State)
        for (const UNetConnection* Client : House.Level->NetDriver->ClientConnections)
            for (const AActor* Actor : House.Actors)
                NumSeen += House.Level->Model->FastLineCheck(Client->Actor->Location, Actor->Location);
    // Uses the sum, so that the compiler can't drop the line checks.
    benchmark::DoNotOptimize(NumSeen);
}
BENCHMARK(TraceLines)->Arg(16)->Arg(64)->Unit(benchmark::kMicrosecond);
