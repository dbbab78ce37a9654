#include <cerrno>
#include "Host/FOutputDeviceErrorWindows.h"
#include "Base/KvErrorAdvice.h"
#include "Script/KvVisit.h"

void FOutputDeviceErrorWindows::Serialize(const TCHAR* Message, EName Event)
{
    FVisit::CatchError(Message);
    const INT LastError = errno;
    if (GIsCriticalError)
        GLog->Logf(NAME_Critical, TEXT("Error reentered: %s"), Message);
    else
    {
        GIsCriticalError = 1;
        ErrorType = Event;
        GLog->Log(NAME_Critical, TEXT("appError called:"));
        GLog->Log(NAME_Critical, Message);
        errno = LastError; // restores errno, which the calls above may have changed
        GLog->Logf(NAME_Critical, TEXT("Windows GetLastError: %s (%i)"), appGetSystemErrorMessage(LastError),
                   LastError);

        // Lets objects release the screen and other devices. This can cause further errors.
        UObject::StaticShutdownAfterError();

        appStrcpy(GErrorHist, Message);
        appStrcat(GErrorHist, TEXT("\r\n\r\n"));
        ErrorPos = appStrlen(GErrorHist);
        if (GIsGuarded)
        {
            appStrcat(GErrorHist, LocalizeError("History", TEXT("Core")));
            appStrcat(GErrorHist, TEXT(": "));
        }
        else
            HandleError();
    }

    if (GIsGuarded)
        throw INT(1);
    appRequestExit(1);
}

void FOutputDeviceErrorWindows::HandleError()
{
    GIsGuarded = 0;
    GIsRunning = 0;
    GIsCriticalError = 1;
    // Serialize has already logged the errors that were reported to it. The others are logged here: hardware
    // faults, and thrown error messages that no function has caught.
    if (!ErrorPos)
        GLog->Log(NAME_Critical, GErrorHist);
    if (*GErrorAdvice)
        GLog->Log(NAME_Critical, GErrorAdvice);
    GLogHook = nullptr;
    try
    {
        UObject::StaticShutdownAfterError();
    }
    catch (...)
    {
    }

    // GErrorHist contains the error's text, followed by the call history. The message box normally shows
    // both. But an error with the type NAME_FriendlyError has a cause that users understand, such as a
    // missing render device. For such an error, the text is enough, so this removes the call history.
    if (ErrorType == NAME_FriendlyError)
        GErrorHist[ErrorPos] = 0;
    const UBOOL HasUser = GIsClient || GIsEditor || !GIsStarted;
    if (!HasUser)
        return;
    try
    {
        const TCHAR* Caption =
            GConfig ? LocalizeError("Critical", TEXT("Window")) : TEXT("Critical Error At Startup");
        static TCHAR Message[8192];
        appStrcpy(Message, GErrorAdvice);
        appStrcat(Message, *GErrorAdvice ? TEXT("\r\n\r\n") : TEXT(""));
        appStrcat(Message, GErrorHist);
        GDesktop->MessageBox(Message, Caption, MESSAGEBOX_Error);
    }
    catch (...)
    {
    }
}
