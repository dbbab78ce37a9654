#pragma once
// A dialog that shows one page at a time, such as the game's menu.

#include <memory>
#include <vector>
#include "KvDialog.h"

class WFrontEndDialog;

// A page of the dialog. The table with the number InTemplateId in KvFrontEnd.cpp lists its controls. The
// localisation file "Startup" contains their texts.
class WINDOW_API WFrontEndPage : public WDialog
{
    KV_WINDOW_CLASS(WFrontEndPage, "Startup")
public:
    WFrontEndPage(FName InPersistentName, INT InTemplateId, WFrontEndDialog* InFrontEnd);

    virtual void OnPageActivated() {}
    virtual const TCHAR* GetOkText();     // text of the button that accepts the page; null hides it
    virtual const TCHAR* GetBackText();   // text of the button that returns to the previous page
    virtual const TCHAR* GetCancelText(); // text of the back button on the first page
    void OnOk() override {}               // called before the page is left with OK
    virtual void OnFinish() {}            // called after OK on the first page, before the dialog closes

    void OnKeyDown(INT Key) override;
    void OnClose() override; // closes the whole dialog

protected:
    WFrontEndDialog* const FrontEnd;

private:
    friend class WFrontEndDialog;
};

// A dialog that owns a stack of pages. Leaving a page returns to the previous one. Leaving the first page
// closes the dialog, with the result 1 after OK.
class WINDOW_API WFrontEndDialog : public WDialog
{
    KV_WINDOW_CLASS(WFrontEndDialog, "Window")
public:
    explicit WFrontEndDialog(FName InPersistentName, WWindow* InOwnerWindow = nullptr);

    WBitmapButton OkButton, BackButton;

    // The dialog's background: a picture, or if it is empty, a colour. Without UsesBackgroundColor, the colour is black.
    CBitmap Background;
    UBOOL UsesBackgroundColor = 0;
    DWORD BackgroundColor = 0;

    void Advance(WFrontEndPage* Page); // pushes a new page; may be called before the dialog runs
    void RefreshPage();                // updates titles and buttons from the current page
    void OnOk() override;
    virtual void OnBack(); // leaves the current page

    void OnInitDialog() override;
    void OnPaint() override;

private:
    void OpenPage();

    std::vector<std::unique_ptr<WFrontEndPage>> Pages; // open pages; only the last one is visible
};
