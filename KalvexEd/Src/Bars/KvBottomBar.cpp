/*
 * Runs the bar that sends typed commands to the editor and switches its snap, grid and view
 * settings. One table drives both the layout and the tool tips, and GetControl finds the control
 * for each ID in it. Clicks arrive in OnCommand and change a setting of GEditor or the current
 * view. Then UpdateButtons reads the settings back, so the switches show the real state and not
 * just the click. An entered command goes into the history before it is sent, while one picked
 * from the list is sent directly.
 */
#include "KvBottomBar.h"
#include "Base/KvTrim.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvCommandIds.h"
#include "Main/KvControlIds.h"
#include "Pictures/KvPictures.h"

// The controls of the editor's bottom bar, from left to right
struct FBottomItem
{
    INT Id, XL;
    INT Gap; // pixels between this control and the next
    const TCHAR* ToolTip;
};
// The positions follow from the widths and gaps, starting at X 2: the label ends at 70, where the
// command line starts, and the log button starts at 70 + 384 + 4 = 458. A control without a row
// here gets neither a position nor a tool tip.
static constexpr FBottomItem Items[] = {
    {ID_CommandLabel, 68, 0, TEXT("Enter a Log Command and Press ENTER")},
    {ID_CommandLine, 384, 4, TEXT("Enter a Log Command and Press ENTER")},
    {ID_ShowLog, 22, 16, TEXT("Show Full Log Window")},
    {ID_SnapVertex, 22, 16, TEXT("Toggle Vertex Snap")},
    {ID_DragGrid, 22, 4, TEXT("Toggle Drag Grid")},
    {ID_GridSize, 64, 16, TEXT("Drag Grid Size")},
    {ID_RotGrid, 22, 4, TEXT("Toggle Rotation Grid")},
    {ID_Maximize, 22, 0, TEXT("Maximize Viewport")},
};

WBottomBar::WBottomBar(FName InPersistentName, WWindow* InOwnerWindow)
    : WBar(InPersistentName, InOwnerWindow)
    , CommandLabel(this, ID_CommandLabel)
    , CommandCombo(this, ID_CommandLine)
    , LogWndButton(this, ID_ShowLog)
    , SnapVertexCheck(this, ID_SnapVertex)
    , DragGridCheck(this, ID_DragGrid)
    , GridSizeCombo(this, ID_GridSize)
    , RotGridCheck(this, ID_RotGrid)
    , MaximizeButton(this, ID_Maximize)
{
}

// ---- Control creation and layout ---------------------------------------------------------------------------

constexpr INT ControlHeight = 20;

// Creates a switch of the bottom bar, with the pictures from one column of Strip: the upper picture means
// "on", the lower one "off".
static void OpenSwitch(WPictureButton& Button, const CBitmap& Strip, INT Column)
{
    constexpr INT XL = 22, YL = ControlHeight;
    // The cells are 22 by 20 pixels, so column 2 starts at X 44, with "off" at Y 20 and "on" at Y
    // 0. SetUp must come first, because OpenWindow checks that it was called.
    Button.SetUp(TEXT(""), {Strip, {Column * XL, YL, XL, YL}}, {Strip, {Column * XL, 0, XL, YL}});
    Button.OpenWindow();
}

void WBottomBar::OnCreate()
{
    guard(WBottomBar::OnCreate);
    CommandLabel.OpenWindow(TEXT("Command :"));
    CommandCombo.OpenWindow(TEXT(""), COMBO_Editable);
    CommandCombo.EnterDelegate = FDelegate(this, &WBottomBar::OnLogCommandEnter);
    CommandCombo.SelectionChangeDelegate = FDelegate(this, &WBottomBar::OnLogCommandSelChange);
    LogWndButton.OpenWindow(TEXT(""), CONTROL_Picture | CONTROL_NoTabStop);
    LogWndButton.SetBitmap(LoadPicture(PICTURE_Log));
    const CBitmap Strip = LoadPicture(PICTURE_BottomSwitches);
    OpenSwitch(SnapVertexCheck, Strip, 2);
    OpenSwitch(DragGridCheck, Strip, 3);
    GridSizeCombo.OpenWindow();
    // Doubling gives nine sizes: 1, 2, 4 and so on up to 256.
    for (INT Size = 1; Size <= 256; Size *= 2)
        GridSizeCombo.AddString(*FString::Printf(TEXT("%d"), Size));
    GridSizeCombo.SelectionChangeDelegate = FDelegate(this, &WBottomBar::OnDragGridSizeSelChange);
    OpenSwitch(RotGridCheck, Strip, 4);
    OpenSwitch(MaximizeButton, Strip, 7);
    // The switches were set up with an empty tool tip, which this replaces, so it must run after
    // they are open.
    for (const FBottomItem& Item : Items)
        GetControl(Item.Id)->SetToolTip(Item.ToolTip);
    UpdateButtons();
    unguard;
}

void WBottomBar::PositionChildControls()
{
    INT X = 2;
    const INT Y = GetClientRect().YL / 4;
    for (const FBottomItem& Item : Items)
    {
        GetControl(Item.Id)->MoveWindow(X, Y, Item.XL, ControlHeight);
        X += Item.XL + Item.Gap;
    }
}

// ---- Buttons and grid size ---------------------------------------------------------------------------------

void WBottomBar::UpdateButtons()
{
    // Without a back-end there are no settings to show, and the controls stay as they are.
    if (!GEditor)
        return;
    WWindow* View = Find(GCurrentViewportFrameWindow);
    SnapVertexCheck.SetOn((GEditor->SnapFlags & SNAP_Vertex) != 0);
    DragGridCheck.SetOn((GEditor->SnapFlags & SNAP_Grid) != 0);
    RotGridCheck.SetOn(GEditor->RotGridSwitch != 0);
    MaximizeButton.SetOn(View && View->IsMaximized());
    // The list holds whole numbers as text, so a grid of 16.0 is looked up as "16".
    GridSizeCombo.SetCurrent(
        GridSizeCombo.FindStringExact(*FString::Printf(TEXT("%d"), INT(GEditor->DragGrid.X))));
}

void WBottomBar::OnCommand(INT Command)
{
    if (Command == WC_Click)
        ButtonClicked(GetCommandValue());
}

// The snap switches flip one flag with XOR and leave the other flags alone. Maximising does
// nothing when there is no current view.
void WBottomBar::ButtonClicked(INT Id)
{
    guard(WBottomBar::ButtonClicked);
    WWindow* View = Find(GCurrentViewportFrameWindow);
    if (Id == ID_ShowLog)
        RunFrameCommand(CMD_ShowLog);
    else if (Id == ID_SnapVertex)
        GEditor->SnapFlags ^= SNAP_Vertex;
    else if (Id == ID_DragGrid)
        GEditor->SnapFlags ^= SNAP_Grid;
    else if (Id == ID_RotGrid)
        GEditor->RotGridSwitch = !GEditor->RotGridSwitch;
    else if (Id == ID_Maximize && View)
    {
        // The views of the level can be floating windows, or fixed side by side. A fixed view isn't raised
        // above the others when it becomes the current one. So it must be raised here, or other views would
        // cover a part of the maximised view.
        View->BringWindowToTop();
        View->SetMaximized(!View->IsMaximized());
    }
    UpdateButtons();
    unguard;
}

void WBottomBar::OnDragGridSizeSelChange()
{
    const FLOAT Size = appAtof(*appGetNumberText(GridSizeCombo.GetText()));
    // The grid gets the same size on all three axes, which is why UpdateButtons can read just X.
    GEditor->DragGrid = FVector(Size, Size, Size);
    UpdateButtons();
    PostCommand(GEditorFrameWindow, REPORT_Settings);
}

// ---- Command input and history -----------------------------------------------------------------------------

void WBottomBar::OnLogCommandEnter()
{
    constexpr INT MaxLength = 255;
    // This is a copy, so the command stays intact while AddCommandToMRU empties and refills the
    // combo box.
    const FString Command = CommandCombo.GetText().Left(MaxLength);
    AddCommandToMRU(Command);
    CommandCombo.SelectText(); // typing replaces the command
    SendToEditor(*Command);
}

void WBottomBar::OnLogCommandSelChange()
{
    SendToEditor(*CommandCombo.GetText());
}

// A command that is already known, in upper or lower case, keeps its place and isn't moved to the
// end. With 16 commands stored, a new one pushes out the oldest, at index 0.
void WBottomBar::AddCommandToMRU(const FString& Command)
{
    constexpr INT MaxCommands = 16;
    for (const FString& Known : CommandHistory)
        if (appStricmp(*Known, *Command) == 0)
            return;
    if (CommandHistory.Num() == MaxCommands)
        CommandHistory.Remove(0);
    CommandHistory.AddItem(Command);
    RefreshComboBox();
}

void WBottomBar::RefreshComboBox()
{
    CommandCombo.Empty();
    for (const FString& Command : CommandHistory)
        CommandCombo.AddString(*Command);
}
