#pragma once
// Imports a list of files, and asks for the package, group and name of each.

#include "KvBrowser.h"
#include "Main/KvControlIds.h"

// Controls that all import dialogs have in common
// clang-format off
#define IMPORT_FIELDS \
    {ITEM_GroupBox, 0, 5, 5, 174, 70, TEXT("Info")}, \
    {ITEM_Label, 0, 9, 16, 36, 8, TEXT("File :")}, \
    {ITEM_Label, ID_ImportedFile, 46, 14, 129, 12, TEXT(""), CONTROL_OneLine}, \
    {ITEM_Label, 0, 9, 30, 36, 8, TEXT("Package:")}, \
    {ITEM_Edit, ID_PackageEdit, 46, 28, 129, 12}, \
    {ITEM_Label, 0, 9, 44, 36, 8, TEXT("Group:")}, \
    {ITEM_Edit, ID_GroupEdit, 46, 42, 129, 12}, \
    {ITEM_Label, 0, 9, 58, 36, 8, TEXT("Name:")}, \
    {ITEM_Edit, ID_NameEdit, 46, 56, 129, 12}
#define IMPORT_BUTTONS \
    {ITEM_Button, ID_Ok, 185, 10, 50, 14, TEXT("OK"), CONTROL_Default}, \
    {ITEM_Button, ID_ImportAll, 185, 24, 50, 14, TEXT("OK A&ll")}, \
    {ITEM_Button, ID_ImportSkip, 185, 39, 50, 14, TEXT("&Skip")}, \
    {ITEM_Button, ID_Cancel, 185, 53, 50, 14, TEXT("Cancel")}
// clang-format on

class WDlgImport : public WDialog
{
    KV_WINDOW_CLASS(WDlgImport, "KalvexEd")
public:
    WDlgImport(const TCHAR* Name, INT TemplateId, const TCHAR* InCommand, WWindow* InOwner);

    // The package and the group that the import dialog proposes. Later they contain what the user typed last.
    // The dialog for music has no package field, because each song gets a package of its own. Package is then
    // the song's name.
    FString Package, Group;

    TArray<FString> Imported; // names of the imported objects

    INT DoModal(const TArray<FString>& InFilenames); // returns 1 unless the user cancelled
    void OnInitDialog() override;

protected:
    virtual FString GetOptions() { return FString(); } // options at the end of the import command

private:
    UBOOL GetDataFromUser();
    FString ImportFile(); // returns an error message, or an empty text
    void SetNextFilename();
    void OnOk() override;
    void OnOkAll();
    void OnSkip();

    const TCHAR* const Command;
    WButton OkAllButton, SkipButton;
    WLabel FilenameLabel;
    WEdit PackageEdit, GroupEdit, NameEdit;

    const TArray<FString>* Filenames = nullptr;
    INT CurrentFilename = INDEX_NONE;
    FString Name;
};
