/*
 * Builds whole file operations from simpler ones, such as opening, deleting and listing files,
 * which a derived class supplies. Copy passes the content through two archives, and Move is a Copy
 * followed by a Delete. MakeDirectory and DeleteDirectory handle only whole trees here: they call
 * themselves virtually with Tree set to 0 for a single folder, so a derived class must handle that
 * case itself.
 */
#include "Host/FFileManagerGeneric.h"

#include <sys/stat.h>

INT FFileManagerGeneric::FileSize(const TCHAR* Filename)
{
    guard(FFileManagerGeneric::FileSize);
    FArchive* Reader = CreateFileReader(Filename, 0, GNull);
    if (!Reader)
        return -1;
    const INT Size = Reader->TotalSize();
    delete Reader;
    return Size;
    unguard;
}

// Copies a file's content until the end of the file, an error, or cancellation by Progress.
static UBOOL CopyContent(FArchive& Writer, FArchive& Reader, FCopyProgress* Progress)
{
    const INT Total = Reader.TotalSize();
    // An empty file never enters the loop, so it counts as copied and Total is not used as a
    // divisor.
    for (INT Copied = 0; Copied < Total;)
    {
        BYTE Buffer[4096];
        // The last piece is shorter: 10000 bytes are copied as 4096, 4096 and 1808.
        const INT Count = Min(Total - Copied, INT(sizeof(Buffer)));
        Reader.Serialize(Buffer, Count);
        Writer.Serialize(Buffer, Count);
        if (Reader.IsError() || Writer.IsError())
            return 0;
        // Copied doesn't include the current piece yet, so the fraction stays below 1 until Copy
        // reports the end.
        if (Progress && !Progress->Poll(FLOAT(Copied) / FLOAT(Total)))
            return 0;
        Copied += Count;
    }
    return 1;
}

UBOOL FFileManagerGeneric::Copy(const TCHAR* Dest, const TCHAR* Src, UBOOL Replace, UBOOL EvenIfReadOnly,
                                UBOOL Attributes, FCopyProgress* Progress)
{
    guard(FFileManagerGeneric::Copy);
    if (Progress)
        Progress->Poll(0.f);
    UBOOL Success = 0;
    if (FArchive* Reader = CreateFileReader(Src, 0, GNull))
    {
        const DWORD Flags =
            (Replace ? 0u : FILEWRITE_NoReplaceExisting) | (EvenIfReadOnly ? FILEWRITE_EvenIfReadOnly : 0u);
        if (FArchive* Writer = CreateFileWriter(Dest, Flags, GNull))
        {
            Success = CopyContent(*Writer, *Reader, Progress);
            // Unlike &&, this operator closes the file even after a failed copy, and an error
            // while closing makes the copy fail, too.
            Success &= Writer->Close();
            delete Writer;
            Success &= Reader->Close();
            // Removes the incomplete file once its writer is gone. If no writer could be created,
            // this isn't reached, so an existing file that must not be replaced survives.
            if (!Success)
                Delete(Dest, 0, 0);
        }
        delete Reader;
    }
    if (Progress)
        Progress->Poll(1.f);
    return Success;
    unguard;
}

UBOOL FFileManagerGeneric::Move(const TCHAR* Dest, const TCHAR* Src, UBOOL Replace, UBOOL EvenIfReadOnly,
                                UBOOL Attributes)
{
    guard(FFileManagerGeneric::Move);
    if (!Copy(Dest, Src, Replace, EvenIfReadOnly, Attributes, nullptr))
        return 0;
    // The source is deleted only after Copy has succeeded, so a failure before that loses nothing.
    Delete(Src, 1, 1);
    return 1;
    unguard;
}

SQWORD FFileManagerGeneric::GetGlobalTime(const TCHAR* Filename)
{
    guard(FFileManagerGeneric::GetGlobalTime);
    struct stat Status;
    return stat(appToHostPath(Filename).c_str(), &Status) == 0 ? Status.st_mtime : 0;
    unguard;
}

UBOOL FFileManagerGeneric::SetGlobalTime(const TCHAR* Filename)
{
    return 0;
}

UBOOL FFileManagerGeneric::MakeDirectory(const TCHAR* Path, UBOOL Tree)
{
    guard(FFileManagerGeneric::MakeDirectory);
    checkthat(Tree);
    UBOOL Made = 0;
    // Creates parents before children: "C:\A\B" gives the prefixes "C:\A" and "C:\A\B". For
    // "\\Server\Share\Dir", the prefixes up to "\\Server\Share" are skipped as drives.
    for (const TCHAR* End = appStrchr(Path, '\\'); End && *End;)
    {
        const TCHAR* Next = appStrchr(End + 1, '\\');
        End = Next ? Next : End + appStrlen(End);
        const FString Prefix(INT(End - Path), Path);
        if (IsDrive(*Prefix))
            continue;
        if (!MakeDirectory(*Prefix, 0))
            return 0;
        Made = 1;
    }
    return Made;
    unguard;
}

UBOOL FFileManagerGeneric::DeleteDirectory(const TCHAR* Path, UBOOL RequireExists, UBOOL Tree)
{
    guard(FFileManagerGeneric::DeleteDirectory);
    checkthat(Tree);
    if (!*Path)
        return 0;
    const FString Folder(Path);
    const FString All = Folder * TEXT("*");
    // Files go first, then subfolders, and the folder itself last, since it must be empty by then.
    // The first failure stops the work, and what was deleted before stays deleted.
    for (const FString& Name : FindFiles(*All, 1, 0))
        if (!Delete(*(Folder * Name), 1, 1))
            return 0;
    for (const FString& Name : FindFiles(*All, 0, 1))
        if (!DeleteDirectory(*(Folder * Name), 1, 1))
            return 0;
    return DeleteDirectory(Path, RequireExists, 0);
    unguard;
}

// Returns whether a path is a root that can't be created: an empty path, "C:", "\", "\\Server" or
// "\\Server\Share". A further backslash after the share's name makes it an ordinary folder.
UBOOL FFileManagerGeneric::IsDrive(const TCHAR* Path)
{
    if (!*Path)
        return 1;
    if (appIsAlpha(Path[0]) && Path[1] == ':')
        return !Path[2];
    if (Path[0] != '\\')
        return 0;
    if (Path[1] != '\\')
        return !Path[1];
    const TCHAR* Share = appStrchr(Path + 2, '\\');
    return !Share || !appStrchr(Share + 1, '\\');
}
