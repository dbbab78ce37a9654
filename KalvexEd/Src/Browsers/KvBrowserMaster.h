#pragma once
// The window that holds the docked browsers, one tab for each. Its menu and caption belong to the one whose tab is selected.

#include "KvBrowser.h"

class WBrowserMaster : public WBrowser
{
    KV_WINDOW_CLASS(WBrowserMaster, "Window")
public:
    explicit WBrowserMaster(WWindow* InOwner);
    void OpenBrowsers(); // at the start, as they stood

    void ShowBrowser(INT Index); // wherever it is
    void SelectTab(INT Index);
    void RefreshBrowserTabs();                 // once a browser has come or gone
    INT GetCurrent() const { return Current; } // whose tab is selected; INDEX_NONE: there is none

    void RefreshAll() override;
    void PositionChildControls() override;
    void UpdateMenu() override {}
    void OnCreate() override;
    void OnCommand(INT Command) override;

private:
    void OnBrowserTabSelChange();

    WTabControl BrowserTabs;
    INT Current = INDEX_NONE;
};
