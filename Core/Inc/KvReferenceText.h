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

// Replaces the references in the text of a value, which can be a struct or an array. A reference has the form
// Class'Path'. Replace is called with the class and the path, and returns the new text.
template<class T>
FString appReplaceReferences(const FString& Value, T Replace)
{
    FString Result;
    const TCHAR* Copied = *Value; // the text before this is already in Result
    const TCHAR* Word = *Value;
    UBOOL bQuoted = 0;
    for (const TCHAR* Cursor = *Value; *Cursor; Cursor++)
    {
        bQuoted ^= *Cursor == '"';
        if (bQuoted || appIsAlnum(*Cursor) || *Cursor == '_')
            continue;
        const TCHAR* End = *Cursor == '\'' ? appStrchr(Cursor + 1, '\'') : nullptr;
        UClass* Class = End ? FindObject<UClass>(ANY_OUTER, *FString(INT(Cursor - Word), Word)) : nullptr;
        if (Class)
        {
            Result += FString(INT(Word - Copied), Copied);
            // Reads the object's path, which is in double quotes if it contains special characters.
            const FString Path(INT(End - Cursor) - 1, Cursor + 1);
            const TCHAR* Start = *Path;
            Result += Replace(Class, ParseToken(Start, 0));
            Copied = End + 1;
            Cursor = End;
        }
        Word = Cursor + 1;
    }
    return Result + Copied;
}
