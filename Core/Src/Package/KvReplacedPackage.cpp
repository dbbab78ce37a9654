// Saves packages that a tool has made, and keeps the files that they replace.

#include <filesystem>
#include "Base/KvBuffer.h"
#include "Base/KvOldFile.h"
#include "Core.h"
#include "Package/KvPackageVersions.h"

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

// Returns a file's full path for messages. The tool's current folder is System, and the user's isn't.
static FString GetShownPath(const FString& Filename)
{
    std::error_code Error;
    return appFromUtf8(std::filesystem::weakly_canonical(appToHostPath(*Filename), Error).string());
}

static UBOOL KeepOldFile(UPackage* NewPackage, const FString& Filename)
{
    guard(KeepOldFile);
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
    // Tools compute a file's GUID from its content. The level editor gives an edited file a new one.
    if (!Reason && appReadPackageGuid(*Filename) != appGetContentGuid(*Filename))
        Reason = TEXT("was edited in the level editor");
    if (!Reason)
        return 1;
    const FString Copy = appGetOldName(Filename);
    const UBOOL IsKept = appFileExists(*Copy) || GFileManager->Copy(*Copy, *Filename);
    GWarn->Logf(IsKept ? TEXT("%s %s. The old file is now %s") : TEXT("%s %s, and can't be copied to %s"),
                appGetFilePart(*Filename), *Reason, *GetShownPath(Copy));
    return IsKept;
    unguard;
}

UBOOL appSaveToolPackage(UPackage* Package, UObject* Base, DWORD TopLevelFlags, const FString& Filename)
{
    guard(appSaveToolPackage);
    if (!KeepOldFile(Package, Filename))
        return 0;
    FStringOutputDevice Reason;
    const UBOOL IsSaved = UObject::SavePackage(Package, Base, TopLevelFlags, *Filename, &Reason, nullptr, 1);
    if (Reason.Len())
        GWarn->Logf(TEXT("%s can't be written: %s"), *GetShownPath(Filename), *Reason);
    if (IsSaved)
        GLog->Logf(NAME_Heading, TEXT("Saved %s"), *GetShownPath(Filename));
    return IsSaved;
    unguard;
}
