#pragma once
// The global variables of the core, and the functions that start it and shut it down.

#include "Base/KvHost.h"
#include "Platform/KvPlatform.h"

class UDebugger;
class URenderDevice;
class USubsystem;
class USystem;
class FFileStream;

// What the program is, and which stage it has reached; set by the host program
extern CORE_API UBOOL GIsEditor;     // the program runs as an editor
extern CORE_API UBOOL GIsClient;     // the program renders and takes input
extern CORE_API UBOOL GIsServer;     // the program has authority over the level
extern CORE_API UBOOL GIsScriptable; // script events may run
extern CORE_API UBOOL GIsTool;       // the program is a tool: it plays no game and doesn't use save slots
extern CORE_API UBOOL GIsRunning;    // the frame loop is running
extern CORE_API UBOOL GIsStarted;    // the core is running; localised texts are available
extern CORE_API UBOOL GIsGuarded;    // fatal errors are thrown as exceptions; if 0, they end the program
extern CORE_API UBOOL GLazyLoad;     // lazy arrays are loaded at their first use

// State of the running program
extern CORE_API UBOOL GIsSlowTask;
extern CORE_API UBOOL GIsRequestingExit;
extern CORE_API UBOOL GIsCriticalError;
extern CORE_API UBOOL GIsStrict;
extern CORE_API TCHAR GErrorHist[4096];
extern CORE_API TCHAR GCdPath[256];
extern CORE_API SQWORD GTicks;
extern CORE_API DWORD GCurrentViewport;

// Properties of the operating system and the hardware
extern CORE_API UBOOL GUnicode, GUnicodeOS;
extern CORE_API UBOOL GIsMMX, GIsPentiumPro, GIsKatmai, GIsK6, GIs3DNow;
extern CORE_API DWORD GPageSize, GProcessorCount, GPhysicalMemory;

// How far sounds can be heard
extern CORE_API FLOAT GAudioDefaultRadius, GAudioMaxRadiusMultiplier;

// Words such as "yes" and "none" in the user's language
extern CORE_API TCHAR GYes[64], GNo[64], GTrue[64], GFalse[64], GNone[64];

// Objects that the whole program shares
extern CORE_API USystem* GSys;
extern CORE_API FFileStream* GFileStream;
extern CORE_API USubsystem* GWindowManager;
extern CORE_API UDebugger* GDebugger;
extern CORE_API URenderDevice* GRenderDevice;

// Performance counters. The first two count the processor cycles that the memory allocator and its log of
// allocations have used. The engine fills the others, for example with the number of new particles.
struct FStats
{
    DWORD MallocCycles;
    DWORD MallocLogCycles;
    DWORD Counters[62];
};
extern CORE_API FStats GStat;

// A time in seconds for debugging. Set it in the code that you examine, and the console command GTIME writes
// it to the log.
extern CORE_API FTime GTempTime;

// Start and end the core
CORE_API void appInit(const TCHAR* Package, const TCHAR* CmdLine, FMalloc* Malloc, FOutputDevice* Log,
                      FOutputDeviceError* Error, FFeedbackContext* Warn, FFileManager* FileManager,
                      FConfigCache* (*ConfigFactory)(), UBOOL RequireConfig);
CORE_API void appPreExit();
CORE_API void appExit();
CORE_API const TCHAR* appCmdLine();

// Return or change the folder of the current save slot
CORE_API const TCHAR* appSaveSlotDir();
CORE_API const TCHAR* appSetSaveSlotDir(INT Slot);
// Returns whether this program owns the save slot: only the first program that uses a slot owns it, and
// others must not write to it.
CORE_API UBOOL appOwnsSaveSlot();
// Gives up the save slot, the folder with the files of a saved game. Only one running program can own a slot.
// So a program that restarts itself gives up the slot first, and the new process can own it.
CORE_API void appReleaseSaveSlot();
CORE_API void SavePersistentActorCache();
CORE_API void LoadPersistentActorCache();

// Cleans the download cache: deletes temporary files, and files that are older than the settings allow.
CORE_API void appCleanFileCache();
