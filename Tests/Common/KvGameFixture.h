#pragma once
// Runs the game in this process, without a visible window.
//
//     TEST_F(FGameTest, ...) { Play(TEXT("Entry"), [&] { Game->Tick(1 / 60.f); ... }); }

#include <unistd.h>

#include "Game/KvGameEngine.h"
#include "KvCompiler.h"
#include "KvEngineWin.h"
#include "KvField.h"
#include "KvPrintTo.h"
#include "KvScratchFolder.h"

class FGameTest : public testing::Test, protected FScratchFolder
{
protected:
    FGameTest()
    {
        setenv("HOME", Scratch.c_str(), 1);
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
    }

    // Runs Action in a game that has opened Address. A server has no client, so Viewport is null there.
    template<class T>
    void Play(const std::u16string& Address, T Action, UBOOL IsServer = 0)
    {
        GIsClient = !IsServer;
        GIsServer = GIsScriptable = 1;
        const auto Main = [&]
        {
            if (!IsServer)
                InitWindowing();
            GConfig->SetInt(TEXT("URL"), TEXT("Port"), Port);
            GSys->CachePath = appFromHostPath(getenv("HOME") + std::string("/Cache"));
            Game = CastChecked<UGameEngine>(InitEngine());
            HideSplash();
            Viewport = IsServer ? nullptr : Game->Client->Viewports(0);
            if (!IsServer)
                Field<INT>(Game->Client, TEXT("FrameRate")) = 0; // 0: no frame rate limit
            GIsRunning = 1;
            Action();
            GIsRunning = 0;
            FinishEngine(Game);
            return 0;
        };
        EXPECT_EQ(
            RunProgram({.CommandLine = u"test " + Address + u" -NOFRONTEND LOG=test.log", .Main = Main}), 0)
            << ReadFile(std::filesystem::path(appToHostPath(GProgramLog.Filename)));
    }
    void Tick(INT Count = 1)
    {
        while (Count-- > 0)
            Game->Tick(1 / 60.f);
    }
    // Runs a frame without drawing the level. This makes tests much faster, because drawing takes the largest
    // part of a frame's time.
    void TickUnseen(FLOAT Seconds)
    {
        if (APlayerPawn* Hero = Viewport->Actor)
            Hero->ShowFlags &= ~(SHOW_Realtime | SHOW_RealtimeAlways);
        Game->Tick(Seconds);
    }
    FString GetMap() const { return Game->GLevel->URL.Map; }

    // These functions find or remove actors.
    template<class T = AActor>
    T* Find(const TCHAR* Name) const
    {
        for (AActor* Actor : Game->GLevel->Actors)
            if (Actor && !Actor->bDeleteMe && appStricmp(Actor->GetName(), Name) == 0)
                return Cast<T>(Actor);
        return nullptr;
    }
    APlayerPawn* FindPlayer(const TCHAR* Name)
    {
        for (AActor* Actor : Game->GLevel->Actors)
            if (APlayerPawn* Pawn = Cast<APlayerPawn>(Actor);
                Pawn && Pawn->PlayerReplicationInfo && Pawn->PlayerReplicationInfo->PlayerName == Name)
                return Pawn;
        return nullptr;
    }
    // Removes the monsters, which would push the players about.
    void RemoveMonsters()
    {
        for (INT i = 0; i < Game->GLevel->Actors.Num(); i++)
            if (APawn* Pawn = Cast<APawn>(Game->GLevel->Actors(i)); Pawn && !Pawn->GetPlayerPawn())
                Game->GLevel->DestroyActor(Pawn);
    }

    // The port of this test's servers. It depends on the process, so that tests can run at the same time.
    const INT Port = 10000 + getpid() % 50000;
    UGameEngine* Game;
    UViewport* Viewport;
};
