#include "KvProgram.h"
#include <fcntl.h>
#include <unistd.h>
#include <algorithm>

FProgramMalloc GProgramMalloc;
FOutputDeviceLogFile GProgramLog;
FOutputDeviceErrorWindows GProgramError;
FFeedbackContextWindows GProgramWarn;
FFileManagerWindows GProgramFileManager;

// Parsing ends a value at a blank, a tab or a comma, unless it stands in quotes.
static std::u16string GetArgument(const ANSICHAR* Arg)
{
    std::u16string Text = appToUtf16(Arg);
    const UBOOL IsAddress = Text.find(TEXT("://")) != Text.npos;
    if (!IsAddress)
        std::replace(Text.begin(), Text.end(), TCHAR('/'), TCHAR('\\'));
    const size_t Break = Text.find_first_of(IsAddress ? TEXT(" ") : TEXT(" \t,"));
    const UBOOL IsQuoted = Text.find('"') != Text.npos;
    if (IsQuoted || (Break == Text.npos && !Text.empty()))
        return Text;
    const size_t Equals = Text.find('=');
    const UBOOL IsSetting = !IsAddress && Equals < Text.find_first_of(TEXT("\\ \t,"));
    Text.insert(IsSetting ? Equals + 1 : 0, 1, '"');
    return Text + TCHAR('"');
}

std::u16string GetCommandLine(INT ArgCount, ANSICHAR** Args)
{
    std::u16string Result;
    for (INT i = 0; i < ArgCount; i++)
        Result += (i ? TEXT(" ") : TEXT("")) + GetArgument(Args[i]);
    return Result;
}

// Where a standard stream is closed, the next file to be opened would take its place, and get what is printed.
static void FillStandardStreams()
{
    INT Handle;
    do
        Handle = open("/dev/null", O_RDWR);
    while (Handle >= 0 && Handle <= STDERR_FILENO);
    close(Handle);
}

INT RunProgram(const FProgram& Program)
{
    INT ExitCode = 1;
    FillStandardStreams();
    GIsStarted = 1;
    GIsGuarded = 1;
    appInstallFaultHandler();
    try
    {
        appInit(Program.Package, Program.CommandLine.c_str(), Program.Malloc, &GProgramLog, &GProgramError,
                &GProgramWarn, &GProgramFileManager, FConfigCacheIni::Factory, 1);
        ExitCode = Program.Main();
        if (UObject::GetInitialized())
            appPreExit();
        GIsGuarded = 0;
    }
    catch (const TCHAR* Message)
    {
        // Nobody handled it, so it is what the user has to know.
        ExitCode = 1;
        appStrcpy(GErrorHist, Message);
        GProgramError.HandleError();
    }
    catch (...)
    {
        ExitCode = 1;
        GProgramError.HandleError();
    }
    appExit();
    GIsStarted = 0;
    return ExitCode;
}
