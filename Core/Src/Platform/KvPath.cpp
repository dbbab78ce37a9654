// Converts paths between the engine's form and the system's.

#include <dirent.h>
#include <filesystem>
#include <strings.h>
#include <sys/stat.h>
#include "Core.h"

static UBOOL Exists(const std::string& Path)
{
    // lstat doesn't follow links, so a link whose target is missing counts as existing.
    struct stat Status;
    return lstat(Path.c_str(), &Status) == 0;
}

// Returns the entry of Folder that equals Name except for letter case, or Name itself.
static std::string FindIgnoringCase(const std::string& Folder, const std::string& Name)
{
    std::string Result = Name;
    if (DIR* Directory = opendir(Folder.empty() ? "." : Folder.c_str()))
    {
        while (dirent* Entry = readdir(Directory))
            if (strcasecmp(Entry->d_name, Name.c_str()) == 0)
            {
                Result = Entry->d_name;
                break;
            }
        closedir(Directory);
    }
    return Result;
}

// Turns backslashes into slashes and, if no such path exists, corrects the letter case part by
// part. With Maps/Town.kv on the disk, maps\town.KV first becomes Maps/, in which town.KV is then
// found as Town.kv. Parts without a match keep their spelling, so the path of a new file still
// gets the right folder.
std::string appToHostPath(const TCHAR* Path)
{
    std::string Exact = appToUtf8(Path);
    for (ANSICHAR& c : Exact)
        if (c == '\\')
            c = '/';
    if (Exact.empty() || Exists(Exact))
        return Exact;

    std::string Result;
    for (size_t Start = 0; Start < Exact.size();)
    {
        const size_t Slash = Exact.find('/', Start);
        const size_t End = Slash == std::string::npos ? Exact.size() : Slash;
        const std::string Part = Exact.substr(Start, End - Start);
        // A part is empty at a leading or doubled slash; then only the slash is added.
        Result += Part.empty() || Exists(Result + Part) ? Part : FindIgnoringCase(Result, Part);
        if (Slash != std::string::npos)
            Result += '/';
        Start = End + 1;
    }
    return Result;
}

FString appFromHostPath(const std::string& Path)
{
    std::string EnginePath = Path;
    for (ANSICHAR& c : EnginePath)
        if (c == '/')
            c = '\\';
    return appFromUtf8(EnginePath);
}

FString appToDisplayPath(const FString& Path)
{
    // lexically_normal resolves "." and ".." from the text alone, without following links.
    return appFromUtf8(std::filesystem::path(appToHostPath(*Path)).lexically_normal().string());
}
