/*
 * Searches the text of a rich edit control and selects what it finds. Searching forward first
 * copies the dialog's fields to GFindText and GFindMatchCase, then starts at the end of the
 * selection. Searching backward uses the values that are already stored. Closing only hides the
 * dialog, so Open can show it again with its fields as they were.
 */
#include "KvFindDialog.h"
#include "Main/KvControlIds.h"

FString GFindText;
UBOOL GFindMatchCase = 0;

static constexpr FDialogItem FindItems[] = {
    {ITEM_GroupBox, 0, 5, 5, 235, 60, TEXT("Input")},
    {ITEM_Label, 0, 12, 20, 40, 8, TEXT("Find :")},
    {ITEM_ComboBox, ID_FindText, 54, 18, 180, 12, TEXT(""), COMBO_Editable},
    {ITEM_Label, 0, 12, 40, 40, 8, TEXT("Replace With:"), CONTROL_Hidden},
    {ITEM_ComboBox, 1107, 54, 38, 180, 12, TEXT(""), DWORD(COMBO_Editable) | CONTROL_Hidden},
    {ITEM_GroupBox, 0, 5, 68, 235, 30, TEXT("Options")},
    {ITEM_CheckBox, ID_FindMatchCase, 12, 80, 100, 10, TEXT("&Match Case")},
    {ITEM_Button, ID_Find, 246, 7, 50, 14, TEXT("&Find"), CONTROL_Default},
    {ITEM_Button, ID_FindNext, 246, 22, 50, 14, TEXT("&Next")},
    {ITEM_Button, ID_FindPrevious, 246, 37, 50, 14, TEXT("&Prev")},
    {ITEM_Button, 1102, 246, 52, 50, 14, TEXT("&Replace"), CONTROL_Hidden},
    {ITEM_Button, 1103, 246, 67, 50, 14, TEXT("Replace &All"), CONTROL_Hidden},
    {ITEM_Button, ID_CloseDialog, 246, 82, 50, 14, TEXT("Close")},
};
// The number 166 must be the same as the one that the constructor passes to WDialog.
static constexpr FDialogTemplate Dialogs[] = {
    {166, TEXT("IDDIALOG_FINDREPLACE"), TEXT("Find"), 301, 105, FindItems}};
static const FProgramTables Tables({.Dialogs = Dialogs});

WDlgFindReplace::WDlgFindReplace(WWindow* InOwnerWindow, WRichEdit& InEdit)
    : WDialog(TEXT("Find/Replace"), 166, InOwnerWindow)
    , FindButton(this, ID_Find, FDelegate(this, &WDlgFindReplace::OnFind))
    , FindNextButton(this, ID_FindNext, FDelegate(this, &WDlgFindReplace::OnFindNext))
    , FindPrevButton(this, ID_FindPrevious, FDelegate(this, &WDlgFindReplace::OnFindPrev))
    , CloseButton(this, ID_CloseDialog, FDelegate(this, &WDlgFindReplace::OnCloseButton))
    , FindCombo(this, ID_FindText)
    , MatchCaseCheck(this, ID_FindMatchCase)
    , Edit(InEdit)
{
}

void WDlgFindReplace::OnInitDialog()
{
    MatchCaseCheck.SetCheck(GFindMatchCase);
}

void WDlgFindReplace::Open()
{
    Show(1);
    BringWindowToTop();
    FindCombo.SetFocus();
    FindCombo.SelectText();
}

void WDlgFindReplace::GetUserInput()
{
    GFindText = FindCombo.GetText();
    GFindMatchCase = MatchCaseCheck.IsChecked();
}

UBOOL WDlgFindReplace::FindText(INT From, INT To, FTextRange& Found)
{
    return Edit.FindText(*GFindText, From, To, GFindMatchCase, Found);
}

UBOOL WDlgFindReplace::FindNext()
{
    // Must come before FindText, which reads the globals and not the fields.
    GetUserInput();
    FTextRange Found;
    // Starting at the selection's end keeps the match that is selected now from being found again.
    if (!FindText(Edit.GetSelection().End, -1, Found))
        return 0;
    Edit.SetSelection(Found.Start, Found.End);
    return 1;
}

void WDlgFindReplace::OnFind()
{
    // After a failed search the dialog stays open, so that the user can change the text.
    if (FindNext())
        Show(0);
    else
        appMsgf(TEXT("Text not found"));
}

void WDlgFindReplace::OnFindNext()
{
    if (!FindNext())
        appMsgf(TEXT("End of text"));
}

// Searches forward from the start of the text, and selects the last match before the selection.
void WDlgFindReplace::OnFindPrev()
{
    const INT Start = Edit.GetSelection().Start;
    FTextRange Last = {}, Found = {};
    // Each search starts where the last match ended. With matches at 2-5, 10-13 and 20-23 and a
    // selection that starts at 20, it finds 2-5, then 10-13, then nothing before 20, so Last is
    // 10-13.
    while (FindText(Found.End, Start, Found))
        Last = Found;
    // A match that isn't empty ends at 1 or later, so 0 means that none was found.
    if (Last.End)
        Edit.SetSelection(Last.Start, Last.End);
    else
        appMsgf(TEXT("Beginning of text"));
}
