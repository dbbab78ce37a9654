#pragma once

#include <algorithm>

#include "Core.h"

// Returns whether the text of a reference can contain this letter in the object's name.
inline UBOOL appIsNameLetter(TCHAR Letter)
{
    return Letter > ' ' && !appStrchr(TEXT(".,\"'\\/:"), Letter);
}

// Returns the name of an object that is imported from a file: the file's name without folder and extension. '_' replaces
// the letters that references can't contain.
inline FString appMakeObjectName(const FString& File)
{
    std::u16string Name(*File.Mid(File.InStr(TEXT("\\"), 1) + 1));
    Name.resize(Min(Name.rfind('.'), Name.size()));
    std::ranges::replace_if(
        Name, [](TCHAR Letter) { return !appIsNameLetter(Letter); }, u'_');
    return FString(Name.c_str());
}
