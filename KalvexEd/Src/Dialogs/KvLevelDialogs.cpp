// The dialogs that search for actors and that scale the brightness of lights.

#include "Frame/KvEditorFrame.h"
#include "Frame/KvEditorReports.h"
#include "Frame/KvFrameCommands.h"
#include "KvLevelEdits.h"
#include "Main/KvControlIds.h"
#include "Main/KvToolWindow.h"

// ---- Actor search dialog -----------------------------------------------------------------------------------

static constexpr FDialogItem SearchItems[] = {
    {ITEM_Label, 0, 7, 8, 34, 10, TEXT("Name :")},
    {ITEM_Edit, ID_NameEdit, 43, 6, 130, 12},
    {ITEM_Label, 0, 7, 23, 34, 10, TEXT("Event :")},
    {ITEM_Edit, ID_SearchEvent, 43, 21, 130, 12},
    {ITEM_Label, 0, 7, 38, 34, 10, TEXT("Tag :")},
    {ITEM_Edit, ID_SearchTag, 43, 36, 130, 12},
    {ITEM_ListBox, ID_FoundActors, 7, 53, 166, 160, TEXT(""), LIST_Sorted},
    {ITEM_Button, ID_CloseDialog, 123, 218, 50, 14, TEXT("&Close")},
};

// The dialog that searches for actors. It stores their names instead of pointers, because actors may be
// deleted while it shows its list.
class WDlgSearchActors : public WDialog, private FEditorListener
{
    KV_WINDOW_CLASS(WDlgSearchActors, "KalvexEd")
public:
    explicit WDlgSearchActors(WWindow* InOwnerWindow)
        : WDialog(TEXT("Search for Actors"), 19701, InOwnerWindow)
        , CloseButton(this, ID_CloseDialog, FDelegate(this, &WDlgSearchActors::OnClose))
        , ActorList(this, ID_FoundActors)
        , NameEdit(this, ID_NameEdit)
        , EventEdit(this, ID_SearchEvent)
        , TagEdit(this, ID_SearchTag)
    {
        ActorList.DoubleClickDelegate = FDelegate(this, &WDlgSearchActors::OnActorListDblClick);
        // A change in one field searches again with all three, so the list follows the typing.
        for (WEdit* Edit : {&NameEdit, &EventEdit, &TagEdit})
            Edit->ChangeDelegate = FDelegate(this, &WDlgSearchActors::RefreshActorList);
    }

    // Focuses the name field, so that typing doesn't trigger the editor's shortcuts.
    void OnShowWindow(UBOOL) override
    {
        // Searches again because the level may have changed while the dialog was hidden. Selecting
        // the whole old name afterwards lets typing replace it.
        RefreshActorList();
        NameEdit.SetFocus();
        NameEdit.SetSelection(0, -1);
    }

    // Only hides the window, so the search texts are still there the next time it is shown.
    void OnClose() override { Show(0); }

    // Lists the actors of the next level, as soon as it is there.
    void ForgetLevel() override { PostCommand(hWnd, RefreshCommand); }
    // ForgetLevel posts its command instead of refreshing directly, so the list is filled later,
    // from the message queue, and not while the old level is being given up.
    void OnCommand(INT Command) override
    {
        if (Command == RefreshCommand)
            RefreshActorList();
        else
            WDialog::OnCommand(Command);
    }

    // When Enter is pressed, goes to the actor that is selected in the list, or to the first one if none is
    // selected.
    void OnKeyDown(INT Key) override
    {
        // Enter on the focused "Close" button must still press that button, and an empty list
        // offers no actor to go to, so both cases take the normal path.
        if (Key != WK_Enter || CloseButton.HasFocus() || !ActorList.GetCount())
            return WDialog::OnKeyDown(Key);
        // The list is sorted, so the first entry is the first by name. It has to be selected here,
        // because OnActorListDblClick does nothing without a selection.
        if (ActorList.GetCurrent() == INDEX_NONE)
            ActorList.SetCurrent(0);
        OnActorListDblClick();
    }

    void RefreshActorList()
    {
        guard(WDlgSearchActors::RefreshActorList);
        // Empties the list before the test for a level, so that no names of a former level remain
        // when none is open.
        ActorList.Empty();
        if (!GEditor || !GEditor->EditLevel)
            return;
        for (const AActor* Actor :
             FindActors(GEditor->EditLevel, NameEdit.GetText(), EventEdit.GetText(), TagEdit.GetText()))
            ActorList.AddString(Actor->GetName());
        unguard;
    }

    void OnActorListDblClick()
    {
        guard(WDlgSearchActors::OnActorListDblClick);
        // Sends the name as the list shows it: for an entry "Light3" the command is "CAMERA ALIGN
        // NAME=Light3".
        if (const INT Current = ActorList.GetCurrent(); Current != INDEX_NONE)
            SendToEditor(*FString::Printf(TEXT("CAMERA ALIGN NAME=%s"), *ActorList.GetString(Current)));
        unguard;
    }

private:
    // Must differ from the ids of the dialog's controls, or OnCommand would take their commands
    // for a refresh.
    static constexpr INT RefreshCommand = 0;

    WButton CloseButton;
    WListBox ActorList;
    WEdit NameEdit, EventEdit, TagEdit;
};

// ---- Light brightness dialog -------------------------------------------------------------------------------

static constexpr FDialogItem LightItems[] = {
    {ITEM_GroupBox, 0, 7, 4, 100, 36, TEXT("Scale By")},
    {ITEM_CheckBox, ID_ScaleLiteral, 14, 14, 88, 10, TEXT("&Literal Value"), CONTROL_Radio},
    {ITEM_CheckBox, ID_ScalePercentage, 14, 26, 88, 10, TEXT("&Percentage"), CONTROL_Radio},
    {ITEM_Label, 0, 7, 47, 30, 10, TEXT("Value :")},
    {ITEM_Edit, ID_ScaleValue, 40, 45, 67, 12},
    {ITEM_Button, ID_Ok, 114, 7, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_CloseDialog, 114, 24, 50, 14, TEXT("Close")},
};

// Stays open after OK, so the user can scale the selected lights several times in a row. Only the
// literal button has a member, because percentage is taken to be chosen whenever literal isn't.
class WDlgScaleLights : public WDialog
{
    KV_WINDOW_CLASS(WDlgScaleLights, "KalvexEd")
public:
    explicit WDlgScaleLights(WWindow* InOwnerWindow)
        : WDialog(TEXT("Scale Lights"), 19703, InOwnerWindow)
        , LiteralCheck(this, ID_ScaleLiteral)
        , CloseButton(this, ID_CloseDialog, FDelegate(this, &WDlgScaleLights::OnClose))
        , ValueEdit(this, ID_ScaleValue)
    {
    }

    void OnInitDialog() override { LiteralCheck.SetCheck(CHECK_On); }
    void OnClose() override { Show(0); }

    void OnShowWindow(UBOOL) override
    {
        ValueEdit.SetFocus();
        ValueEdit.SetSelection(0, -1);
    }

    void OnOk() override
    {
        guard(WDlgScaleLights::OnOk);
        // Passes a whole number, since appAtoi stops at the first character that doesn't fit:
        // "12.5" counts as 12, and text without a number as 0. The last argument is true for a
        // percentage. A false result is reported as a missing selection.
        if (!ScaleLights(*GEditor, appAtoi(*ValueEdit.GetText()), !LiteralCheck.IsChecked()))
            ShowError(TEXT("No light is selected"));
        unguard;
    }

private:
    WCheckBox LiteralCheck;
    WButton CloseButton;
    WEdit ValueEdit;
};

// The numbers 19701 and 19703 must match those that the two constructors pass to WDialog.
static constexpr FDialogTemplate Dialogs[] = {
    {19701, TEXT("SearchActors"), TEXT("Search for Actors"), 180, 238, SearchItems},
    {19703, TEXT("ScaleLights"), TEXT("Scale Lights"), 171, 64, LightItems},
};
static const FProgramTables Tables({.Dialogs = Dialogs});

static const TToolWindow<WDlgSearchActors, GDlgSearchActors> SearchTool(TOOL_SearchActors);
static const TToolWindow<WDlgScaleLights, GDlgScaleLights> LightTool(TOOL_ScaleLights);
