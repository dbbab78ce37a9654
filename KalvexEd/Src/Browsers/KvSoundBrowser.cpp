/*
 * Lists the sounds of a package or group, shows the file type of the selected one, and turns the
 * user's actions into text commands for the editor. The package and group boxes, and the order in
 * which they refresh, come from WPackageBrowser, which calls RefreshList here whenever the choice
 * changes. GetSound and GetCurrentPathName build a sound's name from the boxes and the selected
 * row, and the commands for a single sound rely on them. The tables at the top describe the menu,
 * dialog, toolbar and files, and reach the base class through Sounds.
 */
#include "KvSoundBrowser.h"
#include "Frame/KvEditorFiles.h"
#include "Frame/KvFrameCommands.h"
#include "KvImportDialog.h"
#include "Main/KvCommandIds.h"
#include "Main/KvControlIds.h"
#include "Pictures/KvPictures.h"

// ---- Menu, dialog, toolbar and command tables --------------------------------------------------------------

static constexpr FMenuRow BrowserMenu[] = {
    {MENU_Popup, TEXT("&File")},
    {CMD_SoundOpenPackage, TEXT("&Open...")},
    {CMD_SoundSavePackage, TEXT("&Save...")},
    {CMD_SoundImport, TEXT("&Import...")},
    {CMD_SoundExport, TEXT("&Export...")},
    {MENU_End},
    {MENU_Popup, TEXT("&Edit")},
    {CMD_SoundDelete, TEXT("&Delete")},
    {CMD_SoundPlay, TEXT("&Play")},
    {CMD_SoundStop, TEXT("&Stop")},
    {MENU_End},
    {MENU_Popup, TEXT("&View")},
    {CMD_Dock, TEXT("&Docked")},
    {MENU_End},
};
// The number 15103 is repeated as MenuID in Sounds below; change both together.
static constexpr FMenuTemplate Menus[] = {{15103, BrowserMenu}};

static constexpr INT ImportID = 156;
static constexpr FDialogItem ImportItems[] = {
    IMPORT_FIELDS,
    IMPORT_BUTTONS,
};
static constexpr FDialogTemplate Dialogs[] = {
    {ImportID, TEXT("ImportSound"), TEXT("Import Sound"), 240, 81, ImportItems}};
static const FProgramTables Tables({.Dialogs = Dialogs, .Menus = Menus});

static constexpr FToolButton Tools[] = {{0, CMD_Dock, TEXT("Toggle Dock Status")},
                                        {},
                                        {1, CMD_SoundOpenPackage, TEXT("Open Package")},
                                        {2, CMD_SoundSavePackage, TEXT("Save Package")},
                                        {},
                                        {3, CMD_SoundPlay, TEXT("Play")},
                                        {4, CMD_SoundStop, TEXT("Stop")}};

static constexpr FFileKind PackageKinds[] = {{TEXT("Sound Packages"), TEXT("*.kvax")}, AllFiles};
static constexpr FFileKind ImportKinds[] = {{TEXT("Audio Files"), TEXT("*.wav;*.ogg")}, AllFiles};
static constexpr FFileKind ExportKinds[] = {{TEXT("WAV Files"), TEXT("*.wav")}, AllFiles};
// Packages use the folder entry DIR_Sounds, while OnImport and OnExport use DIR_Wav, so the two
// kinds of files have separate starting folders.
static constexpr FPackageFiles Files = {.OpenTitle = TEXT("Open Sound Package"),
                                        .SaveTitle = TEXT("Save Sound Package"),
                                        .Kinds = PackageKinds,
                                        .Extension = TEXT("kvax"),
                                        .FolderIndex = DIR_Sounds};

// Open and save are inherited methods; the others belong to this class. CMD_Dock has no row,
// though the menu and toolbar contain it.
static const FBrowserCommand Commands[] = {{CMD_SoundOpenPackage, &WBrowserSound::OpenPackages},
                                           {CMD_SoundSavePackage, &WBrowserSound::SavePackage},
                                           {CMD_SoundImport, &WBrowserSound::OnImport},
                                           {CMD_SoundExport, &WBrowserSound::OnExport},
                                           {CMD_SoundDelete, &WBrowserSound::OnDelete},
                                           {CMD_SoundPlay, &WBrowserSound::OnPlay},
                                           {CMD_SoundStop, &WBrowserSound::OnStop}};

static const FBrowserKind Sounds = {.Index = BROWSER_Sound,
                                    .Name = TEXT("Sound Browser"),
                                    .Description = TEXT("Sounds"),
                                    .Make = MakeBrowser<WBrowserSound>,
                                    .MenuID = 15103,
                                    .ToolPictures = PICTURE_SoundTools,
                                    .Tools = Tools,
                                    .Commands = Commands,
                                    .Files = &Files};
// Must follow Sounds, which its constructor takes, because initialization within a source file
// follows the order of definition.
static const FBrowserEntry Entry(Sounds);

// ---- Browser window ----------------------------------------------------------------------------------------

WBrowserSound::WBrowserSound(WWindow* InOwner)
    : WPackageBrowser(Sounds, InOwner, TEXT("Sound"), 0)
    , SoundList(this, ID_Sounds)
    , DetailsLabel(this)
    , FileTypeLabel(this)
{
    SoundList.SelectionChangeDelegate = FDelegate(this, &WBrowserSound::OnListSoundsSelChange);
    SoundList.DoubleClickDelegate = FDelegate(this, &WBrowserSound::OnPlay);
}

void WBrowserSound::OnCreate()
{
    guard(WBrowserSound::OnCreate);
    WPackageBrowser::OnCreate();
    SoundList.OpenWindow();
    DetailsLabel.OpenWindow(TEXT("Sample details:"), CONTROL_OneLine);
    FileTypeLabel.OpenWindow(TEXT(""), CONTROL_OneLine);
    // Comes last because it fills the combo boxes and the list and sets the file type label, so
    // their windows must be open by then.
    RefreshAll();
    unguard;
}

void WBrowserSound::PositionChildControls()
{
    constexpr INT LabelHeight = 22, DetailsWidth = 100;
    const FWindowRect Rect = PositionCombos();
    // Reserves the bottom 22 units for the labels. An area at Y 50 with height 250 gives Y = 278
    // and a list 228 high. If the area is lower than the labels, the list gets height 0 and the
    // labels start at its top.
    const INT Y = Rect.Y + Max(Rect.YL - LabelHeight, 0);
    SoundList.MoveWindow(Rect.X, Rect.Y, Rect.XL, Y - Rect.Y);
    DetailsLabel.MoveWindow(Rect.X, Y, DetailsWidth, LabelHeight);
    FileTypeLabel.MoveWindow(Rect.X + DetailsWidth, Y, 60, LabelHeight);
}

// ---- Sound list --------------------------------------------------------------------------------------------

void WBrowserSound::RefreshList()
{
    guard(WBrowserSound::RefreshList);
    FString Question = FString::Printf(TEXT("QUERY TYPE=Sound PACKAGE=\"%s\""), *GetPackage());
    // Without the GROUP part the question covers the whole package. With it, the question reads,
    // for example, QUERY TYPE=Sound PACKAGE="Ambient" GROUP="Wind".
    if (!IsAllGroups())
        Question += FString::Printf(TEXT(" GROUP=\"%s\""), *GetGroup());
    SoundList.Empty();
    for (const FString& Name : AskForNames(*Question, TEXT(" ")))
        SoundList.AddString(*Name);
    SoundList.SetCurrent(0);
    // Brings the file type label in line with the row just selected.
    OnListSoundsSelChange();
    unguard;
}

void WBrowserSound::OnListSoundsSelChange()
{
    const FString Path = GetCurrentPathName();
    // The question and the answer stay inside this one statement because a temporary string lives
    // only until the statement ends; a pointer kept for later would dangle.
    FileTypeLabel.SetText(
        Path ? *AskEditor(TEXT("Sound"), *FString::Printf(TEXT("FILETYPE NAME=\"%s\""), *Path)) : TEXT(""));
}

// Returns "Group.Name" of the selected sound. If the list shows all groups, its rows already have this form.
FString WBrowserSound::GetSound()
{
    const FString Listed = SoundList.GetString(SoundList.GetCurrent());
    // With the group Wind and the row Gust the result is Wind.Gust. If all groups are shown, the
    // row already reads Wind.Gust, and adding the group again would double it. An empty row gives
    // an empty result, which callers test for.
    const FString Group = IsAllGroups() ? FString() : GetGroup();
    return Listed && Group ? Group + TEXT(".") + Listed : Listed;
}

FString WBrowserSound::GetCurrentPathName()
{
    const FString Sound = GetSound();
    // Puts the package in front, as in Ambient.Wind.Gust. An empty sound stays empty instead of
    // becoming "Ambient.", so that callers can still tell that there is no sound.
    return Sound ? GetPackage() + TEXT(".") + Sound : Sound;
}

// ---- Sound commands ----------------------------------------------------------------------------------------

void WBrowserSound::OnPlay()
{
    if (const FString Path = GetCurrentPathName())
        SendToEditor(*FString::Printf(TEXT("AUDIO PLAY NAME=\"%s\""), *Path));
}

void WBrowserSound::OnStop()
{
    // Uses the play command with the name None, and so needs no selected sound.
    SendToEditor(TEXT("AUDIO PLAY NAME=None"));
}

void WBrowserSound::OnDelete()
{
    guard(WBrowserSound::OnDelete);
    const FString Sound = GetSound();
    // The package is sent separately, so OBJECT gets the name from GetSound and not the full path.
    // The list is refilled only if DeleteObject reports success, and its first row is then
    // selected.
    if (Sound && DeleteObject(FString::Printf(TEXT("DELETE CLASS=SOUND PACKAGE=\"%s\" OBJECT=\"%s\""),
                                              *GetPackage(), *Sound)))
        RefreshList();
    unguard;
}

void WBrowserSound::OnExport()
{
    guard(WBrowserSound::OnExport);
    const FString Sound = GetSound();
    if (!Sound)
        return;
    // Proposes the name without its group. In Wind.Gust the dot is at index 4, so Mid(5) gives
    // Gust; in a plain Gust no dot is found, and -1 + 1 = 0 keeps the whole name.
    const FString File = AskForNewFile(this, {.Title = TEXT("Export Sound"),
                                              .Kinds = ExportKinds,
                                              .Extension = TEXT("wav"),
                                              .Folder = GLastDirs[DIR_Wav],
                                              .Name = Sound.Mid(Sound.InStr(TEXT("."), 1) + 1)});
    // The folder is remembered only after SendFile has succeeded, so a cancelled or failed export
    // leaves it unchanged.
    if (File && SendFile(*FString::Printf(TEXT("OBJ EXPORT TYPE=SOUND PACKAGE=\"%s\" NAME=\"%s\""),
                                          *GetPackage(), *Sound),
                         File))
        RememberFolder(DIR_Wav, File);
    unguard;
}

void WBrowserSound::OnImport()
{
    guard(WBrowserSound::OnImport);
    const TArray<FString> Found = AskForFiles(this, {.Title = TEXT("Import Sounds"),
                                                     .Kinds = ImportKinds,
                                                     .Extension = TEXT("wav"),
                                                     .Folder = GLastDirs[DIR_Wav]});
    if (!Found.Num())
        return;
    // Found(0) exists because an empty result has already returned above. Unlike in OnExport, the
    // folder is remembered before the work is done, so it changes even if the import is then
    // cancelled.
    RememberFolder(DIR_Wav, Found(0));
    WDlgImport Dialog(TEXT("Import Sound"), ImportID, TEXT("AUDIO IMPORT"), this);
    // The base class gives the dialog the current package and group, runs it, and then selects the
    // place the dialog names.
    Import(Dialog, Found);
    unguard;
}
