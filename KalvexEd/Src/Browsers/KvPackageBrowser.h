#pragma once
// The base of browsers that show what one package holds, or one of its groups.

#include "KvBrowser.h"

class WPackageBrowser : public WBrowser
{
    KV_WINDOW_CLASS(WPackageBrowser, "Window")
public:
    void OnCreate() override;
    void RefreshAll() override;
    void ShowPackage(const FString& InPackage) override { Select(InPackage, FString()); }

protected:
    // Those that keep the selection find it again by name after a refresh. Others begin with the first package.
    WPackageBrowser(const FBrowserKind& InKind, WWindow* InOwner, const TCHAR* InClassName,
                    UBOOL InKeepsSelection);

    FString GetPackage() { return PackageCombo.GetString(PackageCombo.GetCurrent()); }
    FString GetGroup() { return GroupCombo.GetString(GroupCombo.GetCurrent()); }
    UBOOL IsAllGroups() { return AllGroupsCheck.IsChecked(); }

    void Select(const FString& InPackage, const FString& InGroup); // a name that isn't there changes nothing
    void ShowAllGroups(); // else what has no group isn't listed in a package with groups
    void Import(class WDlgImport& Dialog, const TArray<FString>& Files);
    void StepGroup(INT Step);
    virtual void RefreshList() = 0;

    FWindowRect PositionCombos(); // returns the place below them

private:
    void Fill(WComboBox& Combo, const FString& Question);
    void RefreshPackages();
    void RefreshGroups();
    void OnComboPackageSelChange();
    void OnGroupAllClick();

    const FString ClassName;
    const UBOOL bKeepsSelection;
    WComboBox PackageCombo, GroupCombo;
    WCheckBox AllGroupsCheck;
};
