// Resolves dotted names: each part before the last dot names a package, or a group in it.

#include "Base/KvTrim.h"
#include "Core.h"

// Returns whether the name refers to a setting that contains the real name: "ini:" or "usr:", followed by the
// setting's section and key. The last dot separates section and key.
static UBOOL IsSetting(const TCHAR* Name)
{
    return appStrchr(Name, '.') && appStrlen(Name) < 256 &&
           (appStrnicmp(Name, TEXT("ini:"), 4) == 0 || appStrnicmp(Name, TEXT("usr:"), 4) == 0);
}

static UBOOL ReadSetting(const TCHAR* Name, TCHAR (&Value)[1024])
{
    const TCHAR* Filename = appStrnicmp(Name, TEXT("usr:"), 4) == 0 ? TEXT("User") : TEXT("System");
    FString Section, Key;
    FString(Name + 4).Split(TEXT("."), &Section, &Key, 1);
    FString Text;
    const UBOOL Found = GConfig->GetString(*Section, *Key, Text, Filename);
    appStrcpy(Value, *appTrimBlanks(Text)); // people may type blanks around the name
    return Found;
}

// Resolves all parts of a dotted name before the last dot, and leaves the last part in InName.
static UBOOL EnterPackages(UObject*& InPackage, const TCHAR*& InName, UBOOL MakeMissing)
{
    while (const TCHAR* Dot = appStrchr(InName, '.'))
    {
        const FString Part(INT(Dot - InName), InName);
        if (MakeMissing)
            InPackage = UObject::CreatePackage(InPackage, *Part);
        else
        {
            UObject* Outer = InPackage;
            InPackage = FindObject<UPackage>(Outer, *Part);
            if (!InPackage)
                InPackage = FindObject<UObject>(Outer, *Part);
            if (!InPackage)
                return 0;
        }
        InName = Dot + 1;
    }
    return 1;
}

UBOOL UObject::ResolveName(UObject*& InPackage, const TCHAR*& InName, UBOOL MakeMissing, UBOOL ThrowOnMissing)
{
    guard(UObject::ResolveName);
    checkthat(InName);
    if (!IsSetting(InName))
        return EnterPackages(InPackage, InName, MakeMissing);

    TCHAR Value[1024];
    if (!ReadSetting(InName, Value))
    {
        if (ThrowOnMissing)
            appThrowf(LocalizeError("ConfigNotFound", TEXT("Core")), InName);
        return 0;
    }
    // Copies the name to a static text buffer only after the call of EnterPackages. That function can load
    // code modules, which may use many static buffers and so overwrite an earlier copy.
    const TCHAR* Name = Value;
    const UBOOL Found = EnterPackages(InPackage, Name, MakeMissing);
    InName = appStrcpy(appStaticString1024(), 1024, Name);
    return Found;
    unguard;
}

UPackage* UObject::CreatePackage(UObject* InOuter, const TCHAR* PkgName)
{
    guard(UObject::CreatePackage);
    ResolveName(InOuter, PkgName, 1, 0);
    UPackage* Result = FindObject<UPackage>(InOuter, PkgName);
    if (!Result)
        Result = new (InOuter, PkgName, RF_Public) UPackage;
    return Result;
    unguard;
}
