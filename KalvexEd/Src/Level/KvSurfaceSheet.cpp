// Properties of the selected surfaces: polygon flags, texture alignment, and lighting statistics. Each change
// is a command to the back-end.

#include <array>
#include "Frame/KvEditorFrame.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvSheets.h"
#include "Main/KvToolWindow.h"

// ---- Flags -------------------------------------------------------------------------------------------------

struct FSurfaceFlag
{
    DWORD Bit;
    INT Id;
    const TCHAR* Text;
};
static constexpr FSurfaceFlag Flags[] = {
    {PF_Invisible, 1056, TEXT("Invisible")},
    {PF_Masked, 1055, TEXT("Masked")},
    {PF_Translucent, 1068, TEXT("Translucent")},
    {PF_ForceViewZone, 1073, TEXT("Force View Zone")},
    {PF_Modulated, 1069, TEXT("Modulated")},
    {PF_FakeBackdrop, 1072, TEXT("Fake Backdrop")},
    {PF_TwoSided, 1057, TEXT("Two Sided")},
    {PF_AutoUPan, 1074, TEXT("U-Pan")},
    {PF_AutoVPan, 1075, TEXT("V-Pan")},
    {PF_NoSmooth, 1067, TEXT("No Smooth")},
    {PF_Mountable, 1070, TEXT("Special Poly")},
    {PF_SmallWavy, 1071, TEXT("Small Wavy")},
    {PF_LowShadowDetail, 1064, TEXT("Low Shadow Detail")},
    {PF_DirtyShadows, 1065, TEXT("Dirty Shadows")},
    {PF_BrightCorners, 1066, TEXT("Bright Corners")},
    {PF_SpecialLit, 1061, TEXT("Special Lit")},
    {PF_NoBoundsReject, 1060, TEXT("No Bounds Reject")},
    {PF_Unlit, 1062, TEXT("Unlit")},
    {PF_HighShadowDetail, 1063, TEXT("High Shadow Detail")},
    {PF_Portal, 1058, TEXT("Portal")},
    {PF_Mirror, 1059, TEXT("Mirror")},
};

// The check boxes in three columns, ordered by their numbers
static constexpr auto FlagItems = []
{
    constexpr INT FirstId = 1055, Rows = 7, X[] = {7, 94, 191}, XL[] = {85, 95, 82};
    std::array<FDialogItem, std::size(Flags)> Items = {};
    for (const FSurfaceFlag& Flag : Flags)
    {
        const INT Position = Flag.Id - FirstId, Column = Position / Rows;
        Items[Position] = {ITEM_CheckBox, Flag.Id, X[Column], 7 + Position % Rows * 16,
                           XL[Column],    12,      Flag.Text};
    }
    return Items;
}();

static INT FindFlag(INT Id)
{
    for (const FSurfaceFlag& Flag : Flags)
        if (Flag.Id == Id)
            return Flag.Id;
    return 0;
}

class WFlagsPage : public WPropertyPage
{
    KV_WINDOW_CLASS(WFlagsPage, "KalvexEd")
public:
    explicit WFlagsPage(WPropertySheet* InSheet) : WPropertyPage(NAME_None, 155, InSheet) {}

    void Refresh() override
    {
        INT Selected = 0, Counts[std::size(Flags)] = {};
        for (const FBspSurf& Surf : GEditor->EditLevel->Model->Surfs)
        {
            if (!(Surf.PolyFlags & PF_Selected))
                continue;
            Selected++;
            for (size_t i = 0; i < std::size(Flags); i++)
                Counts[i] += (Surf.PolyFlags & Flags[i].Bit) != 0;
        }
        for (size_t i = 0; i < std::size(Flags); i++)
            GetItem<WCheckBox>(Flags[i].Id)
                .SetCheck(!Counts[i]              ? CHECK_Off
                          : Counts[i] == Selected ? CHECK_On
                                                  : CHECK_Undecided);
    }

    // Refreshes the boxes first, because they may be outdated, for example after an undo. Then only the
    // clicked box changes, although the command contains all flags.
    void OnCommand(INT Command) override
    {
        if (!GEditor || !FindFlag(Command))
            return;
        WCheckBox& Box = GetItem<WCheckBox>(Command);
        const INT State = Box.IsChecked();
        Refresh();
        Box.SetCheck(State);
        DWORD Set = 0, Clear = 0;
        for (const FSurfaceFlag& Flag : Flags)
        {
            const INT Each = GetItem<WCheckBox>(Flag.Id).IsChecked();
            Set |= Each == CHECK_On ? Flag.Bit : 0;
            Clear |= Each == CHECK_Off ? Flag.Bit : 0;
        }
        SendToEditor(*FString::Printf(TEXT("POLY SET SETFLAGS=%d CLEARFLAGS=%d"), Set, Clear));
    }
};

// ---- Alignment ---------------------------------------------------------------------------------------------

enum EAlignmentItem : INT
{
    ID_ScaleList = 18000,
    ID_ScaleU = 1051,
    ID_ScaleV = 1052,
    ID_ApplyScale = 1053,
    ID_ApplySimple = 1054,
    ID_Relative = 1091,
};

static constexpr FDialogItem AlignmentItems[] = {
    {ITEM_GroupBox, 0, 5, 2, 150, 42, TEXT("Pan")},
    {ITEM_Label, 0, 10, 12, 12, 12, TEXT("U")},
    {ITEM_Button, 1038, 24, 12, 30, 12, TEXT("1")},
    {ITEM_Button, 1040, 56, 12, 30, 12, TEXT("4")},
    {ITEM_Button, 1041, 88, 12, 30, 12, TEXT("16")},
    {ITEM_Button, 1042, 120, 12, 30, 12, TEXT("64")},
    {ITEM_Label, 0, 10, 27, 12, 12, TEXT("V")},
    {ITEM_Button, 19000, 24, 27, 30, 12, TEXT("1")},
    {ITEM_Button, 19003, 56, 27, 30, 12, TEXT("4")},
    {ITEM_Button, 19005, 88, 27, 30, 12, TEXT("16")},
    {ITEM_Button, 19007, 120, 27, 30, 12, TEXT("64")},
    {ITEM_GroupBox, 0, 159, 2, 112, 42, TEXT("Rotation")},
    {ITEM_Button, 19500, 164, 12, 50, 12, TEXT("45")},
    {ITEM_Button, 1035, 216, 12, 50, 12, TEXT("90")},
    {ITEM_Button, 1036, 164, 27, 50, 12, TEXT("Flip U")},
    {ITEM_Button, 1037, 216, 27, 50, 12, TEXT("Flip V")},
    {ITEM_Label, 0, 7, 46, 264, 10, TEXT("Hold SHIFT to Pan/Rotate in the opposite direction.")},
    {ITEM_GroupBox, 0, 5, 58, 90, 65, TEXT("Alignment")},
    {ITEM_Button, 1039, 10, 69, 80, 12, TEXT("Align to Floor")},
    {ITEM_Button, 1047, 10, 82, 80, 12, TEXT("Wall Direction")},
    {ITEM_Button, 1048, 10, 95, 80, 12, TEXT("Wall Pan")},
    {ITEM_Button, 1049, 10, 108, 80, 12, TEXT("Unalign")},
    {ITEM_GroupBox, 0, 99, 58, 172, 65, TEXT("Scaling")},
    {ITEM_Label, 0, 105, 70, 42, 12, TEXT("Simple :")},
    {ITEM_ComboBox, ID_ScaleList, 149, 70, 66, 12},
    {ITEM_Button, ID_ApplySimple, 220, 70, 46, 12, TEXT("Apply")},
    {ITEM_Label, 0, 105, 87, 18, 12, TEXT("U :")},
    {ITEM_Edit, ID_ScaleU, 124, 87, 34, 12},
    {ITEM_Label, 0, 162, 87, 18, 12, TEXT("V :")},
    {ITEM_Edit, ID_ScaleV, 181, 87, 34, 12},
    {ITEM_Button, ID_ApplyScale, 220, 87, 46, 12, TEXT("Apply")},
    {ITEM_CheckBox, ID_Relative, 105, 105, 100, 12, TEXT("&Relative?")},
};

struct FPanButton
{
    INT Id;
    const TCHAR* Axis;
    FLOAT Texels;
};
static constexpr FPanButton Pans[] = {
    {1038, TEXT("U"), 1},  {1040, TEXT("U"), 4},  {1041, TEXT("U"), 16},  {1042, TEXT("U"), 64},
    {19000, TEXT("V"), 1}, {19003, TEXT("V"), 4}, {19005, TEXT("V"), 16}, {19007, TEXT("V"), 64},
};

struct FTurnButton
{
    INT Id;
    FLOAT Cos, Sin;
};
constexpr FLOAT HalfRoot = 0.70710678f;
static constexpr FTurnButton Turns[] = {{1035, 0, 1}, {19500, HalfRoot, HalfRoot}};

struct FTextButton
{
    INT Id;
    const TCHAR* Command;
};
static constexpr FTextButton Texts[] = {
    {1036, TEXT("POLY TEXMULT UU=-1 VV=1")}, {1037, TEXT("POLY TEXMULT UU=1 VV=-1")},
    {1039, TEXT("POLY TEXALIGN FLOOR")},     {1047, TEXT("POLY TEXALIGN WALLDIR")},
    {1048, TEXT("POLY TEXALIGN WALLPAN")},   {1049, TEXT("POLY TEXALIGN DEFAULT")},
};

// Returns 1 / the typed value as text, because the commands take the inverse scale. Returns an empty text if
// that is zero or infinite, which would give the texture no size.
static FString GetInverse(const FString& Typed)
{
    constexpr INT MaxLength = 20;
    const FString Text = FString::Printf(TEXT("%f"), 1 / appAtof(*Typed.Left(MaxLength)));
    const FLOAT Value = appAtof(*Text);
    return std::isfinite(Value) && Value ? Text : FString();
}

class WAlignmentPage : public WPropertyPage
{
    KV_WINDOW_CLASS(WAlignmentPage, "KalvexEd")
public:
    explicit WAlignmentPage(WPropertySheet* InSheet) : WPropertyPage(NAME_None, 154, InSheet) {}

    void OnInitDialog() override
    {
        WComboBox& List = GetItem<WComboBox>(ID_ScaleList);
        for (const TCHAR* Scale : {TEXT("0.0625"), TEXT("0.125"), TEXT("0.25"), TEXT("0.5"), TEXT("1.0"),
                                   TEXT("2.0"), TEXT("4.0"), TEXT("8.0"), TEXT("16.0")})
            List.AddString(Scale);
        List.SetCurrent(INDEX_NONE);
    }

    void OnCommand(INT Command) override
    {
        if (Command != WC_Click)
            return;
        const INT Id = GetCommandValue();
        const FLOAT Sign = GetKeyFlags() & MOUSE_Shift ? -1.f : 1.f;
        for (const FPanButton& Row : Pans)
            if (Row.Id == Id)
                SendToEditor(*FString::Printf(TEXT("POLY TEXPAN %s=%f"), Row.Axis, Sign * Row.Texels));
        for (const FTurnButton& Row : Turns)
            if (Row.Id == Id)
                SendToEditor(*FString::Printf(TEXT("POLY TEXMULT UU=%f VV=%f UV=%f VU=%f"), Row.Cos, Row.Cos,
                                              Sign * Row.Sin, -Sign * Row.Sin));
        for (const FTextButton& Row : Texts)
            if (Row.Id == Id)
                SendToEditor(Row.Command);
        if (Id == ID_ApplyScale)
            Scale(GetItem<WEdit>(ID_ScaleU).GetText(), GetItem<WEdit>(ID_ScaleV).GetText());
        if (const FString Text = GetItem<WComboBox>(ID_ScaleList).GetText(); Id == ID_ApplySimple)
            Scale(Text, Text);
    }

private:
    void Scale(const FString& U, const FString& V)
    {
        const FString UU = GetInverse(U), VV = GetInverse(V);
        const TCHAR* Relative = GetItem<WCheckBox>(ID_Relative).IsChecked() ? TEXT("RELATIVE ") : TEXT("");
        if (UU && VV)
            SendToEditor(*FString::Printf(TEXT("POLY TEXSCALE %sUU=%s VV=%s"), Relative, *UU, *VV));
    }
};

// ---- Statistics --------------------------------------------------------------------------------------------

static constexpr FDialogItem StatsItems[] = {
    {ITEM_GroupBox, 0, 5, 2, 210, 60, TEXT("Lighting")},
    {ITEM_Label, 0, 12, 14, 50, 12, TEXT("Lights:")},
    {ITEM_Label, 1166, 64, 14, 140, 12},
    {ITEM_Label, 0, 12, 29, 50, 12, TEXT("Meshels :")},
    {ITEM_Label, 1168, 64, 29, 140, 12},
    {ITEM_Label, 0, 12, 44, 50, 12, TEXT("Mesh Size :")},
    {ITEM_Label, 1169, 64, 44, 140, 12},
};

class WStatsPage : public WPropertyPage
{
    KV_WINDOW_CLASS(WStatsPage, "KalvexEd")
public:
    explicit WStatsPage(WPropertySheet* InSheet) : WPropertyPage(NAME_None, 19800, InSheet) {}

    void Refresh() override
    {
        GetControl(1166)->SetText(*AskEditor(TEXT("POLYS"), TEXT("STATICLIGHTS")));
        GetControl(1168)->SetText(*AskEditor(TEXT("POLYS"), TEXT("MESHELS")));
        GetControl(1169)->SetText(*AskEditor(TEXT("POLYS"), TEXT("MESHSIZE")));
    }
};

static constexpr FDialogTemplate Dialogs[] = {
    {155, TEXT("SurfaceFlags"), TEXT("Flags"), 275, 125, FlagItems},
    {154, TEXT("SurfaceAlignment"), TEXT("Alignment"), 275, 125, AlignmentItems},
    {19800, TEXT("SurfaceStats"), TEXT("Stats"), 275, 125, StatsItems},
};
static const FProgramTables Tables({.Dialogs = Dialogs});

// ---- The sheet ---------------------------------------------------------------------------------------------

// Doesn't refresh while it is hidden.
class WSurfaceSheet : public SurfaceSheet
{
    KV_WINDOW_CLASS(WSurfaceSheet, "KalvexEd")
public:
    explicit WSurfaceSheet(WWindow* InOwnerWindow)
        : SurfaceSheet(TEXT("SurfaceSheet"), InOwnerWindow)
        , FlagsPage(this)
        , AlignmentPage(this)
        , StatsPage(this)
    {
        OpenWindow(TEXT("Surface Properties"));
        for (WPropertyPage* Page : GetPages())
            AddPage(Page);
    }

    void RefreshFlagsPage() override
    {
        if (bShow && GEditor && GEditor->EditLevel)
            FlagsPage.Refresh();
    }
    void RefreshStats() override
    {
        if (!bShow || !GEditor || !GEditor->EditLevel)
            return;
        StatsPage.Refresh();
        RefreshCaption();
    }
    void OnShowWindow(UBOOL) override
    {
        RefreshFlagsPage();
        RefreshStats();
    }

private:
    std::array<WPropertyPage*, 3> GetPages() { return {&FlagsPage, &AlignmentPage, &StatsPage}; }
    void RefreshCaption()
    {
        const INT Count = appAtoi(*AskEditor(TEXT("POLYS"), TEXT("NUMSELECTED")));
        const FString Texture = AskEditor(TEXT("POLYS"), TEXT("TEXTURENAME"));
        for (WPropertyPage* Page : GetPages())
            for (WControl* Control : Page->Controls)
                Control->EnableWindow(Count != 0);
        SetText(*FString::Printf(Count == 1 ? TEXT("%d Surface%s%s") : TEXT("%d Surfaces%s%s"), Count,
                                 Texture ? TEXT(" : ") : TEXT(""), *Texture));
    }

    WFlagsPage FlagsPage;
    WAlignmentPage AlignmentPage;
    WStatsPage StatsPage;
};

static const FToolWindow Tool(
    TOOL_SurfaceSheet, [] { GSurfaceSheet = new WSurfaceSheet(GEditorFrame); },
    [] { delete std::exchange(GSurfaceSheet, nullptr); });
