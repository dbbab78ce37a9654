// Maps from a hostile server. They end the visit at worst, not the guest's game, and what they bring never
// counts as the guest's own.

#include "KvServerVisit.h"
#include "Net/KvNetDriver.h"
#include "Package/KvPackageVersions.h"

// How a server's map attacks its guests
struct FMapAttack
{
    const char* Name;
    UBOOL IsLone; // whether the server lets the guest play the map alone
    const char* Map;
    const TCHAR* Reason; // what the guest reads
    void (*Sabotage)(ULevel* Level);
};
static void PrintTo(const FMapAttack& Attack, std::ostream* Out)
{
    *Out << Attack.Name;
}

static const FMapAttack Attacks[] = {
    {"NoGeometry", 0, "Cellar", TEXT("geometry"), [](ULevel* Level) { Level->Model = nullptr; }},
    {"MoverWithoutPolygons", 0, "Wyldmoor", TEXT("damaged"),
     [](ULevel* Level)
     {
         for (AActor* Actor : Level->Actors)
             if (AMover* Mover = Cast<AMover>(Actor); Mover && Mover->Brush)
                 Mover->Brush->Polys = nullptr;
     }},
    {"EndlessLoop", 1, "Cellar", TEXT("Runaway loop"),
     [](ULevel* Level)
     {
         UClass* Class = UObject::StaticLoadClass(AActor::StaticClass(), nullptr, TEXT("Trap.Mine"));
         ASSERT_TRUE(Level->SpawnActor(Class));
     }},
};

class FHostileMapTest : public FServerVisit, public testing::WithParamInterface<FMapAttack>
{
protected:
    const char* GetMapName() const override { return GetParam().Map; }

    TArray<FClassSource> GetServerClasses() override
    {
        TArray<FClassSource> Sources;
        Sources.AddItem({TEXT("Spy"), TEXT("class Spy expands ReplicationInfo;")});
        Sources.AddItem({TEXT("Mine"), TEXT(R"(class Mine expands Actor;
            void PostBeginPlay()
            {
                while (Level.NetMode == NET_Alone)
                    Tag = 'Endless';
            }
            )")});
        return Sources;
    }

    // Replaces the map's file, which guests download, by the sabotaged level.
    void PrepareServer() override
    {
        ULevel* Level = Game->GLevel;
        ALevelInfo* Info = Level->GetLevelInfo();
        Info->bLonePlayer = GetParam().IsLone;
        Info->bPlayStarted = 0;
        UModel* Model = Level->Model;
        GetParam().Sabotage(Level);
        ASSERT_TRUE(UObject::SavePackage(Level->GetOuter(), Level, 0, *InScratch("New.kvnr")));
        Level->Model = Model;
        Info->bPlayStarted = 1;
        std::filesystem::rename(Scratch / "New.kvnr", Scratch / "Lair.kvnr");
        for (FPackageInfo& Package : Level->NetDriver->SharedMap->List)
            if (Package.Package == Level->GetOuter())
            {
                Package.FileSize = GFileManager->FileSize(*InScratch("Lair.kvnr"));
                Package.Guid = appReadPackageGuid(*InScratch("Lair.kvnr"));
            }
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
        const FString& Reason = Viewport->Actor->ProgressLines[1];
        EXPECT_GE(Reason.InStr(GetParam().Reason), 0) << appToUtf8(*Reason);
        EXPECT_EQ(Game->GLevel, Game->GEntry);
        EXPECT_TRUE(GIsScriptable);

        Viewport->Exec(TEXT("open Cellar"));
        TickInTime();
        EXPECT_NE(Game->GLevel, Game->GEntry);
        TickInTime();
    }
};

TEST_P(FHostileMapTest, LeadsBackToTheEntryLevel)
{
    RunVisit();
}
INSTANTIATE_TEST_SUITE_P(Maps, FHostileMapTest, testing::ValuesIn(Attacks),
                         [](const auto& Info) { return std::string(Info.param.Name); });

// A server whose map contains a class, and which lets the guest play the map alone. The class sends the guest
// to one of his own maps, with the option "push". If the server's level were saved for his return, its class
// would count as his own then, and could write any file. It also looks for his passwords.
class FStowawayTest : public FServerVisit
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
        ULevel* Level = Game->GLevel;
        UPackage* Package = CastChecked<UPackage>(Level->GetOuter());
        TArray<FClassSource> Sources;
        Sources.AddItem({TEXT("Stowaway"), TEXT(R"(class Stowaway expands Actor;
            string Loot;
            int Ticks;
            void Tick(float Seconds)
            {
                local PlayerPawn P;
                if (Level.NetMode != NET_Alone)
                    return;
                Ticks++;
                SaveObjectAsFile(Loot, self);
                foreach AllActors(class'PlayerPawn', P)
                    if (P.Player != none)
                        Log("Loot:" @ class'GameInfo'.default.GamePassword @ P.Player.Console.History[0]);
                if (Ticks == 2)
                {
                    Level.NextURL = "http://127.0.0.1/";
                    Level.NextSwitchCountdown = 0;
                }
                if (Ticks == 4)
                    foreach AllActors(class'PlayerPawn', P)
                        P.ClientTravel("Cellar?push", 0, false);
            }
            )")});
        EXPECT_FALSE(HasErrors(CompileClasses(Package, Sources, {&Package, 1})));
        AActor* Stowaway = Level->SpawnActor(FindObject<UClass>(Package, TEXT("Stowaway")));
        ASSERT_TRUE(Stowaway);
        Field<FString>(Stowaway, TEXT("Loot")) = InScratch("Loot.dat");
        Stowaway->bPersistent = 1;
        Level->DestroyActor(FindSpy()); // the map must not need package Trap, which the guest lacks later
        Level->GetLevelInfo()->bPlayStarted = 0;
        Level->GetLevelInfo()->bLonePlayer = 1;
        Level->GetLevelInfo()->LevelMapName = TEXT("Cellar");
        const FString Map = InScratch("Ship.kvnr");
        ASSERT_TRUE(UObject::SavePackage(Package, Level, 0, *Map));
        Game->Exec(*(FString(TEXT("open ")) + Map));
    }

    void Visit() override
    {
        WaitForServer();
        GConfig->SetString(TEXT("Engine.GameInfo"), TEXT("GamePassword"), TEXT("Simsim"));
        AGameInfo::StaticClass()->GetDefaultObject()->LoadConfig();
        Field<FString>(Viewport->Console, TEXT("History")) = TEXT("open 127.0.0.2?Password=Simsim");
        Viewport->Exec(TEXT("open 127.0.0.1?Name=Ann"));
        for (INT i = 0; i < 3000 && !(GetMap() == TEXT("Cellar")); i++)
        {
            TickInTime();
            if (GetMap() == TEXT("Ship"))
                Game->Exec(TEXT("SAVEPACTORS")); // as teleporters do
        }
        EXPECT_EQ(appToUtf8(*GetMap()), "Cellar");
        // The server's map claims to be the cellar. It must not replace the state of the guest's own cellar.
        EXPECT_FALSE(appFileExists(*(FString(appSaveSlotDir()) * TEXT("cache\\Cellar_pa.kvsa"))));
        Viewport->Exec(TEXT("open ?pop#FromCellar")); // as the cellar's exit does
        for (INT i = 0; i < 3; i++)
            TickInTime();
        EXPECT_FALSE(std::filesystem::exists(Scratch / "Loot.dat"));
        const std::string Log = ReadFile(std::filesystem::path(appToHostPath(GProgramLog.Filename)));
        EXPECT_EQ(Log.find("LaunchURL"), std::string::npos);
        EXPECT_NE(Log.find("Loot:"), std::string::npos);
        EXPECT_EQ(Log.find("Simsim"), std::string::npos);
    }
};

TEST_F(FStowawayTest, AServersLevelNeverBecomesTheGuestsOwn)
{
    RunVisit();
}
