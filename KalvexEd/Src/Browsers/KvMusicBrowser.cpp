/*
 * Shows the songs known to the editor in a single list box, and turns menu, toolbar and
 * double-click actions into text commands for the editor. The constant tables describe the menu,
 * the import dialog, the toolbar and the file kinds; one FBrowserKind gathers most of them, and
 * the constructor passes it to WBrowser. The selected row is the shared state: the play and export
 * commands read the song's name from it when they run. OnCreate has to open the list box before
 * RefreshAll fills it, and an import fills it again.
 */
#include "KvMusicBrowser.h"
#include "Frame/KvEditorFiles.h"
#include "Frame/KvFrameCommands.h"
#include "KvImportDialog.h"
#include "Main/KvCommandIds.h"
#include "Main/KvControlIds.h"
#include "Pictures/KvPictures.h"

// ---- Menu, dialog, toolbar and command tables --------------------------------------------------------------

static constexpr FMenuRow BrowserMenu[] = {
    {MENU_Popup, TEXT("&File")},
    {CMD_MusicOpenPackage, TEXT("&Open...")},
    {CMD_MusicSavePackage, TEXT("&Save...")},
    {MENU_Separator},
    {CMD_MusicImport, TEXT("&Import...")},
    {CMD_MusicExport, TEXT("&Export...")},
    {MENU_Separator},
    {MENU_End},
    {MENU_Popup, TEXT("&Edit")},
    {CMD_MusicPlay, TEXT("&Play")},
    {CMD_MusicStop, TEXT("&Stop")},
    {MENU_End},
    {MENU_Popup, TEXT("&View")},
    {CMD_Dock, TEXT("&Docked")},
    {MENU_End},
};
// The number 15108 appears again as MenuID in Music below, so the two must change together.
static constexpr FMenuTemplate Menus[] = {{15108, BrowserMenu}};

static constexpr INT ImportID = 165;
// Has a field for the name but none for a package or group, because a song's own name serves as
// its package name here (see GetPackage and OnExport).
static constexpr FDialogItem ImportItems[] = {
    {ITEM_GroupBox, 0, 5, 5, 174, 39, TEXT("Info")},
    {ITEM_Label, 0, 9, 16, 36, 8, TEXT("File :")},
    {ITEM_Label, ID_ImportedFile, 46, 14, 129, 12, TEXT(""), CONTROL_OneLine},
    {ITEM_Label, 0, 9, 28, 36, 8, TEXT("Name:")},
    {ITEM_Edit, ID_NameEdit, 46, 26, 129, 12},
    IMPORT_BUTTONS,
};
static constexpr FDialogTemplate Dialogs[] = {
    {ImportID, TEXT("ImportMusic"), TEXT("Import Music"), 240, 71, ImportItems}};
static const FProgramTables Tables({.Dialogs = Dialogs, .Menus = Menus});

static constexpr FToolButton Tools[] = {{0, CMD_Dock, TEXT("Toggle Dock Status")},
                                        {},
                                        {1, CMD_MusicOpenPackage, TEXT("Open Package")},
                                        {2, CMD_MusicSavePackage, TEXT("Save Package")},
                                        {},
                                        {3, CMD_MusicPlay, TEXT("Play")},
                                        {4, CMD_MusicStop, TEXT("Stop")}};

static constexpr FFileKind PackageKinds[] = {{TEXT("Music Packages"), TEXT("*.kvmx")}, AllFiles};
static constexpr FFileKind ExportKinds[] = {{TEXT("Ogg Vorbis Files"), TEXT("*.ogg")}, AllFiles};
// The first row joins the patterns of the single formats below it. A new format therefore needs
// its pattern in that row as well as a row of its own.
static constexpr FFileKind ImportKinds[] = {
    {TEXT("Music Files"), TEXT("*.ogg;*.mod;*.s3m;*.stm;*.it;*.xm;*.far;*.669;*.mp2")},
    {TEXT("Ogg Vorbis Files"), TEXT("*.ogg")},
    {TEXT("Amiga Modules"), TEXT("*.mod")},
    {TEXT("Scream Tracker 3"), TEXT("*.s3m")},
    {TEXT("Scream Tracker 2"), TEXT("*.stm")},
    {TEXT("Impulse Tracker"), TEXT("*.it")},
    {TEXT("Fasttracker 2"), TEXT("*.xm")},
    {TEXT("Farandole"), TEXT("*.far")},
    {TEXT("ComposD"), TEXT("*.669")},
    {TEXT("Mpeg 2 Stream"), TEXT("*.mp2")},
    AllFiles};
static constexpr FPackageFiles Files = {.OpenTitle = TEXT("Open Music Package"),
                                        .SaveTitle = TEXT("Save Music Package"),
                                        .Kinds = PackageKinds,
                                        .Extension = TEXT("kvmx"),
                                        .Folder = TEXT("..\\music")};

// Links command numbers to methods; opening and saving packages are inherited from WBrowser.
// CMD_Dock is in the menu and toolbar but not here, so this class has no method for it.
static const FBrowserCommand Commands[] = {{CMD_MusicOpenPackage, &WBrowserMusic::OpenPackages},
                                           {CMD_MusicSavePackage, &WBrowserMusic::SavePackage},
                                           {CMD_MusicImport, &WBrowserMusic::OnImport},
                                           {CMD_MusicExport, &WBrowserMusic::OnExport},
                                           {CMD_MusicPlay, &WBrowserMusic::OnPlay},
                                           {CMD_MusicStop, &WBrowserMusic::OnStop}};

static const FBrowserKind Music = {.Index = BROWSER_Music,
                                   .Name = TEXT("Music Browser"),
                                   .Description = TEXT("Music"),
                                   .Make = MakeBrowser<WBrowserMusic>,
                                   .MenuID = 15108,
                                   .ToolPictures = PICTURE_MusicTools,
                                   .Tools = Tools,
                                   .Commands = Commands,
                                   .Files = &Files};
// Must stay below Music: objects at namespace scope in one source file are initialized in the
// order of their definitions, and this constructor takes Music.
static const FBrowserEntry Entry(Music);

// ---- Browser window ----------------------------------------------------------------------------------------

WBrowserMusic::WBrowserMusic(WWindow* InOwner) : WBrowser(Music, InOwner), MusicList(this, ID_Songs)
{
    MusicList.DoubleClickDelegate = FDelegate(this, &WBrowserMusic::OnPlay);
}

void WBrowserMusic::OnCreate()
{
    guard(WBrowserMusic::OnCreate);
    WBrowser::OnCreate();
    MusicList.OpenWindow();
    RefreshAll();
    unguard;
}

void WBrowserMusic::PositionChildControls()
{
    const FWindowRect Body = GetBody();
    MusicList.MoveWindow(Body.X, Body.Y, Body.XL, Body.YL);
}

// Rebuilds the list from the editor's answer and selects the first row, whatever was selected
// before. A caller that wants another row has to select it afterwards, as OnImport does.
void WBrowserMusic::RefreshAll()
{
    guard(WBrowserMusic::RefreshAll);
    MusicList.Empty();
    const FString Answer = AskEditor(TEXT("OBJ"), TEXT("QUERY TYPE=MUSIC"));
    const TCHAR* Names = *Answer;
    // ParseToken moves Names past each name it reads, and the loop ends when it finds no more. The
    // answer Dusk "Old Keep" gives two rows: Dusk and Old Keep.
    for (FString Name; ParseToken(Names, Name, 0);) // names of files that contain blanks are in quotes
        MusicList.AddString(*Name);
    MusicList.SetCurrent(0);
    unguard;
}

// ---- Music commands ----------------------------------------------------------------------------------------

void WBrowserMusic::OnPlay()
{
    // An empty name sends nothing. The quotes in the command keep a name with blanks together as
    // one value.
    if (const FString Song = GetCurrentPathName())
        SendToEditor(*FString::Printf(TEXT("MUSIC PLAY NAME=\"%s\""), *Song));
}

void WBrowserMusic::OnStop()
{
    // Stopping is the play command with the name None, so it doesn't depend on the selected row.
    SendToEditor(TEXT("MUSIC PLAY NAME=None"));
}

void WBrowserMusic::OnExport()
{
    guard(WBrowserMusic::OnExport);
    const FString Song = GetCurrentPathName();
    if (!Song)
        return;
    // Proposes the song's name as the file name. If no file comes back, nothing is exported.
    const FString File = AskForNewFile(
        this, {.Title = TEXT("Export Music"), .Kinds = ExportKinds, .Extension = TEXT("ogg"), .Name = Song});
    // The song fills both places: for Dusk the command is OBJ EXPORT TYPE=MUSIC PACKAGE="Dusk"
    // NAME="Dusk".
    if (File)
        SendFile(*FString::Printf(TEXT("OBJ EXPORT TYPE=MUSIC PACKAGE=\"%s\" NAME=\"%s\""), *Song, *Song),
                 File);
    unguard;
}

void WBrowserMusic::OnImport()
{
    guard(WBrowserMusic::OnImport);
    const TArray<FString> Found =
        AskForFiles(this, {.Title = TEXT("Import Music"), .Kinds = ImportKinds, .Extension = TEXT("ogg")});
    if (!Found.Num())
        return;
    WDlgImport Dialog(TEXT("Import Music"), ImportID, TEXT("OBJ IMPORT STANDALONE TYPE=MUSIC"), this);
    Dialog.DoModal(Found);
    // Runs whatever the dialog's result was, and before the search below, which looks for the new
    // song among the rows.
    RefreshAll();
    // Replaces the first row, selected by the refresh, with the last imported song: after
    // importing A, B and C, in that order, C is selected.
    if (Dialog.Imported.Num())
        MusicList.SetCurrent(MusicList.FindStringExact(*Dialog.Imported.Last()));
    unguard;
}
