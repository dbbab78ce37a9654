#pragma once
// The browser of groups: lists the named groups of the level's actors. A group's check mark shows and hides
// its actors.

#include <functional>
#include "Frame/KvEditorReports.h"
#include "KvActorGroups.h"
#include "KvBrowser.h"

// Asks for the name of an actor group.
class WDlgGroup : public WDialog
{
    KV_WINDOW_CLASS(WDlgGroup, "KalvexEd")
public:
    explicit WDlgGroup(WWindow* InOwner);
    INT DoModal(UBOOL IsNew, const FString& InName);
    void OnInitDialog() override;

    FString NewName; // the proposed name; after DoModal, the name that the user typed

private:
    void OnOk() override;

    WEdit NameEdit;
    UBOOL bNew = 0;
};

class WBrowserGroup : public WBrowser, private FEditorListener
{
    KV_WINDOW_CLASS(WBrowserGroup, "Window")
public:
    explicit WBrowserGroup(WWindow* InOwner);

    void OnCreate() override;
    void PositionChildControls() override;
    void RefreshAll() override;

    // Functions that run the group browser's commands
    void NewGroup();
    void DeleteGroup();
    void AddToGroup();
    void DeleteFromGroup();
    void RenameGroup();
    void SelectActors() { SelectActorsInGroups(1); }
    void DeselectActors() { SelectActorsInGroups(0); }

private:
    void RefreshProperties() override; // updates the group list after changes of the level, such as undo
    void OnCheck();
    void SelectActorsInGroups(UBOOL bSelect);
    std::vector<FString> GetSelectedGroups();

    // Runs Work, which changes the actor groups, as one undo step. Errors are shown in a message; changes
    // made before the error are kept.
    void Change(const TCHAR* Description, const std::function<void(FActorGroups& Groups)>& Work);

    WCheckListBox GroupList;
    INT ListedUndoState = 0; // the level's undo state when the group list was last filled
};
