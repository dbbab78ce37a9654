/*
 * Runs a menu as a stack of pages inside one frame dialog, which owns the pages and supplies the
 * two buttons they share. Advance hides the top page and pushes a new one, and OnBack removes the
 * top page and shows the one below. After either step, RefreshPage asks the visible page for the
 * button texts and sets the focus. The layouts come from constant tables in dialog units, which
 * WDialog converts to pixels when it opens a page.
 */
#include <QAbstractButton>
#include <QPalette>
#include "KvFrontEnd.h"
#include "KvFrontEndIds.h"
#include "KvKeys.h"
#include "KvNative.h"

// ---- Dialog templates --------------------------------------------------------------------------------------

// The frame around the pages of the dialog: instructions at the top, the page, and two buttons below
static constexpr INT FrameXL = 360, FrameYL = 242;
// The page fills the gap between instructions and buttons: the instructions end at 8 + 24 = 32,
// the page covers 34 to 210, and the buttons start at 216.
static constexpr INT PageY = 34, PageXL = FrameXL, PageYL = 176;
// The button ids match those of OkButton and BackButton, so OpenItem opens these members instead
// of making new controls. They have no key because RefreshPage sets their texts.
static constexpr FDialogItem FrameItems[] = {
    {ITEM_Label, ID_Instructions, 20, 8, 320, 24, TEXT(""), CONTROL_Centred},
    {ITEM_BitmapButton, ID_Ok, 190, 216, 70, 18},
    {ITEM_BitmapButton, ID_Cancel, 270, 216, 70, 18},
};

// The last value is the key under which LocalizeText finds the item's text. The buttons are
// centred: (360 - 140) / 2 = 110.
static constexpr FDialogItem MainMenuItems[] = {
    {ITEM_BitmapButton, ID_NewGame, 110, 40, 140, 24, TEXT(""), 0, TEXT("IDC_NewGame")},
    {ITEM_BitmapButton, ID_LoadGame, 110, 76, 140, 24, TEXT(""), 0, TEXT("IDC_LoadGame")},
    {ITEM_BitmapButton, ID_Options, 110, 112, 140, 24, TEXT(""), 0, TEXT("IDC_Options")},
};
// The ids count up from ID_FirstSlot, row by row, so the fourth slot, ID_FirstSlot + 3, starts the
// second row.
static constexpr FDialogItem SlotItems[] = {
    {ITEM_BitmapButton, ID_FirstSlot, 20, 8, 100, 74},
    {ITEM_BitmapButton, ID_FirstSlot + 1, 130, 8, 100, 74},
    {ITEM_BitmapButton, ID_FirstSlot + 2, 240, 8, 100, 74},
    {ITEM_BitmapButton, ID_FirstSlot + 3, 20, 92, 100, 74},
    {ITEM_BitmapButton, ID_FirstSlot + 4, 130, 92, 100, 74},
    {ITEM_BitmapButton, ID_FirstSlot + 5, 240, 92, 100, 74},
};
static constexpr FDialogItem OptionsItems[] = {
    {ITEM_BitmapButton, ID_VideoOptions, 110, 40, 140, 24, TEXT(""), 0, TEXT("IDC_VideoConfig")},
    {ITEM_BitmapButton, ID_SoundOptions, 110, 76, 140, 24, TEXT(""), 0, TEXT("IDC_SoundConfig")},
    {ITEM_BitmapButton, ID_JoystickOptions, 110, 112, 140, 24, TEXT(""), 0, TEXT("IDC_JoystickConfig")},
};
static constexpr FDialogItem VideoItems[] = {
    {ITEM_Label, ID_Logo, 80, 0, 200, 46},
    {ITEM_CheckBox, ID_HardwareDevice, 40, 60, 140, 14, TEXT(""), CONTROL_Radio, TEXT("IDC_Hardware")},
    {ITEM_CheckBox, ID_SoftwareDevice, 40, 80, 140, 14, TEXT(""), CONTROL_Radio, TEXT("IDC_Software")},
    {ITEM_CheckBox, ID_Windowed, 40, 110, 140, 14, TEXT(""), 0, TEXT("IDC_Windowed")},
    {ITEM_Label, ID_ResolutionCaption, 200, 58, 120, 12, TEXT(""), 0, TEXT("IDC_Resolution")},
    {ITEM_ListBox, ID_Resolutions, 200, 74, 120, 80},
};
// Each track bar is centred on the labels beside it: 102 + 18 / 2 and 104 + 14 / 2 are both 111.
// Change their positions together.
static constexpr FDialogItem SoundItems[] = {
    {ITEM_Label, ID_Logo, 80, 0, 200, 46},
    {ITEM_CheckBox, ID_SoundOff, 40, 54, 280, 14, TEXT(""), 0, TEXT("IDC_SoundOff")},
    {ITEM_CheckBox, ID_EaxOff, 40, 70, 280, 14, TEXT(""), 0, TEXT("IDC_EAXOff")},
    {ITEM_Label, ID_SoundCaption, 40, 90, 280, 12},
    {ITEM_Label, ID_SoundQuiet, 40, 104, 40, 14},
    {ITEM_TrackBar, ID_SoundVolume, 84, 102, 190, 18},
    {ITEM_Label, ID_SoundLoud, 280, 104, 50, 14},
    {ITEM_Label, ID_MusicCaption, 40, 126, 280, 12},
    {ITEM_Label, ID_MusicQuiet, 40, 140, 40, 14},
    {ITEM_TrackBar, ID_MusicVolume, 84, 138, 190, 18},
    {ITEM_Label, ID_MusicLoud, 280, 140, 50, 14},
};

// OpenDialog finds a template by its id, while LocalizeText uses its name to look up texts.
// Renaming one therefore loses its translations.
static constexpr FDialogTemplate Dialogs[] = {
    {DIALOG_FrontEnd, TEXT("IDDIALOG_FrontEnd"), TEXT(""), FrameXL, FrameYL, FrameItems},
    {DIALOG_MainMenu, TEXT("IDDIALOG_FrontEndPageMainMenu"), TEXT(""), PageXL, PageYL, MainMenuItems},
    {DIALOG_SaveSlots, TEXT("IDDIALOG_FrontEndPageNewGame"), TEXT(""), PageXL, PageYL, SlotItems},
    {DIALOG_Options, TEXT("IDDIALOG_FrontEndPageConfig"), TEXT(""), PageXL, PageYL, OptionsItems},
    {DIALOG_VideoOptions, TEXT("IDDIALOG_FrontEndPageConfigVideo"), TEXT(""), PageXL, PageYL, VideoItems},
    {DIALOG_SoundOptions, TEXT("IDDIALOG_FrontEndPageConfigSound"), TEXT(""), PageXL, PageYL, SoundItems},
};
static constexpr FWindowTables Tables = {Dialogs};
const FWindowTables* hInstanceWindow = &Tables;

// ---- Menu pages --------------------------------------------------------------------------------------------

WFrontEndPage::WFrontEndPage(FName InPersistentName, INT InTemplateId, WFrontEndDialog* InFrontEnd)
    : WDialog(InPersistentName, InTemplateId, InFrontEnd)
    , FrontEnd(InFrontEnd)
{
}

// Returning null from an override hides the button and also stops Enter from triggering OK.
const TCHAR* WFrontEndPage::GetOkText()
{
    return LocalizeGeneral("Ok", TEXT("Window"));
}

const TCHAR* WFrontEndPage::GetBackText()
{
    return LocalizeGeneral("Back", TEXT("Window"));
}

// Used instead of GetBackText when no other page lies below. By default the first page thus has no
// visible back button, though Escape still ends the dialog.
const TCHAR* WFrontEndPage::GetCancelText()
{
    return nullptr;
}

// Enter presses the focused button. On check boxes, lists and track bars, it presses "OK".
void WFrontEndPage::OnKeyDown(INT Key)
{
    const QAbstractButton* Button = qobject_cast<QAbstractButton*>(FNative::Get(*this)->focusWidget());
    // Handled here because the cancel button belongs to the frame. WDialog would not find it among
    // the page's controls and would call OnClose, which ends the whole menu instead of going back
    // one page.
    if (Key == WK_Escape)
        FrontEnd->OnBack();
    else if (Key == WK_Enter && (!Button || Button->isCheckable()) && GetOkText())
        FrontEnd->OnOk();
    else
        WDialog::OnKeyDown(Key);
}

void WFrontEndPage::OnClose()
{
    FrontEnd->EndDialogFalse();
}

// ---- Menu dialog -------------------------------------------------------------------------------------------

WFrontEndDialog::WFrontEndDialog(FName InPersistentName, WWindow* InOwnerWindow)
    : WDialog(InPersistentName, DIALOG_FrontEnd, InOwnerWindow)
    , OkButton(this, ID_Ok, FDelegate(this, &WFrontEndDialog::OnOk))
    , BackButton(this, ID_Cancel, FDelegate(this, &WFrontEndDialog::OnBack))
{
}

// Sets light text, as the background pictures are dark.
void WFrontEndDialog::OnInitDialog()
{
    QWidget* Widget = FNative::Get(*this);
    QPalette Palette = Widget->palette();
    Palette.setColor(QPalette::WindowText, Qt::white);
    Palette.setColor(QPalette::Disabled, QPalette::WindowText, Qt::gray);
    Widget->setPalette(Palette);
    Widget->setFixedSize(Widget->size());
    // Advance may have been called before the dialog had a window. The page on top is opened now.
    if (!Pages.empty())
        OpenPage();
}

void WFrontEndDialog::OnPaint()
{
    FPainter Painter(*this);
    Painter.Fill(GetClientRect(), UsesBackgroundColor ? BackgroundColor : 0);
    Painter.DrawBitmap(GetClientRect(), Background);
}

// Takes ownership of Page. The previous page is only hidden, so its controls keep their state
// until OnBack shows it again.
void WFrontEndDialog::Advance(WFrontEndPage* Page)
{
    guard(WFrontEndDialog::Advance);
    if (!Pages.empty())
        Pages.back()->Show(0);
    Pages.emplace_back(Page);
    if (hWnd)
        OpenPage();
    unguard;
}

void WFrontEndDialog::OpenPage()
{
    WFrontEndPage& Page = *Pages.back();
    Page.OpenDialog(hInstanceWindow, WS_Child, hWnd);
    const FWindowRect Frame = GetClientRect(), Rect = Page.GetClientRect();
    // Scales PageY to the frame's real height: in a frame 484 pixels high, 484 * 34 / 242 gives
    // 68. Multiplying first keeps the integer division from losing precision.
    Page.MoveWindow(0, Frame.YL * PageY / FrameYL, Rect.XL, Rect.YL);
    Page.Show(1);
    RefreshPage();
}

void WFrontEndDialog::RefreshPage()
{
    guard(WFrontEndDialog::RefreshPage);
    WFrontEndPage& Page = *Pages.back();
    const auto SetButton = [](WButton& Button, const TCHAR* Text)
    {
        Button.SetText(Text ? Text : TEXT(""));
        Button.Show(Text != nullptr);
    };
    SetButton(OkButton, Page.GetOkText());
    SetButton(BackButton, Pages.size() > 1 ? Page.GetBackText() : Page.GetCancelText());
    // Runs before the focus is chosen, because FocusFirstControl skips controls that the page has
    // disabled or hidden here.
    Page.OnPageActivated();
    if (!Page.FocusFirstControl())
        BackButton.SetFocus();
    InvalidateWindow();
    unguard;
}

void WFrontEndDialog::OnOk()
{
    WFrontEndPage* Page = Pages.back().get();
    Page->OnOk();
    // The page's handler may have ended the dialog or opened another page. In both cases the OK is
    // already dealt with, and going on would close the wrong page.
    if (HasEnded() || Pages.back().get() != Page)
        return;
    // On a deeper page OK returns to the page below. Only on the last remaining page does it
    // finish the menu with a true result.
    if (Pages.size() > 1)
        return OnBack();
    Page->OnFinish();
    EndDialogTrue();
}

// Leaves the current page. PumpMessages deletes the page later, because this may be called by the page's own
// handlers.
void WFrontEndDialog::OnBack()
{
    if (Pages.size() < 2)
        return EndDialogFalse();
    // Releases the pointer first, as pop_back would otherwise delete the page at once.
    // IsAutoDeleted must be set before MaybeDestroy, so that the page is still freed later.
    WFrontEndPage* Page = Pages.back().release();
    Pages.pop_back();
    Page->IsAutoDeleted = 1;
    Page->MaybeDestroy();
    Pages.back()->Show(1);
    RefreshPage();
}
