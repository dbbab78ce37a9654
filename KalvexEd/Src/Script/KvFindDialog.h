#pragma once
// The search dialog of the script editor.

#include "KvDialog.h"
#include "KvRichEdit.h"

// The text of the last search, kept until the program ends
extern FString GFindText;
extern UBOOL GFindMatchCase;

// Searches for text, but can't replace it: the controls for replacing stay hidden.
class WDlgFindReplace : public WDialog
{
    KV_WINDOW_CLASS(WDlgFindReplace, "KalvexEd")
public:
    WDlgFindReplace(WWindow* InOwnerWindow, WRichEdit& InEdit); // InEdit must outlive the dialog

    void Open(); // selects the last search text, so that typing replaces it

    // Each of these functions selects a match in the searched text, or shows a message if there is none.
    void OnFind();     // selects the next match after the selection, then closes the dialog
    void OnFindNext(); // selects the next match after the selection
    void OnFindPrev(); // selects the last match before the selection, for the last searched text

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
