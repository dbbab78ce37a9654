#include "KvBrowserMaster.h"
#include "Main/KvControlIds.h"

static const FBrowserKind Master = {
    .Index = INDEX_NONE, .Name = TEXT("Master Browser"), .Description = TEXT("Browsers")};

WBrowserMaster::WBrowserMaster(WWindow* InOwner)
    : WBrowser(Master, InOwner)
    , BrowserTabs(this, ID_BrowserTabs)
{
}

void WBrowserMaster::OnCreate()
{
    guard(WBrowserMaster::OnCreate);
    WBrowser::OnCreate();
    BrowserTabs.OpenWindow();
    BrowserTabs.SelectionChangeDelegate = FDelegate(this, &WBrowserMaster::OnBrowserTabSelChange);
    unguard;
}

void WBrowserMaster::PositionChildControls()
{
    constexpr INT TabHeight = 28;
    const FWindowRect Body = GetBody();
    BrowserTabs.MoveWindow(Body.X, Body.Y, Body.XL, TabHeight);
    for (WBrowser* Browser : GBrowsers)
        if (Browser && Browser->bDocked)
            Browser->MoveWindow(Body.X, Body.Y + TabHeight, Body.XL, Max(Body.YL - TabHeight, 0));
}

// ---- Browser tabs ------------------------------------------------------------------------------------------

void WBrowserMaster::RefreshBrowserTabs()
{
    guard(WBrowserMaster::RefreshBrowserTabs);
    BrowserTabs.Empty();
    for (const WBrowser* Browser : GBrowsers)
        if (Browser && Browser->bDocked)
            BrowserTabs.AddTab(Browser->Kind.Description, Browser->Kind.Index);
    PositionChildControls();
    const INT Kept = BrowserTabs.GetIndexFromlParam(Current);
    SelectTab(BrowserTabs.GetCount() ? BrowserTabs.GetlParam(Max(Kept, 0)) : INDEX_NONE);
    unguard;
}

// Shows the browser of the selected tab, and hides the other docked browsers, so that they aren't drawn.
void WBrowserMaster::SelectTab(INT Index)
{
    guard(WBrowserMaster::SelectTab);
    Current = Index;
    BrowserTabs.SetCurrent(BrowserTabs.GetIndexFromlParam(Index));
    for (WBrowser* Browser : GBrowsers)
        if (Browser && Browser->bDocked)
            Browser->Show(Browser->Kind.Index == Index);
    const INT MenuID = Index == INDEX_NONE ? 0 : GBrowsers[Index]->Kind.MenuID;
    SetMenu(MenuID ? std::make_unique<FMenu>(MenuID) : nullptr);
    if (Index == INDEX_NONE)
        return SetCaption();
    GBrowsers[Index]->UpdateMenu();
    GBrowsers[Index]->SetCaption();
    unguard;
}

void WBrowserMaster::OnBrowserTabSelChange()
{
    SelectTab(BrowserTabs.GetlParam(BrowserTabs.GetCurrent()));
}

// ---- Browser display and commands --------------------------------------------------------------------------

// Creates all browsers, and shows those that were open in the last session. The others aren't shown even
// briefly: a window that is shown and hidden at once would keep the keyboard focus.
void WBrowserMaster::OpenBrowsers()
{
    guard(WBrowserMaster::OpenBrowsers);
    const auto Get = [](const TCHAR* Section, const TCHAR* Key)
    {
        INT Value = 0;
        GConfig->GetInt(Section, Key, Value, GetEditorIni());
        return Value != 0;
    };
    const UBOOL WasActive = Get(Kind.Name, TEXT("Active"));
    OpenWindow(0);
    for (INT i = 0; i < INT(std::size(GBrowsers)); i++)
        if (const FBrowserKind* Each = FBrowserEntry::Find(i))
        {
            const UBOOL WasDocked = Get(Each->Name, TEXT("Docked")),
                        WasShown = Get(Each->Name, TEXT("Active"));
            GBrowsers[i] = Each->Make(WasDocked ? static_cast<WWindow*>(this) : OwnerWindow);
            GBrowsers[i]->OpenWindow(WasDocked);
            if (WasDocked && WasShown)
                Current = i;
            else if (WasShown)
                GBrowsers[i]->Show(1);
        }
    RefreshBrowserTabs();
    if (WasActive && BrowserTabs.GetCount())
        Show(1);
    unguard;
}

void WBrowserMaster::ShowBrowser(INT Index)
{
    guard(WBrowserMaster::ShowBrowser);
    WBrowser* Browser = GBrowsers[Index];
    if (!Browser)
        return;
    if (Browser->bDocked)
        SelectTab(Index);
    WWindow* Window = Browser->bDocked ? this : Browser;
    Window->Show(1);
    Window->BringWindowToTop();
    unguard;
}

void WBrowserMaster::RefreshAll()
{
    guard(WBrowserMaster::RefreshAll);
    for (WBrowser* Browser : GBrowsers)
        if (Browser)
            Browser->RefreshAll();
    unguard;
}

// Passes a menu command to the browser whose tab is selected. This window contains all docked browsers as
// tabs, and its menu is always that of the selected browser.
void WBrowserMaster::OnCommand(INT Command)
{
    if (Current != INDEX_NONE)
        SendCommand(GBrowsers[Current]->hWnd, Command);
}
