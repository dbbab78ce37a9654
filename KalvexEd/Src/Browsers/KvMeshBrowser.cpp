/*
 * Shows the meshes known to the editor, the animation sequences of the selected mesh, and a
 * preview that plays or steps through a sequence. The browser gets its data as text answers from
 * the editor and controls the open preview with a CAMERA UPDATE command. Changing the mesh
 * refreshes the sequence list, then the preview, then the caption. CurrentFrame is shared by the
 * playback functions: a negative value means playing, any other is the frame at which the mesh
 * stands. WDlgTweenRate edits the browser's TweenRate directly.
 */
#include "KvMeshBrowser.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvControlIds.h"
#include "Mesh/KvMesh.h"
#include "Main/KvCommandIds.h"
#include "Pictures/KvPictures.h"

// ---- Dialog, toolbar and command tables --------------------------------------------------------------------

static constexpr INT TweenRateID = 124;
// The smallest position of a vertical track bar is at its top, which is labelled "Slow Tween"
// here. WDlgTweenRate therefore reverses the value when it sets and reads the position.
static constexpr FDialogItem TweenRateItems[] = {
    {ITEM_Label, 0, 5, 10, 52, 10, TEXT("Slow Tween"), CONTROL_Centred},
    {ITEM_Label, 1195, 10, 26, 42, 12, TEXT("Static"), CONTROL_Centred},
    {ITEM_TrackBar, ID_MeshTweenRate, 19, 46, 28, 100, TEXT(""), CONTROL_Vertical},
    {ITEM_Label, 0, 5, 148, 52, 10, TEXT("No Tweening"), CONTROL_Centred},
    {ITEM_Button, ID_Ok, 7, 168, 50, 13, TEXT("OK"), CONTROL_Default},
};
static constexpr FDialogTemplate Dialogs[] = {
    {TweenRateID, TEXT("TweenRate"), TEXT("Set Tween Rate"), 62, 198, TweenRateItems}};
static const FProgramTables Tables({.Dialogs = Dialogs});

static constexpr FToolButton Tools[] = {{0, CMD_Dock, TEXT("Toggle Dock Status")},
                                        {},
                                        {1, CMD_MeshPlay, TEXT("Play Animation")},
                                        {2, CMD_MeshStop, TEXT("Stop Animation")},
                                        {3, CMD_MeshTweenRate, TEXT("Change Tween Rate")}};

static const FBrowserCommand Commands[] = {{CMD_MeshPlay, &WBrowserMesh::OnPlay},
                                           {CMD_MeshStop, &WBrowserMesh::OnStop},
                                           {CMD_MeshTweenRate, &WBrowserMesh::OnTweenRate}};

// No MenuID is given, so it stays 0 and WBrowserMaster::SelectTab shows no menu for this browser.
static const FBrowserKind Meshes = {.Index = BROWSER_Mesh,
                                    .Name = TEXT("Mesh Browser"),
                                    .Description = TEXT("Meshes"),
                                    .Make = MakeBrowser<WBrowserMesh>,
                                    .ToolPictures = PICTURE_MeshTools,
                                    .Tools = Tools,
                                    .Commands = Commands};
static const FBrowserEntry Entry(Meshes);

// ---- Browser window ----------------------------------------------------------------------------------------

static constexpr DWORD StandingFlags = 0x2280,
                       PlayingFlags = StandingFlags | SHOW_RealtimeAlways | SHOW_Backdrop;

WBrowserMesh::WBrowserMesh(WWindow* InOwner)
    : WBrowser(Meshes, InOwner)
    , MeshCombo(this, ID_Meshes)
    , AnimList(this, ID_MeshSequences)
    , View(TEXT("MeshViewer"))
{
    MeshCombo.SelectionChangeDelegate = FDelegate(this, &WBrowserMesh::OnMeshSelectionChange);
    AnimList.SelectionChangeDelegate = FDelegate(this, &WBrowserMesh::OnAnimSelectionChange);
    AnimList.DoubleClickDelegate = FDelegate(this, &WBrowserMesh::OnPlay);
}

void WBrowserMesh::OnCreate()
{
    guard(WBrowserMesh::OnCreate);
    WBrowser::OnCreate();
    MeshCombo.OpenWindow();
    AnimList.OpenWindow(TEXT(""), LIST_Columns);
    AnimList.SetColumnWidth(196);
    RefreshAll();
    unguard;
}

void WBrowserMesh::OnDestroy()
{
    guard(WBrowserMesh::OnDestroy);
    View.Close();
    WBrowser::OnDestroy();
    unguard;
}

void WBrowserMesh::PositionChildControls()
{
    // Top is 22 + 96 + 8 = 126: the combo box, the list and a gap of 4 below each. The preview
    // gets the rest of the height.
    constexpr INT ComboHeight = 22, ListHeight = 96, Top = ComboHeight + ListHeight + 8;
    const FWindowRect Body = GetBody();
    MeshCombo.MoveWindow(Body.X, Body.Y, Body.XL, ComboHeight);
    AnimList.MoveWindow(Body.X, Body.Y + ComboHeight + 4, Body.XL, ListHeight);
    View.MoveWindow({Body.X, Body.Y + Top, Body.XL, Body.YL - Top});
}

void WBrowserMesh::SetCaption()
{
    // A docked browser leaves its caption to the base class; only a floating window writes the
    // mesh name into its own title.
    if (bDocked)
        return WBrowser::SetCaption();
    const FString Name = GetCurrentMeshName();
    SetText(*(FString(TEXT("Mesh Browser")) + (Name ? TEXT(" - ") : TEXT("")) + Name));
}

// ---- Mesh list, animation list and preview -----------------------------------------------------------------

void WBrowserMesh::RefreshAll()
{
    guard(WBrowserMesh::RefreshAll);
    MeshCombo.Empty();
    for (const FString& Name : AskForNames(TEXT("Query Type=Mesh"), TEXT(" ")))
        MeshCombo.AddString(*Name);
    MeshCombo.SetCurrent(0);
    // Called here explicitly, after the first mesh was made current, so that the sequence list,
    // preview and caption match the refilled combo box.
    OnMeshSelectionChange();
    unguard;
}

void WBrowserMesh::OnMeshSelectionChange()
{
    // The list has to be refreshed before the preview, because RefreshViewport asks for the
    // sequence at the list's current row.
    RefreshAnimList();
    RefreshViewport();
    SetCaption();
}

static FString AskForSequence(const FString& Mesh, INT Number)
{
    return AskEditor(TEXT("MESH"), *FString::Printf(TEXT("ANIMSEQ NAME=\"%s\" NUM=%d"), *Mesh, Number));
}

void WBrowserMesh::RefreshAnimList()
{
    guard(WBrowserMesh::RefreshAnimList);
    AnimList.Empty();
    const FString Mesh = GetCurrentMeshName();
    // Without a selected mesh the count is 0, and the list stays empty.
    const INT Count =
        Mesh ? appAtoi(*AskEditor(TEXT("MESH"), *FString::Printf(TEXT("NUMANIMSEQS NAME=%s"), *Mesh))) : 0;
    for (INT i = 0; i < Count; i++)
    {
        const FString Sequence = AskForSequence(Mesh, i);
        // The name is the part of the answer before its first blank, and the number in brackets
        // comes from the last three characters. If there is no blank, InStr returns -1, Max makes
        // it 0, and the name is empty.
        AnimList.AddString(*FString::Printf(TEXT("%s [ %d ]"),
                                            *Sequence.Left(Max(Sequence.InStr(TEXT(" ")), 0)),
                                            appAtoi(*Sequence.Right(3))));
    }
    AnimList.SetCurrent(0);
    unguard;
}

void WBrowserMesh::RefreshViewport()
{
    guard(WBrowserMesh::RefreshViewport);
    const FString Mesh = GetCurrentMeshName();
    if (!Mesh)
        return;
    // The preview is opened when there is a mesh to show for the first time. It opens at 256 by
    // 256, so PositionChildControls then fits it into the browser.
    if (!View)
    {
        View.Open(*this, VIEW_Mesh, StandingFlags, {0, 0, 256, 256}, FindObject<UMesh>(ANY_OUTER, *Mesh));
        return PositionChildControls();
    }
    // Takes the first three of the last seven characters. If an answer ends in "012 045", this
    // gives 12, while the list shows the 45.
    const INT Sequence = appAtoi(*AskForSequence(Mesh, AnimList.GetCurrent()).Right(7).Left(3));
    // MeshViewer must be the same name that the constructor gives to View, because the command
    // finds the preview by name.
    GEditor->Exec(*FString::Printf(TEXT("CAMERA UPDATE NAME=MeshViewer MESH=\"%s\" FLAGS=%d REN=%d MISC1=%d "
                                        "MISC2=%d"),
                                   *Mesh, CurrentFrame < 0 ? PlayingFlags : StandingFlags, VIEW_Mesh,
                                   Sequence, CurrentFrame),
                  *GLog);
    unguard;
}

// ---- Animation playback ------------------------------------------------------------------------------------

void WBrowserMesh::OnPlay()
{
    // Any negative frame makes RefreshViewport send PlayingFlags, which add real-time drawing to
    // the standing flags.
    CurrentFrame = -1;
    RefreshViewport();
}

// Stops the mesh's animation; each further click on "Stop" advances it by one frame.
void WBrowserMesh::OnStop()
{
    // While playing, the frame is -1, so the first click gives 0 and with it StandingFlags;
    // further clicks give 1, 2 and so on.
    CurrentFrame++;
    RefreshViewport();
}

void WBrowserMesh::OnAnimSelectionChange()
{
    // The camera is null while no preview is open, and a rate of 0 would lead to a division by
    // zero. A rate of 6 gives 1 / (6 / 3), a speed of 0.5.
    if (APlayerPawn* Camera = View.GetCamera(); Camera && TweenRate)
    {
        Camera->TweenSpeed = 1 / (TweenRate / 3);
        Camera->InstantTween = 0;
    }
    RefreshViewport();
}

void WBrowserMesh::OnTweenRate()
{
    // The dialog gets TweenRate by reference and changes it while the slider moves. The camera
    // receives the new rate when an animation is next selected.
    WDlgTweenRate(this, TweenRate).DoModal();
}

// ---- Tween rate dialog -------------------------------------------------------------------------------------

static constexpr INT MaxTweenRate = 10;

WDlgTweenRate::WDlgTweenRate(WWindow* InOwner, FLOAT& InRate)
    : WDialog(TEXT("Tween Rate"), TweenRateID, InOwner)
    , RateBar(this, ID_MeshTweenRate)
    , TimeLabel(this, 1195)
    , Rate(InRate)
{
    RateBar.ChangeDelegate = FDelegate(this, &WDlgTweenRate::OnChange);
}

void WDlgTweenRate::OnInitDialog()
{
    RateBar.SetRange(0, MaxTweenRate);
    // Reverses the scale, as OnChange does when reading it: a rate of 3 is position 7, and
    // position 7 gives 3 again. Both places must use the same formula.
    RateBar.SetPos(MaxTweenRate - INT(Rate));
    ShowTime();
    // Opens the dialog beside the browser, so that it doesn't cover the mesh.
    const FWindowPoint Beside = OwnerWindow->ClientToScreen({OwnerWindow->GetClientRect().XL, 0});
    MoveOntoScreen(Beside.X, Beside.Y);
}

void WDlgTweenRate::OnChange()
{
    Rate = FLOAT(MaxTweenRate - RateBar.GetPos());
    ShowTime();
}

void WDlgTweenRate::ShowTime()
{
    // Shows the rate divided by 3, the same quotient from which OnAnimSelectionChange computes the
    // speed; a rate of 6 appears as 2.000000.
    TimeLabel.SetText(*FString::Printf(TEXT("%f"), Rate / 3));
}
