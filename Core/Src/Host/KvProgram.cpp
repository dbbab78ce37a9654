#include "Host/KvProgram.h"
#include <fcntl.h>
#include <strings.h>
#include <unistd.h>
#include <algorithm>
#include <filesystem>

FProgramMalloc GProgramMalloc;
FOutputDeviceLogFile GProgramLog;
FOutputDeviceErrorWindows GProgramError;
FFeedbackContextWindows GProgramWarn;
FFileManagerWindows GProgramFileManager;

// ---- The command line --------------------------------------------------------------------------------------

static std::string ToEnginePath(std::string Path)
{
    std::ranges::replace(Path, '/', '\\');
    return Path;
}

// Resolves a file name against the folder where the user started the program, as the core changes the working
// directory.
static std::string GetFullPath(const std::string& Name)
{
    std::error_code Error;
    return ToEnginePath(std::filesystem::absolute(Name, Error).lexically_normal().string());
}

static UBOOL IsAddress(const std::string& Arg)
{
    return Arg.find("://") != Arg.npos;
}

// Returns whether a command-line argument is a file name, not an address or another word.
static UBOOL IsFile(const std::string& Arg)
{
    std::error_code Error;
    const std::filesystem::path Folder = std::filesystem::path(Arg).parent_path();
    if (IsAddress(Arg) || Arg.find_first_of("/.") == Arg.npos)
        return 0;
    return Arg[0] == '/' || std::filesystem::exists(Arg, Error) ||
           (!Folder.empty() && std::filesystem::exists(Folder, Error));
}

static std::string ExpandValue(const std::string& Key, const std::string& Value)
{
    const auto Is = [&](const ANSICHAR* Name)
    { return strcasecmp(Key.c_str() + (Key[0] == '-'), Name) == 0; };
    if (Is("LOG")) // the log file's path is relative to the user's folder
        return ToEnginePath(Value);
    const UBOOL NamesFile = Is("INI") || Is("USERINI") || Is("ABSLOG") || Is("CDPATH") || Is("EXEC");
    return NamesFile && !Value.empty() ? GetFullPath(Value) : Value;
}

// Quotes command-line values that the parser would cut at a blank, tab or comma, or in which it would find
// switches behind "/" or "-".
static std::string Quote(const std::string& Value)
{
    const auto StartsSwitch = [](ANSICHAR A, ANSICHAR B) { return A == '-' && appIsAlpha(BYTE(B)); };
    const UBOOL IsPlain =
        Value.find_first_of(" \t,/?\\") == Value.npos &&
        std::adjacent_find(Value.begin() + !Value.empty(), Value.end(), StartsSwitch) == Value.end();
    return IsPlain ? Value : '"' + Value + '"';
}

static std::string ExpandArgument(std::string Arg)
{
    if (Arg.empty())
        return "\"\"";
    const size_t Equals = Arg.find('=');
    const UBOOL IsSetting = Equals != Arg.npos && Equals < Arg.find_first_of("/?:., \t") &&
                            !IsFile(Arg); // a folder can be named v=2
    if (IsAddress(Arg) && !IsSetting)
        std::erase(Arg, '"'); // removes quotes, with which an address from a web page could add switches
    if (Arg.find('"') != Arg.npos)
        return Arg;
    if (IsSetting)
        return Arg.substr(0, Equals + 1) + Quote(ExpandValue(Arg.substr(0, Equals), Arg.substr(Equals + 1)));
    return Quote(IsFile(Arg) ? GetFullPath(Arg) : Arg);
}

std::u16string GetCommandLine(INT ArgCount, ANSICHAR** Args)
{
    std::u16string Result;
    for (INT i = 0; i < ArgCount; i++)
        Result += (i ? TEXT(" ") : TEXT("")) + appToUtf16(ExpandArgument(Args[i]));
    return Result;
}

// ---- Running the program -----------------------------------------------------------------------------------

// Opens closed standard streams. Otherwise, the next opened file would get their number and receive
// everything that is printed.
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
        // Reports a thrown message that no other function has caught.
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
