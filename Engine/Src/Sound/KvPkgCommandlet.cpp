// kvcc pkg import sound PACKAGE FOLDER [compress] [lipsync]: makes a package of all sounds in a folder.

#include <algorithm>

#include "Package/KvPackageVersions.h"
#include "Object/KvObjectName.h"
#include "Sound/KvSound.h"

KV_MAKER(UPkgCommandlet, "Makes a package of sounds", "pkg import sound PACKAGE FOLDER [compress] [lipsync]")

// Returns the sound files in a folder sorted by name, whatever the file system's order
static TArray<FString> FindSounds(const FString& Folder)
{
    TArray<FString> Files;
    for (const TCHAR* Pattern : {TEXT("*.wav"), TEXT("*.ogg")})
        Files += GFileManager->FindFiles(*(Folder * Pattern), 1, 0);
    std::sort(Files.begin(), Files.end());
    return Files;
}

// Chooses the names that the imported sounds get in the package
static TArray<FString> NameSounds(const TArray<FString>& Files)
{
    TArray<FString> Names;
    for (const FString& File : Files)
    {
        const FString Name = appMakeObjectName(File);
        if (Name.Len() >= NAME_SIZE)
            appThrowf(TEXT("The name %s is too long for a sound"), *Name);
        if (Names.IndexOf(Name) != INDEX_NONE)
            appThrowf(TEXT("There are two sounds named %s"), *Name);
        Names.AddItem(Name);
    }
    return Names;
}

static void ImportSounds(UPackage* Package, const FString& Folder, const FString& Options)
{
    const TArray<FString> Files = FindSounds(Folder), Names = NameSounds(Files);
    if (!Files.Num())
        appThrowf(TEXT("There are no sounds in %s"), *appToDisplayPath(Folder));
    for (INT i = 0; i < Files.Num(); i++)
        if (!UFactory::StaticImportObject(USound::StaticClass(), Package, *Names(i), RF_Public | RF_KeepUnref,
                                          *(Folder * Files(i)), nullptr, nullptr, *Options))
            appThrowf(TEXT("%s was not imported"), *Files(i));
}

INT UPkgCommandlet::Main(const TCHAR* Parms)
{
    guard(UPkgCommandlet::Main);
    const FString Task = ParseToken(Parms, 0), Kind = ParseToken(Parms, 0);
    const FString Target = ParseToken(Parms, 0), Folder = ParseToken(Parms, 0);
    const FString Name = appGetFilePart(*Target);
    FString Options;
    UBOOL IsKnown = Task == TEXT("import") && Kind == TEXT("sound") && Name && Folder;
    for (FString Word = ParseToken(Parms, 0); Word; Word = ParseToken(Parms, 0))
        if (Word == TEXT("compress"))
            Options += TEXT("Compress=compress ");
        else if (Word == TEXT("lipsync"))
            Options += TEXT("Lipsync=lipsync ");
        else
            IsKnown = 0;
    if (!IsKnown)
    {
        GWarn->Logf(TEXT("usage:  kvcc %s"), *HelpUsage);
        return 1;
    }

    if (Name.InStr(TEXT(".")) != INDEX_NONE)
    {
        GWarn->Logf(TEXT("A package's name can't contain '.': write %s without it"), *Name);
        return 1;
    }
    // The package may replace the one of this name in the game's folder of sounds. It can also be made elsewhere.
    if (const FString Other = appFindNamesake(Name, FString::Printf(TEXT("..\\Sounds\\%s.kvax"), *Name)))
    {
        GWarn->Logf(TEXT("There is a %s already, and a package can't have the same name: choose another one"),
                    appGetFilePart(*Other));
        return 1;
    }
    const FString Filename = appStartPath(*Target) + TEXT(".kvax");
    UPackage* Package = CreatePackage(nullptr, *Name);
    try
    {
        ImportSounds(Package, appStartPath(*Folder), Options);
    }
    catch (const TCHAR* Error)
    {
        GWarn->Log(Error);
        return 1;
    }
    return !appSaveToolPackage(Package, nullptr, RF_KeepUnref, Filename);
    unguard;
}
