#pragma once
// A dialog that shows one page at a time, such as the game's menu.

#include <memory>
#include <vector>
#include "KvDialog.h"

class WFrontEndDialog;

// A page is made from a template of this library, with the texts of package "Startup".
class WINDOW_API WFrontEndPage : public WDialog
{
    KV_WINDOW_CLASS(WFrontEndPage, "Startup")
public:
    WFrontEndPage(FName InPersistentName, INT InTemplateId, WFrontEndDialog* InFrontEnd);

    virtual void OnPageActivated() {}
    virtual const TCHAR* GetOkText();     // null: the page has no such button
    virtual const TCHAR* GetBackText();   // leads to the page before this one
    virtual const TCHAR* GetCancelText(); // on the first page, in its place: ends the dialog
    virtual void OnOk() {}                // before the page is left
    virtual void OnFinish() {}            // after OK on the first page, before the dialog ends

    void OnKeyDown(INT Key) override;
    void OnClose() override; // ends the whole dialog

protected:
    WFrontEndDialog* const FrontEnd;

private:
    friend class WFrontEndDialog;
};

// Owns its pages. Leaving one leads back to the one before it; leaving the first ends the dialog, with 1 after OK.
class WINDOW_API WFrontEndDialog : public WDialog
{
    KV_WINDOW_CLASS(WFrontEndDialog, "Window")
public:
    explicit WFrontEndDialog(FName InPersistentName, WWindow* InOwnerWindow = nullptr);

    WBitmapButton OkButton, BackButton;

    // What lies around the controls: a picture. If it is missing, black, or while bPaint a colour
    CBitmap Background;
    UBOOL bPaint = 0;
    DWORD PaintValue = 0;

    void Advance(WFrontEndPage* Page); // shows a new page, as soon as the dialog runs
    void RefreshPage();                // shows what the current one says of itself
    virtual void OnOk();
    virtual void OnBack(); // leaves the page

    void OnInitDialog() override;
    void OnPaint() override;

private:
    void OpenPage();

    std::vector<std::unique_ptr<WFrontEndPage>> Pages; // the last one is shown
};
