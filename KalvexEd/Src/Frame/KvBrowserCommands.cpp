#include "KvBrowserCommands.h"
#include "Browsers/KvBrowserMaster.h"
#include "KvEditorFrame.h"
#include "KvFrameCommands.h"

// Replaces a browser by a new one, docked or floating. The old browser may be the sender of this command.
static void MakeBrowserAnew(UBOOL bDocked)
{
    const INT Index = WWindow::GetCommandValue();
    const FBrowserKind* Kind = FBrowserEntry::Find(Index);
    if (!Kind)
        return;
    WBrowser*& Browser = GBrowsers[Index];
    delete std::exchange(Browser, nullptr);
    Browser = Kind->Make(bDocked ? static_cast<WWindow*>(GBrowserMaster) : GEditorFrame);
    Browser->OpenWindow(bDocked);
    GBrowserMaster->RefreshBrowserTabs();
    GBrowserMaster->ShowBrowser(Index);
}

static void DockBrowser(INT)
{
    guard(WM_BROWSER_DOCK);
    MakeBrowserAnew(1);
    unguard;
}

static void UndockBrowser(INT)
{
    guard(WM_BROWSER_UNDOCK);
    MakeBrowserAnew(0);
    GBrowserMaster->RefreshBrowserTabs();
    unguard;
}

void OpenBrowsers()
{
    GBrowserMaster = new WBrowserMaster(GEditorFrame);
    GBrowserMaster->OpenBrowsers();
}

void ShowBrowser(INT Index)
{
    GBrowserMaster->ShowBrowser(Index);
}

template<EBrowser Browser>
static void Show(INT)
{
    ShowBrowser(Browser);
}

static void ShowMaster(INT)
{
    GBrowserMaster->Show(1);
    GBrowserMaster->BringWindowToTop();
}

static constexpr FFrameAction Actions[] = {
    {1980, DockBrowser},          {1981, UndockBrowser},        {19001, Show<BROWSER_Texture>},
    {19002, ShowMaster},          {19004, Show<BROWSER_Actor>}, {19006, Show<BROWSER_Sound>},
    {40262, Show<BROWSER_Music>}, {40268, Show<BROWSER_Mesh>},  {40327, Show<BROWSER_Group>},
};
static const FFrameTables Tables({}, Actions);
