// The tool "kvcc exportmap": writes a map as text.

#include "Base/KvUtf8File.h"
#include "KvMapText.h"
#include "Package/KvPackageVersions.h"

KV_MAKER(UExportMapCommandlet, "Writes a map as text", "exportmap MAP FILE")

INT UExportMapCommandlet::Main(const TCHAR* Parms)
{
    guard(UExportMapCommandlet::Main);
    const FString Map = ParseToken(Parms, 0), Name = ParseToken(Parms, 0);
    // The tokens are read in order, so a missing MAP leaves Name empty too, and this one test
    // covers both.
    if (!Name)
    {
        GWarn->Logf(TEXT("usage:  kvcc %s"), *HelpUsage);
        return 1;
    }
    const FString File = appStartPath(*Name), ShownFile = appToDisplayPath(File);
    LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal);
    // Logs why the map can't load.
    UPackage* Package = static_cast<UPackage*>(LoadPackage(nullptr, *Map, LOAD_NoWarnDevice));
    if (!Package)
        return 1;
    // ImportMap gives every level it creates this same name.
    const ULevel* Level = FindObject<ULevel>(Package, TEXT("MyLevel"));
    if (!Level)
    {
        GWarn->Logf(TEXT("%s holds no level"), *Map);
        return 1;
    }
    // "exportmap *.kvnr" gives the names of two maps.
    if (appReadPackageGuid(*File) != FGuid())
    {
        // This must come before the save, which would replace the map or package with text.
        GWarn->Logf(TEXT("%s is a map or a package: name another file for the text"), *ShownFile);
        return 1;
    }
    // The result is the tool's exit code: 0 after a successful save, 1 after each failure.
    if (appSaveUtf8ToFile(ExportMap(Level), *File))
        return 0;
    GWarn->Logf(TEXT("%s can't be written"), *ShownFile);
    return 1;
    unguard;
}
