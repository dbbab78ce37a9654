#include "KvEngineWin.h"

static void UpdateWorld(UEngine* Engine, FTime& LastTime)
{
    guard(UpdateWorld);
    const FTime Now = appSeconds();
    const FLOAT DeltaTime = Max((Now - LastTime).GetFloat(), 0.f); // the clock may go back, see below
    Engine->MeasuredTickRate = 1.f / DeltaTime;
    Engine->Tick(DeltaTime);
    if (GWindowManager)
        CastChecked<USubsystem>(GWindowManager)->Tick(DeltaTime);
    LastTime = Now;
    unguard;
}

static void EnforceTickRate(UEngine* Engine, FTime FrameStart)
{
    guard(EnforceTickRate);
    if (!Engine->HasFrameCap())
        return;
    // A level simulates at least 5 ms in each tick. If ticks were shorter, the game would run too fast. The sixth
    // millisecond is a reserve, because appSleep leaves out fractions.
    constexpr FLOAT MinTickTime = 0.006f;
    const FLOAT MaxTickRate = Engine->GetMaxTickRate();
    const FLOAT TickTime = MaxTickRate > 0 ? Max(1.f / MaxTickRate, MinTickTime) : MinTickTime;
    // Never sleeps longer than a tick: while a computer sleeps, its cycle counter may begin anew, so the clock
    // goes back, often by hours.
    appSleep(Clamp(TickTime - (appSeconds() - FrameStart).GetFloat(), 0.f, TickTime));
    unguard;
}

// Handles the user's input. In the editor, an error is shown instead of ending the program, so that no work
// is lost.
static void HandleUserInput()
{
    try
    {
        PumpMessages();
    }
    catch (const TCHAR* Message)
    {
        if (!GIsEditor)
            throw;
        GLog->Log(NAME_Warning, Message);
        GDesktop->MessageBox(*FString(Message), appPackage(), MESSAGEBOX_Error);
    }
}

void MainLoop(UEngine* Engine)
{
    guard(MainLoop);
    checkthat(Engine);
    if (GLogWindow)
        GLogWindow->SetExec(Engine);
    GIsRunning = 1;
    for (FTime LastTime = appSeconds(); GIsRunning && !GIsRequestingExit;)
    {
        UpdateWorld(Engine, LastTime);
        EnforceTickRate(Engine, LastTime);
        HandleUserInput();
        constexpr FLOAT BackgroundNap = 0.01f;
        if (GIsEditor && !IsInForeground())
            appSleep(BackgroundNap); // leaves more processor time to the active program
    }
    GIsRunning = 0;
    if (GLogWindow)
        GLogWindow->SetExec(nullptr);
    GExec = nullptr;
    unguard;
}
