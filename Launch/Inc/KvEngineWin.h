#pragma once
// Starting and running the engine: shared by all programs that show it in windows.

#include "Engine.h"
#include "KvProgram.h"
#include "Window.h"

// Makes the engine that the settings name, and starts it. Null: there is nothing to run, as the command line asked for
// one thing that is done. Calling FinishEngine ends it, before the core ends. If the engine isn't of the class Base, the program
// ends with a message that names both.
UEngine* InitEngine(UClass* Base = nullptr);
void FinishEngine(UEngine* Engine);

// Other starts of the game hand their command line over to this one.
void BecomeRunningGame();

// Writes no settings any more: another run has them now.
void LeaveSettings();

// Runs frames until the program is to end.
void MainLoop(UEngine* Engine);

// A picture in the middle of the screen while the program is busy. Without a file it is the last one again.
void ShowSplash(const TCHAR* Filename);
void HideSplash();
UBOOL IsSplashShown();

// Console commands that open windows. The engine gets the others.
class FExecHook : public FExec, public FNotifyHook
{
public:
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar) override;
    void NotifyDestroy(void* Src) override;

private:
    void ShowPreferences();

    WConfigProperties* Preferences = nullptr;
};
