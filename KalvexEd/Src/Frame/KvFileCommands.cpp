// Commands of the "File" menu.

#include "Browsers/KvBrowserMaster.h"
#include "Dialogs/KvFrameDialogs.h"
#include "KvEditorFiles.h"
#include "KvEditorFrame.h"
#include "KvFrameCommands.h"
#include "KvMapFiles.h"
#include "KvRecentFiles.h"
#include "Level/KvLevelFrame.h"
#include "Main/KvCommandIds.h"

static void NewMap(INT)
{
    if (!AskSaveChanges() || !SendToEditor(TEXT("MAP NEW")))
        return;
    GEditorFrame->OpenLevelView();
    RecreateBuilders();
    if (GBrowserGroup)
        GBrowserGroup->RefreshAll();
    if (GBrowserActor)
        GBrowserActor->SetCaption(); // a new map changes the current class
}

// Closes the window with the level's views; the level stays loaded.
static void CloseLevelFrame(INT)
{
    // std::exchange clears GLevelFrame before the destructor runs, so code called during the
    // deletion finds no level window instead of a half-destroyed one.
    if (AskSaveChanges())
        delete std::exchange(GLevelFrame, nullptr);
}

static void ImportMap(INT)
{
    const FString File = AskForFile(GEditorFrame, {.Title = TEXT("Import Map"),
                                                   .Kinds = TextKinds,
                                                   .Extension = TEXT("t3d"),
                                                   .Folder = GLastDirs[DIR_Maps]});
    if (!File || !CheckFileName(File))
        return;
    WDlgMapImport Dialog(GEditorFrame);
    // Adding to the level discards nothing, so only an import that replaces it asks to save first.
    if (!Dialog.DoModal() || (!Dialog.AddsToLevel && !AskSaveChanges()))
        return;
    // Error is declared outside the block so that it outlives Task: the slow task has ended before
    // ShowError opens its message.
    FString Error;
    {
        const FSlowTask Task(TEXT("Importing Map"));
        Error = ExecFile(Dialog.AddsToLevel ? TEXT("MAP IMPORTADD") : TEXT("MAP IMPORT"), File);
    }
    if (Error)
        return ShowError(*Error);
    RememberFolder(DIR_Maps, File);
    RefreshEditor();
    if (Dialog.AddsToLevel)
        RecreateBuilders();
}

static void ExportMap(INT)
{
    const FString File = AskForNewFile(GEditorFrame, {.Title = TEXT("Export Map"),
                                                      .Kinds = TextKinds,
                                                      .Extension = TEXT("t3d"),
                                                      .Folder = GLastDirs[DIR_Maps]});
    if (!File)
        return;
    // Runs before MAP EXPORT, as SaveMapTo does before MAP SAVE, so that what it deletes doesn't
    // get into the file.
    GEditor->Exec(TEXT("BRUSHCLIP DELETE"), *GLog);
    SendFile(TEXT("MAP EXPORT"), File);
    RememberFolder(DIR_Maps, File);
}

// The recent maps share one row: CMD_FirstRecent + 2 calls its function with Index 2. The path is
// copied because OpenMap may first save the current map, and RememberMap then shifts the Entries
// that a reference would point into.
static constexpr FFrameAction Actions[] = {
    {CMD_MapNew, NewMap},
    {CMD_MapOpen, [](INT) { FileOpen(); }},
    {CMD_MapClose, CloseLevelFrame},
    {CMD_MapSave, [](INT) { SaveMap(); }},
    {CMD_MapSaveAs, [](INT) { SaveMapAs(); }},
    {CMD_MapExport, ExportMap},
    {CMD_MapImport, ImportMap},
    {CMD_FirstRecent, [](INT Index) { OpenMap(FString(GRecentMaps->Entries[Index])); }, MRUList::MaxEntries},
    {CMD_Exit, [](INT) { GEditorFrame->OnClose(); }},
    {REPORT_Save, [](INT) { SaveMap(); }},
    {REPORT_Open, [](INT) { FileOpen(); }},
    {REPORT_SaveAs, [](INT) { SaveMapAs(); }},
};
// The constructor registers the table, so nothing else needs to refer to this constant.
static const FFrameTables Tables({}, Actions);
