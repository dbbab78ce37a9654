// Opens, saves, imports and exports the builder brush.

#include "Dialogs/KvFrameDialogs.h"
#include "KvEditorFiles.h"
#include "KvEditorFrame.h"
#include "KvFrameCommands.h"
#include "Main/KvCommandIds.h"

static constexpr FFileKind BrushKinds[] = {{TEXT("Brushes"), TEXT("*.kv3d")}, AllFiles};

// Recreates the builders even if the user cancels or loading fails. An empty name means that no
// file was chosen.
static void OpenBrush(INT)
{
    const FString File = AskForFile(GEditorFrame, {.Title = TEXT("Open Brush"),
                                                   .Kinds = BrushKinds,
                                                   .Extension = TEXT("kv3d"),
                                                   .Folder = TEXT("..\\maps")});
    if (File)
        SendFile(TEXT("BRUSH LOAD"), File);
    RecreateBuilders();
}

// Starts in the maps folder each time, as OpenBrush does; neither of them uses or changes the
// remembered brush folder. The brush itself stays as it is, and the builders aren't recreated.
static void SaveBrush(INT)
{
    if (const FString File = AskForNewFile(GEditorFrame, {.Title = TEXT("Save Brush"),
                                                          .Kinds = BrushKinds,
                                                          .Extension = TEXT("kv3d"),
                                                          .Folder = TEXT("..\\maps")}))
        SendFile(TEXT("BRUSH SAVE"), File);
}

static void ImportBrush(INT)
{
    static constexpr FFileKind Kinds[] = {{TEXT("Import Types"), TEXT("*.t3d;*.dxf;*.asc")}, AllFiles};
    const FString File = AskForFile(GEditorFrame, {.Title = TEXT("Import Brush"),
                                                   .Kinds = Kinds,
                                                   .Extension = TEXT("t3d"),
                                                   .Folder = GLastDirs[DIR_Brushes]});
    // The name is checked here because it goes to a dialog first. The other commands in these
    // menus pass it straight to SendFile, which checks it itself.
    if (File && CheckFileName(File))
    {
        // DoModal returns when the dialog is finished. Its result isn't used, so the folder is
        // remembered even if the user cancels the import there.
        WDlgBrushImport(GEditorFrame).DoModal(File);
        RememberFolder(DIR_Brushes, File);
    }
    RecreateBuilders();
}

static void ExportBrush(INT)
{
    const FString File = AskForNewFile(GEditorFrame, {.Title = TEXT("Export Brush"),
                                                      .Kinds = TextKinds,
                                                      .Extension = TEXT("t3d"),
                                                      .Folder = GLastDirs[DIR_Brushes]});
    if (File)
    {
        // The folder is remembered even if the export fails, so a second attempt starts in the
        // folder that the user has just chosen.
        SendFile(TEXT("BRUSH EXPORT"), File);
        RememberFolder(DIR_Brushes, File);
    }
    RecreateBuilders();
}

static constexpr FFrameAction Actions[] = {
    {CMD_BrushOpen, OpenBrush},
    {CMD_BrushSaveAs, SaveBrush},
    {CMD_BrushImport, ImportBrush},
    {CMD_BrushExport, ExportBrush},
};
static const FFrameTables Tables({}, Actions);
