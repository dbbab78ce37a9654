#pragma once
// Dialog windows, whose controls are described in tables.

#include <span>
#include "KvLists.h"
#include "KvMenu.h"

enum EDialogItem : BYTE
{
    ITEM_Label,
    ITEM_GroupBox,
    ITEM_Button,
    ITEM_BitmapButton,
    ITEM_CheckBox,
    ITEM_Edit,
    ITEM_ListBox,
    ITEM_TrackBar,
    ITEM_PictureRadio,
    ITEM_ComboBox, // the height of a combo box excludes its open list
    ITEM_CheckList,
    ITEM_Tree,
    ITEM_Tabs,
    ITEM_ProgressBar,
    ITEM_ScrollBar,
};

// An item of a dialog. Horizontal units are a quarter of a letter's width, vertical ones an eighth of its
// height, so the dialog scales with the font. Key is the name of the item's text in the dialog's localisation
// section, if it has one.
struct FDialogItem
{
    EDialogItem Kind;
    INT Id;
    INT X, Y, XL, YL;
    const TCHAR* Text = TEXT("");
    DWORD Style = 0;
    const TCHAR* Key = nullptr;
};

struct FDialogTemplate
{
    INT Id;
    const TCHAR* Name; // name of the dialog, and of the localisation section with its texts
    const TCHAR* Caption;
    INT XL, YL;
    std::span<const FDialogItem> Items;
};

// The tables from which windows are made. A table is defined beside the class that uses it. The constructor
// of FProgramTables registers the tables:
//
//     static const FProgramTables Tables({.Dialogs = Dialogs, .Menus = Menus});
//
// Ids must be unique for each kind of table within the program.
struct FWindowTables
{
    std::span<const FDialogTemplate> Dialogs = {};
    std::span<const FMenuTemplate> Menus = {};
    std::span<const FAccelerator> Accelerators = {};
    std::span<const struct FNumberedPicture> Pictures = {};
    std::span<const struct FDrawing> Drawings = {};
    const FWindowTables* Next = nullptr; // next tables in the list of all window tables; null at its end
};
// The first element of the list of all tables that FProgramTables has registered.
extern WINDOW_API const FWindowTables* FirstProgramTables;
// This library's own tables, which describe the pages of the game's menu. They aren't part of the list that
// begins with FirstProgramTables.
extern WINDOW_API const FWindowTables* hInstanceWindow;

struct FProgramTables : FWindowTables
{
    explicit FProgramTables(const FWindowTables& Tables) : FWindowTables(Tables)
    {
        Next = FirstProgramTables;
        FirstProgramTables = this;
    }
};

// Buttons with the same meaning in every dialog: the first calls OnOk, the second OnClose.
constexpr INT ID_Ok = 1, ID_Cancel = 2;

// A dialog, made from a table of items. If a derived class has a member control with the number of an item,
// this control represents the item. The dialog creates the controls for all other items.
class WINDOW_API WDialog : public WWindow
{
    KV_WINDOW_CLASS(WDialog, "Window")
public:
    WDialog(FName InPersistentName, INT InTemplateId, WWindow* InOwnerWindow = nullptr);

    // Runs the dialog until EndDialog is called. Returns the result that was passed to EndDialog, or 0 if the
    // user closes the dialog.
    virtual INT DoModal(const FWindowTables* Module = FirstProgramTables);
    virtual void LocalizeText();

    // Opens the dialog as a modeless window. EndDialog destroys the window; the object can open it again.
    virtual void DoModeless(UBOOL bShow = 1, const FWindowTables* Module = FirstProgramTables);
    virtual void OnInitDialog() {} // called when the dialog's controls have been created

    // Moves the upper left corner to a position, adjusted so that the dialog is completely on the screen.
    void MoveOntoScreen(INT X, INT Y);

    void EndDialog(INT Result);
    void EndDialogTrue() { EndDialog(1); }
    void EndDialogFalse() { EndDialog(0); }

    // Returns the control with this number. TControl must match the item's type in the dialog's table.
    template<class TControl>
    TControl& GetItem(INT Id)
    {
        return dynamic_cast<TControl&>(*GetControl(Id));
    }

    void OnDestroy() override;
    void OnKeyDown(INT Key) override;
    void OnClose() override { EndDialogFalse(); }
    void OnCommand(INT Command) override;
    virtual void OnOk() { EndDialogTrue(); }

    UBOOL HasEnded() const { return bEnded; }
    UBOOL FocusFirstControl(); // focuses the first enabled control; returns 0 if there is none

protected:
    void OpenDialog(const FWindowTables* Module, DWORD Style, FWindowHandle Parent);

private:
    WControl* OpenItem(const FDialogItem& Item);

    const INT TemplateId;
    const FDialogTemplate* Template = nullptr;
    TArray<WControl*> ItemControls; // all controls of the dialog, in the order of its table
    TArray<WControl*> OwnControls;  // controls that the dialog created itself
    INT Result = 0;
    UBOOL bEnded = 0;
    UBOOL bModeless = 0;
};
