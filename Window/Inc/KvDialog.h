#pragma once
// Dialogs, made from tables.

#include <span>
#include "KvControls.h"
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

// What a module's windows are made from. The numbers are the module's own.
struct FWindowTables
{
    std::span<const FDialogTemplate> Dialogs;
    std::span<const FMenuTemplate> Menus = {};
    std::span<const FAccelerator> Accelerators = {};
    std::span<const struct FNumberedPicture> Pictures = {};
};
extern WINDOW_API const FWindowTables* hInstance;       // the program's, which it sets at its start
extern WINDOW_API const FWindowTables* hInstanceWindow; // this library's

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
    virtual void DoModeless(const FWindowTables* Module = hInstance);
    virtual void OnInitDialog() {} // the controls exist from here on

    void EndDialog(INT Result);
    void EndDialogTrue() { EndDialog(1); }
    void EndDialogFalse() { EndDialog(0); }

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
};
