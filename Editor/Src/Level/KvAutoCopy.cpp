#include "KvAutoCopy.h"
#include <algorithm>
#include <filesystem>
#include <unistd.h>
#include "../Resource/KvOpenPackages.h"
#include "Base/KvErrorAdvice.h"
#include "KvAbandonedCopies.h"
#include "KvMapFile.h"
#include "Platform/KvPlatform.h"
#include "Platform/KvProcess.h"

// ---- File names, search and deletion -----------------------------------------------------------------------

static constexpr const TCHAR* CopyFolder = TEXT("Autosave");

// Returns an unused name for the automatic copy. It ends with the process ID, because several editors write
// to the same folder. A killed editor may have left a file with the same process ID: then a second number is
// appended.
FString FAutoCopy::ChooseFile() const
{
    for (INT Number = 1;; Number++)
    {
        const FString Suffix = Number == 1 ? FString::Printf(TEXT("-%i"), getpid())
                                           : FString::Printf(TEXT("-%i_%i"), getpid(), Number);
        const FString Name = GetCopyFile(Editor, CopyFolder, Suffix);
        if (Name == File || GFileManager->FileSize(*Name) < 0)
            return Name;
    }
}

static FString GetPackageFolder(const FString& MapFile)
{
    return MapFile.Left(MapFile.InStr(TEXT("."), 1)) + TEXT("-Packages");
}

UBOOL FAutoCopy::IsCopy(const FString& MapFile)
{
    const std::filesystem::path Folder = appToHostPath(*(FString(appUserDir()) + CopyFolder));
    std::error_code Error;
    return std::filesystem::equivalent(std::filesystem::path(appToHostPath(*MapFile)).parent_path(), Folder,
                                       Error);
}

TArray<FString> FAutoCopy::FindPackages(const FString& MapFile)
{
    const FString Folder = GetPackageFolder(MapFile);
    TArray<FString> Files = GFileManager->FindFiles(*(Folder * TEXT("*.kv")), 1, 0);
    for (FString& Each : Files)
        Each = Folder * Each;
    return Files;
}

// Each editor writes its unsaved work to a file, the automatic copy, and deletes this file when it ends normally.
// The file's name contains the process ID of the editor. If no editor with this ID is running, the file was left
// behind, for example by a crash. A file with the ID of this process was left behind, too, if this editor isn't
// using it: then an earlier editor had the same ID.
static UBOOL IsAbandoned(const FString& File)
{
    const TCHAR* Name = appGetFilePart(*File);
    const INT Process = appAtoi(Name + FString(Name).InStr(TEXT("-"), 1) + 1);
    return Process == getpid() || !IsRunning(Process, GFileManager->GetGlobalTime(*File));
}

// Called before this editor makes its own copy, so all files with its process ID were left behind.
TArray<FString> FindAbandonedCopies(const UEditorEngine& Editor)
{
    const FString Folder = FString(appUserDir()) + CopyFolder;
    TArray<FString> Abandoned;
    for (const FString& Name : GFileManager->FindFiles(*(Folder * TEXT("*.") + Editor.MapExtension), 1, 0))
        if (IsAbandoned(Folder * Name))
            Abandoned.AddItem(Folder * Name);
    std::stable_sort(Abandoned.begin(), Abandoned.end(),
                     [](const FString& A, const FString& B)
                     { return GFileManager->GetGlobalTime(*A) > GFileManager->GetGlobalTime(*B); });
    return Abandoned;
}

static void DeleteCopy(const FString& File)
{
    if (!File)
        return;
    GFileManager->Delete(*File);
    GFileManager->DeleteDirectory(*GetPackageFolder(File), 0, 1);
}

void FAutoCopy::Delete()
{
    DeleteCopy(File);
    for (const FString& Copy : SavedCopies)
        DeleteCopy(Copy);
    SavedCopies.Empty();
    File.Empty();
    UpToDatePackages.Empty();
    State = 0;
}

void FAutoCopy::NoteRecovery(const FString& MapFile)
{
    RecoveredFile = MapFile && IsAbandoned(MapFile) ? MapFile : FString(); // a running editor needs its copy
}

void FAutoCopy::NoteMapSaved()
{
    if (const FString Saved = std::exchange(RecoveredFile, FString()))
        SavedCopies.AddItem(Saved);
}

// ---- Writing copies ----------------------------------------------------------------------------------------

UBOOL FAutoCopy::Try(const std::function<void()>& Write)
{
    try
    {
        Write();
        return 1;
    }
    catch (const TCHAR* Message)
    {
        GLog->Log(NAME_Warning, Message);
        if (!std::exchange(IsUserWarned, 1))
            GWarn->Logf(NAME_UserPrompt, TEXT("There is no automatic copy of your work: %s"), Message);
        return 0;
    }
}

// Writes copies of these packages, which have unsaved changes, beside the automatic copy of the map. Skips
// copies that are up to date. Deletes the copies of all other packages, because the user has saved these
// packages in the meantime. A recovery would otherwise replace them by the older copies.
void FAutoCopy::WritePackages(const TArray<UPackage*>& Packages)
{
    const FString Folder = GetPackageFolder(File);
    TArray<FString> Names;
    for (const UPackage* Package : Packages)
        Names.AddItem(Package->GetName());
    for (const FString& Old : FindPackages(File))
        if (Names.IndexOf(GetPackageName(*Old)) == INDEX_NONE)
            GFileManager->Delete(*Old);
    if (Packages.Num())
        GFileManager->MakeDirectory(*Folder, 1);
    FString Error;
    for (UPackage* Package : Packages)
    {
        if (UpToDatePackages.IndexOf(Package->GetName()) != INDEX_NONE)
            continue;
        try
        {
            Editor.Packages->Write(Package, Folder * Package->GetName() + TEXT(".kv"), 1);
            UpToDatePackages.AddItem(Package->GetName());
        }
        // a package that can't be written doesn't stop the others from being written
        catch (const TCHAR* Message)
        {
            Error = Message;
        }
    }
    if (Error)
        appThrowf(TEXT("%s"), *Error);
}

UBOOL FAutoCopy::Save()
{
    guard(FAutoCopy::Save);
    const FUndoTracker& Undo = *Editor.UndoTracker;
    IsDue = Undo.IsOpen();
    if (!Editor.EditLevel || Undo.IsOpen() || GIsCriticalError)
        return 1;
    TArray<UPackage*> Packages = Editor.GetUnsavedPackages();
    if (!Undo.IsChanged() && !Packages.Num())
    {
        Delete();
        return 1;
    }
    // Adds packages of the map that the user has opened from other folders. The map would lose their textures
    // and classes otherwise, because the next editor doesn't find these packages by name.
    for (UPackage* Package : Editor.GetUnsavedPackages(Editor.EditLevel))
        Packages.AddUnique(Package);
    const FString OldFile = std::exchange(File, ChooseFile());
    // The file name of an automatic copy contains the map's name. So if the map's name has changed, the copy
    // gets a new file.
    const UBOOL IsNewFile = !(File == OldFile);
    if (IsNewFile)
    {
        State = 0;
        UpToDatePackages.Empty();
    }
    UBOOL IsDone = Try([&] { WritePackages(Packages); });
    if (State != Undo.GetState())
        IsDone &= Try(
            [&]
            {
                WriteMap(Editor.EditLevel, File);
                State = Undo.GetState();
            });
    if (!IsDone)
        return 0;
    if (IsNewFile)
        DeleteCopy(OldFile);
    IsUserWarned = 0;
    return 1;
    unguard;
}

void FAutoCopy::Tick()
{
    if (IsDue && !Editor.UndoTracker->IsOpen())
        Save();
    if (NumWatchedTicks && !--NumWatchedTicks)
        *GErrorAdvice = 0;
}

// ---- Crash protection while reading files ------------------------------------------------------------------

void FAutoCopy::BeginReading(const FString& DamagedFile)
{
    guard(FAutoCopy::BeginReading);
    if (File && IsCopy(DamagedFile) && FString(appGetFilePart(*DamagedFile)) == appGetFilePart(*File))
        // The user is opening this editor's own automatic copy. LeaveOnDisk makes this object forget the
        // file, because Save could otherwise delete or replace the file before it is read.
        LeaveOnDisk();
    Save();
    FString Advice = FString::Printf(TEXT("The editor ended while it read %s. The file may be damaged."),
                                     *appToDisplayPath(DamagedFile));
    if (State)
        Advice += FString::Printf(TEXT(" Your unsaved work is in %s: open this map when you start again."),
                                  *appToDisplayPath(File));
    appStrcpy(GErrorAdvice, *Advice);
    unguard;
}

void FAutoCopy::EndReading(UBOOL IsDrawn)
{
    // BeginReading has prepared a message that names the file. The user sees it if the program crashes.
    // Drawing objects from a damaged file can cause a crash, so the message must stay until the views have
    // been drawn. Each tick first decrements NumWatchedTicks, and then draws the views. The counter therefore
    // starts at 2: the first tick draws the views, and the second one clears the message.
    constexpr INT UntilDrawn = 2;
    NumWatchedTicks = IsDrawn ? UntilDrawn : 0;
    if (!IsDrawn)
        *GErrorAdvice = 0;
}
