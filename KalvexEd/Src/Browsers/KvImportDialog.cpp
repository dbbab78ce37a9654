/*
 * Steps through a list of files and imports each with an editor command built from the typed
 * package, group and name. SetNextFilename moves to the next file and ends the dialog after the
 * last; OK, OK All and Skip all advance through it. The typed values are kept in Package, Group
 * and Name, from which ImportFile builds its command.
 */
#include "KvImportDialog.h"
#include "Frame/KvEditorFiles.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvControlIds.h"
#include "Object/KvObjectName.h"

WDlgImport::WDlgImport(const TCHAR* InName, INT TemplateId, const TCHAR* InCommand, WWindow* InOwner)
    : WDialog(InName, TemplateId, InOwner)
    , Command(InCommand)
    , OkAllButton(this, ID_ImportAll, FDelegate(this, &WDlgImport::OnOkAll))
    , SkipButton(this, ID_ImportSkip, FDelegate(this, &WDlgImport::OnSkip))
    , FilenameLabel(this, ID_ImportedFile)
    , PackageEdit(this, ID_PackageEdit)
    , GroupEdit(this, ID_GroupEdit)
    , NameEdit(this, ID_NameEdit)
{
}

INT WDlgImport::DoModal(const TArray<FString>& InFilenames)
{
    // Only the address is kept, so the caller's array must exist until the dialog closes.
    Filenames = &InFilenames;
    return WDialog::DoModal();
}

void WDlgImport::OnInitDialog()
{
    guard(WDlgImport::OnInitDialog);
    PackageEdit.SetText(*Package);
    GroupEdit.SetText(*Group);
    CurrentFilename = INDEX_NONE;
    SetNextFilename();
    unguard;
}

void WDlgImport::SetNextFilename()
{
    // CurrentFilename starts at INDEX_NONE, so the first call gives file 0. An empty list ends the
    // dialog at once, as a success.
    if (++CurrentFilename >= Filenames->Num())
        return EndDialogTrue();
    const FString& File = (*Filenames)(CurrentFilename);
    FilenameLabel.SetText(*appToDisplayPath(File));
    // Leaves room for the terminating zero within NAME_SIZE characters.
    NameEdit.SetText(*appMakeObjectName(File).Left(NAME_SIZE - 1));
    NameEdit.SetFocus();
    NameEdit.SetSelection(0, -1); // selects the proposed name, so that typing replaces it
}

UBOOL WDlgImport::GetDataFromUser()
{
    Name = NameEdit.GetText();
    Package = PackageEdit.hWnd ? PackageEdit.GetText() : Name;
    Group = GroupEdit.GetText();
    return CheckNames(Package, Group, Name);
}

FString WDlgImport::ImportFile()
{
    guard(WDlgImport::ImportFile);
    FString Options = FString::Printf(TEXT(" NAME=\"%s\" PACKAGE=\"%s\""), *Name, *Package);
    if (Group)
        Options += FString::Printf(TEXT(" GROUP=\"%s\""), *Group);
    const FString Error = ExecFile(Command, (*Filenames)(CurrentFilename), Options + GetOptions());
    if (!Error)
        Imported.AddItem(Name);
    return Error;
    unguard;
}

void WDlgImport::OnOk()
{
    if (!GetDataFromUser())
        return;
    // After a failure the same file stays current, so that the user can correct the names and try
    // again.
    if (const FString Error = ImportFile())
        return ShowError(*Error);
    SetNextFilename();
}

// Imports the current file with the typed names, and all remaining files with proposed names. One message at
// the end lists all failures.
void WDlgImport::OnOkAll()
{
    guard(WDlgImport::OnOkAll);
    if (!GetDataFromUser())
        return;
    FString Errors;
    while (!HasEnded())
    {
        if (const FString Error = ImportFile())
            Errors += Name + TEXT(": ") + Error + TEXT("\n");
        SetNextFilename();
        // SetNextFilename has put the next proposed name into the edit field. Package and Group
        // keep the typed values, except that without a package field the package follows the name.
        Name = NameEdit.GetText();
        if (!PackageEdit.hWnd)
            Package = Name;
    }
    if (Errors)
        ShowError(*Errors);
    unguard;
}

void WDlgImport::OnSkip()
{
    if (GetDataFromUser())
        SetNextFilename();
}
