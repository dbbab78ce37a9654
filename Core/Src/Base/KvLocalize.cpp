// Texts in the user's language.

#include "Core.h"

const TCHAR* Localize(const TCHAR* Section, const TCHAR* Key, const TCHAR* Package, const TCHAR* LangExt,
                      UBOOL Optional)
{
    constexpr INT ResultSize = 1024;
    TCHAR* Result = appStaticString1024();
    if (!GIsStarted || !GConfig)
        return appStrncpy(Result, Key, ResultSize);

    const TCHAR* Language = LangExt ? LangExt : UObject::GetLanguage();
    const TCHAR* DefaultLanguage = TEXT("int");
    for (;; Language = DefaultLanguage)
    {
        const FString File = FString::Printf(TEXT("%s.%s"), Package, Language);
        if (GConfig->GetString(Section, Key, Result, ResultSize, *File))
            return Result;
        if (appStricmp(Language, DefaultLanguage) == 0)
            break;
    }
    if (!Optional)
    {
        GLog->Logf(NAME_Localization, TEXT("No localization: %s.%s.%s (%s)"), Package, Section, Key,
                   Language);
        appSprintf(Result, ResultSize, TEXT("<?%s?%s.%s.%s?>"), Language, Package, Section, Key);
    }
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
