#pragma once
// The search dialog of the script editor.

#include "KvDialog.h"
#include "KvRichEdit.h"

// The last search, kept until the program ends
extern FString GFindText;
extern UBOOL GFindMatchCase;

// The dialog can search but not replace: the template's controls for replacing stay hidden.
class WDlgFindReplace : public WDialog
{
    KV_WINDOW_CLASS(WDlgFindReplace, "KalvexEd")
public:
    WDlgFindReplace(WWindow* InOwnerWindow, WRichEdit& InEdit); // InEdit must outlive the dialog

    void Open(); // selects the last search text, so that typing replaces it

    // Each function selects a match, or shows a message if there is none.
    void OnFind();     // the next match after the selection; then closes the dialog
    void OnFindNext(); // the next match after the selection
    void OnFindPrev(); // the last match before the selection, for the last searched text

    void OnInitDialog() override;
    void OnClose() override { Show(0); }

private:
    void GetUserInput();
    UBOOL FindText(INT From, INT To, FTextRange& Found);
    UBOOL FindNext();
    void OnCloseButton() { Show(0); }

    WButton FindButton, FindNextButton, FindPrevButton, CloseButton;
    WComboBox FindCombo;
    WCheckBox MatchCaseCheck;
    WRichEdit& Edit;
};
