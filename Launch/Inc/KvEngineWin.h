#pragma once
// Starts and runs the engine, for all programs that show it in windows.

#include "Engine.h"
#include "Host/KvProgram.h"
#include "Window.h"

// Creates and starts the engine that the settings name. The game shows its menu instead, unless the command
// line starts a game directly. The user chooses a game there, and the menu starts it in a new process.
//
// Returns null if this process needs no engine. That is so after the menu, or if the command line asks for a
// single task, such as a console command. If the engine isn't of the class Base, the program ends with an
// error message. Call FinishEngine before the core ends.
UEngine* InitEngine(UClass* Base = nullptr);
void FinishEngine(UEngine* Engine);

// Lets the menu or the game handle the command lines of later starts, unless another process receives them.
void ListenForLaterStarts();

// Stops saving settings, because another process uses them now.
void StopSavingSettings();

// Runs frames until the program is asked to exit.
void MainLoop(UEngine* Engine);

// Shows a splash picture in the middle of the screen while the program is busy. An empty name shows the last
// picture again.
void ShowSplash(const TCHAR* Filename);
void HideSplash();

// Handles console commands that open windows.
class FExecHook : public FExec, public FNotifyHook
{
public:
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar) override;
    void NotifyDestroy(void* Src) override;

private:
    void ShowPreferences();

    WConfigProperties* Preferences = nullptr;
};
