// Chooses what a build of the level does, and shows the level's statistics.

#include "Frame/KvEditorFrame.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvSheets.h"
#include "Main/KvToolWindow.h"

// ---- Options -----------------------------------------------------------------------------------------------

enum EOptionsItem : INT
{
    ID_Geometry = 1073,
    ID_VisibleOnly = 1077,
    ID_Bsp = 1074,
    ID_Optimization = 1128,
    ID_Lame = 1120,
    ID_Good = 1121,
    ID_Optimal = 1122,
    ID_OptimizeGeometry = 1125,
    ID_Zones = 1126,
    ID_Balance = 1123,
    ID_BalanceText = 1124,
    ID_MinimizeCuts = 1129,
    ID_BalanceTree = 1130,
    ID_PortalBias = 1131,
    ID_PortalBiasText = 1134,
    ID_Lighting = 1075,
    ID_SelectedOnly = 1127,
    ID_Paths = 1076,
    ID_Build = 28001,
    ID_NewPaths = 28002,
    ID_Refresh = 28000, // on the statistics page
};

static constexpr FDialogItem OptionsItems[] = {
    {ITEM_GroupBox, 0, 5, 2, 262, 34},
    {ITEM_CheckBox, ID_Geometry, 12, 8, 150, 10, TEXT("&Geometry")},
    {ITEM_CheckBox, ID_VisibleOnly, 20, 21, 200, 10, TEXT("&Only Rebuild Visible Actors?")},
    {ITEM_GroupBox, 0, 5, 38, 262, 137},
    {ITEM_CheckBox, ID_Bsp, 12, 44, 150, 10, TEXT("&BSP")},
    {ITEM_GroupBox, ID_Optimization, 12, 56, 248, 28, TEXT("Optimization")},
    {ITEM_CheckBox, ID_Lame, 24, 69, 60, 10, TEXT("&Lame"), CONTROL_Radio},
    {ITEM_CheckBox, ID_Good, 98, 69, 60, 10, TEXT("&Good"), CONTROL_Radio},
    {ITEM_CheckBox, ID_Optimal, 172, 69, 60, 10, TEXT("&Optimal"), CONTROL_Radio},
    {ITEM_CheckBox, ID_OptimizeGeometry, 24, 87, 200, 10, TEXT("&Optimize Geometry")},
    {ITEM_CheckBox, ID_Zones, 24, 99, 200, 10, TEXT("&Build Visibility Zones")},
    {ITEM_Label, ID_MinimizeCuts, 16, 113, 80, 9, TEXT("Minimize Cuts")},
    {ITEM_Label, ID_BalanceText, 116, 113, 40, 9, TEXT("15"), CONTROL_Centred},
    {ITEM_Label, ID_BalanceTree, 198, 113, 62, 9, TEXT("Balance Tree")},
    {ITEM_TrackBar, ID_Balance, 12, 123, 248, 16},
    {ITEM_Label, 1132, 16, 143, 80, 9, TEXT("Ignore Portals")},
    {ITEM_Label, ID_PortalBiasText, 116, 143, 40, 9, TEXT("70"), CONTROL_Centred},
    {ITEM_Label, 1133, 198, 143, 62, 9, TEXT("Portals Cut All")},
    {ITEM_TrackBar, ID_PortalBias, 12, 153, 248, 16},
    {ITEM_GroupBox, 0, 5, 177, 262, 34},
    {ITEM_CheckBox, ID_Lighting, 12, 183, 150, 10, TEXT("&Lighting")},
    {ITEM_CheckBox, ID_SelectedOnly, 20, 196, 245, 10,
     TEXT("&Apply selected lights/lights in selected zone descriptors only")},
    {ITEM_GroupBox, 0, 5, 213, 262, 24},
    {ITEM_CheckBox, ID_Paths, 12, 221, 80, 10, TEXT("&Define Paths")},
    {ITEM_Button, ID_NewPaths, 140, 219, 120, 14, TEXT("&Create New Path Network")},
    {ITEM_Button, ID_Build, 217, 244, 50, 14, TEXT("&Build"), CONTROL_Default},
};

// Control is enabled only while Box is checked.
struct FDependence
{
    INT Box, Control;
};
static constexpr FDependence Dependences[] = {
    {ID_Geometry, ID_VisibleOnly},
    {ID_Bsp, ID_Optimization},
    {ID_Bsp, ID_Lame},
    {ID_Bsp, ID_Good},
    {ID_Bsp, ID_Optimal},
    {ID_Bsp, ID_OptimizeGeometry},
    {ID_Bsp, ID_Zones},
    {ID_Bsp, ID_Balance},
    {ID_Bsp, ID_MinimizeCuts},
    {ID_Bsp, ID_BalanceTree},
    {ID_Bsp, ID_BalanceText},
    {ID_Lighting, ID_SelectedOnly},
};

static constexpr const TCHAR* NewPathsQuestion = TEXT(
    "This command will erase all existing pathnodes and attempt to create a pathnode network on its own.  ")
    TEXT("Are you sure this is what you want to do?\n\nNOTE : This process can take a VERY long time.");

static void CreatePaths()
{
    if (GDesktop->MessageBox(NewPathsQuestion, TEXT("Build Paths"), MESSAGEBOX_YesNo))
        SendToEditor(TEXT("PATHS BUILD"));
}

class WBuildOptionsPage : public WPropertyPage
{
    KV_WINDOW_CLASS(WBuildOptionsPage, "KalvexEd")
public:
    explicit WBuildOptionsPage(WPropertySheet* InSheet) : WPropertyPage(NAME_None, 168, InSheet) {}

    void OnInitDialog() override
    {
        for (const INT Id :
             {ID_Geometry, ID_Bsp, ID_Lighting, ID_Paths, ID_Optimal, ID_OptimizeGeometry, ID_Zones})
            GetItem<WCheckBox>(Id).SetCheck(CHECK_On);
        SetUpBar(ID_Balance, 10, 15);
        SetUpBar(ID_PortalBias, 5, 70);
    }

    void OnCommand(INT Command) override
    {
        for (const FDependence& Row : Dependences)
            if (Row.Box == Command)
                GetControl(Row.Control)->EnableWindow(IsChecked(Command));
        if (Command != WC_Click)
            return;
        if (GetCommandValue() == ID_Build)
            GBuildSheet->Build();
        if (GetCommandValue() == ID_NewPaths)
            CreatePaths();
    }

    // The back-end's command for each part of a build
    static constexpr const TCHAR* PathsCommand = TEXT("PATHS DEFINE");
    FString GetGeometryCommand()
    {
        return FString::Printf(TEXT("MAP REBUILD VISIBLEONLY=%d"), IsChecked(ID_VisibleOnly));
    }
    FString GetLightingCommand()
    {
        return FString::Printf(TEXT("LIGHT APPLY SELECTED=%d VISIBLEONLY=%d"), IsChecked(ID_SelectedOnly),
                               IsChecked(ID_VisibleOnly));
    }

    // The commands of all checked parts, in build order
    TArray<FString> GetCommands()
    {
        TArray<FString> Lines;
        if (IsChecked(ID_Geometry))
            Lines.AddItem(GetGeometryCommand());
        if (IsChecked(ID_Bsp))
            Lines.AddItem(GetBspCommand());
        if (IsChecked(ID_Lighting))
            Lines.AddItem(GetLightingCommand());
        if (IsChecked(ID_Paths))
            Lines.AddItem(PathsCommand);
        return Lines;
    }

private:
    UBOOL IsChecked(INT Id) { return GetItem<WCheckBox>(Id).IsChecked() == CHECK_On; }

    void SetUpBar(INT Id, INT Steps, INT Pos)
    {
        WTrackBar& Bar = GetItem<WTrackBar>(Id);
        Bar.SetRange(0, 100);
        Bar.SetTicFreq(Steps);
        Bar.SetPos(Pos);
        Bar.ChangeDelegate = FDelegate(this, &WBuildOptionsPage::ShowPositions);
    }
    void ShowPositions()
    {
        GetControl(ID_BalanceText)->SetText(*FString::Printf(TEXT("%d"), GetPos(ID_Balance)));
        GetControl(ID_PortalBiasText)->SetText(*FString::Printf(TEXT("%d"), GetPos(ID_PortalBias)));
    }
    INT GetPos(INT Id) { return GetItem<WTrackBar>(Id).GetPos(); }

    FString GetBspCommand()
    {
        static constexpr std::pair<INT, const TCHAR*> Words[] = {{ID_Lame, TEXT(" LAME")},
                                                                 {ID_Good, TEXT(" GOOD")},
                                                                 {ID_Optimal, TEXT(" OPTIMAL")},
                                                                 {ID_OptimizeGeometry, TEXT(" OPTGEOM")},
                                                                 {ID_Zones, TEXT(" ZONES")}};
        FString Line = TEXT("BSP REBUILD");
        for (const auto& [Id, Word] : Words)
            if (IsChecked(Id))
                Line += Word;
        return Line +
               FString::Printf(TEXT(" BALANCE=%d PORTALBIAS=%d"), GetPos(ID_Balance), GetPos(ID_PortalBias));
    }
};

// ---- Statistics --------------------------------------------------------------------------------------------

static constexpr FDialogItem StatsItems[] = {
    {ITEM_GroupBox, 0, 5, 2, 262, 46, TEXT("Geometry")},
    {ITEM_Label, 0, 12, 14, 60, 12, TEXT("Brushes :")},
    {ITEM_Label, 1111, 76, 14, 170, 12},
    {ITEM_Label, 0, 12, 29, 60, 12, TEXT("Zones :")},
    {ITEM_Label, 1112, 76, 29, 170, 12},
    {ITEM_GroupBox, 0, 5, 52, 262, 91, TEXT("BSP")},
    {ITEM_Label, 0, 12, 64, 60, 12, TEXT("Polys :")},
    {ITEM_Label, 1113, 76, 64, 170, 12},
    {ITEM_Label, 0, 12, 79, 60, 12, TEXT("Nodes :")},
    {ITEM_Label, 1114, 76, 79, 170, 12},
    {ITEM_Label, 0, 12, 94, 60, 12, TEXT("Ratio :")},
    {ITEM_Label, 1115, 76, 94, 170, 12},
    {ITEM_Label, 0, 12, 109, 60, 12, TEXT("Max Depth :")},
    {ITEM_Label, 1117, 76, 109, 170, 12},
    {ITEM_Label, 0, 12, 124, 60, 12, TEXT("Avg Depth :")},
    {ITEM_Label, 1118, 76, 124, 170, 12},
    {ITEM_GroupBox, 0, 5, 147, 262, 31, TEXT("Lighting")},
    {ITEM_Label, 0, 12, 159, 60, 12, TEXT("Lights :")},
    {ITEM_Label, 1116, 76, 159, 170, 12},
    {ITEM_GroupBox, 0, 5, 182, 262, 31, TEXT("Paths")},
    {ITEM_Button, ID_Refresh, 163, 244, 50, 14, TEXT("&Refresh")},
    {ITEM_Button, ID_Build, 217, 244, 50, 14, TEXT("&Build")},
};

struct FStatistic
{
    INT Id;
    const TCHAR *Topic, *Item;
};
static constexpr FStatistic Statistics[] = {
    {1111, TEXT("MAP"), TEXT("BRUSHES")},  {1112, TEXT("MAP"), TEXT("ZONES")},
    {1113, TEXT("BSP"), TEXT("POLYS")},    {1114, TEXT("BSP"), TEXT("NODES")},
    {1117, TEXT("BSP"), TEXT("MAXDEPTH")}, {1118, TEXT("BSP"), TEXT("AVGDEPTH")},
    {1116, TEXT("LIGHT"), TEXT("COUNT")},
};

class WBuildStatsPage : public WPropertyPage
{
    KV_WINDOW_CLASS(WBuildStatsPage, "KalvexEd")
public:
    explicit WBuildStatsPage(WPropertySheet* InSheet) : WPropertyPage(NAME_None, 169, InSheet) {}

    void Refresh() override
    {
        if (!GEditor || !GEditor->EditLevel)
            return;
        for (const FStatistic& Row : Statistics)
            GetControl(Row.Id)->SetText(*AskEditor(Row.Topic, Row.Item));
        const INT Polys = appAtoi(*GetControl(1113)->GetText()),
                  Nodes = appAtoi(*GetControl(1114)->GetText());
        const FString Ratio =
            Polys ? FString::Printf(TEXT("%1.2f:1"), FLOAT(Nodes) / FLOAT(Polys)) : TEXT("N/A");
        GetControl(1115)->SetText(*Ratio);
    }

    // Refreshes only when first shown. Later the user presses the button.
    void OnShowWindow(UBOOL bShown) override
    {
        if (bShown && !std::exchange(bSeen, 1))
            Refresh();
    }

    void OnCommand(INT Command) override
    {
        if (Command == WC_Click)
            GetCommandValue() == ID_Build ? GBuildSheet->Build() : Refresh();
    }

private:
    UBOOL bSeen = 0;
};

static constexpr FDialogTemplate Dialogs[] = {
    {168, TEXT("BuildOptions"), TEXT("Options"), 272, 265, OptionsItems},
    {169, TEXT("BuildStats"), TEXT("Stats"), 272, 265, StatsItems},
};
static const FProgramTables Tables({.Dialogs = Dialogs});

// ---- The sheet ---------------------------------------------------------------------------------------------

// Runs the commands as one undo step, and rolls all back if one fails. Returns the error message, or an empty
// text.
static FString RunTogether(const TArray<FString>& Commands)
{
    const FSlowTask Task(TEXT("Building"));
    FUndoStep Step(GEditor->UndoTracker, TEXT("Build"));
    for (const FString& Command : Commands)
    {
        GEditor->Exec(*Command, *GLog);
        if (GEditor->LastError)
            return GEditor->LastError;
    }
    Step.Keep();
    return FString();
}

class WBuildSheet : public BuildSheet
{
    KV_WINDOW_CLASS(WBuildSheet, "KalvexEd")
public:
    explicit WBuildSheet(WWindow* InOwnerWindow)
        : BuildSheet(TEXT("BuildSheet"), InOwnerWindow)
        , OptionsPage(this)
        , StatsPage(this)
    {
        OpenWindow(TEXT("Build"));
        AddPage(&OptionsPage);
        AddPage(&StatsPage);
    }

    void Build() override
    {
        guard(BuildSheet::Build);
        if (!GEditor)
            return;
        const FString Error = RunTogether(OptionsPage.GetCommands());
        GEditor->NoteLevelChange(GEditor->EditLevel);
        RefreshStats();
        if (Error)
            ShowError(*Error);
        unguard;
    }
    void RefreshStats() override { StatsPage.Refresh(); }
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

static const FToolWindow Tool(
    TOOL_BuildSheet, [] { GBuildSheet = new WBuildSheet(GEditorFrame); },
    [] { delete std::exchange(GBuildSheet, nullptr); });
