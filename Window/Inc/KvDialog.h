#pragma once
// Dialogs, made from tables.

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
    ITEM_ComboBox, // its height is that of the field
    ITEM_CheckList,
    ITEM_Tree,
    ITEM_Tabs,
    ITEM_ProgressBar,
    ITEM_ScrollBar,
};

// Places and sizes count a quarter of a letter's width and an eighth of its height, so they follow the font.
// A Key names the item's text in the section of the dialog's name, where the localisation file has one.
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
    const TCHAR* Name; // also its section in localisation files
    const TCHAR* Caption;
    INT XL, YL;
    std::span<const FDialogItem> Items;
};

// What windows are made from. Tables stand beside the class that uses them, and enter themselves into the program's list:
//
//     static const FProgramTables Tables({.Dialogs = Dialogs, .Menus = Menus});
//
// The numbers are the program's own, and one of a kind there.
struct FWindowTables
{
    std::span<const FDialogTemplate> Dialogs = {};
    std::span<const FMenuTemplate> Menus = {};
    std::span<const FAccelerator> Accelerators = {};
    std::span<const struct FNumberedPicture> Pictures = {};
    std::span<const struct FDrawing> Drawings = {};
    const FWindowTables* Next = nullptr; // those of another class
};
extern WINDOW_API const FWindowTables* hInstance;       // the program's, the first of them
extern WINDOW_API const FWindowTables* hInstanceWindow; // this library's

struct FProgramTables : FWindowTables
{
    explicit FProgramTables(const FWindowTables& Tables) : FWindowTables(Tables)
    {
        Next = hInstance;
        hInstance = this;
    }
};

// The numbers that mean the same in every dialog
constexpr INT ID_Ok = 1, ID_Cancel = 2;

// A dialog. Its members bind to items by their number; items without one get a control of their own.
class WINDOW_API WDialog : public WWindow
{
    KV_WINDOW_CLASS(WDialog, "Window")
public:
    WDialog(FName InPersistentName, INT InTemplateId, WWindow* InOwnerWindow = nullptr);

    // Runs it until EndDialog and returns the result: 0 also when the user closes it.
    virtual INT DoModal(const FWindowTables* Module = hInstance);
    virtual void LocalizeText();

    // Opens it beside the others, hidden if it is to wait. EndDialog destroys its window; the object stays, and can open
    // it again.
    virtual void DoModeless(UBOOL bShow = 1, const FWindowTables* Module = hInstance);
    virtual void OnInitDialog() {} // the controls exist from here on

    // Moves its upper left corner there, or as near as all of it stays on the screen.
    void MoveOntoScreen(INT X, INT Y);

    void EndDialog(INT Result);
    void EndDialogTrue() { EndDialog(1); }
    void EndDialogFalse() { EndDialog(0); }

    // The item of this number, whose class its table tells
    template<class TControl>
    TControl& GetItem(INT Id)
    {
        return dynamic_cast<TControl&>(*GetControl(Id));
    }

    void OnDestroy() override;
    void OnKeyDown(INT Key) override;
    void OnClose() override { EndDialogFalse(); }

    UBOOL HasEnded() const { return bEnded; }
    UBOOL FocusFirstControl(); // the first that can be used; returns whether there is one

protected:
    void OpenDialog(const FWindowTables* Module, DWORD Style, FWindowHandle Parent);

private:
    WControl* OpenItem(const FDialogItem& Item);

    const INT TemplateId;
    const FDialogTemplate* Template = nullptr;
    TArray<WControl*> ItemControls; // in the order of the template
    TArray<WControl*> OwnControls;  // those that no member of the dialog binds to
    INT Result = 0;
    UBOOL bEnded = 0;
    UBOOL bModeless = 0;
};
