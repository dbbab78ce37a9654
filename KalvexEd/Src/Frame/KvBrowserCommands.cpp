/*
 * Handles the commands that show, dock and undock browsers. Docking doesn't move a window: the
 * browser is deleted and made again with another owner, in the same slot of GBrowsers.
 * OpenBrowsers has to run first, because the other functions use GBrowserMaster without a check.
 */
#include "KvBrowserCommands.h"
#include "Browsers/KvBrowserMaster.h"
#include "KvEditorFrame.h"
#include "KvFrameCommands.h"
#include "Main/KvCommandIds.h"

// Replaces a browser by a new one, which is docked or floating. Deletes the old browser, even if that has
// sent this command.
static void RecreateBrowser(UBOOL IsDocked)
{
    const INT Index = WWindow::GetCommandValue();
    const FBrowserKind* Kind = FBrowserEntry::Find(Index);
    // An unknown index ends here, before GBrowsers is accessed.
    if (!Kind)
        return;
    WBrowser*& Browser = GBrowsers[Index];
    // Empties the slot before the destructor runs, so that code called during the deletion finds
    // null there instead of a dying browser.
    delete std::exchange(Browser, nullptr);
    Browser = Kind->Make(IsDocked ? static_cast<WWindow*>(GBrowserMaster) : GEditorFrame);
    Browser->OpenWindow(IsDocked);
    GBrowserMaster->RefreshBrowserTabs();
    GBrowserMaster->ShowBrowser(Index);
}

static void DockBrowser(INT)
{
    guard(WM_BROWSER_DOCK);
    RecreateBrowser(1);
    unguard;
}

static void UndockBrowser(INT)
{
    guard(WM_BROWSER_UNDOCK);
    RecreateBrowser(0);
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

// The browser is a template argument because a handler in the table receives only an INT.
template<EBrowser Browser>
static void Show(INT)
{
    ShowBrowser(Browser);
}

static void ShowMaster(INT)
{
    ShowInFront(*GBrowserMaster);
}

static constexpr FFrameAction Actions[] = {
    {CMD_DockBrowser, DockBrowser},
    {CMD_UndockBrowser, UndockBrowser},
    {CMD_ShowTextureBrowser, Show<BROWSER_Texture>},
    {CMD_ShowMasterBrowser, ShowMaster},
    {CMD_ShowActorBrowser, Show<BROWSER_Actor>},
    {CMD_ShowSoundBrowser, Show<BROWSER_Sound>},
    {CMD_ShowMusicBrowser, Show<BROWSER_Music>},
    {CMD_ShowMeshBrowser, Show<BROWSER_Mesh>},
    {CMD_ShowGroupBrowser, Show<BROWSER_Group>},
};
static const FFrameTables Tables({}, Actions);
