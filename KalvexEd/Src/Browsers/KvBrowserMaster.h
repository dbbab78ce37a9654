#pragma once
// The window that holds the docked browsers, one tab for each. It shows the menu and caption of the selected
// browser.

#include "KvBrowser.h"

class WBrowserMaster : public WBrowser
{
    KV_WINDOW_CLASS(WBrowserMaster, "Window")
public:
    explicit WBrowserMaster(WWindow* InOwner);
    void OpenBrowsers(); // at the editor's start: opens the browsers that were open in the last session

    void ShowBrowser(INT Index); // shows a docked or floating browser
    void SelectTab(INT Index);
    void RefreshBrowserTabs();                 // call this after a browser was docked, undocked or closed
    INT GetCurrent() const { return Current; } // the selected tab's browser (EBrowser), or INDEX_NONE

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
