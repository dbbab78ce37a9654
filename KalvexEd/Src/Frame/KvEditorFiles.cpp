/*
 * Prepares file names for menus and back-end commands, and keeps the last folder for each kind of
 * file in GLastDirs. SendFile builds on ExecFile, which refuses names that would break the
 * command's quoting. ReadFolders must run before WriteFolders, which saves whatever GLastDirs
 * holds.
 */
#include "KvEditorFiles.h"
#include <filesystem>
#include "KvFrameCommands.h"
#include "Platform/KvPlatform.h"

FString ToAbsolutePath(const FString& File)
{
    std::error_code Error;
    const std::filesystem::path Path = std::filesystem::absolute(appToHostPath(*File), Error);
    // Also works for a file that doesn't exist yet: the existing part of the path is resolved and
    // the rest is only normalized.
    const std::filesystem::path Full = std::filesystem::weakly_canonical(Path, Error);
    return Error ? File : appFromHostPath(Full.string());
}

FString ToMenuText(const FString& Text)
{
    std::u16string Result;
    // "R&D" becomes "R&&D", which a menu shows as "R&D".
    for (const TCHAR* Letter = *Text; *Letter; Letter++)
        Result += *Letter == '&' ? std::u16string(2, '&') : std::u16string(1, *Letter);
    return FString(Result.c_str());
}

static FString GetFileNameError(const FString& File)
{
    // Each of these characters would end a file name within a command to the back-end.
    for (const TCHAR* Ending : {TEXT("\""), TEXT("\r"), TEXT("\n")})
        if (File.InStr(Ending) != INDEX_NONE)
            return FString::Printf(LocalizeError("FileName", TEXT("KalvexEd")), *appToDisplayPath(File));
    return FString();
}

static UBOOL ShowErrorIfAny(const FString& Error)
{
    if (Error)
        ShowError(*Error);
    return !Error;
}

UBOOL CheckFileName(const FString& File)
{
    return ShowErrorIfAny(GetFileNameError(File));
}

FString ExecFile(const TCHAR* Command, const FString& File, const FString& Options, FOutputDevice& Answer)
{
    if (const FString NameError = GetFileNameError(File))
        return NameError;
    // Options follows the closing quote directly, so it must begin with a blank. "BRUSH LOAD" and
    // "Box.kv3d" give BRUSH LOAD FILE="Box.kv3d".
    GEditor->Exec(*(FString(Command) + TEXT(" FILE=\"") + File + TEXT("\"") + Options), Answer);
    return GEditor->LastError;
}

UBOOL SendFile(const TCHAR* Command, const FString& File, const FString& Options)
{
    return ShowErrorIfAny(ExecFile(Command, File, Options));
}

void RememberFolder(ELastDir Dir, const FString& File)
{
    // Cuts at the last backslash: "C:\Work\Box.t3d" gives "C:\Work". For a name without a folder,
    // InStr returns -1, which Max turns into 0, so the result is empty.
    GLastDirs[Dir] = File.Left(Max(File.InStr(TEXT("\\"), 1), 0));
}

struct FFolder
{
    ELastDir Dir;
    const TCHAR* Default;
    const TCHAR* Key; // the folder's key in the editor's settings; null: the folder isn't saved
};
static constexpr FFolder Folders[] = {
    {DIR_Maps, TEXT("..\\maps"), nullptr},        {DIR_Textures, TEXT("..\\textures"), nullptr},
    {DIR_Pcx, TEXT("..\\textures"), TEXT("PCX")}, {DIR_Sounds, TEXT("..\\sounds"), nullptr},
    {DIR_Wav, TEXT("..\\sounds"), TEXT("WAV")},   {DIR_Brushes, TEXT("..\\maps"), TEXT("BRUSH")},
    {DIR_Shapes, TEXT("..\\maps"), TEXT("2DS")},
};

void ReadFolders()
{
    // Folders without a key start at their default in each session; for the others, the default is
    // passed along with the key.
    for (const FFolder& Folder : Folders)
        GLastDirs[Folder.Dir] = Folder.Key ? GetSetting(TEXT("Directories"), Folder.Key, Folder.Default)
                                           : FString(Folder.Default);
}

void WriteFolders()
{
    for (const FFolder& Folder : Folders)
        if (Folder.Key)
            GConfig->SetString(TEXT("Directories"), Folder.Key, *GLastDirs[Folder.Dir], GetEditorIni());
}
