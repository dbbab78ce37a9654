#pragma once
// Property sheets: windows with several pages, between which the user changes by tabs.

#include "KvDialog.h"

class WPropertySheet;

// A page: a dialog made from a table, whose caption is shown on the tab. The page is created together with
// the sheet; OnShowWindow is called when the page becomes visible. Its controls notify the page.
class WINDOW_API WPropertyPage : public WDialog
{
    KV_WINDOW_CLASS(WPropertyPage, "Window")
public:
    WPropertyPage(FName InPersistentName, INT InTemplateId, WPropertySheet* InSheet);

    virtual void Refresh() {} // updates the controls after changes made elsewhere

    void OnClose() override; // passes Escape to the sheet

protected:
    WPropertySheet* const Sheet;

private:
    friend class WPropertySheet;
};

// A property sheet, as large as its largest page. The sheet doesn't own its pages, which must outlive it.
class WINDOW_API WPropertySheet : public WWindow
{
    KV_WINDOW_CLASS(WPropertySheet, "Window")
public:
    using WWindow::WWindow;

    // Both functions create the sheet hidden. OpenWindow makes a top-level window, which is only hidden when
    // the user closes it. OpenChildWindow puts the sheet into its owner, which must position and show it.
    void OpenWindow(const TCHAR* Title);
    void OpenChildWindow();

    // Adds a page with its tab. The first page is selected initially.
    void AddPage(WPropertyPage* Page, const FWindowTables* Module = FirstProgramTables);
    void SetCurrent(INT Index);
    INT GetCurrent();
    void RefreshPages();

    void OnCreate() override;
    void OnSize(DWORD Flags, INT NewX, INT NewY) override;
    void OnKeyDown(INT Key) override;
    void OnClose() override;
    void OnDestroy() override;

private:
    FWindowRect GetPageRect();
    void Hide() { Show(0); }
    void ShowCurrent();

    std::unique_ptr<WTabControl> Tabs;
    std::unique_ptr<WButton> HideButton;
    TArray<WPropertyPage*> Pages;
};
