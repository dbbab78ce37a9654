// kvcc exportmap: writes a map as text.

#include "KvMapText.h"

// Loads the level of a map, turns it into text and saves that to a file; the exit code is 1 if the
// file can't be written.
class KV_EXPORT KV_RECORD UExportMapCommandlet : public UCommandlet
{
    KV_OBJECT_CLASS(UExportMapCommandlet, UCommandlet, CLASS_Transient)
public:
    void StaticConstructor()
    {
        HelpSummary = TEXT("Writes a map as text: kvcc exportmap MAP FILE");
        bServer = bClient = bEditor = 1; // whatever is in the map
        bShowErrorCount = 1;
    }
    INT Main(const TCHAR* Parms) override;
};
KV_IMPLEMENT_CLASS(UExportMapCommandlet)

INT UExportMapCommandlet::Main(const TCHAR* Parms)
{
    guard(UExportMapCommandlet::Main);
    // Each call moves Parms past the token it returns, and the two variables are initialised from
    // left to right, so Map must stay before File.
    const FString Map = ParseToken(Parms, 0), File = ParseToken(Parms, 0);
    LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal);
    const ULevel* Level = LoadObject<ULevel>(nullptr, TEXT("MyLevel"), *Map, LOAD_Fatal);
    if (appSaveStringToFile(ExportMap(Level), *File))
        return 0;
    GWarn->Logf(TEXT("%s can't be written"), *File);
    return 1;
    unguard;
}
