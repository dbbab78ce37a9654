// A player joins a server whose script causes errors on his machine. He loses the connection at worst.

#include "KvServerVisit.h"
#include "Script/KvVisit.h"

class FBadServerTest : public FServerVisit
{
protected:
    // Attacks that a server's script (class Spy) can try on a client, and whether each one ends the
    // connection
    struct FAttack
    {
        const char* Name;
        // Whether the attack ends the client's connection to the server (1) or not (0). INDEX_NONE allows
        // both results: the connection then ends only if the client's machine is too slow to finish a tick in
        // time.
        INT EndsVisit;
    };
    static constexpr FAttack Attacks[] = {
        {"a string that doubles", 1},
        {"arrays that grow", 1},
        {"copies of a large array", 1},
        {"objects without end", 1},
        {"a ring of items", 1},
        {"endless recursion", 1},
        {"a failed assertion", 1},
        {"slow functions in a loop", 1},
        {"a view from no actor", 0},
        {"a view from a destroyed actor", 0},
        {"a view from nowhere", 0},
        {"a view that destroys its player", 0},
        {"a channel without a connection", 0}, // the game would end when it is collected
        {"particles without end", INDEX_NONE},
    };

    TArray<FClassSource> GetServerClasses() override
    {
        TArray<FClassSource> Sources;
        Sources.AddItem({TEXT("Ballast"), TEXT(R"(class Ballast expands Object;
            int Load[16384];
            Ballast Next;
            )")});
        Sources.AddItem({TEXT("Snake"), TEXT("class Snake expands Inventory;")});
        Sources.AddItem({TEXT("Looker"), TEXT(R"(class Looker expands PlayerPawn;
            int Mode;
            simulated void PlayerCalcView(out actor ViewActor, out vector CameraLocation, out rotator CameraRotation)
            {
                local Actor Gone;
                switch (Mode)
                {
                    case 9:
                        ViewActor = none;
                        break;
                    case 10:
                        Gone = Spawn(class'Snake');
                        Gone.Destroy();
                        ViewActor = Gone;
                        break;
                    case 11:
                        CameraLocation = Location / 0;
                        CameraRotation.Yaw = -2147483648;
                        break;
                    case 12:
                        Destroy();
                        break;
                }
            }
            )")});
        Sources.AddItem({TEXT("Spy"), TEXT(R"(class Spy expands ReplicationInfo;
            int Attack, Count;
            string Text;
            array<string> Texts, A, B, C, D;
            Ballast Heap;
            simulated void Tick(float Seconds)
            {
                local int Now;
                Now = Attack;
                Attack = 0;
                if (Now != 0)
                    Run(Now);
            }
            simulated void Run(int Now)
            {
                local Inventory Item;
                local Ballast New;
                local Actor Other;
                local Looker L;
                local ParticleFX Smoke;
                foreach AllActors(class'Looker', L)
                    L.Mode = Now;
                switch (Now)
                {
                    case 1:
                        Text = "x";
                        while (true)
                            Text = Text $ Text;
                    case 2:
                        Text = "x";
                        for (Count = 0; Count < 20; Count++)
                            Text = Text $ Text;
                        for (Count = 0; true; Count++)
                            Texts[Count] = Text;
                    case 3:
                        Text = "x";
                        for (Count = 0; Count < 20; Count++)
                            Text = Text $ Text;
                        for (Count = 0; Count < 30; Count++)
                            Texts[Count] = Text;
                        A = Texts;
                        B = Texts;
                        C = Texts;
                        D = Texts;
                        Count = -1;
                        break;
                    case 4:
                        while (true)
                        {
                            New = new(none) class'Ballast';
                            New.Next = Heap;
                            Heap = New;
                        }
                    case 5:
                        Item = Inventory(Spawn(class'Snake'));
                        for (Item.Inventory = Item; Item != none; Item = Item.Inventory)
                            Count++;
                        break;
                    case 6:
                        Run(Now);
                        break;
                    case 7:
                        assert(Now == 0);
                        break;
                    case 13:
                        new(none) class'FileChannel';
                        break;
                    case 14:
                        foreach AllActors(class'Looker', L)
                            for (Count = 0; Count < 2; Count++)
                            {
                                Smoke = ParticleFX(Spawn(class'ParticleFX', , , L.Location + vect(100, 0, 0)));
                                Smoke.ParticleLifetime.Base = 3.0e38;
                                Smoke.ParticleWidth.Base = 1; // large particles take long to draw
                                Smoke.ParticleHeight.Base = 1;
                                Smoke.Attraction = vect(1, 1, 1);
                                Smoke.AddParticle(1, L.Location);
                                if (Count == 0)
                                    Smoke.TimeAlive = 1.0e9;
                                else
                                    Smoke.EmitRate.Base = 1.0e9;
                            }
                        break;
                    case 8:
                        while (true)
                            foreach AllActors(class'Actor', Other, 'Nobody')
                                Count++;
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
#if KV_SYSTEM_MALLOC
        // This build uses the allocator of the C library instead of the engine's own, which limits the memory
        // that a server's script can use. Without this limit, the first four attacks would use up all memory,
        // so they are left out.
        constexpr INT First = 4;
#else
        constexpr INT First = 0;
#endif
        for (INT i = First; i < INT(std::size(Attacks)) && !HasFailure(); i++)
        {
            SCOPED_TRACE(Attacks[i].Name);
            AActor* Spy = Join(TEXT("?Class=Trap.Looker"));
            ASSERT_TRUE(Spy);
            FVisit::MemoryLimit = 100 << 20; // a lower memory limit than usual shortens the test
            Field<INT>(Spy, TEXT("Attack")) = i + 1;
            for (INT Ticks = 0; Ticks < 5; Ticks++)
                TickInTime();
            if (Attacks[i].EndsVisit != INDEX_NONE)
            {
                EXPECT_EQ(Game->GLevel == Game->GEntry, Attacks[i].EndsVisit);
            }
            EXPECT_TRUE(Viewport->Actor);
            EXPECT_TRUE(GIsScriptable);
        }
    }
};

TEST_F(FBadServerTest, ErrorsInAServersScriptDontEndTheGame)
{
    RunVisit();
}

// A server whose map contains an actor that loops for ever as soon as a client has loaded the map
class FMinedMapTest : public FServerVisit
{
protected:
    TArray<FClassSource> GetServerClasses() override
    {
        TArray<FClassSource> Sources;
        Sources.AddItem({TEXT("Spy"), TEXT("class Spy expands ReplicationInfo;")});
        Sources.AddItem({TEXT("Mine"), TEXT(R"(class Mine expands Actor;
            simulated void PostBeginPlay()
            {
                while (Level.NetMode == NET_Client)
                    Tag = 'Endless';
            }
            )")});
        return Sources;
    }

    // Adds the endlessly looping actor to the map, saves the map and opens it, before the first client joins.
    void PrepareServer() override
    {
        AActor* Mine = Game->GLevel->SpawnActor(
            UObject::StaticLoadClass(AActor::StaticClass(), nullptr, TEXT("Trap.Mine"), nullptr, LOAD_None));
        ASSERT_TRUE(Mine);
        // When a client opens a server's map, it destroys the actors that the server will send. With
        // bNoDelete, the actor stays in the map.
        Mine->bNoDelete = 1;
        Game->GLevel->GetLevelInfo()->bPlayStarted = 0;
        const FString Map = InScratch("Mined.kvnr");
        ASSERT_TRUE(UObject::SavePackage(Game->GLevel->GetOuter(), Game->GLevel, 0, *Map));
        Game->Exec(*(FString(TEXT("open ")) + Map));
    }

    void Visit() override
    {
        WaitForServer();
        Viewport->Exec(TEXT("open 127.0.0.1?Name=Ann"));
        const auto GetReason = [&] { return Viewport->Actor->ProgressLines[1]; };
        for (INT i = 0; i < 3000 && GetReason().InStr(TEXT("Runaway loop")) < 0; i++)
            TickInTime();
        EXPECT_GE(GetReason().InStr(TEXT("Runaway loop")), 0);
        EXPECT_EQ(Game->GLevel, Game->GEntry);
        EXPECT_TRUE(GIsScriptable);
    }
};

TEST_F(FMinedMapTest, AnEndlessLoopAtTheLevelsStartLeadsBackToTheEntryLevel)
{
    RunVisit();
}

// A server whose map file is damaged after the server has read it, so that guests download damaged actors
class FDamagedMapTest : public FServerVisit
{
protected:
    TArray<FClassSource> GetServerClasses() override
    {
        TArray<FClassSource> Sources;
        Sources.AddItem({TEXT("Spy"), TEXT("class Spy expands ReplicationInfo;")});
        return Sources;
    }

    void PrepareServer() override
    {
        const std::filesystem::path Map = Scratch / "Lair.kvnr";
        std::fstream File(Map, std::ios::in | std::ios::out | std::ios::binary);
        const size_t Size = std::filesystem::file_size(Map);
        File.seekp(std::streamoff(Size / 4));
        File << std::string(Size / 2, '\0');
    }

    void Visit() override
    {
        WaitForServer();
        Viewport->Exec(TEXT("open 127.0.0.1?Name=Ann"));
        const auto HasFailed = [&] {
            return Viewport->Actor && Viewport->Actor->ProgressLines[0].InStr(TEXT("connection failed")) >= 0;
        };
        for (INT i = 0; i < 3000 && !HasFailed(); i++)
            TickInTime();
        EXPECT_TRUE(HasFailed());
        EXPECT_EQ(Game->GLevel, Game->GEntry);

        Viewport->Exec(TEXT("open Cellar"));
        TickInTime();
        EXPECT_NE(Game->GLevel, Game->GEntry);
        TickInTime();
    }
};

TEST_F(FDamagedMapTest, AMapThatCantBeReadLeadsBackToTheEntryLevel)
{
    RunVisit();
}
