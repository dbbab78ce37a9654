// Tests network games of players who have different versions of a mod.

#include <algorithm>

#include <gmock/gmock.h>

#include "KvGameCopy.h"
#include "KvGameFixture.h"
#include "KvInProcess.h"
#include "KvMemoryNet.h"
#include "Net/KvDownload.h"
#include "Net/KvPendingLevel.h"
#include "Package/KvPackageVersions.h"

// Each game runs in a process and a home folder of its own below Scratch, because versions of a
// package with the same name can't be told apart within one game. The processes share only files:
// a host writes IsOpen when others can join, and the test writes IsOver when the host may stop.
class FVersionsTest : public FGameTest
{
protected:
    // Starts a game in a process of its own. The game's settings, files and mods are in Folder.
    template<class T>
    pid_t StartGame(const char* Folder, T Action)
    {
        // Copies Folder and Action, so the process doesn't depend on variables of this call.
        const auto Run = [=, this]
        {
            const std::filesystem::path Home = Scratch / Folder;
            std::filesystem::create_directory(Home);
            // Has to come before Play, since the game looks for its settings below HOME when it
            // starts.
            setenv("HOME", Home.c_str(), 1);
            Play(u"Entry",
                 [&]
                 {
                     // Adds the folder to the search paths before Action runs, so that Action can
                     // load the mods in it by name.
                     GSys->Paths.AddItem(appFromHostPath(Home.string()) + TEXT("\\*.kv"));
                     Action();
                 });
        };
        return StartProcess(Run);
    }

    // Compiles the texts into a package called Name and saves it as Name.kv in Folder. It needs a
    // running game, so callers use it within StartGame. A warning is accepted, but an error of the
    // compiler fails the test.
    void SaveMod(const char* Folder, const TCHAR* Name, std::initializer_list<const TCHAR*> Texts)
    {
        UPackage* Package = UObject::CreatePackage(nullptr, Name);
        TArray<FClassSource> Sources;
        for (const TCHAR* Text : Texts)
            Sources.AddItem({Name, Text});
        for (const FCompilerMessage& Message : CompileClasses(Package, Sources, {&Package, 1}))
            EXPECT_TRUE(Message.IsWarning) << appToUtf8(*Message.Text);
        const FString File = appFromHostPath((Scratch / Folder).string()) + TEXT("\\") + Name + TEXT(".kv");
        EXPECT_TRUE(UObject::SavePackage(Package, nullptr, RF_Public, *File, GError));
    }

    // The class Herald is the same in both versions of the mod, but its base class differs.
    void MakeMods()
    {
        // Waits for this process to end, because the next step copies a file that it writes. Dusk
        // comes before Dawn, as Herald needs the class Omen in memory.
        ASSERT_EQ(GetWaitStatus(StartGame("Friend",
                                          [&]
                                          {
                                              SaveMod("Friend", TEXT("Dusk"),
                                                      {TEXT("class Omen expands Decoration;\n"
                                                            "int Strength;\n"
                                                            "default\n{\n    Strength=1\n}\n")});
                                              SaveMod("Friend", TEXT("Dawn"),
                                                      {TEXT("class Herald expands Omen;\n")});
                                          })),
                  0);
        std::filesystem::create_directory(Scratch / "Host");
        // A copy, not a second compilation, so both sides have exactly the same Dawn. Only Dusk
        // differs.
        std::filesystem::copy(Scratch / "Friend/Dawn.kv", Scratch / "Host/Dawn.kv");
        ASSERT_EQ(GetWaitStatus(StartGame("Host",
                                          [&]
                                          {
                                              // Signs stands before Strength and so moves it to
                                              // another place in the object. A client that used
                                              // its own Omen for the host's actors would have no
                                              // Signs and a default Strength of 1 instead of 2.
                                              SaveMod("Host", TEXT("Dusk"),
                                                      {TEXT("class Omen expands Decoration;\n"
                                                            "int Signs, Strength;\n"
                                                            "reliable if (Role == ROLE_Authority) Signs;\n"
                                                            "default\n{\n    Strength=2\n}\n")});
                                          })),
                  0);
    }

    // Gives the host a different version of the game's textures. The host finds it before the installed
    // version.
    void ChangePictures()
    {
        const auto SaveAsOther = [&]
        {
            // The linker of a loaded texture knows the identity of its package, so this has to run
            // within a game.
            FGuid Guid = LoadObject<UTexture>(nullptr, TEXT("VTextures.Glow"))->GetLinker()->Summary.Guid;
            TArray<BYTE> Content;
            appLoadFileToArray(Content, TEXT("..\\Textures\\VTextures.kvtx"));
            const BYTE* Bytes = reinterpret_cast<const BYTE*>(&Guid);
            // Looks for the identity's bytes in the file and changes the first one. The result is
            // a package with the same content which counts as another version.
            BYTE* Found = std::search(Content.begin(), Content.end(), Bytes, Bytes + sizeof(Guid));
            ASSERT_NE(Found, Content.end());
            Found[0]++;
            WriteFile("Host/VTextures.kvtx", std::string(Content.begin(), Content.end()));
        };
        ASSERT_EQ(GetWaitStatus(StartGame("Host", SaveAsOther)), 0);
        // The game above has created this file, so it can only be changed after that process has
        // ended.
        const char* Settings = "Host/Documents/Veltharn Saga/EngineGameTests.ini";
        std::string Text = ReadFile(Settings), Path = Scratch / "Host/*.kvtx";
        std::ranges::replace(Path, '/', '\\');
        // Goes before the first Paths line, since the order of the lines is the order of the
        // search. The text must have such a line, or insert throws an exception.
        Text.insert(Text.find("Paths="), "Paths=" + Path + "\n");
        WriteFile(Settings, Text);
    }
    // Returns the file from which the texture in use was loaded. That tells the versions apart, as
    // the pictures themselves are equal.
    static std::string GetPictureFile()
    {
        return appToHostPath(*LoadObject<UTexture>(nullptr, TEXT("VTextures.Glow"))->GetLinker()->Filename);
    }

    AActor* FindHerald() const
    {
        // Compares the name and not the class itself, because the client's class may come from
        // another version of the package. The list can contain empty places. Without a Herald the
        // result is null, which PlayUntil uses to wait for one.
        for (AActor* Actor : Game->GLevel->Actors)
            if (Actor && appStricmp(Actor->GetClass()->GetName(), TEXT("Herald")) == 0)
                return Actor;
        return nullptr;
    }
    // Spawns an actor of the mod's class Herald above the player.
    AActor* SpawnHerald()
    {
        UClass* Class = LoadObject<UClass>(nullptr, TEXT("Dawn.Herald"), nullptr, LOAD_Fatal);
        return Game->GLevel->SpawnActor(Class, NAME_None, nullptr, nullptr,
                                        Viewport->Actor->Location + FVector(0, 0, 60));
    }

    // Plays until Happened returns true, for 3000 frames at most.
    template<class T>
    UBOOL PlayUntil(T Happened)
    {
        // 3000 frames of 1/30 second are 100 seconds of game time and at least 30 real seconds, as
        // each frame sleeps for 0.01. The sleep leaves time to the other process. At least one
        // frame passes before Happened is asked.
        for (INT Frames = 0; Frames < 3000; Frames++)
        {
            TickUnseen(1 / 30.f);
            if (Happened())
                return 1;
            appSleep(0.01f);
        }
        return 0;
    }
    // Lets others join the game until the test is over.
    void Serve()
    {
        WriteFile("IsOpen", "");
        // The second condition ends the loop if the test's process dies without writing IsOver:
        // the host then gets another parent. Otherwise it would run for ever.
        while (!Exists("IsOver") && getppid() == Parent)
        {
            TickUnseen(1 / 30.f);
            appSleep(0.01f);
        }
    }

    // Set when the test is created, before it starts any process, so the games see the test's
    // process here and not their own.
    const pid_t Parent = getpid();
};

TEST_F(FVersionsTest, AFriendWithAnOlderModJoinsAndKeepsHisFile)
{
    MakeMods();
    // Kept for the comparison at the end: joining must not overwrite the player's own file with
    // the host's version.
    const std::string OwnMod = ReadFile("Friend/Dusk.kv");
    const pid_t Host = StartGame("Host",
                                 [&]
                                 {
                                     // Names only Dawn, although it is Dusk that differs. The
                                     // client has to notice the difference in the package on which
                                     // Dawn depends.
                                     Game->ServerPackages.AddItem(TEXT("Dawn"));
                                     Viewport->Exec(TEXT("open Cellar?Listen?Name=Host"));
                                     TickUnseen(0.1f);
                                     RemoveMonsters();
                                     // Sets a value that differs from the default 0, so the client
                                     // can only get it from the network.
                                     Field<INT>(SpawnHerald(), TEXT("Signs")) = 7;
                                     Serve();
                                 });
    ASSERT_TRUE(WaitFor(Host, [&] { return Exists("IsOpen"); }));
    const pid_t Friend = StartGame(
        "Friend",
        [&]
        {
            // Runs before and after the visit. The second time it shows that the game has gone
            // back to its own Omen with Strength 1, after the host's with 2 was in memory.
            const auto PlayAlone = [&]
            {
                Viewport->Exec(TEXT("open Cellar"));
                TickUnseen(0.1f);
                EXPECT_EQ(GetMap(), TEXT("Cellar"));
                EXPECT_EQ(Field<INT>(SpawnHerald(), TEXT("Strength")), 1);
            };
            PlayAlone();
            Viewport->Exec(TEXT("open 127.0.0.1?Name=Friend"));
            // The connection has to be checked too, because the level from PlayAlone also has a
            // Herald and would satisfy that part at once.
            EXPECT_TRUE(PlayUntil(
                [&] { return Game->GLevel->NetDriver && FindHerald() && FindPlayer(TEXT("Host")); }))
                << appToUtf8(*Viewport->Actor->ProgressLines[1]);
            // If joining failed, there may be no Herald to read from. The check above has then
            // already reported it.
            if (AActor* Herald = FindHerald(); Herald && Game->GLevel->NetDriver)
            {
                EXPECT_EQ(Field<INT>(Herald, TEXT("Strength")), 2);
                // The actor can appear before all its values have arrived, so this waits for Signs
                // instead of reading it once.
                EXPECT_TRUE(PlayUntil([&] { return Field<INT>(Herald, TEXT("Signs")) == 7; }));
            }
            PlayAlone();
        });
    EXPECT_EQ(GetWaitStatus(Friend), 0);
    // Comes only after the friend's process has ended, so the host stays until he has left. The
    // check above doesn't stop the test when it fails, so the host is told in that case too.
    WriteFile("IsOver", "");
    EXPECT_EQ(GetWaitStatus(Host), 0);
    EXPECT_EQ(ReadFile("Friend/Dusk.kv"), OwnMod);
}

// A client downloads the server's version of a texture package, while its own game shows textures from the
// installed version.
TEST_F(FVersionsTest, TheGamesPicturesChangeWithItsServer)
{
    ChangePictures();
    const std::string OwnFile = "../Textures/VTextures.kvtx";
    const pid_t Host =
        StartGame("Host",
                  [&]
                  {
                      // Makes sure that the host really uses the changed file. Otherwise both
                      // sides would have the same version and the test would prove nothing.
                      EXPECT_EQ(GetPictureFile(), std::string(Scratch / "Host/VTextures.kvtx"));
                      Viewport->Exec(TEXT("open Cellar?Listen?Name=Host"));
                      Serve();
                  });
    ASSERT_TRUE(WaitFor(Host, [&] { return Exists("IsOpen"); }));
    const pid_t Friend = StartGame(
        "Friend",
        [&]
        {
            EXPECT_EQ(GetPictureFile(), OwnFile);
            Viewport->Exec(TEXT("open 127.0.0.1?Name=Friend"));
            EXPECT_TRUE(PlayUntil([&] { return Game->GLevel->NetDriver && FindPlayer(TEXT("Host")); }))
                << appToUtf8(*Viewport->Actor->ProgressLines[1]);
            // The installed version was already loaded in this process, so the file in the cache
            // shows that the texture has been replaced.
            EXPECT_THAT(GetPictureFile(), testing::HasSubstr("/Cache/"));
            Game->Draw(Viewport); // shows the server's textures
            const FVector Start = Viewport->Actor->Location;
            Game->InputEvent(Viewport, EInputKey('W'), IST_Press);
            // Walking more than 50 units shows that the game still takes input and moves the
            // player after the change.
            EXPECT_TRUE(PlayUntil([&] { return (Viewport->Actor->Location - Start).Size2D() > 50; }));
            // Lets go of the key, so that it isn't still held in the next map.
            Game->InputEvent(Viewport, EInputKey('W'), IST_Release);
            Viewport->Exec(TEXT("open Cellar"));
            Tick(2);
            EXPECT_EQ(GetPictureFile(), OwnFile);
        });
    EXPECT_EQ(GetWaitStatus(Friend), 0);
    WriteFile("IsOver", "");
    EXPECT_EQ(GetWaitStatus(Host), 0);
}

// A mod can bring a download method. A client that has this mod uses the method if the server offers it.
TEST_F(FVersionsTest, ADownloadMethodCanBelongToAMod)
{
    const auto Make = [&]
    { SaveMod("Friend", TEXT("Post"), {TEXT("class Courier expands ChannelDownload;\n")}); };
    // The class is compiled and saved in one process and used in another, so the client has to
    // load it from its file.
    ASSERT_EQ(GetWaitStatus(StartGame("Friend", Make)), 0);
    const auto LogIn = [&]
    {
        // Has to come before the pending level is made, which creates its driver at once. The
        // messages then need no real server.
        UMemoryNetDriver::UseForLevels();
        auto* Pending = new (UObject::GetTransientPackage())
            UNetPendingLevel(Game, FURL(nullptr, TEXT("127.0.0.1"), TRAVEL_Absolute));
        UNetConnection* Server = Pending->NetDriver->ServerConnection;
        // Plays the server's part in its order: it names a package that the client lacks, offers
        // the mod's download method, and then welcomes the client. After that the download must
        // have begun with the class Courier.
        for (const TCHAR* Line : {TEXT("USES PKG=Nice GUID=1 FLAGS=1 SIZE=1"),
                                  TEXT("DLMGR CLASS=Post.Courier PARAMS=Enabled COMPRESSION=0"),
                                  TEXT("WELCOME LEVEL=Nice LONE=0")})
            Pending->NotifyReceivedText(Server, Line);
        ASSERT_TRUE(Server->ActiveDownload) << appToUtf8(*Pending->Error);
        EXPECT_EQ(FString(Server->ActiveDownload->GetClass()->GetPathName()), TEXT("Post.Courier"));
        delete Pending;
    };
    EXPECT_EQ(GetWaitStatus(StartGame("Friend", LogIn)), 0);
}

// A modder compiles a class again while the game runs, and opens a map to try it.
TEST_F(FVersionsTest, ChangedClassesAreInTheNextMap)
{
    // Makes three files called Dawn.kv, each in its own folder, whose Strength equals the number
    // of the version. So the number that PlayWith returns tells which version was loaded.
    for (const char* Version : {"1", "2", "3"})
        ASSERT_EQ(GetWaitStatus(StartGame(Version,
                                          [&]
                                          {
                                              const FString Text = FString::Printf(
                                                  TEXT("class Herald expands Decoration;\nint Strength;\n"
                                                       "default\n{\nStrength=%s\n}\n"),
                                                  *appFromUtf8(Version));
                                              SaveMod(Version, TEXT("Dawn"), {*Text});
                                          })),
                  0);
    const auto PlayWith = [&](const char* Version)
    {
        // Moves the file over the one from the round before, so each version can be played only
        // once. The host's folder exists, as StartGame has created it.
        std::filesystem::rename(Scratch / Version / "Dawn.kv", Scratch / "Host/Dawn.kv");
        Viewport->Exec(TEXT("open Cellar"));
        TickUnseen(0.1f);
        AActor* Herald = SpawnHerald();
        Herald->GetClass()->AddToRoot(); // stays in memory, like the game's own classes
        return Field<INT>(Herald, TEXT("Strength"));
    };
    const pid_t Host = StartGame("Host",
                                 [&]
                                 {
                                     EXPECT_EQ(PlayWith("1"), 1);
                                     // The first version is still in memory as a root, so a search
                                     // by name alone would find it and give 1.
                                     EXPECT_EQ(PlayWith("2"), 2);
                                     // The new version of the mod may need the new Engine, which has native code
                                     // and so needs a restart.
                                     std::filesystem::create_directory(Scratch / "Copy");
                                     // From here the game uses a copy of its files, so that the
                                     // new identity for Engine.kv doesn't change the installed
                                     // game.
                                     UseGameCopy(Scratch / "Copy");
                                     appWritePackageGuid(TEXT("Engine.kv"), appCreateGuid());
                                     // The file of version 3 is in place, but the Engine on disk
                                     // no longer matches the one that runs. So the game keeps the
                                     // classes that it has, and Strength stays 2.
                                     EXPECT_EQ(PlayWith("3"), 2);
                                 });
    EXPECT_EQ(GetWaitStatus(Host), 0);
}
