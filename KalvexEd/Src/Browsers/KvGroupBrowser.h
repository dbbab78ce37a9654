#pragma once
// The browser of groups: the level's actors by names that the user gives them. A mark says whether a group is shown.

#include <functional>
#include "Frame/KvEditorReports.h"
#include "KvActorGroups.h"
#include "KvBrowser.h"

// Asks for a group's name.
class WDlgGroup : public WDialog
{
    KV_WINDOW_CLASS(WDlgGroup, "KalvexEd")
public:
    explicit WDlgGroup(WWindow* InOwner);
    INT DoModal(UBOOL bInNew, const FString& InName);
    void OnInitDialog() override;

    FString NewName; // what is proposed, then what was typed

private:
    void OnOk();

    WButton OkButton, CancelButton;
    WEdit NameEdit;
    UBOOL bNew = 0;
};

class WBrowserGroup : public WBrowser, private FEditorListener
{
    KV_WINDOW_CLASS(WBrowserGroup, "Window")
public:
    explicit WBrowserGroup(WWindow* InOwner);

    void OnCreate() override;
    void OnCommand(INT Command) override;
    void PositionChildControls() override;
    void RefreshAll() override;

    // Commands
    void NewGroup();
    void DeleteGroup();
    void AddToGroup();
    void DeleteFromGroup();
    void RenameGroup();
    void SelectActors() { SelectActorsInGroups(1); }
    void DeselectActors() { SelectActorsInGroups(0); }

private:
    void RefreshProperties() override; // such as after undoing
    void OnCheck();
    void SelectActorsInGroups(UBOOL bSelect);
    std::vector<FString> GetSelectedGroups();

    // One change for undo. What doesn't work is told in a message; what was done before that stays.
    void Change(const TCHAR* Description, const std::function<void(FActorGroups& Groups)>& Work);

    WCheckListBox GroupList;
    INT ListedState = 0; // of the level
};
