#include "KvMapFiles.h"
#include "Browsers/KvBrowserMaster.h"
#include "KvClassQueries.h"
#include "KvEditorFiles.h"
#include "KvEditorFrame.h"
#include "KvFrameCommands.h"
#include "KvAbandonedCopies.h"
#include "KvRecentFiles.h"
#include "Level/KvLevelFrame.h"
#include "Main/KvSheets.h"

// ---- Map name, recent maps, editor refresh -----------------------------------------------------------------

void SetMapFilename(const FString& File)
{
    if (!GLevelFrame)
        return;
    GLevelFrame->MapFilename = File;
    const FString Name = appToDisplayPath(File);
    GLevelFrame->SetText(*Name);
    GEditorFrame->ShowTitle(*Name);
}

static void RememberMap(const FString& File)
{
    GRecentMaps->RemoveMissing(ToAbsolutePath(FString(appUserDir()) + TEXT("Autosave")));
    GRecentMaps->AddItem(File);
    GRecentMaps->AddToMenu(*GFrameMenu, 1);
    // Writes the list at once: after a crash, it must still show where the user's maps are.
    GRecentMaps->WriteINI();
    GConfig->Flush(0, GetEditorIni());
}

void RefreshEditor()
{
    if (GBrowserMaster)
        GBrowserMaster->RefreshAll();
    if (GBuildSheet)
        GBuildSheet->RefreshStats();
}

// ---- Map file dialog ---------------------------------------------------------------------------------------

static FString AskForMap(UBOOL IsNew)
{
    const FString Pattern = FString(TEXT("*.")) + GMapExtension;
    const FFileKind Kinds[] = {{TEXT("Map Files"), *Pattern}, AllFiles};
    FFileDialog Dialog = {.Kinds = Kinds, .Extension = *GMapExtension, .Folder = GLastDirs[DIR_Maps]};
    if (!IsNew)
        return AskForFile(GEditorFrame, Dialog);
    Dialog.Name = GLevelFrame->MapFilename;
    return AskForNewFile(GEditorFrame, Dialog);
}

// ---- Saving maps -------------------------------------------------------------------------------------------

static UBOOL SaveMapTo(const FString& File)
{
    GEditor->Exec(TEXT("BRUSHCLIP DELETE"), *GLog);
    if (!SendFile(TEXT("MAP SAVE"), File))
        return 0;
    RememberMap(File);
    return 1;
}

UBOOL SaveMap()
{
    guard(SaveMap);
    if (!GLevelFrame)
        return 0;
    return GLevelFrame->MapFilename ? SaveMapTo(GLevelFrame->MapFilename) : SaveMapAs();
    unguard;
}

UBOOL SaveMapAs()
{
    guard(SaveMapAs);
    if (!GLevelFrame)
        return 0;
    const FString File = AskForMap(1), Name = appGetFilePart(*File);
    if (Name.InStr(TEXT(".")) != Name.InStr(TEXT("."), 1) || Name.InStr(TEXT("#")) != INDEX_NONE ||
        Name.InStr(TEXT("?")) != INDEX_NONE)
    {
        GDesktop->MessageBox(
            TEXT("The game takes a name with a dot, # or ? for an address. Choose a name without them"),
            TEXT("KalvexEd"), MESSAGEBOX_Error);
        return 0;
    }
    if (!File || !SaveMapTo(File))
        return 0;
    RememberFolder(DIR_Maps, File);
    return 1;
    unguard;
}

// ---- Prompts for unsaved changes ---------------------------------------------------------------------------

UBOOL AskSaveChanges()
{
    guard(AskSaveChanges);
    GEditor->Windows->FinishTyping();
    if (!GLevelFrame || !GEditor->UndoTracker->IsChanged())
        return 1;
    const FString Question =
        FString(TEXT("Save changes to ")) + appToDisplayPath(GLevelFrame->MapFilename) + TEXT("?");
    if (!GDesktop->MessageBox(*Question, TEXT("KalvexEd"), MESSAGEBOX_MustAnswer))
        // The message box returns 0 in two cases. If the user has answered "No", the caller may continue
        // without saving. But the box also closes, without an answer, when the program is told to exit.
        // GIsRequestingExit is set then, and this function returns 0, so that the caller doesn't discard the
        // changes.
        return !GIsRequestingExit;
    return SaveMap();
    unguard;
}

static UBOOL IsOfGame(const UPackage* Package)
{
    const TCHAR* Shipped = TEXT("KalvexEd.ini"); // the default settings, not those of the user
    const TArray<FString> Names = SplitNames(GetSetting(TEXT("Start"), TEXT("Packages"), TEXT(""), Shipped));
    return Package->DllHandle || Names.IndexOf(Package->GetName()) != INDEX_NONE;
}

FString WarnOfOtherMaps(const UPackage* Package)
{
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (It->IsIn(Package) && (It->GetFlags() & RF_UnsavedDefault) && IsOfGame(Package))
            return FString(TEXT("\n\n")) +
                   FString::Printf(LocalizeGeneral("ChangesOtherMaps", TEXT("KalvexEd")), Package->GetName());
    return {};
}

// Asks whether to save changed packages. Called only when the editor closes, because opening another map
// keeps the changes in packages.
static UBOOL AskSavePackages()
{
    guard(AskSavePackages);
    const FString Question = FString(LocalizeQuery("SavePackages", TEXT("KalvexEd"))) + TEXT("\n\n");
    TArray<const UPackage*> Packages, Chosen;
    FString Names;
    for (const UPackage* Package : GEditor->GetUnsavedPackages())
        if (!WarnOfOtherMaps(Package))
        {
            Packages.AddItem(Package);
            AddName(Names, Package->GetName(), TEXT(", "));
        }
        else if (GEditor->Windows->AskToSave(Package, Question + Package->GetName()))
            Chosen.AddItem(Package);
    if (Names && GDesktop->MessageBox(*(Question + Names), TEXT("KalvexEd"), MESSAGEBOX_MustAnswer))
        Chosen += Packages;
    if (GIsRequestingExit)
        return 0;
    for (const UPackage* Package : Chosen)
        if (!SendToEditor(*FString::Printf(TEXT("OBJ SAVEPACKAGE PACKAGE=\"%s\""), Package->GetName())))
            return 0;
    return 1;
    unguard;
}

void WarnIfPackageOfGame(const UPackage* Package)
{
    guard(WarnIfPackageOfGame);
    static TArray<FString> Warned;
    const FString Name = Package->GetName();
    if (!IsOfGame(Package) || Warned.IndexOf(Name) != INDEX_NONE)
        return;
    Warned.AddItem(Name);
    GDesktop->MessageBox(*FString::Printf(LocalizeGeneral("PackageOfGame", TEXT("KalvexEd")), *Name),
                         TEXT("KalvexEd"), MESSAGEBOX_Note);
    unguard;
}

UBOOL ConfirmExit()
{
    return AskSaveChanges() && AskSavePackages();
}

// ---- Opening maps ------------------------------------------------------------------------------------------

// Changes the map's name only after loading succeeded. Otherwise the next "Save" would write the map that is
// still open over the file that couldn't be loaded.
static UBOOL LoadMap(const FString& File)
{
    GEditorFrame->OpenLevelView();
    if (!SendFile(TEXT("MAP LOAD"), File))
        return 0;
    RememberMap(File);
    return 1;
}

static void RefreshAfterMap()
{
    RefreshEditor();
    RecreateBuilders();
}

void FileOpen()
{
    guard(FileOpen);
    if (!AskSaveChanges())
        return;
    if (const FString File = AskForMap(0); File && LoadMap(File) && GLevelFrame->MapFilename)
        // Remembers the folder for the next file dialog, except if an autosave was opened. MapFilename is
        // then empty, so that "Save" asks for a name.
        RememberFolder(DIR_Maps, File);
    RefreshAfterMap();
    unguard;
}

UBOOL OpenMap(const FString& File)
{
    guard(OpenMap);
    if (!AskSaveChanges())
        return 0;
    const UBOOL IsLoaded = LoadMap(File);
    RefreshAfterMap();
    return IsLoaded;
    unguard;
}

// ---- Autosaves left by earlier sessions --------------------------------------------------------------------

static FString GetFileTime(const FString& File)
{
    const time_t Time = time_t(GFileManager->GetGlobalTime(*File));
    tm Local{};
    localtime_r(&Time, &Local);
    return FString::Printf(TEXT("%i-%02i-%02i %02i:%02i"), Local.tm_year + 1900, Local.tm_mon + 1,
                           Local.tm_mday, Local.tm_hour, Local.tm_min);
}

void ReportAbandonedCopies()
{
    guard(ReportAbandonedCopies);
    constexpr const TCHAR *Section = TEXT("Start"), *Key = TEXT("KnownCopies");
    const FString Separator = TEXT("/"); // separates the names: no file name contains it
    const FString Known = GetSetting(Section, Key, *Separator);
    FString All = Separator, New;
    TArray<FString> NewFiles;
    for (const FString& File : FindAbandonedCopies(*GEditor))
    {
        const FString Name = FString(appGetFilePart(*File)) + Separator;
        All += Name;
        if (Known.InStr(Separator + Name) != INDEX_NONE)
            continue;
        NewFiles.AddItem(File);
        AddName(New, GetFileTime(File) + TEXT("  ") + appToDisplayPath(File), TEXT("\n"));
    }
    // The copies begin with the newest one, and the recent maps with the one that was added last.
    for (INT i = NewFiles.Num() - 1; i >= 0; i--)
        RememberMap(NewFiles(i));
    if (!(All == Known))
        GConfig->SetString(Section, Key, *All, GetEditorIni());
    if (New)
        GDesktop->MessageBox(*(FString(LocalizeGeneral("LeftCopies", TEXT("KalvexEd"))) + TEXT("\n\n") + New),
                             TEXT("KalvexEd"), MESSAGEBOX_Note);
    unguard;
}
