#pragma once
// The script editor's dialog that finds a text.

#include "KvDialog.h"
#include "KvRichEdit.h"

// What was searched last, until the program ends
extern FString GFindText;
extern UBOOL GFindMatchCase;

// Finds and never replaces: that half of it stays hidden.
class WDlgFindReplace : public WDialog
{
    KV_WINDOW_CLASS(WDlgFindReplace, "KalvexEd")
public:
    WDlgFindReplace(WWindow* InOwnerWindow, WRichEdit& InEdit); // which must live as long

    void Open(); // with its text selected: a new word replaces the one that was searched before

    // Each tells the user if there is no further place.
    void OnFind();     // and closes the dialog
    void OnFindNext(); // behind what is selected
    void OnFindPrev(); // before it, what was searched last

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
