#pragma once
// Asks for each file of a list what it is to become, and imports it.

#include "KvBrowser.h"

class WDlgImport : public WDialog
{
    KV_WINDOW_CLASS(WDlgImport, "KalvexEd")
public:
    WDlgImport(const TCHAR* Name, INT TemplateId, const TCHAR* InCommand, WWindow* InOwner);

    // What is proposed, and then what was typed last. Dialogs without a field for the package give it the name of what it holds.
    FString Package, Group;

    TArray<FString> Imported; // the names of what has come

    INT DoModal(const TArray<FString>& InFilenames); // returns 1 when all were dealt with
    void OnInitDialog() override;

protected:
    virtual FString GetOptions() { return FString(); } // that end the command

private:
    UBOOL GetDataFromUser();
    FString ImportFile(); // returns why it failed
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
