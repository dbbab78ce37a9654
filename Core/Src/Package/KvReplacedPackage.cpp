// Keeps package files that a tool is about to replace.

#include <filesystem>
#include "Core.h"
#include "KvOldFile.h"
#include "KvPackageVersions.h"

// Returns the name of an object in the file, such as a class or texture, that is missing in the new package; or
// NAME_None. Reads the file's tables into a package without a name, because a named one would load the native
// code module of that name.
static FName FindLostObject(UPackage* NewPackage, const FString& Filename)
{
    FName Lost = NAME_None;
    UPackage* Root = new (UObject::GetTransientPackage(), NAME_None, 0) UPackage;
    ULinkerLoad* Linker = new (UObject::GetTransientPackage()) ULinkerLoad(Root, *Filename, LOAD_SkipVerify);
    for (const FObjectExport& Export : Linker->ExportMap)
        if (!Export.PackageIndex && (Export.ObjectFlags & RF_Public) &&
            !FindObject<UObject>(NewPackage, *Export.ObjectName))
            Lost = Export.ObjectName;
    delete Linker;
    return Lost;
}

UBOOL appKeepReplacedPackage(UPackage* NewPackage, const FString& Filename)
{
    guard(appKeepReplacedPackage);
    if (GFileManager->FileSize(*Filename) <= 0)
        return 1;
    FString Reason;
    try
    {
        const FName Lost = FindLostObject(NewPackage, Filename);
        if (Lost != NAME_None)
            Reason = FString::Printf(TEXT("had %s, which the new file lacks"), *Lost);
    }
    catch (const TCHAR*)
    {
        return 1; // the old file is damaged
    }
    // Tools give a map a GUID that is computed from its content, and the level editor doesn't.
    if (!Reason && appReadPackageGuid(*Filename) != appGetContentGuid(*Filename))
        Reason = TEXT("was edited in the level editor");
    if (!Reason)
        return 1;
    const FString Copy = appGetOldName(Filename);
    // The tool's current folder is System, and the user's isn't, so he needs the full path.
    std::error_code Error;
    const std::string FullCopy = std::filesystem::weakly_canonical(appToHostPath(*Copy), Error).string();
    const UBOOL IsKept = GFileManager->Copy(*Copy, *Filename);
    GWarn->Logf(IsKept ? TEXT("%s %s. The old file is now %s") : TEXT("%s %s, and can't be copied to %s"),
                appGetFilePart(*Filename), *Reason, *appFromUtf8(FullCopy));
    return IsKept;
    unguard;
}
