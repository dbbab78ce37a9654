// The game plays maps that the editor has made. Each program runs in a process of its own.

#include "KvEditorTest.h"
#include "KvGameFixture.h"
#include "KvGuide.h"
#include "KvInProcess.h"

class FMadeMapTest : public FGameTest
{
protected:
    struct FMapMaker : FEditorTest
    {
        void TestBody() override {}
        using FEditorTest::Ask;
        using FEditorTest::Editor;
        using FEditorTest::Run;

        // Sends the polygons of a box to the editor, as the editor's windows do.
        void SetShape(const FVector& Min, const FVector& Max)
        {
            FString Command = TEXT("BRUSH SET\n\n");
            for (const FPoly& Poly : MakeBox(Min, Max))
            {
                Command += TEXT("Begin Polygon Flags=0\n");
                for (INT i = 0; i < Poly.NumVertices; i++)
                    Command += FString::Printf(TEXT("Vertex   %.1f, %.1f, %.1f\n"), Poly.Vertex[i].X,
                                               Poly.Vertex[i].Y, Poly.Vertex[i].Z);
                Command += TEXT("End Polygon\n");
            }
            Run(*Command);
        }
        void Add(const TCHAR* Class, const FVector& Point)
        {
            Editor->ClickLocation = Point;
            Editor->ClickNormal = FVector(0, 0, 0);
            Run(*FString::Printf(TEXT("ACTOR ADD CLASS=%s"), Class));
        }
    };

    // Returns the path of a map in the form that the game's command line needs. This is called before the
    // core has started, so it can't use the engine's functions.
    std::u16string GetMapArgument(const char* Map) const
    {
        std::string Path = (Scratch / Map).string();
        std::replace(Path.begin(), Path.end(), '/', '\\');
        return appToUtf16('"' + Path + '"');
    }
    void Save(FMapMaker& Maker, const char* Map) const
    {
        Maker.Run(*FString::Printf(TEXT("MAP SAVE FILE=\"%s\""), *appFromHostPath(Scratch / Map)));
    }
    // Plays the sample game from beginning to end.
    void WalkThrough(const char* Map)
    {
        // -RECORD makes the game use the same random numbers each time
        Play(GetMapArgument(Map) + u" -RECORD=Walk",
             [&]
             {
                 FGuide Guide(Game, [this](FLOAT Seconds) { TickUnseen(Seconds); });
                 Guide.OnPlace = [](const std::string&) {};
                 std::ifstream Text(WALK);
                 EXPECT_EQ(Guide.RunCommands({std::istreambuf_iterator<char>(Text), {}}), "");
             });
    }
    APawn* FindProwler() const
    {
        for (AActor* Actor : Game->GLevel->Actors)
            if (Actor && appStricmp(Actor->GetClass()->GetName(), TEXT("Prowler")) == 0)
                return static_cast<APawn*>(Actor);
        return nullptr;
    }
};

// Two rooms with a closed door between them, a monster in one and the player in the other
static void MakeRooms(auto& Maker)
{
    UObject::LoadPackage(nullptr, TEXT("VGame"), LOAD_Fatal);
    Maker.Run(TEXT("MAP NEW"));
    Maker.SetShape(FVector(-512, -256, 0), FVector(-16, 256, 256));
    Maker.Run(TEXT("BRUSH SUBTRACT"));
    Maker.SetShape(FVector(16, -256, 0), FVector(512, 256, 256));
    Maker.Run(TEXT("BRUSH SUBTRACT"));
    Maker.SetShape(FVector(-16, -48, 0), FVector(16, 48, 112));
    Maker.Run(TEXT("BRUSH SUBTRACT; BRUSH ADDMOVER CLASS=Gate"));
    Maker.SetShape(FVector(-300, -200, 0), FVector(-236, -136, 256));
    Maker.Run(TEXT("BRUSH ADD"));
    for (const FLOAT X : {-256.f, 256.f})
        Maker.Add(TEXT("Light"), FVector(X, 0, 200));
    Maker.Add(TEXT("PlayerStart"), FVector(-400, 0, 50));
    Maker.Add(TEXT("Prowler"), FVector(400, 0, 50));
    Maker.Run(TEXT("LIGHT APPLY; PATHS BUILD"));
}

TEST_F(FMadeMapTest, AMapMadeInTheEditorCanBePlayed)
{
    RunInChildProcess(
        [this]
        {
            FMapMaker Maker;
            MakeRooms(Maker);
            Save(Maker, "Made.kvnr");
        });
    Play(GetMapArgument("Made.kvnr"),
         [&]
         {
             APawn *Hero = Viewport->Actor, *Prowler = FindProwler();
             ASSERT_TRUE(Prowler);
             ASSERT_LT(Hero->Location.X, -16);
             Prowler->eventTakeDamage(1, Hero, Prowler->Location, FVector(0, 0, 0), NAME_None);
             for (INT i = 0; i < 30 * 60 && Prowler->Location.X > -60; i++)
                 Game->GLevel->Tick(LEVELTICK_All, 1 / 60.f);
             EXPECT_LT(Prowler->Location.X, -60);
         });
}

// The player starts in a pool without stairs, climbs onto its edge, and slides along the wall to a closed
// door.
TEST_F(FMadeMapTest, PoolsAndDoorsLetThePlayerPass)
{
    RunInChildProcess(
        [this]
        {
            FMapMaker Maker;
            UObject::LoadPackage(nullptr, TEXT("VGame"), LOAD_Fatal);
            Maker.Run(TEXT("MAP NEW"));
            for (const auto& [Min, Max] : {std::pair(FVector(-512, -256, 0), FVector(-16, 256, 256)),
                                           {FVector(16, -256, 0), FVector(512, 256, 256)},
                                           {FVector(-300, -100, -96), FVector(-100, 100, 0)},
                                           {FVector(-16, -48, 0), FVector(16, 48, 112)}})
            {
                Maker.SetShape(Min, Max);
                Maker.Run(TEXT("BRUSH SUBTRACT"));
            }
            Maker.Run(TEXT("BRUSH ADDMOVER CLASS=Gate"));
            Maker.Run(
                TEXT("BRUSH SET\n\nBegin Polygon Flags=0\nVertex -300, -100, -32\nVertex -300, 100, -32\n"
                     "Vertex -100, 100, -32\nVertex -100, -100, -32\nEnd Polygon\n"));
            Maker.Run(*FString::Printf(TEXT("BRUSH ADD FLAGS=%i"), PF_Portal | PF_NotSolid | PF_TwoSided));
            Maker.Add(TEXT("ZoneInfo"), FVector(-200, 0, -60));
            Cast<AZoneInfo>(Maker.Editor->EditLevel->Actors.Last())->bLiquidZone = 1;
            Maker.Add(TEXT("PlayerStart"), FVector(-200, 80, -50));
            Save(Maker, "Made.kvnr");
        });
    Play(GetMapArgument("Made.kvnr"),
         [&]
         {
             FGuide Guide(Game, [this](FLOAT Seconds) { TickUnseen(Seconds); });
             EXPECT_EQ(Guide.RunCommands(
                           "wait 1\nis Hero.Location.Z < -10\n"
                           "press W\npress Space\nuntil Hero.Location.X > -50\nrelease Space\nwait 1\n"
                           "release W\npress Shift\npress A\nuntil Hero.Location.Y < 40\nrelease "
                           "A\nrelease Shift\nwait 1\n"
                           "press W\nuntil Hero.Location.X > 60\n"),
                       "");
         });
}

// If a running game opens its map again, the monsters are still hurt or dead, unless the editor has changed
// the map.
TEST_F(FMadeMapTest, AChangedMapHasAllItsMonstersAgain)
{
    RunInChildProcess(
        [this]
        {
            FMapMaker Maker;
            MakeRooms(Maker);
            Save(Maker, "Made.kvnr");
        });
    Play(GetMapArgument("Made.kvnr"),
         [&]
         {
             const auto Return = [&]
             {
                 Viewport->Exec(*(FString(TEXT("open ")) + appFromHostPath(Scratch / "Made.kvnr")));
                 Tick(2);
             };
             FindProwler()->Health = 47;
             Game->Exec(TEXT("SAVEPACTORS"));
             Return();
             ASSERT_TRUE(FindProwler());
             EXPECT_EQ(FindProwler()->Health, 47);
             Game->GLevel->DestroyActor(FindProwler());
             Game->Exec(TEXT("SAVEPACTORS"));
             Return();
             EXPECT_FALSE(FindProwler());
             const auto Time = std::filesystem::last_write_time(Scratch / "Made.kvnr");
             std::filesystem::last_write_time(Scratch / "Made.kvnr", Time + std::chrono::minutes(1));
             Return();
             EXPECT_TRUE(FindProwler());
         });
}

// Saves the sample game's map right after opening it, and again after deleting all actors and undoing that.
// Both files must be equal.
TEST_F(FMadeMapTest, AMapThatWasOpenedAndSavedIsTheSame)
{
    RunInChildProcess(
        [this]
        {
            FMapMaker Maker;
            Maker.Run(TEXT("MAP LOAD FILE=..\\Maps\\Wyldmoor.kvnr"));
            Save(Maker, "First.kvnr");
            Maker.Run(TEXT("ACTOR SELECT ALL; DELETE; TRANSACTION UNDO"));
            Save(Maker, "Second.kvnr");
        });
    EXPECT_TRUE(ReadPackage("First.kvnr") == ReadPackage("Second.kvnr"));
    WalkThrough("Second.kvnr");
}

// Builds the geometry, light and paths of the sample game's map again, then exports the map to text and
// imports it.
TEST_F(FMadeMapTest, AMapThatWasBuiltAnewIsPlayedAsBefore)
{
    RunInChildProcess(
        [this]
        {
            FMapMaker Maker;
            const auto Export = [&](const char* File)
            {
                Maker.Run(*FString::Printf(TEXT("MAP EXPORT FILE=\"%s\""), *appFromHostPath(Scratch / File)));
                return ReadFile(Scratch / File);
            };
            const auto GetLight = [&]
            {
                const TArray<BYTE>& Bits = Maker.Editor->EditLevel->Model->LightBits;
                return std::vector<BYTE>(Bits.begin(), Bits.end());
            };
            Maker.Run(TEXT("MAP LOAD FILE=..\\Maps\\Wyldmoor.kvnr"));
            const std::vector<BYTE> Light = GetLight();
            Maker.Run(TEXT("MAP REBUILD; LIGHT APPLY; PATHS BUILD"));
            EXPECT_TRUE(GetLight() == Light);
            Save(Maker, "Built.kvnr");
            const std::string Text = Export("Built.t3d");
            Maker.Run(
                *FString::Printf(TEXT("MAP IMPORT FILE=\"%s\""), *appFromHostPath(Scratch / "Built.t3d")));
            EXPECT_TRUE(GetLight() == Light);
            EXPECT_EQ(Export("Again.t3d"), Text);
        });
    WalkThrough("Built.kvnr");
}
