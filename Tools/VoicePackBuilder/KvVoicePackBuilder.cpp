// VoicePackBuilder: makes a package with the game's spoken dialogue in one language. The engine's
// command-line tool kvcc first imports the recordings from a folder. Then this program renames the package's
// file, for example to "AllDialog.deu_kvax" for German. If the player's language is German, the engine loads
// this file instead of "AllDialog.kvax".

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <string>

#include <spawn.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

enum EExitCode
{
    EXIT_Done = 0,
    EXIT_Usage = 1,
    EXIT_NoSourceDir = 2,
    EXIT_NoDestDir = 3,
    EXIT_NoTool = 4,
    EXIT_NoPackage = 5,
};

__attribute__((format(printf, 2, 3))) static EExitCode Fail(EExitCode Code, const char* Format, ...)
{
    va_list Args;
    va_start(Args, Format);
    vfprintf(stderr, Format, Args);
    va_end(Args);
    return Code;
}

// Accepts both '/' and '\' as separators, like the engine.
static std::string NativePath(std::string Path)
{
    std::replace(Path.begin(), Path.end(), '\\', '/');
    return Path;
}

static bool IsFolder(const std::string& Path)
{
    struct stat Info;
    return stat(Path.c_str(), &Info) == 0 && S_ISDIR(Info.st_mode);
}

static bool IsFile(const std::string& Path)
{
    struct stat Info;
    return stat(Path.c_str(), &Info) == 0 && S_ISREG(Info.st_mode);
}

static EExitCode FailToLaunch()
{
    return Fail(EXIT_NoTool, "Failed to launch package creation tool\n");
}

// Puts this program's folder at the front of the search path. The game's folder has both this program and kvcc, and
// the path may lack it, or name that of another version.
static void SearchOwnFolder()
{
    std::error_code Error;
    const std::filesystem::path Program = std::filesystem::read_symlink("/proc/self/exe", Error);
    if (Error)
        return;
    const char* Path = getenv("PATH");
    setenv("PATH", (Program.parent_path().string() + ":" + (Path ? Path : "/usr/bin:/bin")).c_str(), 1);
}

// Runs kvcc, the engine's command-line tool, which imports the recordings into a new package. Waits until
// kvcc has ended. Returns EXIT_Done if kvcc reports success.
static EExitCode ImportSounds(const std::string& PackagePath, const std::string& SourceDir)
{
    const char* Package = PackagePath.c_str();
    const char* Source = SourceDir.c_str();
    const char* Args[] = {"kvcc", "pkg", "import", "sound", Package, Source, "compress", "lipsync", nullptr};

    // Restores the default handling of SIGCHLD. If the parent process ignores this signal, so does this
    // process, and the system would discard kvcc's exit code.
    signal(SIGCHLD, SIG_DFL);
    SearchOwnFolder();
    // When the user presses Ctrl+C, the terminal interrupts both this program and kvcc, the tool that it starts.
    // The first Ctrl+C only asks kvcc to exit, which can take some time. This program must wait for that, so it
    // ignores Ctrl+C itself from now on.
    signal(SIGINT, SIG_IGN);
    sigset_t Interrupt;
    sigemptyset(&Interrupt);
    sigaddset(&Interrupt, SIGINT);
    posix_spawnattr_t Attributes;
    posix_spawnattr_init(&Attributes);
    posix_spawnattr_setsigdefault(&Attributes, &Interrupt); // kvcc doesn't ignore it
    posix_spawnattr_setflags(&Attributes, POSIX_SPAWN_SETSIGDEF);
    pid_t Tool;
    const int Error = posix_spawnp(&Tool, Args[0], nullptr, &Attributes, const_cast<char**>(Args), environ);
    posix_spawnattr_destroy(&Attributes);
    if (Error != 0)
        return FailToLaunch();

    int Status;
    pid_t Ended;
    do
        Ended = waitpid(Tool, &Status, 0);
    while (Ended < 0 && errno == EINTR);

    if (Ended < 0)
        return Fail(EXIT_NoPackage, "Process exit code failure\n");
    if (WIFSIGNALED(Status))
        return Fail(EXIT_NoPackage, "Package creation tool was ended by signal %d\n", WTERMSIG(Status));
    if (WEXITSTATUS(Status) == 127) // some systems report a missing program only through this exit code
        return FailToLaunch();
    if (WEXITSTATUS(Status) != 0)
        return Fail(EXIT_NoPackage, "Package creation tool failed with code %d\n", WEXITSTATUS(Status));
    return EXIT_Done;
}

static EExitCode BuildVoicePack(const std::string& SourceDir, std::string DestDir, const std::string& LangID)
{
    if (!DestDir.ends_with('/'))
        DestDir += '/';
    const std::string ImportName = "AllDialog" + LangID;
    const std::string NewName = ImportName + ".kvax";
    const std::string FinalName = "AllDialog." + LangID + "_kvax";
    const std::string NewPath = DestDir + NewName;

    // Deletes the file of an interrupted run, which could otherwise be mistaken for the new package.
    if (unlink(NewPath.c_str()) != 0 && errno != ENOENT)
        return Fail(EXIT_NoPackage, "Failed to delete old %s: %s\n", NewPath.c_str(), strerror(errno));

    if (const EExitCode Code = ImportSounds(DestDir + ImportName, SourceDir); Code != EXIT_Done)
        return Code;
    if (!IsFile(NewPath))
        return Fail(EXIT_NoPackage, "Package creation tool did not write %s\n", NewPath.c_str());
    if (rename(NewPath.c_str(), (DestDir + FinalName).c_str()) != 0)
        return Fail(EXIT_NoPackage, "Failed to rename %s to %s: %s\n", NewName.c_str(), FinalName.c_str(),
                    strerror(errno));

    printf("Renaming %s to %s\ndone\n", NewName.c_str(), FinalName.c_str());
    return EXIT_Done;
}

int main(int ArgCount, char** Args)
{
    // The language id is part of file names, so it must not contain a path separator.
    if (ArgCount != 4 || !*Args[3] || strpbrk(Args[3], "/\\"))
        return Fail(EXIT_Usage, "usage:  VoicePackBuilder SourceDir DestDir LangID\n");

    const std::string SourceDir = NativePath(Args[1]);
    const std::string DestDir = NativePath(Args[2]);
    if (!IsFolder(SourceDir))
        return Fail(EXIT_NoSourceDir, "Source directory %s does not exist\n", Args[1]);
    if (!IsFolder(DestDir))
        return Fail(EXIT_NoDestDir, "Target directory %s does not exist\n", Args[2]);
    return BuildVoicePack(SourceDir, DestDir, Args[3]);
}
