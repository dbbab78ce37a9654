#pragma once
// Property sheets: windows with several pages, between which the user changes by tabs.

#include "KvDialog.h"

class WPropertySheet;

// A page of a property sheet. The page is a dialog, whose controls are described in an FDialogTemplate. The
// dialog's caption is shown on the page's tab. AddPage creates the page with its controls, but the page
// becomes visible only when the user selects its tab. OnShowWindow is called then. The controls send their
// commands to the page, and not to the sheet.
class WINDOW_API WPropertyPage : public WDialog
{
    KV_WINDOW_CLASS(WPropertyPage, "Window")
public:
    WPropertyPage(FName InPersistentName, INT InTemplateId, WPropertySheet* InSheet);

    virtual void Refresh() {} // updates the controls after changes made elsewhere

    void OnClose() override; // closes the whole sheet, for example when the user presses Escape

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

    // Both functions create the sheet's window, which is hidden at first. OpenWindow makes a top-level
    // window. When the user closes this window, it is hidden again and not destroyed. OpenChildWindow puts
    // the sheet into its owner's window, and the owner must position and show it.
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
