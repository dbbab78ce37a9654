#include "KvBrowserCommands.h"
#include "Browsers/KvBrowsers.h"
#include "KvEditorFrame.h"
#include "KvFrameCommands.h"

static constexpr const TCHAR* BrowserNames[] = {TEXT("Mesh Browser"),  TEXT("Music Browser"),
                                                TEXT("Sound Browser"), TEXT("Actor Browser"),
                                                TEXT("Group Browser"), TEXT("Texture Browser")};

// Makes a browser anew, in the master or floating. The old one may have sent the command for it.
static void MakeBrowserAnew(INT Index, UBOOL bDocked, UBOOL bShow)
{
    WBrowser*& Browser = GBrowsers[Index];
    delete std::exchange(Browser, nullptr);
    Browser = MakeBrowser(Index, FName(BrowserNames[Index], NAMEFIND_AddNative),
                          bDocked ? static_cast<WWindow*>(GBrowserMaster) : GEditorFrame);
    if (!Browser)
        return;
    Browser->OpenWindow(bDocked);
    if (bShow)
        GBrowserMaster->ShowBrowser(Index);
}

static UBOOL IsBrowser(INT Index)
{
    return Index >= 0 && Index < INT(std::size(BrowserNames));
}

static void DockBrowser(INT)
{
    guard(WM_BROWSER_DOCK);
    if (const INT Index = WWindow::GetCommandValue(); IsBrowser(Index))
        MakeBrowserAnew(Index, 1, 1);
    unguard;
}

static void UndockBrowser(INT)
{
    guard(WM_BROWSER_UNDOCK);
    if (const INT Index = WWindow::GetCommandValue(); IsBrowser(Index))
        MakeBrowserAnew(Index, 0, 1);
    GBrowserMaster->RefreshBrowserTabs(INDEX_NONE);
    unguard;
}

// A window that is shown and hidden at once would keep the keys.
void OpenBrowsers()
{
    guard(OpenBrowsers);
    for (INT i = 0; i < INT(std::size(BrowserNames)); i++)
    {
        INT Docked = 0, Active = 0;
        GConfig->GetInt(BrowserNames[i], TEXT("Docked"), Docked, GetEditorIni());
        GConfig->GetInt(BrowserNames[i], TEXT("Active"), Active, GetEditorIni());
        MakeBrowserAnew(i, Docked != 0, Docked || Active);
    }
    unguard;
}

void ShowBrowser(INT Index)
{
    if (GBrowsers[Index])
        GBrowserMaster->ShowBrowser(Index);
}

template<INT Browser>
static void Show(INT)
{
    ShowBrowser(Browser);
}

static constexpr FFrameAction Actions[] = {
    {1980, DockBrowser}, {1981, UndockBrowser},
    {19001, Show<5>},    {19002, [](INT) { GBrowserMaster->Show(1); }},
    {19004, Show<3>},    {19006, Show<2>},
    {40262, Show<1>},    {40268, Show<0>},
    {40327, Show<4>},
};
static const FFrameTables Tables({}, Actions);
