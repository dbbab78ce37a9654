/*
 * Asks the user short questions for the main window: how to import a brush, which layout the views
 * should have, and whether an imported map joins the open one. Each dialog pairs an item table
 * with a template, whose number its constructor passes to WDialog. On OK it reads its controls and
 * ends with a true result. The brush dialog sends its command itself, while the other two leave
 * the answer in a public member for the caller.
 */
#include "KvFrameDialogs.h"
#include "Frame/KvEditorFiles.h"
#include "Main/KvControlIds.h"
#include "Pictures/KvPictures.h"

// ---- Brush import dialog -----------------------------------------------------------------------------------

static constexpr FDialogItem BrushItems[] = {
    {ITEM_GroupBox, 0, 5, 2, 215, 25, TEXT("Options")},
    {ITEM_CheckBox, ID_ImportMergeFaces, 12, 12, 70, 10, TEXT("&Merge faces?")},
    {ITEM_GroupBox, 0, 5, 32, 215, 44, TEXT("Solidity")},
    {ITEM_CheckBox, ID_ImportSolid, 12, 44, 205, 10, TEXT("Solid mesh (continuous mesh, no gaps or holes)."),
     CONTROL_Radio},
    {ITEM_CheckBox, ID_ImportNonsolid, 12, 58, 205, 10, TEXT("Nonsolid (contains gaps or holes)"),
     CONTROL_Radio},
    {ITEM_Button, ID_Ok, 225, 6, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_Cancel, 225, 23, 50, 14, TEXT("Cancel")},
};

WDlgBrushImport::WDlgBrushImport(WWindow* InOwnerWindow)
    : WDialog(TEXT("Brush Import"), 167, InOwnerWindow)
    , MergeCheck(this, ID_ImportMergeFaces)
    , SolidRadio(this, ID_ImportSolid)
    , NonsolidRadio(this, ID_ImportNonsolid)
{
}

// Stores the name before the dialog runs, because OnOk needs it while the base DoModal is still
// under way.
INT WDlgBrushImport::DoModal(const FString& InFilename)
{
    Filename = InFilename;
    return WDialog::DoModal();
}

void WDlgBrushImport::OnInitDialog()
{
    // Merging starts unchecked, so pressing OK at once sends " MERGE=off FLAGS=8" after the file
    // name.
    SolidRadio.SetCheck(CHECK_On);
}

void WDlgBrushImport::OnOk()
{
    const TCHAR* Merge = MergeCheck.IsChecked() ? TEXT("on") : TEXT("off");
    constexpr INT Solid = 8, WithGaps = 0;
    SendFile(TEXT("BRUSH IMPORT"), Filename,
             FString::Printf(TEXT(" MERGE=%s FLAGS=%d"), Merge, SolidRadio.IsChecked() ? Solid : WithGaps));
    EndDialogTrue();
}

// ---- Viewport layout dialog --------------------------------------------------------------------------------

static constexpr FDialogItem ConfigItems[] = {
    {ITEM_GroupBox, 0, 5, 2, 155, 55, TEXT("Configuration")},
    {ITEM_PictureRadio, ID_ViewLayout0, 12, 14, 34, 36, TEXT("CFG0")},
    {ITEM_PictureRadio, ID_ViewLayout1, 48, 14, 34, 36, TEXT("CFG1")},
    {ITEM_PictureRadio, ID_ViewLayout2, 84, 14, 34, 36, TEXT("CFG2")},
    {ITEM_PictureRadio, ID_ViewLayout3, 120, 14, 34, 36, TEXT("CFG3")},
    {ITEM_Button, ID_Ok, 165, 6, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_Cancel, 165, 23, 50, 14, TEXT("Cancel")},
};

WDlgViewportConfig::WDlgViewportConfig(WWindow* InOwnerWindow)
    : WDialog(TEXT("Viewport Config"), 19801, InOwnerWindow)
    , Choices{{this, ID_ViewLayout0}, {this, ID_ViewLayout1}, {this, ID_ViewLayout2}, {this, ID_ViewLayout3}}
{
}

// InConfig is the layout that is marked at first. Only OnOk changes Config after that, so it still
// holds InConfig if the user cancels.
INT WDlgViewportConfig::DoModal(INT InConfig)
{
    Config = InConfig;
    return WDialog::DoModal();
}

void WDlgViewportConfig::OnInitDialog()
{
    // The order must match Choices, because the same index selects the picture, the button and the
    // layout number.
    static constexpr INT Pictures[4] = {PICTURE_ViewLayout0, PICTURE_ViewLayout1, PICTURE_ViewLayout2,
                                        PICTURE_ViewLayout3};
    for (INT i = 0; i < 4; i++)
    {
        Choices[i].SetBitmap(LoadPicture(Pictures[i]));
        // Checks the one button whose index equals Config; a value outside 0 to 3 leaves all four
        // unchecked.
        Choices[i].SetCheck(i == Config);
    }
}

void WDlgViewportConfig::OnOk()
{
    Config = 0;
    // Counts down, so that the lowest checked button would win. If only Choices[2] is checked,
    // Config becomes 2; if none is, it stays 0.
    for (INT i = 3; i >= 0; i--)
        if (Choices[i].IsChecked())
            Config = i;
    EndDialogTrue();
}

// ---- Map import dialog -------------------------------------------------------------------------------------

static constexpr FDialogItem MapItems[] = {
    {ITEM_GroupBox, 0, 5, 2, 127, 36, TEXT("Options")},
    {ITEM_CheckBox, ID_ImportIntoMap, 10, 16, 120, 12, TEXT("&Import into existing map?")},
    {ITEM_Button, ID_Ok, 137, 6, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_Cancel, 137, 23, 50, 14, TEXT("Cancel")},
};

WDlgMapImport::WDlgMapImport(WWindow* InOwnerWindow)
    : WDialog(TEXT("Map Import"), 19702, InOwnerWindow)
    , ExistingCheck(this, ID_ImportIntoMap)
{
}

void WDlgMapImport::OnOk()
{
    // Written only on OK. After a cancel the member keeps its former value, so it is an answer
    // only if the dialog ended with a true result.
    AddsToLevel = ExistingCheck.IsChecked();
    EndDialogTrue();
}

static constexpr FDialogTemplate Dialogs[] = {
    {167, TEXT("BrushImport"), TEXT("Import Brush"), 280, 82, BrushItems},
    {19801, TEXT("ViewportConfig"), TEXT("Viewport Configuration"), 219, 62, ConfigItems},
    {19702, TEXT("MapImport"), TEXT("Import Map"), 192, 45, MapItems},
};
static const FProgramTables Tables({.Dialogs = Dialogs});
