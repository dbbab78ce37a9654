/*
 * Implements the file manager with POSIX calls, after appToHostPath has converted each path.
 * Opening a file gives a descriptor, which is wrapped in an archive for the caller. Copy, a Move
 * between file systems and the tree functions use FFileManagerGeneric, which in turn calls the
 * virtual functions here for each file or folder. Copy fills a separate file and renames it at the
 * end, so the destination never holds half of the content.
 */
#include "FArchiveFile.h"
#include "Host/FFileManagerWindows.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <memory>

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

// Follows symbolic links, so a link to a folder counts as a folder. A missing path doesn't.
static UBOOL IsDirectory(const std::string& Path)
{
    struct stat Status;
    return stat(Path.c_str(), &Status) == 0 && S_ISDIR(Status.st_mode);
}

// A file is read-only if nobody may write to it: mode 0444 is, 0644 isn't. A missing file is not
// read-only, so creating a new one isn't refused.
static UBOOL IsReadOnly(const std::string& Path)
{
    struct stat Status;
    return stat(Path.c_str(), &Status) == 0 && !(Status.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH));
}

// Functions that open, copy, move and delete files

// Opens a file for reading, or returns a negative handle. Refuses files that are too large for 32-bit
// positions.
static INT OpenForReading(const TCHAR* Filename, INT& Size)
{
    const INT Handle = open(appToHostPath(Filename).c_str(), O_RDONLY | O_CLOEXEC);
    if (Handle < 0)
        return Handle;
    struct stat Status;
    // Examines the open file rather than its name, which could meanwhile stand for another file.
    // Directories need a test, because open accepts them for reading.
    if (fstat(Handle, &Status) != 0 || S_ISDIR(Status.st_mode) || Status.st_size > MAXINT)
    {
        close(Handle);
        return -1;
    }
    Size = INT(Status.st_size);
    return Handle;
}

FArchive* FFileManagerWindows::CreateFileReader(const TCHAR* Filename, DWORD ReadFlags, FOutputDevice* Error)
{
    guard(FFileManagerWindows::CreateFileReader);
    INT Size = 0;
    const INT Handle = OpenForReading(Filename, Size);
    if (Handle >= 0)
        return new FArchiveFileReader(Handle, Size, Error);
    if (ReadFlags & FILEREAD_NoFail)
        GError->Logf(TEXT("Failed to read file: %s"), Filename);
    return nullptr;
    unguard;
}

static INT OpenForWriting(const TCHAR* Filename, DWORD WriteFlags)
{
    const std::string Path = appToHostPath(Filename);
    // A read-only file is made writable first if the flags allow it, as open would normally refuse
    // it.
    if (IsReadOnly(Path) && (!(WriteFlags & FILEWRITE_EvenIfReadOnly) || chmod(Path.c_str(), 0644) != 0))
        return -1;
    // Append takes precedence over the other flag. O_EXCL lets open itself fail if the file
    // exists, which leaves no gap between test and creation.
    const INT Creation = WriteFlags & FILEWRITE_Append              ? 0
                         : WriteFlags & FILEWRITE_NoReplaceExisting ? O_EXCL
                                                                    : O_TRUNC;
    return open(Path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC | Creation, 0666);
}

FArchive* FFileManagerWindows::CreateFileWriter(const TCHAR* Filename, DWORD WriteFlags, FOutputDevice* Error)
{
    guard(FFileManagerWindows::CreateFileWriter);
    const INT Handle = OpenForWriting(Filename, WriteFlags);
    if (Handle >= 0)
    {
        futimens(Handle, nullptr); // opening for append updates the time, even if nothing is written
        // The seek both moves to the end and returns that position: the old size when appending, 0
        // for a new or emptied file. Appending depends on it, as the file isn't opened with
        // O_APPEND.
        return new FArchiveFileWriter(Handle, INT(lseek(Handle, 0, SEEK_END)), Error);
    }
    if (WriteFlags & FILEWRITE_NoFail)
        GError->Logf(TEXT("Failed to create file: %s"), Filename);
    return nullptr;
    unguard;
}

// Opens the file just as a reader does, so a folder, an unreadable file or one above MAXINT bytes
// gives -1.
INT FFileManagerWindows::FileSize(const TCHAR* Filename)
{
    guard(FFileManagerWindows::FileSize);
    INT Size = 0;
    const INT Handle = OpenForReading(Filename, Size);
    if (Handle < 0)
        return -1;
    close(Handle);
    return Size;
    unguard;
}

UBOOL FFileManagerWindows::Delete(const TCHAR* Filename, UBOOL RequireExists, UBOOL EvenReadOnly)
{
    guard(FFileManagerWindows::Delete);
    const std::string Path = appToHostPath(Filename);
    // This test is needed because unlink depends on the folder's permissions, not on those of the
    // file.
    if (!EvenReadOnly && IsReadOnly(Path))
        return 0;
    return unlink(Path.c_str()) == 0 || (errno == ENOENT && !RequireExists);
    unguard;
}

UBOOL FFileManagerWindows::Copy(const TCHAR* Dest, const TCHAR* Src, UBOOL Replace, UBOOL EvenIfReadOnly,
                                UBOOL Attributes, FCopyProgress* Progress)
{
    guard(FFileManagerWindows::Copy);
    const std::string Target = appToHostPath(Dest);
    struct stat Status;
    // The rename below would replace an existing or read-only file without asking, so both
    // conditions are tested before any work is done.
    if (!Replace && stat(Target.c_str(), &Status) == 0)
        return 0;
    if (!EvenIfReadOnly && IsReadOnly(Target))
        return 0;

    const FString NewFile = appReplacementName(Dest);
    // Names the base class explicitly, as a virtual call would come back to this function. The
    // flags concern only the new file, so they don't repeat the caller's.
    if (!FFileManagerGeneric::Copy(*NewFile, Src, 1, 1, 0, Progress))
        return 0;
    const std::string NewPath = appToHostPath(*NewFile);
    // Sets the permissions before the rename, so the file has them from the moment it appears
    // under its final name.
    if (Attributes && stat(appToHostPath(Src).c_str(), &Status) == 0)
        chmod(NewPath.c_str(), Status.st_mode);
    if (rename(NewPath.c_str(), Target.c_str()) == 0)
        return 1;
    // The destination is still as it was; only the new file has to go.
    unlink(NewPath.c_str());
    return 0;
    unguard;
}

UBOOL FFileManagerWindows::Move(const TCHAR* Dest, const TCHAR* Src, UBOOL Replace, UBOOL EvenIfReadOnly,
                                UBOOL Attributes)
{
    guard(FFileManagerWindows::Move);
    if (rename(appToHostPath(Src).c_str(), appToHostPath(Dest).c_str()) == 0)
        return 1;
    // Kept in a variable, because the calls that follow can change errno before it is logged.
    const INT Code = errno;
    // A rename can't cross file systems and fails with EXDEV. Then the content is copied and the
    // source deleted.
    if (Code == EXDEV && FFileManagerGeneric::Move(Dest, Src, 1, 1, 1))
        return 1;
    GLog->Logf(NAME_Warning, TEXT("Error moving file '%s' to '%s' Error %x"), Src, Dest, Code);
    return 0;
    unguard;
}

// Functions for directories

UBOOL FFileManagerWindows::MakeDirectory(const TCHAR* Path, UBOOL Tree)
{
    guard(FFileManagerWindows::MakeDirectory);
    if (Tree)
        return FFileManagerGeneric::MakeDirectory(Path, Tree);
    const std::string Folder = appToHostPath(Path);
    // An existing folder counts as success, which lets the tree version pass through parents that
    // are already there. A file of that name is a failure.
    return mkdir(Folder.c_str(), 0777) == 0 || IsDirectory(Folder);
    unguard;
}

UBOOL FFileManagerWindows::DeleteDirectory(const TCHAR* Path, UBOOL RequireExists, UBOOL Tree)
{
    guard(FFileManagerWindows::DeleteDirectory);
    const std::string Folder = appToHostPath(Path);
    struct stat Status;
    // This must come before the tree version, which would otherwise list the link's target and
    // delete the files in it. FindFiles reports links to folders as directories, so they arrive
    // here.
    if (lstat(Folder.c_str(), &Status) == 0 && S_ISLNK(Status.st_mode))
        return unlink(Folder.c_str()) == 0; // deletes a symbolic link, not its target
    if (Tree)
        return FFileManagerGeneric::DeleteDirectory(Path, RequireExists, Tree);
    return rmdir(Folder.c_str()) == 0 || (errno == ENOENT && !RequireExists);
    unguard;
}

static UBOOL MatchesWildcard(const TCHAR* Name, const TCHAR* Wildcard)
{
    // If a match fails, it is tried again from the last star in Wildcard and the position Retry in Name.
    const TCHAR* Star = nullptr;
    const TCHAR* Retry = nullptr;
    while (*Name)
    {
        if (*Wildcard == '*')
        {
            Star = ++Wildcard;
            Retry = Name;
        }
        else if (*Wildcard && (*Wildcard == '?' || appToUpper(*Wildcard) == appToUpper(*Name)))
        {
            Wildcard++;
            Name++;
        }
        else if (Star)
        {
            // Lets the star take one more character. With "*.int" and "a.b.int", the first dot
            // matches but "b" doesn't match "i", so the search moves on until ".int" fits.
            Wildcard = Star;
            Name = ++Retry;
        }
        else
            return 0;
    }
    // Stars at the end may match nothing, so "a*" matches "a".
    while (*Wildcard == '*')
        Wildcard++;
    return !*Wildcard;
}

// Returns whether a file name matches a wildcard. "*.*" also matches names without a dot.
static UBOOL IsWanted(const FString& Name, const TCHAR* Wildcard)
{
    // "README" is tried again as "README.", so "README.*" finds it, too.
    return MatchesWildcard(*Name, Wildcard) ||
           (!appStrchr(*Name, '.') && MatchesWildcard(*(Name + TEXT(".")), Wildcard));
}

// Returns the names of the files or directories that match a wildcard. Sorts them, as the system's order
// differs between machines.
TArray<FString> FFileManagerWindows::FindFiles(const TCHAR* Wildcard, UBOOL Files, UBOOL Directories)
{
    guard(FFileManagerWindows::FindFiles);
    FMallocTag Tag(TEXT("FindFiles"));
    const TCHAR* Pattern = Wildcard;
    // Pattern ends up behind the last separator. Folder keeps that separator, so entry names can
    // be appended to it directly.
    for (const TCHAR* P = Wildcard; *P; P++)
        if (*P == '\\' || *P == '/')
            Pattern = P + 1;
    const std::string Folder =
        Pattern == Wildcard ? "./" : appToHostPath(*FString(INT(Pattern - Wildcard), Wildcard));

    TArray<FString> Result;
    // A folder that can't be opened gives an empty list, and closedir is called only for one that
    // was opened.
    const std::unique_ptr<DIR, INT (*)(DIR*)> Directory(opendir(Folder.c_str()), closedir);
    while (const dirent* Entry = Directory ? readdir(Directory.get()) : nullptr)
    {
        const std::string EntryName = Entry->d_name;
        const FString Name = appFromUtf8(EntryName);
        // Without the test for "." and "..", deleting a tree would descend into the same folder
        // again and climb into its parent. A link whose target is missing counts as a file.
        if (EntryName != "." && EntryName != ".." && IsWanted(Name, Pattern) &&
            (IsDirectory(Folder + EntryName) ? Directories : Files))
            Result.AddItem(Name);
    }
    std::sort(Result.begin(), Result.end(),
              [](const FString& A, const FString& B)
              {
                  // Names that differ only in case compare as equal here, so the exact comparison
                  // gives them a fixed order.
                  const INT Order = appStricmp(*A, *B);
                  return Order ? Order < 0 : appStrcmp(*A, *B) < 0;
              });
    return Result;
    unguard;
}

UBOOL FFileManagerWindows::SetDefaultDirectory(const TCHAR* Path)
{
    guard(FFileManagerWindows::SetDefaultDirectory);
    // The directory belongs to the whole process, so this changes the meaning of relative paths in
    // all threads.
    return chdir(appToHostPath(Path).c_str()) == 0;
    unguard;
}

FString FFileManagerWindows::GetDefaultDirectory()
{
    guard(FFileManagerWindows::GetDefaultDirectory);
    ANSICHAR Path[PATH_MAX];
    // Gives an empty string if getcwd fails, for example because the path doesn't fit.
    return getcwd(Path, sizeof(Path)) ? appFromHostPath(Path) : FString();
    unguard;
}
