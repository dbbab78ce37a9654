#pragma once
// Pages behind tabs.

#include "KvDialog.h"

class WPropertySheet;

// A page is a dialog from a table, whose caption is on the tab. It is made with the sheet, and OnShowWindow tells when it
// is seen. Its controls report to it, as in any dialog.
class WINDOW_API WPropertyPage : public WDialog
{
    KV_WINDOW_CLASS(WPropertyPage, "Window")
public:
    WPropertyPage(FName InPersistentName, INT InTemplateId, WPropertySheet* InSheet);

    virtual void Refresh() {} // shows what has changed elsewhere

    void OnClose() override; // Escape is meant for the sheet

protected:
    WPropertySheet* const Sheet;

private:
    friend class WPropertySheet;
};

// As large as its largest page. Whoever owns the pages keeps them as long as the sheet.
class WINDOW_API WPropertySheet : public WWindow
{
    KV_WINDOW_CLASS(WPropertySheet, "Window")
public:
    using WWindow::WWindow;

    // Opens it hidden: as a window whose button "&Hide" and X only hide it, or inside its owner, who places and shows it
    void OpenWindow(const TCHAR* Title);
    void OpenChildWindow();

    void AddPage(WPropertyPage* Page, const FWindowTables* Module = hInstance); // the first one is current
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
