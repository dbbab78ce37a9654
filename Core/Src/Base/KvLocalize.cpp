// Reads texts in the user's language from the localisation files.

#include "Core.h"

static constexpr const TCHAR* DefaultLanguage = TEXT("int");

UBOOL FindLocalized(FString& Result, const TCHAR* Section, const TCHAR* Key, const TCHAR* Package,
                    const TCHAR* LangExt)
{
    if (!GIsStarted || !GConfig)
        return 0;
    const TCHAR* Language = LangExt ? LangExt : UObject::GetLanguage();
    if (GConfig->GetString(Section, Key, Result, *FString::Printf(TEXT("%s.%s"), Package, Language)))
        return 1;
    return appStricmp(Language, DefaultLanguage) != 0 &&
           GConfig->GetString(Section, Key, Result,
                              *FString::Printf(TEXT("%s.%s"), Package, DefaultLanguage));
}

const TCHAR* Localize(const TCHAR* Section, const TCHAR* Key, const TCHAR* Package, const TCHAR* LangExt,
                      UBOOL Optional)
{
    constexpr INT ResultSize = 1024;
    TCHAR* Result = appStaticString1024();
    FString Text;
    if (!GIsStarted || !GConfig)
        return appStrncpy(Result, Key, ResultSize);
    if (FindLocalized(Text, Section, Key, Package, LangExt) || Optional)
        return appStrncpy(Result, *Text, ResultSize);
    GLog->Logf(NAME_Localization, TEXT("No localization: %s.%s.%s (%s)"), Package, Section, Key,
               DefaultLanguage);
    appSprintf(Result, ResultSize, TEXT("<?%s?%s.%s.%s?>"), DefaultLanguage, Package, Section, Key);
    return Result;
}

const TCHAR* Localize(const ANSICHAR* Section, const ANSICHAR* Key, const TCHAR* Package,
                      const TCHAR* LangExt, UBOOL Optional)
{
    return Localize(appFromAnsi(Section), appFromAnsi(Key), Package, LangExt, Optional);
}

#define KV_LOCALIZE_SHORTCUT(Function, Section)                                                              \
    const TCHAR* Function(const TCHAR* Key, const TCHAR* Package, const TCHAR* LangExt)                      \
    {                                                                                                        \
        return Localize(TEXT(Section), Key, Package, LangExt);                                               \
    }                                                                                                        \
    const TCHAR* Function(const ANSICHAR* Key, const TCHAR* Package, const TCHAR* LangExt)                   \
    {                                                                                                        \
        return Localize(Section, Key, Package, LangExt);                                                     \
    }
KV_LOCALIZE_SHORTCUT(LocalizeError, "Errors")
KV_LOCALIZE_SHORTCUT(LocalizeProgress, "Progress")
KV_LOCALIZE_SHORTCUT(LocalizeQuery, "Query")
KV_LOCALIZE_SHORTCUT(LocalizeGeneral, "General")

void UObject::SetLanguage(const TCHAR* LanguageExt)
{
    guard(UObject::SetLanguage);
    if (appStricmp(LanguageExt, GLanguage) == 0)
        return;
    appStrcpy(GLanguage, LanguageExt);
    appStrcpy(GNone, LocalizeGeneral("None", TEXT("Core")));
    appStrcpy(GTrue, LocalizeGeneral("True", TEXT("Core")));
    appStrcpy(GFalse, LocalizeGeneral("False", TEXT("Core")));
    appStrcpy(GYes, LocalizeGeneral("Yes", TEXT("Core")));
    appStrcpy(GNo, LocalizeGeneral("No", TEXT("Core")));
    for (INT i = 0; i < GObjObjects.Num(); i++)
        if (GObjObjects(i))
            GObjObjects(i)->LanguageChange();
    unguard;
}
