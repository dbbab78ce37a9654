#pragma once
// What the core asks of the operating system.

#include <string>
#include "KvGuid.h"
#include "KvTime.h"

// Paths. Inside, "\" separates, letter case is ignored and an absolute path begins with one "\". This is the
// only way out: it finds the file whatever its letter case, and gives the system's UTF-8 form.
CORE_API std::string appToHostPath(const TCHAR* Path);
CORE_API FString appFromHostPath(const std::string& Path);
CORE_API std::string appToUtf8(const TCHAR* Text);
CORE_API FString appFromUtf8(const std::string& Text);

// Directories and names
CORE_API const TCHAR* appBaseDir();
CORE_API const TCHAR* appUserDir();
CORE_API const TCHAR* appComputerName();
CORE_API const TCHAR* appUserName();
CORE_API const TCHAR* appPackage();
CORE_API FGuid appCreateGuid();

// Code modules: plain names, from the base directory only
CORE_API void* appGetDllHandle(const TCHAR* Name);
CORE_API void appFreeDllHandle(void* Handle);
CORE_API void* appGetDllExport(void* Handle, const TCHAR* ProcName);

// Clipboard
CORE_API void appClipboardCopy(const TCHAR* Text);
CORE_API FString appClipboardPaste();

// Web pages and mail, documents of the local user, processes
CORE_API void appLaunchURL(const TCHAR* URL, const TCHAR* Parms = nullptr, FString* Error = nullptr);
CORE_API void appLaunchDocument(const TCHAR* Path, FString* Error = nullptr);
CORE_API void* appCreateProc(const TCHAR* URL, const TCHAR* Parms, UBOOL RealTime = 0);
CORE_API UBOOL appGetProcReturnCode(void* Process, INT* ReturnCode);

// Time
extern CORE_API UBOOL GTimestamp;
extern CORE_API FLOAT GSecondsPerCycle;
CORE_API void appSleep(FLOAT Seconds);
CORE_API void appSystemTime(INT& Year, INT& Month, INT& DayOfWeek, INT& Day, INT& Hour, INT& Min, INT& Sec,
                            INT& MSec);
CORE_API FTime appSecondsSlow();
CORE_API FTime appProcessSeconds();
inline FTime appSeconds()
{
    return GTimestamp ? FTime(DOUBLE(__builtin_ia32_rdtsc()) * GSecondsPerCycle) : appSecondsSlow();
}

// Process control and errors
CORE_API void appRequestExit(UBOOL Force);
CORE_API const TCHAR* appGetSystemErrorMessage(INT Code = 0);
CORE_API void appGetLastError();
CORE_API void appEnableFastMath(UBOOL Enable);

// Turns hardware faults of the calling thread into exceptions that guards can name. Called once by a
// program before it enters its outer guard.
CORE_API void appInstallFaultHandler();

// Called by appInit, appPreExit and appExit
void appPlatformPreInit();
void appPlatformInit();
void appPlatformPreExit();
void appPlatformExit();
