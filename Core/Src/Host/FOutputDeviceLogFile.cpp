#include "Host/FOutputDeviceLogFile.h"
#include <filesystem>

FOutputDeviceLogFile::~FOutputDeviceLogFile()
{
    if (LogAr)
    {
        Write(*FString::Printf(TEXT("Log file closed, %s"), appTimestamp()), NAME_Log);
        delete std::exchange(LogAr, nullptr);
    }
    Dead = 1;
}

void FOutputDeviceLogFile::Serialize(const TCHAR* Text, EName Event)
{
    // While a critical error is being reported, ignores errors in writing the log, because they would replace
    // the critical error.
    static UBOOL Protected = 0;
    if (GIsCriticalError && !Protected)
    {
        Protected = 1;
        try
        {
            Serialize(Text, Event);
        }
        catch (...)
        {
        }
        Protected = 0;
        return;
    }

    if (FName::SafeSuppressed(Event))
        return;
    if (!LogAr && !Dead)
        Open();
    if (LogAr && Event != NAME_Title)
        Write(Text, Event);
    if (GLogHook)
        GLogHook->Serialize(Text, Event);
}

void FOutputDeviceLogFile::ChooseFilename()
{
    appStrcpy(Filename, appUserDir());
    const INT Length = appStrlen(Filename);
    if (Parse(appCmdLine(), TEXT("LOG="), Filename + Length, INT(std::size(Filename)) - Length) ||
        Parse(appCmdLine(), TEXT("ABSLOG="), Filename))
        return;
    appStrcat(Filename, appPackage());
    appStrcat(Filename, TEXT(".log"));
}

// Keeps the old log under another name: it tells why a server crashed that has started anew at once. It isn't
// copied, because another running instance may still write to it. A device file is left alone.
static void KeepOldFile(const TCHAR* Filename)
{
    const std::string Path = appToHostPath(Filename);
    std::error_code Error;
    if (std::filesystem::symlink_status(Path, Error).type() == std::filesystem::file_type::regular)
        std::filesystem::rename(Path, Path + ".old", Error);
}

void FOutputDeviceLogFile::Open()
{
    Dead = 1; // prevents recursion if opening the file logs a message
    if (!Filename[0])
        ChooseFilename();
    const DWORD Append = Opened ? DWORD(FILEWRITE_Append) : 0;
    if (!Opened)
        KeepOldFile(Filename);
    LogAr =
        GFileManager->CreateFileWriter(Filename, FILEWRITE_AllowRead | FILEWRITE_Unbuffered | Append, GNull);
    if (!LogAr)
        return;
    Opened = 1;
    Dead = 0;
    Serialize(*FString::Printf(TEXT("Log file open, %s"), appTimestamp()), NAME_Log);
}

// Limit for log lines from scripts and the network, so that a server can't fill the disk.
static constexpr INT MaxUntrustedBytes = 50 * 1000 * 1000;

void FOutputDeviceLogFile::Write(const TCHAR* Text, EName Event)
{
    constexpr INT MaxLine = 1024;
    constexpr INT LineEndLength = 2;
    const UBOOL IsLimited = (GScriptEntryTag || Event == NAME_DevNet) && !GIsCriticalError;
    if (IsLimited && UntrustedBytes > MaxUntrustedBytes)
        return;
    TCHAR Line[MaxLine];
    appSprintf(Line, MaxLine - LineEndLength, TEXT("%s: %s"), FName::SafeString(Event), Text);
    appStrcat(Line, TEXT("\r\n"));
    if (IsLimited && (UntrustedBytes += appStrlen(Line)) > MaxUntrustedBytes)
        appStrcpy(Line, TEXT("Warning: Script and network have filled their share of the log. Their further "
                             "lines are left out\r\n"));

    const INT Length = appStrlen(Line);
    ANSICHAR Bytes[MaxLine];
    for (INT i = 0; i < Length; i++)
        Bytes[i] = Line[i] < 256 ? ANSICHAR(Line[i]) : ANSICHAR(127);
    LogAr->Serialize(Bytes, Length);
    LogAr->Flush();
}
