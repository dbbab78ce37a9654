// Searches for the file of a package.

#include <algorithm>
#include <filesystem>
#include <memory>

#include "Core.h"
#include "Package/KvPackageVersions.h"

// A folder that may contain the file, with the extension to try.
struct FSearchFolder
{
    FString Directory; // path of the folder; ends with "\"
    FString Extension; // file extension to try; begins with a dot, or is empty
    FString CacheName; // the package's file name, if this folder is the download cache; otherwise empty
};

static TArray<FSearchFolder> GetSearchFolders(const FGuid* Guid)
{
    TArray<FString> Prefixes;
    Prefixes.AddItem(FString());
    if (GCdPath[0])
        Prefixes.AddItem(FString(GCdPath) + TEXT("System\\"));

    TArray<FSearchFolder> Folders;
    for (const FString& Prefix : Prefixes)
    {
        for (const FString& Path : GSys->Paths)
        {
            FString Directory = Path, Extension;
            Path.Split(TEXT("*"), &Directory, &Extension);
            Folders.AddItem({Prefix + Directory, Extension, FString()});
        }
        if (Guid && GSys->CachePath)
            Folders.AddItem({Prefix + GSys->CachePath + TEXT("\\"), GSys->CacheExt, Guid->String()});
    }
    return Folders;
}

// Reads the start of a package's file. Returns 0 if the file isn't a package.
static UBOOL ReadSummary(const TCHAR* Filename, FKalvexfileSummary& Summary)
{
    const std::unique_ptr<FArchive> File(GFileManager->CreateFileReader(Filename));
    try
    {
        if (File)
            *File << Summary;
    }
    catch (const TCHAR*)
    {
        return 0;
    }
    return File && !File->IsError() && Summary.Tag == PACKAGE_FILE_TAG;
}

FGuid appReadPackageGuid(const TCHAR* Filename)
{
    FKalvexfileSummary Summary;
    return ReadSummary(Filename, Summary) ? Summary.Guid : FGuid();
}

UBOOL appIsPackageFile(const TCHAR* Filename, const FGuid& Guid)
{
    FKalvexfileSummary Summary;
    return ReadSummary(Filename, Summary) && Summary.Guid == Guid;
}

// Returns whether a file is a memory dump, not a package. When a program crashes, the system may write a dump
// named "core" into the folder of the packages, which must not be taken for the package Core.
static UBOOL IsMemoryDump(const TCHAR* Filename)
{
    if (appStrchr(appGetFilePart(Filename), '.'))
        return 0;
    const std::unique_ptr<FArchive> File(GFileManager->CreateFileReader(Filename));
    constexpr BYTE Elf[] = {0x7F, 'E', 'L', 'F'};
    BYTE Start[sizeof(Elf)] = {};
    if (!File || File->TotalSize() < INT(sizeof(Elf)))
        return 0;
    File->Serialize(Start, sizeof(Start));
    return std::ranges::equal(Start, Elf);
}

// Checks whether a file exists and has the GUID, if one is given. Copies its path to Out.
static UBOOL TryPackageFile(const FString& Path, const FGuid* Guid, TCHAR (&Out)[256])
{
    if (Path.Len() >= 256)
        return 0;
    appStrcpy(Out, *Path);
    return GFileManager->FileSize(Out) >= 0 && (Guid ? appIsPackageFile(Out, *Guid) : !IsMemoryDump(Out));
}

// Searches a folder for a package's file. Tries the name as given first, then the file for the user's
// language, then the file for all languages.
static UBOOL FindByName(const FSearchFolder& Folder, const FString& Name, const FGuid* Guid,
                        TCHAR (&Out)[256])
{
    const FString File = Folder.Directory + (Folder.CacheName ? Folder.CacheName : Name);
    if (TryPackageFile(File, Guid, Out))
        return 1;
    if (!Folder.Extension)
        return 0;
    const FString Language = UObject::GetLanguage();
    if (Language != TEXT("int") &&
        TryPackageFile(File + TEXT(".") + Language + TEXT("_") + Folder.Extension.Mid(1), Guid, Out))
        return 1;
    return TryPackageFile(File + Folder.Extension, Guid, Out);
}

// Searches a folder for a package's file without regard to letter case. This is needed if FindByName finds
// nothing. FindByName asks GFileManager for a file of exactly this name, and some classes of file managers
// distinguish upper and lower case.
static UBOOL FindIgnoringCase(const FSearchFolder& Folder, const FString& Name, const FGuid* Guid,
                              TCHAR (&Out)[256])
{
    const FString Wildcard = Folder.Directory + TEXT("*") + Folder.Extension;
    const TArray<FString> Files = GFileManager->FindFiles(*Wildcard, 1, 0);
    // The names of several files can differ only in letter case. FindFiles sorts them, and the last one that
    // fits is used. So the choice is always the same.
    for (INT i = Files.Num() - 1; i >= 0; i--)
        if ((Files(i) == Name || Files(i) == Name + Folder.Extension) &&
            TryPackageFile(Folder.Directory + Files(i), Guid, Out))
        {
            GLog->Logf(TEXT("Case-insensitive search: %s -> %s"), *Name, Out);
            return 1;
        }
    return 0;
}

// Finds the file of a package and copies its path to Out. If Guid is given, ignores files with another GUID.
UBOOL appFindPackageFile(const TCHAR* In, const FGuid* Guid, TCHAR (&Out)[256])
{
    FMallocTag Tag(TEXT("appFindPackageFile"));
    const FString Name = In;
    Out[0] = 0;
    const INT ModuleExtension = appStrlen(DLLEXT);
    if (Name.Len() > ModuleExtension && Name.Right(ModuleExtension) == DLLEXT)
        return 0;
    if (TryPackageFile(Name, Guid, Out))
        return 1;

    const TArray<FSearchFolder> Folders = GetSearchFolders(Guid);
    for (const auto Search : {FindByName, FindIgnoringCase})
        for (const FSearchFolder& Folder : Folders)
        {
            // Files in the download cache are named after their GUID, so the GUID needn't be checked in the
            // file.
            if (!Search(Folder, Name, Folder.CacheName ? nullptr : Guid, Out))
                continue;
            if (Folder.CacheName)
                appUpdateFileModTime(Out); // marks the file as recently used, so that it isn't purged
            return 1;
        }
    return 0;
}

UBOOL appIsSameFile(const FString& A, const FString& B)
{
    std::error_code Error;
    return std::filesystem::equivalent(appToHostPath(*A), appToHostPath(*B), Error);
}

FString appFindNamesake(const FString& Name, const FString& Except)
{
    for (const FString& Path : GSys->Paths)
    {
        FString Folder, Extension;
        Path.Split(TEXT("*"), &Folder, &Extension);
        const FString File = Folder + Name + Extension;
        if (appFileExists(*File) && !appIsSameFile(File, Except))
            return File;
    }
    return {};
}
