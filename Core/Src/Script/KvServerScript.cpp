// Recognises script from servers, and refuses operations that it may not perform.

#include "Script/KvServerScript.h"

#include <algorithm>
#include <filesystem>

#include "Core.h"

// Returns a path without symbolic links, so that it can be compared: a server's script can name any of
// several paths that lead to the same file.
static std::filesystem::path GetRealPath(const FString& Path)
{
    std::error_code Error;
    return std::filesystem::weakly_canonical(appToHostPath(*Path), Error);
}

static UBOOL IsIn(const FString& Folder, const std::filesystem::path& File)
{
    const std::filesystem::path Cache = GetRealPath(Folder * TEXT("File")).parent_path();
    return std::mismatch(Cache.begin(), Cache.end(), File.begin(), File.end()).first == Cache.end();
}

UBOOL appIsDownloaded(const TCHAR* PackageFile)
{
    if (!GSys || !GSys->CachePath)
        return 0;
    const std::filesystem::path File = GetRealPath(PackageFile);
    return IsIn(GSys->CachePath, File) ||
           (GCdPath[0] && IsIn(FString(GCdPath) + TEXT("System\\") + GSys->CachePath, File));
}

UBOOL appIsFromServer(const UObject* Object)
{
    const UPackage* Package = Object ? Cast<UPackage>(Object->GetOutermost()) : nullptr;
    return Package && (Package->PackageFlags & PKG_Downloaded);
}

// Searches all running functions for one from a server. The chain of frames isn't enough: it ends where a
// native function raised an event.
class FServerFunctionFinder : public FArchive
{
public:
    FServerFunctionFinder() { FRunningFunction::SerializeAll(*this); }
    using FArchive::operator<<;
    FArchive& operator<<(UObject*& Object) override
    {
        const UBOOL IsCode =
            Object && (Object->IsA(UFunction::StaticClass()) ||
                       (Object->IsA(UState::StaticClass()) && !Object->IsA(UClass::StaticClass())));
        IsFound = IsFound || (IsCode && appIsFromServer(Object));
        return *this;
    }
    UBOOL IsFound = 0;
};

static UBOOL IsServerScriptRunning(const FFrame& Stack)
{
    for (const FFrame* Frame = &Stack; Frame; Frame = Frame->PrevFrame)
        if (appIsFromServer(Frame->Node) || (Frame->Object && appIsFromServer(Frame->Object->GetClass())))
            return 1;
    return FServerFunctionFinder().IsFound;
}

UBOOL appRefuseServerScript(FFrame& Stack, EScriptArea Area, const TCHAR* Subject)
{
    if (Area < FirstForbiddenArea || !IsServerScriptRunning(Stack))
        return 0;
    Stack.Logf(NAME_ScriptWarning, TEXT("%s is not open to code from a server"), Subject);
    return 1;
}

UBOOL appMayReplaceCommand(const UFunction* Function, const TCHAR* Command)
{
    return !appIsFromServer(Function) ||
           std::ranges::none_of(
               AllowedCommands, [&](const FAllowedCommand& Allowed)
               { return Allowed.Area == EScriptArea::Travel && appStricmp(Allowed.Name, Command) == 0; });
}
