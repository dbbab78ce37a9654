// The program's directories, and the names of machine, user and program. These functions are called before
// the allocator exists, so they must not use it.

#include <dlfcn.h>
#include <pwd.h>
#include <sys/random.h>
#include <unistd.h>
#include <climits>
#include <filesystem>
#include "Core.h"

// Converts a host path to the engine's form; a path that doesn't fit becomes empty.
template<size_t Size>
static void SetPath(TCHAR (&Dest)[Size], const std::string& Path)
{
    const std::u16string EnginePath = appToUtf16(Path);
    if (EnginePath.size() >= Size)
        return;
    for (size_t i = 0; i <= EnginePath.size(); i++)
        Dest[i] = EnginePath.c_str()[i] == '/' ? TCHAR('\\') : EnginePath.c_str()[i];
}

const TCHAR* appBaseDir()
{
    static TCHAR Result[1024];
    Dl_info Core;
    if (!Result[0] && dladdr(reinterpret_cast<void*>(&appBaseDir), &Core))
    {
        std::error_code Error;
        const std::filesystem::path File = std::filesystem::canonical(Core.dli_fname, Error);
        SetPath(Result, (File.parent_path() / "").string());
    }
    return Result;
}

// The working directory before the core changes it.
static const std::filesystem::path StartFolder = []
{
    std::error_code Error;
    return std::filesystem::current_path(Error);
}();

FString appStartPath(const TCHAR* Path)
{
    return *Path == '\\' ? FString(Path) : appFromHostPath(StartFolder.string()) * Path;
}

// Returns the user's directory, or an empty text if there is none. Callers then use the current directory.
const TCHAR* appUserDir()
{
    static TCHAR Result[1024];
    const ANSICHAR* Home = getenv("HOME");
    if (Result[0] || !Home || !*Home)
        return Result;
    const std::filesystem::path Directory = std::filesystem::path(Home) / "Documents" / "Veltharn Saga" / "";
    std::error_code Error;
    std::filesystem::create_directories(Directory, Error);
    if (std::filesystem::is_directory(Directory, Error))
        SetPath(Result, Directory.string());
    return Result;
}

// Copies only the letters and digits of a computer's or user's name.
static void SetPlainName(TCHAR (&Dest)[256], const ANSICHAR* Name)
{
    INT Length = 0;
    for (; Name && *Name && Length < 255; Name++)
        if (appIsAlnum(BYTE(*Name)))
            Dest[Length++] = BYTE(*Name);
    Dest[Length] = 0;
}

const TCHAR* appComputerName()
{
    static TCHAR Result[256];
    ANSICHAR Name[256] = {};
    if (!Result[0] && gethostname(Name, sizeof(Name) - 1) == 0)
        SetPlainName(Result, Name);
    return Result;
}

const TCHAR* appUserName()
{
    static TCHAR Result[256];
    if (!Result[0])
    {
        const passwd* User = getpwuid(getuid());
        SetPlainName(Result, User ? User->pw_name : getenv("USER"));
    }
    return Result;
}

// Returns the path of the program's file. The path is read at start-up, before the core changes the working
// directory, because it can be relative to that directory under an emulator.
static const std::filesystem::path& GetExecutable()
{
    static std::error_code Error;
    static const std::filesystem::path Result = std::filesystem::read_symlink("/proc/self/exe", Error);
    return Result;
}
[[maybe_unused]] static const std::filesystem::path& ExecutableAtStart = GetExecutable();

FString appExecutable()
{
    return appFromHostPath(GetExecutable().string());
}

const TCHAR* appPackage()
{
    static TCHAR Result[256];
    if (Result[0])
        return Result;
    const std::string Name = GetExecutable().filename().string();
    SetPath(Result, Name.substr(0, Name.find('.')));
    for (const TCHAR* Editor : {TEXT("KalvexEd"), TEXT("NewEd"), TEXT("Kv2Ed")})
        if (appStricmp(Result, Editor) == 0)
            appStrcpy(Result, TEXT("Kalvex"));
    return Result;
}

FGuid appCreateGuid()
{
    FGuid Result;
    checkthat(getrandom(&Result, sizeof(Result), 0) == sizeof(Result));
    return Result;
}

UBOOL IsOSVer2kOrXP()
{
    return GUnicodeOS;
}
