// Tests how clients log in to a server. Client and server run in this process, and exchange packets through
// memory instead of a network.

#include <set>

#include <gmock/gmock.h>

#include "KvGameFixture.h"
#include "KvMemoryNet.h"
#include "Net/KvPendingLevel.h"

using testing::AllOf;
using testing::Contains;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

class FLoginTest : public FGameTest
{
protected:
    // Runs Action in a game that other players can join.
    template<class T>
    void Host(T Action)
    {
        Play(u"Entry?Password=Sesame?Name=Host",
             [&]
             {
                 UMemoryNetDriver::UseForLevels();
                 Viewport->Exec(TEXT("open Cellar?Listen"));
                 Tick(2);
                 ASSERT_TRUE(Game->GLevel->NetDriver);
                 EXPECT_EQ(Game->GLevel->GetLevelInfo()->NetMode, NET_Listen);
                 Action();
             });
    }

    UPendingLevel* Connect(const TCHAR* Address)
    {
        return new (UObject::GetTransientPackage())
            UNetPendingLevel(Game, FURL(nullptr, Address, TRAVEL_Absolute));
    }
    void Run(UPendingLevel* Pending, INT NumTicks = 10)
    {
        for (; NumTicks && !Pending->Error.Len(); NumTicks--)
        {
            Pending->Tick(1 / 60.f);
            Tick();
        }
    }
    // Lets a guest join. The server recognises him by his ID.
    UPendingLevel* Join(const TCHAR* Options, const TCHAR* Id = TEXT("A"))
    {
        GConfig->SetString(TEXT("PlayerIds"), appComputerName(), Id);
        UPendingLevel* Guest = Connect(*(FString(TEXT("127.0.0.1?")) + Options));
        Run(Guest);
        Guest->SendJoin();
        Run(Guest);
        return Guest;
    }
};

TEST_F(FLoginTest, AClientGetsAPawnAndTakesItAlong)
{
    Host(
        [&]
        {
            // Saving the game must keep the file of the map's package open. If this file is closed, the
            // server refuses new players.
            Game->SaveGame(1);
            UPendingLevel* Ann = Connect(TEXT("127.0.0.1/Anywhere?Name=Ann?Password=Sesame?game=X.Y"));
            Run(Ann);
            EXPECT_EQ(Ann->Error, TEXT(""));
            ASSERT_TRUE(Ann->Success);
            EXPECT_EQ(Ann->NeededFiles, 0);
            EXPECT_EQ(Ann->URL.String(), TEXT("127.0.0.1/Cellar?Name=Ann?Password=Sesame"));
            EXPECT_FALSE(FindPlayer(TEXT("Ann")));

            Ann->SendJoin();
            Run(Ann);
            const APlayerPawn* Pawn = FindPlayer(TEXT("Ann"));
            ASSERT_TRUE(Pawn);
            EXPECT_EQ(Pawn->RemoteRole, ROLE_Autonomous);
            const UNetConnection* Connection = Cast<UNetConnection>(Pawn->Player);
            ASSERT_TRUE(Connection);
            EXPECT_EQ(Connection->State, USOCK_Open);
            // Ann's settings allow the server to send her more bytes per second than the server's own setting
            // MaxClientRate. The server must use the lower limit, which is its own.
            EXPECT_EQ(Connection->CurrentNetSpeed, Game->GLevel->NetDriver->MaxClientRate);

            delete Ann;
            Tick(5);
            EXPECT_FALSE(FindPlayer(TEXT("Ann")));

            FString Address = TEXT("127.0.0.1?Name=");
            while (Address.Len() < 900)
                Address += TEXT("Ann");
            Ann = Connect(*Address);
            Run(Ann);
            EXPECT_EQ(Ann->Error, LocalizeError(TEXT("LoginTooLong"), TEXT("Engine")));
            EXPECT_TRUE(FindPlayer(TEXT("Host")));
            delete Ann;
        });
    EXPECT_THAT(ReadFile(std::filesystem::path(appToHostPath(GProgramLog.Filename))),
                AllOf(HasSubstr("Ann has left"), Not(HasSubstr("Sesame"))));
}

TEST_F(FLoginTest, TheLogTellsThatAPlayerClassIsMissing)
{
    Play(u"Entry?Class=Shards.Runer",
         [this] { EXPECT_EQ(FString(Viewport->Actor->GetClass()->GetName()), TEXT("Hero")); });
    EXPECT_THAT(ReadFile(std::filesystem::path(appToHostPath(GProgramLog.Filename))),
                HasSubstr("The player gets class VGame.Hero, because there is no player class Shards.Runer"));
}

// Players who haven't chosen a name are all called "Player".
TEST_F(FLoginTest, GuestsOfTheSameNameKeepTheirItemsOnTheWay)
{
    Host(
        [&]
        {
            UClass* Ember = LoadObject<UClass>(nullptr, TEXT("VGame.Ember"), nullptr, LOAD_Fatal, nullptr);
            const auto FindCarried = [&]
            {
                std::vector<AActor*> Found;
                for (AActor* Actor : Game->GLevel->Actors)
                    if (Actor && !Actor->bDeleteMe && Actor->IsA(Ember) && Actor->Owner)
                        Found.push_back(Actor);
                return Found;
            };
            const auto JoinBoth = [&]
            {
                for (const TCHAR* Id : {TEXT("A"), TEXT("B")})
                    Join(TEXT("Name=Player"), Id);
            };
            JoinBoth();
            const auto FindGuests = [&]
            {
                std::vector<APlayerPawn*> Found;
                for (AActor* Actor : Game->GLevel->Actors)
                    if (APlayerPawn* Pawn = Cast<APlayerPawn>(Actor);
                        Pawn && Cast<UNetConnection>(Pawn->Player))
                        Found.push_back(Pawn);
                return Found;
            };
            ASSERT_EQ(FindGuests().size(), 2u);
            Game->GLevel->SpawnActor(Ember)->eventTouch(FindGuests()[0]);
            ASSERT_EQ(FindCarried().size(), 1u);
            Game->GLevel->GetLevelInfo()->eventServerTravel(TEXT("Wyldmoor"), 1);
            Game->GLevel->GetLevelInfo()->NextSwitchCountdown = 0;
            Tick(2); // also collects the garbage, to which the old connections belong
            ASSERT_TRUE(Find(TEXT("Lift")));
            JoinBoth();
            ASSERT_EQ(FindCarried().size(), 1u);

            // Another player with this name, who joins only now, doesn't get a copy of the ember.
            Join(TEXT("Name=Player"), TEXT("C"));
            EXPECT_EQ(FindCarried().size(), 1u);
            EXPECT_EQ(FindGuests().size(), 3u);

            // If the connection of the player with the ember ends, the others find it where he was.
            const AActor* Carried = FindCarried()[0];
            const FVector Point = Carried->Owner->Location;
            delete Cast<UNetConnection>(Cast<APlayerPawn>(Carried->Owner)->Player);
            for (INT i = 0; i < 10; i++)
                TickUnseen(0.1f);
            EXPECT_TRUE(FindCarried().empty());
            EXPECT_FALSE(Carried->bDeleteMe || Carried->bHidden);
            EXPECT_LT((Carried->Location - Point).Size2D(), 5);
            EXPECT_LT(Carried->Location.Z, Point.Z);
        });
}

// A name belongs to the guest who had it first. Ann and Bob haven't chosen one, and nor has Eve, who comes while they are
// on their way to the next level. Later, both leave, and come back in the other order.
TEST_F(FLoginTest, GuestsWithoutNamesKeepTheirThings)
{
    Host(
        [&]
        {
            const auto GetPawn = [&](const TCHAR* Id, const TCHAR* Options = TEXT("Name=Player"))
            {
                Join(Options, Id);
                return Game->GLevel->NetDriver->ClientConnections.Last()->Actor;
            };
            const TCHAR *Ann = TEXT("A"), *Bob = TEXT("B"), *Eve = TEXT("E");
            GetPawn(Ann)->Health = 33;
            GetPawn(Bob)->Health = 44;
            Game->GLevel->GetLevelInfo()->eventServerTravel(TEXT("Wyldmoor"), 1);
            Game->GLevel->GetLevelInfo()->NextSwitchCountdown = 0;
            Tick(2);
            for (INT i = 0; i < 2; i++)
            {
                const APlayerPawn* Pawn = GetPawn(Eve, TEXT("Name="));
                EXPECT_EQ(Pawn->Health, 100);
                EXPECT_EQ(appToUtf8(*Pawn->PlayerReplicationInfo->PlayerName), "Player3");
                EXPECT_EQ(GetPawn(Bob)->Health, 44);
                Pawn = GetPawn(Ann);
                EXPECT_EQ(Pawn->Health, 33);
                EXPECT_EQ(appToUtf8(*Pawn->PlayerReplicationInfo->PlayerName), "Player");
                while (Game->GLevel->NetDriver->ClientConnections.Num())
                    delete Game->GLevel->NetDriver->ClientConnections.Last();
                Tick(5);
            }
        });
}

TEST_F(FLoginTest, EachServerKnowsAPlayerByAnotherId)
{
    Play(u"Entry",
         [&]
         {
             UMemoryNetDriver::UseForLevels();
             GConfig->SetString(TEXT("PlayerIds"), appComputerName(), TEXT("Secret"));
             FTestNotify Received;
             UMemoryNetDriver* Server = UMemoryNetDriver::Listen(&Received);
             std::set<std::string> Logins;
             const std::pair<const TCHAR*, INT> Addresses[] = {{TEXT("Anvil.example"), 7001},
                                                               {TEXT("Anvil.example"), 7002},
                                                               {TEXT("Forge.example"), 7001},
                                                               {TEXT("anvil.example"), 7001}};
             for (const auto& [Host, Port] : Addresses)
             {
                 UPendingLevel* Client = Connect(Host);
                 Client->URL.Port = Port;
                 for (INT i = 0; i < 5; i++)
                 {
                     Client->Tick(0.1f);
                     Server->TickDispatch(0.1f);
                     if (!i)
                         Server->ClientConnections.Last()->Log(TEXT("CHALLENGE VER=433 CHALLENGE=7"));
                     Server->TickFlush();
                 }
                 EXPECT_THAT(Received.Lines.back(), AllOf(HasSubstr("?Id="), Not(HasSubstr("Secret"))));
                 Logins.insert(Received.Lines.back());
                 delete Client;
             }
             EXPECT_EQ(Logins.size(), 3u);
         });
}

// Programs that send no ID could otherwise take the host's things, or the place of another guest.
TEST_F(FLoginTest, AGuestWithoutAnIdTakesNobodysPlace)
{
    Host(
        [&]
        {
            for (INT i = 0; i < 2; i++)
                Join(TEXT("Name=Host"), TEXT(""));
            EXPECT_TRUE(FindPlayer(TEXT("Host")) == Viewport->Actor);
            EXPECT_TRUE(FindPlayer(TEXT("Host2")) && FindPlayer(TEXT("Host3")));
        });
}

// Ann's game ends without telling the server, which notices that only after 15 seconds. She comes back before.
TEST_F(FLoginTest, AGuestWhoseGameCrashedFindsHerItemsAgain)
{
    Host(
        [&]
        {
            Join(TEXT("Name=Ann"));
            FindPlayer(TEXT("Ann"))->Health = 33;
            Game->GLevel->GetLevelInfo()->eventServerTravel(TEXT("Wyldmoor"), 1);
            Game->GLevel->GetLevelInfo()->NextSwitchCountdown = 0;
            Tick(2);
            UPendingLevel* Ann = Join(TEXT("Name=Ann"));
            APlayerPawn* const Old = FindPlayer(TEXT("Ann"));
            ASSERT_EQ(Old->Health, 33);
            GMemoryLine.LossPercent = 100;
            delete Ann;
            GMemoryLine.LossPercent = 0;
            TickUnseen(0.1f);
            ASSERT_EQ(FindPlayer(TEXT("Ann")), Old);

            Join(TEXT("Name=Ann"));
            ASSERT_TRUE(FindPlayer(TEXT("Ann")));
            EXPECT_NE(FindPlayer(TEXT("Ann")), Old);
            EXPECT_EQ(FindPlayer(TEXT("Ann"))->Health, 33);
        });
}

// In an address, "#" and "?" end a name. But the host's own name comes from his settings.
TEST_F(FLoginTest, AHostKeepsHisItemsWhateverHisName)
{
    Host(
        [&]
        {
            const auto Travel = [&](const TCHAR* Map, const TCHAR* Name)
            {
                Game->LastBrowseURL.AddOption(Name);
                Game->GLevel->GetLevelInfo()->eventServerTravel(Map, 1);
                Game->GLevel->GetLevelInfo()->NextSwitchCountdown = 0;
                Tick(2);
            };
            Travel(TEXT("Cellar"), TEXT("Name=Tom#1"));
            Viewport->Actor->Health = 33;
            Travel(TEXT("Wyldmoor"), TEXT("Name=Tom#1"));
            ASSERT_TRUE(Find(TEXT("Lift")));
            EXPECT_EQ(Viewport->Actor->Health, 33);

            Travel(TEXT("Cellar"), TEXT("Name=Ann?"));
            Join(TEXT("Name=Ann"));
            EXPECT_TRUE(FindPlayer(TEXT("Ann")) == Viewport->Actor && FindPlayer(TEXT("Ann2")));
        });
}

TEST_F(FLoginTest, WhoPlaysAloneKeepsHisThingsUnderEachName)
{
    Play(u"Cellar?Name=Ann",
         [&]
         {
             INT Health = 10;
             for (const TCHAR* Name : {TEXT("Name=Bea"), TEXT("Name=Bea"), TEXT("Name=Cleo")})
             {
                 Viewport->Actor->Health = ++Health;
                 Game->LastBrowseURL.AddOption(Name);
                 Game->GLevel->GetLevelInfo()->eventServerTravel(TEXT("Cellar"), 1);
                 Tick(20);
                 EXPECT_EQ(Viewport->Actor->Health, Health) << appToUtf8(Name);
             }
         });
}

// A map can have places for players who come from another map, such as through a teleporter. Those who open the map
// begin at its start.
TEST_F(FLoginTest, AHostWithGuestsBeginsWhereAMapBegins)
{
    Host(
        [&]
        {
            const auto Travel = [&](auto Go)
            {
                Join(TEXT("Name=Ann"));
                Go();
                Tick();
                // The host reads that all are about to leave.
                EXPECT_EQ(Viewport->Console->Lines[Viewport->Console->NewestLine],
                          LocalizeProgress(TEXT("Leaving"), TEXT("Engine")));
                Game->GLevel->GetLevelInfo()->NextSwitchCountdown = 0;
                Tick(2);
                ASSERT_TRUE(Find(TEXT("Lift")));
            };
            const auto IsAt = [&](const TCHAR* Start)
            { return (Viewport->Actor->Location - Find(Start)->Location).Size2D() < 2; };
            Travel([&] { Game->GLevel->GetLevelInfo()->eventServerTravel(TEXT("Wyldmoor#FromCellar"), 1); });
            EXPECT_TRUE(IsAt(TEXT("StartAgain")));
            Travel([&] { Viewport->Exec(TEXT("open Wyldmoor")); });
            EXPECT_TRUE(IsAt(TEXT("Start")));
        });
}

// A client must learn that its player was removed, even if the connection loses all packets at that moment.
TEST_F(FLoginTest, ARemovedPlayerIsTold)
{
    Host(
        [&]
        {
            UPendingLevel* Ann = Join(TEXT("Name=Ann"));
            APlayerPawn* Pawn = FindPlayer(TEXT("Ann"));
            ASSERT_TRUE(Pawn);
            GMemoryLine.LossPercent = 100;
            // The pawn belongs to a connected player, so DestroyActor only closes the connection. The pawn is
            // destroyed later.
            EXPECT_FALSE(Game->GLevel->DestroyActor(Pawn));
            Run(Ann, 5);
            GMemoryLine.LossPercent = 0;
            Run(Ann, 100);
            EXPECT_EQ(Ann->Error, LocalizeError(TEXT("NoAnswer"), TEXT("Engine")));
            Tick(5);
            EXPECT_FALSE(FindPlayer(TEXT("Ann")));
            delete Ann;
        });
}

// Whatever a client sends, only a complete login creates a pawn, and the server's game goes on.
TEST_F(FLoginTest, BadLinesChangeNothing)
{
    const std::string Hello = "HELLO MINVER=400 VER=433", Join = "JOIN", Long(300, 'x');
    const struct
    {
        // Lines that the client sends. A LOGIN line needs the right RESPONSE to the server's challenge, which
        // is a random number. If the line has none, the test adds it.
        std::vector<std::string> Lines;
        std::string Answer; // the last line that the server sends
        bool Joins = false;
    } Cases[] = {
        {{"HELLO"}, "UPGRADE MINVER=400 VER=433"},
        {{"HELLO MINVER=434 VER=434"}, "UPGRADE MINVER=400 VER=433"},
        {{Join, "HAVE GUID=1", "SKIP GUID=1", "NETSPEED -5", "USERFLAG x", ""}, ""},
        {{"LOGIN URL=Cellar", Join}, ""},
        {{Hello, Join, "LOGIN RESPONSE=1 URL=Cellar"}, "FAILURE CHALLENGE"},
        {{Hello, "LOGIN RESPONSE=1 URL=Cellar", "LOGIN URL=Cellar", Join}, "FAILURE CHALLENGE"},
        {{Hello, "LOGIN URL=Cellar?Name=Eve", Join}, "FAILURE Wrong password"},
        {{Hello, "LOGIN URL=Cellar?Password=Sesame?Name=Eve?Class=ini:URL.Class", Join, Join, "SKIP GUID=0",
          Hello, "LOGIN URL="},
         "WELCOME LEVEL=Cellar LONE=0",
         true},
        {{Hello, "LOGIN URL=Cellar?Password=Sesame?Class=..\\x.y?Name=" + Long, Join},
         "WELCOME LEVEL=Cellar LONE=0",
         true},
    };
    Host(
        [&]
        {
            ULevel* Level = Game->GLevel;
            Level->GetLevelInfo()->Game->GamePassword = TEXT(" Sesame "); // typed with blanks in the settings
            const auto CountPlayers = [&]
            {
                INT Count = 0;
                for (AActor* Actor : Level->Actors)
                    Count += Actor && Actor->IsA(APlayerPawn::StaticClass());
                return Count;
            };
            for (const auto& Case : Cases)
            {
                SCOPED_TRACE(Case.Lines.back());
                FTestNotify Received;
                UMemoryNetDriver* Driver = UMemoryNetDriver::Connect(&Received);
                // runs the level without drawing
                const auto RunLevel = [&] { Level->Tick(LEVELTICK_All, 0.1f); };
                const auto RunBoth = [&](INT NumTicks)
                {
                    for (; NumTicks; NumTicks--)
                    {
                        Driver->TickDispatch(0.1f);
                        Driver->TickFlush();
                        RunLevel();
                    }
                };
                for (const std::string& SentLine : Case.Lines)
                {
                    FString Line = appFromUtf8(SentLine.c_str());
                    INT Challenge;
                    if (SentLine.starts_with("LOGIN URL") && Received.Lines.size() &&
                        Parse(*FString(appFromUtf8(Received.Lines[0].c_str())), TEXT("CHALLENGE="),
                              Challenge))
                        Line =
                            FString::Printf(TEXT("LOGIN RESPONSE=%i %s"), Game->ChallengeResponse(Challenge),
                                            *Line.Mid(appStrlen(TEXT("LOGIN "))));
                    Driver->ServerConnection->Log(*Line);
                    RunBoth(3);
                }
                RunBoth(3);
                EXPECT_EQ(Received.Lines.size() ? Received.Lines.back() : "", Case.Answer);
                EXPECT_EQ(CountPlayers(), 1 + Case.Joins);
                delete Driver;
                for (INT i = 0; i < 5; i++)
                    RunLevel();
                EXPECT_EQ(CountPlayers(), 1);
            }
            EXPECT_EQ(Game->GLevel, Level);
            EXPECT_EQ(Viewport->Actor, FindPlayer(TEXT("Host")));
        });
}

TEST_F(FLoginTest, TheGamesRulesGetOnlyTheOptionsThatAGuestSends)
{
    Host(
        [&]
        {
            TArray<FClassSource> Sources;
            Sources.AddItem({TEXT("Doorman"), TEXT(R"(class Doorman expands GameInfo;
                string Seen;
                void PreLogin(string Options, string Address, out string Error, out string FailCode)
                {
                    Seen = "Options:" $ Options;
                }
                )")});
            ASSERT_EQ(CompileClasses(UObject::CreatePackage(nullptr, TEXT("Rules")), Sources).Num(), 0);
            ULevel* Level = Game->GLevel;
            auto* Doorman = static_cast<AGameInfo*>(Level->SpawnActor(static_cast<UClass*>(
                UObject::StaticFindObjectChecked(UClass::StaticClass(), ANY_OUTER, TEXT("Doorman")))));
            Level->GetLevelInfo()->Game = Doorman;

            FTestNotify Received;
            UMemoryNetDriver* Driver = UMemoryNetDriver::Connect(&Received);
            Driver->ServerConnection->Log(TEXT("HELLO MINVER=400 VER=433"));
            Driver->TickFlush();
            Tick();
            UNetConnection* Guest = Level->NetDriver->ClientConnections.Last();
            Level->NotifyReceivedText(Guest, *FString::Printf(TEXT("LOGIN RESPONSE=%i URL=Cellar"),
                                                              Game->ChallengeResponse(Guest->Challenge)));
            EXPECT_EQ(Field<FString>(Doorman, TEXT("Seen")), TEXT("Options:"));
            delete Driver;
        });
}

// While a client logs in, the server sends it lines of text. The client ignores lines that it doesn't
// understand. Other lines make it impossible to join, for example one that names an invalid package. The
// login then ends with an error message.
TEST_F(FLoginTest, ClientsRefuseInvalidLines)
{
    const struct
    {
        std::vector<const TCHAR*> Lines;
        // The text that the client's error message must contain. Empty if the client must ignore all of Lines
        // and report no error.
        const char* Error;
    } Cases[] = {
        {{TEXT("UPGRADE MINVER=433")}, "server is too old"},
        {{TEXT("UPGRADE MINVER=434")}, "game is too old"},
        {{TEXT("FAILURE You"), TEXT("FAILCODE BANNED")}, "doesn't let you in"},
        {{TEXT("DLMGR CLASS=ini:URL.Class"), TEXT("DLMGR CLASS=Engine.Pawn"), TEXT("DLMGR"), TEXT("USERFLAG"),
          TEXT("NONSENSE")},
         ""},
        {{TEXT("USES PKG=..\\x")}, "no name of a package"},
        {{TEXT("USES PKG=ini:URL.Class")}, "no name of a package"},
        {{TEXT("USES PKG=Transient")}, "no name of a package"},
        {{TEXT("USES PKG=Engine"), TEXT("WELCOME LEVEL=Cellar")}, "no name of a package"},
        {{TEXT("WELCOME")}, "no name of a package"},
        {{TEXT("USES PKG=Elsewhere FLAGS=0"), TEXT("WELCOME LEVEL=Elsewhere")}, "'Elsewhere' not allowed"},
        // Each of the two packages is small enough to be downloaded, but both together are too large.
        {{TEXT("USES PKG=Huge GUID=1 FLAGS=1 SIZE=300000000"),
          TEXT("USES PKG=Large GUID=2 FLAGS=1 SIZE=300000000"), TEXT("WELCOME LEVEL=Large")},
         "take 573 MB"},
        // SoftDrv is a library of native code, and has no package file. The server claims that SoftDrv and
        // the package Nice have the same GUID. The client finds package files by their GUID. If it downloaded
        // Nice, it would later use this file as the package SoftDrv. So it must refuse the download.
        {{TEXT("USES PKG=Nice GUID=00000007000000000000000000000001 FLAGS=1"),
          TEXT("USES PKG=SoftDrv GUID=00000007000000000000000000000001"), TEXT("WELCOME LEVEL=Nice")},
         "replace SoftDrv"},
        {{TEXT("USES PKG=UdpDrv GUID=00000007000000000000000000000001"),
          TEXT("USES PKG=Nice GUID=00000007000000000000000000000001 FLAGS=1"), TEXT("WELCOME LEVEL=Nice")},
         "replace UdpDrv"},
        {{TEXT("USES PKG=Engine GUID=00000007000000000000000000000001 FLAGS=1"),
          TEXT("WELCOME LEVEL=Engine")},
         "Engine.kv is another version"},
    };
    Play(u"Entry",
         [&]
         {
             UMemoryNetDriver::UseForLevels();
             FTestNotify Received;
             UMemoryNetDriver* Server = UMemoryNetDriver::Listen(&Received);
             for (const auto& [Lines, Error] : Cases)
             {
                 SCOPED_TRACE(appToUtf8(Lines.back()));
                 UPendingLevel* Client = Connect(TEXT("127.0.0.1?Name=Ann?Password=Sesame"));
                 const auto RunBoth = [&]
                 {
                     for (INT i = 0; i < 3; i++)
                     {
                         Client->Tick(0.1f);
                         Server->TickDispatch(0.1f);
                         Server->TickFlush();
                     }
                 };
                 RunBoth();
                 for (const TCHAR* Line : Lines)
                     Server->ClientConnections.Last()->Log(Line);
                 RunBoth();
                 EXPECT_FALSE(Client->Success);
                 EXPECT_THAT(appToUtf8(*Client->Error), HasSubstr(Error));
                 EXPECT_EQ(Client->Error.Len() > 0, *Error != 0);
                 EXPECT_EQ(Client->FailCodeURL,
                           Client->FailCode.Len() ? TEXT("127.0.0.1/Wyldmoor.kvnr?Name=Ann") : TEXT(""));
                 delete Client;
             }
         });
}

// Tests a server that refuses the client, and servers that only name a map. If such a server sends LONE=1,
// the client leaves it, and the player plays his own copy of the map alone. Until then, he stays in his
// current level.
TEST_F(FLoginTest, APlayerStaysUntilTheServerLetsHimIn)
{
    Play(u"Entry",
         [&]
         {
             UMemoryNetDriver::UseForLevels();
             FTestNotify Received;
             UMemoryNetDriver* Server = UMemoryNetDriver::Listen(&Received);
             Server->AddToRoot(); // loading a map collects garbage, which would free Server
             const auto Answer = [&](const std::vector<FString>& Lines)
             {
                 Viewport->Exec(TEXT("open 127.0.0.1?Name=Ann"));
                 const auto RunBoth = [&]
                 {
                     for (INT i = 0; i < 5; i++)
                     {
                         Tick();
                         Server->TickDispatch(1 / 60.f);
                         Server->TickFlush();
                     }
                 };
                 RunBoth();
                 ASSERT_TRUE(Game->GPendingLevel);
                 for (const FString& Line : Lines)
                     Server->ClientConnections.Last()->Log(*Line);
                 RunBoth();
             };

             const ULevel* Entry = Game->GLevel;
             const FString Challenge = TEXT("CHALLENGE VER=433 CHALLENGE=7 STATS=1");
             GConfig->SetString(TEXT("Engine.PlayerPawn"), TEXT("StatsSecret"), TEXT("Sesame"));
             Answer({Challenge, Challenge, TEXT("FAILURE Go away")});
             EXPECT_THAT(Received.Lines.back(),
                         HasSubstr("?Name=Ann?Checksum=509c516fbe6f51035f8f06f2c8fcb783"));
             EXPECT_EQ(Game->GLevel, Entry);
             EXPECT_FALSE(Game->GPendingLevel);
             EXPECT_EQ(Viewport->Actor->ProgressLines[1],
                       LocalizeError(TEXT("RejectedByServer"), TEXT("Engine")));
             const APlayerPawn* Player = Viewport->Actor;
             Player->Level->LevelSeconds += 600; // the error message stays until the player closes it
             EXPECT_GT(Player->ProgressExpiry, Player->Level->LevelSeconds);
             Game->InputEvent(Viewport, IK_Escape, IST_Press);
             EXPECT_LT(Player->ProgressExpiry, Player->Level->LevelSeconds);
             EXPECT_FALSE(Player->bMenuShown);
             Game->InputEvent(Viewport, IK_Escape, IST_Press);
             EXPECT_TRUE(Player->bMenuShown);
             Game->InputEvent(Viewport, IK_Escape, IST_Press);

             // The client plays its own map only if the map's GUID is the one that the server has sent.
             UObject::BeginLoad();
             const FString Guid =
                 UObject::GetPackageLinker(nullptr, TEXT("Cellar"), LOAD_Fatal)->Summary.Guid.String();
             UObject::EndLoad();
             Answer({TEXT("USES PKG=Cellar GUID=1"), TEXT("WELCOME LEVEL=Cellar LONE=1")});
             EXPECT_EQ(Game->GLevel, Entry);
             EXPECT_FALSE(Game->GPendingLevel);

             Answer(
                 {FString(TEXT("USES PKG=Cellar GEN=2 GUID=")) + Guid, TEXT("WELCOME LEVEL=Cellar LONE=1")});
             EXPECT_EQ(GetMap(), TEXT("Cellar"));
             EXPECT_FALSE(Game->GPendingLevel);
             EXPECT_FALSE(Game->GLevel->NetDriver);
             EXPECT_EQ(Viewport->Actor->XLevel, Game->GLevel);
             EXPECT_THAT(Received.Lines, Contains("HAVE GUID=" + appToUtf8(*Guid) + " GEN=1"));
             EXPECT_THAT(Received.Lines, Not(Contains("JOIN")));
             Server->RemoveFromRoot();
             delete Server;
         });
}

// Checks the settings of a dedicated server whose players are on a fast local network.
TEST_F(FLoginTest, AServerUsesItsSettings)
{
    Play(
        u"Cellar -lanplay",
        [&]
        {
            Game->ServerActors.AddItem(TEXT("Engine.GameInfo GamePassword=Sesame Tag=Marked nonsense"));
            Game->Exec(TEXT("open Cellar"));
            const AGameInfo* Found = nullptr;
            for (AActor* Actor : Game->GLevel->Actors)
                if (Actor && Actor->GetClass() == AGameInfo::StaticClass() && Actor != Actor->Level->Game)
                    Found = static_cast<AGameInfo*>(Actor);
            ASSERT_TRUE(Found);
            EXPECT_EQ(Found->GamePassword, TEXT("Sesame"));
            EXPECT_NE(Found->Tag, FName(TEXT("Marked"))); // Tag isn't a config variable, so it stays the same

            ALevelInfo* Info = Found->Level;
            UNetDriver* Driver = Game->GLevel->NetDriver;
            EXPECT_EQ(Info->NetMode, NET_Dedicated);
            Driver->NetServerMaxTickRate = 20;
            for (const auto& [Setting, Rate] : {std::pair{45, 45.f}, {5, 10.f}, {200, 120.f}})
            {
                Driver->LanServerMaxTickRate = Setting;
                EXPECT_EQ(Game->GetMaxTickRate(), Rate);
            }

            // If the next map can't be opened, the current map goes on, and the countdown to the next travel
            // is reset.
            Driver->ServerTravelPause = 7;
            Game->Exec(TEXT("SERVERTRAVEL Nowhere"));
            Game->Tick(5);
            EXPECT_EQ(Game->GLevel->NetDriver, Driver);
            EXPECT_EQ(Info->NextURL, TEXT(""));
            EXPECT_EQ(Info->NextSwitchCountdown, 7);
        },
        1);
    EXPECT_THAT(ReadFile(std::filesystem::path(appToHostPath(GProgramLog.Filename))),
                HasSubstr("Nowhere can't be opened"));
}

// The rules of a mod can save their settings before the host sets a password. They then have an empty one.
TEST_F(FLoginTest, APasswordAppliesToRulesThatHaveSavedTheirSettings)
{
    Play(
        u"Cellar",
        [&]
        {
            Game->GLevel->GetLevelInfo()->Game->SaveConfig();
            // Hosts could also write it into the section of their rules.
            for (const auto& [Section, Password] : {std::pair(TEXT("VGame.BeaconQuest"), TEXT("Mellon")),
                                                    std::pair(TEXT("Engine.GameInfo"), TEXT("Sesame"))})
            {
                GConfig->SetString(Section, TEXT("GamePassword"), Password);
                Game->Exec(TEXT("open Cellar"));
                EXPECT_EQ(Game->GLevel->GetLevelInfo()->Game->GamePassword, Password);
            }
        },
        1);
}

// A server can also refuse a guest who has loaded its map already.
TEST_F(FLoginTest, AGuestReadsThatTheServerHasEndedOnlyIfItHas)
{
    Play(u"Cellar",
         [this]
         {
             for (const auto& [Line, Message] :
                  {std::pair(TEXT("FAILURE There is no free place to start at"),
                             TEXT("The connection failed")),
                   std::pair(TEXT("FAILURE The server has ended"), TEXT("The server has ended"))})
             {
                 Game->Exec(TEXT("open Cellar"));
                 UMemoryNetDriver* Driver = UMemoryNetDriver::Connect(Game->GLevel);
                 Game->GLevel->NotifyReceivedText(Driver->ServerConnection, Line);
                 delete Driver;
                 Tick(2);
                 EXPECT_EQ(Viewport->Actor->ProgressLines[0], Message);
             }
         });
}

// When a server changes its map, its guests wait in the entry level. Only those who can't return need its
// advice.
TEST_F(FLoginTest, AGuestWhoIsRefusedReadsHowToPlayOn)
{
    Play(u"Cellar",
         [this]
         {
             UMemoryNetDriver::UseForLevels();
             const auto ReadsAdvice = [this]
             {
                 const UConsole* Console = Viewport->Console;
                 return Console->LineTime[Console->NewestLine] > 0 &&
                        Console->Lines[Console->NewestLine].InStr(TEXT("loads your saved game")) >= 0;
             };
             Viewport->Exec(TEXT("open 127.0.0.1"));
             Tick();
             ASSERT_TRUE(Game->GPendingLevel);
             FString Error;
             Game->Browse(FURL(nullptr, TEXT("?failed"), TRAVEL_Absolute), nullptr, Error);
             EXPECT_FALSE(ReadsAdvice());
             Game->GPendingLevel->Error = TEXT("The map is missing");
             Tick();
             EXPECT_FALSE(Game->GPendingLevel);
             EXPECT_TRUE(ReadsAdvice());
             EXPECT_EQ(Viewport->Actor->ProgressLines[1], TEXT("The map is missing"));

             // No server answers, or one crashes after its first answer. The usual time-out is longer, because
             // clients may be loading a map.
             FTestNotify Received;
             for (const UBOOL Answers : {0, 1})
             {
                 UMemoryNetDriver* Server = Answers ? UMemoryNetDriver::Listen(&Received) : nullptr;
                 Viewport->Exec(TEXT("open 127.0.0.1"));
                 for (INT i = 0; i < 5; i++)
                 {
                     Tick();
                     if (Server)
                     {
                         Server->TickDispatch(0.3f);
                         Server->TickFlush();
                     }
                 }
                 UNetDriver* Driver = Game->GPendingLevel->NetDriver;
                 EXPECT_EQ(Driver->ServerConnection->LastInPacketId != INDEX_NONE, Answers);
                 Driver->InitialConnectTimeout = 200;
                 for (INT Seconds = 0; Seconds < 65; Seconds++)
                     TickUnseen(1);
                 EXPECT_FALSE(Game->GPendingLevel);
             }
         });
}

// The player doesn't want to wait for the server any longer. If it answered or failed later, he would be torn out of
// his game, or the message about his typing error would disappear.
TEST_F(FLoginTest, WhoOpensAMapNoLongerConnects)
{
    Play(u"Cellar",
         [this]
         {
             UMemoryNetDriver::UseForLevels();
             Viewport->Exec(TEXT("SAVEGAME 0"));
             for (const TCHAR* Command : {TEXT("open Wyldmor"), TEXT("open Cellar"), TEXT("LOADGAME 0")})
             {
                 SCOPED_TRACE(appToUtf8(Command));
                 Viewport->Exec(TEXT("open 127.0.0.1"));
                 Tick();
                 ASSERT_TRUE(Game->GPendingLevel);
                 Viewport->Exec(Command);
                 Tick(2);
                 EXPECT_FALSE(Game->GPendingLevel);
                 EXPECT_NE(Game->GLevel, Game->GEntry);
                 EXPECT_EQ(Viewport->Actor->ProgressLines[1].InStr(TEXT("Wyldmor")) >= 0,
                           FString(Command) == TEXT("open Wyldmor"));
             }
         });
}

// Who comes after the end isn't sent for the ember. Only who plays alone can save the game.
TEST_F(FGameTest, NewPlayersReadOnlyWhatHelpsThem)
{
    Play(u"Wyldmoor",
         [&]
         {
             const auto Greet = [&](UBOOL bIsGreeted = 0) // 0: as if he had just come
             {
                 AGameInfo* Rules = Game->GLevel->GetLevelInfo()->Game;
                 Field<DWORD>(Viewport->Actor, TEXT("bIsGreeted")) = bIsGreeted;
                 Rules->eventPostLogin(Viewport->Actor);
                 return appToUtf8(*Viewport->Console->Lines[Viewport->Console->NewestLine]);
             };
             EXPECT_THAT(Greet(), HasSubstr("The beacon of Wyldmoor is out"));
             Find(TEXT("FireFlame"))->eventTrigger(nullptr, nullptr);
             Game->GLevel->GetLevelInfo()->NetMode = NET_Listen;
             EXPECT_THAT(Greet(), testing::EndsWith("draw a sign"));

             // A guest who comes back gets the ember again that has lit the beacon.
             UClass* Ember = LoadObject<UClass>(nullptr, TEXT("VGame.Ember"), nullptr, LOAD_Fatal, nullptr);
             AActor* Used = Game->GLevel->SpawnActor(Ember);
             Used->eventTouch(Viewport->Actor);
             EXPECT_THAT(Greet(1), testing::EndsWith("It still glows."));
             EXPECT_TRUE(Used->bDeleteMe);
             Game->GLevel->GetLevelInfo()->NetMode = NET_Alone;
             EXPECT_THAT(Greet(), HasSubstr("F6: save"));
         });
}

// Players send such reports to others.
TEST_F(FLoginTest, AReportDoesNotTellThePassword)
{
    Host(
        [&]
        {
            FStringOutputDevice Report;
            Viewport->Exec(TEXT("REPORT the lamp is too dark"), Report);
            EXPECT_THAT(appToUtf8(*Report),
                        AllOf(HasSubstr("lamp"), HasSubstr("Cellar"), Not(HasSubstr("Sesame"))));
        });
}
