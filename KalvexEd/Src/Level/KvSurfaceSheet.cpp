// The window with the properties of the selected surfaces: polygon flags, texture alignment, and lighting
// statistics. Each change is sent to the editor engine as a text command.

#include <algorithm>
#include <array>
#include "Base/KvTrim.h"
#include "Frame/KvEditorFrame.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvControlIds.h"
#include "Main/KvSheets.h"
#include "Main/KvToolWindow.h"

// ---- Polygon flags page ------------------------------------------------------------------------------------

struct FSurfaceFlag
{
    // The flag's bit in FBspSurf::PolyFlags, also used in the masks of the "POLY SET" command.
    DWORD Bit;
    // Id of the check box. It also determines the position on the page, see FlagItems.
    INT Id;
    const TCHAR* Text;
};
// The order of the rows does not matter for the layout, but WFlagsPage::Refresh uses the row index
// to match its counters with the flags. The 21 rows fill the three columns of seven completely.
static constexpr FSurfaceFlag Flags[] = {
    {PF_Invisible, ID_SurfaceInvisible, TEXT("Invisible")},
    {PF_Masked, ID_SurfaceMasked, TEXT("Masked")},
    {PF_Translucent, ID_SurfaceTranslucent, TEXT("Translucent")},
    {PF_ForceViewZone, ID_SurfaceForceViewZone, TEXT("Force View Zone")},
    {PF_Modulated, ID_SurfaceModulated, TEXT("Modulated")},
    {PF_FakeBackdrop, ID_SurfaceFakeBackdrop, TEXT("Fake Backdrop")},
    {PF_TwoSided, ID_SurfaceTwoSided, TEXT("Two Sided")},
    {PF_AutoUPan, ID_SurfaceUPan, TEXT("U-Pan")},
    {PF_AutoVPan, ID_SurfaceVPan, TEXT("V-Pan")},
    {PF_NoSmooth, ID_SurfaceNoSmooth, TEXT("No Smooth")},
    {PF_Mountable, ID_SurfaceSpecialPoly, TEXT("Special Poly")},
    {PF_SmallWavy, ID_SurfaceSmallWavy, TEXT("Small Wavy")},
    {PF_LowShadowDetail, ID_SurfaceLowShadowDetail, TEXT("Low Shadow Detail")},
    {PF_DirtyShadows, ID_SurfaceDirtyShadows, TEXT("Dirty Shadows")},
    {PF_BrightCorners, ID_SurfaceBrightCorners, TEXT("Bright Corners")},
    {PF_SpecialLit, ID_SurfaceSpecialLit, TEXT("Special Lit")},
    {PF_NoBoundsReject, ID_SurfaceNoBoundsReject, TEXT("No Bounds Reject")},
    {PF_Unlit, ID_SurfaceUnlit, TEXT("Unlit")},
    {PF_HighShadowDetail, ID_SurfaceHighShadowDetail, TEXT("High Shadow Detail")},
    {PF_Portal, ID_SurfacePortal, TEXT("Portal")},
    {PF_Mirror, ID_SurfaceMirror, TEXT("Mirror")},
};

// The check boxes of the polygon flags, in three columns. The numbers in EControl decide their order, and
// must have no gaps. If the columns are full, a new flag needs more Rows.
static constexpr auto FlagItems = []
{
    // FirstId must be the lowest id of all flags. The compiler evaluates this function, so an id
    // that lies below it or too far above it gives an index outside Items and stops the build. X
    // and XL hold the left edge and the width of each column.
    constexpr INT FirstId = ID_SurfaceMasked, Rows = 7, X[] = {7, 94, 191}, XL[] = {85, 95, 82};
    std::array<FDialogItem, std::size(Flags)> Items = {};
    for (const FSurfaceFlag& Flag : Flags)
    {
        // Fills one column from top to bottom before the next. For example, position 9 is in
        // column 1 (9 / 7) and row 2 (9 % 7), so its check box is at x = 94 and y = 7 + 2 * 16 =
        // 39.
        const INT Position = Flag.Id - FirstId, Column = Position / Rows;
        Items[Position] = {ITEM_CheckBox, Flag.Id, X[Column], 7 + Position % Rows * 16,
                           XL[Column],    12,      Flag.Text};
    }
    return Items;
}();

// Separates clicks on flags from other commands that reach the page, so that those do not send
// "POLY SET".
static UBOOL IsFlagCheckBox(INT Id)
{
    return std::any_of(std::begin(Flags), std::end(Flags),
                       [Id](const FSurfaceFlag& Flag) { return Flag.Id == Id; });
}

// Shows each polygon flag as a check box with three states, because the selected surfaces can
// differ. The page stores no flags itself: it reads them from the level and sends changes as a
// text command.
class WFlagsPage : public WPropertyPage
{
    KV_WINDOW_CLASS(WFlagsPage, "KalvexEd")
public:
    // 155 is the number of this page's template in Dialogs below, and the two must match.
    explicit WFlagsPage(WPropertySheet* InSheet) : WPropertyPage(NAME_None, 155, InSheet) {}

    // Counts for each flag how many selected surfaces have it, then sets the check boxes from
    // these counts. It needs a loaded level, which RefreshFlagsPage checks before the call.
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
        // With three selected surfaces, a count of 0 gives Off, 3 gives On, and 1 or 2 gives
        // Undecided. The test for 0 must come first: if nothing is selected, both numbers are 0,
        // and the boxes would otherwise all be checked.
        for (size_t i = 0; i < std::size(Flags); i++)
            GetItem<WCheckBox>(Flags[i].Id)
                .SetCheck(!Counts[i]              ? CHECK_Off
                          : Counts[i] == Selected ? CHECK_On
                                                  : CHECK_Undecided);
    }

    // Changes the selected surfaces after the user has clicked the check box of a polygon flag. The command
    // "POLY SET" contains the flags of all check boxes, not only of the clicked one. The others may be
    // outdated, for example after an undo, and would then change flags by mistake. So they are refreshed
    // before the command is sent.
    void OnCommand(INT Command) override
    {
        if (!GEditor || !IsFlagCheckBox(Command))
            return;
        WCheckBox& Box = GetItem<WCheckBox>(Command);
        // Read before Refresh, which sets every box from the level and so overwrites the user's
        // click. The state is put back afterwards.
        const INT State = Box.IsChecked();
        Refresh();
        Box.SetCheck(State);
        // A bit goes into Set or Clear or, for an undecided box, into neither. So a flag that only
        // some surfaces have stays as it is on each of them. For example, if Masked is on, Unlit
        // is undecided and the rest are off, Set has only the bit of Masked, and Clear has all
        // bits except those two.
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

// ---- Texture alignment page --------------------------------------------------------------------------------

static constexpr FDialogItem AlignmentItems[] = {
    {ITEM_GroupBox, 0, 5, 2, 150, 42, TEXT("Pan")},
    {ITEM_Label, 0, 10, 12, 12, 12, TEXT("U")},
    {ITEM_Button, ID_SurfacePanU1, 24, 12, 30, 12, TEXT("1")},
    {ITEM_Button, ID_SurfacePanU4, 56, 12, 30, 12, TEXT("4")},
    {ITEM_Button, ID_SurfacePanU16, 88, 12, 30, 12, TEXT("16")},
    {ITEM_Button, ID_SurfacePanU64, 120, 12, 30, 12, TEXT("64")},
    {ITEM_Label, 0, 10, 27, 12, 12, TEXT("V")},
    {ITEM_Button, ID_SurfacePanV1, 24, 27, 30, 12, TEXT("1")},
    {ITEM_Button, ID_SurfacePanV4, 56, 27, 30, 12, TEXT("4")},
    {ITEM_Button, ID_SurfacePanV16, 88, 27, 30, 12, TEXT("16")},
    {ITEM_Button, ID_SurfacePanV64, 120, 27, 30, 12, TEXT("64")},
    {ITEM_GroupBox, 0, 159, 2, 112, 42, TEXT("Rotation")},
    {ITEM_Button, ID_SurfaceTurn45, 164, 12, 50, 12, TEXT("45")},
    {ITEM_Button, ID_SurfaceTurn90, 216, 12, 50, 12, TEXT("90")},
    {ITEM_Button, ID_SurfaceFlipU, 164, 27, 50, 12, TEXT("Flip U")},
    {ITEM_Button, ID_SurfaceFlipV, 216, 27, 50, 12, TEXT("Flip V")},
    {ITEM_Label, 0, 7, 46, 264, 10, TEXT("Hold SHIFT to Pan/Rotate in the opposite direction.")},
    {ITEM_GroupBox, 0, 5, 58, 90, 65, TEXT("Alignment")},
    {ITEM_Button, ID_SurfaceAlignFloor, 10, 69, 80, 12, TEXT("Align to Floor")},
    {ITEM_Button, ID_SurfaceAlignWallDirection, 10, 82, 80, 12, TEXT("Wall Direction")},
    {ITEM_Button, ID_SurfaceAlignWallPanning, 10, 95, 80, 12, TEXT("Wall Pan")},
    {ITEM_Button, ID_SurfaceUnalign, 10, 108, 80, 12, TEXT("Unalign")},
    {ITEM_GroupBox, 0, 99, 58, 172, 65, TEXT("Scaling")},
    {ITEM_Label, 0, 105, 70, 42, 12, TEXT("Simple :")},
    {ITEM_ComboBox, ID_SurfaceScale, 149, 70, 66, 12},
    {ITEM_Button, ID_SurfaceApplyScale, 220, 70, 46, 12, TEXT("Apply")},
    {ITEM_Label, 0, 105, 87, 18, 12, TEXT("U :")},
    {ITEM_Edit, ID_SurfaceScaleU, 124, 87, 34, 12},
    {ITEM_Label, 0, 162, 87, 18, 12, TEXT("V :")},
    {ITEM_Edit, ID_SurfaceScaleV, 181, 87, 34, 12},
    {ITEM_Button, ID_SurfaceApplyScaleUV, 220, 87, 46, 12, TEXT("Apply")},
    {ITEM_CheckBox, ID_SurfaceScaleRelative, 105, 105, 100, 12, TEXT("&Relative?")},
};

// A button that moves the texture by a fixed distance along one axis.
struct FPanButton
{
    INT Id;
    const TCHAR* Axis;
    // Distance without a direction; OnCommand makes it negative while Shift is held.
    FLOAT Texels;
};
static constexpr FPanButton Pans[] = {
    {ID_SurfacePanU1, TEXT("U"), 1},   {ID_SurfacePanU4, TEXT("U"), 4},   {ID_SurfacePanU16, TEXT("U"), 16},
    {ID_SurfacePanU64, TEXT("U"), 64}, {ID_SurfacePanV1, TEXT("V"), 1},   {ID_SurfacePanV4, TEXT("V"), 4},
    {ID_SurfacePanV16, TEXT("V"), 16}, {ID_SurfacePanV64, TEXT("V"), 64},
};

// A button that rotates the texture, described by the cosine and sine of its angle.
struct FTurnButton
{
    INT Id;
    FLOAT Cos, Sin;
};
// The sine and the cosine of 45 degrees are equal, so one constant serves for both.
constexpr FLOAT Cos45 = 0.70710678f;
static constexpr FTurnButton Turns[] = {{ID_SurfaceTurn90, 0, 1}, {ID_SurfaceTurn45, Cos45, Cos45}};

// A button whose command is always the same text. Shift has no effect on these.
struct FCommandButton
{
    INT Id;
    const TCHAR* Command;
};
// A flip multiplies one axis by -1 and leaves the other at 1. The alignment texts are the same as
// those in KvTextCommands.cpp, so the buttons and the context menu do the same.
static constexpr FCommandButton CommandButtons[] = {
    {ID_SurfaceFlipU, TEXT("POLY TEXMULT UU=-1 VV=1")},
    {ID_SurfaceFlipV, TEXT("POLY TEXMULT UU=1 VV=-1")},
    {ID_SurfaceAlignFloor, TEXT("POLY TEXALIGN FLOOR")},
    {ID_SurfaceAlignWallDirection, TEXT("POLY TEXALIGN WALLDIR")},
    {ID_SurfaceAlignWallPanning, TEXT("POLY TEXALIGN WALLPAN")},
    {ID_SurfaceUnalign, TEXT("POLY TEXALIGN DEFAULT")},
};

// Returns the inverse of a typed texture scale (1 / scale) as text, because the editor engine's commands
// expect the inverse. Returns an empty text if the result is zero or infinite, as the texture would have no
// size then.
static FString GetInverse(const FString& Typed)
{
    constexpr INT MaxLength = 20;
    // Only the first 20 typed characters count. For example, "2.0" becomes "0.500000" and "0.25"
    // becomes "4.000000".
    const FString Text = FString::Printf(TEXT("%f"), 1 / appAtof(*appGetNumberText(Typed.Left(MaxLength))));
    // Tests the printed text, not the quotient, because %f keeps only six decimals. A scale of
    // 4000000 has the inverse 0.00000025, which is printed as "0.000000" and must be rejected,
    // although the quotient itself is not zero.
    const FLOAT Value = appAtof(*Text);
    return std::isfinite(Value) && Value ? Text : FString();
}

// Turns clicks into text commands with the help of the three tables above. A new button with a
// fixed command needs only rows in AlignmentItems and CommandButtons.
class WAlignmentPage : public WPropertyPage
{
    KV_WINDOW_CLASS(WAlignmentPage, "KalvexEd")
public:
    // Must match the number 154 in Dialogs.
    explicit WAlignmentPage(WPropertySheet* InSheet) : WPropertyPage(NAME_None, 154, InSheet) {}

    void OnInitDialog() override
    {
        WComboBox& List = GetItem<WComboBox>(ID_SurfaceScale);
        for (const TCHAR* Scale : {TEXT("0.0625"), TEXT("0.125"), TEXT("0.25"), TEXT("0.5"), TEXT("1.0"),
                                   TEXT("2.0"), TEXT("4.0"), TEXT("8.0"), TEXT("16.0")})
            List.AddString(Scale);
        // Starts without a chosen scale, so the list does not suggest that it shows the scale of
        // the selected surfaces.
        List.SetCurrent(INDEX_NONE);
    }

    void OnCommand(INT Command) override
    {
        // Here Command is the kind of event, and GetCommandValue returns the id of the control.
        // Changes of the edit fields or the list therefore send nothing until a button is clicked.
        if (Command != WC_Click)
            return;
        const INT Id = GetCommandValue();
        // Shift reverses only pans and turns, the two kinds of commands that use Sign.
        const FLOAT Sign = GetKeyFlags() & MOUSE_Shift ? -1.f : 1.f;
        for (const FPanButton& Row : Pans)
            if (Row.Id == Id)
                SendToEditor(*FString::Printf(TEXT("POLY TEXPAN %s=%f"), Row.Axis, Sign * Row.Texels));
        // The four values form a rotation matrix. The opposite angle has the same cosine and the
        // negative sine, so Sign is applied only to UV and VU. A click on "45" sends UU, VV and UV
        // as 0.707107 and VU as -0.707107; with Shift, UV and VU swap their signs.
        for (const FTurnButton& Row : Turns)
            if (Row.Id == Id)
                SendToEditor(*FString::Printf(TEXT("POLY TEXMULT UU=%f VV=%f UV=%f VU=%f"), Row.Cos, Row.Cos,
                                              Sign * Row.Sin, -Sign * Row.Sin));
        for (const FCommandButton& Row : CommandButtons)
            if (Row.Id == Id)
                SendToEditor(Row.Command);
        if (Id == ID_SurfaceApplyScaleUV)
            Scale(GetItem<WEdit>(ID_SurfaceScaleU).GetText(), GetItem<WEdit>(ID_SurfaceScaleV).GetText());
        // The text is read on each click, but only the condition after the semicolon decides
        // whether it is used. The simple scale applies the same value to both axes.
        if (const FString Text = GetItem<WComboBox>(ID_SurfaceScale).GetText(); Id == ID_SurfaceApplyScale)
            Scale(Text, Text);
    }

private:
    // Sends nothing unless both scales have a usable inverse, so one wrong field never changes
    // just the other axis. For example, U = 2 and V = 0.5 give UU=0.500000 and VV=2.000000.
    void Scale(const FString& U, const FString& V)
    {
        const FString UU = GetInverse(U), VV = GetInverse(V);
        // The space after RELATIVE separates it from UU, since the format has none between them.
        const TCHAR* Relative =
            GetItem<WCheckBox>(ID_SurfaceScaleRelative).IsChecked() ? TEXT("RELATIVE ") : TEXT("");
        if (UU && VV)
            SendToEditor(*FString::Printf(TEXT("POLY TEXSCALE %sUU=%s VV=%s"), Relative, *UU, *VV));
    }
};

// ---- Lighting statistics page ------------------------------------------------------------------------------

static constexpr FDialogItem StatsItems[] = {
    {ITEM_GroupBox, 0, 5, 2, 210, 60, TEXT("Lighting")},
    {ITEM_Label, 0, 12, 14, 50, 12, TEXT("Lights:")},
    {ITEM_Label, ID_SurfaceStatsLights, 64, 14, 140, 12},
    {ITEM_Label, 0, 12, 29, 50, 12, TEXT("Meshels :")},
    {ITEM_Label, ID_SurfaceStatsMeshels, 64, 29, 140, 12},
    {ITEM_Label, 0, 12, 44, 50, 12, TEXT("Mesh Size :")},
    {ITEM_Label, ID_SurfaceStatsMeshSize, 64, 44, 140, 12},
};

// Shows three numbers about the lighting. The editor engine computes them, and the page displays
// its answers unchanged, so they are only as recent as the last Refresh.
class WStatsPage : public WPropertyPage
{
    KV_WINDOW_CLASS(WStatsPage, "KalvexEd")
public:
    explicit WStatsPage(WPropertySheet* InSheet) : WPropertyPage(NAME_None, 19800, InSheet) {}

    void Refresh() override
    {
        GetControl(ID_SurfaceStatsLights)->SetText(*AskEditor(TEXT("POLYS"), TEXT("STATICLIGHTS")));
        GetControl(ID_SurfaceStatsMeshels)->SetText(*AskEditor(TEXT("POLYS"), TEXT("MESHELS")));
        GetControl(ID_SurfaceStatsMeshSize)->SetText(*AskEditor(TEXT("POLYS"), TEXT("MESHSIZE")));
    }
};

// The first number of each row is the one that the page's constructor passes to WPropertyPage. The
// size is the same for all three, as they share the area below the tabs.
static constexpr FDialogTemplate Dialogs[] = {
    {155, TEXT("SurfaceFlags"), TEXT("Flags"), 275, 125, FlagItems},
    {154, TEXT("SurfaceAlignment"), TEXT("Alignment"), 275, 125, AlignmentItems},
    {19800, TEXT("SurfaceStats"), TEXT("Stats"), 275, 125, StatsItems},
};
// Hands the templates over when the program starts, before a window with these pages is created.
static const FProgramTables Tables({.Dialogs = Dialogs});

// ---- Surface properties window -----------------------------------------------------------------------------

// The window with the properties of the selected surfaces. It has three tabs: polygon flags, alignment and
// statistics. Their contents are updated only while the window is visible.
class WSurfaceSheet : public SurfaceSheet
{
    KV_WINDOW_CLASS(WSurfaceSheet, "KalvexEd")
public:
    // The pages receive the sheet while it is still under construction. The window is opened
    // before the pages are added to it.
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

    // Skips the work while the window is hidden or no level is loaded. Callers need no checks of
    // their own except that the window object exists.
    void RefreshFlagsPage() override
    {
        if (IsShown && GEditor && GEditor->EditLevel)
            FlagsPage.Refresh();
    }
    // Also updates the caption and enables or disables the controls, so it must run after each
    // change of the selection, not only for the statistics.
    void RefreshStats() override
    {
        if (!IsShown || !GEditor || !GEditor->EditLevel)
            return;
        StatsPage.Refresh();
        RefreshCaption();
    }
    // Makes up for the updates that were skipped while the window was hidden. When it is being
    // hidden, IsShown stops both calls.
    void OnShowWindow(UBOOL) override
    {
        RefreshFlagsPage();
        RefreshStats();
    }

private:
    // The constructor adds the tabs in this order, and RefreshCaption goes through the same list,
    // so a new page must be added here.
    std::array<WPropertyPage*, 3> GetPages() { return {&FlagsPage, &AlignmentPage, &StatsPage}; }
    void RefreshCaption()
    {
        // The engine answers with text. A count of 0 disables the controls on all three pages,
        // since their commands would have no surface to change.
        const INT Count = appAtoi(*AskEditor(TEXT("POLYS"), TEXT("NUMSELECTED")));
        const FString Texture = AskEditor(TEXT("POLYS"), TEXT("TEXTURENAME"));
        for (WPropertyPage* Page : GetPages())
            for (WControl* Control : Page->Controls)
                Control->EnableWindow(Count != 0);
        // Both formats take the same three arguments and differ only in the plural. One surface
        // gives "1 Surface : Name", and four without a texture name give "4 Surfaces", because the
        // separator is then empty too.
        SetText(*FString::Printf(Count == 1 ? TEXT("%d Surface%s%s") : TEXT("%d Surfaces%s%s"), Count,
                                 Texture ? TEXT(" : ") : TEXT(""), *Texture));
    }

    // The pages are members, so they live exactly as long as the sheet, and GetPages can return
    // plain pointers to them.
    WFlagsPage FlagsPage;
    WAlignmentPage AlignmentPage;
    WStatsPage StatsPage;
};

// Connects the window class with its id, TOOL_SurfaceSheet, and with the global pointer
// GSurfaceSheet, through which the commands and reports of the main window reach it.
static const TToolWindow<WSurfaceSheet, GSurfaceSheet> Tool(TOOL_SurfaceSheet);
