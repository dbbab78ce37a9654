#pragma once
// Property sheets: pages with tabs.

#include "KvDialog.h"

class WPropertySheet;

// A page: a dialog made from a table, whose caption is shown on the tab. It is created together with the
// sheet; OnShowWindow is called when it becomes visible. Its controls notify the page.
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

// A property sheet, as large as its largest page. The pages belong to somebody else and must outlive the
// sheet.
class WINDOW_API WPropertySheet : public WWindow
{
    KV_WINDOW_CLASS(WPropertySheet, "Window")
public:
    using WWindow::WWindow;

    // Creates the sheet hidden: either as a window of its own, which closing only hides, or inside of its
    // owner, which positions and shows it
    void OpenWindow(const TCHAR* Title);
    void OpenChildWindow();

    // the first page is selected initially
    void AddPage(WPropertyPage* Page, const FWindowTables* Module = hInstance);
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
