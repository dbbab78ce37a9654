#pragma once
// The base of browsers that list the objects of one package or group.

#include "KvBrowser.h"

class WPackageBrowser : public WBrowser
{
    KV_WINDOW_CLASS(WPackageBrowser, "Window")
public:
    void OnCreate() override;
    void RefreshAll() override;
    void ShowPackage(const FString& InPackage) override { Select(InPackage, FString()); }
    FString GetPackage() override { return PackageCombo.GetString(PackageCombo.GetCurrent()); }

protected:
    // If InKeepsSelection, a refresh selects the same package and group again. Otherwise it selects the first
    // package.
    WPackageBrowser(const FBrowserKind& InKind, WWindow* InOwner, const TCHAR* InClassName,
                    UBOOL InKeepsSelection);

    FString GetGroup() { return GroupCombo.GetString(GroupCombo.GetCurrent()); }
    UBOOL IsAllGroups() { return AllGroupsCheck.IsChecked(); }

    // Selects a package and one of its groups in the combo boxes, and lists the objects there. A combo box
    // that doesn't contain the name keeps its selection.
    void Select(const FString& InPackage, const FString& InGroup);
    void ShowAllGroups(); // lists the whole package, including objects without a group
    void Import(class WDlgImport& Dialog, const TArray<FString>& Files);
    void StepGroup(INT Step);
    virtual void RefreshList() = 0;

    FWindowRect PositionCombos(); // places the combo boxes; returns the area below them

private:
    void Fill(WComboBox& Combo, const FString& Question);
    void RefreshPackages();
    void RefreshGroups();
    void OnComboPackageSelChange();
    void OnGroupAllClick();

    const FString ClassName;
    const UBOOL KeepsSelection;
    WComboBox PackageCombo, GroupCombo;
    WCheckBox AllGroupsCheck;
};
