#pragma once
#include "KvTypes.h"

// Changes a setting. Unlike FConfigCache::SetString, does this even if the new value differs from the old one
// only in letter case.
CORE_API void appSaveSetting(const TCHAR* Section, const TCHAR* Key, const TCHAR* Value,
                             const TCHAR* Filename);
