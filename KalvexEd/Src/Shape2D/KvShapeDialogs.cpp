#include "KvShapeDialogs.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvControlIds.h"

enum EShapeDialog : INT
{
    IDDLG_Extrude = 120,
    IDDLG_Revolve = 121,
    IDDLG_ExtrudeToPoint = 19802,
    IDDLG_ExtrudeToBevel = 19803,
    IDDLG_CustomDetail = 19806,
};

static constexpr FDialogItem DepthItems[] = {
    {ITEM_GroupBox, 0, 5, 4, 80, 34, TEXT("Input")},
    {ITEM_Label, 0, 9, 20, 27, 8, TEXT("Depth :")},
    {ITEM_Edit, ID_ExtrudeDepth, 37, 18, 40, 12},
    {ITEM_Button, ID_Ok, 90, 7, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_Cancel, 90, 24, 50, 14, TEXT("Cancel")},
};
static constexpr FDialogItem BevelItems[] = {
    {ITEM_GroupBox, 0, 5, 4, 93, 47, TEXT("Input")},
    {ITEM_Label, 0, 8, 20, 42, 8, TEXT("Depth :")},
    {ITEM_Edit, ID_ExtrudeDepth, 51, 18, 40, 12},
    {ITEM_Label, 0, 8, 33, 42, 8, TEXT("Cap Height :")},
    {ITEM_Edit, ID_ExtrudeCapHeight, 51, 31, 40, 12},
    {ITEM_Button, ID_Ok, 101, 7, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_Cancel, 101, 24, 50, 14, TEXT("Cancel")},
};
static constexpr FDialogItem RevolveItems[] = {
    {ITEM_GroupBox, 0, 5, 4, 84, 46, TEXT("Sides")},
    {ITEM_Label, 0, 11, 20, 30, 8, TEXT("Per 360 :")},
    {ITEM_Edit, ID_RevolveSidesPer360, 43, 18, 40, 12},
    {ITEM_Label, 0, 11, 35, 30, 8, TEXT("Use :")},
    {ITEM_Edit, ID_RevolveSidesUsed, 43, 33, 40, 12},
    {ITEM_Button, ID_Ok, 92, 7, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_Cancel, 92, 24, 50, 14, TEXT("Cancel")},
};
static constexpr FDialogItem DetailItems[] = {
    {ITEM_Label, 0, 9, 16, 26, 8, TEXT("Value :")},
    {ITEM_Edit, ID_CurveDetail, 37, 14, 29, 12},
    {ITEM_Button, ID_Ok, 76, 7, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_Cancel, 76, 24, 50, 14, TEXT("Cancel")},
};
static constexpr FDialogTemplate Dialogs[] = {
    {IDDLG_Extrude, TEXT("Extrude"), TEXT("Extrude"), 145, 45, DepthItems},
    {IDDLG_ExtrudeToPoint, TEXT("ExtrudeToPoint"), TEXT("Extrude to Point"), 145, 45, DepthItems},
    {IDDLG_ExtrudeToBevel, TEXT("ExtrudeToBevel"), TEXT("Extrude to Bevel"), 153, 56, BevelItems},
    {IDDLG_Revolve, TEXT("Revolve"), TEXT("Revolve"), 146, 55, RevolveItems},
    {IDDLG_CustomDetail, TEXT("Detail Level"), TEXT("Detail Level"), 131, 44, DetailItems},
};
static const FProgramTables Tables({.Dialogs = Dialogs});

// ---- Base class of number dialogs --------------------------------------------------------------------------

WDlgNumbers::WDlgNumbers(const TCHAR* Name, INT InTemplateId, WWindow* InOwnerWindow,
                         std::vector<FNumber> InNumbers)
    : WDialog(Name, InTemplateId, InOwnerWindow)
    , Numbers(std::move(InNumbers))
{
}

void WDlgNumbers::OnInitDialog()
{
    guard(WDlgNumbers::OnInitDialog);
    WDialog::OnInitDialog();
    for (const FNumber& Number : Numbers)
        GetControl(Number.EditId)->SetText(*FString::Printf(TEXT("%d"), Number.Remembered));
    WEdit& First = GetItem<WEdit>(Numbers[0].EditId);
    First.SetSelection(0, -1); // selects the number, so that typing replaces it
    First.SetFocus();
    unguard;
}

void WDlgNumbers::OnOk()
{
    guard(WDlgNumbers::OnOk);
    for (const FNumber& Number : Numbers)
        Number.Value = appAtoi(*GetControl(Number.EditId)->GetText());
    if (!IsValid())
        return ShowError(TEXT("Invalid input."));
    for (const FNumber& Number : Numbers)
        Number.Remembered = Number.Value;
    EndDialogTrue();
    unguard;
}

// ---- Extrude, revolve and detail dialogs -------------------------------------------------------------------

static INT ExtrudeDepth = 256, PointDepth = 256, BevelDepth = 128, BevelCapHeight = 32, RevolveSides = 8,
           RevolveSidesUsed = 4;

WDlgExtrude::WDlgExtrude(WWindow* InOwnerWindow)
    : WDlgNumbers(TEXT("Extrude"), IDDLG_Extrude, InOwnerWindow, {{ID_ExtrudeDepth, Depth, ExtrudeDepth}})
{
}

WDlgExtrudeToPoint::WDlgExtrudeToPoint(WWindow* InOwnerWindow)
    : WDlgNumbers(TEXT("ExtrudeToPoint"), IDDLG_ExtrudeToPoint, InOwnerWindow,
                  {{ID_ExtrudeDepth, Depth, PointDepth}})
{
}

WDlgExtrudeToBevel::WDlgExtrudeToBevel(WWindow* InOwnerWindow)
    : WDlgNumbers(TEXT("ExtrudeToBevel"), IDDLG_ExtrudeToBevel, InOwnerWindow,
                  {{ID_ExtrudeDepth, Depth, BevelDepth}, {ID_ExtrudeCapHeight, CapHeight, BevelCapHeight}})
{
}

WDlgRevolve::WDlgRevolve(WWindow* InOwnerWindow)
    : WDlgNumbers(TEXT("Revolve"), IDDLG_Revolve, InOwnerWindow,
                  {{ID_RevolveSidesPer360, SidesPer360, RevolveSides},
                   {ID_RevolveSidesUsed, SidesUse, RevolveSidesUsed}})
{
}

WDlgCustomDetail::WDlgCustomDetail(WWindow* InOwnerWindow)
    : WDlgNumbers(TEXT("Detail Level"), IDDLG_CustomDetail, InOwnerWindow,
                  {{ID_CurveDetail, DetailValue, Proposed}})
{
}
