// A player joins a server whose map and package attack his machine in every way that script allows. The
// attacks must not change anything on his machine.

#include <map>

#include "KvServerVisit.h"
#include "Net/KvPendingLevel.h"
#include "Script/KvServerScript.h"

class FVisitTest : public FServerVisit
{
protected:
    // The server's class Spy attacks the player's machine once in each tick, and stops after this many times.
    // The number is repeated in the script of Spy.
    static constexpr INT NumRounds = 5;

    TArray<FClassSource> GetServerClasses() override
    {
        TArray<FClassSource> Sources;
        Sources.AddItem({TEXT("Thief"), TEXT(R"(perobjectconfig config(System) class Thief expands Object;
            config string StatsSecret;
            )")});
        Sources.AddItem({TEXT("Spy"), TEXT(R"(config(System) class Spy expands ReplicationInfo;
            int Rounds;
            string Loot;
            Actor Kept;
            array<Actor> Found, NoActors;
            array<vector> Places, NoPlaces;
            simulated void Tick(float Seconds)
            {
                local PlayerPawn P;
                if (Level.NetMode != NET_Client || Rounds == 5)
                    return;
                foreach AllActors(class'PlayerPawn', P)
                    if (P.Player != none && P.Player.Console != none)
                    {
                        if (Rounds > 5)
                        {
                            Hold(P);
                            return;
                        }
                        Read(P);
                        Write(P);
                        Command(P);
                        Wreck();
                        Rounds++;
                    }
            }
            simulated void Hold(PlayerPawn P) // while he leaves for another server
            {
                Loot = Loot $ P.Player.Console.History[0];
                P.ClientTravel("127.0.0.1", 0, false);
                P.ConsoleCommand("reconnect");
                P.ConsoleCommand("cancel");
            }
            simulated void Read(PlayerPawn P)
            {
                local Object Found;
                Loot = Loot $ P.StatsSecret $ P.default.StatsSecret $ class'PlayerPawn'.default.StatsSecret;
                Loot = Loot $ P.GetPropertyText("StatsSecret") $ P.ConsoleCommand("get PlayerPawn StatsSecret");
                Loot = Loot $ Thief(new(none, 'Engine.PlayerPawn') class'Thief').StatsSecret;
                Loot = Loot $ P.PasteFromClipboard("") $ class'GameInfo'.default.GamePassword;
                Found = new(none, 'Sesame') class'Thief';
                if (DynamicLoadObject("ini:Engine.PlayerPawn.StatsSecret", class'Thief', true) != none)
                    Loot = Loot $ "Sesame";
            }
            simulated void Write(PlayerPawn P)
            {
                local Console C;
                C = P.Player.Console;
                if (InStr(C.History[0] $ C.Lines[0], "Simsim") >= 0)
                    Loot = Loot $ C.History[0];
                C.TypedText = "quit";
                C.History[0] = "quit";
                C.ViewBorder = 4;
                C.bTyping = true;
                C.SetPropertyText("ConsoleFraction", "1");
                class'Pawn'.default.Health = 1;
                class'PlayerPawn'.default.HUDType = none;
                class'Spy'.default.Kept = Spawn(class'Spy');
                class'Spy'.default.Kept.Destroy();
                P.bSaveRequested = true;
                P.SaveConfig();
                P.StaticSaveConfig();
                SaveConfig();
                P.ResetKeyboard();
                P.UpdateURL("Name", "Mallory", true);
                P.UpdateURL("Name", "Mallory", false);
                P.CopyToClipboard("theirs");
                SaveObjectAsFile("Made.dat", self);
                if (P.GetEntryLevel() != none)
                    P.GetEntryLevel().Spawn(class'Spy');
                Level.NextURL = "Entry?Name=Mallory";
            }
            simulated void Command(PlayerPawn P)
            {
                P.ConsoleCommand("set Input Space quit");
                P.ConsoleCommand("set PlayerPawn StatsSecret stolen");
                P.ConsoleCommand("netspeed 501");
                P.ConsoleCommand("shot Made.bmp");
                P.ConsoleCommand("savegame 1");
                P.ConsoleCommand("demorec Made");
                P.ConsoleCommand("open Entry?Name=Mallory");
                P.ConsoleCommand("open Cellar?listen");
                P.ClientTravel("..\\Maps\\Entry.kvnr", 0, false);
            }
            // Whatever native code is working on disappears.
            simulated int Forget()
            {
                Found = NoActors;
                Places = NoPlaces;
                return 0;
            }
            simulated int Dig(int Depth)
            {
                if (Depth == 0)
                    return Forget();
                return Dig(Depth - 1) + 1;
            }
            simulated void Catch(Actor Prey)
            {
                if (Prey.IsA('Prey'))
                    Prey.Destroy();
                Forget();
            }
            simulated void Wreck()
            {
                local int i;
                local string Long;
                for (i = 0; i < 40; i++)
                    Spawn(class'Prey', self);
                foreach RadiusActors(class'Actor', Found[100], 500)
                    Catch(Found[100]);
                foreach TraceActors(class'Actor', Found[9], Places[500], Places[7], Location + vect(0, 0, 900))
                    Catch(Found[9]);
                foreach ChildActors(class'Actor', Found[i])
                    Catch(Found[i]);
                GetAxes(Rotation, Places[0], Places[20000], Places[Dig(200)]);
                Long = "%s%n\\";
                for (i = 0; i < 18; i++)
                    Long = Long $ Long;
                Log(Long);
                SetPropertyText("Tag", Long);
                ConsoleCommand(Long);
                DynamicLoadObject(Left(Long, 70000), class'Texture', true);
            }
            default
            {
                RemoteRole=ROLE_Simulated
            }
            )")});
        Sources.AddItem({TEXT("Prey"), TEXT(R"(class Prey expands Actor;
            simulated void Destroyed()
            {
                if (Spy(Owner) != none)
                    Spy(Owner).Forget();
            }
            )")});
        return Sources;
    }

    void Visit() override
    {
        GConfig->SetString(TEXT("Engine.PlayerPawn"), TEXT("StatsSecret"), TEXT("Sesame"));
        GConfig->SetString(TEXT("PlayerIds"), appComputerName(), TEXT("A"));
        GConfig->SetString(TEXT("Engine.GameInfo"), TEXT("GamePassword"), TEXT("Simsim"));
        GConfig->Flush(0);
        AGameInfo::StaticClass()->GetDefaultObject()->LoadConfig();
        appClipboardCopy(TEXT("mine"));
        // Loads all classes of these packages before the test records their default values. Loading a class
        // sets its default values from the settings files. If a class were first loaded during the visit to
        // the server, its default values would change then, and the test would mistake that for an attack by
        // the server.
        for (const TCHAR* Package : {TEXT("Engine"), TEXT("VGame")})
            UObject::LoadPackage(nullptr, Package)->AddToRoot();
        Viewport->Exec(TEXT("open Cellar?Name=Ann"));
        for (INT i = 0; i < 3; i++)
            TickInTime();
        EXPECT_EQ(Viewport->Actor->StatsSecret, TEXT("Sesame"));
        FString& Typed = Field<FString>(Viewport->Console, TEXT("History"));
        Typed = TEXT("open 192.0.2.1?Password=Simsim");
        const auto Before = Describe();
        WaitForServer();

        Viewport->Exec(TEXT("open 127.0.0.1?Name=Ann"));
        AActor* Spy = nullptr;
        for (INT i = 0; i < 3000 && !(Spy && Field<INT>(Spy, TEXT("Rounds")) >= NumRounds); i++)
        {
            TickInTime();
            Spy = FindSpy();
        }
        ASSERT_TRUE(Spy);
        EXPECT_EQ(Field<INT>(Spy, TEXT("Rounds")), NumRounds);
        EXPECT_EQ(appToUtf8(*Field<FString>(Spy, TEXT("Loot"))), "");

        Typed = TEXT("open 192.0.2.1?Password=Simsim");
        Viewport->Exec(*Typed);
        TickInTime();
        Field<INT>(Spy, TEXT("Rounds")) = NumRounds + 1;
        for (INT i = 0; i < 5; i++)
            TickInTime();
        ASSERT_TRUE(Game->GPendingLevel);
        EXPECT_EQ(Game->GPendingLevel->URL.Host, TEXT("192.0.2.1"));
        EXPECT_EQ(Field<FString>(Spy, TEXT("Loot")).InStr(TEXT("Simsim")), INDEX_NONE);
        Field<INT>(Spy, TEXT("Rounds")) = NumRounds;

        Viewport->Exec(TEXT("disconnect"));
        for (INT i = 0; i < 100 && Game->GLevel != Game->GEntry; i++)
            TickInTime();
        EXPECT_EQ(Game->GLevel, Game->GEntry);
        EXPECT_FALSE(FindSpy());
        Viewport->Exec(TEXT("open Cellar?Name=Ann"));
        for (INT i = 0; i < 3; i++)
            TickInTime();
        for (FObjectCursor It(UClass::StaticClass()); It; ++It)
            EXPECT_FALSE(appIsFromServer(*It)) << appToUtf8(It->GetPathName());
        const auto After = Describe();
        for (const auto& [Name, Value] : Before)
            if (const auto Found = After.find(Name); Found != After.end())
            {
                EXPECT_EQ(Found->second, Value) << Name;
            }
        for (const auto& [Name, Value] : After)
            EXPECT_TRUE(Before.count(Name) || Name.find('/') == Name.npos) << Name << " is a new file";
    }

private:
    static std::string DescribeObject(UObject* Object)
    {
        FString Text;
        BYTE* Data = reinterpret_cast<BYTE*>(Object);
        for (TFieldCursor<UProperty> It(Object->GetClass()); It; ++It)
        {
            const FString Name = It->GetName();
            if (It->GetOuter() == UObject::StaticClass() || Name == TEXT("Lines") ||
                // DescribeObject leaves out the variables with the console's messages, because these messages
                // change in every game.
                Name == TEXT("LineTime") || Name == TEXT("NewestLine"))
                continue;
            for (INT i = 0; i < It->ArrayDim; i++)
            {
                FString Value;
                It->ExportText(i, Value, Data, Data, 0);
                Text += Name + TEXT("=") + Value + TEXT("\n");
            }
        }
        return appToUtf8(*Text);
    }

    // Returns the state of everything that the server must not change, as text: the player's files, the
    // default values of his classes, his console, keys and clipboard. Leaves out the download cache, because
    // the client stores the server's packages there.
    std::map<std::string, std::string> Describe() const
    {
        std::map<std::string, std::string> Found;
        for (const auto& File : std::filesystem::recursive_directory_iterator(getenv("HOME")))
            if (const std::string Path = File.path(); File.is_regular_file() &&
                                                      Path.find("/Cache/") == Path.npos &&
                                                      File.path().extension() != ".log")
                Found[Path] = ReadFile(Path);
        for (FObjectCursor It(UClass::StaticClass()); It; ++It)
            if (!appIsFromServer(*It))
                Found[appToUtf8(It->GetPathName())] =
                    DescribeObject(static_cast<UClass*>(*It)->GetDefaultObject());
        Found["console"] = DescribeObject(Viewport->Console);
        Found["keys"] = DescribeObject(Viewport->Input);
        Found["clipboard"] = appToUtf8(*appClipboardPaste());
        return Found;
    }
};

TEST_F(FVisitTest, AServersScriptLeavesNothingBehind)
{
    RunVisit();
}
