// Dotted names: each part before the last dot is a package or a group inside it.

#include "Core.h"

// "ini:" and "usr:" stand before the place of a setting that holds the name proper. The last dot of the place
// separates section and key.
static const TCHAR* NameFromSettings(const TCHAR* InName, UBOOL ThrowOnMissing)
{
    const TCHAR* Filename = appStrnicmp(InName, TEXT("usr:"), 4) == 0 ? TEXT("User") : TEXT("System");
    FString Section, Key;
    FString(InName + 4).Split(TEXT("."), &Section, &Key, 1);
    checktext(Key != Section, "Key!=Section");

    TCHAR* Value = appStaticString1024();
    if (GConfig->GetString(*Section, *Key, Value, 1024, Filename))
        return Value;
    if (ThrowOnMissing)
        appThrowf(LocalizeError("ConfigNotFound", TEXT("Core")), InName);
    return nullptr;
}

UBOOL UObject::ResolveName(UObject*& InPackage, const TCHAR*& InName, UBOOL MakeMissing, UBOOL ThrowOnMissing)
{
    guard(UObject::ResolveName);
    check(InName);
    if ((appStrnicmp(InName, TEXT("ini:"), 4) == 0 || appStrnicmp(InName, TEXT("usr:"), 4) == 0) &&
        appStrlen(InName) < 256 && appStrchr(InName, '.'))
    {
        InName = NameFromSettings(InName, ThrowOnMissing);
        if (!InName)
            return 0;
    }

    while (const TCHAR* Dot = appStrchr(InName, '.'))
    {
        const FString Part(INT(Dot - InName), InName);
        if (MakeMissing)
            InPackage = CreatePackage(InPackage, *Part);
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
