// kvcc server: runs the configured game without a client.

#include "Game/KvEngine.h"

KV_IMPLEMENT_CLASS(UServerCommandlet)

void UServerCommandlet::StaticConstructor()
{
    HelpSummary = TEXT("Runs a game that others join: kvcc server [MAP]");
    bLogToConsole = bServer = bLazyLoad = 1;
    bClient = bEditor = 0;
}

INT UServerCommandlet::Main(const TCHAR* Parms)
{
    guard(UServerCommandlet::Main);
    TCHAR Language[256];
    if (GConfig->GetString(TEXT("Engine.Engine"), TEXT("Language"), Language, 256))
        SetLanguage(Language);
    UEngine* Engine = MakeConfigured<UEngine>(TEXT("GameEngine"));
    Engine->Init();

    GIsRunning = 1;
    FTime LastTick = appSeconds(), SecondStart = LastTick;
    INT Ticks = 0;
    while (GIsRunning && !GIsRequestingExit)
    {
        guard(UpdateWorld);
        const FTime Now = appSeconds();
        Engine->Tick(Max((Now - LastTick).GetFloat(), 0.f)); // the clock may go back, see below
        LastTick = Now;
        Ticks++;
        if (const FLOAT Elapsed = (Now - SecondStart).GetFloat(); Elapsed > 1)
        {
            Engine->MeasuredTickRate = Ticks / Elapsed;
            SecondStart = Now;
            Ticks = 0;
        }
        unguard;

        guard(EnforceTickRate);
        if (const FLOAT Rate = Engine->GetMaxTickRate(); Rate > 0)
            // never longer than a frame, because the clock may go back when the computer has slept
            appSleep(Clamp(1 / Rate - (appSeconds() - LastTick).GetFloat(), 0.f, 1 / Rate));
        unguard;
    }
    GIsRunning = 0;
    Engine->Exit(); // closes the connections, which notifies the players
    return 0;
    unguard;
}
