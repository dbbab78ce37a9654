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
    ITEM_Count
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

// A set of tables that describe dialogs, menus, keyboard shortcuts and pictures. Each source file defines
// such a set for its own windows. The constructor of FProgramTables registers the set:
//
//     static const FProgramTables Tables({.Dialogs = Dialogs, .Menus = Menus});
//
// Ids must be unique for each kind of table within the program.
struct FWindowTables
{
    std::span<const FDialogTemplate> Dialogs = {};
    std::span<const FMenuTemplate> Menus = {};
    // Shortcuts of the program's main window. Other windows handle their keys in OnKeyDown.
    std::span<const FAccelerator> Accelerators = {};
    std::span<const struct FNumberedPicture> Pictures = {};
    std::span<const struct FDrawing> Drawings = {};
    const FWindowTables* Next = nullptr; // next object in the linked list FirstProgramTables, or null
};
// The start of a linked list with all tables that the program has registered. They describe its dialogs,
// menus, keyboard shortcuts and pictures.
extern WINDOW_API const FWindowTables* FirstProgramTables;
// The tables that describe the dialogs of the game's main menu, which are part of this library. To open one
// of these dialogs, pass this pointer to DoModal. Without it, DoModal searches only the list
// FirstProgramTables. The main menu's tables aren't in that list, because the level editor uses some of the
// same ids for its own dialogs.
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

// A dialog window. It creates a control for each item of its FDialogTemplate, unless a derived class has a
// member variable that is the control with this item's number.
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
    virtual void DoModeless(UBOOL MustShow = 1, const FWindowTables* Module = FirstProgramTables);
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

    UBOOL HasEnded() const { return IsOver; }
    UBOOL FocusFirstControl(); // focuses the first enabled control; returns 0 if there is none

protected:
    void OpenDialog(const FWindowTables* Module, DWORD Style, FWindowHandle Parent);

private:
    WControl* OpenItem(const FDialogItem& Item);

    const INT TemplateId;
    const FDialogTemplate* Template = nullptr;
    TArray<WControl*> ItemControls; // the dialog's controls, in the same order as Template->Items
    TArray<WControl*> OwnControls;  // controls that the dialog created itself
    INT Result = 0;
    UBOOL IsOver = 0;
    UBOOL IsModeless = 0;
};
