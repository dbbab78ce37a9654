#pragma once
// Texts in the user's language.

#include "Base/KvTypes.h"

// Return a text from the localisation file of the current language
CORE_API const TCHAR* Localize(const TCHAR* Section, const TCHAR* Key, const TCHAR* Package,
                               const TCHAR* LangExt = nullptr, UBOOL Optional = 0);
CORE_API const TCHAR* Localize(const ANSICHAR* Section, const ANSICHAR* Key, const TCHAR* Package,
                               const TCHAR* LangExt = nullptr, UBOOL Optional = 0);

// Finds a text in the user's language, as Localize does, but the text may have any length. Returns 0 if the
// text doesn't exist. Also returns 0 if the core hasn't started yet, because the localisation files can't be
// read before that.
CORE_API UBOOL FindLocalized(FString& Result, const TCHAR* Section, const TCHAR* Key, const TCHAR* Package,
                             const TCHAR* LangExt = nullptr);

#define KV_LOCALIZE_SHORTCUT(Function)                                                                       \
    CORE_API const TCHAR* Function(const TCHAR* Key, const TCHAR* Package, const TCHAR* LangExt = nullptr);  \
    CORE_API const TCHAR* Function(const ANSICHAR* Key, const TCHAR* Package, const TCHAR* LangExt = nullptr);
KV_LOCALIZE_SHORTCUT(LocalizeError)
KV_LOCALIZE_SHORTCUT(LocalizeProgress)
KV_LOCALIZE_SHORTCUT(LocalizeQuery)
KV_LOCALIZE_SHORTCUT(LocalizeGeneral)
#undef KV_LOCALIZE_SHORTCUT
