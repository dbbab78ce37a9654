/*
 * Keeps a package box, a group box and an "All" check box in step with the list of a derived
 * browser, which supplies RefreshList. Control runs from the general to the particular: a new
 * package refills the groups and then the list, while a new group or a click on "All" refills just
 * the list. The editor's answers supply the names in both boxes.
 */
#include "KvPackageBrowser.h"
#include "KvImportDialog.h"
#include "Main/KvControlIds.h"

WPackageBrowser::WPackageBrowser(const FBrowserKind& InKind, WWindow* InOwner, const TCHAR* InClassName,
                                 UBOOL InKeepsSelection)
    : WBrowser(InKind, InOwner)
    , ClassName(InClassName)
    , KeepsSelection(InKeepsSelection)
    , PackageCombo(this, ID_Packages)
    , GroupCombo(this, ID_Groups)
    , AllGroupsCheck(this, ID_AllGroups, FDelegate(this, &WPackageBrowser::OnGroupAllClick))
{
    PackageCombo.SelectionChangeDelegate = FDelegate(this, &WPackageBrowser::OnComboPackageSelChange);
    GroupCombo.SelectionChangeDelegate = FDelegate(this, &WPackageBrowser::RefreshList);
}

void WPackageBrowser::OnCreate()
{
    guard(WPackageBrowser::OnCreate);
    WBrowser::OnCreate();
    PackageCombo.OpenWindow();
    GroupCombo.OpenWindow();
    AllGroupsCheck.OpenWindow(TEXT("All"), CONTROL_Button);
    unguard;
}

FWindowRect WPackageBrowser::PositionCombos()
{
    constexpr INT RowHeight = 24, CheckWidth = 44;
    const FWindowRect Body = GetBody();
    PackageCombo.MoveWindow(Body.X, Body.Y, Body.XL, RowHeight - 2);
    AllGroupsCheck.MoveWindow(Body.X, Body.Y + RowHeight, CheckWidth, RowHeight - 2);
    GroupCombo.MoveWindow(Body.X + CheckWidth, Body.Y + RowHeight, Max(Body.XL - CheckWidth, 0),
                          RowHeight - 2);
    // For a body at Y 0 with height 300, the rows start at 0 and 24, and the area left starts at
    // 50 with height 250. Max prevents a negative height in a small window.
    return {Body.X, Body.Y + 2 * RowHeight + 2, Body.XL, Max(Body.YL - 2 * RowHeight - 2, 0)};
}

// ---- Package and group selection ---------------------------------------------------------------------------

static void SelectString(WComboBox& Combo, const FString& Text)
{
    if (const INT Index = Combo.FindStringExact(*Text); Index != INDEX_NONE)
        Combo.SetCurrent(Index);
}

void WPackageBrowser::Fill(WComboBox& Combo, const FString& Question)
{
    // Has to be read before Empty, which removes the selected row.
    const FString Kept = KeepsSelection ? Combo.GetString(Combo.GetCurrent()) : FString();
    Combo.Empty();
    for (const FString& Name : AskForNames(*Question, TEXT(",")))
        Combo.AddString(*Name);
    // Selects the first row as a fallback; it stays selected if Kept is not among the new names.
    Combo.SetCurrent(0);
    SelectString(Combo, Kept);
}

void WPackageBrowser::RefreshPackages()
{
    Fill(PackageCombo, FString(TEXT("PACKAGES CLASS=")) + ClassName);
}

void WPackageBrowser::RefreshGroups()
{
    Fill(GroupCombo, FString::Printf(TEXT("GROUPS CLASS=%s PACKAGE=\"%s\""), *ClassName, *GetPackage()));
}

void WPackageBrowser::RefreshAll()
{
    guard(WPackageBrowser::RefreshAll);
    RefreshPackages();
    OnComboPackageSelChange();
    unguard;
}

void WPackageBrowser::Select(const FString& InPackage, const FString& InGroup)
{
    guard(WPackageBrowser::Select);
    SelectString(PackageCombo, InPackage);
    // The groups depend on the package, so they are refilled after it is selected and before the
    // group is looked up.
    RefreshGroups();
    SelectString(GroupCombo, InGroup);
    RefreshList();
    unguard;
}

// Imports the files, and selects the package and group that contain the new objects. If nothing was imported,
// the old selection stays.
void WPackageBrowser::Import(WDlgImport& Dialog, const TArray<FString>& Files)
{
    guard(WPackageBrowser::Import);
    const FString Package = GetPackage(), Group = GetGroup();
    Dialog.Package = Package;
    Dialog.Group = Group;
    Dialog.DoModal(Files);
    RefreshBrowsers();
    // Restores the old selection first, as the refresh may have changed it. The second call then
    // moves to the dialog's package, or leaves the old one selected if the box doesn't contain
    // that name.
    Select(Package, Group);
    Select(Dialog.Package, Dialog.Group);
    // Objects imported without a group would be missing from a list limited to one group.
    if (Dialog.Imported.Num() && !Dialog.Group)
        ShowAllGroups();
    unguard;
}

void WPackageBrowser::ShowAllGroups()
{
    if (!GroupCombo.GetCount() || IsAllGroups())
        return;
    AllGroupsCheck.SetCheck(CHECK_On);
    // Calls the click handler directly, so that the group box is disabled and the list refilled as
    // after a click.
    OnGroupAllClick();
}

void WPackageBrowser::OnComboPackageSelChange()
{
    RefreshGroups();
    RefreshList();
}

void WPackageBrowser::OnGroupAllClick()
{
    GroupCombo.EnableWindow(!IsAllGroups());
    RefreshList();
}

void WPackageBrowser::StepGroup(INT Step)
{
    // Adding Count keeps the sum from going negative: with 4 groups, a step of -1 from 0 gives (0
    // - 1 + 4) % 4 = 3, and +1 from 3 gives 0. The test also prevents a division by zero.
    if (const INT Count = GroupCombo.GetCount())
        GroupCombo.SetCurrent((GroupCombo.GetCurrent() + Step + Count) % Count);
    RefreshList();
}
