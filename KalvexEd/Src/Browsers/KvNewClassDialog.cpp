/*
 * Asks for the name and package of a new class, has the editor create it under a given parent, and
 * sets its first script. The public DoModal stores the parent and package before it starts the
 * inherited one, since OnInitDialog copies them into the controls. OnOk reads the edited values
 * back and ends the dialog only after the editor has accepted the class.
 */
#include "KvNewClassDialog.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvControlIds.h"

static constexpr FDialogItem NewClassItems[] = {
    {ITEM_GroupBox, 0, 5, 5, 174, 55, TEXT("Info")},
    {ITEM_Label, 0, 12, 17, 32, 12, TEXT("Parent:")},
    {ITEM_Label, 0, 12, 31, 32, 8, TEXT("Package:")},
    {ITEM_Label, 0, 12, 45, 32, 8, TEXT("Name:")},
    {ITEM_Label, 1092, 47, 17, 129, 12},
    {ITEM_Edit, ID_PackageEdit, 46, 29, 129, 12},
    {ITEM_Edit, ID_NameEdit, 46, 43, 129, 12},
    {ITEM_Button, ID_Ok, 185, 10, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_Cancel, 185, 25, 50, 14, TEXT("Cancel")},
};
static constexpr FDialogTemplate Dialogs[] = {
    {163, TEXT("IDDIALOG_NEW_CLASS"), TEXT("New Class"), 240, 66, NewClassItems}};
static const FProgramTables Tables({.Dialogs = Dialogs});

WDlgNewClass::WDlgNewClass(WWindow* InOwnerWindow)
    : WDialog(TEXT("New Class"), 163, InOwnerWindow)
    , ParentLabel(this, 1092)
    , PackageEdit(this, ID_PackageEdit)
    , NameEdit(this, ID_NameEdit)
{
}

INT WDlgNewClass::DoModal(const FString& InParentClass, const FString& InPackage)
{
    ParentClass = InParentClass;
    Package = InPackage;
    return DoModal();
}

void WDlgNewClass::OnInitDialog()
{
    ParentLabel.SetText(*ParentClass);
    PackageEdit.SetText(*Package);
    // Proposes a name made from the parent's: MyLight for the parent Light.
    NameEdit.SetText(*FString::Printf(TEXT("My%s"), *ParentClass));
    PackageEdit.SetFocus();
    PackageEdit.SetSelection(0, -1); // selects the proposed package, so that typing replaces it
}

// Rejects names with quotes: a quote would end the name within the command that creates the class.
UBOOL WDlgNewClass::GetDataFromUser()
{
    Package = PackageEdit.GetText();
    Name = NameEdit.GetText();
    // Both texts must be non-empty. Joining them lets one search find a quote in either.
    if (Package && Name && (Package + Name).InStr(TEXT("\"")) == INDEX_NONE)
        return 1;
    appMsgf(TEXT("Invalid input."));
    return 0;
}

// Builds a comment header with the class name, then the declaration, such as "class MyLight
// expands Light;".
static FString MakeStub(const FString& Name, const FString& ParentClass)
{
    const FString Rule =
        TEXT("//=============================================================================\n");
    return Rule + TEXT("// ") + Name + TEXT(".\n") + Rule + TEXT("class ") + Name + TEXT(" expands ") +
           ParentClass + TEXT(";\n");
}

void WDlgNewClass::OnOk()
{
    guard(WDlgNewClass::OnOk);
    // The order matters: GetDataFromUser fills Name and Package, which the command then uses, and
    // the command isn't sent if it fails.
    if (!GetDataFromUser() ||
        !SendToEditor(*FString::Printf(TEXT("CLASS NEW NAME=\"%s\" PACKAGE=\"%s\" PARENT=\"%s\""), *Name,
                                       *Package, *ParentClass)))
        return;
    SendToEditor(*FString::Printf(TEXT("SETCURRENTCLASS CLASS=\"%s\""), *Name));
    GEditor->Set(TEXT("SCRIPT"), *Name, *MakeStub(Name, ParentClass));
    EndDialogTrue();
    unguard;
}
