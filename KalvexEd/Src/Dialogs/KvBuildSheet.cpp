// Chooses what a build of the level does, and shows the level's statistics.

#include "Frame/KvEditorFrame.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvControlIds.h"
#include "Main/KvSheets.h"
#include "Main/KvToolWindow.h"

// ---- Build options page ------------------------------------------------------------------------------------

static constexpr FDialogItem OptionsItems[] = {
    {ITEM_GroupBox, 0, 5, 2, 262, 34},
    {ITEM_CheckBox, ID_BuildGeometry, 12, 8, 150, 10, TEXT("&Geometry")},
    {ITEM_CheckBox, ID_BuildVisibleOnly, 20, 21, 200, 10, TEXT("&Only Rebuild Visible Actors?")},
    {ITEM_GroupBox, 0, 5, 38, 262, 137},
    {ITEM_CheckBox, ID_BuildBsp, 12, 44, 150, 10, TEXT("&BSP")},
    {ITEM_GroupBox, ID_BspOptimization, 12, 56, 248, 28, TEXT("Optimization")},
    {ITEM_CheckBox, ID_BspLame, 24, 69, 60, 10, TEXT("&Lame"), CONTROL_Radio},
    {ITEM_CheckBox, ID_BspGood, 98, 69, 60, 10, TEXT("&Good"), CONTROL_Radio},
    {ITEM_CheckBox, ID_BspOptimal, 172, 69, 60, 10, TEXT("&Optimal"), CONTROL_Radio},
    {ITEM_CheckBox, ID_BspOptimizeGeometry, 24, 87, 200, 10, TEXT("&Optimize Geometry")},
    {ITEM_CheckBox, ID_BspZones, 24, 99, 200, 10, TEXT("&Build Visibility Zones")},
    {ITEM_Label, ID_BspMinimizeCuts, 16, 113, 80, 9, TEXT("Minimize Cuts")},
    {ITEM_Label, ID_BspBalanceText, 116, 113, 40, 9, TEXT("15"), CONTROL_Centred},
    {ITEM_Label, ID_BspBalanceTree, 198, 113, 62, 9, TEXT("Balance Tree")},
    {ITEM_TrackBar, ID_BspBalance, 12, 123, 248, 16},
    {ITEM_Label, 1132, 16, 143, 80, 9, TEXT("Ignore Portals")},
    {ITEM_Label, ID_BspPortalBiasText, 116, 143, 40, 9, TEXT("70"), CONTROL_Centred},
    {ITEM_Label, 1133, 198, 143, 62, 9, TEXT("Portals Cut All")},
    {ITEM_TrackBar, ID_BspPortalBias, 12, 153, 248, 16},
    {ITEM_GroupBox, 0, 5, 177, 262, 34},
    {ITEM_CheckBox, ID_BuildLighting, 12, 183, 150, 10, TEXT("&Lighting")},
    {ITEM_CheckBox, ID_BuildSelectedOnly, 20, 196, 245, 10,
     TEXT("&Apply selected lights/lights in selected zone descriptors only")},
    {ITEM_GroupBox, 0, 5, 213, 262, 24},
    {ITEM_CheckBox, ID_BuildPaths, 12, 221, 80, 10, TEXT("&Define Paths")},
    {ITEM_Button, ID_BuildNewPaths, 140, 219, 120, 14, TEXT("&Create New Path Network")},
    {ITEM_Button, ID_Build, 217, 244, 50, 14, TEXT("&Build"), CONTROL_Default},
};

// A control of the build options that is enabled only while the check box Box is checked
struct FControlDependency
{
    INT Box, Control;
};
// A box may own several rows: a click on ID_BuildBsp matches ten of them, a click on
// ID_BuildLighting one. A control without a row keeps its state whichever box is clicked, so a new
// option that depends on a box needs its own row here.
static constexpr FControlDependency Dependencies[] = {
    {ID_BuildGeometry, ID_BuildVisibleOnly},
    {ID_BuildBsp, ID_BspOptimization},
    {ID_BuildBsp, ID_BspLame},
    {ID_BuildBsp, ID_BspGood},
    {ID_BuildBsp, ID_BspOptimal},
    {ID_BuildBsp, ID_BspOptimizeGeometry},
    {ID_BuildBsp, ID_BspZones},
    {ID_BuildBsp, ID_BspBalance},
    {ID_BuildBsp, ID_BspMinimizeCuts},
    {ID_BuildBsp, ID_BspBalanceTree},
    {ID_BuildBsp, ID_BspBalanceText},
    {ID_BuildLighting, ID_BuildSelectedOnly},
};

static constexpr const TCHAR* NewPathsQuestion = TEXT(
    "This command will erase all existing pathnodes and attempt to create a pathnode network on its own.  ")
    TEXT("Are you sure this is what you want to do?\n\nNOTE : This process can take a VERY long time.");

// Sends the command only if the user answers yes. It is a different command from PathsCommand:
// "PATHS BUILD" makes a new network at once, while "PATHS DEFINE" runs as a part of a build.
static void CreatePaths()
{
    if (GDesktop->MessageBox(NewPathsQuestion, TEXT("Build Paths"), MESSAGEBOX_YesNo))
        SendToEditor(TEXT("PATHS BUILD"));
}

// Keeps the build options nowhere but in its controls. The commands are put together from the
// controls at the moment the sheet asks for them, so there is no second copy that could go stale.
class WBuildOptionsPage : public WPropertyPage
{
    KV_WINDOW_CLASS(WBuildOptionsPage, "KalvexEd")
public:
    explicit WBuildOptionsPage(WPropertySheet* InSheet) : WPropertyPage(NAME_None, 168, InSheet) {}

    void OnInitDialog() override
    {
        // The three boxes that own rows in Dependencies start checked, and no item of the template
        // is disabled, so the page opens in a state that agrees with the table without applying it
        // here.
        for (const INT Id : {ID_BuildGeometry, ID_BuildBsp, ID_BuildLighting, ID_BuildPaths, ID_BspOptimal,
                             ID_BspOptimizeGeometry, ID_BspZones})
            GetItem<WCheckBox>(Id).SetCheck(CHECK_On);
        // The start positions repeat the texts "15" and "70" in OptionsItems. Change both
        // together, because the labels are rewritten only when a bar reports a change.
        SetUpBar(ID_BspBalance, 10, 15);
        SetUpBar(ID_BspPortalBias, 5, 70);
    }

    // Handles two kinds of command: a check box arrives under its own id, while a button arrives
    // as WC_Click and its id has to be fetched with GetCommandValue.
    void OnCommand(INT Command) override
    {
        // Reads the box after the click, so the controls follow its new state. If Command is
        // ID_BuildGeometry, only the first row matches, and ID_BuildVisibleOnly becomes enabled or
        // disabled with it.
        for (const FControlDependency& Row : Dependencies)
            if (Row.Box == Command)
                GetControl(Row.Control)->EnableWindow(IsChecked(Command));
        if (Command != WC_Click)
            return;
        // The page goes through the global sheet because the sheet runs the commands and
        // afterwards updates the other page.
        if (GetCommandValue() == ID_Build)
            GBuildSheet->Build();
        if (GetCommandValue() == ID_BuildNewPaths)
            CreatePaths();
    }

    // The text command for each part of a build, which the editor engine runs
    static constexpr const TCHAR* PathsCommand = TEXT("PATHS DEFINE");
    FString GetGeometryCommand()
    {
        return FString::Printf(TEXT("MAP REBUILD VISIBLEONLY=%d"), IsChecked(ID_BuildVisibleOnly));
    }
    // The visible-only box sits in the geometry group but limits the lighting as well. It is read
    // whether or not it is enabled, so with only that box checked the result is "LIGHT APPLY
    // SELECTED=0 VISIBLEONLY=1".
    FString GetLightingCommand()
    {
        return FString::Printf(TEXT("LIGHT APPLY SELECTED=%d VISIBLEONLY=%d"),
                               IsChecked(ID_BuildSelectedOnly), IsChecked(ID_BuildVisibleOnly));
    }

    // Returns the text commands for all parts of the build that the user has checked, in build order. The
    // editor engine runs them.
    TArray<FString> GetCommands()
    {
        // The start settings give four lines: "MAP REBUILD VISIBLEONLY=0", "BSP REBUILD OPTIMAL
        // OPTGEOM ZONES BALANCE=15 PORTALBIAS=70", "LIGHT APPLY SELECTED=0 VISIBLEONLY=0" and
        // "PATHS DEFINE". With no part checked the array is empty, and the build runs no command.
        TArray<FString> Lines;
        if (IsChecked(ID_BuildGeometry))
            Lines.AddItem(GetGeometryCommand());
        if (IsChecked(ID_BuildBsp))
            Lines.AddItem(GetBspCommand());
        if (IsChecked(ID_BuildLighting))
            Lines.AddItem(GetLightingCommand());
        if (IsChecked(ID_BuildPaths))
            Lines.AddItem(PathsCommand);
        return Lines;
    }

private:
    // The comparison reduces the check state to 0 or 1, which the "%d" fields of the commands rely
    // on.
    UBOOL IsChecked(INT Id) { return GetItem<WCheckBox>(Id).IsChecked() == CHECK_On; }

    // Sets the range before the position, so that the position is placed within its final bounds.
    // Steps only spaces the tick marks. The delegate comes last, so that placing the bar here
    // can't call ShowPositions.
    void SetUpBar(INT Id, INT Steps, INT Pos)
    {
        WTrackBar& Bar = GetItem<WTrackBar>(Id);
        Bar.SetRange(0, 100);
        Bar.SetTicFreq(Steps);
        Bar.SetPos(Pos);
        Bar.ChangeDelegate = FDelegate(this, &WBuildOptionsPage::ShowPositions);
    }
    // Both bars share this handler, and it isn't told which of them moved, so it rewrites both
    // labels.
    void ShowPositions()
    {
        GetControl(ID_BspBalanceText)->SetText(*FString::Printf(TEXT("%d"), GetPos(ID_BspBalance)));
        GetControl(ID_BspPortalBiasText)->SetText(*FString::Printf(TEXT("%d"), GetPos(ID_BspPortalBias)));
    }
    INT GetPos(INT Id) { return GetItem<WTrackBar>(Id).GetPos(); }

    FString GetBspCommand()
    {
        // Each word brings its own leading space, so the words can be appended to the line without
        // a separator. They appear in the order of this table.
        static constexpr std::pair<INT, const TCHAR*> Words[] = {{ID_BspLame, TEXT(" LAME")},
                                                                 {ID_BspGood, TEXT(" GOOD")},
                                                                 {ID_BspOptimal, TEXT(" OPTIMAL")},
                                                                 {ID_BspOptimizeGeometry, TEXT(" OPTGEOM")},
                                                                 {ID_BspZones, TEXT(" ZONES")}};
        FString Line = TEXT("BSP REBUILD");
        for (const auto& [Id, Word] : Words)
            if (IsChecked(Id))
                Line += Word;
        return Line + FString::Printf(TEXT(" BALANCE=%d PORTALBIAS=%d"), GetPos(ID_BspBalance),
                                      GetPos(ID_BspPortalBias));
    }
};

// ---- Level statistics page ---------------------------------------------------------------------------------

static constexpr FDialogItem StatsItems[] = {
    {ITEM_GroupBox, 0, 5, 2, 262, 46, TEXT("Geometry")},
    {ITEM_Label, 0, 12, 14, 60, 12, TEXT("Brushes :")},
    {ITEM_Label, ID_StatsBrushes, 76, 14, 170, 12},
    {ITEM_Label, 0, 12, 29, 60, 12, TEXT("Zones :")},
    {ITEM_Label, ID_StatsZones, 76, 29, 170, 12},
    {ITEM_GroupBox, 0, 5, 52, 262, 91, TEXT("BSP")},
    {ITEM_Label, 0, 12, 64, 60, 12, TEXT("Polys :")},
    {ITEM_Label, ID_StatsPolys, 76, 64, 170, 12},
    {ITEM_Label, 0, 12, 79, 60, 12, TEXT("Nodes :")},
    {ITEM_Label, ID_StatsNodes, 76, 79, 170, 12},
    {ITEM_Label, 0, 12, 94, 60, 12, TEXT("Ratio :")},
    {ITEM_Label, ID_StatsRatio, 76, 94, 170, 12},
    {ITEM_Label, 0, 12, 109, 60, 12, TEXT("Max Depth :")},
    {ITEM_Label, ID_StatsMaxDepth, 76, 109, 170, 12},
    {ITEM_Label, 0, 12, 124, 60, 12, TEXT("Avg Depth :")},
    {ITEM_Label, ID_StatsAverageDepth, 76, 124, 170, 12},
    {ITEM_GroupBox, 0, 5, 147, 262, 31, TEXT("Lighting")},
    {ITEM_Label, 0, 12, 159, 60, 12, TEXT("Lights :")},
    {ITEM_Label, ID_StatsLights, 76, 159, 170, 12},
    {ITEM_GroupBox, 0, 5, 182, 262, 31, TEXT("Paths")},
    {ITEM_Button, ID_StatsRefresh, 163, 244, 50, 14, TEXT("&Refresh")},
    {ITEM_Button, ID_Build, 217, 244, 50, 14, TEXT("&Build")},
};

// One question to the editor and the label that shows its answer. The ratio has no row, because
// Refresh computes it from two of the answers.
struct FStatistic
{
    INT Id;
    const TCHAR *Topic, *Item;
};
static constexpr FStatistic Statistics[] = {
    {ID_StatsBrushes, TEXT("MAP"), TEXT("BRUSHES")},   {ID_StatsZones, TEXT("MAP"), TEXT("ZONES")},
    {ID_StatsPolys, TEXT("BSP"), TEXT("POLYS")},       {ID_StatsNodes, TEXT("BSP"), TEXT("NODES")},
    {ID_StatsMaxDepth, TEXT("BSP"), TEXT("MAXDEPTH")}, {ID_StatsAverageDepth, TEXT("BSP"), TEXT("AVGDEPTH")},
    {ID_StatsLights, TEXT("LIGHT"), TEXT("COUNT")},
};

class WBuildStatsPage : public WPropertyPage
{
    KV_WINDOW_CLASS(WBuildStatsPage, "KalvexEd")
public:
    explicit WBuildStatsPage(WPropertySheet* InSheet) : WPropertyPage(NAME_None, 169, InSheet) {}

    void Refresh() override
    {
        // Without an open level there is nothing to ask about, and the labels keep their texts.
        if (!GEditor || !GEditor->EditLevel)
            return;
        for (const FStatistic& Row : Statistics)
            GetControl(Row.Id)->SetText(*AskEditor(Row.Topic, Row.Item));
        // Reads the two counts back from their labels, so this has to come after the loop that
        // fills them.
        const INT Polys = appAtoi(*GetControl(ID_StatsPolys)->GetText()),
                  Nodes = appAtoi(*GetControl(ID_StatsNodes)->GetText());
        // The test for zero avoids a division by zero, and the casts avoid an integer division:
        // 200 polys and 300 nodes give "1.50:1", not 1.
        const FString Ratio =
            Polys ? FString::Printf(TEXT("%1.2f:1"), FLOAT(Nodes) / FLOAT(Polys)) : TEXT("N/A");
        GetControl(ID_StatsRatio)->SetText(*Ratio);
    }

    // Computes the level's statistics when their page is first shown. After that, only the "Build" commands,
    // opening or importing a map, and the "Refresh" button update them.
    void OnShowWindow(UBOOL IsNowShown) override
    {
        // The order of the tests matters: a call that hides the page stops at IsNowShown and
        // leaves WasSeen unset, so it doesn't use up the first showing.
        if (IsNowShown && !std::exchange(WasSeen, 1))
            Refresh();
    }

    void OnCommand(INT Command) override
    {
        // The page has just two buttons, so a click that isn't on "Build" counts as "Refresh". A
        // third button would need a test of its own.
        if (Command == WC_Click)
            GetCommandValue() == ID_Build ? GBuildSheet->Build() : Refresh();
    }

private:
    UBOOL WasSeen = 0;
};

// The numbers 168 and 169 must match those that the page constructors pass to WPropertyPage.
static constexpr FDialogTemplate Dialogs[] = {
    {168, TEXT("BuildOptions"), TEXT("Options"), 272, 265, OptionsItems},
    {169, TEXT("BuildStats"), TEXT("Stats"), 272, 265, StatsItems},
};
static const FProgramTables Tables({.Dialogs = Dialogs});

// ---- Build window ------------------------------------------------------------------------------------------

class WBuildSheet : public BuildSheet
{
    KV_WINDOW_CLASS(WBuildSheet, "KalvexEd")
public:
    // The pages are members that receive the sheet before its window exists. The window is opened
    // first in the body, and the pages are added to it afterwards, options before statistics.
    explicit WBuildSheet(WWindow* InOwnerWindow)
        : BuildSheet(TEXT("BuildSheet"), InOwnerWindow)
        , OptionsPage(this)
        , StatsPage(this)
    {
        OpenWindow(TEXT("Build"));
        AddPage(&OptionsPage);
        AddPage(&StatsPage);
    }

    // Runs all checked parts as one level change, then updates the statistics, and only then
    // reports an error.
    void Build() override
    {
        guard(BuildSheet::Build);
        if (!GEditor)
            return;
        // Stops at the first command that leaves an error: the exception ends the loop, so later
        // parts don't run on the result of a failed one. Success is judged by LastError, not by
        // what Exec returns.
        const auto RunAll = [this]
        {
            for (const FString& Command : OptionsPage.GetCommands())
                if (GEditor->Exec(*Command, *GLog); GEditor->LastError)
                    appThrowf(TEXT("%s"), *GEditor->LastError);
        };
        FString Error;
        try
        {
            GEditor->ChangeLevel(TEXT("Build"), RunAll, 1);
        }
        catch (const TCHAR* Message)
        {
            Error = Message;
        }
        // Reached after success and failure alike, so the numbers are already current when the
        // error message appears.
        RefreshStats();
        if (Error)
            ShowError(*Error);
        unguard;
    }
    void RefreshStats() override { StatsPage.Refresh(); }
    // These three run one part whether or not its box is checked, but with the options set on the
    // page. Geometry, for example, still follows the visible-only box.
    void BuildGeometry() override { BuildPart(OptionsPage.GetGeometryCommand()); }
    void BuildLighting() override { BuildPart(OptionsPage.GetLightingCommand()); }
    void BuildPaths() override { BuildPart(OptionsPage.PathsCommand); }

private:
    void BuildPart(const FString& Command)
    {
        SendToEditor(*Command);
        RefreshStats();
    }

    WBuildOptionsPage OptionsPage;
    WBuildStatsPage StatsPage;
};

// Ties the sheet to GBuildSheet, the pointer through which both pages start a build.
static const TToolWindow<WBuildSheet, GBuildSheet> Tool(TOOL_BuildSheet);
