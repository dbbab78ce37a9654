// Loading and saving whole files.

#include <algorithm>
#include <filesystem>
#include <set>
#include <sys/stat.h>
#include <unistd.h>
#include "Platform/KvProcess.h"
#include "Base/KvOldFile.h"
#include "Base/KvUtf8File.h"
#include "Core.h"

// Functions that load files

UBOOL appLoadFileToArray(TArray<BYTE>& Result, const TCHAR* Filename, FFileManager* FileManager)
{
    FArchive* Reader = FileManager->CreateFileReader(Filename, 0, GNull);
    if (!Reader)
        return 0;
    const INT Size = Reader->TotalSize();
    Result.Empty(Size);
    Result.Add(Size);
    Reader->Serialize(Result.GetData(), Size);
    const UBOOL Success = Reader->Close();
    delete Reader;
    return Success;
}

// Returns whether the bytes are valid UTF-8 with at least one character outside of ASCII.
static UBOOL HasUtf8(const TArray<BYTE>& Bytes)
{
    const ANSICHAR* Text = reinterpret_cast<const ANSICHAR*>(Bytes.GetData());
    UBOOL HasMultiByte = 0;
    for (INT i = 0, Length = 0; i < Bytes.Num(); i += Length)
    {
        DWORD Code;
        Length = appReadUtf8(Text + i, Bytes.Num() - i, Code);
        if (!Length || !Code)
            return 0;
        HasMultiByte |= Length > 1;
    }
    return HasMultiByte;
}

// Returns the byte order mark of a 16-bit text, or 0.
static INT GetByteOrderMark(const TArray<BYTE>& Bytes)
{
    const INT Mark = Bytes.Num() >= 2 && Bytes.Num() % 2 == 0 ? Bytes(0) << 8 | Bytes(1) : 0;
    return Mark == 0xFFFE || Mark == 0xFEFF ? Mark : 0;
}

UBOOL appLoadFileToString(FString& Result, const TCHAR* Filename, FFileManager* FileManager)
{
    TArray<BYTE> Bytes;
    if (!appLoadFileToArray(Bytes, Filename, FileManager))
        return 0;
    const INT Mark = GetByteOrderMark(Bytes);
    const UBOOL Wide = Mark != 0, IsLittleEndian = Mark == 0xFFFE;
    if (!Wide && HasUtf8(Bytes))
    {
        Result = appFromUtf8(std::string(Bytes.begin(), Bytes.end()));
        if ((*Result)[0] == 0xFEFF) // removes the byte order mark, which some editors write
            Result = Result.Mid(1);
        return 1;
    }

    const INT Length = Wide ? Bytes.Num() / 2 - 1 : Bytes.Num();
    Result.Empty();
    if (Length == 0)
        return 1;
    TArray<TCHAR>& Text = Result.GetCharArray();
    Text.Empty(Length + 1);
    Text.AddZeroed(Length + 1);
    for (INT i = 0; i < Length; i++)
    {
        const BYTE* Character = &Bytes(Wide ? 2 * i + 2 : i);
        Text(i) = !Wide ? Character[0] : Character[!IsLittleEndian] | Character[IsLittleEndian] << 8;
    }
    return 1;
}

UBOOL appIsUtf8File(const TCHAR* Filename)
{
    TArray<BYTE> Bytes;
    return appLoadFileToArray(Bytes, Filename) && !GetByteOrderMark(Bytes) && HasUtf8(Bytes);
}

UBOOL appFileExists(const TCHAR* Filename)
{
    return GFileManager->FileSize(Filename) >= 0 || GFileManager->GetGlobalTime(Filename) != 0;
}

// Functions that save files

static UBOOL HaveSameContent(const FString& A, const FString& B)
{
    TArray<BYTE> BytesA, BytesB;
    return GFileManager->FileSize(*A) == GFileManager->FileSize(*B) && appLoadFileToArray(BytesA, *A) &&
           appLoadFileToArray(BytesB, *B) && std::ranges::equal(BytesA, BytesB);
}

FString appGetOldName(const FString& Filename)
{
    FString Name = Filename + TEXT(".old");
    for (INT i = 2; appFileExists(*Name) && !HaveSameContent(Name, Filename); i++)
        Name = FString::Printf(TEXT("%s.old%i"), *Filename, i);
    return Name;
}

// Returns the target if the file is a symbolic link, so that saving replaces the target and keeps the link.
static FString FollowLink(const TCHAR* Filename)
{
    const std::string Path = appToHostPath(Filename);
    std::error_code Error;
    if (!std::filesystem::is_symlink(Path, Error))
        return Filename;
    const std::filesystem::path Target = std::filesystem::canonical(Path, Error);
    return Error ? FString(Filename) : appFromHostPath(Target.string());
}

// Deletes the temporary files that killed processes left beside this file. Searches only once for each file,
// as the folder may be large.
static void DeleteLeftovers(const FString& Filename)
{
    static std::set<std::string> SearchedFiles;
    if (!SearchedFiles.insert(appToHostPath(*Filename)).second)
        return;
    const FString Folder = FString(INT(appGetFilePart(*Filename) - *Filename), *Filename);
    for (const FString& Name : GFileManager->FindFiles(*(Filename + TEXT(".*.tmp")), 1, 0))
    {
        const FString File = Folder + Name;
        const INT Process = appAtoi(*File + Filename.Len() + 1);
        if (Process > 0 && !IsRunning(Process, GFileManager->GetGlobalTime(*File)))
            GFileManager->Delete(*File);
    }
}

FString appReplacementName(const TCHAR* Filename)
{
    const FString Target = FollowLink(Filename);
    DeleteLeftovers(Target);
    return Target + *FString::Printf(TEXT(".%i.tmp"), getpid());
}

// Renames NewFile to Filename and gives it the old file's mode. Checks the old file first, because renaming would
// replace even a write-protected file, or a device: no other program would work without /dev/null.
UBOOL appReplaceFile(const TCHAR* Filename, const TCHAR* NewFile, FFileManager* FileManager)
{
    const FString Target = FollowLink(Filename);
    const std::string OldPath = appToHostPath(*Target);
    struct stat Old;
    const UBOOL IsNew = stat(OldPath.c_str(), &Old) != 0;
    const UBOOL MayReplace =
        IsNew || (S_ISREG(Old.st_mode) && (Old.st_mode & (S_IWUSR | S_IWGRP | S_IWOTH)) &&
                  access(OldPath.c_str(), W_OK) == 0);
    if (MayReplace && !IsNew)
        chmod(appToHostPath(NewFile).c_str(), Old.st_mode & 07777);
    const UBOOL Replaced = MayReplace && FileManager->Move(*Target, NewFile);
    if (!Replaced)
        FileManager->Delete(NewFile);
    return Replaced;
}

UBOOL appSaveArrayToFile(const TArray<BYTE>& Array, const TCHAR* Filename, FFileManager* FileManager)
{
    const FString NewFile = appReplacementName(Filename);
    FArchive* Writer = FileManager->CreateFileWriter(*NewFile, 0, GNull);
    if (!Writer)
        return 0;
    Writer->Serialize(const_cast<BYTE*>(Array.GetData()), Array.Num());
    const UBOOL Written = Writer->Close();
    delete Writer;
    if (Written)
        return appReplaceFile(Filename, *NewFile, FileManager);
    FileManager->Delete(*NewFile);
    return 0;
}

UBOOL appSaveStringToFile(const FString& String, const TCHAR* Filename, FFileManager* FileManager)
{
    const INT Length = String.Len();
    if (Length == 0)
        return 0;
    const TCHAR* Text = *String;
    TArray<BYTE> Bytes;
    const UBOOL IsNarrow = appIsPureAnsi(Text);
    if (IsNarrow)
    {
        Bytes.Add(Length);
        for (INT i = 0; i < Length; i++)
            Bytes(i) = BYTE(Text[i]);
    }
    // Saves the text as 16-bit characters if a character doesn't fit into 8 bits, or if loading would mistake
    // the 8-bit text for UTF-8 or 16-bit text.
    if (!IsNarrow || HasUtf8(Bytes) || GetByteOrderMark(Bytes))
    {
        Bytes.Empty();
        Bytes.Add(2 * Length + 2);
        Bytes(0) = 0xFF;
        Bytes(1) = 0xFE;
        appMemcpy(&Bytes(2), Text, 2 * Length);
    }
    return appSaveArrayToFile(Bytes, Filename, FileManager);
}

UBOOL appSaveUtf8ToFile(const FString& Text, const TCHAR* Filename)
{
    const std::string Utf8 = appToUtf8(*Text);
    TArray<BYTE> Bytes;
    Bytes.Add(INT(Utf8.size()));
    appMemcpy(Bytes.GetData(), Utf8.data(), INT(Utf8.size()));
    return appSaveArrayToFile(Bytes, Filename);
}

UBOOL appUpdateFileModTime(const TCHAR* Filename)
{
    const FArchive* Writer = GFileManager->CreateFileWriter(Filename, FILEWRITE_Append, GNull);
    delete Writer;
    return Writer != nullptr;
}

void appCreateTempFilename(const TCHAR* Path, TCHAR (&Result)[256])
{
    static INT Counter = 0;
    do
    {
        if (appSprintf(Result, TEXT("%s%04X.tmp"), Path, Counter++) < 0)
            Result[0] = 0; // the name is too long: returns an empty one
    } while (GFileManager->FileSize(Result) > 0);
}
