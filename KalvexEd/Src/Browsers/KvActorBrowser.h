#pragma once
// The browser of classes. What is chosen there can be placed, and its script and default values edited.

#include "KvBrowser.h"

class WBrowserActor : public WBrowser
{
    KV_WINDOW_CLASS(WBrowserActor, "Window")
public:
    explicit WBrowserActor(WWindow* InOwner);

    void OnCreate() override;
    void OnDestroy() override;
    void OnCommand(INT Command) override;
    void PositionChildControls() override;
    void UpdateMenu() override;
    void SetCaption(const TCHAR* Tail) override; // always tells the current class
    void RefreshAll() override;

    // Commands. Those for the current class do nothing without one.
    void OpenClassPackages();
    void SaveSelectedPackages(); // each to the file of its name
    void ExportChangedScripts();
    void ExportAllScripts();
    void ToggleShowPackages();
    void NewClass();
    void EditScript();
    void EditDefaults();
    void ResetActors();
    void DeleteClass();
    void ShowContextMenu();

private:
    void RefreshPackages();

    // The tree
    void RefreshActorList(); // what is open stays open
    void AddChildren(INT Item);
    void OnTreeViewSelChanged();

    WCheckBox ActorClassesOnlyCheck;
    WTreeView ClassTree;
    INT RootItem = 0;
    WCheckListBox PackageList; // those with a mark can be saved together
    UBOOL bShowPackages = 1;
};
