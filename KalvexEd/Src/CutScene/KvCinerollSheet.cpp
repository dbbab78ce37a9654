// Edits the path of a cut scene: shows its properties, and plays the camera's ride in the level's views.

#include "Frame/KvEditorFrame.h"
#include "Frame/KvEditorReports.h"
#include "Frame/KvFrameCommands.h"
#include "KvCutScenes.h"
#include "Main/KvControlIds.h"
#include "Main/KvEngineViews.h"
#include "Main/KvSheets.h"
#include "Main/KvToolWindow.h"
#include "Pictures/KvPictures.h"

// ---- Path preview and playback page ------------------------------------------------------------------------

static constexpr FDialogItem PageItems[] = {
    {ITEM_GroupBox, 40374, 5, 2, 258, 182, TEXT("Interpolation Points")},
    {ITEM_Label, ID_CutSceneView, 10, 13, 248, 152, TEXT(""), CONTROL_Hidden},
    {ITEM_ScrollBar, ID_CutSceneScrollBar, 10, 168, 248, 11},
    {ITEM_Label, 0, 10, 168, 40, 10, TEXT("Jump To:"), CONTROL_Hidden},
    {ITEM_ComboBox, ID_CutScenePoints, 52, 168, 60, 12, TEXT(""), CONTROL_Hidden},
    {ITEM_GroupBox, 1191, 5, 186, 258, 26, TEXT("Options")},
    {ITEM_CheckBox, ID_CutSceneAlwaysShowPath, 12, 197, 110, 10, TEXT("&Always show path?")},
    {ITEM_CheckBox, ID_CutSceneShowOrientation, 130, 197, 126, 10, TEXT("&Show path orientation?")},
    {ITEM_GroupBox, 18126, 5, 214, 258, 50, TEXT("Playback")},
    {ITEM_PictureRadio, ID_CutSceneBackward, 12, 225, 20, 16, TEXT("<")},
    {ITEM_Button, ID_CutScenePlay, 34, 225, 20, 16, TEXT("!"), CONTROL_Picture},
    {ITEM_PictureRadio, ID_CutSceneForward, 56, 225, 20, 16, TEXT(">")},
    {ITEM_Button, ID_CutSceneStop, 78, 225, 20, 16, TEXT("X"), CONTROL_Picture},
    {ITEM_TrackBar, ID_CutSceneSlider, 10, 244, 248, 16},
};
static constexpr FDialogTemplate Dialogs[] = {
    {19808, TEXT("CutScene"), TEXT("General"), 268, 268, PageItems}};
static const FProgramTables Tables({.Dialogs = Dialogs});

struct FToolTip
{
    INT Id;
    const TCHAR* Text;
};
static constexpr FToolTip ToolTips[] = {
    {ID_CutSceneAlwaysShowPath, TEXT("Always display the camera path, regardless of selections?")},
    {ID_CutSceneShowOrientation, TEXT("Display orientation markers on path?")},
    {ID_CutSceneSlider, TEXT("Drag thumb to move camera along path")},
    {ID_CutScenePlay, TEXT("Begin automatic playback")},
    {ID_CutSceneStop, TEXT("Stop automatic playback")},
    {ID_CutSceneBackward, TEXT("Play backwards")},
    {ID_CutSceneForward, TEXT("Play Forwards")},
};

class WPageCnrGeneral : public WPropertyPage
{
    KV_WINDOW_CLASS(WPageCnrGeneral, "Window")
public:
    explicit WPageCnrGeneral(WPropertySheet* InSheet) : WPropertyPage(NAME_None, 19808, InSheet) {}

    void OnInitDialog() override
    {
        guard(WPageCnrGeneral::OnInitDialog);
        GCinerollIPCamLocation = FVector(0, 0, 0);
        GetItem<WCheckBox>(ID_CutSceneBackward).SetBitmap(LoadPicture(PICTURE_CutSceneBackward));
        GetItem<WButton>(ID_CutScenePlay).SetBitmap(LoadPicture(PICTURE_CutScenePlay));
        GetItem<WCheckBox>(ID_CutSceneForward).SetBitmap(LoadPicture(PICTURE_CutSceneForward));
        GetItem<WButton>(ID_CutSceneStop).SetBitmap(LoadPicture(PICTURE_CutSceneStop));
        GetItem<WCheckBox>(ID_CutSceneForward).SetCheck(CHECK_On);
        GetItem<WCheckBox>(ID_CutSceneAlwaysShowPath).SetCheck(cnrAlwaysShowPath);
        GetItem<WCheckBox>(ID_CutSceneShowOrientation).SetCheck(cnrShowPathOrientation);
        GetItem<WTrackBar>(ID_CutSceneSlider).SetTicFreq(200);
        GetItem<WTrackBar>(ID_CutSceneSlider).ChangeDelegate =
            FDelegate(this, &WPageCnrGeneral::UpdateViewports);
        GetItem<WScrollBar>(ID_CutSceneScrollBar).SetSteps(4, 16);
        GetItem<WScrollBar>(ID_CutSceneScrollBar).ChangeDelegate =
            FDelegate(this, &WPageCnrGeneral::OnHScroll);
        for (const FToolTip& Tip : ToolTips)
            GetControl(Tip.Id)->SetToolTip(Tip.Text);
        OpenView();
        unguard;
    }

    void OnDestroy() override
    {
        guard(WPageCnrGeneral::OnDestroy);
        View.Close();
        WPropertyPage::OnDestroy();
        unguard;
    }

    void Refresh() override
    {
        guard(WPageCnrGeneral::Refresh);
        View.Redraw();
        RefreshScrollBar();
        RefreshPosCombo();
        RefreshPlaybackPositions();
        unguard;
    }

    void OnCommand(INT Command) override
    {
        switch (Command == WC_Click ? GetCommandValue() : Command)
        {
        case ID_CutScenePlay: return OnPlay();
        case ID_CutSceneStop: return OnStop();
        case ID_CutSceneAlwaysShowPath:
        case ID_CutSceneShowOrientation:
            cnrAlwaysShowPath = GetItem<WCheckBox>(ID_CutSceneAlwaysShowPath).IsChecked();
            cnrShowPathOrientation = GetItem<WCheckBox>(ID_CutSceneShowOrientation).IsChecked();
            return GEditor->RedrawViews(GEditor->EditLevel);
        }
    }

    void OnStop()
    {
        SetTimer(0);
        GetControl(ID_CutScenePlay)->EnableWindow(1);
    }

    // Runs one step of the cut scene's preview: ticks the level and moves the cameras along the path. The timer
    // is late while the editor draws its views, so the length of a step depends on the time since the last one.
    void OnTimer() override
    {
        guard(WPageCnrGeneral::OnTimer);
        constexpr FLOAT PositionsPerSecond = 100, MaxSeconds = 1;
        const FTime Now = appSeconds();
        const FLOAT Seconds = Clamp((Now - LastStep).GetFloat(), 0.f, MaxSeconds);
        LastStep = Now;
        if (!GEditor->IsRealtime()) // else the editor engine ticks the level
            GEditor->EditLevel->Tick(LEVELTICK_ViewportsOnly, Seconds);
        DueSteps += PositionsPerSecond * Seconds;
        const INT Steps = INT(DueSteps), Count = Positions.Num();
        DueSteps -= Steps;
        WTrackBar& Slider = GetItem<WTrackBar>(ID_CutSceneSlider);
        const UBOOL IsForward = GetItem<WCheckBox>(ID_CutSceneForward).IsChecked();
        if (Count)
            Slider.SetPos((Slider.GetPos() + (IsForward ? Steps : Count - Steps % Count)) % Count);
        UpdateViewports();
        unguard;
    }

private:
    // Opens the cut scene's preview with the aspect ratio of the player's view, 4:3.
    void OpenView()
    {
        constexpr DWORD ShowFlags = 0x280;
        const FWindowRect ViewArea = GetControl(ID_CutSceneView)->GetWindowRect();
        const INT XL = Min(ViewArea.XL, ViewArea.YL * 4 / 3), YL = XL * 3 / 4;
        View.Open(*this, VIEW_CutScene, ShowFlags,
                  {ViewArea.X + (ViewArea.XL - XL) / 2, ViewArea.Y + (ViewArea.YL - YL) / 2, XL, YL});
    }

    void RefreshScrollBar()
    {
        WScrollBar& Bar = GetItem<WScrollBar>(ID_CutSceneScrollBar);
        Bar.SetRange(0, INT(cnrGetLength()));
        Bar.SetPos(INT(GCinerollIPCamLocation.X));
    }
    void RefreshPosCombo()
    {
        WComboBox& Combo = GetItem<WComboBox>(ID_CutScenePoints);
        Combo.Empty();
        for (INT i = 0; i < cnrGetCount(); i++)
            Combo.AddString(*FString::Printf(TEXT("%d"), cnrIPList(i)->PointNumber));
        Combo.SetCurrent(0);
    }
    void RefreshPlaybackPositions()
    {
        cnrGetPlaybackPositions(nullptr, &Positions);
        GetItem<WTrackBar>(ID_CutSceneSlider).SetRange(0, Max(Positions.Num() - 1, 0));
    }

    void OnHScroll()
    {
        GCinerollIPCamLocation.X = FLOAT(GetItem<WScrollBar>(ID_CutSceneScrollBar).GetPos());
        View.Redraw();
    }

    void OnPlay()
    {
        constexpr INT StepMilliseconds = 10;
        LastStep = appSeconds();
        SetTimer(StepMilliseconds);
        GetControl(ID_CutScenePlay)->EnableWindow(0);
        RefreshPlaybackPositions();
    }

    // Moves the cameras of all perspective views to the point of the cut scene's path that the slider
    // selects.
    void UpdateViewports()
    {
        guard(WPageCnrGeneral::UpdateViewports);
        const INT Position = GetItem<WTrackBar>(ID_CutSceneSlider).GetPos();
        if (!Positions.IsValidIndex(Position))
            return;
        for (UViewport* Viewport : GEditor->Client->Viewports)
        {
            if (!Viewport->Actor || Viewport->IsOrtho() ||
                FString(Viewport->GetName()).Left(11) != TEXT("Kv2Viewport"))
                continue;
            Viewport->Actor->Location = Positions(Position).Location;
            Viewport->Actor->Rotation = Positions(Position).Rotation;
            Viewport->RequestRepaint(1);
        }
        unguard;
    }

    FEmbeddedViewport View{TEXT("CinerollIP")};
    TArray<FPosition> Positions; // one camera position for each hundredth of a second
    FTime LastStep;              // time of the preview's last step
    FLOAT DueSteps = 0;          // part of a position by which the preview lags behind the time
};

// ---- Cut scene window --------------------------------------------------------------------------------------

// The window for cut scenes. While it is shown, the actor property window is docked at its right.
class WCinerollControls : public WCinerollSheet, public FEditorListener
{
    KV_WINDOW_CLASS(WCinerollControls, "Window")
public:
    explicit WCinerollControls(WWindow* InOwnerWindow)
        : WCinerollSheet(TEXT("Cineroll Controls"), InOwnerWindow)
        , PropSheet(NAME_None, this)
        , GeneralPage(&PropSheet)
    {
        PerformCreateWindowEx(TEXT("Cineroll Controls"), WS_Tool, WINDOW_DefaultPosition,
                              WINDOW_DefaultPosition, 0, 0, OwnerWindow->hWnd);
    }

    void OnCreate() override
    {
        guard(WCinerollSheet::OnCreate);
        PropSheet.OpenChildWindow();
        PropSheet.AddPage(&GeneralPage);
        PropSheet.Show(1);
        const FWindowRect Now = GetWindowRect(), Page = GeneralPage.GetClientRect();
        MoveWindow(Now.X, Now.Y, Page.XL + 288, Page.YL + 64);
        unguard;
    }
    void OnDestroy() override { UndockProperties(); }

    // Leaves the cut scene mode when the user closes the window. The main window then hides this window,
    // which is shown only in that mode.
    void OnClose() override { GEditor->SetEditMode(EDIT_Camera); }

    void OnSize(DWORD, INT, INT) override
    {
        const FWindowRect Rect = GetClientRect();
        PropSheet.MoveWindow(0, 0, Rect.XL, Rect.YL);
        AlignPropertiesWindow();
    }

    void OnShowWindow(UBOOL IsNowShown) override
    {
        guard(WCinerollSheet::OnShowWindow);
        if (IsNowShown)
        {
            ChooseInitialPosition();
            return DockProperties();
        }
        GeneralPage.OnStop(); // stops the camera's ride, because the stop button is hidden with this window
        UndockProperties();
        unguard;
    }

    // Refreshes the pages only in the cut scene mode, to save time: each refresh computes the camera
    // positions of the whole path.
    void RefreshPages() override
    {
        if (GEditor->EditMode == EDIT_CutScene)
            PropSheet.RefreshPages();
    }

    void OpenProperties() override
    {
        HasOpenedProperties |= !GEditor->ActorPropertiesWindow;
        SendToEditor(TEXT("HOOK ACTORPROPERTIES"));
    }

    void ShowActorProperties() override
    {
        if (IsShown)
            DockProperties();
    }

private:
    // When the cut scene window is first shown, places it so that it covers neither menu nor bars. After
    // that, it stays where the user has moved it.
    void ChooseInitialPosition()
    {
        if (std::exchange(WasPlaced, 1))
            return;
        constexpr INT Margin = 20, Top = 80;
        const FWindowRect MainWindow = GEditorFrame->GetWindowRect(), Now = GetWindowRect();
        MoveWindow(MainWindow.X + MainWindow.XL - Now.XL - Margin, MainWindow.Y + Top, Now.XL, Now.YL);
    }

    void DockProperties()
    {
        WWindow* Window = GEditor->ActorPropertiesWindow;
        if (!Window || PropertiesWindow == Window->hWnd)
            return;
        PropertiesWindow = Window->hWnd;
        Window->SetParent(PropSheet.hWnd);
        AlignPropertiesWindow();
    }

    // Undocks the actor property window from the cut scene window. Closes it if the cut scene window has
    // opened it.
    void UndockProperties()
    {
        WWindow* Window = Find(std::exchange(PropertiesWindow, 0));
        const UBOOL MustClose = std::exchange(HasOpenedProperties, 0);
        if (!Window)
            return;
        if (MustClose)
            Window->Show(0);
        Window->SetParent(0);
        MustClose ? Window->_CloseWindow() : Window->BringWindowToTop();
    }

    void AlignPropertiesWindow()
    {
        constexpr INT Width = 256, Right = 16, Top = 32, Bottom = 12;
        const FWindowRect Rect = GetClientRect();
        if (WWindow* Window = Find(PropertiesWindow))
            Window->MoveWindow(Rect.XL - Width - Right, Top, Width, Rect.YL - Top - Bottom);
    }

    WPropertySheet PropSheet;
    WPageCnrGeneral GeneralPage;
    // The actor property window that is docked in this window. The user may close it at any time, so this is
    // a handle instead of a pointer. Find returns null for the handle of a closed window.
    FWindowHandle PropertiesWindow = 0;
    UBOOL HasOpenedProperties = 0;
    UBOOL WasPlaced = 0;
};

static const TToolWindow<WCinerollControls, GCinerollSheet> Tool(TOOL_CinerollSheet);
