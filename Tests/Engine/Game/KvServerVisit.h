#pragma once
// A player joins an attacker's server. Three processes take part, each with a home folder of its own: the
// first makes the server's package "Trap", and the other two are the server and its guest.

#include <atomic>
#include <sys/mman.h>

#include "KvGameFixture.h"
#include "KvInProcess.h"

class FServerVisit : public FGameTest
{
protected:
    // Returns the script classes of package Trap, which the server's guests download. One of them must have
    // the name Spy: the server creates an actor of this class and sends it to each guest.
    virtual TArray<FClassSource> GetServerClasses() = 0;
    virtual void Visit() = 0; // what the player does who joins the server
    virtual const char* GetMapName() const { return "Cellar"; }
    virtual void PrepareServer() {} // runs on the server before the first player joins
    virtual void TickServer() { TickInTime(); }

    void RunVisit()
    {
        ASSERT_EQ(GetWaitStatus(StartInHome("Maker",
                                            [&]
                                            {
                                                Play(
                                                    u"Entry", [&] { MakePackage(); }, 1);
                                            })),
                  0);
        const pid_t Server = StartInHome("Mallory",
                                         [&]
                                         {
                                             Play(
                                                 u"Entry", [&] { Serve(); }, 1);
                                         });
        const pid_t Guest = StartInHome("Ann", [&] { Play(u"Entry?Name=Ann", [&] { Visit(); }); });
        EXPECT_EQ(GetWaitStatus(Guest), 0);
        SharedState.IsOver = 1;
        EXPECT_EQ(GetWaitStatus(Server), 0);
    }

    void WaitForServer()
    {
        while (!SharedState.IsOpen && getppid() == Parent)
            appSleep(0.1f);
    }

    void TickInTime()
    {
        const FTime Now = appSeconds();
        Game->Tick((Now - LastTick).GetFloat());
        LastTick = Now;
        appSleep(Max(1 / 30.f - (appSeconds() - Now).GetFloat(), 0.f));
    }

    // Connects to the server, unless this client is connected already. Returns the actor of class Spy that
    // the server has created and sent to the client. If the server's data has destroyed the client's copy of
    // this actor, the client leaves the server's game and joins it again. Returns null if no Spy arrives.
    AActor* Join(const TCHAR* Options = TEXT(""))
    {
        if (!FindSpy())
            Viewport->Exec(*(FString(TEXT("open 127.0.0.1?Name=Ann")) + Options));
        for (INT i = 0; i < 3000; i++)
        {
            TickInTime();
            if (AActor* Spy = FindSpy(); Spy && Viewport->Actor && Viewport->Actor->XLevel == Game->GLevel)
                return Spy;
        }
        return nullptr;
    }

    FString InScratch(const char* Name) const { return appFromHostPath(Scratch / Name); }

    AActor* FindSpy() const
    {
        for (AActor* Actor : Game->GLevel->Actors)
            if (Actor && appStricmp(Actor->GetClass()->GetName(), TEXT("Spy")) == 0)
                return Actor;
        return nullptr;
    }

private:
    struct FSharedState
    {
        std::atomic<INT> IsOpen, IsOver;
    };

    pid_t StartInHome(const char* Name, const std::function<void()>& Run)
    {
        std::filesystem::create_directory(Scratch / Name);
        return StartProcess(
            [&]
            {
                setenv("HOME", (Scratch / Name).c_str(), 1);
                Run();
            });
    }

    void MakePackage()
    {
        UPackage* Package = UObject::CreatePackage(nullptr, TEXT("Trap"));
        for (const FCompilerMessage& Message : CompileClasses(Package, GetServerClasses(), {&Package, 1}))
            ADD_FAILURE() << appToUtf8(*Message.Text) << " " << Message.Line;
        EXPECT_TRUE(UObject::SavePackage(Package, nullptr, RF_KeepUnref, *InScratch("Trap.kv")));
    }

    void Serve()
    {
        GSys->Paths.AddItem(InScratch("*.kv"));
        Game->ServerPackages.AddItem(TEXT("Trap"));
        Game->ServerActors.AddItem(TEXT("Trap.Spy"));
        std::filesystem::copy(std::string(TREE "/Maps/") + GetMapName() + ".kvnr", Scratch / "Lair.kvnr");
        Game->Exec(*(FString(TEXT("open ")) + InScratch("Lair.kvnr")));
        PrepareServer();
        SharedState.IsOpen = 1;
        while (!SharedState.IsOver && getppid() == Parent)
            TickServer();
    }

    FSharedState& SharedState = *static_cast<FSharedState*>(
        mmap(nullptr, sizeof(FSharedState), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    const pid_t Parent = getpid();
    FTime LastTick = appSeconds();
};
