#pragma once
// The browser of classes: chooses the class of new actors, edits scripts and default properties.

#include "KvBrowser.h"

class WBrowserActor : public WBrowser
{
    KV_WINDOW_CLASS(WBrowserActor, "Window")
public:
    explicit WBrowserActor(WWindow* InOwner);

    void OnCreate() override;
    void OnDestroy() override;
    void PositionChildControls() override;
    void UpdateMenu() override;
    // Shows the current class at the end of the browser's caption, and selects it in the tree. Call this after
    // another class was made current.
    void SetCaption() override;
    void RefreshAll() override;

    // Functions that run the class browser's commands. Commands for the current class do nothing if there is
    // no current class.
    void OpenClassPackages();
    void SaveSelectedPackages(); // writes each package to the file with the package's name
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
    void RefreshPackages(); // lists all packages with classes; check marks stay
    TArray<FString> GetCheckedPackages();

    // Functions for the tree view that shows the classes
    void RefreshActorList(); // fills the class tree again; expanded rows stay expanded
    void AddChildren(INT Item);
    void OnTreeViewSelChanged();

    WCheckBox ActorClassesOnlyCheck;
    WTreeView ClassTree;
    INT RootItem = 0;
    WCheckListBox PackageList; // SaveSelectedPackages saves the checked packages
    UBOOL bShowPackages = 1;
};
