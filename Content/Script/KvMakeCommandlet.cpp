// kvcc make: builds the script packages beside the code modules.

#include "KvScriptPackages.h"

TCHAR GPackage[64] = TEXT("Content");

static constexpr struct
{
    const TCHAR* Name;
    void (*Declare)(UPackage* Package);
} ScriptPackages[] = {
#define SCRIPT_PACKAGE(Name) {TEXT(#Name), Declare##Name},
#include "KvPackageList.h"
#undef SCRIPT_PACKAGE
};

class KV_EXPORT KV_RECORD UMakeCommandlet : public UCommandlet
{
    KV_OBJECT_CLASS(UMakeCommandlet, UCommandlet, CLASS_Transient)
public:
    void StaticConstructor()
    {
        HelpSummary = TEXT("Builds the script packages");
        bServer = bClient = bEditor = 1; // what is meant for any program is saved
        bShowErrorCount = 1;
    }
    INT Main(const TCHAR* Parms) override;
};
KV_IMPLEMENT_CLASS(UMakeCommandlet)

INT UMakeCommandlet::Main(const TCHAR* Parms)
{
    guard(UMakeCommandlet::Main);
    for (const auto& [Name, Declare] : ScriptPackages)
    {
        UPackage* Package = CreatePackage(nullptr, Name);
        Declare(Package);
        const FString Filename = FString::Printf(TEXT("%s%s.kv"), appBaseDir(), Name);
        if (!SavePackage(Package, nullptr, RF_KeepUnref, *Filename, GWarn))
        {
            GWarn->Logf(TEXT("%s was not saved"), *Filename);
            return 1;
        }
    }
    return 0;
    unguard;
}
