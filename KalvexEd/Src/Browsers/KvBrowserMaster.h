#pragma once
// The window that holds the docked browsers, one tab for each. It shows the menu and caption of the selected
// browser.

#include "KvBrowser.h"

class WBrowserMaster : public WBrowser
{
    KV_WINDOW_CLASS(WBrowserMaster, "Window")
public:
    explicit WBrowserMaster(WWindow* InOwner);
    void OpenBrowsers(); // at the start: restores the browsers of the last session

    void ShowBrowser(INT Index); // shows a docked or floating browser
    void SelectTab(INT Index);
    void RefreshBrowserTabs();                 // call this after a browser was docked, undocked or closed
    INT GetCurrent() const { return Current; } // EBrowser of the selected tab; INDEX_NONE: no tabs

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
