/*
 * Adds the builder brush with polygon flags that the user picks by preset, by check box or by
 * both. Choosing a preset overwrites the check boxes and SpecialFlags. OnOk later reads the boxes
 * as they are then, so the user can adjust a preset before adding the brush. The bits of EBox link
 * the two tables, and the control ids link Boxes to the dialog template.
 */
#include "KvSpecialBrushDialog.h"
#include "Frame/KvEditorFrame.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvControlIds.h"
#include "Main/KvToolWindow.h"

constexpr INT IDDLG_AddSpecial = 161;

// ---- Flags, presets and dialog template --------------------------------------------------------------------

// Bits for the dialog's check boxes. Each preset combines the bits of the boxes that it checks.
enum EBox : DWORD
{
    BOX_Masked = 0x1,
    BOX_Transparent = 0x2,
    BOX_ZonePortal = 0x4,
    BOX_Invisible = 0x8,
    BOX_TwoSided = 0x10,
    BOX_Solid = 0x20,
    BOX_SemiSolid = 0x40,
    BOX_NonSolid = 0x80,
};
// Solid has no polygon flag, so its 0 adds nothing in OnOk. It still needs a row, because
// OnPrefabSelChange sets and clears the radio buttons through this table.
static constexpr struct
{
    INT Id;
    EBox Box;
    DWORD PolyFlags;
} Boxes[] = {
    {ID_SpecialMasked, BOX_Masked, PF_Masked},
    {ID_SpecialTransparent, BOX_Transparent, PF_Translucent},
    {ID_SpecialZonePortal, BOX_ZonePortal, PF_Portal},
    {ID_SpecialInvisible, BOX_Invisible, PF_Invisible},
    {ID_SpecialTwoSided, BOX_TwoSided, PF_TwoSided},
    {ID_SpecialSolid, BOX_Solid, 0},
    {ID_SpecialSemisolid, BOX_SemiSolid, PF_Semisolid},
    {ID_SpecialNonsolid, BOX_NonSolid, PF_NotSolid},
};

// Each preset needs exactly one of the three solidity bits, because the radio buttons are set one
// by one from them. Water, for example, is 0x2 | 0x4 | 0x80 = 0x86, which checks Transparent, Zone
// Portal and Non-Solid.
static constexpr struct
{
    const TCHAR* Name;
    DWORD Boxes;
    // These flags have no check box, so changing the boxes by hand doesn't remove them.
    DWORD SpecialFlags = 0;
} Presets[] = {
    {TEXT("Invisible Collision Hull"), BOX_Invisible | BOX_SemiSolid},
    {TEXT("Vexal Appear"), BOX_NonSolid, 0xA00040},
    {TEXT("Vexal Disapear"), BOX_NonSolid, 0x800040},
    {TEXT("Masked Decoration"), BOX_Masked | BOX_NonSolid},
    {TEXT("Masked Wall"), BOX_Masked | BOX_NonSolid},
    {TEXT("Regular Brush"), BOX_Solid},
    {TEXT("Semisolid Pillar"), BOX_SemiSolid},
    {TEXT("Transparent Window"), BOX_Transparent | BOX_NonSolid},
    {TEXT("Water"), BOX_Transparent | BOX_ZonePortal | BOX_NonSolid},
    {TEXT("Zone Portal"), BOX_ZonePortal | BOX_Invisible | BOX_NonSolid},
};

static constexpr FDialogItem Items[] = {
    {ITEM_Label, 0, 7, 9, 32, 8, TEXT("Prefabs :")},
    {ITEM_ComboBox, ID_SpecialPreset, 41, 7, 104, 12, TEXT(""), LIST_Sorted},
    {ITEM_GroupBox, 0, 7, 25, 70, 68, TEXT("Flags")},
    {ITEM_CheckBox, ID_SpecialMasked, 13, 36, 60, 10, TEXT("&Masked")},
    {ITEM_CheckBox, ID_SpecialTransparent, 13, 47, 60, 10, TEXT("&Transparent")},
    {ITEM_CheckBox, ID_SpecialZonePortal, 13, 58, 60, 10, TEXT("&Zone Portal")},
    {ITEM_CheckBox, ID_SpecialInvisible, 13, 69, 60, 10, TEXT("&Invisible")},
    {ITEM_CheckBox, ID_SpecialTwoSided, 13, 80, 60, 10, TEXT("&2 Sided")},
    {ITEM_GroupBox, 0, 82, 25, 63, 46, TEXT("Solidity")},
    {ITEM_CheckBox, ID_SpecialSolid, 88, 36, 54, 10, TEXT("&Solid"), CONTROL_Radio},
    {ITEM_CheckBox, ID_SpecialSemisolid, 88, 47, 54, 10, TEXT("&Semi-Solid"), CONTROL_Radio},
    {ITEM_CheckBox, ID_SpecialNonsolid, 88, 58, 54, 10, TEXT("&Non-Solid"), CONTROL_Radio},
    {ITEM_Button, ID_Ok, 152, 7, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_CloseDialog, 152, 24, 50, 14, TEXT("&Close")},
};
static constexpr FDialogTemplate Dialogs[] = {
    {IDDLG_AddSpecial, TEXT("Add Special"), TEXT("Add Special"), 209, 99, Items}};
static const FProgramTables Tables({.Dialogs = Dialogs});

static const TToolWindow<WDlgAddSpecial, GDlgAddSpecial> Tool(TOOL_AddSpecial);

// ---- Special brush dialog ----------------------------------------------------------------------------------

WDlgAddSpecial::WDlgAddSpecial(WWindow* InOwnerWindow)
    : WDialog(TEXT("Add Special"), IDDLG_AddSpecial, InOwnerWindow)
    , PrefabCombo(this, ID_SpecialPreset)
    , CloseButton(this, ID_CloseDialog, FDelegate(this, &WDlgAddSpecial::OnClose))
{
}

void WDlgAddSpecial::OnInitDialog()
{
    guard(WDlgAddSpecial::OnInitDialog);
    WDialog::OnInitDialog();
    for (const auto& Preset : Presets)
        PrefabCombo.AddString(Preset.Name);
    PrefabCombo.SelectionChangeDelegate = FDelegate(this, &WDlgAddSpecial::OnPrefabSelChange);
    PrefabCombo.SetCurrent(PrefabCombo.FindStringExact(TEXT("Masked Decoration")));
    // Brings the check boxes and SpecialFlags in line with the initial choice.
    OnPrefabSelChange();
    unguard;
}

void WDlgAddSpecial::OnPrefabSelChange()
{
    // Cleared before the early return, so that without a selection no flags of an earlier preset
    // remain.
    SpecialFlags = 0;
    const INT Current = PrefabCombo.GetCurrent();
    if (Current == INDEX_NONE)
        return;
    // Looks the preset up by name, because the combo box is sorted and its indices differ from
    // those of Presets: row 1 is "Masked Decoration", but Presets[1] is "Vexal Appear".
    const FString Name = PrefabCombo.GetString(Current);
    for (const auto& Preset : Presets)
        if (Name == Preset.Name)
        {
            // Visits the boxes that the preset doesn't use too, which clears what the previous
            // preset or the user had checked.
            for (const auto& Box : Boxes)
                GetItem<WCheckBox>(Box.Id).SetCheck((Preset.Boxes & Box.Box) != 0);
            SpecialFlags = Preset.SpecialFlags;
        }
}

void WDlgAddSpecial::OnOk()
{
    guard(WDlgAddSpecial::OnOk);
    DWORD Flags = SpecialFlags;
    for (const auto& Box : Boxes)
        if (GetItem<WCheckBox>(Box.Id).IsChecked() == CHECK_On)
            Flags |= Box.PolyFlags;
    // The cast keeps the bits and gives %d the signed type that it expects. 0xA00040 alone would
    // be sent as 10485824.
    SendToEditor(*FString::Printf(TEXT("BRUSH ADD FLAGS=%d"), INT(Flags)));
    unguard;
}
