// kvcc exportmap: writes a map as text.

#include "KvMapText.h"

KV_MAKER(UExportMapCommandlet, "Writes a map as text: kvcc exportmap MAP FILE")

INT UExportMapCommandlet::Main(const TCHAR* Parms)
{
    guard(UExportMapCommandlet::Main);
    const FString Map = ParseToken(Parms, 0), File = ParseToken(Parms, 0);
    LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal);
    const ULevel* Level = LoadObject<ULevel>(nullptr, TEXT("MyLevel"), *Map, LOAD_Fatal);
    if (appSaveStringToFile(ExportMap(Level), *File))
        return 0;
    GWarn->Logf(TEXT("%s can't be written"), *File);
    return 1;
    unguard;
}
