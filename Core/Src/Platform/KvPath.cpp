// The one way in which text and paths leave the system, and come in.

#include <dirent.h>
#include <strings.h>
#include <sys/stat.h>
#include "Core.h"

std::string appToUtf8(const TCHAR* Text)
{
    std::string Result;
    for (; *Text; Text++)
    {
        DWORD Code = *Text;
        if (Code >= 0xD800 && Code < 0xDC00 && Text[1] >= 0xDC00 && Text[1] < 0xE000)
            Code = 0x10000 + ((Code - 0xD800) << 10) + (*++Text - 0xDC00);
        if (Code < 0x80)
            Result += ANSICHAR(Code);
        else if (Code < 0x800)
            Result += {ANSICHAR(0xC0 | Code >> 6), ANSICHAR(0x80 | (Code & 0x3F))};
        else if (Code < 0x10000)
            Result += {ANSICHAR(0xE0 | Code >> 12), ANSICHAR(0x80 | ((Code >> 6) & 0x3F)),
                       ANSICHAR(0x80 | (Code & 0x3F))};
        else
            Result += {ANSICHAR(0xF0 | Code >> 18), ANSICHAR(0x80 | ((Code >> 12) & 0x3F)),
                       ANSICHAR(0x80 | ((Code >> 6) & 0x3F)), ANSICHAR(0x80 | (Code & 0x3F))};
    }
    return Result;
}

// Bytes that aren't UTF-8 become single characters, so that every name has some form inside.
FString appFromUtf8(const std::string& Text)
{
    std::u16string Result;
    for (size_t i = 0; i < Text.size();)
    {
        const BYTE Lead = Text[i];
        const INT Length = Lead < 0x80             ? 1
                           : (Lead & 0xE0) == 0xC0 ? 2
                           : (Lead & 0xF0) == 0xE0 ? 3
                           : (Lead & 0xF8) == 0xF0 ? 4
                                                   : 0;
        DWORD Code = Length == 1 ? Lead : Lead & (0x7F >> Length);
        UBOOL Valid = Length && i + Length <= Text.size();
        for (INT k = 1; Valid && k < Length; k++)
        {
            Valid = (Text[i + k] & 0xC0) == 0x80;
            Code = Code << 6 | (Text[i + k] & 0x3F);
        }
        if (!Valid)
        {
            Result += TCHAR(Lead);
            i++;
            continue;
        }
        if (Code >= 0x10000)
            Result += {TCHAR(0xD800 + ((Code - 0x10000) >> 10)), TCHAR(0xDC00 + ((Code - 0x10000) & 0x3FF))};
        else
            Result += TCHAR(Code);
        i += Length;
    }
    return FString(Result.c_str());
}

static UBOOL Exists(const std::string& Path)
{
    struct stat Status;
    return lstat(Path.c_str(), &Status) == 0;
}

// The entry of Folder that equals Name but for letter case, or Name itself.
static std::string FindIgnoringCase(const std::string& Folder, const std::string& Name)
{
    std::string Result = Name;
    if (DIR* Directory = opendir(Folder.empty() ? "." : Folder.c_str()))
    {
        while (dirent* Entry = readdir(Directory))
            if (strcasecmp(Entry->d_name, Name.c_str()) == 0)
            {
                Result = Entry->d_name;
                break;
            }
        closedir(Directory);
    }
    return Result;
}

std::string appToHostPath(const TCHAR* Path)
{
    std::string Exact = appToUtf8(Path);
    for (ANSICHAR& c : Exact)
        if (c == '\\')
            c = '/';
    if (Exact.empty() || Exists(Exact))
        return Exact;

    std::string Result;
    for (size_t Start = 0; Start < Exact.size();)
    {
        const size_t Slash = Exact.find('/', Start);
        const size_t End = Slash == std::string::npos ? Exact.size() : Slash;
        const std::string Part = Exact.substr(Start, End - Start);
        Result += Part.empty() || Exists(Result + Part) ? Part : FindIgnoringCase(Result, Part);
        if (Slash != std::string::npos)
            Result += '/';
        Start = End + 1;
    }
    return Result;
}

FString appFromHostPath(const std::string& Path)
{
    std::string Inside = Path;
    for (ANSICHAR& c : Inside)
        if (c == '/')
            c = '\\';
    return appFromUtf8(Inside);
}
