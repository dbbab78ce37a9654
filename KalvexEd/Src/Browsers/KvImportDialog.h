#pragma once
// Imports a list of files, and asks for the package, group and name of each.

#include "KvBrowser.h"

class WDlgImport : public WDialog
{
    KV_WINDOW_CLASS(WDlgImport, "KalvexEd")
public:
    WDlgImport(const TCHAR* Name, INT TemplateId, const TCHAR* InCommand, WWindow* InOwner);

    // The names that the dialog proposes, and later the names that the user typed last. In dialogs without a
    // package field, Package is set to the object's name.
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
    void OnOk();
    void OnOkAll();
    void OnSkip();

    const TCHAR* const Command;
    WButton OkButton, OkAllButton, SkipButton, CancelButton;
    WLabel FilenameLabel;
    WEdit PackageEdit, GroupEdit, NameEdit;

    const TArray<FString>* Filenames = nullptr;
    INT CurrentFilename = INDEX_NONE;
    FString Name;
};
