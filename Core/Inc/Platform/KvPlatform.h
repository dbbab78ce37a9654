#pragma once
// The interface to the operating system.

#include <string>
#include "Base/KvGuard.h"
#include "Base/KvGuid.h"
#include "Base/KvTime.h"

// Paths. The engine's paths are separated by "\", ignore letter case, and begin with one "\" if they are
// absolute. Every path that leaves the engine goes through appToHostPath: it finds the file in any letter
// case and returns the system's path in UTF-8.
CORE_API std::string appToHostPath(const TCHAR* Path);
CORE_API FString appFromHostPath(const std::string& Path);
CORE_API FString appToDisplayPath(const FString& Path); // the system's path, for messages and titles

// Convert between 16-bit text and UTF-8. Each byte that isn't valid UTF-8 becomes one character, which is
// converted back to the same byte.
CORE_API std::string appToUtf8(const TCHAR* Text);
CORE_API std::u16string appToUtf16(const std::string& Text); // may be called before the allocator exists
// Decodes one character of at most Left bytes. Returns its length, or 0 if the bytes are invalid.
CORE_API INT appReadUtf8(const ANSICHAR* Text, size_t Left, DWORD& Code);
inline FString appFromUtf8(const std::string& Text)
{
    return appToUtf16(Text).c_str();
}
CORE_API INT winGetSizeANSI(const TCHAR* Text); // size in bytes as UTF-8, including the terminating zero
CORE_API INT winGetSizeUNICODE(const ANSICHAR* Text);
CORE_API ANSICHAR* winToANSI(ANSICHAR* Dest, const TCHAR* Text, INT Count);
CORE_API ANSICHAR* winToOEM(ANSICHAR* Dest, const TCHAR* Text, INT Count);
CORE_API TCHAR* winToUNICODE(TCHAR* Dest, const ANSICHAR* Text, INT Count);
CORE_API TCHAR* QUELT_ANSI_TO_TCHAR(const ANSICHAR* Text); // the caller must free the returned text

// Functions for files that several programs share. Only one process can lock a folder; the lock also ends
// with the process.
CORE_API void* appLockFolder(const TCHAR* Path);
CORE_API void appUnlockFolder(void* Lock);
CORE_API UBOOL appSyncFile(const TCHAR* Path); // waits until the file or folder is stored on the disk

// Folders, and the names of the computer, the user and the program
CORE_API const TCHAR* appBaseDir();
CORE_API const TCHAR* appUserDir();
// Resolves a relative path against the folder in which the user started the program.
CORE_API FString appStartPath(const TCHAR* Path);
CORE_API const TCHAR* appComputerName();
CORE_API const TCHAR* appUserName();
CORE_API const TCHAR* appPackage();
CORE_API FString appExecutable(); // returns the path of the running program's file
CORE_API FGuid appCreateGuid();
CORE_API UBOOL IsOSVer2kOrXP();

// Load code modules by name. The name can't contain a path, because only the base directory is searched.
CORE_API void* appGetDllHandle(const TCHAR* Name);
CORE_API void appFreeDllHandle(void* Handle);
CORE_API void* appGetDllExport(void* Handle, const TCHAR* ProcName);

// Services that need a program with windows. Without one, messages go to standard error, questions to the
// terminal, and copied text stays in the process.
enum EMessageBox
{
    MESSAGEBOX_Note,
    MESSAGEBOX_Error,
    MESSAGEBOX_YesNo, // Escape and the close button mean "no"
    MESSAGEBOX_OkCancel,
    MESSAGEBOX_MustAnswer, // yes or no; only the buttons close the message box
    MESSAGEBOX_NoYes,      // Enter means "no"; for questions where "yes" loses data
};
class CORE_API FDesktop
{
public:
    // Shows a message box. Returns 0 if the user answers "no" or "cancel".
    virtual UBOOL MessageBox(const TCHAR* Text, const TCHAR* Caption, EMessageBox Kind);
    virtual void ClipboardCopy(const TCHAR* Text);
    virtual FString ClipboardPaste();
    virtual void Quit() {} // ends the message loop; may be called on any thread
};
extern CORE_API FDesktop* GDesktop;

// A message box with an OK button.
CORE_API void appMessageBox(const TCHAR* Text, const TCHAR* Caption);
template<class... T>
void appMsgf(const TCHAR* Format, const T&... Args)
{
    guard(appMsgf);
    TCHAR Text[4096];
    appSprintf(Text, Format, Args...);
    appMessageBox(Text, TEXT("Message"));
    unguard;
}
template<class... T>
void appDebugMessagef(const TCHAR* Format, const T&... Args)
{
    TCHAR Text[4096];
    appSprintf(Text, Format, Args...);
    appMessageBox(Text, TEXT("appDebugMessagef"));
}

// Access to the clipboard
CORE_API void appClipboardCopy(const TCHAR* Text);
CORE_API FString appClipboardPaste();

// Open web pages and mail addresses (appLaunchURL), open documents and programs that the local user has
// chosen (appLaunchDocument), and start child processes (appCreateProc). A command line is split into
// arguments at blanks outside of quotes.
CORE_API void appLaunchURL(const TCHAR* URL, const TCHAR* Parms = nullptr, FString* Error = nullptr);
CORE_API void appLaunchDocument(const TCHAR* Path, const TCHAR* Parms = nullptr, FString* Error = nullptr);
CORE_API void* appCreateProc(const TCHAR* URL, const TCHAR* Parms, UBOOL RealTime = 0);
CORE_API UBOOL appGetProcReturnCode(void* Process, INT* ReturnCode);

// Functions that measure time and wait
extern CORE_API UBOOL GTimestamp;
extern CORE_API FLOAT GSecondsPerCycle;
constexpr INT CYCLES_TO_MEASURE = 34; // processor cycles that a time measurement itself takes
CORE_API void appSleep(FLOAT Seconds);
CORE_API void appSystemTime(INT& Year, INT& Month, INT& DayOfWeek, INT& Day, INT& Hour, INT& Min, INT& Sec,
                            INT& MSec);
CORE_API FTime appSecondsSlow();
CORE_API FTime appProcessSeconds();
inline FTime appSeconds()
{
    return GTimestamp ? FTime(DOUBLE(__builtin_ia32_rdtsc()) * GSecondsPerCycle) : appSecondsSlow();
}

// Functions for ending the program, system errors and the processor's floating-point mode
CORE_API void appRequestExit(UBOOL Force);
CORE_API const TCHAR* appGetSystemErrorMessage(INT Code = 0);
CORE_API void appGetLastError();
CORE_API void appEnableFastMath(UBOOL Enable);

// Turns hardware faults, such as an access through a null pointer, into exceptions. Each guard through which
// such an exception passes adds its name to the error history (KvGuard.h). Also reports exceptions that no
// guard has caught. A program calls this function once, on its main thread, before it enters its outermost
// guard.
CORE_API void appInstallFaultHandler();

// Total and available memory, in kilobytes
struct FMemoryStatus
{
    INT PhysicalTotal, PhysicalLeft;
    INT PageFileTotal, PageFileLeft;
    INT VirtualTotal, VirtualLeft;
};
CORE_API FMemoryStatus appGetMemoryStatus();

// Steps of the core's start-up, called by appInit
void appPlatformPreInit();
void appPlatformInit();
