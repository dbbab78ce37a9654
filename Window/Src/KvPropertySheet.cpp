/*
 * Shows dialog pages behind a row of tabs, either in a tool window with a Hide button or in a
 * child window without one. Pages and tabs share one index, because AddPage appends to both, and
 * ShowCurrent shows the page whose index is selected. OnCreate makes the tabs, so a sheet must be
 * open before pages are added or selected. AddPage and OnSize both take the space for a page from
 * GetPageRect.
 */
#include "KvKeys.h"
#include "KvLists.h"
#include "KvNative.h"
#include "KvPropertySheet.h"

constexpr INT Gap = 6, ButtonXL = 80;

static FWindowRect GetNeededSize(const WWindow& Control)
{
    const QSize Size = FNative::Get(Control)->sizeHint();
    return {0, 0, Size.width(), Size.height()};
}

// Functions of the pages in a property sheet

WPropertyPage::WPropertyPage(FName InPersistentName, INT InTemplateId, WPropertySheet* InSheet)
    : WDialog(InPersistentName, InTemplateId, InSheet)
    , Sheet(InSheet)
{
}

void WPropertyPage::OnClose()
{
    Sheet->_CloseWindow();
}

// Functions of the property sheet itself

void WPropertySheet::OpenWindow(const TCHAR* Title)
{
    guard(WPropertySheet::OpenWindow);
    // Only this way of opening makes the button. GetPageRect, OnSize and OnClose test the pointer
    // to tell the two kinds of sheet apart.
    HideButton = std::make_unique<WButton>(this, ID_Cancel, FDelegate(this, &WPropertySheet::Hide));
    PerformCreateWindowEx(Title, WS_Tool, WINDOW_DefaultPosition, WINDOW_DefaultPosition, 0, 0,
                          OwnerWindow ? OwnerWindow->hWnd : 0);
    HideButton->OpenWindow(TEXT("&Hide"));
    unguard;
}

void WPropertySheet::OpenChildWindow()
{
    guard(WPropertySheet::OpenChildWindow);
    PerformCreateWindowEx(TEXT(""), WS_Child, 0, 0, 0, 0, OwnerWindow->hWnd);
    unguard;
}

void WPropertySheet::OnCreate()
{
    Tabs = std::make_unique<WTabControl>(this);
    Tabs->SelectionChangeDelegate = FDelegate(this, &WPropertySheet::ShowCurrent);
    Tabs->OpenWindow();
}

void WPropertySheet::OnDestroy()
{
    Pages.Empty();
}

void WPropertySheet::AddPage(WPropertyPage* Page, const FWindowTables* Module)
{
    guard(WPropertySheet::AddPage);
    Page->OpenDialog(Module, WS_Child, hWnd);
    Pages.AddItem(Page);
    Tabs->AddTab(*Page->GetText());

    // Enlarges the sheet if the new page doesn't fit into it.
    const FWindowRect Now = GetWindowRect(), PageArea = GetPageRect(), Needed = Page->GetClientRect();
    // Adds the space that the sheet needs around a page. If the sheet is 200 high, its page area
    // 140 and the page needs 180, the new height is 180 + 200 - 140 = 240.
    FNative::GetFrame(*this)->resize(Max(Now.XL, Needed.XL + Now.XL - PageArea.XL),
                                     Max(Now.YL, Needed.YL + Now.YL - PageArea.YL));
    // Places the new page even if the sheet's size didn't change. OnSize ignores its arguments.
    OnSize(0, 0, 0);
    ShowCurrent();
    unguard;
}

FWindowRect WPropertySheet::GetPageRect()
{
    const FWindowRect Rect = GetClientRect();
    const INT Top = GetNeededSize(*Tabs).YL;
    const INT Bottom = HideButton ? GetNeededSize(*HideButton).YL + 2 * Gap : 0;
    return {0, Top, Rect.XL, Rect.YL - Top - Bottom};
}

void WPropertySheet::OnSize(DWORD, INT, INT)
{
    if (!Tabs || !Tabs->hWnd)
        return;
    const FWindowRect Rect = GetClientRect(), Inner = GetPageRect();
    Tabs->MoveWindow(0, 0, Rect.XL, Inner.Y);
    for (WPropertyPage* Page : Pages)
        Page->MoveWindow(Inner.X, Inner.Y, Inner.XL, Inner.YL);
    if (HideButton)
        HideButton->MoveWindow(Rect.XL - ButtonXL - Gap, Inner.Y + Inner.YL + Gap, ButtonXL,
                               GetNeededSize(*HideButton).YL);
}

void WPropertySheet::OnKeyDown(INT Key)
{
    Key == WK_Escape ? OnClose() : CallDefaultProc();
}

// Hides the sheet instead of destroying it. A child sheet has no button and ignores the request.
void WPropertySheet::OnClose()
{
    if (HideButton)
        Hide();
}

void WPropertySheet::SetCurrent(INT Index)
{
    Tabs->SetCurrent(Index);
    // Needed because Tabs->SetCurrent blocks the signal that would lead to ShowCurrent.
    ShowCurrent();
}

INT WPropertySheet::GetCurrent()
{
    return Tabs->GetCurrent();
}

void WPropertySheet::ShowCurrent()
{
    for (INT i = 0; i < Pages.Num(); i++)
        Pages(i)->Show(i == GetCurrent());
}

void WPropertySheet::RefreshPages()
{
    for (WPropertyPage* Page : Pages)
        Page->Refresh();
}
