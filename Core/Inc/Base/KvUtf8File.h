#pragma once
// Text files in UTF-8, which today's editors expect. appSaveStringToFile writes 8-bit or 16-bit characters.

#include "Base/KvString.h"

CORE_API UBOOL appIsUtf8File(const TCHAR* Filename); // whether the file has letters that are written in UTF-8
CORE_API UBOOL appSaveUtf8ToFile(const FString& Text, const TCHAR* Filename);
