/*
 * Lists the level's actor groups with a check mark for each, and runs the commands that create,
 * rename, delete, fill and select them. The list holds only copies of names and check marks; each
 * refresh or command reads the groups from the level through a new FActorGroups. Commands that
 * edit groups hand their work to Change, which runs it inside GEditor->ChangeLevel and shows
 * errors afterwards. ListedUndoState tells RefreshProperties whether the level has changed since
 * the list was last brought up to date. WDlgGroup asks for the name of a new or renamed group.
 */
#include "KvGroupBrowser.h"
#include "Base/KvTrim.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvCommandIds.h"
#include "Main/KvControlIds.h"
#include "Pictures/KvPictures.h"

// ---- Menu, dialog, toolbar and command tables --------------------------------------------------------------

static constexpr FMenuRow BrowserMenu[] = {
    {MENU_Popup, TEXT("&Edit")},
    {CMD_GroupNew, TEXT("&New Group")},
    {CMD_GroupRename, TEXT("&Rename Group")},
    {CMD_GroupDelete, TEXT("&Delete Group")},
    {MENU_Separator},
    {CMD_GroupAddActors, TEXT("&Add Selected Actors to Group")},
    {CMD_GroupRemoveActors, TEXT("&Add &Delete Selected Actors from Group")},
    {MENU_Separator},
    {CMD_GroupSelectActors, TEXT("&Select Actors")},
    {CMD_GroupDeselectActors, TEXT("&Deselect Actors")},
    {MENU_End},
    {MENU_Popup, TEXT("&View")},
    {CMD_Dock, TEXT("&Docked")},
    {MENU_Separator},
    {CMD_GroupRefresh, TEXT("&Refresh")},
    {MENU_End},
};
// The number must equal the MenuID in GroupsOfActors, because WBrowserMaster::SelectTab creates
// the menu of a docked browser from that MenuID.
static constexpr FMenuTemplate Menus[] = {{15112, BrowserMenu}};

static constexpr INT GroupID = 19804;
static constexpr FDialogItem GroupItems[] = {
    {ITEM_GroupBox, 0, 7, 4, 135, 28, TEXT("Group")},
    {ITEM_Label, 0, 10, 16, 26, 8, TEXT("Name :")},
    {ITEM_Edit, ID_NameEdit, 37, 14, 98, 12},
    {ITEM_Button, ID_Ok, 146, 7, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_Cancel, 146, 22, 50, 14, TEXT("Cancel")},
};
// The title here is never meant to be read: OnInitDialog replaces it with "New Group" or "Rename
// Group", as one template serves both.
static constexpr FDialogTemplate Dialogs[] = {{GroupID, TEXT("Group"), TEXT("???"), 201, 44, GroupItems}};
static const FProgramTables Tables({.Dialogs = Dialogs, .Menus = Menus});

static constexpr FToolButton Tools[] = {
    {0, CMD_Dock, TEXT("Toggle Dock Status")},
    {},
    {1, CMD_GroupNew, TEXT("New Group")},
    {2, CMD_GroupDelete, TEXT("Delete")},
    {},
    {3, CMD_GroupAddActors, TEXT("Add Selected Actors to Group(s)")},
    {4, CMD_GroupRemoveActors, TEXT("Delete Select Actors from Group(s)")},
    {5, CMD_GroupRefresh, TEXT("Refresh Group List")},
    {},
    {6, CMD_GroupSelectActors, TEXT("Select Actors in Group(s)")},
    {7, CMD_GroupDeselectActors, TEXT("Deselect Actors in Group(s)")}};

// FBrowserCommand stores functions without parameters, so SelectActors and DeselectActors exist as
// separate functions that pass the flag to SelectActorsInGroups.
static const FBrowserCommand Commands[] = {{CMD_GroupNew, &WBrowserGroup::NewGroup},
                                           {CMD_GroupDelete, &WBrowserGroup::DeleteGroup},
                                           {CMD_GroupAddActors, &WBrowserGroup::AddToGroup},
                                           {CMD_GroupRemoveActors, &WBrowserGroup::DeleteFromGroup},
                                           {CMD_GroupRename, &WBrowserGroup::RenameGroup},
                                           {CMD_GroupRefresh, &WBrowserGroup::RefreshAll},
                                           {CMD_GroupSelectActors, &WBrowserGroup::SelectActors},
                                           {CMD_GroupDeselectActors, &WBrowserGroup::DeselectActors}};

// Files stays null, since groups belong to the level and not to a package; ListsRecentFiles is
// therefore false for this browser.
static const FBrowserKind GroupsOfActors = {.Index = BROWSER_Group,
                                            .Name = TEXT("Group Browser"),
                                            .Description = TEXT("Groups"),
                                            .Make = MakeBrowser<WBrowserGroup>,
                                            .MenuID = 15112,
                                            .ToolPictures = PICTURE_GroupTools,
                                            .Tools = Tools,
                                            .Commands = Commands};
// Links the kind into the list that FBrowserEntry::Find searches; without this object
// WBrowserMaster::OpenBrowsers would not create the group browser. The entry keeps a reference, so
// GroupsOfActors has to stay a static object.
static const FBrowserEntry Entry(GroupsOfActors);

// ---- Browser window ----------------------------------------------------------------------------------------

WBrowserGroup::WBrowserGroup(WWindow* InOwner)
    : WBrowser(GroupsOfActors, InOwner)
    , GroupList(this, ID_ActorGroups, FDelegate(this, &WBrowserGroup::OnCheck))
{
}

// The order matters: the base class creates the tool bar, then the list window is opened, and only
// then can RefreshAll fill it.
void WBrowserGroup::OnCreate()
{
    guard(WBrowserGroup::OnCreate);
    WBrowser::OnCreate();
    GroupList.OpenWindow(TEXT(""), LIST_MultiSelect);
    RefreshAll();
    unguard;
}

void WBrowserGroup::PositionChildControls()
{
    const FWindowRect Body = GetBody();
    GroupList.MoveWindow(Body.X, Body.Y, Body.XL, Body.YL);
}

void WBrowserGroup::RefreshAll()
{
    guard(WBrowserGroup::RefreshAll);
    // Remembers the state that the list is about to show, so that the next RefreshProperties
    // returns early unless the level has changed again.
    ListedUndoState = GEditor->UndoTracker->GetState();
    GroupList.Empty();
    // The item data of a row is its check mark; OnCheck reads it back from there.
    for (const FActorGroups::FGroup& Group : FActorGroups(GEditor->EditLevel).Groups)
        GroupList.SetItemData(GroupList.AddString(*Group.Name), Group.IsVisible);
    GroupList.SetCurrent(0);
    unguard;
}

// Updates the list of groups after each change of the level, and keeps the selection of groups that still
// exist. The list must be up to date: each click applies the check marks of all groups to the level.
void WBrowserGroup::RefreshProperties()
{
    guard(WBrowserGroup::RefreshProperties);
    // Without a level or a list window there is nothing to update. An equal undo state means that
    // the list already shows the current groups.
    if (!GEditor->EditLevel || !GroupList.hWnd || ListedUndoState == GEditor->UndoTracker->GetState())
        return;
    ListedUndoState = GEditor->UndoTracker->GetState();
    const std::vector<FActorGroups::FGroup> Groups = FActorGroups(GEditor->EditLevel).Groups;
    // Compares count, names and order. If all agree, the rows stay and only their check marks are
    // set again, which leaves the user's selection alone.
    UBOOL IsSame = GroupList.GetCount() == INT(Groups.size());
    for (INT i = 0; IsSame && i < GroupList.GetCount(); i++)
        IsSame = GroupList.GetString(i) == Groups[i].Name;
    if (!IsSame)
    {
        const FString Current = GroupList.GetString(GroupList.GetCurrent());
        RefreshAll();
        // The row is found again by name, because its index may have shifted. If the group is
        // gone, FindStringExact returns INDEX_NONE, which is -1, and Max turns that into the first
        // row.
        return GroupList.SetCurrent(Max(GroupList.FindStringExact(*Current), 0));
    }
    for (INT i = 0; i < GroupList.GetCount(); i++)
        GroupList.SetItemData(i, Groups[i].IsVisible);
    unguard;
}

// ---- Group commands ----------------------------------------------------------------------------------------

void WBrowserGroup::Change(const TCHAR* Description, const std::function<void(FActorGroups& Groups)>& Work)
{
    // Work reports an error by throwing a text. The text is caught inside the function given to
    // ChangeLevel, so that the exception doesn't pass through ChangeLevel and the step is finished
    // normally. Only texts are caught; other exceptions go on to the caller.
    guard(WBrowserGroup::Change);
    FString Error;
    const auto ChangeGroups = [&]
    {
        FActorGroups Groups(GEditor->EditLevel);
        try
        {
            Work(Groups);
        }
        catch (const TCHAR* Message)
        {
            Error = Message;
        }
        // Runs after a failure too, because the changes made before it may already have hidden
        // some actors.
        Groups.DeselectHidden();
    };
    GEditor->ChangeLevel(Description, ChangeGroups);
    PostCommand(GEditorFrameWindow, REPORT_Settings);
    // The message box waits for the user, so it comes after ChangeLevel has returned and not in
    // the middle of the change.
    if (Error)
        GDesktop->MessageBox(*Error, TEXT("Setting Group failed!"), MESSAGEBOX_Error);
    unguard;
}

// Returns names instead of row indexes: names stay valid when the list is filled again, while the
// indexes may then belong to other groups.
std::vector<FString> WBrowserGroup::GetSelectedGroups()
{
    std::vector<FString> Names;
    for (const INT Index : GroupList.GetSelectedItems())
        Names.push_back(GroupList.GetString(Index));
    return Names;
}

// Runs when a check mark changes. If A and C are checked and B isn't, SetVisible receives A and C,
// whichever row was clicked.
void WBrowserGroup::OnCheck()
{
    std::vector<FString> Visible;
    for (INT i = 0; i < GroupList.GetCount(); i++)
        if (GroupList.GetItemData(i))
            Visible.push_back(GroupList.GetString(i));
    Change(TEXT("Show Groups"), [&](FActorGroups& Groups) { Groups.SetVisible(Visible); });
}

void WBrowserGroup::NewGroup()
{
    guard(WBrowserGroup::NewGroup);
    // An answer of "0" or an empty one becomes 0, and the command stops before the dialog opens.
    if (!appAtoi(*AskEditor(TEXT("ACTOR"), TEXT("NUMSELECTED"))))
        return ShowError(TEXT("You must have some actors selected to create a new group."));
    FString Proposed;
    // Proposes the first free name. Proposed is empty at first, so the body runs at least once; if
    // Group1 and Group2 are listed, the third pass gives Group3 and ends the loop.
    for (INT i = 1; !Proposed || GroupList.FindStringExact(*Proposed) != INDEX_NONE; i++)
        Proposed = FString::Printf(TEXT("Group%d"), i);
    WDlgGroup Dialog(this);
    if (!Dialog.DoModal(1, Proposed))
        return;
    Change(TEXT("New Group"), [&](FActorGroups& Groups) { Groups.Create(Dialog.NewName); });
    RefreshAll();
    unguard;
}

void WBrowserGroup::AddToGroup()
{
    // An error thrown for one group ends the loop: if the second of three selected groups fails,
    // the first keeps its change and the third isn't reached.
    Change(TEXT("Add to Group"),
           [this](FActorGroups& Groups)
           {
               for (const FString& Name : GetSelectedGroups())
                   Groups.Add(Name);
           });
}

void WBrowserGroup::DeleteGroup()
{
    Change(TEXT("Delete Group"),
           [this](FActorGroups& Groups)
           {
               for (const FString& Name : GetSelectedGroups())
                   Groups.Remove(Name, 0);
           });
    RefreshAll();
}

// Differs from DeleteGroup in the second argument of Remove, which is 1 here and 0 there. That
// flag alone separates taking the selected actors out of a group from deleting the group.
void WBrowserGroup::DeleteFromGroup()
{
    Change(TEXT("Remove from Group"),
           [this](FActorGroups& Groups)
           {
               for (const FString& Name : GetSelectedGroups())
                   Groups.Remove(Name, 1);
           });
    RefreshAll();
}

void WBrowserGroup::RenameGroup()
{
    guard(WBrowserGroup::RenameGroup);
    std::vector<std::pair<FString, FString>> Names;
    WDlgGroup Dialog(this);
    // Asks for all new names before the level is touched, so that no dialog is open during the
    // change and all renames share one undo step. Cancelling a dialog leaves out that group only;
    // the next one is still asked for.
    for (const FString& Name : GetSelectedGroups())
        if (Dialog.DoModal(0, Name))
            Names.emplace_back(Name, Dialog.NewName);
    Change(TEXT("Rename Group"),
           [&](FActorGroups& Groups)
           {
               for (const auto& [Old, New] : Names)
                   Groups.Rename(Old, New);
           });
    RefreshAll();
    unguard;
}

// Doesn't go through Change, so it makes no ChangeLevel step and has to report the new selection
// itself.
void WBrowserGroup::SelectActorsInGroups(UBOOL bSelect)
{
    FActorGroups(GEditor->EditLevel).Select(GetSelectedGroups(), bSelect);
    GEditor->ReportSelection();
    PostCommand(GEditorFrameWindow, REPORT_Settings);
}

// ---- Group name dialog -------------------------------------------------------------------------------------

WDlgGroup::WDlgGroup(WWindow* InOwner) : WDialog(TEXT("Group"), GroupID, InOwner), NameEdit(this, ID_NameEdit)
{
}

INT WDlgGroup::DoModal(UBOOL IsNew, const FString& InName)
{
    // Both fields must be set before WDialog::DoModal, because OnInitDialog reads them while that
    // call is running.
    bNew = IsNew;
    NewName = InName;
    return WDialog::DoModal();
}

void WDlgGroup::OnInitDialog()
{
    SetText(bNew ? TEXT("New Group") : TEXT("Rename Group"));
    NameEdit.SetText(*NewName);
    NameEdit.SetFocus();
    // The range from 0 to -1 selects the whole text, so that typing replaces the proposed name.
    NameEdit.SetSelection(0, -1);
}

// Rejects group names with commas, which separate the names in lists, and "None", which means no group.
void WDlgGroup::OnOk()
{
    // Trimmed before the tests, so that an input of blanks alone counts as empty. A rejected text
    // also ends up in NewName, so callers may use NewName only if DoModal returned nonzero.
    NewName = appTrimBlanks(NameEdit.GetText());
    if (!NewName || NewName == TEXT("None") || NewName.InStr(TEXT(",")) != INDEX_NONE)
        return ShowError(TEXT("Invalid input."));
    EndDialogTrue();
}
